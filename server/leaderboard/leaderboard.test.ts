/*
 * Checks the photographers' ranking through requests to an in-process server. Each test starts its
 * own server, so changes do not leak between tests. Most of them take a board, alter shifts or
 * cards directly in that server's world or reopen a day, and then ask again. Expected figures
 * largely come from the records, from an earlier reply or from another endpoint that must agree,
 * so they follow the test data.
 */
import { expect, test } from "vitest";
import type { GamePeriodCard } from "../../contracts/game";
import type { LeaderboardReply, ManagersReply } from "../../contracts/leaderboard";
import type { PortalStatsReply } from "../../contracts/portal-today";
import type { StaffFigures } from "../../contracts/team";
import { sumOf } from "../../lib/domain/money";
import { cityByCode } from "../ground/rights";
import { startInProcess, TEST_DATE } from "../in-process";
import { dayOf } from "../workday/days";
import { addShift, blankShiftFields, liveShifts } from "../workday/records";

const HOME = "severogorsk";
/**
 * A closed day with takings, and the last one that counts until the first test reopens it.
 */
const YESTERDAY = "2026-07-15";

function start() {
  const server = startInProcess();
  const board = async (query: string, login = "owner") =>
    (await server.api(login).get<LeaderboardReply>(`/api/gamification/leaderboard?${query}`)).body;
  // Hands out the live city of the running server, so what a test changes in it shows in the next
  // reply.
  return { ...server, board, city: (code: string) => cityByCode(server.world, code) };
}

test("a reopened day leaves the period and the career; the open day was never in them", async () => {
  const { board, api, city } = start();
  const before = await board(`period=all&city=${HOME}`);
  // The career adds up the same cities as the board. With one city and the whole period both
  // figures therefore cover the same days and must be equal for each row.
  expect(before.rows.map(({ careerRevenue }) => careerRevenue)).toEqual(before.rows.map(({ revenue }) => revenue));
  expect(await board(`period=day&city=${HOME}`)).toMatchObject({ from: TEST_DATE, count: 0, rows: [], awardRows: [] });

  await api("owner").post("/api/work-day/reopen", { city: HOME, date: YESTERDAY, reason: "Пересчёт чеков" });
  const takings = sumOf(liveShifts(dayOf(city(HOME), YESTERDAY)), ({ fields }) => fields.revenue);
  const after = await board(`period=all&city=${HOME}`);
  // Without takings on that day the two differences below would hold at zero and prove nothing.
  expect(takings).toBeGreaterThan(0);
  // `to` is the latest day found among the ranked people, so reopening the 15th moves it back to
  // the 14th.
  expect([before.to, after.to], "the last day that counts").toEqual([YESTERDAY, "2026-07-14"]);
  expect(before.totals.revenue - after.totals.revenue).toBe(takings);
  expect(sumOf(before.rows, (row) => row.careerRevenue) - sumOf(after.rows, (row) => row.careerRevenue)).toBe(takings);
});

test("a shift that names nobody is in the total and on no row", async () => {
  const { board, city } = start();
  const before = await board(`city=${HOME}`);
  const [shift] = liveShifts(dayOf(city(HOME), YESTERDAY));
  if (!shift) throw new Error("nobody worked yesterday");
  // Both fields are cleared because the ranking drops shares without a name, while the totals are
  // added up from all shares before that. The total therefore stays, and the rows lose exactly
  // this shift's revenue.
  Object.assign(shift.fields, { employee_id: "", employee_name: "" });
  const after = await board(`city=${HOME}`);
  expect(after.totals.revenue).toBe(before.totals.revenue);
  expect(sumOf(after.rows, ({ revenue }) => revenue)).toBe(before.totals.revenue - shift.fields.revenue);
});

// An empty code asks for no particular city. The owner then gets the rouble cities together, and
// the tenge city appears only when named, since one board holds one currency.
test.each([
  ["owner", "", "RUB", ["kedrovsk", "primorsk", HOME, "zarechye"]],
  ["owner", "aksai", "KZT", ["aksai"]],
  ["regional2", "", "RUB", ["kedrovsk", "primorsk"]],
  ["manager", "", "RUB", [HOME]],
])("%s asking for the city «%s» gets %s of their own cities", async (login, code, currency, cities) => {
  const { currencyCode, rows, totals } = await start().board(`city=${code}`, login);
  // A row's `city` is the one that brought the person most, so each expected city must be the main
  // one of somebody on the board.
  expect([currencyCode, [...new Set(rows.map(({ city }) => city))].sort()]).toEqual([currency, cities]);
  expect(totals.revenue).toBe(sumOf(rows, ({ revenue }) => revenue));
});

test("two cards of one person make one row, and a cut list still names its last place", async () => {
  const { board, city } = start();
  const [[own], [other]] = [(await board(`city=${HOME}`)).rows, (await board("city=primorsk")).rows];
  const cardOf = (code: string, id = "") => city(code).employees.find((card) => card.id === id);
  // Cards are joined by messenger handle, so copying it from the home leader's card to the other
  // leader's makes them one person.
  Object.assign(cardOf("primorsk", other?.employee_id) ?? {}, { telegram: cardOf(HOME, own?.employee_id)?.telegram });

  const { rows, count, awardRows } = await board("limit=2");
  expect(rows[0]?.revenue).toBe(Number(own?.revenue) + Number(other?.revenue));
  expect(rows[0]?.cities.toSorted()).toEqual(["primorsk", HOME]);
  // `rows` is cut to two, but the award rows come from the whole ranking, so the second of them
  // carries the rank equal to `count`.
  expect([rows.length, awardRows.map(({ rank }) => rank)]).toEqual([2, [1, count]]);
});

test("every shift is an exit, also on one date: the rows add up to the total, and agree with the team; the cabinet counts days", async () => {
  const { board, api, city } = start();
  const [best] = (await board(`city=${HOME}`)).rows;
  const { employee = "", employee_id = "", exits = 0, revenue = 0 } = best ?? {};
  const shift = { ...blankShiftFields(), employee_id, employee_name: employee, revenue: 700 };
  // The added shift falls on a date this person has already worked: the board gains an exit, while
  // the cabinet, which counts days, must still show the old number.
  addShift(dayOf(city(HOME), YESTERDAY), shift);
  const { rows } = (await api("owner").get<{ rows: StaffFigures[] }>(`/api/analytics/leaderboard?city=${HOME}`)).body;
  const [own] = (await board(`city=${HOME}`)).rows;
  // The average is worked out again from the new sums: 3 exits with 2300 would become 4 with 3000,
  // which is 750 per exit.
  expect(own).toMatchObject({ employee_id, exits: exits + 1, avgPerExit: Math.round((revenue + 700) / (exits + 1)) });
  expect(rows[0]).toMatchObject({ employee_id, exits: own?.exits, avgPerExit: own?.avgPerExit });
  const cabinet = `/api/my/stats?from=2026-07-01&to=${TEST_DATE}&as=${employee_id}`;
  expect((await api("owner").get<PortalStatsReply>(cabinet)).body.totals.exits).toBe(exits);

  addShift(dayOf(city("primorsk"), YESTERDAY), shift);
  const network = await board("");
  // The same employee id in a second city adds to the same row, so both added shifts count there.
  expect(network.rows.find((row) => row.employee_id === employee_id)?.exits).toBe(exits + 2);
  expect(network.totals.exits).toBe(sumOf(network.rows, (row) => row.exits));
});

test("a row and its card agree, and the marathon goes by the streak", async () => {
  const { board, api } = start();
  const { rows, thresholds } = await board(`city=${HOME}`);
  for (const { employee_id, revenue, exits, avgPerExit, level, streak, badges } of rows) {
    const { body } = await api("owner").get<GamePeriodCard>(
      `/api/gamification/me?employee_id=${employee_id}&city=${HOME}`,
    );
    expect(body.card).toMatchObject({ revenue, exits, avgPerExit, level, streak, badges });
    // Checked in both directions: the badge is there when the longest streak reaches the threshold
    // and missing when it does not.
    expect(badges.some(({ code }) => code === "marathon")).toBe(streak.longest >= thresholds.marathonDays);
  }
  // The employee exists, but asking for them under another city must answer 404 rather than show
  // the card.
  const stranger = await api("admin").get(`/api/gamification/me?employee_id=${rows[0]?.employee_id}&city=primorsk`);
  expect(stranger.status).toBe(404);
});

test("a manager of one city is set against nobody else's figures", async () => {
  const { board, api } = start();
  const { awardRows } = (await api("manager").get<ManagersReply>("/api/gamification/managers?period=month")).body;
  const { revenue, exits } = (await board("", "manager")).totals;
  // The manager is the only entry, with figures equal to the totals of their own board. That board
  // request names no period, so its default has to give the same sums as the month.
  expect(awardRows).toEqual([{ employee: "Ольга Громова", citiesCount: 1, exits, revenue }]);
});
