/*
 * Draws the selected city's day and time into the shell's clock element. `bind` has to come first,
 * as `updateClock` throws without a bridge. Each update asks the bridge again for the city, its
 * timezone and the element, so a changed city shows at the next call.
 */
import type { Bridge } from "../../contracts/bridge";
import { cityClock, publishTopbarHeight } from "../../lib/dom/clock";
import { html } from "../../lib/dom/html";
import { paint } from "../../lib/dom/paint";
import { requireBridge } from "../../lib/publish";

type ClockBridge = Bridge<"getState" | "getElements" | "currentCity">;

let bridge: ClockBridge | undefined;

function bind(next: ClockBridge): void {
  bridge = requireBridge("TarkelShellClock", next);
}

/** The city's own day and hour: operators often sit in another time zone. */
function updateClock(): void {
  if (!bridge) throw new Error("TarkelShellClock bridge is not bound");
  const code = bridge.currentCity();
  const { day, time } = cityClock(bridge.getState().cities.find((city) => city.code === code)?.timezone);
  const text = `${day} · ${time}`;
  const element = bridge.getElements().cityTime;
  const content = html`<span>${day} · </span><span>${time}</span>`;
  // The label is rewritten only when `paint` reports a truthy result.
  if (paint(element, content)) element?.setAttribute("aria-label", `Дата и время выбранного города: ${text}`);
}

export const shellClock = { bind, updateClock, syncTopbarHeight: publishTopbarHeight };
