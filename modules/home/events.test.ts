/*
 * Checks the clicks that `bindHomeEvents` handles, with a bridge that notes the calls made on it.
 * The binding is made once for the whole file; each test then shows its own markup, clicks in it,
 * and compares the noted calls with the hash or the shared `state`.
 */
import { expect, it } from "vitest";
import { answers, called, calls, click, notingBridge, show, state } from "../../tests/support/board-events";
import { bindHomeEvents, HOME_CALLS } from "./events";

bindHomeEvents(notingBridge(HOME_CALLS));

it.each([
  [
    "homePage",
    'data-homeb-today-city="aksai" data-homeb-date="2026-07-10"',
    true,
    ["selectCity", "openBusinessDate"],
    "#today",
  ],
  ["homePage", 'data-homeb-today-city="aksai" data-homeb-date="2026-07-10"', false, ["selectCity"], "#start"],
])("the way to a city's day from %s, %s, city accepted: %s", async (screen, marks, isAccepted, expected, fragment) => {
  answers.set("selectCity", async () => isAccepted);
  // Runs at the moment of the call, which proves that the hash is still `#start` then and changes
  // only afterwards.
  answers.set("openBusinessDate", (date) => expect([date, location.hash]).toEqual(["2026-07-10", "#start"]));
  show(screen, `<button ${marks}></button>`);
  await click("main button");
  expect([called(), location.hash]).toEqual([expected, fragment]);
});

it("the click that closes the limit menu still reaches its city", async () => {
  state.myDay = { team: { onShift: 4 } };
  show(
    "homePage",
    `<div class="homeb-limit-wrap"><button data-homeb-best-menu></button><p></p></div><b data-homeb-city="aksai"></b>`,
  );
  for (const target of ["[data-homeb-best-menu]", "main p", "[data-homeb-city]"]) await click(target);
  const repaint = ["renderHomebOnShift", { onShift: 4 }];
  // Two repaints for three clicks: one opens the menu, the click inside its wrap changes nothing,
  // and the click on the city closes it.
  expect([state._homebBestLimitOpen, calls]).toEqual([false, [repaint, repaint, ["openHomebCityDrill", "aksai"]]]);
});
