/*
 * Presses, points at, focuses and types into a page that carries real stylesheets, and compares
 * the texts of the open hints after each step. The markup is new for each test, but the record of
 * the open hint lives in the module and outlasts it, so a test that others follow ends with its
 * hint closed.
 */
import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { html } from "../../lib/dom/html";
import { hintIcon } from "../../lib/screen/hint-icon";
import { addStyles, find } from "../../page/page.fixture.ts";
import { bindUiHints } from "./ui-hints";

/**
 * The quote, tag and ampersand would break out of an attribute or become an element if they were
 * not escaped. They have to come back as the same plain text.
 */
const TEXT = '"><img src=x> Сбор & план';
const popovers = () => [...document.querySelectorAll(".ui-hint-pop")].map(({ textContent }) => textContent);

beforeAll(() => addStyles("base", "dialogs"));

beforeEach(() => {
  bindUiHints();
  document.body.innerHTML = html`<h2 id="title">Итоги ${hintIcon(TEXT)}</h2>
    <p id="corner" style="position:fixed;right:0;bottom:0">${hintIcon("В углу")}</p>
    <dialog>${hintIcon("В окне")}</dialog>`.markup;
});

test("one hint at a time opens, moves and closes, and its title never sees the click", () => {
  const titleClick = vi.fn();
  find("#title").addEventListener("click", titleClick);
  // In turn: open, press the hint itself (it stays), move to another button, press that again (it
  // closes), open once more, press beside it (it closes).
  const steps = ["#title button", ".ui-hint-pop", "#corner button", "#corner button", "#title button", "#corner"];
  const seen = steps.map((selector) => {
    find(selector).click();
    return popovers();
  });
  expect(seen).toEqual([[TEXT], [TEXT], ["В углу"], [], [TEXT], []]);
  expect(titleClick).not.toHaveBeenCalled();
});

test("in the window's corner it opens above its button and inside the edge; a scroll closes it", () => {
  find("#corner button").click();
  const { right, bottom } = find(".ui-hint-pop").getBoundingClientRect();
  expect(right).toBe(innerWidth - 12);
  // A precision of -0.5 allows a difference of about 1.6 px, half of 10 to the power 0.5, which
  // leaves room for rounding.
  expect(bottom).toBeCloseTo(find("#corner button").getBoundingClientRect().top - 8, -0.5);
  // A scroll event on an element does not bubble, so this is only noticed by a listener that
  // captures.
  find("#title").dispatchEvent(new Event("scroll"));
  expect(popovers()).toEqual([]);
});

test("inside a dialog it shows on top, and Escape closes only the hint", async () => {
  const dialog = find<HTMLDialogElement>("dialog");
  dialog.showModal();
  await userEvent.click(find("dialog button"));
  const { x, y } = find(".ui-hint-pop").getBoundingClientRect();
  // A modal dialog makes everything outside it inert, so a hint that was put into the body would
  // not be found at this point.
  expect(document.elementFromPoint(x + 20, y + 20)).toBe(find(".ui-hint-pop"));
  await userEvent.keyboard("{Escape}");
  expect([popovers(), dialog.open]).toEqual([[], true]);
});

test("a sign that stands for a sentence says it while it is pointed at or focused, and keeps it once pressed", async () => {
  document.body.innerHTML = `<button class="says-hint" data-hint="Сверь сумму">!</button><button id="next">Дальше</button>`;
  const seen = async (act: () => Promise<void>) => {
    await act();
    return popovers().join();
  };
  // The entries are awaited in order, and each builds on the one before. After the press, moving
  // the pointer away no longer closes the hint; only the next press does.
  expect([
    await seen(() => userEvent.hover(find(".says-hint"))),
    await seen(() => userEvent.hover(find("#next"))),
    await seen(() => userEvent.tab()),
    await seen(() => userEvent.tab()),
    await seen(() => userEvent.click(find(".says-hint"))),
    await seen(() => userEvent.hover(find("#next"))),
    await seen(() => userEvent.click(find("#next"))),
  ]).toEqual(["Сверь сумму", "", "Сверь сумму", "", "Сверь сумму", "Сверь сумму", ""]);
});

test("a number beyond its field's limit says so while it is typed, until it is put right or left, and covers no field", async () => {
  document.body.innerHTML = '<input type="number" max="20" value="0"><br><input id="below">';
  const seen: string[][] = [];
  // The triple click marks the "0", so the values run 2, 22, 2, 25. Tab leaves and hides the hint;
  // coming back with Shift and Tab marks the number, and 25 is typed over it.
  for (const keys of ["2", "2", "{Backspace}", "5", "{Tab}", "{Shift>}{Tab}{/Shift}25"]) {
    if (!seen.length) await userEvent.tripleClick(find("input"));
    await userEvent.keyboard(keys);
    seen.push(popovers());
  }
  expect(seen).toEqual([[], ["Не больше 20"], [], ["Не больше 20"], [], ["Не больше 20"]]);
  const { left, width, top, height } = find("#below").getBoundingClientRect();
  // A hint that lets presses through is skipped by this lookup, so finding the field proves that a
  // press would reach it.
  expect(document.elementFromPoint(left + width / 2, top + height / 2)).toBe(find("#below"));
});
