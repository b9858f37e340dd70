/*
 * Checks the observer lock in a browser with the app's stylesheet, because a marked action is
 * hidden by the sheet and not by the script. Tests sign in through `state.profile`, fill `host`
 * and look at what is left usable. The lock follows later changes through a mutation observer, so
 * they wait for `settled()` first. Its watcher and remembered controls outlive a test unless the
 * page is unlocked.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import type { SignedInProfile } from "../../contracts/profile";
import { html } from "../../lib/dom/html";
import { patch } from "../../lib/dom/patch";
import { state } from "../state";
import { isReadOnly, lockForObserver } from "./index";
import "../../assets/base.css";

function signIn(rights: object | null): Promise<void> {
  // The cast lets a case hand over rights of the wrong type, such as `read_only: "true"`.
  state.profile = rights as SignedInProfile | null;
  return lockForObserver();
}
const observer = { read_only_admin: true };

let host: HTMLElement;
let heard: string[];

beforeEach(() => {
  host = document.body.appendChild(document.createElement("main"));
  heard = [];
  // The guard stops events while they are captured at the document, so only those it lets through
  // bubble up to here.
  host.addEventListener("click", () => heard.push("click"));
  host.addEventListener("submit", (event) => {
    event.preventDefault();
    heard.push("submit");
  });
});
afterEach(async () => {
  await signIn(null);
  host.remove();
});

function at<Found extends HTMLElement = HTMLElement>(id: string): Found {
  const found = host.querySelector<Found>(`#${id}`);
  if (!found) throw new Error(`no #${id} in ${host.innerHTML}`);
  return found;
}

/** One turn of the page's own watcher. */
const settled = () => new Promise((resolve) => setTimeout(resolve));

test.each([
  [{ read_only: "true" }, false],
  [{ read_only: true }, true],
  [observer, true],
  [{}, false],
])("%j is an observer: %s", async (rights, expected) => {
  await signIn(rights);
  expect([isReadOnly(), document.body.matches(".tarkel-observer-mode")]).toEqual([expected, expected]);
});

test("writes are hidden, their fields locked, and whatever only reads stays", async () => {
  // The parser closes the open tags itself. In a form marked "shown" a button without a type
  // submits and is hidden, while one with `type="button"` matches no selector of the lock and
  // stays usable.
  const controls: [markup: string, fate: "hidden" | "locked" | "usable"][] = [
    ['<button id="x" data-requires-write>', "hidden"],
    ['<a id="x" role="button" data-requires-write>', "hidden"],
    ['<div data-requires-write><button id="x">', "hidden"],
    ['<form data-requires-write="shown"><button id="x">', "hidden"],
    ['<form data-requires-write="shown"><select id="x">', "locked"],
    ['<form data-requires-write="shown"><button id="x" type="button">', "usable"],
    ['<select id="x" data-requires-write="shown">', "locked"],
    ['<button id="x" data-requires-write="shown">', "locked"],
    ['<article data-requires-write="shown"><input id="x">', "locked"],
    ['<article data-requires-write="shown"><button id="x">', "usable"],
    ['<form><input id="x">', "usable"],
    ['<form><button id="x">', "usable"],
  ];
  await signIn(observer);
  const fates: typeof controls = [];
  for (const [markup] of controls) {
    // Filled in after the sign-in, so the watcher has to find the control, not the first pass.
    host.innerHTML = markup;
    await settled();
    const control = at<HTMLButtonElement>("x");
    const isLocked = control.disabled && control.title === "Только просмотр";
    fates.push([markup, control.checkVisibility() ? (isLocked ? "locked" : "usable") : "hidden"]);
  }
  expect(fates).toEqual(controls);
});

test("a lock outlives the screen's repaints, and goes with the control that it was for", async () => {
  const row = (sum: string, mark: object, isShown = true) =>
    html`<p id="sum">${sum}</p><input id="plan" data-requires-write="shown" value="${sum}">
      <button id="act" type="button" ${"save" in mark ? html`data-requires-write` : html`data-row-open`} ${!isShown && html`hidden`}>Готово</button>`;
  await signIn(observer);
  patch(host, row("100", { save: true }, false));
  await settled();
  patch(host, row("200", { save: true }));
  // Clearing `hidden` does not show the button, as its mark still hides it. The next two lines
  // undo the lock on the field, and the watcher has to put it back.
  at("act").hidden = false;
  at<HTMLInputElement>("plan").disabled = false;
  at("plan").title = "План города";
  await settled();
  const { disabled, title, value } = at<HTMLInputElement>("plan");
  expect([at("act").checkVisibility(), disabled, title, value]).toEqual([false, true, "Только просмотр", "200"]);

  const watch = new MutationObserver(() => {});
  watch.observe(host, { subtree: true, childList: true, attributes: true, characterData: true });
  patch(host, row("200", { save: true }));
  at("act").hidden = false;
  await settled();
  expect(watch.takeRecords()).toEqual([]);

  const button = at("act");
  // The repaint keeps the element but drops its mark, so it is unlocked and gets back its first
  // title, which was none.
  patch(host, row("200", { open: true }));
  await settled();
  expect([at("act") === button, button.checkVisibility(), button.title]).toEqual([true, true, ""]);
});

test("no click, Enter or scripted submit of a write reaches the screen; a filter's does", async () => {
  host.innerHTML = `<form id="expenseForm" data-requires-write="shown"><input id="sum"></form><button id="pay" data-requires-write><b id="label">Выплатить</b></button>
    <form id="filterForm"><input id="query"><button id="find">Найти</button></form>`;
  await signIn(observer);
  // The click lands on the label inside the marked button; the guard finds the button through
  // `closest`.
  at("label").click();
  at<HTMLFormElement>("expenseForm").requestSubmit();
  expect(heard).toEqual([]);
  await userEvent.type(at("query"), "Аренда{Enter}");
  // Typing clicks the field first, so `heard` holds clicks as well.
  expect(heard).toContain("submit");
});

test("leaving the mode gives every control back as it was before its first lock", async () => {
  host.innerHTML = `<button id="gone" data-requires-write hidden title="Удалить"></button><input id="off" data-requires-write="shown" disabled>
    <input id="on" data-requires-write="shown"><div id="text" data-requires-write="shown" contenteditable="true"></div>`;
  const before = host.cloneNode(true);
  await signIn(observer);
  // A second lock must not take the locked state for the original: `on` would then be remembered
  // as disabled and stay so.
  await signIn(observer);
  expect(at("text").isContentEditable).toBe(false);
  at("gone").hidden = false;
  at("gone").title = "Убрать";
  await settled();
  await signIn({});
  // What the screen has set meanwhile is dropped: `gone` ends hidden and titled "Удалить" again.
  // The comparison covers attributes, so a leftover lock mark would fail it.
  expect(host.isEqualNode(before), host.innerHTML).toBe(true);
});
