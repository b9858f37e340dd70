import { expect, test } from "vitest";
import type { PayrollReport } from "../../contracts/payroll";
import type { PortalCheckReceipt } from "../../contracts/portal-checks";
import type { RosterEmployee } from "../../contracts/team";
import type { DayChecksReply, WorkDayReply } from "../../contracts/workday-api";
import { cityByCode } from "../ground/rights";
import { startInProcess } from "../in-process";
import { guardedChecksOf } from "./check-guard";
import { takingsWith } from "./takings";
import { openWorkday } from "./workday.fixture";

const CITY = "severogorsk";
/** A check that nobody knew of when the total was typed. */
const LATE = 0;

test.each<[string, number, [known: number, now: number][], number[], number]>([
  [
    "7000 named before the checks came",
    7000,
    [
      [LATE, 3000],
      [LATE, 4000],
    ],
    [],
    7000,
  ],
  [
    "checks that come to more than was named",
    7000,
    [
      [3000, 3000],
      [LATE, 4500],
    ],
    [],
    7500,
  ],
  ["a check after the total", 7000, [[LATE, 6000]], [1000], 8000],
  ["a slip of 40 000 that was put right", 7000, [[LATE, 4000]], [], 7000],
  [
    "a total that was put right before its check",
    7400,
    [
      [6900, 6900],
      [5000, 500],
    ],
    [],
    7400,
  ],
  [
    "the same, and a late check",
    7400,
    [
      [6900, 6900],
      [5000, 500],
      [LATE, 300],
    ],
    [],
    7700,
  ],
  ["money that is missing", 4000, [[5000, 5000]], [], 4000],
  [
    "money that is missing, and a late check",
    4000,
    [
      [5000, 5000],
      [LATE, 300],
    ],
    [],
    4300,
  ],
  ["a check that was too small", 7000, [[3000, 7500]], [], 7500],
  ["a check too many, which is deleted", 4000, [[4000, 4000]], [500], 4500],
])("%s", (_case, amount, covered, later, expected) => {
  const covers = new Map(covered.map(([known], place) => [`covered ${place}`, known]));
  const checks = covered.map(([, now], place) => ({ id: `covered ${place}`, amount: now }));
  const added = later.map((sum, place) => ({ id: `later ${place}`, amount: sum }));
  expect(takingsWith({ amount, at: 0, covers }, [...checks, ...added])).toBe(expected);
});

/** Between two checks the photographer says "7000 so far". A check of 500 was first entered as 5000. */
const TAKEN = { early: [6000, "18:00"], slip: [5000, "19:00"], late: [1000, "21:00"] } as const;
const NAMED = { total: 7000, at: "20:00" };
/** In the order in which the server hears of it. */
const EVENINGS = [
  "early slip total put-right late",
  "early slip put-right total late",
  "early total slip late put-right",
  "total early slip put-right late",
  "total late slip early put-right",
  "late slip put-right early",
  "early slip late put-right",
];
const DATES = ["2026-08-03", "2026-08-04", "2026-08-05"];
const NEWCOMER = "Ада Новикова";
/** What the levels pay of 6000 and more. */
const PEOPLE = [
  { name: NEWCOMER, levels: ["P", "N", "N"], rates: [0.3, 0.35, 0.35] },
  { name: "Анна Ветрова", levels: ["PRO", "PRO", "PRO"], rates: [0.5, 0.5, 0.5] },
  { name: "Вера Зимина", levels: ["SH", "SH", "SH"], rates: [0.4, 0.4, 0.4] },
];

test("in whatever order their checks and totals arrive, three people are paid for what they took", async () => {
  const server = startInProcess();
  const [api, device] = [server.api("owner"), server.connect("owner")];
  const clock = (date: string, time: string) => Date.parse(`${date}T${time}:00+03:00`);
  const dayOf = (date: string) => `/api/work-day?city=${CITY}&date=${date}`;
  server.switches.setClock(clock("2026-08-03", "10:00"));
  await api.post("/api/employees", { city: CITY, full_name: NEWCOMER, status: "active" });
  const { employees } = (await api.get<{ employees: RosterEmployee[] }>(`/api/employees?city=${CITY}`)).body;

  /** The manager types the total without a network, and it arrives at 23:00. */
  async function nameTotal(date: string, name: string, level_code = ""): Promise<void> {
    const { shifts } = (await api.get<WorkDayReply>(dayOf(date))).body;
    const { id, level_code: level = level_code } = shifts.find((each) => each.employee_name === name) ?? {};
    const employee_id = employees.find(({ full_name }) => full_name === name)?.id;
    const shift = { id, client_key: `${date} ${name}`, employee_id, level_code: level, revenue: NAMED.total };
    const body = JSON.stringify({ city: CITY, date, ...shift, reason: "со слов фотографа" });
    const waited = String(server.world.now() - clock(date, NAMED.at));
    const headers = { "Content-Type": "application/json", "X-Tarkel-Waited-Ms": waited };
    expect((await device("/api/work-day/shift", { method: "POST", headers, body })).status).toBe(200);
  }

  const due: Record<string, number> = {};
  for (const [turn, date] of DATES.entries()) {
    server.switches.setClock(clock(date, "23:00"));
    for (const [place, { name, levels, rates }] of PEOPLE.entries()) {
      const evening = (EVENINGS[(turn * PEOPLE.length + place) % EVENINGS.length] ?? "").split(" ");
      const ids: Record<string, string> = {};
      for (const step of evening) {
        if (step === "total") await nameTotal(date, name, levels[turn]);
        else if (step === "put-right") {
          const correction = { amount: 500, expected_amount_minor: 500_000, reason: "лишний ноль" };
          expect((await api.send("PATCH", `/api/checks/${ids.slip}`, correction)).status).toBe(200);
        } else {
          const [amount, time] = TAKEN[step as keyof typeof TAKEN];
          ids[step] = server.switches.deliverCheck({ employee: name, amount, madeAt: clock(date, time) }).id;
        }
      }
      const takings = evening.includes("total") ? 8000 : 7500;
      due[name] = (due[name] ?? 0) + takings * (rates[turn] ?? 0);
    }
    // Each total held what was taken until it was named, and nothing later.
    for (const { id, revenue, checks_in_question } of (await api.get<WorkDayReply>(dayOf(date))).body.shifts) {
      if (checks_in_question) await api.post("/api/work-day/shift", { city: CITY, date, id, revenue });
    }
    server.switches.usePlainPlan();
    const closing = { city: CITY, date, status: "closed", plan: 5000 };
    expect((await api.post("/api/work-day/commit", closing)).status).toBe(200);
  }
  const period = `from=${DATES[0]}&to=${DATES.at(-1)}`;
  const { rows } = (await api.get<PayrollReport>(`/api/payroll?city=${CITY}&${period}`)).body;
  const paid = rows.filter(({ employee }) => employee in due).map(({ employee, payout }) => [employee, payout]);
  expect(Object.fromEntries(paid)).toEqual(due);
});

const ANNA = "Анна Ветрова";

test.each<[string, (number | "agree" | "delete last" | { typed: number })[], number[]]>([
  [
    "later ones that happen to fit the missing sum",
    [2000, { typed: 3500 }, 700, 800, 600],
    [2000, 3500, 4200, 5000, 5600],
  ],
  ["they were in it", [2000, { typed: 5000 }, 3000, { typed: 5000 }, 400], [2000, 5000, 8000, 5000, 5400]],
  ["they were not", [{ typed: 5000 }, 2000, "agree", 3000], [5000, 7000, 7000, 10_000]],
  ["one is deleted", [{ typed: 5000 }, 2000, 3000, "delete last"], [5000, 7000, 10_000, 7000]],
])(
  "checks count on top of a typed total until somebody says that they were in it: %s",
  async (_case, steps, expected) => {
    const { server, save, read, api } = openWorkday({ date: "2026-08-03" });
    server.switches.setClock("2026-08-03T20:00:00+03:00");
    const seen: number[] = [];
    for (const step of steps) {
      const shift = (await read()).shifts.find(({ employee_name }) => employee_name === ANNA);
      if (typeof step === "number") server.switches.deliverCheck({ employee: ANNA, amount: step });
      else if (step === "delete last") {
        const { items } = (await api.get<DayChecksReply>(`/api/checks?city=${CITY}&date=2026-08-03`)).body;
        await api.send("DELETE", `/api/checks/${items[0]?.id}`, {
          expected_amount_minor: (items[0]?.amount ?? 0) * 100,
          reason: "дважды",
        });
      } else {
        const revenue = step === "agree" ? shift?.revenue : step.typed;
        await save({ id: shift?.id, employee_name: ANNA, revenue, reason: "чеки уже были в нём" });
      }
      seen.push((await read()).shifts.find(({ employee_name }) => employee_name === ANNA)?.revenue ?? 0);
    }
    expect(seen).toEqual(expected);
  },
);

const DATE = "2026-08-03";
const [TIMUR, VERA, GLEB] = ["Тимур Садыков", "Вера Зимина", "Глеб Орлов"];
const moment = (time: string) => `${DATE}T${time}:00+03:00`;

test.each([true, false])(
  "a day of typed totals and checks that came after them closes to the rouble. The totals held them already: %s",
  async (wereIn) => {
    const { server, api, read, save, post } = openWorkday({ date: DATE, login: "owner" });
    const punch = (employee: string, amount: number, time: string) =>
      server.switches.deliverCheck({ employee, amount, madeAt: Date.parse(moment(time)) });
    const shiftsOf = async (name: string) =>
      (await read()).shifts.filter(({ employee_name }) => employee_name === name);
    const typeTotal = async (name: string, revenue: number, fields: object = {}) =>
      expect((await save({ id: (await shiftsOf(name)).at(-1)?.id, revenue, ...fields })).status).toBe(200);

    server.switches.setClock(moment("14:00"));
    for (const name of [ANNA, TIMUR, VERA, GLEB]) punch(name, 6000, "10:00");
    await typeTotal(GLEB, 7000, { end_time: "14:00", level_code: "SH" });
    const [{ employee_id } = { employee_id: "" }] = await shiftsOf(GLEB);
    await save({ client_key: "evening", employee_id, employee_name: GLEB, start_time: "15:00", level_code: "SH" });
    punch(GLEB, 6000, "15:00");

    server.switches.setClock(moment("18:00"));
    const phone = server.api("photographer2");
    const { body: slip } = await phone.post<PortalCheckReceipt>("/api/my/check", { amount: 150, client_key: "slip" });
    await typeTotal(ANNA, 8000, { level_code: "PRO" });
    await typeTotal(TIMUR, 8000, { level_code: "SH" });
    await typeTotal(VERA, 9000, { level_code: "SH" });
    await typeTotal(GLEB, 8000);
    const correction = { amount: 1500, expected_amount_minor: 15_000 };
    expect((await phone.send("PATCH", `/api/my/checks/${slip.check.id}`, correction)).status).toBe(200);

    server.switches.setClock(moment("20:00"));
    punch(ANNA, 700, "17:30");
    punch(ANNA, 500, "19:00");
    punch(GLEB, 400, "13:00");
    punch(GLEB, 300, "17:00");
    const [{ employee_id: employeeId } = { employee_id: "" }] = await shiftsOf(VERA);
    const city = cityByCode(server.world, CITY);
    guardedChecksOf(city).push({
      eventKey: "held",
      city: CITY,
      employeeId,
      employeeName: VERA,
      identityDisplay: "",
      identity: { kind: "telegram_id", value: "1" },
      amount: 600,
      reasons: [],
      channel: "telegram",
      canonicalCheckId: "",
      blockedUntil: "",
      businessDate: DATE,
      sourceEventAt: moment("17:45"),
    });
    await api.post("/api/check-guard/action", { eventKey: "held", action: "approve", reason: "сверено" });

    const unanswered = (await read()).shifts.map(({ employee_name, revenue }) => [employee_name, revenue]);
    expect(unanswered).toEqual([
      [ANNA, 8500],
      [TIMUR, 8000],
      [VERA, 9000],
      [GLEB, 7000],
      [GLEB, 8000],
    ]);
    server.switches.usePlainPlan();
    const close = () => post("/api/work-day/commit", { status: "closed", plan: 5000 });
    const taken = wereIn ? [8500, 8000, 9000, 7000, 8000] : [9200, 9350, 9600, 7400, 8300];
    for (const [place, { id, revenue, checks_in_question }] of (await read()).shifts.entries()) {
      expect(await close()).toMatchObject({ status: 422, body: { code: "TAKINGS_IN_QUESTION" } });
      expect([revenue, ...(checks_in_question?.couldBe ?? [])]).toContain(taken[place]);
      await save({ id, revenue: taken[place], reason: "чеки уже были в нём" });
    }
    expect((await close()).status).toBe(200);
    const { rows } = (await api.get<PayrollReport>(`/api/payroll?city=${CITY}&from=${DATE}&to=${DATE}`)).body;
    const paid = Object.fromEntries(rows.map(({ employee, payout }) => [employee, payout]));
    const due = wereIn
      ? { [ANNA]: 4250, [TIMUR]: 3200, [VERA]: 3600, [GLEB]: 6000 }
      : { [ANNA]: 4600, [TIMUR]: 3740, [VERA]: 3840, [GLEB]: 6280 };
    expect(paid).toMatchObject(due);
  },
);

test.each([
  ["that evening", "16T23:40", "23:40"],
  ["the next afternoon", "17T13:30", ""],
])("takings typed %s say when work ended only if they were told on the same day", async (_case, now, time) => {
  const { server, save, shiftOf } = openWorkday();
  const { id } = await shiftOf("Глеб Орлов");
  server.switches.setClock(`2026-07-${now}:00+03:00`);
  await save({ id, revenue: 9000 });
  expect((await shiftOf("Глеб Орлов")).takings_typed_at).toBe(time);
});
