/*
 * Exercises the photographer's cabinet through its HTTP routes on a server run in the same
 * process: checks, their repeats and corrections, moves between cities, previews and add-on sales.
 * Each test starts its own server, and most also reach into the day's records to arrange shifts or
 * to see what a request has left there. The clock stands at 18:42 on 16 July 2026 until a test
 * moves it, and many expected values follow from that.
 */
import { expect, test } from "vitest";
import type { PortalAddonSales, PortalCheckReceipt, PortalChecksReply } from "../../contracts/portal-checks";
import type { SignedInProfile } from "../../contracts/profile";
import type { RosterEmployee } from "../../contracts/team";
import { cityWallClockToMs } from "../../lib/domain/dates";
import { lockMonth } from "../closure/closure.fixture";
import { closuresOf } from "../director/records";
import { ROUTES } from "../domains";
import { startInProcess, TEST_DATE } from "../in-process";
import { dayOf } from "../workday/days";
import { addShift } from "../workday/records";

/**
 * Gives the records of the first city's test day along with the server, so a test can change them
 * directly and see the effect in the next reply.
 */
function start() {
  const server = startInProcess();
  const [city] = server.world.cities;
  if (!city) throw new Error("the world has no city");
  const api = server.api("photographer");
  const day = dayOf(city, TEST_DATE);
  return {
    ...server,
    own: api,
    day,
    // Times are written by the city's wall clock and sent as ISO moments, so the tests don't
    // depend on the time zone of the machine.
    at: (date: string, time: string) => new Date(cityWallClockToMs(date, time, city.timezone)).toISOString(),
    // The key is "a" unless a test gives another one, so a second plain `punch()` is a repeat and
    // not a new check.
    punch: (fields: object = {}) =>
      api.post<PortalCheckReceipt>("/api/my/check", { amount: 500, client_key: "a", ...fields }),
    // Marks the day closed directly on the record, without going through the closing route.
    close: () => Object.assign(day, { closedWith: city.seed.terms }),
  };
}

test("a check moves the manager's takings and cursor once; its repeat is answered on a closed day with the present total", async () => {
  const { punch, day, close, api } = start();
  const cursor = day.city.cursor;
  const first = (await punch()).body;
  await punch({ client_key: "b", amount: 100 });
  // The shift starts with 11 400, and checks of 500 and 100 bring it to 12 000.
  expect([day.shifts[0]?.fields.revenue, day.city.cursor > cursor]).toEqual([12_000, true]);
  await api("manager").send("PATCH", `/api/checks/${first.check.id}`, { amount: 700, expected_amount_minor: 50_000 });
  close();
  // The repeat returns the check as first entered, with 500, but the total of now: the correction
  // to 700 has raised 12 000 to 12 200.
  expect((await punch()).body).toMatchObject({
    dedup: true,
    durableProof: first.durableProof,
    check: { amount: 500 },
    shiftTotal: 12_200,
  });
  // Another sum under a used key is a conflict, while a new key is refused because the day is
  // closed.
  expect([(await punch({ amount: 501 })).status, (await punch({ client_key: "c" })).status]).toEqual([409, 422]);
});

test("whoever is moved to another city in mid-shift finishes it where it runs, with their whole cabinet", async () => {
  const { punch, day, api, own, account, switches, at } = start();
  // Taken from the route table, so a new cabinet read without a path parameter is covered by this
  // test without being added here.
  const reads = ROUTES.filter(({ method, path }) => method === "GET" && /^\/api\/my\/[^:]+$/.test(path));
  // A read that the client rejects is noted as "a file" instead of failing the test, so it can be
  // compared before and after the move.
  const answer = (path: string) =>
    own.get(path).then(
      ({ status }) => status,
      () => "a file",
    );
  const statuses = () => Promise.all(reads.map(async ({ path }) => [path, await answer(path)]));
  const home = async () => (await own.get<{ user: SignedInProfile }>("/api/me")).body.user.city;
  const before = await statuses();
  const { employees } = (await api("owner").get<{ employees: RosterEmployee[] }>("/api/employees?city=severogorsk"))
    .body;
  const mover = employees.find(({ id }) => id === account("photographer").employeeId);
  const moved = await api("owner").post("/api/employees", { ...mover, city: "primorsk" });
  expect(moved.body).toMatchObject({ employee: { city: "primorsk" }, finishesIn: day.city.title });

  // The check still lands on the shift in the old city: 11 400 + 500.
  expect([(await punch({ expected_city: "severogorsk" })).status, day.shifts[0]?.fields.revenue]).toEqual([
    200, 11_900,
  ]);
  expect([await home(), await statuses()]).toEqual(["severogorsk", before]);
  // By the next morning the shift is over and the cabinet opens in the new city, with every read
  // answering as before.
  switches.setClock(Date.parse(at("2026-07-17", "09:00")));
  expect([await home(), await statuses()]).toEqual(["primorsk", before]);
});

test("a check belongs to the business day and the minute at which it was made, and never to the future", async () => {
  const { punch, at, switches } = start();
  // This check claims a day still to come and is entered at the present minute, 18:42 on the 16th.
  const early = (await punch({ source_event_at: at("2026-07-20", "12:00") })).body;
  switches.setClock(Date.parse(at("2026-07-17", "09:00")));
  // The business day turns at 08:00: a check of 07:59 on the 17th still belongs to the 16th, and
  // one made a minute later opens the 17th.
  const night = (await punch({ client_key: "b", source_event_at: at("2026-07-17", "07:59") })).body;
  const morning = (await punch({ client_key: "c", source_event_at: at("2026-07-17", "08:00") })).body;
  expect([early, night, morning].map(({ dayDate, check }) => `${dayDate} ${check.at}`)).toEqual([
    "2026-07-16 18:42",
    "2026-07-16 07:59",
    "2026-07-17 08:00",
  ]);
});

test("a check of an exit that nobody had entered before its month was closed is refused in words that the outbox passes on", async () => {
  const { punch, at, switches, world } = start();
  const late = { source_event_at: at("2026-07-20", "12:00") };
  switches.setClock(Date.parse(at("2026-08-03", "12:00")));
  lockMonth(world, "2026-07-20");
  // A 409 would tell the photographer to enter it anew, and it would count twice once the month is open again.
  expect(await punch(late)).toMatchObject({ status: 422, body: { code: "DAY_CLOSED" } });
  // With the month open again, the same request under the same key goes through, so the refusal
  // has not used up the key.
  closuresOf(world).delete("2026-07");
  expect((await punch(late)).body).toMatchObject({ ok: true, dayDate: "2026-07-20" });
});

test("a check that has waited for too long is refused by its age, with whom to give the sum", async () => {
  const { punch, at } = start();
  // From 1 June to 16 July there are 45 days, the number that the message has to name.
  expect(await punch({ source_event_at: at("2026-06-01", "12:00") })).toMatchObject({
    status: 400,
    body: { error: expect.stringMatching(/^Этой записи 45 дней.*руководителю/) },
  });
});

test("of two exits a check goes to the one that ran when it was taken, or was next, also with both ends entered in advance", async () => {
  const { punch, at, day } = start();
  const [evening] = day.shifts;
  if (!evening) throw new Error("nobody works");
  Object.assign(evening.fields, { start_time: "16:00", end_time: "22:00" });
  const morning = addShift(day, { ...evening.fields, start_time: "10:00", end_time: "14:00", revenue: 0 });
  await punch({ source_event_at: at(TEST_DATE, "13:50") });
  await punch({ client_key: "b" });
  await punch({ client_key: "c", source_event_at: at(TEST_DATE, "09:55") });
  // 13:50 falls into the morning exit. The second check carries no time and counts as made at
  // 18:42, in the evening one. 09:55 is before both, so it goes to the next to start, the morning
  // one.
  expect(day.checks.slice(-3).map(({ shiftId }) => shiftId)).toEqual([morning.id, evening.id, morning.id]);
  // Nobody has entered when the first one ended.
  morning.fields.end_time = "";
  // Without an end the morning exit would run on, yet at 18:42 the evening one has begun and takes
  // the check. At 15:00 it has not, so the morning one does.
  await punch({ client_key: "d" });
  await punch({ client_key: "e", source_event_at: at(TEST_DATE, "15:00") });
  expect(day.checks.slice(-2).map(({ shiftId }) => shiftId)).toEqual([evening.id, morning.id]);
});

test("the checks of an exit that was deleted are listed as deleted, with the reason", async () => {
  const { punch, own, day, api } = start();
  const [first] = day.shifts;
  if (!first) throw new Error("nobody works");
  // Ending the first exit at 18:00 makes the check of 18:42 land on the second, which is the one
  // deleted below.
  first.fields.end_time = "18:00";
  const second = addShift(day, { ...first.fields, start_time: "18:00", end_time: "", revenue: 0 });
  const { check, shiftTotal } = (await punch()).body;
  await api("manager").post(`/api/work-day/shift/${second.id}/cancel`, { reason: "не тот город" });
  const left = (await own.get<PortalChecksReply>("/api/my/checks")).body;
  // The total covers both exits, so deleting the second takes off just its 500.
  expect(left).toMatchObject({ shiftTotal: shiftTotal - 500 });
  expect(left.checks.find(({ id }) => id === check.id)).toMatchObject({
    voided: true,
    deletionReason: "выход удалён — не тот город",
  });
});

test("the checks of an exit that a manager has given to somebody else name them, and count for nothing", async () => {
  const { punch, own, day, api, world } = start();
  const [shift] = day.shifts;
  const { check } = (await punch()).body;
  const heir = world.cities[0]?.employees.find(({ fullName }) => fullName === "Егор Лапин");
  const giveTo = (employee_id = "", employee_name = "") =>
    api("manager").post("/api/work-day/shift", {
      city: "severogorsk",
      date: TEST_DATE,
      id: shift?.id,
      employee_id,
      employee_name,
    });
  // Copied before the shift changes hands, because the names are needed to give it back.
  const former = { ...shift?.fields };
  await giveTo(heir?.id, heir?.fullName);
  const list = async () => (await own.get<PortalChecksReply>("/api/my/checks")).body;
  const given = await list();
  // All the takings go with the shift, so the former holder's total is 0, though the check stays
  // in their list.
  expect(given).toMatchObject({ shiftTotal: 0, count: 0 });
  expect(given.checks.find(({ id }) => id === check.id)).toMatchObject({
    voided: true,
    movedTo: "Егор Лапин",
    editSecLeft: 0,
  });
  // Giving the shift back restores the check: whether it counts follows from who holds the shift
  // now.
  await giveTo(former.employee_id, former.employee_name);
  expect((await list()).checks.find(({ id }) => id === check.id)).toMatchObject({ voided: false, movedTo: "" });
});

// The first four name another sender or city than the signed-in one and are conflicts; the last
// three are bad in themselves: no key, a moment far in the past, a zero sum.
test.each([
  [{ expected_actor: "emp:other" }, 409],
  [{ expected_employee_id: "other" }, 409],
  [{ expected_uid: 9999 }, 409],
  [{ expected_city: "primorsk" }, 409],
  [{ client_key: "" }, 400],
  [{ source_event_at: "2001-01-01T10:00:00.000Z" }, 400],
  [{ amount: 0 }, 400],
])("%j is refused with %i", async (fields, status) => {
  const { punch, day } = start();
  const before = day.checks.length;
  // The status alone would not show a check that was entered before the refusal, so the day's
  // checks are counted too.
  expect([(await punch(fields)).status, day.checks.length]).toEqual([status, before]);
});

test("another photographer's check cannot be corrected, nor one that came through a bot", async () => {
  const { punch, api, own } = start();
  const { id } = (await punch()).body.check;
  const old = (await own.get<PortalChecksReply>("/api/my/checks")).body.checks[1];
  // The expected sum goes in minor units, 500 as 50 000. It has to match the check, so that the
  // refusal is about whose check it is and not about an outdated sum.
  const raise = (login: string, checkId = "", from = 0) =>
    api(login).send("PATCH", `/api/my/checks/${checkId}`, { amount: 9000, expected_amount_minor: from * 100 });
  // Somebody else's check answers as if it did not exist; one's own from a bot is found but can't
  // be corrected.
  expect([
    (await raise("photographer2", id, 500)).status,
    (await raise("photographer", old?.id, old?.amount)).status,
  ]).toEqual([404, 422]);
});

test("a preview is for management with the employee's city, and only reads", async () => {
  const { api, account, switches, day } = start();
  const as = `?as=${account("photographer").employeeId}`;
  const read = async (login: string) => (await api(login).get(`/api/my/checks${as}`)).status;
  const write = async (login: string) =>
    (await api(login).post(`/api/my/check${as}`, { amount: 5, client_key: "a" })).status;
  // The admin loses this city first, to show that the role is not enough without it.
  switches.takeCity("admin", day.city.code);
  expect(await Promise.all(["manager", "observer", "admin", "recruiter", "photographer2"].map(read))).toEqual([
    200, 200, 403, 403, 403,
  ]);
  // Even the owner, who may look at every cabinet, can't enter a check through a preview.
  expect(await Promise.all(["owner", "photographer2"].map(write))).toEqual([403, 403]);
});

test("a sale draws on the issued goods once, also when its repeat finds them gone", async () => {
  const { own } = start();
  const frames = { product_id: "2", quantity: 3, line_total_minor: 150_000 };
  const magnets = { product_id: "1", quantity: 3, line_total_minor: 120_000 };
  const sell = (client_key: string, ...items: object[]) => own.post("/api/my/addon-sales", { client_key, items });
  // Each line alone would fit the stock, but together they ask for 6 frames, so the lines of one
  // product must be judged as a sum.
  expect((await sell("twice the line", frames, frames)).status).toBe(422);
  await sell("a", frames, magnets);
  // The order of the lines does not matter to a repeat, but leaving out the magnets makes it
  // another sale under the same key.
  expect([(await sell("a", magnets, frames)).body.dedup, (await sell("a", frames)).status]).toEqual([true, 409]);
  const { body } = await own.get<PortalAddonSales>("/api/my/addon-sales");
  // This sale brings 270 000; the other 80 000 were already on the shift when the test began.
  expect(body).toMatchObject({ can_sell: false, stock_state: "sold_out", totals: { gross_minor: 350_000 } });
  // Searches the whole reply, so a cost that slips through in the products, the sales or the
  // totals fails the test.
  expect(JSON.stringify(body)).not.toContain("cost");
});
