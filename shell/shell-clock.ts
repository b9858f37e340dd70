import { cityClock } from "../lib/dom/clock";
import { html } from "../lib/dom/html";
import { paint } from "../lib/dom/paint";
import { currentCityTz } from "./city-shell/current-city";
import { elements } from "./state";

/** The city's own day and hour: operators often sit in another time zone. */
export function updateClock(): void {
  const { day, time } = cityClock(currentCityTz());
  const text = `${day} · ${time}`;
  const content = html`<span>${day} · </span><span>${time}</span>`;
  if (paint(elements.cityTime, content))
    elements.cityTime?.setAttribute("aria-label", `Дата и время выбранного города: ${text}`);
}
