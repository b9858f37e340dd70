/*
 * Checks in a real browser that a press counts for what the person aimed at, not for something
 * that has just come under the pointer. The module under test is imported for its effect alone,
 * and the tests watch it through real clicks. The page's clock stands still, and tests move it by
 * hand: presses with no step between them count as a quick pair, and a step of 450 ms makes the
 * next one a press of its own. What gets through is collected in `pressed`, or shows in the rows,
 * the focus or the open sheet.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { html } from "../../lib/dom/html";
import { patch } from "../../lib/dom/patch";
import { elements } from "../state";
import { showToast, withdrawToast } from "../toast/toast";
import "./meant-presses";

let pressed: string[] = [];
/**
 * Grows with each test, so that every one starts its clock at least a minute later than the one
 * before.
 */
let tests = 0;

/** A sheet over a button of the page, and a press at the place that they share. The answer that closes it takes some time. */
function showSheet(beneath: string, answerMs: number) {
  document.body.innerHTML = `<main>${beneath}</main><dialog><button type="button">Сохранить</button></dialog>`;
  const [button, dialog] = [document.querySelector("main button"), document.querySelector("dialog")];
  if (!button || !dialog) throw new Error("nothing to press");
  button.addEventListener("click", () => pressed.push(String(button.textContent)));
  dialog.addEventListener("click", () => {
    // The clock moves inside the click handler, which puts the whole wait between the first press
    // and the closing of the sheet.
    vi.advanceTimersByTime(answerMs);
    dialog.close();
  });
  // Measured before the sheet opens and then used for its corner, so that both buttons lie under
  // the same point.
  const { x, y } = button.getBoundingClientRect();
  dialog.style.cssText = `position: fixed; margin: 0; padding: 0; border: 0; left: ${x}px; top: ${y}px`;
  dialog.showModal();
  const closed = new Promise((resolve) => dialog.addEventListener("close", resolve));
  // Aims at a point of the page rather than at an element, so the press meets whatever lies on top
  // at that moment.
  return { closed, press: () => userEvent.click(document.documentElement, { position: { x: x + 5, y: y + 5 } }) };
}

/** A mouse's second click is told apart by the browser. */
const byFinger = () => vi.spyOn(PointerEvent.prototype, "pointerType", "get").mockReturnValue("touch");

beforeEach(() => {
  // The page's time stands: a busy machine presses late.
  vi.useFakeTimers({ toFake: ["performance"] });
  // For every test it begins anew, and the last press is long ago.
  vi.advanceTimersByTime(60_000 * ++tests);
  // Events carry the browser's own time, which the fake clock does not touch. This puts them on
  // the same clock as performance.now(), read when the stamp is asked for.
  vi.spyOn(Event.prototype, "timeStamp", "get").mockImplementation(() => performance.now());
  onTestFinished(() => {
    vi.restoreAllMocks();
    vi.useRealTimers();
  });
  pressed = [];
});

test("the second tap on a button that closes its sheet does not reach the page beneath, and a later one does", async () => {
  const { press, closed } = showSheet("<button>Принять</button>", 1000);
  await press();
  await closed;
  await press();
  // The refused press also leaves a trace, an animation with the id "not-taken".
  expect([pressed, document.getAnimations().map(({ id }) => id)]).toEqual([[], ["not-taken"]]);
  vi.advanceTimersByTime(450);
  await press();
  expect(pressed).toEqual(["Принять"]);
});

test("nor does it through the message that the first tap has brought", async () => {
  const { press, closed } = showSheet("<button>Принять</button>", 0);
  const toast = Object.assign(document.createElement("div"), { id: "toast", popover: "manual" });
  // The message covers the whole window, so the second tap lands on it and not directly on the
  // button beneath.
  toast.style.cssText = "inset: 0; width: 100vw; height: 100vh";
  document.body.append(toast);
  elements.toast = toast;
  await press();
  await closed;
  showToast("Сохранено");
  await press();
  withdrawToast("Сохранено");
  expect(pressed).toEqual([]);
});

test("whoever enters one after the other opens the next sheet at once, and nobody by a double tap", async () => {
  byFinger();
  // The button announces that it opens a dialog. After a 100 ms answer the next tap still counts
  // as the second half of a double tap; after 1000 ms it is taken as meant, although the sheet has
  // only just closed.
  for (const [answerMs, opened] of [
    [100, []],
    [1000, ["Пробить чек"]],
  ] as const) {
    const { press, closed } = showSheet(`<button aria-haspopup="dialog">Пробить чек</button>`, answerMs);
    await press();
    await closed;
    await press();
    expect(pressed).toEqual(opened);
    // Parts the rounds, so that the last press of one is not paired with the first of the next.
    vi.advanceTimersByTime(1000);
  }
});

test("a double tap on what opens a sheet answers nothing in it", async () => {
  byFinger();
  const { press } = showSheet("<button>+500</button>", 0);
  const [opener, dialog] = [document.querySelector("main button"), document.querySelector("dialog")];
  // The helper opens the sheet at once, so it is closed here and left for the button to open.
  dialog?.close();
  opener?.addEventListener("click", () => dialog?.showModal());
  await press();
  await press();
  // A click in the sheet closes it, so a sheet that is still open shows that the second tap went
  // unanswered.
  expect(dialog?.open).toBe(true);
  vi.advanceTimersByTime(450);
  await press();
  expect(dialog?.open).toBe(false);
});

test("a double tap on what opens or closes a phone's menu presses nothing that it has brought under the finger", async () => {
  const over = "position: fixed; left: 0; top: 0";
  document.body.innerHTML = `<main><button style="${over}">Меню</button>
    <nav class="sidebar" style="${over}" hidden><button>Главная</button></nav></main>`;
  const [page, menu] = [document.querySelector("main"), document.querySelector("nav")];
  page?.addEventListener("click", ({ target }) => {
    pressed.push(String(target instanceof Element && target.textContent));
    // `toggle` returns true when it adds the class, so the menu is shown exactly while it has
    // "mobile-open".
    if (menu) menu.hidden = !menu.classList.toggle("mobile-open");
  });
  // Each pause follows its click. The first opens the menu, the second is refused, the third comes
  // after 450 ms and presses the item, which closes the menu, and the fourth is refused on the
  // button uncovered again.
  for (const pause of [0, 450, 0, 0]) {
    await userEvent.click(document.documentElement, { position: { x: 5, y: 5 } });
    vi.advanceTimersByTime(pause);
  }
  expect(pressed).toEqual(["Меню", "Главная"]);
});

test("a double click on what takes a row away does not take the next one", async () => {
  const names = [..."abcd"];
  document.body.innerHTML = "<ul></ul>";
  const list = document.querySelector("ul") ?? document.body;
  // The rows have no keys, and the last step relies on the button being reused: after "a" is gone,
  // `first` stands for "b".
  const draw = () => patch(list, html`${names.map((name) => html`<li><button type="button">${name}</button></li>`)}`);
  list.addEventListener("click", ({ target }) => {
    names.splice(names.indexOf((target as Element).textContent), 1);
    draw();
  });
  draw();
  const [first] = list.querySelectorAll("button");
  await userEvent.dblClick(first ?? list);
  expect(names.join("")).toBe("bcd");
  vi.advanceTimersByTime(450);
  await userEvent.click(first ?? list);
  expect(names.join("")).toBe("cd");
});

test.each(["mouse", "touch"])("a press meets no record that has just come under it, by %s", async (pointerType) => {
  vi.spyOn(PointerEvent.prototype, "pointerType", "get").mockReturnValue(pointerType);
  document.body.innerHTML = "<main></main>";
  const list = document.querySelector("main") ?? document.body;
  list.addEventListener("click", ({ target }) => pressed.push(String((target as Element).textContent)));
  const draw = (rows: string) =>
    patch(
      list,
      html`${[...rows].map((row) => html`<article data-record data-key="${row}"><button>${row}</button></article>`)}`,
    );
  const tap = (place: number) => userEvent.click(list.querySelectorAll("button")[place] ?? list);
  draw("abcd");
  await userEvent.unhover(document.body);
  draw("abd");
  // Place 2 held "c" until the redraw moved "d" into it, so the press is refused.
  await tap(2);
  expect(pressed).toEqual([]);
  // "b" has kept its place, so it answers at once, without any wait.
  await tap(1);
  vi.advanceTimersByTime(450);
  await tap(2);
  expect(pressed).toEqual(["b", "d"]);
});

test.each(["input", "button"])(
  "an %s whose row has just moved under the press has no focus, and the next press brings it",
  async (control) => {
    document.body.innerHTML = "<input><main></main>";
    const [typed, list] = [document.querySelector("input"), document.querySelector("main") ?? document.body];
    const controlHtml = control === "input" ? html`<input>` : html`<button type="button">Взять</button>`;
    const draw = (rows: string) =>
      patch(
        list,
        html`${[...rows].map((row) => html`<article data-record data-key="${row}">${controlHtml}</article>`)}`,
      );
    draw("abc");
    draw("bc");
    // Focus starts in another field, so the check below also shows that the refused press takes it
    // away from there.
    typed?.focus();
    const first = list.querySelector(control) ?? list;
    await userEvent.click(first);
    expect(document.activeElement).toBe(document.body);
    vi.advanceTimersByTime(450);
    await userEvent.click(first);
    expect(document.activeElement).toBe(first);
  },
);

test("a double click on what adds a record leaves the caret in its first field; where it stays under the hand, it adds two", async () => {
  // In the first round the second click falls on the other button, which by then fills the window,
  // and must be dropped. In the second nothing moves, so both clicks add a field.
  for (const [isMoved, added] of [
    [true, 1],
    [false, 2],
  ] as const) {
    document.body.innerHTML = `<main><button type="button">Добавить выход</button></main><button type="button">Удалить</button>`;
    const [main, [adder, other]] = [document.querySelector("main"), document.querySelectorAll("button")];
    other?.addEventListener("click", () => pressed.push("Удалить"));
    adder?.addEventListener("click", () => {
      const field = document.createElement("input");
      main?.append(field);
      field.focus();
      // The page scrolls to the new record, and another button comes to this place.
      if (isMoved) main?.style.setProperty("translate", "300px");
      if (isMoved) other?.style.setProperty("position", "fixed");
      if (isMoved) other?.style.setProperty("inset", "0");
    });
    await userEvent.dblClick(adder ?? document.body);
    const fields = document.querySelectorAll("input");
    // Focus has to be in the field added last; a press let through to the other button would have
    // taken it away.
    expect([pressed, fields.length, document.activeElement]).toEqual([[], added, fields[added - 1]]);
  }
});

test("two quick taps on a button that leaves the caret where it is count as two, though it is drawn anew in between", async () => {
  document.body.innerHTML = "<input><p></p>";
  const bar = document.querySelector("p") ?? document.body;
  // Replaces the button element, so the second tap meets a new one with the same label in the same
  // place.
  const draw = () => (bar.innerHTML = `<button type="button">Далее</button>`);
  // Cancelling pointerdown suppresses the mouse events that would move the focus, while the click
  // still comes.
  bar.addEventListener("pointerdown", (event) => event.preventDefault());
  bar.addEventListener("click", () => {
    pressed.push("Далее");
    draw();
  });
  draw();
  document.querySelector("input")?.focus();
  await userEvent.dblClick(bar.firstElementChild ?? bar);
  expect(pressed).toEqual(["Далее", "Далее"]);
});
