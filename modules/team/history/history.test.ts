/*
 * Tests the work history from the time of a check to the whole panel on a mounted screen. The
 * panel tests start from openHistory, which opens the card of employee 101, unfolds the section
 * and waits for the loaded status; the tests of times and of paging need no screen. Replies that
 * must be refused are made from a good one with one field changed, so a failure points at that
 * field.
 */
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import type { StaffFigures } from "../../../contracts/team";
import type { HistoryPageReply } from "../../../contracts/work-history";
import { sumOf } from "../../../lib/domain/money";
import { globals } from "../../../lib/globals";
import { startInProcess } from "../../../server/in-process";
import { mountScreen } from "../../../tests/support/mount-screen";
import { checkTime } from "./replies";

const PATH = "/api/my/work-history";

const status = () => document.querySelector("[data-history-status]")?.textContent;
/**
 * Queried anew at each call, since a new page replaces the day elements.
 */
const days = () => [...document.querySelectorAll<HTMLDetailsElement>(".history-day")];

async function openHistory() {
  const mounted = await mountScreen("team.employee", "admin");
  await globals.openEmployeeDialog({ id: "101", city: "severogorsk", full_name: "Анна Ветрова" });
  await page.getByText("История рабочих дней").click();
  // This text comes after the rows are in place and only when there is no further page, so the
  // period that the server chooses has to fit on one page.
  await expect.poll(status).toBe("Период загружен.");
  return mounted;
}

// Novosibirsk is seven hours ahead of UTC here. Without a zone 07:20 is UTC and shows as 14:20;
// with +03:00 it is 04:20 UTC and shows as 11:20. The 30th of February has the right shape but is
// no calendar date, and hour 24 already fails the pattern.
test.each([
  ["2024-03-05 07:20:00", "05.03.2024, 14:20:00"],
  ["2024-03-05T07:20:00.123456+03:00", "05.03.2024, 11:20:00"],
  ["2024-02-30 10:00:00", "Время недоступно"],
  ["2024-03-05 24:00:00", "Время недоступно"],
])("a check of %s shows %s", (createdAt, shown) => {
  expect(checkTime(createdAt, "Asia/Novosibirsk")).toBe(shown);
});

test("the pages of a period hold each day once, and the closed ones add up to the card's takings", async () => {
  const api = startInProcess().api("admin");
  const period = "from=2026-04-01&to=2026-07-31";
  const all = [];
  // An empty cursor asks for the first page, and a null one in the answer ends the loop.
  for (let cursor: string | null = ""; cursor !== null; ) {
    const { body }: { body: HistoryPageReply } = await api.get<HistoryPageReply>(
      `${PATH}?as=101&${period}&cursor=${cursor}`,
    );
    all.push(...body.days);
    cursor = body.nextCursor;
  }
  const { rows } = (await api.get<{ rows: StaffFigures[] }>(`/api/analytics/leaderboard?city=severogorsk&${period}`))
    .body;
  const closed = all.filter((day) => day.status === "closed");
  // The panel accepts no page of more than 30 days, so a period with more closed days than that
  // takes several pages. A day repeated or lost between them would shift the sums compared below.
  expect(closed.length).toBeGreaterThan(30);
  expect(rows.find(({ employee_id }) => employee_id === "101")).toMatchObject({
    revenue: sumOf(closed, ({ money }) => money.revenue),
    exits: sumOf(closed, ({ exits }) => exits),
  });
});

test("a day opens into its shifts and checks, in the city's money and time", async () => {
  const { server } = await openHistory();
  const [today] = days();
  today?.querySelector("summary")?.click();
  await expect.poll(() => today?.textContent).toContain("Выход 1");
  const { body } = await server.api("admin").get<HistoryPageReply>(`${PATH}?as=101`);
  const takings = body.days[0]?.money.revenue.toLocaleString("ru-RU");
  // With the space this is the day's head; without it, as below, it is the fact inside a shift,
  // whose label and value stand in neighbouring elements. Both carry one sum because the shift's
  // takings equal the day's.
  expect(today?.textContent).toContain(`Сбор ${takings}\u00a0RUB`);
  expect(today?.textContent).toContain(`Сбор${takings}\u00a0RUB`);
  expect(today?.textContent).toMatch(/\d\d\.07\.2026, 1\d:\d\d:00/);
});

// The number 101 is refused because ids are compared strictly with the text "101". The changed
// from is caught because the first load has fixed the range that a refresh must get back. The last
// two pass that confirmation and fail later: one row has no date, the other no money.
test.each([
  [{ employeeId: "102" }, "История не подтверждена для выбранного сотрудника/дня"],
  [{ employeeId: 101 }, "История не подтверждена для выбранного сотрудника/дня"],
  [{ from: "2026-06-01" }, "История не подтверждена для выбранного сотрудника/дня"],
  [{ readBoundary: null }, "История не подтверждена для выбранного сотрудника/дня"],
  [{ days: [{ dayId: "d" }] }, "Неполная страница истории"],
  [{ days: [{ dayId: "d", businessDate: "2026-07-01", exits: 1, money: {} }] }, "Неполные деньги дня"],
])("nothing is drawn of a reply with %j", async (change, message) => {
  const { server } = await openHistory();
  const { body } = await server.api("admin").get(`${PATH}?as=101`);
  // Answered with status 200, so it is the content that gets the reply turned down and not a
  // failed request.
  server.switches.refuse({ path: PATH }, 200, { ...body, ...change });
  await page.getByRole("button", { name: "Обновить" }).click();
  await expect.poll(status).toBe(message);
  expect(days()).toEqual([]);
});

test("the panel stops when the city changes, and a new card has none", async () => {
  const { host, selectCity } = await openHistory();
  await selectCity(host.state.cities[1]?.code ?? "");
  await page.getByRole("button", { name: "Обновить" }).click();
  // Read without polling: the refusal is written during the click itself, and no request is
  // awaited.
  expect([status(), days()]).toEqual(["Права/город изменились. Открой карточку заново.", []]);
  await globals.openEmployeeDialog();
  expect(document.querySelector(".work-history")).toBeNull();
});
