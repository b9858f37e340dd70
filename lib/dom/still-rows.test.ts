import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { html } from "./html";
import { patch, patchList } from "./patch";
import { noteOwnRecords } from "./still-rows";

let host: HTMLElement;
let rows: string;
let pressed: string;

const rowHtml = (row: string) =>
  html`<li data-key="${row}"><button type="button" data-requires-write>${row}</button></li>`;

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
  const texts = [...host.querySelectorAll("button")].map((button) =>
    button.closest("[inert]") ? `(${button.textContent})` : button.textContent,
  );
  return texts.join("");
}

function change(painter: Painter, next: string): string {
  rows = next;
  PAINTERS[painter]();
  return shown();
}

const buttonOf = (row: string) => [...host.querySelectorAll("button")].find(({ textContent }) => textContent === row);
const elsewhere = () => document.querySelector("#elsewhere") ?? document.body;

beforeEach(async () => {
  document.body.innerHTML = `<button id="elsewhere" type="button" data-requires-write>Elsewhere</button><main></main>`;
  host = document.querySelector("main") ?? document.body;
  pressed = "";
  host.addEventListener(
    "click",
    ({ target }) => (pressed += (target as Element).closest("button")?.textContent ?? "-"),
  );
});
afterEach(async () => {
  vi.restoreAllMocks();
  await userEvent.unhover(document.body);
});

test.each(Object.keys(PAINTERS) as Painter[])(
  "%s stands still under a hand, and has changed once it leaves",
  async (painter) => {
    change(painter, "abcd");
    await userEvent.click(buttonOf("b") ?? host);
    expect(change(painter, "acd")).toBe("a(b)cd");
    await userEvent.click(buttonOf("b") ?? host, { force: true });
    expect(pressed).not.toContain("c");
    // A colleague's new one, and another order.
    expect(change(painter, "xdca")).toBe("a(b)cd");
    // What has come back stands at its place.
    expect(change(painter, "xdba")).toBe("ab(c)d");
    await userEvent.hover(elsewhere());
    expect(shown()).toBe("xdba");
  },
);

test("a finger's tap elsewhere counts before the list that it had held moves", async () => {
  vi.spyOn(PointerEvent.prototype, "pointerType", "get").mockReturnValue("touch");
  change("a list", "abcd");
  await userEvent.click(buttonOf("b") ?? host);
  expect(change("a list", "acd")).toBe("a(b)cd");
  let met = "";
  elsewhere().addEventListener("click", () => (met = shown()));
  await userEvent.click(elsewhere());
  expect(met).toBe("a(b)cd");
  await expect.poll(shown).toBe("acd");
});

test("for a finger that scrolls, the row after those that leave stays where it stood", () => {
  document.body.insertAdjacentHTML("beforeend", "<style>li { height: 300px }</style>");
  change("a list", "abcdefgh");
  scrollTo(0, 600);
  const [touched, next] = [buttonOf("c") ?? host, buttonOf("e") ?? host];
  const point = (type: string) =>
    touched.dispatchEvent(new PointerEvent(type, { bubbles: true, composed: true, pointerType: "touch" }));
  point("pointerdown");
  touched.click();
  expect(change("a list", "abefgh")).toBe("ab(c)(d)efgh");
  const { top } = next.getBoundingClientRect();
  point("pointercancel");
  expect([shown(), next.getBoundingClientRect().top]).toEqual(["abefgh", top]);
  dispatchEvent(new Event("touchend"));
});

test("what was asked for shows at once, by a press in the list or elsewhere, and on a slow line when it comes", async () => {
  const start = performance.now();
  let later = 0;
  vi.spyOn(performance, "now").mockImplementation(() => start + later);
  change("a list", "abcd");
  buttonOf("b")?.removeAttribute("data-requires-write");
  host.addEventListener("click", () => change("a list", "abd"), { once: true });
  await userEvent.click(buttonOf("b") ?? host);
  expect(shown()).toBe("abd");
  // Enter in a form, say, while the mouse rests over the list.
  await userEvent.hover(host);
  later = 1000;
  elsewhere().dispatchEvent(new Event("submit", { bubbles: true }));
  later = 5000;
  expect(change("a list", "xabd")).toBe("xabd");
  // That was the answer. What comes then is a colleague's.
  expect(change("a list", "yxbd")).toBe("x(a)bd");
});

test("after a press, a hand that aims at the next row meets it, and misses none of its own records", async () => {
  change("a list", "abcd");
  await userEvent.click(elsewhere());
  await userEvent.hover(buttonOf("b") ?? host);
  const now = performance.now();
  vi.spyOn(performance, "now").mockReturnValue(now + 200);
  expect(change("a list", "xabcd")).toBe("abcd");
  expect(document.querySelector(".new-rows")?.textContent).toBe("Новых: 1");
  noteOwnRecords('{"ok":true,"check":{"id":"z"}}');
  expect(change("a list", "xzabcd")).toBe("zabcd");
});

test("also rows that only lead somewhere stand still", async () => {
  const paint = (names: string) =>
    patch(host, html`${[...names].map((name) => html`<button type="button" data-key="${name}">${name}</button>`)}`);
  paint("abc");
  await userEvent.hover(buttonOf("b") ?? host);
  paint("cab");
  expect(shown()).toBe("abc");
  await userEvent.hover(elsewhere());
  expect(shown()).toBe("cab");
});

test("whoever has scrolled or looked at something has asked for no other rows", async () => {
  change("a list", "abcd");
  await userEvent.hover(buttonOf("b") ?? host);
  host.dispatchEvent(new WheelEvent("wheel", { bubbles: true }));
  expect(change("a list", "xabcd")).toBe("abcd");
  const clock = vi.spyOn(performance, "now").mockReturnValue(performance.now() - 2001);
  await userEvent.keyboard("{Escape}");
  clock.mockRestore();
  expect(change("a list", "yxabcd")).toBe("abcd");
});

test("a new record keeps its place when it gets its number, and stands there once", async () => {
  change("a list", "abcd");
  await userEvent.hover(buttonOf("b") ?? host);
  expect(change("a list", "1bcd")).toBe("1bcd");
});

test("a hand that rests holds nothing, however often the page is painted", async () => {
  change("a list", "abcd");
  await userEvent.hover(buttonOf("b") ?? host);
  expect(change("a list", "xabcd")).toBe("abcd");
  const now = performance.now();
  vi.spyOn(performance, "now").mockReturnValue(now + 10_001);
  expect(change("a list", "yxabcd")).toBe("yxabcd");
});

test("what is entered in a row shows there at once, and a list that only tells stands still for nobody", async () => {
  const entries = (all: string) =>
    html`<ul>${[...all].map((entry) => html`<li data-key="${entry}">${entry}</li>`)}</ul>`;
  const paint = (all: string) =>
    patch(
      host,
      html`<article data-key="city"><button type="button" data-requires-write>Add</button>${entries(all)}</article>`,
    );
  paint("bc");
  await userEvent.click(buttonOf("Add") ?? host);
  paint("abc");
  expect(host.textContent).toBe("Addabc");

  patch(host, entries("bc"));
  await userEvent.hover(host.querySelector("li") ?? host);
  patch(host, entries("abc"));
  expect(host.textContent).toBe("abc");
});
