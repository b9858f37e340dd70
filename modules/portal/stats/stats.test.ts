/*
 * Checks the stats tab and the boards by the text that the page ends up with and by the queries
 * that reach the server. Replies are held or refused where the order of answers matters. The two
 * night tests start the clock before they create the server and mount the cabinet, so that both
 * sides live at the same hour. The last test needs no cabinet and turns a bare reply into markup.
 */
import { expect, test } from "vitest";
import { DEFAULT_MEMES } from "../../../lib/domain/leaderboard-memes";
import { globals } from "../../../lib/globals";
import { startInProcess } from "../../../server/in-process";
import { startClock } from "../../../tests/support/running-clock";
import { mountCabinet } from "../cabinet.fixture";
import { press, textOf } from "../checks/checks.fixture";
import { parseBoards, topBoardHtml } from "./top-board";

const [STATS, TOP] = [{ path: "/api/my/stats" }, { path: "/api/my/leaderboard" }];

/**
 * Gives an assertion that repeats until it holds, so it has to be awaited. Where a test reads
 * `textOf` directly, the text must already be there.
 */
const shown = (selector: string) => expect.poll(() => textOf(selector), { interval: 5 });

test("the stats follow the chosen period, and a slow answer for an earlier choice never shows", async () => {
  const { server } = await mountCabinet("stats");
  await shown("#portalDays").toMatch(/^1\d июля/);
  // Holds a single reply, so the choices made after it are answered while it still hangs.
  const held = server.switches.holdReply({ ...STATS, times: 1 });
  press('[data-decade="1"]');
  await held.hit;
  // The cards of the former period are gone as soon as another is chosen, not when its answer
  // comes.
  expect(textOf("#portalStatCards")).toBe("");
  press('[data-decade="3"]');
  await shown("#portalDays").toBe("За этот период закрытых смен нет.");
  // The answer for days 1–10 arrives after that of a later choice, and must not take its place.
  held.off();
  press('[data-month="2026-06"]');
  await shown("#portalDays").toMatch(/^2\d июня/);
  const asked = () => server.switches.requests(STATS).at(-1)?.query;
  // The third part is kept from July to June and ends there on the 30th.
  expect(asked()).toBe("?from=2026-06-21&to=2026-06-30");
  press('[data-decade="all"]');
  press('[data-month="2026-05"]');
  await shown("#portalDays").toMatch(/^\d+ мая/);
  // «Всё время» gave way to the whole month with the choice of May.
  expect(asked()).toBe("?from=2026-05-01&to=2026-05-31");
});

test("scope and metric switch without a read, also while the first one is on its way; a failed period says so", async () => {
  const { server } = await mountCabinet("top");
  // Pressed while the first read may still be running: the choice has to hold once the answer is
  // there.
  press('[data-ptop-scope="network"]');
  await shown("#portalTop").toMatch(/Твоё место в сети: #\d+/);
  const reads = server.switches.requests(TOP).length;
  press('[data-ptop-scope="city"]');
  press('[data-ptop-metric="quality"]');
  // Read without waiting: both switches repaint from the boards already at hand.
  expect(textOf("#portalTop")).toMatch(/Твоё место в городе.*Твоя строка.*Анна Ветрова ты \d+ балл/);
  expect(server.switches.requests(TOP)).toHaveLength(reads);

  // Has no limit on the number of times, so it refuses until `heal` is called.
  server.switches.refuse(TOP, 500);
  press('[data-ptop-period="week"]');
  await shown("#portalTop").toMatch(/Сервер временно недоступен.*Переключи период/);
  server.switches.heal();
  press('[data-ptop-period="day"]');
  await shown("#portalTop").toContain("Пока нет данных за период");
});

test("at night the top still is of the day, and of the month, that the shift belongs to", async () => {
  // One o'clock in the night of 1 August, which by the queries expected below still belongs to the
  // shift of 31 July.
  startClock(Date.parse("2026-08-01T01:00:00+03:00"));
  // Set before mounting, so that the first read already asks for the month.
  globals.state.ptopPeriod = "month";
  const { server } = await mountCabinet("top", "photographer", { server: startInProcess({ now: Date.now() }) });
  await expect
    .poll(() => server.switches.requests(TOP).at(-1)?.query)
    .toContain("from=2026-07-01&to=2026-07-31&period=month");
});

test("at night the stats and the month's pay still are of the month that the shift belongs to", async () => {
  startClock(Date.parse("2026-08-01T01:00:00+03:00"));
  const { server } = await mountCabinet("stats", "photographer", { server: startInProcess({ now: Date.now() }) });
  const asked = (path: string) => server.switches.requests({ path }).at(-1)?.query;
  // The day of the shift, 31 July, lies in the third part of its month, so the tab opens on the
  // 21st to the 31st.
  await expect.poll(() => asked("/api/my/stats")).toBe("?from=2026-07-21&to=2026-07-31");
  await globals.setPortalTab("checks");
  await expect.poll(() => asked("/api/my/payslip")).toBe("?month=2026-07");
});

test("the last place is added to a list of takings that stops before it, and to no list of quality", () => {
  const [first, last] = [
    { rank: 1, name: "Первая" },
    { rank: 60, name: "Последний" },
  ];
  // Rank 60 is missing from both `rows` and `qualityRows` and stands in `awardRows` alone, so any
  // difference between the two boards comes from the metric.
  const boards = parseBoards({ rows: [first], qualityRows: [first], awardRows: [first, last], myRank: 4 });
  const markupOf = (metric: "revenue" | "quality") =>
    topBoardHtml(boards[metric], "", { period: "month", slots: DEFAULT_MEMES }).markup;
  // «из 1» shows that the added last place is not counted among the rows. The flag `s` lets the
  // dots run across line breaks in the markup.
  expect(markupOf("revenue")).toMatch(/Нужно больше данных для сравнения.*из 1<.*Последний/s);
  expect(markupOf("quality")).not.toContain("Последний");
});
