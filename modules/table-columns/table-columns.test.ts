/*
 * Exercises the column editor in a real browser, with clicks and synthetic pointer events, and
 * judges it by measured widths and stored preferences. A shared setup mounts the module, paints a
 * four-column ledger into a box of fixed width and hands back helpers. Those helpers query the
 * page anew at each call, because a repaint may replace the elements. Painting always ends with a
 * sweep, since that is what attaches the controls.
 */
import { expect, it, onTestFinished } from "vitest";
import { page } from "vitest/browser";
import { html } from "../../lib/dom/html";
import { patch } from "../../lib/dom/patch";
import { globals } from "../../lib/globals";
import { ledgerHtml } from "../../lib/screen/look/ledger";
import { mountScreen } from "../../tests/support/mount-screen";
import { readPrefs } from "./prefs";

const KEY = "payroll";

async function showTable() {
  // Wide enough for the dragged widths, which a table with cards gets only above 1000 px, and for
  // the box grip, which does nothing up to 1024 px.
  await page.viewport(1440, 900);
  await mountScreen("table-columns", "manager");
  const place = document.body.appendChild(document.createElement("div"));
  // The fixed 800 px gives the box a known width to return to, and the z-index keeps the mounted
  // screen from covering the table when a point is probed.
  place.style.cssText = "position: fixed; inset: 0 auto auto 0; z-index: 9999; width: 800px";
  onTestFinished(() => place.remove());
  const all = (selector: string) => [...place.querySelectorAll<HTMLElement>(selector)];

  async function paint(rows: number[]): Promise<void> {
    // The second heading is blank on purpose: it gets no checkbox but still counts, so «Смены» is
    // position 3.
    const columns = ["Имя", "", "Смены", "Сумма"].map((label, index) => ({
      key: `c${index}`,
      label,
      cell: (row: number) => row,
    }));
    patch(place, ledgerHtml({ label: KEY, editedAs: KEY, columns, rows, row: (row) => ({ key: String(row) }) }));
    await globals.sweepTableColumns();
  }

  async function drag(grip: HTMLElement | undefined, by: number): Promise<void> {
    // The press is at 0, so the later clientX equals the distance dragged.
    const steps = { pointerdown: 0, pointermove: by, pointerup: by };
    for (const [type, clientX] of Object.entries(steps))
      grip?.dispatchEvent(new PointerEvent(type, { bubbles: true, clientX }));
    // The grips store a width only after the awaited drag has ended, so a frame is let pass before
    // anything is checked.
    await new Promise(requestAnimationFrame);
  }

  await paint([1]);
  return {
    all,
    paint,
    drag,
    click: (selector: string) => all(selector)[0]?.click(),
    // A hidden cell measures 0, which the first test uses to tell hidden from shown.
    widths: () => all("tbody tr:last-child > *").map((cell) => cell.offsetWidth),
    empty: () => patch(place, html``),
  };
}

it("hides a column by its position, also in rows and tables that are painted later", async () => {
  const { all, click, paint, widths, empty } = await showTable();
  click(".coledit-btn");
  expect(all(".coledit-pop label").map((label) => [label.textContent, label.matches(":has(:disabled)")])).toEqual([
    ["Имя", true],
    ["Смены", false],
    ["Сумма", false],
  ]);
  click('[data-coln="3"]');
  await paint([1, 2]);
  // Painting again must not double the controls: one bar, a grip for each of the four headings,
  // the hidden one included, and one box grip.
  expect([all(".coledit-bar").length, all(".coledit-grip").length, all(".coledit-wgrip").length]).toEqual([1, 4, 1]);
  document.body.click();
  expect(all(".coledit-pop")[0]?.hidden).toBe(true);
  // The table is removed and painted afresh, so the column can stay hidden only through what is
  // stored under the key.
  empty();
  await paint([3]);
  expect(widths().map(Boolean)).toEqual([true, true, false, true]);
});

it("a dragged column leaves its neighbours as they were, and stops at 44 px", async () => {
  const { all, drag, widths } = await showTable();
  const [name = 0, blank, shifts = 0, sum] = widths();
  await drag(all(".coledit-grip")[0], 60);
  expect(widths()).toEqual([name + 60, blank, shifts, sum]);
  // The drag asks for far less than nothing and is held at the minimum of 44, while the last
  // column keeps its width because the table shrinks instead.
  await drag(all(".coledit-grip")[2], -1000);
  expect(widths()).toEqual([name + 60, blank, 44, sum]);
});

it("the first heading stays in sight beside the columns that are scrolled away", async () => {
  const { all, drag } = await showTable();
  // Widens the table well past its 800 px box, or there would be nothing to scroll.
  await drag(all(".coledit-grip")[3], 900);
  const [box, heading] = [all(".table-wrap")[0], all("thead th")[0]];
  box?.scrollTo({ left: 300 });
  const { left = 0, top = 0 } = heading?.getBoundingClientRect() ?? {};
  expect(document.elementFromPoint(left + 20, top + 10)?.closest("th")).toBe(heading);
});

it("widths that were dragged on a laptop leave a phone's cards as wide as the window", async () => {
  const { all, drag } = await showTable();
  await drag(all(".coledit-grip")[0], 600);
  await page.viewport(390, 844);
  // The limit is 800 and not 390 because the surrounding box keeps its fixed width in the smaller
  // window; a row still carrying the dragged widths would exceed it.
  expect(all("tbody tr")[0]?.offsetWidth).toBeLessThanOrEqual(800);
});

it("the scale and the box keep their limits and outlive a reset of the columns", async () => {
  const { all, click, drag } = await showTable();
  // Five steps from 1 would reach 1.5, so the last one meets the cap of 1.4.
  for (let press = 0; press < 5; press++) click('[data-scale-step="1"]');
  // From 800 this would give −200, which the grip raises to its minimum of 320.
  await drag(all(".coledit-wgrip")[0], -1000);
  await drag(all(".coledit-grip")[0], 20);
  click(".coledit-btn");
  click("[data-coledit-reset]");
  expect([readPrefs(KEY), all(".coledit-scale-val")[0]?.textContent]).toEqual([{ scale: 1.4, boxW: 320 }, "140%"]);
  all(".coledit-wgrip")[0]?.dispatchEvent(new MouseEvent("dblclick"));
  expect([readPrefs(KEY), all(".table-wrap")[0]?.offsetWidth]).toEqual([{ scale: 1.4 }, 800]);
});
