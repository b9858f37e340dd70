/*
 * Drives the city endpoints through a server started in the same process, as several logins and
 * with a clock that can be moved forward. The tests follow a city from its form check and staged
 * connection, through edits to its rent, shares and team, to the archive and what may still be
 * done there. Assertions read replies as well as `server.world`, so both the answer and the stored
 * state count. Steps within a test build on one another: most archiving goes through the fixture,
 * because open days and undecided expenses would otherwise make the server refuse.
 */
import { expect, test } from "vitest";
import type {
  AdminCitiesReply,
  AdminCity,
  CityAutomationReply,
  CityPreflightReply,
  CityVerification,
} from "../../contracts/cities";
import type { CityRecord } from "../../contracts/city";
import type { DirectorPayrollReply } from "../../contracts/director";
import type { PayrollReport } from "../../contracts/payroll";
import type { RateConfig } from "../../contracts/rates";
import type { RosterEmployee } from "../../contracts/team";
import { payrollRange } from "../../lib/domain/calendar";
import { COUNTRY_CODES } from "../../lib/domain/countries";
import { ROUTES } from "../domains";
import { profileOf } from "../ground/profile";
import { startInProcess, TEST_DATE } from "../in-process";
import { archiveCity, settleCity } from "./archive.fixture";

/**
 * The blank timezone matters: `normalized` fills it from the country, which for KZ gives
 * Asia/Almaty. Tests spread this object and override single fields.
 */
const NEW = { code: "novy_gorod", title: "Новый Город", timezone: "", country_code: "KZ", team: [] };

/**
 * The helpers are closures over one server, so a request, a move of the clock and a later read in
 * the same test see the same state. A second call would start another server.
 */
function setUp() {
  const server = startInProcess();
  const owner = server.api("owner");
  const listed = async (login = "owner") => (await server.api(login).get<AdminCitiesReply>("/api/cities?all=1")).body;
  // Asks the server again on each call, so a row kept in a variable does not follow later changes.
  // The cast hides a missing city: a misspelt code surfaces only when a property of the row is
  // read.
  const rowOf = async (code: string) => (await listed()).cities.find((city) => city.code === code) as AdminCity;
  const create = (body: object = NEW) => owner.post<{ city: AdminCity; error: string }>("/api/cities", body);
  // Adds to the world's present time, so calls add up: 5 and then 21 seconds put the clock at
  // least 26 seconds on.
  const passSeconds = (seconds: number) => server.switches.setClock(server.world.now() + seconds * 1000);
  return { server, owner, listed, rowOf, create, passSeconds };
}

test("every read answers for a new city, with nothing of the demo's in it, whichever screen asks first", async () => {
  const { server, owner, create } = setUp();
  await create();
  // One query string holds the parameters of all the reads in the loop, so no route needs a query
  // of its own. The week begins on a Monday, 13 July.
  const query = `city=novy_gorod&date=${TEST_DATE}&month=2026-07&from=${TEST_DATE}&to=${TEST_DATE}&week=2026-07-13`;
  const failed: string[] = [];
  const found: string[] = [];
  for (const { method, path, access } of ROUTES) {
    // A path with `:` would need a real id in that place, so it cannot be asked with the query
    // alone. Routes without an `access` value are left out too.
    if (method !== "GET" || path.includes(":") || !access) continue;
    const response = await server.connect("owner")(`${path}?${query}`);
    // A 4xx still counts as an answer here; only a server error is a failure. Paths are collected
    // instead of asserted one by one, so a single run names all that broke.
    if (response.status >= 500) failed.push(`${path} ${response.status}`);
    // The city itself, and the history of its founding.
    if (/audit$|cities$/.test(path)) continue;
    // `JSON.stringify` serves as a tree walk: it hands every nested value to the callback, and
    // returning the value lets it go deeper. An object counts as a find if it names the new city
    // and has an id. A body that is not JSON becomes null, which the `?.` tolerates.
    JSON.stringify(await response.json().catch(() => null), (_name, value) => {
      if (value?.city === "novy_gorod" && value.id) found.push(`${path}: ${value.title ?? value.id}`);
      return value;
    });
  }
  expect([failed, found]).toEqual([[], []]);
  expect((await owner.get(`/api/summary-notes?${query}`)).body.notes).toEqual({});
  expect((await owner.get(`/api/weather?${query}`)).body.available).toBe(false);
});

test("a new city's day takes a shift, whose point is offered again, and its empty stock takes no stock-take", async () => {
  const { owner, create } = setUp();
  await create();
  const query = `city=novy_gorod&date=${TEST_DATE}`;
  const shift = { city: "novy_gorod", date: TEST_DATE, employee: "Новый Фотограф", level_code: "N" };
  // The point exists only as this `location_name`; nothing else in the test registers it, yet the
  // points list below has to offer it.
  const saved = await owner.post("/api/work-day/shift", { ...shift, revenue: 4000, location_name: "Бульвар" });
  expect(saved.body).toMatchObject({ ok: true });
  expect((await owner.get<{ shifts: unknown[] }>(`/api/work-day?${query}`)).body.shifts).toHaveLength(1);
  expect((await owner.get(`/api/points?${query}`)).body.points).toEqual(["Бульвар"]);
  expect((await owner.post("/api/inventory/audit/start", { city: "novy_gorod" })).status).toBe(422);
});

test("a city in any country starts with amounts of its own money, which its rates take back unchanged", async () => {
  const { owner, create } = setUp();
  const sameAsRouble: string[] = [];
  // All these cities live on one server, so the code is built from the country, such as `in_kz`
  // for KZ. A fixed code would be refused as a duplicate from the second country on.
  for (const country_code of COUNTRY_CODES) {
    const city = `in_${country_code.toLowerCase()}`;
    await create({ ...NEW, code: city, title: city, country_code });
    const { tiers, bounds, trainee } = (await owner.get<RateConfig>(`/api/rates?city=${city}`)).body;
    // The amounts go back exactly as they were read, so a default that the rates endpoint would
    // itself reject shows up here. The second argument of `expect` names the city in the failure.
    expect((await owner.post("/api/rates", { city, tiers, bounds, trainee })).status, city).toBe(200);
    const shift = { city, date: TEST_DATE, employee: "Новый Фотограф", level_code: "N" };
    // The shift is sent without a plan, and the reply tells which one the server chose. The bounds
    // must be 1.2 and 2.4 times that plan: 6000 and 12000 for a plan of 5000. Mind the key below:
    // it is a Cyrillic Н, whereas `level_code` is a Latin N.
    const { plan } = (await owner.post<{ shift: { plan: number } }>("/api/work-day/shift", shift)).body.shift;
    // The plan and the first bracket are 5000 and 6000 ₽.
    expect(bounds.Н, city).toEqual([plan * 1.2, plan * 2.4]);
    if (plan === 5000) sameAsRouble.push(country_code);
  }
  // The comparison is ordered, so the two codes must come in the order in which `COUNTRY_CODES`
  // has them.
  expect(sameAsRouble).toEqual(["RU", "KG"]);
});

test("a check writes nothing, and a creation repeats it", async () => {
  const { owner, listed, create, rowOf } = setUp();
  const before = (await listed()).cities.length;
  const check = async (body: object) =>
    (await owner.post<CityPreflightReply>("/api/cities/preflight", { ...NEW, ...body })).body;
  expect(await check({})).toMatchObject({ ready: true, normalized: { timezone: "Asia/Almaty" } });
  // The flaws fail at different checks: `all` is reserved, `Б` does not fit the code pattern even
  // in lower case, and `Луна` is no time zone. The last two codes fit the pattern, so only a city
  // that already holds them can stand in the way.
  for (const flaw of [
    { code: "all" },
    { code: "Б" },
    { timezone: "Луна" },
    { code: "severogorsk" },
    { code: "lesogorsk" },
  ]) {
    expect([(await check(flaw)).ready, (await create({ ...NEW, ...flaw })).status >= 400]).toEqual([false, true]);
  }
  // Six checks and five refused creations have run by now, and the list must be as long as before
  // them.
  expect((await listed()).cities).toHaveLength(before);
  await create();
  expect(await rowOf("novy_gorod")).toMatchObject({ currency_code: "KZT", admin_eff: 0.35, regional_eff: null });
});

test("a city is connected stage by stage, one after another", async () => {
  const { create, rowOf, passSeconds } = setUp();
  await create();
  // Created right after the first city, with no time in between, so it has to wait behind it in
  // the queue.
  await create({ ...NEW, code: "second", title: "Второй" });
  passSeconds(5);
  expect((await rowOf("novy_gorod")).provision).toMatchObject({ status: "provisioning", queuePosition: 1 });
  expect((await rowOf("second")).provision).toMatchObject({ status: "pending", queuePosition: 2 });
  // About 26 seconds after the creation the first city is ready. The second needs a further move
  // of the clock, since its stages begin only when the first is through.
  passSeconds(21);
  expect((await rowOf("novy_gorod")).provision).toMatchObject({ status: "ready", ready: true });
  passSeconds(30);
  expect((await rowOf("second")).provision.ready).toBe(true);
});

test("a repeat goes on from the stage that stopped", async () => {
  const { owner, rowOf, passSeconds } = setUp();
  const paused = await rowOf("kedrovsk");
  expect(paused.provision).toMatchObject({ status: "paused", lastError: "BOT_GROUPS_BLOCKED" });
  const verify = async () =>
    (await owner.post<{ verification: CityVerification }>(`/api/cities/${paused.id}/automation/verify`)).body
      .verification;
  // Checked before the repeat as well, so that the `ready` at the end is known to come from going
  // on and not from a check that passes anyway.
  expect((await verify()).state).toBe("attention");
  // The clock is not moved between this call and the read of the stages. Four stages that are
  // ready at once must have been kept from before the stop, not run again.
  await owner.post(`/api/cities/${paused.id}/provision`);
  const { automation } = (await owner.get<CityAutomationReply>(`/api/cities/${paused.id}/automation`)).body;
  // The fifth takes two seconds, which a slow machine may need for the read.
  expect(automation.stages.slice(0, 4).map(({ status }) => status)).toEqual(Array(4).fill("ready"));
  passSeconds(20);
  expect(await verify()).toMatchObject({ state: "ready", blockers: [] });
});

test("of two windows the second is told, and a queued title does not mind the rent", async () => {
  const { server, owner, rowOf, listed } = setUp();
  // `_offlineCurrent` is read here, before the rent is saved. The queued rename below is therefore
  // sent with a picture of the city that is older than the rent.
  const { id, code, _offlineCurrent } = await rowOf("primorsk");
  const rent = { enabled: true, day: 5, amount: 40_000, address: "", deposit: 0 };
  const save = (office_rent: object) => owner.send("PATCH", `/api/cities/${id}`, { office_rent });
  expect((await save({ ...rent, revision: 1 })).status).toBe(200);
  // The same body with the same old revision is accepted again, so a client that lost the first
  // reply can simply repeat it. Only a different value on the old revision, day 6 against the
  // saved day 5, gets the 409 together with the current rent.
  expect((await save({ ...rent, revision: 1 })).status).toBe(200);
  expect(await save({ ...rent, day: 6, revision: 1 })).toMatchObject({ status: 409, body: { current: { day: 5 } } });
  const renamed = {
    title: "Приморский",
    offlineProtocol: 3,
    offlineOperation: "city.update",
    clientKey: "op:city-number-1",
    expectedActor: (await listed()).offlineOperations.actor,
    expectedCity: code,
    expectedCurrent: _offlineCurrent,
    entityKey: id,
  };
  // Accepted although the rent has changed since `expectedCurrent` was read: the rename touches
  // only the title, which is still the expected one.
  expect((await owner.send("PATCH", `/api/cities/${id}`, renamed)).status).toBe(200);
  expect(server.world.cities[1]?.title).toBe("Приморский");
});

test("whoever gets a city's share is not replaced by somebody who has not seen them named", async () => {
  const { server, owner, rowOf } = setUp();
  const { id, regional_tg } = await rowOf("primorsk");
  // `before` is the name that the sender last saw in the field. The server compares it with the
  // present one to tell an informed change from a blind one.
  const name = (wanted: string, before: string) =>
    owner.send("PATCH", `/api/cities/${id}`, { regional_tg: wanted, before: { regional_tg: before } });
  expect((await name("anna", regional_tg)).status).toBe(200);
  // The old `before` no longer matches, but the wanted name is already in place, so the repeat
  // succeeds. In the next call it names somebody else and is refused, and Anna stays. Boris gets
  // the city only once the sender shows that they have seen Anna there.
  expect((await name("anna", regional_tg)).status).toBe(200);
  expect((await name("boris", regional_tg)).status).toBe(409);
  expect(server.world.cities[1]?.regionalTelegram).toBe("anna");
  expect((await name("boris", "anna")).status).toBe(200);
});

test("nobody sets the share that they are paid, nor names themselves for one", async () => {
  const { server, owner, rowOf } = setUp();
  const admin = server.api("admin");
  const change = async (code: string, body: object, by = admin) =>
    (await by.send("PATCH", `/api/cities/${(await rowOf(code)).id}`, body)).status;
  const { cities } = (await admin.get<AdminCitiesReply>("/api/cities?all=1")).body;
  // `own_shares` lists the share fields that pay the person who asks. The admin has one in
  // Primorsk and none in Severogorsk, which decides the answers below.
  expect(cities.map(({ code, own_shares }) => [code, own_shares])).toEqual([
    ["severogorsk", []],
    ["primorsk", ["admin_pct"]],
  ]);
  // The array's requests run one after another, each awaited before the next. The admin may not
  // touch `admin_pct` where it pays them, nor name themselves, even with a capital letter. The
  // title, and the same share in Severogorsk, remain theirs to change.
  expect([
    await change("primorsk", { admin_pct: 0.8 }),
    await change("primorsk", { regional_tg: "Admin" }),
    await change("primorsk", { title: "Приморский" }),
    await change("severogorsk", { admin_pct: 0.32 }),
  ]).toEqual([422, 422, 200, 200]);
  // From here on the regional share of Primorsk pays the admin too, so the admin's change of
  // `regional_pct` is refused while the identical one by the owner passes.
  await change("primorsk", { regional_tg: "admin" }, owner);
  expect([
    await change("primorsk", { regional_pct: 0.2 }),
    await change("primorsk", { regional_pct: 0.2 }, owner),
  ]).toEqual([422, 200]);
});

test("a manager in the administrators' chat has the city until the last day, and keeps what was theirs", async () => {
  const { server, owner, rowOf, passSeconds } = setUp();
  // This is the account object in the world itself, not a reply, so the later assertions see
  // changes to its `cities` without looking it up again.
  const manager = server.world.accounts.find(({ login }) => login === "manager");
  const { id } = await rowOf("primorsk");
  const member = { tgId: String(manager?.id), username: "manager", adminRole: "member", expiresOn: TEST_DATE };
  await owner.post(`/api/cities/${id}/team`, { items: [member] });
  expect(manager?.cities).toEqual(["severogorsk", "primorsk"]);
  // `expiresOn` is the last day with access, not the first without it. A full day later the city
  // must be gone by the time the manager's next request has been answered.
  passSeconds(24 * 3600);
  await server.api("manager").get("/api/me");
  expect(manager?.cities).toEqual(["severogorsk"]);

  // The manager had Severogorsk before any team named them. Joining and then leaving its team must
  // not take away a city that the team did not give.
  const home = (await rowOf("severogorsk")).id;
  await owner.post(`/api/cities/${home}/team`, { items: [member] });
  await owner.post(`/api/cities/${home}/team`, { items: [] });
  expect(manager?.cities).toEqual(["severogorsk"]);
});

test("an archived city leaves the lists and takes no writes, but its past stays", async () => {
  const { server, owner, rowOf } = setUp();
  const { id } = await rowOf("primorsk");
  // June is past on the test's date, so closing open days and archiving in July must leave this
  // reply identical. It is compared whole, not by a single total.
  const turnover = async () => (await owner.get<{ ok: boolean }>("/api/dir/month?month=2026-06")).body;
  const before = await turnover();
  // Tried while the city is still active, so the 403 is about the login and not about the city's
  // state.
  expect((await server.api("admin").post(`/api/cities/${id}/archive`)).status).toBe(403);
  expect((await archiveCity(server, "primorsk")).status).toBe(200);
  const { cities } = (await owner.get<{ cities: CityRecord[] }>("/api/cities")).body;
  // Filtered by `is_active` because the owner's list can still hold an archived city, marked
  // inactive, as long as its photographers are not paid and let go.
  expect(cities.filter(({ is_active }) => is_active).map(({ code }) => code)).not.toContain("primorsk");
  const shift = { city: "primorsk", date: TEST_DATE, employee: "Кто-то", revenue: 1, level_code: "N" };
  expect((await owner.post("/api/work-day/shift", shift)).status).toBe(409);
  expect(await turnover()).toEqual(before);
});

test("a city with an open day is not archived, for nobody would be owed what was earned that day", async () => {
  const { owner, rowOf } = setUp();
  const { id, is_active } = await rowOf("zarechye");
  // Posts to the endpoint directly: `archiveCity` would close the open days first, and there would
  // be nothing to refuse.
  const refused = await owner.post<{ error: string }>(`/api/cities/${id}/archive`);
  // The message has to end with the open days themselves, so that the owner knows which ones to
  // close.
  expect([refused.status, refused.body.error]).toEqual([422, expect.stringMatching(/: 24\.06, 16\.07$/)]);
  expect([is_active, (await rowOf("zarechye")).is_active]).toEqual([true, true]);
});

test("a city whose expenses wait for a decision is not archived, for nobody could take it any more", async () => {
  const { server, owner, rowOf } = setUp();
  // Clears the open days and waiting expenses that the city starts with. The expense posted next
  // is then the only obstacle, which is why the refusal ends in `: 1`.
  await settleCity(server, "primorsk");
  const { id } = await rowOf("primorsk");
  const spent = { city: "primorsk", date: TEST_DATE, kind: "expense", amount: 700, category: "Прочее" };
  expect((await owner.post("/api/expenses", spent)).status).toBe(200);
  const refused = await owner.post<{ error: string }>(`/api/cities/${id}/archive`);
  expect([refused.status, refused.body.error]).toEqual([422, expect.stringMatching(/: 1$/)]);
  await owner.post("/api/expenses/approve-all", { city: "primorsk" });
  expect((await owner.post(`/api/cities/${id}/archive`)).status).toBe(200);
});

test("the people of an archived city can be moved on or let go, and it takes no new ones", async () => {
  const { server, owner } = setUp();
  await archiveCity(server, "primorsk");
  const roster = async (city: string) =>
    (await owner.get<{ employees: RosterEmployee[] }>(`/api/employees?city=${city}`)).body.employees;
  // Takes the first two active people of the roster, so the test needs at least two of them in
  // this city.
  const [moved, leaving] = (await roster("primorsk")).filter(({ status }) => status === "active");
  const save = async (card: object) => (await owner.post("/api/employees", card)).status;
  // Sent in this order, one at a time: a plain edit and a newcomer are refused, while a move to an
  // active city and a dismissal pass. The last two are ways out of the archived city, which is
  // what sets them apart.
  expect([
    await save({ ...moved, phone: "+79005550000" }),
    await save({ city: "primorsk", full_name: "Новый Фотограф", status: "active" }),
    await save({ ...moved, city: "severogorsk" }),
    await save({ ...leaving, status: "fired" }),
  ]).toEqual([409, 409, 200, 200]);
  expect((await roster("severogorsk")).some(({ id }) => id === moved?.id)).toBe(true);
  expect((await roster("primorsk")).find(({ id }) => id === leaving?.id)?.status).toBe("fired");
});

test("a photographer of an archived city keeps their cabinet's city and money", async () => {
  const { server } = setUp();
  // Picks only the city, zone and currency. The fixture closes days on its way, so other parts of
  // the profile may rightly differ afterwards.
  const profile = async () => {
    const { city, timezone, currency_code } = profileOf(server.world, server.account("photographer"));
    return { city, timezone, currency_code };
  };
  const before = await profile();
  expect(before.city).toBe("severogorsk");
  expect((await archiveCity(server, "severogorsk")).status).toBe(200);
  expect(await profile()).toEqual(before);
});

test("days that were closed without a leader are paid once an archived city has one", async () => {
  const { server, owner } = setUp();
  await archiveCity(server, "kedrovsk");
  const [city, date] = ["kedrovsk", "2026-07-15"];
  // Reads the payroll anew on each call. The same day is first blocked for want of a leader, then
  // carries the salary that the payment below must name.
  const dayOfPay = async () => {
    const { byCity } = (await owner.get<DirectorPayrollReply>("/api/dir-payroll?month=2026-07")).body;
    return byCity.find((row) => row.city === city)?.leaderSalaryDays.find((day) => day.date === date);
  };
  expect((await dayOfPay())?.blockedReason).toBe("captain_missing");
  const leader = { city, tgId: String(server.account("manager2").id) };
  expect((await owner.post("/api/director/city-leader", leader)).status).toBe(200);
  // The amount is read after the leader is set. A value taken earlier would belong to a day that
  // was still blocked.
  const payment = { city, date, paid: true, expectedAmountMinor: (await dayOfPay())?.salaryMinor };
  expect((await owner.post("/api/director/city-leader-salary/mark", payment)).status).toBe(200);
});

test("the regional share of days that were closed while nobody held a city finds its manager after the archive", async () => {
  const { server, owner, rowOf } = setUp();
  // The manager is removed before `archiveCity` closes the remaining days, so those days are
  // closed with nobody holding the city. City 2 is Primorsk.
  await owner.send("PATCH", "/api/cities/2", { regional_tg: "" });
  await archiveCity(server, "primorsk");
  const held = async () => {
    const { groups } = (await owner.get<DirectorPayrollReply>("/api/dir-payroll?month=2026-07")).body.regionalPayroll;
    return groups.some(({ displayName, cities }) => displayName === "Ольга Громова" && cities[0]?.title === "Приморск");
  };
  // A new title is refused in the archive, but naming the regional manager below is accepted. The
  // empty `before` there matches the field as it was cleared above.
  expect([(await owner.send("PATCH", "/api/cities/2", { title: "Порт" })).status, await held()]).toEqual([409, false]);
  expect(
    (await owner.send("PATCH", "/api/cities/2", { regional_tg: "manager", before: { regional_tg: "" } })).status,
  ).toBe(200);
  expect([(await rowOf("primorsk")).title, await held()]).toEqual(["Приморск", true]);
});

test("an archived city still takes the payments of what it owes", async () => {
  const { server, owner } = setUp();
  await archiveCity(server, "primorsk");
  const [city, date] = ["primorsk", "2026-07-15"];
  const { byCity } = (await owner.get<DirectorPayrollReply>("/api/dir-payroll?month=2026-07")).body;
  const due = byCity.find((row) => row.city === city)?.leaderSalaryDays.find((day) => day.date === date);
  // The requests start as the array is built and run side by side. `Promise.all` keeps their order
  // whichever finishes first, so the statuses line up: three payments of old debts pass, a new
  // expense does not.
  const writes = [
    owner.post("/api/shipment-marks", { city, date, sent: true }),
    owner.post("/api/regional-salary-marks", { city, date, paid: true }),
    owner.post("/api/director/city-leader-salary/mark", {
      city,
      date,
      paid: true,
      expectedAmountMinor: due?.salaryMinor,
    }),
    owner.post("/api/expenses", { city, date, kind: "expense", amount: 700, category: "Прочее" }),
  ];
  expect((await Promise.all(writes)).map(({ status }) => status)).toEqual([200, 200, 200, 409]);
});

test("an archived city stays in its managers' lists until its photographers are paid and let go", async () => {
  const { server, owner } = setUp();
  await archiveCity(server, "primorsk");
  // True only if the city is listed and marked inactive. A city that is missing and one that is
  // still active both give false.
  const isListed = async (login: string) => {
    const { cities } = (await server.api(login).get<{ cities: CityRecord[] }>("/api/cities")).body;
    return cities.some(({ code, is_active }) => code === "primorsk" && is_active === false);
  };
  expect([await isListed("owner"), await isListed("admin"), await isListed("manager")]).toEqual([true, true, false]);
  expect(await isListed("recruiter")).toBe(false);

  const months = ["2026-01", "2026-02", "2026-03", "2026-04", "2026-05", "2026-06", "2026-07"];
  // Pays what is left of each month from January to July.
  for (const month of months) {
    const { from, to } = payrollRange(month, "month");
    const { rows } = (await owner.get<PayrollReport>(`/api/payroll?city=primorsk&from=${from}&to=${to}`)).body;
    for (const { employee, payout, paid, paidOverlapping } of rows) {
      // What was already paid for other, overlapping periods comes off too. With a payout of 30
      // 000, 10 000 paid and 5 000 overlapping, 15 000 is left. Rows with nothing due or without a
      // name are skipped.
      const amount = payout - paid - paidOverlapping;
      if (amount <= 0 || !employee) continue;
      const body = { city: "primorsk", month, employee_name: employee, amount };
      expect(await owner.post("/api/payroll/payout", body)).toMatchObject({ status: 200 });
    }
  }
  // Being paid is not enough: the city stays listed while its people are still on the roster, and
  // goes once the last of them is let go.
  expect(await isListed("owner")).toBe(true);
  const { employees } = (await owner.get<{ employees: RosterEmployee[] }>("/api/employees?city=primorsk")).body;
  for (const card of employees.filter(({ status }) => status !== "fired"))
    expect((await owner.post("/api/employees", { ...card, status: "fired" })).status).toBe(200);
  expect(await isListed("owner")).toBe(false);
});

test("only those who see the tab may ask for all cities, and each sees their own", async () => {
  const { server, listed } = setUp();
  // The same query gives the admin just their two cities, the observer more than five, and the
  // manager a refusal.
  expect((await listed("admin")).cities.map(({ code }) => code)).toEqual(["severogorsk", "primorsk"]);
  expect((await listed("observer")).cities.length).toBeGreaterThan(5);
  expect((await server.api("manager").get("/api/cities?all=1")).status).toBe(403);
  expect((await server.api("admin").post("/api/cities", NEW)).status).toBe(403);
});

test("a city taken or given by hand is no longer the team's to give or to end", async () => {
  const { server, owner, rowOf, passSeconds } = setUp();
  const manager = server.world.accounts.find(({ login }) => login === "manager");
  const { id } = await rowOf("primorsk");
  const member = { tgId: String(manager?.id), username: "manager", adminRole: "member", expiresOn: TEST_DATE };
  const saveTeam = (...items: object[]) => owner.post(`/api/cities/${id}/team`, { items });
  // Looks the row up before each request, because the revision that the server expects may have
  // moved with the previous change. The row comes from Severogorsk, which the manager keeps
  // throughout.
  const access = async (body: object) => {
    const row = (await rowOf("severogorsk")).managers.find(({ username }) => username === "manager");
    const known = { targetRef: row?.accountKey, expectedRevision: row?.accessRevision, expectedActorId: 1 };
    return (await owner.post("/api/admin/account-access", { ...known, ...body })).status;
  };
  await saveTeam(member);
  expect(await access({ action: "revoke_city", city: "primorsk" })).toBe(200);
  // The team is saved again with the manager still in it and one more member. The city that was
  // revoked by hand must not come back through that.
  await saveTeam(member, { tgId: "101", workRole: "member" });
  expect(manager?.cities).toEqual(["severogorsk"]);
  expect(await access({ action: "save", cities: ["severogorsk", "primorsk"] })).toBe(200);
  // The membership has run out by now, but the city was given by hand in between, so its end no
  // longer takes the city away.
  passSeconds(24 * 3600);
  await server.api("manager").get("/api/me");
  expect(manager?.cities).toEqual(["severogorsk", "primorsk"]);
});

/**
 * What a row changes about the payment. A field left out takes the test's default: one payment of
 * the full 40 000, pending, under `Аренда`.
 */
interface Payment {
  /**
   * One expense is posted per amount. 15 000 and 25 000 together cover the rent, 500 does not, and
   * a negative amount is money that came back.
   */
  amounts?: number[];
  /**
   * A pending expense is enough to stop the reminder; a rejected one is not.
   */
  approval?: string;
  /** The category's new name at that time. */
  category?: string;
  /** It got this one later. */
  renamed?: string;
}

test.each([
  ["in the days before it is due is not asked for any more", 1, "2026-07-28", "2026-07-29", "01.08", {}, false],
  ["late in the next month is not taken for that month's", 25, "2026-08-03", "2026-08-21", "25.08", {}, true],
  ["by a rejected expense is still asked for", 1, "2026-07-28", "2026-07-29", "01.08", { approval: "rejected" }, true],
  ["back, as a deposit, is still asked for", 1, "2026-07-28", "2026-07-29", "01.08", { amounts: [-40_000] }, true],
  ["only for a place at a point is still asked for", 1, "2026-07-28", "2026-07-29", "01.08", { amounts: [500] }, true],
  ["in two parts is not asked for", 1, "2026-07-28", "2026-07-29", "01.08", { amounts: [15_000, 25_000] }, false],
  ["before its category was renamed", 1, "2026-07-28", "2026-07-29", "01.08", { renamed: "Офисы" }, false],
  ["under the category's new name", 1, "2026-07-28", "2026-07-29", "01.08", { category: "Помещения" }, false],
  ["between two renames", 1, "2026-07-28", "2026-07-29", "01.08", { category: "Помещения", renamed: "Офисы" }, false],
])("rent that is paid %s", async (_how, day, paidOn, today, due, payment, isAsked) => {
  const { amounts = [40_000], approval = "pending", category = "Аренда", renamed }: Payment = payment;
  const { server, owner, rowOf } = setUp();
  const { id, rent_revision: revision } = await rowOf("severogorsk");
  const rent = { enabled: true, day, amount: 40_000, address: "", deposit: 0, revision };
  await owner.send("PATCH", `/api/cities/${id}`, { office_rent: rent });
  // Counts how often the due date occurs in all notifications: text with two occurrences splits
  // into three parts, and 3 - 1 = 2.
  const reminders = async () => {
    const { items } = (await owner.get<{ items: { title: string }[] }>("/api/notifications")).body;
    return JSON.stringify(items).split(due).length - 1;
  };
  server.switches.setClock(Date.parse(`${paidOn}T12:00:00Z`));
  const call = (name: string) => owner.send("PATCH", "/api/expense-categories/c2", { name });
  // Comes before the expenses, so they are posted under a name that the category has at that time.
  // Without a name in the row it sends `Аренда`.
  await call(category);
  for (const amount of amounts) {
    const paid = { city: "severogorsk", date: paidOn, category, amount, comment: "Офис" };
    const { status, body } = await owner.post<{ item: { id: string } }>("/api/expenses", paid);
    expect(status).toBe(200);
    await owner.post(`/api/expenses/${body.item.id}/approval`, { approval });
  }
  // Renamed only after the expenses exist, so they were entered under the earlier name and must
  // still count as rent.
  if (renamed) await call(renamed);
  // The baseline is taken on the day of payment. Only a rise by the later date counts as being
  // asked, so other notices that mention the same date do not disturb the result.
  const asked = await reminders();
  server.switches.setClock(Date.parse(`${today}T12:00:00Z`));
  expect((await reminders()) > asked).toBe(isAsked);
});
