import { closest } from "../../lib/dom/dom";
import { isIsoDate } from "../../lib/domain/dates";
import { globals } from "../../lib/globals";
import { asRecord, asText } from "../../lib/parse";
import { state } from "../state";

/** The day plan and the network's boards lead to a city's day by page events. */

type Detail = Record<string, unknown>;

const WORKDAY_FRAGMENT = "#today-beta";

const cityOf = (detail: Detail) => asText(detail.city).trim().toLowerCase();

/** Either step may be refused while the open day has unconfirmed edits; each says so itself. */
async function openCityScreen(city: string, date: string, fragment: string): Promise<void> {
  if (!city || (await globals.setCurrentCity(city)) === false) return;
  const toWorkday = fragment === WORKDAY_FRAGMENT || fragment === "#today";
  const changesDate = toWorkday && isIsoDate(date) && date !== state.date;
  if (changesDate && !(await globals.openBusinessDate(date))) return;
  if (!toWorkday || state.route !== "today") location.hash = fragment;
  else if (!changesDate) globals.loadWorkDay();
}

function openPlannedDay(detail: Detail): void {
  const date = asText(detail.date);
  if (isIsoDate(date)) openCityScreen(cityOf(detail), date, WORKDAY_FRAGMENT);
}

function openNetworkCity(detail: Detail): void {
  const fragment = (asText(detail.route) || WORKDAY_FRAGMENT).replace(/^#?/, "#");
  openCityScreen(cityOf(detail), asText(detail.date || detail.businessDate), fragment);
}

/** A control marked `data-day-plan-open-current="city-plan"` leads straight to the city's goal. */
function openPlanEditor(control: HTMLElement | null): void {
  if (!control) return;
  void globals.openDayPlan({
    city: globals.currentCity(),
    date: state.date,
    cityTitle: globals.currentCityTitle(),
    surface: "workday",
    ...(control.dataset.dayPlanOpenCurrent === "city-plan" && { focus: "city-plan" }),
  });
}

export function listenToDayLinks(): void {
  const handlers = {
    "tarkel:day-plan-open-city": openPlannedDay,
    "tarkel:network-open-city": openNetworkCity,
  };
  for (const [name, handle] of Object.entries(handlers)) {
    addEventListener(name, (event) => event instanceof CustomEvent && handle(asRecord(event.detail)));
  }
  document.addEventListener("click", (event) => openPlanEditor(closest(event, "[data-day-plan-open-current]")));
}
