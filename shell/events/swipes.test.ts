/*
 * Sends made-up touches to a narrow page and checks whether the managers' menu or the hiring list
 * answers. Both swipes are bound once for the whole file and hear the same touches. The hiring
 * callback notes its direction in `calls`, and `outcome` joins those notes with the state of the
 * menu into one text to compare. Before each test the profile, the route, the menu and the page
 * are set back, as the cases change them.
 */
import { afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { isMobileMenuOpen, setMobileMenu } from "../../lib/dom/mobile-menu";
import { bindHiringSwipe } from "../../modules/hiring/swipe";
import { calls, click, settled, show } from "../../tests/support/board-events";
import { find } from "../../tests/support/on-page";
import { state } from "../state";
import { bindShellEvents } from "./shell-events";

vi.mock("../routing/router", () => ({ applyRoute: async () => true }));

// The menu and the hiring lists compete for the same finger.
bindShellEvents();
// The signal is never aborted, so this binding lasts for the whole file, like the one above it.
bindHiringSwipe("#leadsPage", (direction) => calls.push(["hireToggleKind", direction]), new AbortController().signal);

type Point = readonly [x: number, y: number];

beforeAll(async () => {
  await page.viewport(390, 844);
  await vi.waitUntil(() => innerWidth === 390, 10_000);
  // The resize event, which resets a gesture, comes with the next frame.
  await new Promise(requestAnimationFrame);
});

beforeEach(() => {
  // Only the date is faked: frames and timers go on, while a swipe takes 0 ms unless a case moves
  // the clock.
  vi.useFakeTimers({ toFake: ["Date"] });
  // Without an id, or with the role of an employee, the menu would have no context and no swipe
  // could open it.
  state.profile = { id: 1, role: "manager" };
  state.route = "leads";
  document.body.className = "";
  setMobileMenu(false);
  show(
    "leadsPage",
    `<p>Лиды</p><input><div class="lb-funnel" style="overflow-x:auto"><b style="display:block;width:900px">Все</b></div>`,
  );
  return settled();
});

afterEach(() => void vi.useRealTimers());

/** One finger along the points; `meanwhile` runs just before it lifts. */
function swipe(selector: string, path: readonly Point[], meanwhile = () => {}): void {
  const target = find(selector);
  const send = (type: string, [x, y]: Point) => {
    const touch = new Touch({ identifier: 1, target, clientX: x, clientY: y, pageX: x, pageY: y });
    const touches = type === "touchend" ? [] : [touch];
    // A lifted finger is no longer among `touches` and is found in `changedTouches` alone, as in a
    // real `touchend`.
    target.dispatchEvent(new TouchEvent(type, { touches, changedTouches: [touch], bubbles: true, cancelable: true }));
  };
  for (const [index, point] of path.entries()) send(index ? "touchmove" : "touchstart", point);
  meanwhile();
  send("touchend", path.at(-1) ?? [0, 0]);
}

function pathOf(points: string): Point[] {
  // Points are parted by spaces, and y is 0 where it is left out: "10 30 70,50" gives [10, 0],
  // [30, 0] and [70, 50]. `parseInt` stops at the comma.
  return points.split(" ").map((point) => [Number.parseInt(point, 10), Number(point.split(",")[1] ?? 0)]);
}

/**
 * Both movements are reported if both happen, as in "menu and kind 1", so a touch answered twice
 * fails the comparison.
 */
function outcome(): string {
  const switches = calls.filter(([name]) => name === "hireToggleKind").map(([, direction]) => `kind ${direction}`);
  return [...(isMobileMenuOpen() ? ["menu"] : []), ...switches].join(" and ") || "nothing";
}

// Starts at 8 and 24 belong to the menu, those at 7 and 25 to the list. From 10 to 61 is 51 pixels
// and moves nothing, while 8 to 60 is 52 and opens. A finger that first goes left, 20 to 11, is
// the list's. At 60 across, 40 down still counts and 50 does not. A field and a strip that scrolls
// sideways keep their touches.
it.each([
  ["main p", "8 60", "menu"],
  ["main p", "24 76", "menu"],
  ["main p", "7 100", "kind -1"],
  ["main p", "25 100", "kind -1"],
  ["main p", "10 61", "nothing"],
  ["main p", "20 11 100", "kind -1"],
  ["main p", "10 30 70,50", "nothing"],
  ["main p", "200 180 140,40", "kind 1"],
  ["main p", "200 180 140,50", "nothing"],
  ["main p", "200 200,9 100,9", "nothing"],
  ["main input", "10 100", "nothing"],
  [".lb-funnel b", "10 100", "nothing"],
])("a touch on %s along %s moves %s", (target, points, expected) => {
  swipe(target, pathOf(points));
  expect(outcome()).toBe(expected);
});

// The swipe of 90 pixels would open the menu by itself, so what happens before the finger lifts
// decides. The limit of 800 ms is inclusive.
it.each([
  ["it took 800 ms", () => void vi.setSystemTime(Date.now() + 800), true],
  ["it took 801 ms", () => void vi.setSystemTime(Date.now() + 801), false],
  ["the city changed under it", () => void Object.assign(state, { summaryCity: "aksai" }), false],
  ["a menu came up", () => find("main p").insertAdjacentHTML("afterend", '<ul role="menu">Меню</ul>'), false],
])("whether the menu opens when %s", (_case, meanwhile, opens) => {
  swipe("main p", pathOf("10 100"), meanwhile);
  expect(isMobileMenuOpen()).toBe(opens);
});

it("a photographer has no menu to open", () => {
  state.profile = { id: 1, role: "employee" };
  swipe("main p", pathOf("10 100"));
  expect(isMobileMenuOpen()).toBe(false);
});

// The swipe begun on the field leaves the menu open, and the one on the entry closes it. The first
// click after that is swallowed, so the fragment stays "#start"; the second reaches "#team".
it("a swipe that closes the menu from an entry does not follow its link, and the next tap does", async () => {
  setMobileMenu(true);
  await settled();
  swipe("main input", pathOf("300 200"));
  expect(isMobileMenuOpen()).toBe(true);
  swipe(".nav-item", pathOf("200 100"));
  await settled();
  await click(".nav-item", { detail: 1 });
  expect([isMobileMenuOpen(), location.hash]).toEqual([false, "#start"]);
  await click(".nav-item", { detail: 1 });
  expect(location.hash).toBe("#team");
});

// Polled, since the menu need not close in the same step in which the class is added.
it("entering the cabinet closes an open menu", async () => {
  setMobileMenu(true);
  await settled();
  expect(isMobileMenuOpen()).toBe(true);
  document.body.classList.add("portal-mode");
  await expect.poll(isMobileMenuOpen).toBe(false);
});

// The active entry is the sidebar's last control, so Tab from it lands on the button that follows.
// Releasing that key outside the sidebar closes the menu, which gives the third pair.
it("opened by key the menu is entered at the open screen's entry, and Escape leads back", async () => {
  document.body.insertAdjacentHTML(
    "afterbegin",
    `<aside id="sidebar" class="sidebar"><a class="nav-item" href="#a">Главная</a><a class="nav-item active" href="#b">Лиды</a></aside>
    <button class="mobile-menu">Меню</button>`,
  );
  const focused = () => [document.activeElement?.textContent, isMobileMenuOpen()];
  find<HTMLElement>(".mobile-menu").focus();
  await userEvent.keyboard("{Enter}");
  const ways = [focused()];
  await userEvent.keyboard("{Escape}");
  ways.push(focused());
  await userEvent.keyboard("{Enter}{Tab}");
  expect([...ways, focused()]).toEqual([
    ["Лиды", true],
    ["Меню", false],
    ["Меню", false],
  ]);
});
