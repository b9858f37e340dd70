/*
 * Drives the summary screen in a browser and reads the results off the page, apart from the last
 * cases, which call `paceTone` directly. Screen tests mount through `mountRail`, and a second
 * mount that is handed the same `server` stands for a reload. The rail is judged by its visible
 * sections in their order on the page, so a wrong order fails just as a missing block does. The
 * editor has to be opened before a block is ticked.
 */
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { sumOf } from "../../../lib/domain/money";
import { mountScreen } from "../../../tests/support/mount-screen";
import { amountIn, find, findAll, textOf } from "../summary.fixture";
import { paceTone } from "./progress-cards";

const USUAL = ["sum", "net", "expense", "salary", "transfer", "exits", "obzvon", "target"];
/**
 * A section without content stays in the rail but is hidden, so the closed list of days does not
 * appear here.
 */
const shownBlocks = () => findAll("#summaryRail > :not([hidden])").map(({ dataset }) => dataset.block);
/**
 * Flips the box: the same call hides a shown block and shows a hidden one.
 */
const tick = (key: string) => userEvent.click(find(`[data-block-key="${key}"]`));

async function mountRail(login: string, options?: Parameters<typeof mountScreen>[2]) {
  await page.viewport(1440, 900);
  return mountScreen("summary", login, options);
}

test("a tile lists its days, which add up to it, until it is closed or hidden", async () => {
  await mountRail("manager");
  await expect.poll(shownBlocks).toEqual(USUAL);
  await userEvent.click(find('[data-kpi="net"]'));
  const values = findAll("#summaryDrill .ranked-value > b").map(amountIn);
  // The list leaves out days at zero, which changes nothing in the sum, and the amounts are read
  // with their signs.
  expect(sumOf(values, (value) => value)).toBe(amountIn(find('[data-kpi="net"] .figure')));
  expect(values).toEqual(values.toSorted((one, other) => Math.abs(other) - Math.abs(one)));
  await userEvent.click(find("[data-drill-close]"));
  expect(shownBlocks()).toEqual(USUAL);

  await userEvent.click(find('[data-kpi="net"]'));
  await userEvent.click(find("#summaryLayoutButton"));
  // Hidden and shown again with its list open: the tile has to come back without the list.
  await tick("net");
  await tick("net");
  expect(shownBlocks()).toEqual(USUAL);
});

test("the chosen blocks, the dragged order and the memo outlive a reload; a reset keeps the order", async () => {
  const { server } = await mountRail("owner", { city: "severogorsk" });
  await userEvent.click(find("#summaryLayoutButton"));
  // The first five are shown by default, so a tick hides them; the memo is not, so its tick shows
  // it.
  for (const key of ["expense", "salary", "transfer", "exits", "obzvon", "note"]) await tick(key);
  // Dropped near the upper edge of the first tile, so as to land before it.
  await userEvent.dragAndDrop(find('[data-block="target"]'), find('[data-block="sum"]'), {
    targetPosition: { x: 20, y: 5 },
  });
  await userEvent.fill(find(".dash-note"), "Сверить аренду");

  await mountRail("owner", { server, city: "severogorsk" });
  expect([shownBlocks(), find<HTMLTextAreaElement>(".dash-note").value]).toEqual([
    ["target", "sum", "net", "note"],
    "Сверить аренду",
  ]);
  await userEvent.click(find("#summaryLayoutButton"));
  await userEvent.click(find("[data-blocks-reset]"));
  // The five blocks that were hidden during the drag are not in the saved order, so they come
  // first after the reset. The dragged target still stands before the turnover.
  await expect.poll(shownBlocks).toEqual(["expense", "salary", "transfer", "exits", "obzvon", "target", "sum", "net"]);
});

test("all blocks draw, also for an empty month; without the right to approve none can be dragged", async () => {
  const { server } = await mountRail("manager");
  // A key that the registry does not know is dropped, which leaves nothing hidden, and so all
  // blocks show.
  localStorage.setItem("tk:sumblockvis", '{"hidden":["gone"]}');
  const { toasts } = await mountRail("manager", { server });
  await expect.poll(shownBlocks).toHaveLength(25);
  await userEvent.click(find("#summaryLayoutButton"));
  expect([toasts.at(-1), findAll("#summaryRail [draggable]")]).toEqual([
    "Редактор: добавляй/убирай блоки и колонки",
    [],
  ]);

  await userEvent.click(find('[data-month="2026-08"]'));
  // One block has no content for this month and is hidden.
  await expect.poll(shownBlocks).toHaveLength(24);
  expect(textOf('[data-block="sum"] .note')).toBe("Ср/день — · по завершённым дням");
  // An error inside a block is caught and drawn as one of the last two texts, so looking for them
  // also finds a block that threw.
  expect(textOf("#summaryRail")).not.toMatch(/NaN|Infinity|∞|не построился|нет данных/);
});

// The last two cases sit on either side of the limit: 850 gives 85, and 844 rounds to 84.
test.each([
  [0, 500, "muted"],
  [1000, 1400, "good"],
  [1000, 850, "warn"],
  [1000, 844, "bad"],
])("a target of %i with a forecast of %i is toned %s, whatever is reached", (target, projected, tone) => {
  expect(paceTone({ target, projected })).toBe(tone);
});
