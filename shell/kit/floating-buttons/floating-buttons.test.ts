/*
 * Runs the floating context button in a real browser, with true layout, storage and focus. Each
 * test starts from a fresh 1440 by 900 page, acts by synthetic pointer events, real keys or
 * changes to the page, and then reads where the button stands. What follows from a change of the
 * page comes later, so it is polled for; a call of `syncFloatingButtons` takes effect at once.
 */
import { beforeEach, expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { nextPaint } from "../../../lib/dom/first-frame";
import { liveRefresh } from "../../live/live-refresh";
import { startFloatingButtons, syncFloatingButtons } from ".";
import { overlap } from "./geometry";

const KEY = "tarkel:floating-position:v1:contextFab";
/**
 * From the style sheet: 1440 - 20 - 50 = 1370 across and 900 - 20 - 50 = 830 down.
 */
const HOME = { left: 1370, top: 830 };

function byId(id: string): HTMLElement {
  const element = document.getElementById(id);
  if (!element) throw new Error(`The test page has no #${id}`);
  return element;
}

function corner(id = "contextFab") {
  const { left, top } = byId(id).getBoundingClientRect();
  return { left: Math.round(left), top: Math.round(top) };
}

/**
 * Replaces the whole body, so elements fetched earlier are stale afterwards. By default the check
 * action is not displayed and thus no obstacle.
 */
function showPage(checkActionStyle = "display: none"): void {
  document.body.innerHTML = `<style>body > * { position: fixed; box-sizing: border-box } #contextFab { right: 20px; bottom: 20px; width: 50px; height: 50px }</style>
    <button id="check" data-kept-clear style="${checkActionStyle}"></button>
    <button id="contextFab"></button><div id="globalQuickMenu" style="width: 200px; height: 100px" hidden></div>`;
  syncFloatingButtons();
}

/**
 * The gestures ignore a pointer that is not primary, and they hear moves and releases on the
 * document, hence `isPrimary` and `bubbles`.
 */
function pointer(type: string, clientX = 0, clientY = 0, pointerType = "mouse"): void {
  byId("contextFab").dispatchEvent(
    new PointerEvent(type, { bubbles: true, isPrimary: true, clientX, clientY, pointerType }),
  );
}

/**
 * `dispatchEvent` answers false once a listener has prevented the default, which is how a
 * swallowed click shows.
 */
function clickGetsThrough(): boolean {
  return byId("contextFab").dispatchEvent(new MouseEvent("click", { bubbles: true, cancelable: true }));
}

beforeEach(async () => {
  await page.viewport(1440, 900);
  // A place left by the test before would be applied by `showPage`.
  localStorage.clear();
  startFloatingButtons();
  showPage();
});

// The threshold is 8 px: 7 stays a click, 8 is a drag to 1370 - 8 = 1362. A cancelled drag goes
// back and stores nothing, yet its click is still swallowed.
test.each([
  { moved: 7, ending: "pointerup", left: 1370, stored: false, clicks: true },
  { moved: 8, ending: "pointerup", left: 1362, stored: true, clicks: false },
  { moved: 300, ending: "pointercancel", left: 1370, stored: false, clicks: false },
])("a press that moves $moved px and ends by $ending", ({ moved, ending, ...outcome }) => {
  pointer("pointerdown");
  pointer("pointermove", -moved);
  pointer(ending);
  expect({ left: corner().left, stored: KEY in localStorage, clicks: clickGetsThrough() }).toEqual(outcome);
});

test("a stored place keeps its fractions through a resize and waits on a phone", async () => {
  localStorage.setItem(KEY, '{"x":0.5,"y":-3}');
  showPage();
  // The left edge may range from 8 to 1440 - 50 - 8 = 1382, and half of that way is 695. The -3 is
  // held at the top edge, 8.
  expect(corner()).toEqual({ left: 695, top: 8 });
  await page.viewport(390, 844);
  // The phone's width ignores the stored place: 390 - 70 = 320 and 844 - 70 = 774, as the style
  // sheet has it.
  await expect.poll(corner).toEqual({ left: 320, top: 774 });
  expect(byId("contextFab").title).toBe("");
  await page.viewport(1000, 700);
  await expect.poll(corner).toEqual({ left: 475, top: 8 });

  byId("globalQuickMenu").hidden = false;
  syncFloatingButtons();
  // The right edges align: 475 + 50 - 200 = 325. Above the button there is no room for 100 px, so
  // the menu goes below it, at 8 + 50 + 8 = 66.
  expect(corner("globalQuickMenu")).toEqual({ left: 325, top: 66 });
});

test("a long touch opens the placement menu, which puts the button back", async () => {
  byId("contextFab").focus();
  await userEvent.keyboard("{Alt>}{ArrowUp}{/Alt}");
  expect(corner().top).toBe(HOME.top - 16);
  pointer("pointerdown", 0, 0, "touch");
  // Polled, because the menu opens only after the touch has been held for a while.
  await expect.poll(() => document.activeElement?.textContent).toBe("Вернуть эту кнопку");
  pointer("pointerup");
  expect(clickGetsThrough()).toBe(false);
  await userEvent.keyboard("{Enter}");
  expect([corner(), KEY in localStorage, document.activeElement?.id]).toEqual([HOME, false, "contextFab"]);
});

test("steps aside from the check action, hides when there is no room, and comes back", async () => {
  showPage("right: 0; bottom: 0; width: 300px; height: 60px");
  const button = byId("contextFab");
  // The action's top is at 900 - 60 = 840, so the button rises to 840 - 50 - 8 = 782. That is 48
  // px away, while the free spot to the left is 288 px away.
  expect(corner()).toEqual({ left: 1370, top: 782 });

  const dialog = document.body.appendChild(document.createElement("dialog"));
  dialog.showModal();
  // Under a modal dialog no action is kept clear, so nothing holds the button aside.
  await expect.poll(corner).toEqual(HOME);
  dialog.close();
  await expect.poll(corner).toEqual({ left: 1370, top: 782 });

  button.focus();
  byId("check").style.cssText = "inset: 0; width: 100%; height: 100%";
  await expect.poll(() => button.style.visibility).toBe("hidden");
  // It hides by visibility, not by the `hidden` attribute, and hands the focus it held to the
  // action.
  expect([button.hidden, button.tabIndex, document.activeElement?.id]).toEqual([false, -1, "check"]);

  byId("check").style.display = "none";
  await expect.poll(() => button.getAttribute("style")).toBe("");
  // Stepping aside is no choice of the person's, so nothing may have been stored.
  expect([corner(), button.tabIndex, KEY in localStorage]).toEqual([HOME, 0, false]);
});

test("a save button that comes later is free, too", async () => {
  showPage();
  document.body.insertAdjacentHTML(
    "beforeend",
    `<footer style="right: 30px; bottom: 60px"><button id="save" data-kept-clear style="width: 100px; height: 36px"></button></footer>`,
  );
  // No `syncFloatingButtons` follows the insertion: the button has to notice the newcomer by
  // itself.
  const save = byId("save");
  const isCovered = () => overlap(byId("contextFab").getBoundingClientRect(), save.getBoundingClientRect());
  expect(isCovered()).toBe(true);
  await expect.poll(isCovered).toBe(false);
});

test("measures the page only once nobody types", async () => {
  showPage("right: 0; bottom: 0; width: 300px; height: 60px");
  const fewFrames = async () => {
    for (let frame = 0; frame < 5; frame++) await nextPaint();
  };
  // The observer of sizes tells of each new element once.
  await fewFrames();
  // Somebody types on and on, however slow this machine is.
  Object.defineProperty(liveRefresh, "editedAt", { configurable: true, get: Date.now });
  // The dialog would send the button home, so its staying at 782 shows that nothing was measured
  // meanwhile.
  document.body.appendChild(document.createElement("dialog")).showModal();
  await fewFrames();
  expect(corner()).toEqual({ left: 1370, top: 782 });
  // The last key came before the device's clock was set back.
  Object.defineProperty(liveRefresh, "editedAt", { value: Date.now() + 3_600_000 });
  // An edit dated an hour ahead must not count as typing, or the button would stay put for that
  // hour.
  await expect.poll(corner).toEqual(HOME);
});
