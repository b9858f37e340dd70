/*
 * Runs the layout engine through the shared globals, which loading the index fills. `sweep` makes
 * a new rail and divider over the same selectors, registers them under one route and applies them;
 * calling `layoutSweep` after that repeats the work on the same objects. Storage, window size and
 * body are reset before each test, so what is stored can be checked exactly.
 */
import "./index";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { RailBlock } from "../../contracts/layout";
import { html } from "../../lib/dom/html";
import { globals } from "../../lib/globals";
import { readStoredJson } from "../../lib/storage";

const engine = globals;
const KEY = "tq:rail:test";

/**
 * Besides two ordinary blocks there is one that renders only a space, one that throws while
 * parsing, and one that is off until the user's stored choice shows it.
 */
const BLOCKS: RailBlock<number>[] = [
  { key: "sum", title: "Сумма", render: (sum) => html`<p>${sum}</p>` },
  { key: "note", title: "Заметка", render: () => html`<textarea data-note-key="tq:note"></textarea>` },
  { key: "blank", title: "Пусто", render: () => html` ` },
  { key: "broken", title: "Сломан", render: () => JSON.parse("{") },
  { key: "extra", title: "Ещё", off: true, render: () => html`<p>ещё</p>` },
];

function find(selector: string): HTMLElement {
  const found = document.querySelector<HTMLElement>(selector);
  if (!found) throw new Error(`no ${selector}`);
  return found;
}

const shown = () => [...document.querySelectorAll<HTMLElement>("[data-rblock]")].map(({ dataset }) => dataset.rblock);

function sweep(): void {
  const selectors = { railSel: "#rail", btnSel: "#edit", popSel: "#pop" };
  const rail = engine.makeBlockRail({ ...selectors, blocks: BLOCKS, persistKey: KEY, getData: () => 5 });
  const widths = { cssVar: "--w", key: "tq:railw:test", min: 260, max: 560, mediaMax: 1180 };
  const split = engine.makeSplitResizer({ handleSel: "#split", hostSel: "#board", ...widths });
  engine.registerTab("test", { getData: () => 5, rail, split });
  engine.layoutSweep("test");
}

beforeEach(async () => {
  // Wider than the 1180 px at which rails fold and the divider stops being draggable; tests of
  // narrow windows set their own size.
  await page.viewport(1300, 900);
  localStorage.clear();
  document.body.innerHTML = `<h1>Склад</h1><button id="edit">Блоки</button><div id="pop" hidden></div>
    <div id="board" style="width:1600px"><div id="split" tabindex="0"></div><div id="rail" class="tk-rail"></div></div>`;
});
afterEach(() => document.body.replaceChildren());

describe("a rail", () => {
  // Unreadable storage acts like none. A stored choice without a hidden list shows even the block
  // that is off by default; unknown keys are dropped, blocks missing from the order follow behind,
  // and an order that is no list is ignored.
  test.each([
    [null, ["sum", "note"]],
    ["{not json", ["sum", "note"]],
    ['{"order":["gone","note"]}', ["note", "sum", "extra"]],
    ['{"hidden":["sum"],"order":7}', ["note", "extra"]],
  ])("with the stored choice %s shows %j", (stored, keys) => {
    if (stored) localStorage.setItem(KEY, stored);
    sweep();
    expect(shown()).toEqual(keys);
  });

  test("is edited in its popover and on itself, and every change is stored", async () => {
    sweep();
    await userEvent.click(find("#edit"));
    expect(find('[data-rblock="broken"]').textContent).toContain("Нет данных");

    await userEvent.click(find('[data-block-hide="blank"]'));
    await userEvent.click(find('[data-rblock-key="broken"]'));
    expect(find('[data-rblock-key="blank"]')).not.toBeChecked();
    // Five blocks without extra, blank and broken leave two.
    expect(find(".blocks-count").textContent).toBe("2/5");
    // The drop lands one pixel below the upper edge of "sum", which puts the note before it and
    // not behind.
    await userEvent.dragAndDrop(find('[data-bk="note"]'), find('[data-bk="sum"]'), { targetPosition: { x: 5, y: 1 } });
    expect(readStoredJson(KEY)).toEqual({
      hidden: ["extra", "blank", "broken"],
      order: ["note", "sum", "blank", "broken", "extra"],
    });

    // The same move by keyboard: one step up swaps "sum" with the note before it. The click
    // further down swaps them back for the last check.
    find('[data-bk="sum"] [data-block-move="-1"]').focus();
    await userEvent.keyboard("{Enter}");
    expect(readStoredJson(KEY)).toMatchObject({ order: ["sum", "note", "blank", "broken", "extra"] });
    await userEvent.click(find('[data-bk="note"] [data-block-move="-1"]'));

    // The leading space and the capitals must not matter to the search.
    await userEvent.fill(find("[data-blocks-search]"), " СУМ");
    expect([...document.querySelectorAll("[data-bk]:not([hidden]) b")].map((b) => b.textContent)).toEqual(["Сумма"]);
    await userEvent.click(find("[data-rblocks-showall]"));
    await userEvent.click(find("h1"));
    // The heading lies outside popover, button and rail, so pressing it ends the editing. The
    // blank and broken blocks are no longer hidden, but without content they now drop out of the
    // rail.
    expect([find("#pop").hidden, shown()]).toEqual([true, ["note", "sum", "extra"]]);
  });

  test("keeps a note that is being typed through a refresh", async () => {
    sweep();
    await userEvent.type(find("textarea"), "куп");
    // The sweep redraws the rail in the middle of a word. The last letters arrive only if the same
    // text area keeps its focus and caret.
    engine.layoutSweep("test");
    await userEvent.keyboard("ить");
    expect(localStorage.getItem("tq:note")).toBe("купить");
  });

  test("folds behind a button on a narrow screen and remembers being opened", async () => {
    await page.viewport(1000, 900);
    sweep();
    expect(find("#rail")).toHaveClass("collapsed");
    await userEvent.click(find(".tk-rail-toggle"));

    await page.viewport(1300, 900);
    // Resizing alone changes nothing; the toggles follow when this is called. The second one is a
    // new button, so its open state must come from storage.
    engine.ensureRailToggles();
    expect(document.querySelector(".tk-rail-toggle")).toBeNull();
    await page.viewport(1000, 900);
    engine.ensureRailToggles();
    expect(find(".tk-rail-toggle")).toHaveAttribute("aria-expanded", "true");
  });
});

describe("a divider", () => {
  // A board of 1600 px leaves 1600 - 12 - 360 = 1228 for the rail, which replaces the maximum of
  // 560. So 100 rises to 260, 900 fits and 2000 falls to 1228. A board without width leaves no
  // room, and 560 holds.
  test.each([
    ["100", "1600px", "260px"],
    ["900", "1600px", "900px"],
    ["2000", "1600px", "1228px"],
    ["900", "0", "560px"],
  ])("stored at %s on a board of %s gives the rail %s", (stored, board, width) => {
    localStorage.setItem("tq:railw:test", stored);
    find("#board").style.width = board;
    sweep();
    expect(find("#board").style.getPropertyValue("--w")).toBe(width);
  });

  test.each([
    [1300, "395"],
    [1000, null],
  ])("dragged in a window of %i px stores %s, and lets go with the pointer", async (width, stored) => {
    await page.viewport(width, 900);
    find("#board").style.width = "900px";
    find("#split").style.height = "20px";
    sweep();
    const target = { targetPosition: { x: 500, y: 5 }, force: true };
    // The heading gets the board's width and left edge, so the drop at 500 gives 900 - 500 - 5 =
    // 395. In the narrow window the drag never starts.
    find("h1").style.width = "900px";
    await userEvent.dragAndDrop(find("#split"), find("h1"), target);
    // Moves the pointer once more after the release; a drag that was still going on would store
    // another width.
    await userEvent.hover(find("#split"));
    expect(localStorage.getItem("tq:railw:test")).toBe(stored);
  });

  test("goes on from the width that is seen when none was ever chosen", async () => {
    find("#board").style.cssText = "width:900px;display:grid;grid-template-columns:1fr 12px 300px";
    // Fills the first column, so the divider falls into the one of 12 px. To its right 300 px are
    // seen, and one step of 24 makes 324.
    find("#split").before(document.createElement("div"));
    sweep();
    find("#split").focus();
    await userEvent.keyboard("{ArrowLeft}");
    expect(localStorage.getItem("tq:railw:test")).toBe("324");
  });

  test("answers the arrow keys once, however often it was swept", async () => {
    sweep();
    engine.layoutSweep("test");
    find("#split").focus();
    // From the minimum of 260 the width goes to 284, 308 and back to 284. Listeners that were
    // added twice would end at 308.
    await userEvent.keyboard("{ArrowLeft}{ArrowLeft}{ArrowRight}");
    expect(localStorage.getItem("tq:railw:test")).toBe("284");
  });
});
