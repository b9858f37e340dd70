import { expect, test } from "vitest";
import type { CheckDeliveryItem } from "../../contracts/check-delivery";
import type { RosterEmployee } from "../../contracts/team";
import { NOBODYS_CHECK } from "../../lib/domain/check-delivery";
import { cityWallClock } from "../../lib/domain/dates";
import { cityByCode } from "../ground/rights";
import { TEST_DATE } from "../in-process";
import { openWorkday } from "./workday.fixture";

test("a manual check is recorded once, also when its repeats race or come after the close", async () => {
  const { post, checks, shiftOf } = openWorkday();
  const { id, employee_id, revenue } = await shiftOf("Анна Ветрова");
  const { count } = await checks();
  const submit = (amount: number) => post("/api/checks/manual", { shift_id: id, employee_id, amount, client_key: "k" });

  const [first, racing] = await Promise.all([submit(700), submit(700)]);
  expect(await submit(800)).toMatchObject({ status: 409, body: { code: "IDEMPOTENCY_KEY_REUSED" } });
  await post("/api/work-day/commit", { status: "closed" });
  const late = await submit(700);

  expect([racing.body, late.body]).toMatchObject([first.body, first.body]);
  expect((await shiftOf("Анна Ветрова")).revenue).toBe(revenue + 700);
  const after = await checks();
  expect([after.count, after.items[0]]).toMatchObject([count + 1, { amount: 700, shiftId: id, source: "manual" }]);
});

test("a first check opens the photographer's shift, and a second shift of the day gets its own checks", async () => {
  const { server, save, read } = openWorkday();
  const deliver = (amount: number) => server.switches.deliverCheck({ employee: "Егор Лапин", amount });
  const { shiftId, employeeId } = deliver(600);
  await save({ id: shiftId, end_time: "18:42" });
  await save({ client_key: "evening", employee_id: employeeId, employee_name: "Егор Лапин" });
  deliver(900);
  expect((await read()).shifts.slice(9)).toMatchObject([
    { id: shiftId, level_code: "SSH", start_time: "18:42", revenue: 600, check_total: 600 },
    { client_key: "evening", revenue: 900, check_total: 900 },
  ]);
});

test.each([
  // 6 000 × 40 % + 5 000 × 50 %
  ["a session that its client has paid", "IF", "", [6000, 5000], 4900],
  // The day was about to be closed.
  ["such a session, when both have ended,", "IF", "18:30", [6000, 5000], 4900],
  // The first one's end was forgotten, and whether the typed total holds the sale is asked on the second.
  ["an evening whose total was typed", "SSH", "", [2000, 9000], 4850],
])("beside %s a street sale raises the right takings", async (_exit, level_code, end_time, takings, pay) => {
  const { server, save, read } = openWorkday();
  const sell = (amount: number) => server.switches.deliverCheck({ employee: "Егор Лапин", amount });
  const { photoSalary } = (await read()).finance;
  const { shiftId, employeeId: employee_id } = sell(2000);
  await save({ id: shiftId, start_time: "12:00", end_time });
  const second = {
    client_key: "second",
    start_time: "18:00",
    end_time,
    revenue: 5000,
    level_code,
    level_touched: true,
  };
  await save({ ...second, employee_id, employee_name: "Егор Лапин" });
  sell(4000);
  const { shifts, finance } = await read();
  expect(shifts.slice(9).map(({ revenue }) => revenue)).toEqual(takings);
  expect(finance.photoSalary - photoSalary).toBe(pay);
});

type SessionStep = number | { street: number } | { session: number };

/** Егор sells in the street, and has a session from 15:00 to 16:00. A number is a check of the evening. */
async function liveBesideSession(steps: readonly SessionStep[]) {
  const { server, save, read, post } = openWorkday();
  const sell = (amount: number) => server.switches.deliverCheck({ employee: "Егор Лапин", amount });
  const { photoSalary } = (await read()).finance;
  const { shiftId: street, employeeId: employee_id } = sell(2300);
  const hours = { start_time: "15:00", end_time: "16:00" };
  const person = { employee_id, employee_name: "Егор Лапин", ...hours, level_code: "IF" };
  const session = (await save({ client_key: "session", level_touched: true, ...person })).body.shift.id;
  const ids = { street, session };
  for (const step of steps) {
    if (typeof step === "number") sell(step);
    else
      for (const [exit, revenue] of Object.entries(step))
        await save({ id: ids[exit as keyof typeof ids], revenue, reason: "со слов фотографа" });
  }
  const { shifts, finance } = await read();
  return { server, post, shifts: shifts.slice(9), pay: finance.photoSalary - photoSalary };
}

test.each([
  ["typed later", [4000, { session: 5000 }], [6300, 5000], 5020],
  ["typed, and punched by its photographer, too", [{ session: 5000 }, 5000, { street: 2300 }], [2300, 5000], 3420],
  [
    "typed, while a sale in the street came to as much",
    [{ session: 5000 }, 5000, { street: 7300 }],
    [7300, 5000],
    5785,
  ],
  [
    "typed after a street total that held it",
    [5000, { street: 8000 }, { session: 5000 }, { street: 3000 }],
    [3000, 5000],
    3700,
  ],
  ["typed, and no part of the street total", [{ session: 5000 }, 5000, { street: 2900 }], [2900, 5000], 3660],
  [
    "both, and one more sale has been added to what was told by phone",
    [{ street: 2500 }, { session: 5000 }, 5000, 400, { street: 2900 }, { street: 2500 }],
    [2500, 5000],
    3500,
  ],
] as const)("a session beside street work: its sum is %s", async (_case, steps, takings, due) => {
  const { server, post, shifts, pay } = await liveBesideSession(steps);
  expect(shifts).toMatchObject(takings.map((revenue) => ({ revenue, checks_in_question: null })));
  expect(pay).toBe(due);
  server.switches.usePlainPlan();
  expect((await post("/api/work-day/commit", { status: "closed", plan: 5000 })).status).toBe(200);
});

test.each([
  ["has room for the session is asked about", [{ session: 5000 }, { street: 7300 }], [2300]],
  ["has it again after the answer is not", [{ session: 5000 }, { street: 12_300 }, { street: 7300 }], undefined],
])("a street total that %s", async (_case, steps, couldBe) => {
  const { shifts } = await liveBesideSession(steps);
  expect(shifts.map(({ checks_in_question }) => checks_in_question?.couldBe)).toEqual([couldBe, undefined]);
});

test.each([
  ["as they meet, is the session's", "14:50", [3000]],
  ["long before it is a sale in the street", "14:10", [0, 3000]],
])("for whoever has only a session that day, a check %s", async (_case, time, takings) => {
  const { server, save, read } = openWorkday({}, { now: `${TEST_DATE}T${time}:00+03:00` });
  const session = { employee_name: "Егор Лапин", start_time: "15:00", level_code: "IF", level_touched: true };
  await save({ client_key: "session", ...session });
  server.switches.deliverCheck({ employee: "Егор Лапин", amount: 3000 });
  expect((await read()).shifts.slice(9).map(({ revenue }) => revenue)).toEqual(takings);
});

test("a stuck check of somebody who has moved to another city since is theirs, and paid by their level", async () => {
  const { server, api, checks, read } = openWorkday({ city: "primorsk", login: "owner" });
  const stuck = 2;
  const { item } = (
    await api.get<{ item: CheckDeliveryItem & { employeeId: string } }>(`/api/check-delivery-inbox?id=${stuck}`)
  ).body;
  const { employees } = (await api.get<{ employees: RosterEmployee[] }>("/api/employees?city=primorsk")).body;
  const mover = employees.find(({ id }) => id === item.employeeId);
  for (const { id, employee_id } of (await read()).shifts)
    if (employee_id === mover?.id) await api.post(`/api/work-day/shift/${id}/cancel`, { reason: "не вышел" });
  expect((await api.post("/api/employees", { ...mover, city: "severogorsk", level_code: "PRO" })).status).toBe(200);

  expect((await api.post("/api/check-delivery-inbox/retry", { id: stuck, revision: 1 })).status).toBe(200);
  const active = (await checks()).items.filter(({ employeeId, voided }) => employeeId === mover?.id && !voided);
  expect(active.map(({ amount }) => amount)).toEqual([650]);
  expect((await read()).shifts.at(-1)).toMatchObject({ employee_id: mover?.id, level_code: "PRO", revenue: 650 });
  expect(server.world.cities[0]?.employees.some(({ id }) => id === mover?.id)).toBe(true);
});

test("a stuck check keeps the time at which it was taken, and is never its photographer's latest for being let in late", async () => {
  const { server, api, checks, read } = openWorkday({ city: "primorsk", login: "admin" });
  const { employees, timezone } = cityByCode(server.world, "primorsk");
  const seeded = (await checks()).items.map(({ id }) => id);
  server.switches.setClock(server.world.now() + 2 * 3_600_000);
  const sale = { employee: employees[0]?.fullName ?? "", amount: 300, city: "primorsk" };
  const { employeeName, time } = server.switches.deliverCheck(sale);
  await api.post("/api/check-delivery-inbox/retry", { id: 2, revision: 1 });
  await api.post("/api/check-guard/action", { eventKey: "primorsk:guard:1", action: "approve", reason: "сверено" });
  const minutesBefore = (minutes: number) =>
    cityWallClock(timezone, new Date(server.world.startedAt - minutes * 60_000)).time;
  const { items } = await checks();
  const taken = items.filter(({ id }) => !seeded.includes(id)).map((check) => check.time);
  expect(taken).toEqual([time, minutesBefore(12), minutesBefore(25)]);
  expect((await read()).shifts.find(({ employee_name }) => employee_name === employeeName)?.last_check_time).toBe(time);
});

test("a check that is entered the next morning heads the list of its day", async () => {
  const { server, post, checks, shiftOf } = openWorkday();
  const { id, employee_id } = await shiftOf("Анна Ветрова");
  server.switches.setClock(server.world.now() + 15 * 3_600_000);
  await post("/api/checks/manual", { shift_id: id, employee_id, amount: 711 });
  expect((await checks()).items[0]).toMatchObject({ amount: 711, time: "09:42" });
});

test.each([
  ["Яна Черных", "P", 250],
  ["Егор Лапин", "N", 300],
])("%s, whose card has no level, is paid for «%s», which is what the shift's card shows", async (name, level, pay) => {
  const { server, read } = openWorkday();
  const employee = server.world.cities[0]?.employees.find(({ fullName }) => fullName === name);
  Object.assign(employee ?? {}, { level: "" });
  const { photoSalary } = (await read()).finance;
  server.switches.deliverCheck({ employee: name, amount: 1000 });
  const { shifts, finance } = await read();
  expect([shifts.at(-1)?.level_code, finance.photoSalary - photoSalary]).toEqual([level, pay]);
});

test.each([
  ["severogorsk", "2026-07-17T07:59:00+03:00", "2026-07-16"],
  ["severogorsk", "2026-07-17T08:00:00+03:00", "2026-07-17"],
  ["kedrovsk", "2026-07-17T03:59:00+03:00", "2026-07-16"],
  ["kedrovsk", "2026-07-17T04:00:00+03:00", "2026-07-17"],
])("in %s a check at %s belongs to %s", async (city, moment, date) => {
  const { server, api, checks } = openWorkday({ city, date, login: "owner" });
  server.switches.setClock(moment);
  await api.post("/api/photographer/check", { city, amount: 123, full_name: "Кто угодно" });
  expect((await checks()).items[0]).toMatchObject({ amount: 123, employeeName: "Виктор Лерант" });
});

test("a bot's check enters the money once, whichever way a manager lets it in", async () => {
  const { api, checks } = openWorkday({ city: "primorsk", login: "admin" });
  const { total } = await checks();
  const afterClose = { id: 1, revision: 1, targetBusinessDate: TEST_DATE, reason: "пришёл после закрытия" };
  const guarded = { eventKey: "primorsk:guard:1", action: "approve", reason: "сверено" };

  expect((await api.post("/api/check-delivery-inbox/retry", afterClose)).status).toBe(409);
  for (const isRepeat of [false, true]) {
    expect((await api.post("/api/check-delivery-inbox/record-today", afterClose)).body).toMatchObject({
      alreadyRecorded: isRepeat,
      durableProof: { amountMinor: 90_000, businessDate: TEST_DATE },
    });
    expect((await api.post("/api/check-delivery-inbox/retry", { id: 2, revision: 1 })).status).toBe(200);
    expect((await api.post("/api/check-guard/action", guarded)).body).toMatchObject({ committed: true });
  }
  expect((await api.post("/api/check-guard/action", { ...guarded, action: "reject" })).status).toBe(409);
  expect((await checks()).total).toBe(total + 900 + 650 + 700);
});

test("a check whose sender has no employee card opens no shift, whoever asks for it", async () => {
  const { api, read } = openWorkday({ city: "primorsk", login: "admin" });
  const events = async () => (await api.get("/api/check-guard/events?city=primorsk")).body.items;
  const stranger = {
    eventKey: "primorsk:guard:3",
    identityDisplay: "Гость 4417",
    availableActions: ["reject", "block", "unblock"],
  };
  expect(await events()).toContainEqual(expect.objectContaining(stranger));
  const before = await read();

  const decide = (action: string) =>
    api.post("/api/check-guard/action", { eventKey: stranger.eventKey, action, reason: "сверено" });
  expect(await decide("approve")).toMatchObject({ status: 422, body: { error: NOBODYS_CHECK } });
  expect(await read()).toEqual(before);
  expect((await decide("reject")).status).toBe(200);
});

test.each(["16T08:00", "16T09:30", "16T13:00", "16T23:50", "17T00:10", "17T07:58"])(
  "a server started on the %s has a running day without checks from the future",
  async (moment) => {
    const { read, checks } = openWorkday({}, { now: `2026-07-${moment}:00+03:00` });
    const inDayOrder = (time: string) => `${time < "08:00" ? 1 : 0} ${time}`;
    const { day, shifts } = await read();
    const times = [moment.slice(3), ...(await checks()).items.map(({ time }) => time), "08:00"].map(inDayOrder);
    expect([day.status, shifts.length]).toEqual(["open", 9]);
    expect(times).toEqual(times.toSorted().reverse());
  },
);
