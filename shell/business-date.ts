import { dayAndMonth } from "../lib/domain/calendar";
import { cityOperationalDateIso, isIsoDate } from "../lib/domain/dates";
import { expose, globals } from "../lib/globals";
import { currentCityTz } from "./city-shell/current-city";
import { routeNamedBy } from "./routing/route-choice";
import { ROUTES } from "./routing/routes";
import { visits } from "./routing/visits";
import { elements, state } from "./state";
import { showToast } from "./toast/toast";

/** Whoever has not touched the page for so long has left it. */
const LEFT_AFTER_MS = 2 * 3_600_000;

let newestChoice = 0;
/** The date on display, if it ran when it was opened. Any other is somebody's choice, and stays. */
let runningDate = "";
let touchedAt = Date.now();
/** Since then nobody has left for so long. */
let cameAt = touchedAt;

const runningDay = () => cityOperationalDateIso(currentCityTz());
const showsDate = () => visits.openScreen()?.dateChanged !== undefined;

function noteChoice(date: string): void {
  runningDate = date === runningDay() ? date : "";
}

function showDate(date: string): void {
  if (elements.businessDate) elements.businessDate.value = date;
}

/** A save must never reach the previous day through its id. */
export function moveToDate(date: string): void {
  state.date = date;
  state.dayId = null;
  state.dayRevision = undefined;
  showDate(date);
  noteChoice(date);
}

export function setInitialDate(): void {
  moveToDate(runningDay());
}

/** The start-up had to guess the date by the default city's clock; now the real city is known. */
export function syncBusinessDateToCityTz(): void {
  const screen = visits.openScreen();
  if (screen?.dateChanged && globals.hasStoredDraft()) return;
  const date = runningDay();
  if (date === state.date) return;
  moveToDate(date);
  void screen?.dateChanged?.();
}

export async function openBusinessDate(date: string): Promise<boolean> {
  const choice = ++newestChoice;
  if (!isIsoDate(date) || date === state.date) {
    showDate(state.date);
    noteChoice(state.date);
    return date === state.date;
  }
  if (visits.openScreen()?.dateChanged) {
    const isWanted = () => choice === newestChoice;
    showDate(date);
    const mayLeave = await visits.mayLeave({ reason: "date", isWanted });
    if (!isWanted()) return false;
    showDate(state.date);
    if (!mayLeave) return false;
  }
  moveToDate(date);
  await visits.openScreen()?.dateChanged?.();
  return state.date === date;
}

/** Nobody has chosen the date on display, and another day runs by now. */
function hasTurned(): boolean {
  const today = runningDay();
  if (state.date === today) runningDate = today;
  return runningDate !== "" && state.date === runningDate && runningDate !== today;
}

/** The day that runs, while the one on display has ended under somebody who has not chosen it. Empty otherwise. */
const turnedTo = () => (hasTurned() ? runningDay() : "");

/**
 * A page stays open for days. It goes on to the new day as a reload would, or the morning's takings would go into
 * yesterday; but never under somebody who still works on last night's.
 */
export async function followRunningDay(): Promise<void> {
  // Under another screen a change of the date would end its reads. The way to the workday does it there.
  if (!showsDate() || !hasTurned() || !hasLeft()) return;
  if (globals.hasPendingWorkdayWrites() || document.querySelector("dialog[open]")) return;
  const today = runningDay();
  if (await openBusinessDate(today)) showToast(`Начался новый рабочий день: ${dayAndMonth(today)}`);
}

/** Either way: a clock that was set back must not make last night's touch one of tomorrow. */
const hasLeft = () => Math.abs(Date.now() - touchedAt) >= LEFT_AFTER_MS;
const isAtWorkSince = (moment: number) => !hasLeft() && cameAt <= moment;

/** For another city, whose day may have begun earlier, or on the way to the workday. */
function startOnRunningDay(): void {
  if (hasTurned()) moveToDate(runningDay());
}

function noteTouch({ type }: Event): void {
  // A phone can thaw a page without any event but the touch. A key goes on with what is being typed.
  if (type === "pointerdown") void followRunningDay();
  if (hasLeft()) cameAt = Date.now();
  touchedAt = Date.now();
}

for (const back of ["focus", "pageshow"]) addEventListener(back, () => void followRunningDay());
document.addEventListener("visibilitychange", () => document.hidden || void followRunningDay());
for (const touch of ["pointerdown", "keydown"])
  document.addEventListener(touch, noteTouch, { capture: true, passive: true });
addEventListener("tarkel:city-changed", startOnRunningDay);
addEventListener("hashchange", () => {
  if (ROUTES[routeNamedBy(location.hash)]?.isDated && !showsDate()) startOnRunningDay();
});

document.addEventListener("change", ({ target }) => {
  if (elements.businessDate && target === elements.businessDate) void openBusinessDate(elements.businessDate.value);
});

expose({ openBusinessDate, turnedTo, isAtWorkSince });
