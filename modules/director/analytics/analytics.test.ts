/*
 * Drives the analytics view in a real browser, as panel heights, visibility, focus and drag events
 * are all under test. The tests open the view for the owner, and all but the one that starts with
 * failing reads wait in settled() until the figures are in before they act. They then press, type
 * or drag, change what the server answers, and compare the visible panels and their order. The
 * arrangement of the blocks lives in localStorage, which is how it reaches a second mount.
 */
import { beforeEach, expect, it } from "vitest";
import { page, userEvent } from "vitest/browser";
import { startInProcess } from "../../../server/in-process";
import { type MountOptions, mountScreen } from "../../../tests/support/mount-screen";
import { element, openView, press, textOf } from "../view.fixture";

const AUDIT_READ = { path: /^\/api\/dir\/city-audit/ };
const STORED = "tq:dir:an:blocks";
const SEARCH = "[data-city-audit-search]";

const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)];
/**
 * Visible children in document order, so shownIds() checks both which panels show and how they are
 * arranged.
 */
const shownPanels = () => all("#dirbAnalyticsRow > *").filter((panel) => panel.checkVisibility());
const shownIds = () => shownPanels().map(({ id }) => id);
const auditedCities = () => all(".city-audit-card").map(({ dataset }) => dataset.key);
const trendWords = () => all("#dirbMonthsTrend .chart-word").map(({ textContent }) => textContent);

/**
 * The view is ready when six words of the trend carry a digit, four cities are audited and exactly
 * one panel is hidden. Acting earlier would mix the first load into what a test observes.
 */
async function settled(): Promise<void> {
  await expect.poll(() => trendWords().filter((word) => /\d/.test(word)).length).toBe(6);
  // No city has had an empty day in this month.
  const withoutData = () => all("#dirbAnalyticsRow > [hidden]").map(({ id }) => id);
  await expect.poll(() => [auditedCities().length, withoutData()]).toEqual([4, ["dirbIdleCost"]]);
}

async function openAnalytics(options?: MountOptions) {
  const mounted = await openView("analytics", "owner", options);
  await settled();
  return mounted;
}

/**
 * The pointer is put on the target's top left corner, where a drop places the dragged block before
 * the target. Ending with "dragend" and no "drop" is a drag given up halfway.
 */
function drag(selector: string, over: string, end: "drop" | "dragend"): void {
  const { left, top } = element(over)?.getBoundingClientRect() ?? {};
  element(selector)?.dispatchEvent(new DragEvent("dragstart", { bubbles: true }));
  element(over)?.dispatchEvent(new DragEvent("dragover", { bubbles: true, clientX: left, clientY: top }));
  element(selector)?.dispatchEvent(new DragEvent(end, { bubbles: true }));
}

// Set anew for each test, since the first one ends on a phone-sized window.
beforeEach(() => page.viewport(1440, 900));

it("six months fill in, the panels fill their rows, and an unchanged minute touches nothing", async () => {
  const { reload } = await openAnalytics();
  for (const panel of shownPanels()) {
    // The panel's height must follow from its inline span: "span 15" gives 15 * 20 - 12 = 288
    // pixels. The id stands on both sides so that a mismatch names its panel.
    const rows = Number(panel.style.gridRowEnd.replace("span", ""));
    expect([panel.id, panel.offsetHeight]).toEqual([panel.id, rows * 20 - 12]);
  }
  const changes: string[] = [];
  // Collects the text around each changed node, so an unwanted repaint shows in the failure what
  // was touched. Attributes are not watched.
  const watch = new MutationObserver((records) =>
    changes.push(...records.map(({ target }) => target.textContent ?? "")),
  );
  for (const part of all("#dirbAnalyticsRow, #dirCityAudit"))
    watch.observe(part, { subtree: true, childList: true, characterData: true });
  await reload({ due: true });
  await settled();
  expect(changes).toEqual([]);

  // On a narrow window the inline span and minimum height must both be gone, or the panels would
  // keep the sizes of the wide layout.
  await page.viewport(390, 844);
  await expect.poll(() => shownPanels().filter(({ style }) => style.gridRowEnd || style.minHeight)).toEqual([]);
});

it("a hidden block stays hidden after a reload; showing all keeps the order, a reset forgets it", async () => {
  const { server } = await openAnalytics();
  await press("#dirbAnBlocksBtn");
  expect(textOf("[data-bk=dirbIdleCost]:has(:checked) small")).toBe("сейчас нет данных — блок скрыт сам");
  await press("[data-anblock-hide=dirbWeekdays]");
  // Of 13 blocks one is unticked. The block without data still counts among the 12, because it is
  // hidden for want of data and not by choice.
  expect([textOf("#dirbAnBlocksPop .blocks-count"), element("[data-rblock-key=dirbWeekdays]:checked")]).toEqual([
    "12/13",
    null,
  ]);
  // An abandoned drag must leave the order as it was, with the trajectory first.
  drag("#dirbAudits", "#dirbTrajectory", "dragend");
  expect(shownIds()[0]).toBe("dirbTrajectory");
  drag("#dirbRecords", "#dirbTrajectory", "drop");
  // Dropping in the list of blocks arranges the panels just as dropping the panels does. Records
  // went before the trajectory, and the heat map now goes between the two.
  drag("[data-bk=dirbMonthHeat]", "[data-bk=dirbTrajectory]", "drop");

  await mountScreen("dir", "owner", { server });
  const arranged = ["dirbRecords", "dirbMonthHeat", "dirbTrajectory", "dirbMonthCompare"];
  // The weekdays are still hidden after the second mount, so the months' trend is fifth. Showing
  // all puts the weekdays back into that place and leaves the arranged four alone.
  await expect.poll(() => shownIds().slice(0, 5)).toEqual([...arranged, "dirbMonthsTrend"]);
  await press("#dirbAnBlocksBtn");
  await press("[data-anblocks-showall]");
  expect(shownIds().slice(0, 5)).toEqual([...arranged, "dirbWeekdays"]);
  await press("[data-anblocks-reset]");
  // A reset removes the stored entry altogether, and the first panel is the default one again.
  expect([shownIds()[0], localStorage.getItem(STORED)]).toEqual(["dirbTrajectory", null]);
  await press("#dirbMonthTitle");
  // A press outside closes the list, and with it the panels stop being draggable.
  expect(all("#dirbAnalyticsRow [draggable], #dirbAnBlocksPop:not([hidden])")).toEqual([]);
});

it("the audit's search finds a city, and keeps its caret while a month read renews the audit", async () => {
  const { server, reload } = await openAnalytics();
  await press("[data-city-audit-toggle=severogorsk]");
  await press("[data-city-audit-filter=critical]");
  expect(textOf("#dirCityAudit")).toContain("Ничего не найдено");
  await press("[data-city-audit-filter=all]");
  // Seven letters and one step to the left put the caret at 6, a place that a field drawn anew
  // would not keep by chance.
  await userEvent.type(page.getByPlaceholder("Город или руководитель"), "ГРОМОВА{ArrowLeft}");
  expect(auditedCities()).toEqual(["severogorsk"]);

  const before = textOf(".city-audit-details");
  server.switches.deliverCheck({ employee: "Вера Зимина", amount: 500 });
  await reload({ due: true });
  // The changed details prove that the audit was really renewed; without this wait the caret could
  // be checked before anything had happened.
  await expect.poll(() => textOf(".city-audit-details")).not.toBe(before);
  const field = document.querySelector<HTMLInputElement>(`${SEARCH}:focus`);
  expect([field?.value, field?.selectionStart, auditedCities()]).toEqual(["ГРОМОВА", 6, ["severogorsk"]]);
});

it("a failed audit and failed stock-takes wait for their own retry", async () => {
  const server = startInProcess();
  // Refused before the view opens, so the very first reads fail. That is why this test calls
  // openView itself and leaves settled() for the end.
  const failing = [AUDIT_READ, { path: /audits-overview/ }].map((read) => server.switches.refuse(read, 500));
  await openView("analytics", "owner", { server });
  await expect.poll(() => textOf("#dirbAudits")).toContain("Ревизии не загрузились");
  await expect.poll(() => textOf("#dirCityAudit")).toContain("Не удалось собрать аудит");
  for (const rule of failing) rule.off();
  // Lifting the refusals repairs nothing by itself: each part has its own button, and both have to
  // be pressed before settled() can pass.
  await press("[data-dir-audits-retry]");
  await press("[data-city-audit-retry]");
  await settled();
  expect(textOf("#dirbAudits")).toContain("завершено 1 из 5");
});

it("a withdrawn right leaves no figure, not even on a view that is not shown", async () => {
  const { server, reload } = await openAnalytics();
  // Moves to another view first, so the analytics panels are out of sight when the right is
  // withdrawn.
  await press("[data-ddbt-view=cities]");
  server.switches.refuse({ path: /^\/api\/dir-summary/ }, 403);
  await reload({ due: true });
  // Text content is read whether or not it is visible, so a sum left in a hidden panel would still
  // be found.
  await expect.poll(() => textOf("#dirbAnalyticsRow") + textOf("#dirCityAudit")).not.toContain("₽");
});
