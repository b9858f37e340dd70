import { expect, test } from "vitest";
import type { PortalCheckHistory } from "../../../contracts/portal-checks";
import type {
  PortalEarningsLive,
  PortalHomeShift,
  PortalLeaderboardReply,
  PortalLeaderLive,
  PortalMenteeItem,
  PortalStatsReply,
  PortalWeekStats,
} from "../../../contracts/portal-today";
import type { RosterEmployee } from "../../../contracts/team";
import type { WorkDayReply } from "../../../contracts/workday-api";
import { sumOf } from "../../../lib/domain/money";
import { startInProcess, TEST_DATE } from "../../in-process";
import { awardsOf } from "../../pay/awards";
import { openWorkday } from "../../workday/workday.fixture";

interface Home {
  revision: string;
  shift: PortalHomeShift;
  earnings: PortalEarningsLive;
  mentees: { items: PortalMenteeItem[] };
  week: PortalWeekStats;
}

const JULY = "from=2026-07-01&to=2026-07-31";

function start() {
  const workday = openWorkday();
  const { server } = workday;
  /** The manager's preview of anybody in the home city. */
  async function cabinetOf<Body>(name: string, path: string): Promise<Body> {
    const id = server.world.cities[0]?.employees.find(({ fullName }) => fullName === name)?.id;
    return (await workday.api.get<Body>(`/api/my/${path}${path.includes("?") ? "&" : "?"}as=${id}`)).body;
  }
  return { ...workday, cabinetOf, own: server.api("photographer") };
}

test("every photographer's takings and pay are those of the manager's day, and after its closing those of the stats", async () => {
  const { api, cabinetOf, post, read, save, server, shiftOf } = start();
  await save({ id: (await shiftOf("Анна Ветрова")).id, bonus: 700 });
  const { shifts } = await read();
  const range = `/api/work-day/range?city=severogorsk&from=${TEST_DATE}&to=${TEST_DATE}`;
  const paid = (await api.get<{ days: { shifts: { salary: number }[] }[] }>(range)).body.days.flatMap(
    (day) => day.shifts,
  );
  const homes = await Promise.all(shifts.map(({ employee_name }) => cabinetOf<Home>(employee_name, "home")));
  expect(homes.map(({ earnings }) => [earnings.shiftRevenue, earnings.earnedToday - earnings.rate.trainee])).toEqual(
    shifts.map(({ revenue }, place) => [revenue, paid[place]?.salary]),
  );
  expect(homes.map(({ shift }) => shift.state).join()).toBe(
    "active,active,active,active,active,active,scheduled,completed,completed",
  );

  const statsOf = (name: string) => cabinetOf<PortalStatsReply>(name, `stats?from=${TEST_DATE}&to=${TEST_DATE}`);
  expect((await statsOf("Анна Ветрова")).breakdown).toEqual([]);
  await post("/api/work-day/commit", { status: "closed" });
  const { finance }: WorkDayReply = await read();
  const totals = await Promise.all(shifts.map(async ({ employee_name }) => (await statsOf(employee_name)).totals));
  const closed = await Promise.all(shifts.map(({ employee_name }) => cabinetOf<Home>(employee_name, "home")));
  expect(closed.map(({ earnings }) => earnings.pay?.total)).toEqual(totals.map(({ payout }) => payout));
  // The day's duel moves money between two of them, and adds none. An award is no cost of the day.
  const awarded = sumOf(server.world.cities.flatMap(awardsOf), ({ amount }) => amount);
  expect(sumOf(totals, ({ payout }) => payout) - awarded).toBe(
    finance.photoSalary + finance.traineeSalary + finance.bonus,
  );
  expect(totals[0]).toMatchObject({
    exits: 1,
    revenue: 11_400,
    bonus: 700,
    payout: (totals[0]?.salary ?? 0) + 700 + 190,
  });
});

test("a check moves the board's revision, the week and the goal; the passing of time alone moves the trainee's silence", async () => {
  const { own, server } = start();
  const home = async () => (await own.get<Home>("/api/my/home?mode=full")).body;
  const before = await home();
  expect((await home()).revision).toBe(before.revision);
  expect(before.shift).toMatchObject({ date: "16 июля, чт", level: "ПРО", location: "Набережная", checksCount: 14 });
  expect(before.mentees.items).toMatchObject([
    { name: "Софья Лунина", revenue: 1900, lastCheckLocal: "18:38", sinceMin: 4 },
  ]);

  server.switches.deliverCheck({ employee: "Анна Ветрова", amount: 500 });
  server.switches.setClock(server.world.now() + 30 * 60_000);
  const after = await home();
  expect([after.revision === before.revision, after.mentees.items[0]?.sinceMin]).toEqual([false, 34]);
  expect(after.week.weekSum - before.week.weekSum).toBe(500);
  expect((after.week.goal?.doneMonth ?? 0) - (before.week.goal?.doneMonth ?? 0)).toBe(250);
});

test("a day that has only begun puts neither the week behind the last one nor the month's forecast lower", async () => {
  const { own, server } = start();
  const weekAt = async (moment: string) => {
    server.switches.setClock(`2026-07-17T${moment}:00+03:00`);
    return (await own.get<Home>("/api/my/home")).body.week;
  };
  const [before, after] = [await weekAt("07:59"), await weekAt("08:01")];
  expect(before.prevToDate).toBeGreaterThan(0);
  expect([after.weekSum, after.prevToDate]).toEqual([before.weekSum, before.prevToDate]);
  expect((after.forecast?.earned ?? 0) / (before.forecast?.earned ?? 0)).toBeCloseTo(1, 1);
});

test("a day of the month begins with the first of its shifts", async () => {
  const { own, server, api } = start();
  const daysAt = async (moment: string) => {
    server.switches.setClock(`2026-07-17T${moment}:00+03:00`);
    return (await own.get<Home>("/api/my/home")).body.week.month?.daysWorked ?? 0;
  };
  const before = await daysAt("09:00");
  const shift = { city: "severogorsk", date: "2026-07-17", employee_name: "Анна Ветрова" };
  for (const start_time of ["11:00", "17:00"])
    expect((await api.post("/api/work-day/shift", { ...shift, start_time })).status).toBe(200);
  expect([await daysAt("10:59"), await daysAt("11:00")]).toEqual([before, before + 1]);
});

test("the month counts an award that is dated its last day, and the record a day that is not closed yet", async () => {
  const { api, own, server } = start();
  const read = async () => {
    const { earnings, week } = (await own.get<Home>("/api/my/home")).body;
    const { gross } = (await own.get<{ gross: { total: number } }>("/api/my/payslip?month=2026-07")).body;
    return {
      best: earnings.progress.bestShiftRevenue,
      sums: [gross.total, week.month?.earned ?? 0, week.goal?.doneMonth ?? 0, week.forecast?.earned ?? 0],
    };
  };
  const before = await read();
  const [city] = server.world.cities;
  if (city) awardsOf(city).push({ employeeId: "101", name: "", date: "2026-07-31", amount: 900, source: "goals" });
  const after = await read();
  expect(after.sums.map((sum, place) => sum - (before.sums[place] ?? 0))).toEqual([900, 900, 900, 900]);

  const yesterday = { city: "severogorsk", date: "2026-07-15" };
  await server.api("owner").post("/api/work-day/reopen", { ...yesterday, reason: "сверка" });
  await api.post("/api/work-day/shift", { ...yesterday, employee_id: "101", level_code: "PRO", revenue: 90_000 });
  expect((await read()).best).toBeGreaterThanOrEqual(90_000);
});

test("a saved camera stands on the manager's card and raises the cursor; a preview saves nothing", async () => {
  const { own, api, server, shiftOf } = start();
  const cursor = server.world.cursor;
  await own.post("/api/my/gear", { camera: " Sony A77 ", powerbank: true });
  expect((await api.post("/api/my/gear?as=101", { camera: "Canon 7D" })).status).toBe(403);
  expect((await own.post("/api/my/gear", { camera: " " })).status).toBe(400);
  expect((await own.get("/api/my/gear")).body).toEqual({ ok: true, camera: "Sony A77", powerbank: true });
  expect([(await shiftOf("Анна Ветрова")).camera, server.world.cursor > cursor]).toEqual(["Sony A77", true]);
});

test("the boards agree with the own stats, rank within one currency, and count a correction against the quality", async () => {
  const { own, api, checks, post, server } = start();
  const board = async () => (await own.get<PortalLeaderboardReply>(`/api/my/leaderboard?${JULY}&period=month`)).body;
  const { totals } = (await own.get<PortalStatsReply>(`/api/my/stats?${JULY}`)).body;
  const { city, network } = await board();
  expect([city.my, network.my]).toMatchObject(
    Array(2).fill({ revenue: totals.revenue, exits: totals.exits, cleanRate: 100 }),
  );
  expect((await own.get("/api/my/payslip?month=2026-07")).body.gross).toEqual({ total: totals.payout });

  const inTenge = server.world.cities
    .filter(({ currencyCode }) => currencyCode === "KZT")
    .flatMap(({ employees }) => employees.map(({ id }) => id));
  const live = (await own.get<PortalLeaderLive>("/api/my/leaderboard-live")).body;
  expect([...network.rows, ...live.top3].filter(({ employeeId }) => inTenge.includes(employeeId))).toEqual([]);
  expect(live.city).toMatchObject({ rank: 1, revenue: 11_400, total: 9 });

  for (const { id, amount } of (await checks()).items.filter(({ employeeName }) => employeeName === "Анна Ветрова")) {
    await api.send("PATCH", `/api/checks/${id}`, { amount: amount + 50, expected_amount_minor: amount * 100 });
  }
  await post("/api/work-day/commit", { status: "closed" });
  expect((await board()).city.myQuality?.cleanRate).toBeLessThan(95);
});

test("a photographer who moves to another city keeps their tasks and the checks of the last days in sight", async () => {
  const { server, own } = start();
  const seen = async () => {
    const { tasks } = (await own.get<{ tasks: { tasks: object[] } }>("/api/my/home")).body;
    const { items } = (await own.get<PortalCheckHistory>("/api/my/checks-log")).body;
    return { tasks: tasks.tasks, items };
  };
  const before = await seen();
  expect([before.tasks.length, before.items.length].every((count) => count > 0)).toBe(true);
  const owner = server.api("owner");
  const { employees } = (await owner.get<{ employees: RosterEmployee[] }>("/api/employees?city=severogorsk")).body;
  const mover = employees.find(({ id }) => id === server.account("photographer").employeeId);
  expect((await owner.post("/api/employees", { ...mover, city: "primorsk" })).status).toBe(200);
  expect(await seen()).toEqual(before);
});

type Exit = [level: string, start: string, end: string, typed?: number];
const STREET: Exit = ["SSH", "12:00", ""];
const ENDED_STREET: Exit = ["SSH", "12:00", "17:30"];
const SESSION: Exit = ["IF", "15:00", "16:00"];

test.each<[time: string, exits: Exit[], goesTo: string, named?: string]>([
  ["14:55", [STREET, SESSION], "СШ 12:00"],
  ["15:00", [STREET, SESSION], "ИФ 15:00"],
  ["16:14", [STREET, SESSION], "ИФ 15:00"],
  ["16:15", [STREET, SESSION], "СШ 12:00"],
  // Its client has paid.
  ["15:30", [STREET, ["IF", "15:00", "16:00", 5000]], "СШ 12:00"],
  ["18:20", [ENDED_STREET, ["IF", "18:00", ""]], "ИФ 18:00"],
  ["19:45", [STREET, ["IF", "18:00", ""]], "СШ 12:00"],
  ["15:00", [SESSION], "ИФ 15:00"],
  ["16:59", [SESSION], "ИФ 15:00"],
  // A whole day of sessions on one card.
  ["17:44", [["IF", "11:00", ""]], "ИФ 11:00"],
  ["13:00", [["IF", "", ""]], "ИФ "],
  ["15:50", [SESSION, ["IF", "16:30", "17:30"]], "ИФ 15:00"],
  ["16:05", [["IF", "16:00", "17:00"], SESSION], "ИФ 16:00"],
  // Between two shifts it names the next one.
  ["17:40", [ENDED_STREET, ["IF", "18:00", ""]], "СШ 12:00", "ИФ 18:00"],
  ["13:00", [SESSION], "СШ 13:00", "ИФ 15:00"],
])("at %s a check beside %j goes to %s, as the phone says", async (time, exits, goesTo, named = goesTo) => {
  const server = startInProcess();
  const [date, city, employee_name] = ["2026-08-03", "severogorsk", "Тимур Садыков"];
  const at = (hour: string) => server.switches.setClock(`${date}T${hour}:00+03:00`);
  const employee_id = server.world.cities[0]?.employees.find(({ fullName }) => fullName === employee_name)?.id;
  for (const [place, [level_code, start_time, end_time, revenue]] of exits.entries()) {
    at(revenue ? start_time : "09:00");
    const body = { city, date, client_key: `${place}`, employee_id, employee_name, level_touched: true };
    await server.api("owner").post("/api/work-day/shift", { ...body, level_code, start_time, end_time, revenue });
  }
  at(time);
  const phone = server.api("photographer2");
  const { level, startTime, state } = (await phone.get<Home>("/api/my/home")).body.shift;
  await phone.post("/api/my/check", { amount: 700, client_key: "sale" });
  const { shifts } = (await server.api("owner").get<WorkDayReply>(`/api/work-day?city=${city}&date=${date}`)).body;
  const taken = shifts.filter(({ check_count }) => check_count > 0);
  const levels: Record<string, string> = { SSH: "СШ", IF: "ИФ" };
  expect(taken.map(({ level_code, start_time }) => `${levels[level_code]} ${start_time}`)).toEqual([goesTo]);
  const isOut = exits.some(([, start, end]) => start !== "" && start <= time && (!end || time < end));
  expect([`${level} ${startTime}`, state === "active"]).toEqual([named, isOut]);
});
