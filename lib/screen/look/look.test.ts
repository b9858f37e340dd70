/*
 * Runs the look's parts in a real browser and checks what they paint and how they answer to mouse,
 * finger and keyboard. A view goes into the document through `mount` and reads the test's own
 * variables; an action changes such a variable and calls `repaint`, after which the DOM, the focus
 * or the layout is compared. The style sheets are loaded because visibility, positions and
 * outlines are measured as computed. The window's size, the address and local storage are shared
 * between tests, so `afterEach` puts them back.
 */
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { cdp, page, userEvent } from "vitest/browser";
import "../../../assets/tokens.css";
import "../../../assets/base.css";
import "../../../assets/components.css";
import type { Html } from "../../../contracts/html";
import { html } from "../../dom/html";
import { patch } from "../../dom/patch";
import { bindActions } from "../actions";
import { fieldsOf } from "../form-fields";
import { boardHtml, boardRowHtml } from "./board";
import { cityChoices } from "./city-choices";
import { tabsHtml } from "./controls";
import { changeHtml } from "./figures";
import { bindFoldMenus } from "./fold-menu";
import { inspectorHtml, withInspectorHtml } from "./inspector";
import { bindLook } from "./keyboard";
import { centreRow, ledgerHtml } from "./ledger";
import { pageOf, pagerHtml } from "./pager";
import { createPresentation } from "./presentation";
import { createSelection } from "./selection";
import { monthStepperHtml, viewBarHtml } from "./view-bar";

/**
 * The controller is not kept, so this signal is not aborted between tests. Listeners on a mounted
 * root go out of use when the root is removed; one bound to `document.body` outlasts its test.
 */
const { signal } = new AbortController();
const host = { signal, toast: vi.fn() };

/**
 * The root has to hang in the document, or layout, focus and `document.forms` would have nothing
 * to show. `repaint` calls `view` again and patches the same root, so listeners bound to the root
 * hold across paints.
 */
function mount(view: () => Html) {
  const root = document.body.appendChild(document.createElement("div"));
  const repaint = () => patch(root, view());
  repaint();
  return { root, repaint };
}

/**
 * `replaceState` changes the fragment without firing `hashchange` or `popstate`, so the address is
 * set up with no navigation for a listener to answer.
 */
function goTo(fragment: string): void {
  history.replaceState(null, "", fragment);
}

// Several tests shrink the window to a phone's 390 px; without the reset to 1440 × 900 the next
// test would measure cards and folded parts where it expects a table.
afterEach(async () => {
  document.body.replaceChildren();
  // Whoever has scrolled has looked: at the next press no record of this test counts as having just stood there.
  dispatchEvent(new WheelEvent("wheel"));
  localStorage.clear();
  goTo("#");
  await page.viewport(1440, 900);
});

// Pages of 12: 50 items make 5 pages. Page 9 is held to 5, whose start is 48, hence 49–50; NaN
// falls back to 1. The numbered buttons are at most three in a row: page 3 starts them at 2, page
// 5 at 3. An empty list paints nothing, so there is no status to read.
test.each([
  [50, 1, "1–12 из 50 · Страница 1 из 5", "- [1] 2 3 2"],
  [50, 3, "25–36 из 50 · Страница 3 из 5", "2 2 [3] 4 4"],
  [50, 9, "49–50 из 50 · Страница 5 из 5", "4 3 4 [5] -"],
  [12, Number.NaN, "1–12 из 12 · Страница 1 из 1", "- [1] -"],
  [0, 2, undefined, ""],
])("%d items, page %d", (length, wanted, status, targets) => {
  const { root } = mount(() => pagerHtml(pageOf(Array.from({ length }), wanted, 12), "Страницы"));
  // A button is written as its target, in brackets if it is the current page, as a dash if
  // disabled. The first and last are the arrows, so "2 2 [3] 4 4" reads: back to 2, pages 2 to 4,
  // on to 4.
  const buttons = [...root.querySelectorAll("button")].map(({ disabled, ariaCurrent, dataset }) =>
    disabled ? "-" : ariaCurrent ? `[${dataset.page}]` : dataset.page,
  );
  expect([root.querySelector("[role=status]")?.textContent, buttons.join(" ")]).toEqual([status, targets]);
});

// The month shown is also the latest, so the arrow onward still carries 2026-02 but is disabled,
// while the one back passes from January to December of the year before.
test("the month stepper crosses a year and stops at its bound", () => {
  const { root } = mount(() => monthStepperHtml({ month: "2026-01", latest: "2026-01" }));
  expect(root.textContent?.trim()).toBe("Январь 2026");
  expect([...root.querySelectorAll("button")].map((arrow) => [arrow.dataset.month, arrow.disabled])).toEqual([
    ["2025-12", false],
    ["2026-02", true],
  ]);
});

// `lessIsBetter` turns the tone and leaves the arrow: a rise of 11 is good or bad, yet points up
// both times. −0.2 rounds to zero and so loses its arrow and gets the muted tone. An infinite
// change, as from a base of zero, paints no element at all.
test.each([
  [11, false, "▲11%", "tone-good"],
  [11, true, "▲11%", "tone-bad"],
  [-41, false, "▼41%", "tone-bad"],
  [-0.2, false, "0%", "tone-muted"],
  [Number.POSITIVE_INFINITY, false, "", undefined],
])("a change of %d, less is better: %s", (percent, lessIsBetter, text, tone) => {
  const { root } = mount(() => changeHtml(percent, { lessIsBetter }));
  // The tone is read as the second class of the element, so the order of its classes matters here.
  expect([root.textContent, root.firstElementChild?.classList[1]]).toEqual([text, tone]);
});

test("a chosen city that the page has not heard of yet stays chosen, unseen", () => {
  const cities = ["Аксай", "Приморск"].map((title) => ({ code: title, title }));
  mount(() => html`<form>${cityChoices(cities, ["Аксай", "Новый"])}</form>`);
  const [form] = document.forms;
  // The form still yields both cities, though two choices are painted for the two known ones: the
  // unknown city travels as a value without a visible choice. Were it dropped, saving the form
  // would lose it.
  expect(form && fieldsOf(form).list("cities")).toEqual(["Аксай", "Новый"]);
  expect(form?.querySelectorAll(".choice")).toHaveLength(2);
});

// The view offers the current keys to the selection before it asks for any tick, so a paint is
// also the moment at which keys that have gone lose theirs.
test("ticks: one, a range with Shift, all; a row that leaves the list is not ticked when it returns", async () => {
  const selection = createSelection();
  let keys = ["a", "b", "c", "d"];
  const { root, repaint } = mount(() => {
    selection.offer(keys);
    const rows = keys.map((key) =>
      boardRowHtml({ key, title: key, tick: selection.tickHtml(key, `Выбрать ${key}`), opens: { "data-open": key } }),
    );
    return boardHtml({ label: "Расходы", filters: selection.tickAllHtml("Все"), rows });
  });
  selection.bind(root, repaint, signal);

  await page.getByLabelText("Выбрать d").click();
  // The range runs from the last tick, d, up to b, against the order of the list, and takes in c
  // between them. The answer comes in list order, not in the order of the presses.
  await page.getByLabelText("Выбрать b").click({ modifiers: ["Shift"] });
  expect(selection.keys()).toEqual(["b", "c", "d"]);
  expect(root.querySelectorAll(":checked")).toHaveLength(3);

  // The loop assigns to the outer `keys`, which the view reads. The first paint drops c and d from
  // the selection; the second brings c back, and it must come back unticked, which leaves b.
  for (keys of [
    ["a", "b"],
    ["a", "b", "c"],
  ])
    repaint();
  expect(selection.keys()).toEqual(["b"]);
  await page.getByLabelText("Все").click();
  expect(selection.keys()).toEqual(["a", "b", "c"]);
  await page.getByLabelText("Все").click();
  expect([selection.size(), root.querySelectorAll(":checked").length]).toEqual([0, 0]);
});

test("an inspector that covers its list takes the focus, and Escape hands it back to the row", async () => {
  // The width comes first, because the inspector has to cover the list for the focus to move into
  // it.
  await page.viewport(390, 844);
  let open = "";
  const { root, repaint } = mount(() => {
    const rows = ["a", "b"].map((key) =>
      boardRowHtml({ key, title: `Задача ${key}`, isOpen: key === open, opens: { "data-open": key } }),
    );
    const inspector = open && inspectorHtml({ key: open, title: open, close: { "data-open": "" }, sections: "" });
    return withInspectorHtml(boardHtml({ label: "Задачи", rows }), inspector);
  });
  function show(key: string): void {
    open = key;
    repaint();
  }
  // Opening and closing share one action: the close button carries an empty `data-open`, so `show`
  // gets an empty key, no row matches it and the inspector is left out of the next paint.
  bindActions(host, root, { click: { open: show } });
  bindLook(root, signal);

  await page.getByRole("button", { name: "Задача b" }).click();
  // Polled, since the focus may move later than the press itself.
  await expect.poll(() => document.activeElement?.matches(".inspector")).toBe(true);
  await userEvent.keyboard("{Escape}");
  await expect.poll(() => document.activeElement?.textContent).toBe("Задача b");
  expect(open).toBe("");
});

test("a ledger centres a row between its head and its total, and opens a drawer without disturbing a field", async () => {
  let open = "";
  const { root, repaint } = mount(() =>
    ledgerHtml({
      label: "Дни",
      columns: [
        { key: "day", label: "День", cell: (day: number) => `день ${day}` },
        { key: "net", label: "Чистая", cell: (day) => day * -1000 },
        { key: "note", label: "Коммент", cell: () => html`<input>` },
      ],
      rows: Array.from({ length: 60 }, (_, day) => day),
      // Sixty rows reach `LONG_ROWS`, so the table is marked as long and has something to scroll.
      // Day 30 has about as many rows above it as below, so it can stand in the middle without the
      // scroll reaching either end.
      row: (day) => ({ key: `${day}`, isToday: day === 30, drawer: open === `${day}` && html`смены` }),
      totals: [{ day: "Итого" }],
      opens: "data-day",
    }),
  );
  // A missing element gives an empty rectangle rather than an error. Three of those would make
  // both gaps 0 and equal, which is why the gap above must also exceed 200.
  const edges = (selector: string) => root.querySelector(selector)?.getBoundingClientRect() ?? new DOMRect();
  centreRow(root.querySelector(".is-today"));
  const [above, below] = [
    edges(".is-today").top - edges("thead").bottom,
    edges("tfoot").top - edges(".is-today").bottom,
  ];
  expect(above).toBeGreaterThan(200);
  expect(Math.abs(above - below)).toBeLessThan(3);
  // The cell holds its card label first and the figure after it, hence `lastChild`. The figure has
  // a true minus sign and a no-break space between its groups.
  expect(root.querySelector(".is-today [data-col=net]")?.lastChild?.textContent).toBe("−30\u00a0000");

  function show(key: string): void {
    open = key;
    repaint();
  }
  bindActions(host, root, { click: { day: show } });
  // Typing begins with a click into the field, and the field stands in a row that itself carries
  // `data-day`. The press must not count as one on the row, so `open` stays empty.
  const field = root.querySelector('[data-day="31"] input');
  await userEvent.type(field ?? root, "дождь");
  expect(open).toBe("");
  await userEvent.click(root.querySelector(".is-today button") ?? root);
  expect(root.querySelector(".is-today + .ledger-drawer")?.textContent).toBe("смены");
  // The drawer is a new `tr` between rows 30 and 31. The typed text lives in the input element and
  // not in the markup, so it survives only if the patch keeps that element rather than building
  // row 31 anew.
  expect(root.querySelector('[data-day="31"] input')).toHaveValue("дождь");
});

// The name shows as the first cell, `left` as the main one, and `pay` where `stays` answers true,
// which it does for the first row alone. A total has no row to ask, so a `stays` that is a
// function counts as false there: "name left".
test("a phone's brief card shows the figure that its reader came for and the next step; a tap brings out the rest", async () => {
  await page.viewport(390, 844);
  let paid = 0;
  const pay = () => html`<button type="button">Выплатить</button>`;
  const { root, repaint } = mount(() =>
    ledgerHtml({
      label: "Зарплата",
      columns: [
        { key: "name", label: "Сотрудник", cell: (name: string) => name },
        { key: "exits", label: "Выходы", cell: () => 8 },
        { key: "left", label: "К выплате", isMain: true, cell: () => 17010 - paid },
        { key: "pay", label: "", isText: true, stays: (name) => name === "Анна", cell: pay },
      ],
      rows: ["Анна", "Егор"],
      row: (key) => ({ key }),
      totals: [{ name: "Итого", exits: 16, left: 34020 }],
    }),
  );
  const cards = () =>
    [...root.querySelectorAll("tbody tr, tfoot tr")].map((row) =>
      [...row.querySelectorAll<HTMLElement>("th, td")]
        .filter((cell) => cell.checkVisibility())
        .map((cell) => cell.dataset.col)
        .join(" "),
    );
  expect(cards()).toEqual(["name left pay", "name left", "name left"]);
  // Anywhere on it but on its button.
  const card = root.querySelector("tbody tr")?.getBoundingClientRect() ?? new DOMRect();
  // Clicks whatever lies topmost at the point, as a finger would, so an element laid over the card
  // takes part in the test. Outside the window the point hits nothing and nothing is clicked.
  const pressAt = (x: number, y: number) => (document.elementFromPoint(x, y) as HTMLElement | null)?.click();
  pressAt(card.left + 30, card.bottom - 20);
  paid = 1000;
  repaint();
  // The unfolded state is not among the view's data, so it must outlive a repaint that changes the
  // figure from 17010 to 16010. The other cards stay folded.
  expect(cards()).toEqual(["name exits left pay", "name left", "name left"]);
  const button = root.querySelector("button")?.getBoundingClientRect() ?? new DOMRect();
  pressAt(button.left + 5, button.top + 5);
  expect(cards()[0]).toBe("name exits left pay");
  await page.viewport(1280, 720);
  // 1280 px lies above the 1000 px limit of `hasCards`, so the rows form a table again and the
  // folded cells show, whether their card was tapped or not.
  expect(cards()).toEqual(["name exits left pay", "name exits left pay", "name exits left pay"]);
});

test("on a phone «…» brings out what folds, and a field that is being emptied stays under the hand", async () => {
  await page.viewport(390, 844);
  let search = "";
  const { root, repaint } = mount(
    () => html`<section class="route-page">
      ${viewBarHtml({ start: "Июль", end: html`<button type="button" class="folds">Excel</button>`, hasMore: true })}
      <label class="search ${search === "" && "folds"}">Город <input type="search" value="${search}"></label>
    </section>`,
  );
  const shown = () => ["button", "label"].filter((part) => root.querySelector(part)?.checkVisibility());
  const more = page.getByTitle("Вид и действия");
  expect(shown()).toEqual([]);
  await more.click();
  expect(shown()).toEqual(["button", "label"]);
  // With text in it the field loses the class `folds`, so the next press on «…» hides the button
  // and leaves the field.
  search = "А";
  repaint();
  await more.click();
  expect(shown()).toEqual(["label"]);
  await page.getByRole("searchbox").click();
  // Emptying the field gives it `folds` again while it still has the focus. It must stay in sight
  // until the blur, or it would vanish in the middle of typing.
  search = "";
  repaint();
  expect(shown()).toEqual(["label"]);
  root.querySelector("input")?.blur();
  expect(shown()).toEqual([]);
  await page.viewport(1280, 720);
  expect(shown()).toEqual(["button", "label"]);
});

/**
 * `enter` comes before the first paint, as it settles which look is open. The double click must
 * report one change: the second press finds the list already chosen. `false` stands for the list,
 * `true` for the board.
 */
async function chooseList(screen: string) {
  const presentation = createPresentation({ screen });
  presentation.enter();
  const { root } = mount(presentation.html);
  const changed = vi.fn();
  presentation.bind(root, changed, signal);
  await page.getByRole("button", { name: "Список" }).dblClick();
  expect(changed.mock.calls).toEqual([[false]]);
  return presentation;
}

// `-beta` counts at the end of the screen's name, not within the query, so `#team?from=x-beta`
// keeps to the list. An address of another screen leaves the remembered choice aside and gives the
// default.
test.each([
  ["#team", false],
  ["#team?from=x-beta", false],
  ["#team-beta", true],
  ["#team-beta?tab=1", true],
  ["#leads", true],
  ["#interviews", true],
])("with the list remembered, %s opens the board: %s", async (fragment, isBoard) => {
  await chooseList("team");
  goTo(fragment);
  expect(createPresentation({ screen: "team" }).enter()).toBe(isBoard);
  goTo("#team");
  // A fresh presentation reads the memory again: having opened the board by its link must not have
  // overwritten the choice of the list.
  expect(createPresentation({ screen: "team" }).enter()).toBe(false);
});

test("each screen has its own memory and its own default", async () => {
  await chooseList("team");
  // The default is the board, so `true` here shows that the choice made for `team` has not leaked
  // into `home`; `summary` opens as a list by its own default.
  expect(createPresentation({ screen: "home" }).enter()).toBe(true);
  expect(createPresentation({ screen: "summary", byDefault: "classic" }).enter()).toBe(false);
});

test("the list, once chosen, outlives a board link in the address and a full device", async () => {
  goTo("#team-beta?tab=1");
  vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
    throw new Error("full");
  });
  const presentation = await chooseList("team");
  // The address is read before `enter` runs, so it was the choice itself that took `-beta` out and
  // kept the query. As storing throws, `enter` can answer `false` only from what the presentation
  // holds in memory.
  expect([location.hash, presentation.enter()]).toEqual(["#team?tab=1", false]);
});

test("a menu under its button is gone round by arrows, and Escape closes it alone and leads back", async () => {
  const entry = (name: string) => html`<button class="menu-item" type="button">${name}</button>`;
  const { root } = mount(
    () => html`<details><summary>Ещё</summary><div class="menu">${["Первый", "Второй"].map(entry)}</div></details>`,
  );
  const escaped = vi.fn();
  root.addEventListener("keydown", ({ key }) => key === "Escape" && escaped());
  bindFoldMenus(root, signal);
  const menu = root.querySelector("details");
  const focused = () => document.activeElement?.textContent;

  root.querySelector("summary")?.focus();
  // Enter opens the menu and leaves the focus on the summary. The three arrows then go to the
  // first entry, the second and round to the first.
  await userEvent.keyboard("{Enter}{ArrowDown}{ArrowDown}{ArrowDown}");
  expect([menu?.open, focused()]).toEqual([true, "Первый"]);
  await userEvent.keyboard("{Escape}");
  // Zero calls mean that Escape did not reach the listener on the root; otherwise one press would
  // close the menu and also whatever around it listens for the key.
  expect([menu?.open, focused(), escaped.mock.calls.length]).toEqual([false, "Ещё", 0]);

  // A modal dialog hands the focus back on closing to what had it when it opened. An entry of a
  // closed menu cannot take it, so the focus has to end on the summary.
  const dialog = document.body.appendChild(document.createElement("dialog"));
  root.addEventListener("click", ({ target }) => target instanceof HTMLButtonElement && dialog.showModal());
  await userEvent.keyboard("{Enter}{ArrowUp}{Enter}");
  dialog.close();
  expect([menu?.open, focused()]).toEqual([false, "Ещё"]);
});

// A finger's press just below the open menu is spent on closing it, since it may have been meant
// for an entry. Far from the menu, or by mouse, the same press also reaches its button.
test.each([
  ["touch", "0", []],
  ["touch", "2000px", ["Выплатить"]],
  ["mouse", "0", ["Выплатить"]],
])("a press beside an open menu closes it; by %s, %s below it, it does %j", async (pointerType, distance, done) => {
  // The simulated press comes from a mouse, so the getter is replaced for all pointer events. It
  // is restored when the test ends, or later tests would be taken for touch as well.
  vi.spyOn(PointerEvent.prototype, "pointerType", "get").mockReturnValue(pointerType);
  onTestFinished(() => void vi.restoreAllMocks());
  const { root } = mount(
    () => html`<details><summary>Ещё</summary><div class="menu"><button type="button">Удалить</button></div></details>
      <button type="button" data-pay>Выплатить</button>`,
  );
  bindFoldMenus(root, signal);
  const pressed: string[] = [];
  root.addEventListener(
    "click",
    ({ target }) => target instanceof HTMLButtonElement && pressed.push(target.textContent),
  );
  const pay = root.querySelector<HTMLElement>("[data-pay]") ?? root;
  pay.style.marginTop = distance;
  await userEvent.click(root.querySelector("summary") ?? root);
  expect(root.querySelector("details")?.open).toBe(true);
  await userEvent.click(pay);
  expect([root.querySelector("details")?.open, pressed]).toEqual([false, done]);
  // With the menu closed, the second press goes through in each case, so the swallowing holds for
  // one press and does not linger.
  await userEvent.click(pay);
  expect(pressed).toEqual([...done, "Выплатить"]);
});

test("by a finger, too, a menu's entry may press what lies outside, such as a file's field", async () => {
  vi.spyOn(PointerEvent.prototype, "pointerType", "get").mockReturnValue("touch");
  onTestFinished(() => void vi.restoreAllMocks());
  const { root } = mount(
    () => html`<details><summary>Ещё</summary><div class="menu"><button type="button">Фото</button></div></details>
      <input type="checkbox">`,
  );
  bindFoldMenus(root, signal);
  const field = root.querySelector("input");
  const entry = root.querySelector("button") ?? root;
  // The field's click is fired by script from within the entry's own click, and its target lies
  // outside the menu. It must not be swallowed as a press beside the menu.
  entry.addEventListener("click", () => field?.click());
  await userEvent.click(root.querySelector("summary") ?? root);
  await userEvent.click(entry);
  expect(field?.checked).toBe(true);
});

test("arrows, Home and End choose a tab, pass over a hidden one and go round", async () => {
  let chosen = "a";
  const choices = ["a", "b", "hidden", "c"].map((value) => ({
    value,
    label: value,
    marks: { hidden: value === "hidden" },
  }));
  const { root, repaint } = mount(() => tabsHtml({ label: "Разделы", mark: "data-view", chosen, choices }));
  const choose = (value: string) => {
    chosen = value;
    repaint();
  };
  bindLook(root, signal);
  // An area inside the page may call it, too.
  bindLook(document.body, signal);
  // Listeners now sit on the root and on the body, and a key bubbles through both. Handled twice,
  // the first ArrowRight would end on c rather than b.
  bindActions(host, root, { click: { view: choose } });
  await userEvent.keyboard("{Tab}");
  const ways = [];
  for (const key of ["ArrowRight", "ArrowRight", "ArrowRight", "ArrowLeft", "Home", "End"]) {
    await userEvent.keyboard(`{${key}}`);
    ways.push([
      chosen,
      document.activeElement?.getAttribute("data-view"),
      root.querySelectorAll("[tabindex='0']").length,
    ]);
  }
  // Each triple is the choice, the focused tab and the number of tabs that Tab can reach. The last
  // stays 1, so that Tab enters the row at the chosen tab and leaves it with the next press.
  expect(ways).toEqual(["b", "c", "a", "c", "a", "c"].map((value) => [value, value, 1]));
});

test("arrows choose among buttons that are radios, in both directions", async () => {
  const { root } = mount(
    () =>
      html`<div role="radiogroup">${["Меньше", "Обычно", "Крупнее"].map((name) => html`<button type="button" role="radio">${name}</button>`)}</div>`,
  );
  const chosen: string[] = [];
  root.addEventListener("click", ({ target }) => target instanceof Element && chosen.push(target.textContent));
  bindLook(root, signal);
  // Tab lands on the first button, which is not a choice. Then right and down go forward, the
  // third arrow passes round from the last to the first, and up goes back round to the last, which
  // keeps the focus.
  await userEvent.keyboard("{Tab}{ArrowRight}{ArrowDown}{ArrowRight}{ArrowUp}");
  expect([...chosen, document.activeElement?.textContent]).toEqual([
    "Обычно",
    "Крупнее",
    "Меньше",
    "Крупнее",
    "Крупнее",
  ]);
});

test("a contrast theme of the system outlines what is chosen, and leaves a bar its colour", async () => {
  const { root } = mount(
    () => html`<div class="segments"><button class="is-active">День</button><button>Месяц</button></div>
      <div class="tabs"><button aria-selected="true">День</button><button>Месяц</button></div>
      <span class="bar" style="--value:50%"></span>`,
  );
  const looks = () => {
    const outlines = [...root.querySelectorAll("button")].map((button) => getComputedStyle(button).outlineStyle);
    const bar = root.querySelector(".bar");
    return [...outlines, bar && getComputedStyle(bar, "::before").backgroundColor];
  };
  // Taken before the theme is switched on, to compare with: forced colours replace backgrounds by
  // the system's own unless a rule exempts the element.
  const colour = looks().at(-1);
  const emulate = (value: string) =>
    cdp().send("Emulation.setEmulatedMedia", { features: [{ name: "forced-colors", value }] });
  await emulate("active");
  expect(looks()).toEqual(["solid", "none", "solid", "none", colour]);
  // The emulation belongs to the page and not to the mounted root, and `afterEach` does not undo
  // it, so the test ends it itself.
  await emulate("none");
});

test("a pressed tab comes into sight where the tabs are wider than the window", async () => {
  let chosen = "1";
  const choices = Array.from({ length: 12 }, (_, index) => ({ value: `${index + 1}`, label: `Раздел ${index + 1}` }));
  const { root, repaint } = mount(
    () =>
      html`<div style="width:20rem;overflow:hidden">${tabsHtml({ label: "Разделы", mark: "data-view", chosen, choices })}</div>`,
  );
  bindLook(root, signal);
  bindActions(host, root, {
    click: {
      view(value) {
        chosen = value;
        repaint();
      },
    },
  });
  // Clicked from script, since a simulated press would first scroll the tab into view by itself
  // and prove nothing.
  root.querySelector<HTMLElement>("[data-view='9']")?.click();
  const tab = () => root.querySelector("[aria-selected=true]")?.getBoundingClientRect();
  // The box is 20rem wide, 320 px at a root size of 16 px. A missing tab counts as infinitely far
  // right and fails, and polling leaves time for a scroll that follows the paint.
  await expect.poll(() => (tab()?.right ?? Infinity) <= 320 + (root.getBoundingClientRect().left ?? 0)).toBe(true);
});
