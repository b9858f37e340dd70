import { expect, test } from "vitest";
import type { PayrollReport } from "../../contracts/payroll";
import type { RosterEmployee } from "../../contracts/team";
import type { DayChecksReply, WorkDayReply } from "../../contracts/workday-api";
import { startInProcess } from "../in-process";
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
  server.switches.setClock(clock("2026-08-03", "10:00"));
  await api.post("/api/employees", { city: CITY, full_name: NEWCOMER, status: "active" });
  const { employees } = (await api.get<{ employees: RosterEmployee[] }>(`/api/employees?city=${CITY}`)).body;

  /** The manager types the total without a network, and it arrives at 23:00. */
  async function nameTotal(date: string, name: string, level_code = ""): Promise<void> {
    const { shifts } = (await api.get<WorkDayReply>(`/api/work-day?city=${CITY}&date=${date}`)).body;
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
