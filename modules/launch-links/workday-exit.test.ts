/*
 * Runs tryOpenWorkdayExit on a page whose first button is hidden, under three stubbed states in
 * turn: both signs of a closed day must answer false, and the open day clicks the second button
 * once.
 */
import { expect, test, vi } from "vitest";
import { find } from "../../page/page.fixture";
import { tryOpenWorkdayExit } from "./workday-exit";

test("the widget's new shift clicks the first usable button, and none on a closed day", () => {
  document.body.innerHTML = '<button id="mobileAddButton" hidden></button><button id="addRowButton"></button>';
  const clicked = vi.fn();
  find("#addRowButton").addEventListener("click", clicked);
  const answers = [{ dayStatus: "closed" }, { dayClosedPersisted: true }, { dayStatus: "open" }].map((state) => {
    vi.stubGlobal("state", state);
    return tryOpenWorkdayExit();
  });
  expect([answers, clicked.mock.calls.length]).toEqual([[false, false, true], 1]);
});
