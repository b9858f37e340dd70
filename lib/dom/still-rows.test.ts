/*
 * Checks that lists of records stand still while a hand is over them or has just pressed there,
 * and that they catch up afterwards. Rows are single letters: `change` stores the next letters in
 * `rows`, runs a painter that reads them, and answers what the page then shows, with inert rows in
 * brackets. Real pointer moves come before the repaint, since they decide whether it is held.
 * `pressed` gathers the clicks that reach the host, which shows whether a press was kept from a
 * row. What outlasts a test is reset before and after each one.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { Html } from "../../contracts/html";
import { html } from "./html";
import { patch, patchList } from "./patch";
import { noteOwnRecords } from "./still-rows";

let host: HTMLElement;
let rows: string;
let pressed: string;

/**
 * `data-record` and `data-key` together make the row a record. `data-requires-write` marks its
 * button as one that decides something; a later test takes that mark away to see the difference.
 */
const rowHtml = (row: string) =>
  html`<li data-record data-key="${row}"><button type="button" data-requires-write>${row}</button></li>`;

/**
 * The same rows by three ways: records deep inside one patched markup, records as the items of
 * `patchList`, and records that each sit alone in a keyed section, where the whole section has to
 * wait with its row.
 */
const PAINTERS = {
  "a list": () => patch(host, html`<ul>${[...rows].map(rowHtml)}</ul>`),
  "a long list": () =>
    patchList(
      host,
      [...rows].map((row) => ({ key: row, content: rowHtml(row) })),
    ),
  "a list in groups": () =>
    patch(
      host,
      html`${[...rows].map((row) => html`<section data-key="group ${row}"><ul>${rowHtml(row)}</ul></section>`)}`,
    ),
};
type Painter = keyof typeof PAINTERS;

/** Those that have left are in brackets. */
function shown(): string {
  // `closest` is needed since the mark may be on the row or on a section round it.
  const texts = [...host.querySelectorAll("button")].map((button) =>
    button.closest("[inert]") ? `(${button.textContent})` : button.textContent,
  );
  return texts.join("");
}

function change(painter: Painter, next: string): string {
  // Has to come first, as the painters take no argument and read `rows`.
  rows = next;
  PAINTERS[painter]();
  return shown();
}

/**
 * Finds greyed rows too. A row that is held back gives undefined, and the callers then fall back
 * to the host.
 */
const buttonOf = (row: string) => [...host.querySelectorAll("button")].find(({ textContent }) => textContent === row);
const elsewhere = () => document.querySelector<HTMLElement>("#elsewhere") ?? document.body;

beforeEach(async () => {
  document.body.innerHTML = `<button id="elsewhere" type="button" data-requires-write>Elsewhere</button><main></main>`;
  host = document.querySelector("main") ?? document.body;
  pressed = "";
  // The last test's press was long ago, and its rows are out of sight.
  elsewhere().click();
  dispatchEvent(new WheelEvent("wheel"));
  // A click beside the buttons adds "-", so an empty `pressed` means that no click has come
  // through to the host at all.
  host.addEventListener(
    "click",
    ({ target }) => (pressed += (target as Element).closest("button")?.textContent ?? "-"),
  );
});
afterEach(async () => {
  vi.restoreAllMocks();
  // The browser's mouse stays where the last test left it, and would otherwise lie over the next
  // test's rows.
  await userEvent.unhover(document.body);
});

test.each(Object.keys(PAINTERS) as Painter[])(
  "%s stands still under a hand, and has changed once it leaves",
  async (painter) => {
    change(painter, "abcd");
    await userEvent.click(buttonOf("b") ?? host);
    expect(change(painter, "acd")).toBe("a(b)cd");
    // `force` skips the wait for a button that can be pressed, which an inert one never becomes.
    // Had "b" gone at once, "c" would have moved up under this press.
    await userEvent.click(buttonOf("b") ?? host, { force: true });
    expect(pressed).not.toContain("c");
    // A colleague's new one, and another order.
    expect(change(painter, "xdca")).toBe("a(b)cd");
    // What has come back stands at its place.
    expect(change(painter, "xdba")).toBe("ab(c)d");
    // Leaving is enough: with no further paint the list takes on the last markup, with "x" in it
    // and without "c".
    await userEvent.hover(elsewhere());
    expect(shown()).toBe("xdba");
  },
);

test("a finger's tap elsewhere counts before the list that it had held moves", async () => {
  // The clicks still come from a mouse, and merely read as a finger's.
  vi.spyOn(PointerEvent.prototype, "pointerType", "get").mockReturnValue("touch");
  change("a list", "abcd");
  await userEvent.click(buttonOf("b") ?? host);
  expect(change("a list", "acd")).toBe("a(b)cd");
  let met = "";
  // Notes the list at the moment of the click. Had the rows moved between the finger's touch and
  // its click, the click could have met something else.
  elsewhere().addEventListener("click", () => (met = shown()));
  await userEvent.click(elsewhere());
  expect(met).toBe("a(b)cd");
  // Polled, because the list catches up some time after the click and not within it.
  await expect.poll(shown).toBe("acd");
});

test("for a finger that scrolls, the row after those that leave stays where it stood", () => {
  document.body.insertAdjacentHTML("beforeend", "<style>li { height: 300px }</style>");
  change("a list", "abcdefgh");
  // Puts two rows of 300px above the screen. "c" and "d" take 600px with them when they leave, so
  // the page has to scroll back from 600 to 0 for "e" to stay.
  scrollTo(0, 600);
  const [touched, next] = [buttonOf("c") ?? host, buttonOf("e") ?? host];
  const point = (type: string) =>
    touched.dispatchEvent(new PointerEvent(type, { bubbles: true, composed: true, pointerType: "touch" }));
  point("pointerdown");
  touched.click();
  expect(change("a list", "abefgh")).toBe("ab(c)(d)efgh");
  const { top } = next.getBoundingClientRect();
  // A browser sends this when it takes a touch over for scrolling. The rows must be gone and the
  // offset mended by the next line, with no waiting.
  point("pointercancel");
  expect([shown(), next.getBoundingClientRect().top]).toEqual(["abefgh", top]);
  dispatchEvent(new Event("touchend"));
});

test("what a press that only looks has changed shows at once, and what a decision has taken away stays greyed", async () => {
  change("a list", "abcd");
  // The repaint happens inside the click, as when a press changes the list at once. `once` keeps
  // this handler from running again for the press on "c".
  host.addEventListener("click", () => change("a list", rows.replace("b", "")), { once: true });
  await userEvent.click(buttonOf("b") ?? host);
  expect(shown()).toBe("a(b)cd");
  // Taken off the page and not out of the markup. `patch` compares markup with markup, so the
  // repaint does not put it back.
  buttonOf("c")?.removeAttribute("data-requires-write");
  host.addEventListener("click", () => change("a list", rows.replace("c", "")), { once: true });
  await userEvent.click(buttonOf("c") ?? host);
  expect(shown()).toBe("ad");
});

test("the records that this page has made show when they come, and a colleague's is counted", async () => {
  change("a list", "abcd");
  await userEvent.hover(buttonOf("b") ?? host);
  expect(change("a list", "xabcd")).toBe("abcd");
  expect(document.querySelector(".new-rows")?.textContent).toBe("Новых: 1");
  // The id may lie deeper in the answer, here under "check". It has to be noted before the paint
  // that brings the record, or "z" would be held back like "x".
  noteOwnRecords('{"ok":true,"check":{"id":"z"}}');
  expect(change("a list", "xzabcd")).toBe("zabcd");
});

test.each<[string, (row: string) => Html]>([
  ["rows in a form", (row) => html`<form>${rowHtml(row)}</form>`],
  ["what is no record", (row) => html`<p data-key="${row}"><button type="button">${row}</button></p>`],
  ["records without anything to press", (row) => html`<p data-record data-key="${row}"><i>${row}</i></p>`],
])("%s: nothing is held", async (_what, markup) => {
  // The rows of a form share one `<form>`, so that case is painted in its own way and its markup
  // function serves just to recognise it.
  const isForm = markup("a").markup.startsWith("<form");
  const paint = (all: string) =>
    patch(host, isForm ? html`<form>${[...all].map(rowHtml)}</form>` : html`${[...all].map(markup)}`);
  paint("bc");
  await userEvent.hover(host.querySelector("[data-key]") ?? host);
  // "a" comes in above the row under the mouse. For a held list this would still read "bc".
  paint("abc");
  expect(host.textContent).toBe("abc");
});

test("whoever types does not aim, wherever the mouse lies: a search shows what it has found", async () => {
  change("a list", "abcd");
  await userEvent.hover(buttonOf("b") ?? host);
  // The mouse has not moved off "b", yet after a key the three rows that leave are not even
  // greyed.
  await userEvent.keyboard("d");
  expect(change("a list", "d")).toBe("d");
});

test("nobody has come to what lies under a dialog that closes", async () => {
  change("a list", "abcd");
  host.insertAdjacentHTML(
    "beforebegin",
    `<dialog style="inset: 0; width: 100%; height: 100%"><button>Save</button></dialog>`,
  );
  const dialog = document.querySelector("dialog");
  dialog?.showModal();
  // Leaves the mouse over the rows once the dialog has closed, though it never moved onto them.
  await userEvent.click(dialog?.querySelector("button") ?? host);
  dialog?.close();
  expect(change("a list", "xabcd")).toBe("xabcd");
});

test("a new record keeps its place when it gets its number, and stands there once", async () => {
  change("a list", "abcd");
  await userEvent.hover(buttonOf("b") ?? host);
  // One row goes and one comes at the same place, so "1" is taken for "a" under a new key. Held as
  // two records, the list would show a greyed "a".
  expect(change("a list", "1bcd")).toBe("1bcd");
});

test("a record that has taken another one's place meets no press that was meant for that", async () => {
  change("a list", "abc");
  await userEvent.hover(buttonOf("c") ?? host);
  // "d" shows at once where "c" stood, but the press that follows was aimed while "c" was there,
  // and must not reach it.
  expect(change("a list", "abd")).toBe("abd");
  await userEvent.click(buttonOf("d") ?? host);
  expect(pressed).toBe("");
});

test("one's own record shows at once in the only place there is, and takes no press that was meant for the last one", async () => {
  change("a list", "a");
  await userEvent.hover(buttonOf("a") ?? host);
  // Without this note "b" would be a stranger's record. Being one's own lets it show, but does not
  // let it take the press.
  noteOwnRecords('{"id":"b"}');
  expect(change("a list", "b")).toBe("b");
  await userEvent.click(buttonOf("b") ?? host);
  expect(pressed).toBe("");
});

test("a hand that rests holds nothing, however often the page is painted", async () => {
  change("a list", "abcd");
  await userEvent.hover(buttonOf("b") ?? host);
  expect(change("a list", "xabcd")).toBe("abcd");
  const now = performance.now();
  // Moves the clock ten seconds and a millisecond on while the mouse lies still. Both "y" and the
  // "x" held back before must then show.
  vi.spyOn(performance, "now").mockReturnValue(now + 10_001);
  expect(change("a list", "yxabcd")).toBe("yxabcd");
});

test("the record under the hand stays where it is on screen, though one's own comes in above it", async () => {
  document.body.insertAdjacentHTML("beforeend", "<style>li { height: 300px }</style>");
  change("a list", "abcdefgh");
  await userEvent.hover(buttonOf("b") ?? host);
  const { top } = buttonOf("b")?.getBoundingClientRect() ?? {};
  noteOwnRecords('{"id":"own"}');
  rows = "";
  // Painted directly, since `change` splits its text into letters and this key has three. The new
  // row is 300px high, so the page has to scroll by as much to keep "b" in place.
  patch(host, html`<ul>${["own", ..."abcdefgh"].map(rowHtml)}</ul>`);
  expect([shown(), buttonOf("b")?.getBoundingClientRect().top]).toEqual(["ownabcdefgh", top]);
});

// These rows carry no `data-record`, so keeping the place on screen is not bound to records. The
// question makes the first row 60px higher, which either the page or the list itself has to scroll
// away, and back again when it goes.
test.each([
  ["the page", ""],
  ["the list", "main { height: 500px; overflow-y: auto }"],
])(
  "the record under the hand stays there when a question comes into the one above it, where %s scrolls",
  async (_what, sheet) => {
    document.body.insertAdjacentHTML(
      "beforeend",
      `<style>li { height: 200px } li:has(p) { height: 260px } ${sheet}</style>`,
    );
    const show = (question: Html | false) =>
      patchList(
        host,
        [..."abcdefgh"].map((row) => ({
          key: row,
          content: html`<li><button type="button">${row}</button>${row === "a" && question}</li>`,
        })),
      );
    show(false);
    await userEvent.hover(buttonOf("b") ?? host);
    const { top } = buttonOf("b")?.getBoundingClientRect() ?? {};
    show(html`<p>Was it in the takings?</p>`);
    expect(buttonOf("b")?.getBoundingClientRect().top).toBe(top);
    show(false);
    expect(buttonOf("b")?.getBoundingClientRect().top).toBe(top);
  },
);

/** Each card is as high as the question that comes into the first one. */
function showCards(question: Html | false = false): void {
  const cards = [..."abcdefgh"].map((row) => ({
    key: row,
    content: html`<li data-record data-key="${row}"><button type="button">${row}</button>${row === "a" && question}</li>`,
  }));
  patchList(host, cards);
}
/**
 * The button fills its card and no margins are left, so a question moves the cards below by
 * exactly one card.
 */
const CARDS = "<style>body, main, p { margin: 0 } li, li button, li p { display: block; height: 120px }</style>";
const QUESTION = html`<p>Was it in the takings?</p>`;

test.each([
  ["the card above", () => buttonOf("a")],
  ["elsewhere", elsewhere],
])(
  "a press on its way to a record, from %s, meets no other one that a question above has brought there",
  async (_from, place) => {
    document.body.insertAdjacentHTML("beforeend", `${CARDS}<style>li:has(p) { height: 240px }</style>`);
    showCards();
    await userEvent.hover(place() ?? host);
    // The first card grows from 120px to 240px. "b" now begins 240px down the list, where "c" was
    // when the mouse set out.
    showCards(QUESTION);
    // Where "c" had stood.
    await userEvent.click(buttonOf("b") ?? host);
    // The focus is checked as well: a press that is kept from the button must not focus it either.
    expect([pressed, document.activeElement]).toEqual(["", document.body]);
  },
);

test("a record that was scrolled away from under the hand moves nothing on screen", async () => {
  document.body.insertAdjacentHTML(
    "beforeend",
    `${CARDS}<style>li:has(p) { height: 240px } main { padding-top: 2000px }</style>`,
  );
  showCards();
  await userEvent.hover(buttonOf("d") ?? host);
  // An instant jump, so that "d" is out of sight before the next paint. Its 120px shift must then
  // not be made up for by scrolling.
  scrollTo({ top: 0, behavior: "instant" });
  showCards(QUESTION);
  expect(scrollY).toBe(0);
});

test("on the next screen nothing moves for the record that has led there", async () => {
  const cards = (question: Html | false) =>
    html`${question}${[..."ab"].map((row) => html`<li data-record data-key="${row}"><button>${row}</button></li>`)}`;
  // The tall block gives the page room to scroll. Without it `scrollY` might stay 0 merely because
  // the page could not move.
  document.body.innerHTML = `${CARDS}<main></main><section><li data-record data-key="city"><button>Город</button></li></section>
    <div style="height: 3000px"></div>`;
  const [next, left] = [document.querySelector("main"), document.querySelector("section")];
  patch(next, cards(false));
  await userEvent.click(left?.querySelector("button") ?? host);
  // The pressed record is still in the document but has no place on screen any more, so it can't
  // serve as the point to hold on to.
  left?.toggleAttribute("hidden", true);
  patch(next, cards(QUESTION));
  expect(scrollY).toBe(0);
});
