/*
 * Drives the leaderboard screen in a real browser against a test server. Each test mounts the
 * screen through mountBoard, then presses controls by their exact names and reads the result from
 * the page. The server's switches hold, refuse or count requests, which makes late replies and
 * failures happen at a chosen moment. Where the page changes after an answer, the tests poll;
 * where a change must be immediate, they compare at once.
 */
import { expect, onTestFinished, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { WorkDayReply } from "../../contracts/workday-api";
import { datesOfMonth } from "../../lib/domain/calendar";
import { formatAmount, sumOf } from "../../lib/domain/money";
import { TEST_DATE } from "../../server/in-process";
import { mountScreen } from "../../tests/support/mount-screen";

const BOARD_READ = { path: "/api/gamification/leaderboard" };
const CARD_READ = { path: "/api/gamification/me" };

const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)];
const textOf = (selector: string) => all(selector)[0]?.textContent ?? "";
const press = (name: string) => page.getByRole("button", { name, exact: true }).click();

/**
 * The fixed viewport gives tests that count drawn rows the same layout on each run. An empty
 * status line is the sign that loading has ended, so a test starts from a settled board.
 */
async function mountBoard(city: string) {
  await page.viewport(1440, 900);
  const mounted = await mountScreen("leaderboard", "owner");
  await page.getByLabelText("Город рейтинга").selectOptions(city);
  await expect.poll(() => textOf("#lbStatus")).toBe("");
  return mounted;
}

test("«Сбор всего» is the takings of the month's closed workdays; a row unfolds and opens its card", async () => {
  const { server, reload } = await mountBoard("severogorsk");
  let takings = 0;
  // Adds the takings up from the workday replies, independently of the leaderboard's own sum. Days
  // after TEST_DATE are left out, and so are days not closed.
  for (const date of datesOfMonth("2026-07").filter((day) => day <= TEST_DATE)) {
    const { body } = await server.api("owner").get<WorkDayReply>(`/api/work-day?city=severogorsk&date=${date}`);
    if (body.day.status === "closed") takings += sumOf(body.shifts, ({ revenue }) => Number(revenue));
  }
  expect(textOf("#lbbKpis strong")).toBe(formatAmount(takings, "RUB", "ru-RU"));

  // The podium holds the first three, so the list's first two rows are the fourth and the fifth.
  const [fourth, fifth] = all("[data-lbb-toggle]");
  fourth?.click();
  // Opening the fifth by keyboard must also fold the fourth: the expectation finds a single
  // expanded line.
  fifth?.focus();
  await userEvent.keyboard("{Enter}");
  expect(all("[data-lbb-row]:has(dl) > [aria-expanded=true]")).toEqual([fifth]);

  // A live reload while the card is on its way takes nothing from it.
  const held = server.switches.hold(CARD_READ);
  await press("Карточка достижений");
  expect(await reload()).toBe(true);
  held.off();
  // The name in the card is compared with that of the unfolded row, which shows the held request
  // still answered for the right person.
  await expect.poll(() => textOf("#gamifDrawerBody")).toContain(textOf("[data-lbb-row]:has(dl) .person-name b"));
  await userEvent.keyboard("{Escape}");
  await expect.poll(() => textOf("#gamifDrawerBody")).toBe("");
});

test("Аксай counts in tenge on the board, in the card, the table and the rail", async () => {
  await mountBoard("");
  // «Все города» leaves it out, and says so.
  await expect.poll(() => textOf("#lbApart")).toMatch(/₽.*Аксай$/);
  await press("Аксай");
  await expect.poll(() => textOf("#lbbPodium")).toContain("₸");
  // Lists the distinct signs in a part. Equality with the tenge sign alone fails both when a
  // rouble sign is mixed in and when the part shows no sum, since no match gives an empty list.
  const signsIn = (selector: string) => [...new Set(textOf(selector).match(/[₽₸]/g))];
  all("#lbbPodium [data-lb-emp]")[0]?.click();
  await expect.poll(() => signsIn("#gamifDrawerBody")).toEqual(["₸"]);
  await press("Закрыть");
  await press("Список");
  // textContent is also read from hidden parts, so the board's pieces can still be checked after
  // switching to the list.
  for (const part of ["#lbbKpis", "#lbbPodium", "#lbbList", "#lbClassic", "#leaderboardRail"]) {
    expect(signsIn(part), part).toEqual(["₸"]);
  }
});

test("another metric ranks anew without a request; an unchanged tick touches nothing", async () => {
  // The figures of the first paint would still be counting up during the tick.
  document.documentElement.classList.add("less-motion");
  // Runs even if the test fails, so the class does not leak into the tests that share this
  // document.
  onTestFinished(() => document.documentElement.classList.remove("less-motion"));
  const { server, reload } = await mountBoard("severogorsk");
  const asked = server.switches.requests(BOARD_READ).length;
  await press("Выходы");
  const places = all("#lbbList .leaders-place").map(({ textContent }) => Number(textContent));
  // The list must read 4, 5, 6 and so on without gaps, straight after the press. The next check
  // shows that no further board request was made and that this metric draws no memes.
  expect(places).toEqual(places.map((_, index) => index + 4));
  expect([server.switches.requests(BOARD_READ).length, all("#lbbPodium .meme, #lbbList .meme")]).toEqual([asked, []]);

  const changes: MutationRecord[] = [];
  const watcher = new MutationObserver((records) => changes.push(...records));
  for (const part of all("#lbbList, #lbbKpis, #lbFilters")) {
    // Watches nodes and text but not attributes, so a tick that rewrites an attribute would not be
    // noticed here.
    watcher.observe(part, { subtree: true, childList: true, characterData: true });
  }
  await reload();
  watcher.disconnect();
  // Compares markup rather than a count, so a failure shows which element was touched.
  expect(changes.map(({ target }) => target.parentElement?.outerHTML)).toEqual([]);
});

test("a long ranking draws its first places; its end, a search of the page and a printout bring the rest", async () => {
  const { reload } = await mountBoard("");
  const drawn = () => all("#lbbList > *").length;
  // The note opens with the number of photographers, and parseInt stops at the word after it.
  // Three of them stand on the podium, hence the count less 3 below.
  const count = Number.parseInt(textOf("#lbbSummary .note"), 10);
  const first = drawn();
  expect(first).toBeLessThan(count - 3);
  // What is not drawn yet waits as names, which the browser's own search finds.
  expect(textOf("[hidden=until-found]").split(" · ")).toHaveLength(count - 3 - first);
  all("#lbbList > *").at(-1)?.scrollIntoView();
  await expect.poll(drawn).toBe(count - 3);

  // Back to the top first; with the list's end still in view, more rows could be drawn again.
  // Changing the period and returning then brings the short list back.
  scrollTo(0, 0);
  await press("Декада");
  await press("Месяц");
  await expect.poll(() => [textOf("#lbStatus"), drawn()]).toEqual(["", first]);
  dispatchEvent(new KeyboardEvent("keydown", { code: "KeyF", ctrlKey: true }));
  // Compared without polling: the browser's search opens at once, so all rows must be drawn while
  // the key event is being handled.
  expect([drawn(), all("[hidden=until-found]")]).toEqual([count - 3, []]);
  await reload();
  // A reload must not shorten a list that has been drawn in full.
  expect(drawn()).toBe(count - 3);
});

test("a late reply of the period before is dropped; an empty period offers the way back", async () => {
  const { server, reload } = await mountBoard("primorsk");
  const late = server.switches.holdReply(BOARD_READ);
  await press("Всё время");
  // Waits until the all-time request has reached the server. Only then is the day chosen, and the
  // older reply is released after it.
  await late.hit;
  await press("День");
  late.off();
  await expect.element(page.getByText("Нет закрытых выходов за период")).toBeVisible();
  await reload();
  // With nobody to rank, the board itself is hidden and the message stands in its place.
  expect(all("#lbBetaBoard[hidden]")).toHaveLength(1);
  await press("Сбросить фильтры");
  await expect.poll(() => textOf("#lbbSummary")).toContain("1 июля — 15 июля");
  await expect.element(page.getByLabelText("Город рейтинга")).toHaveValue("");
});

test("a failed tick or tower leaves the board; a failed load says why and can be repeated", async () => {
  const { server, reload } = await mountBoard("severogorsk");
  const shown = textOf("#lbbList");
  // Only the tower is refused here, and its message must appear in its own part.
  server.switches.refuse({ path: "/api/work-day/duels/tower" }, 500, { ok: false });
  await press("Вся сеть");
  await expect.poll(() => textOf("#lbbTower")).toContain("Башня заруб недоступна");
  server.switches.refuse(BOARD_READ, 500, { ok: false, error: "База занята" });
  // A failed tick answers false but keeps the list and shows no notice, as the figures on screen
  // still belong to the chosen filter.
  expect([await reload(), textOf("#lbbList"), textOf("#lbNotice")]).toEqual([false, shown, ""]);

  server.switches.refuse(BOARD_READ, 500, { ok: false, error: "База занята" });
  // The same refusal after a change of period must be shown, because the person is waiting for
  // other figures.
  await press("Декада");
  await expect.poll(() => textOf("#lbNotice")).toContain("База занята");
  server.switches.heal();
  await press("Повторить");
  // The decade that holds 15 July begins on the 11th, so this date proves that the repeated load
  // kept the new period.
  await expect.poll(() => textOf("#lbbSummary")).toContain("11 июля");
});
