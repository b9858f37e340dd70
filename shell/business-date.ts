import { dayAndMonth } from "../lib/domain/calendar";
import { cityOperationalDateIso, isIsoDate } from "../lib/domain/dates";
import { HOUR_MS } from "../lib/durations";
import { expose, globals } from "../lib/globals";
import { currentCityTz } from "./city-shell/current-city";
import { routeNamedBy } from "./routing/route-choice";
import { ROUTES } from "./routing/routes";
import { visits } from "./routing/visits";
import { elements, state } from "./state";
import { showToast } from "./toast/toast";

/** Without a touch or a key for so long, the person counts as away. */
const LEFT_AFTER_MS = 2 * HOUR_MS;

let newestChoice = 0;
/** The shown date, if it was that day's when it was opened. Empty if the person has chosen another date, which then stays. */
let runningDate = "";
let touchedAt = Date.now();
/** When the person came, after having been away. */
let cameAt = touchedAt;

const runningDay = () => cityOperationalDateIso(currentCityTz());
const showsDate = () => visits.openScreen()?.dateChanged !== undefined;

function noteChoice(date: string): void {
  runningDate = date === runningDay() ? date : "";
}

function showDate(date: string): void {
  if (elements.businessDate) elements.businessDate.value = date;
}

/** Forgets the old day's id, too, or the next save would go into that day. */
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

/** Whether the shown day has ended meanwhile, and was not chosen by the person. */
function hasTurned(): boolean {
  const today = runningDay();
  if (state.date === today) runningDate = today;
  return runningDate !== "" && state.date === runningDate && runningDate !== today;
}

/** Then the new day's date, else empty. */
const turnedTo = () => (hasTurned() ? runningDay() : "");

/**
 * A laptop was closed on Monday evening with the workday open. On Tuesday morning the page goes on to Tuesday by itself, or the
 * first takings would go into Monday. It stays on Monday for somebody who is still working on last night's shifts.
 */
export async function followRunningDay(): Promise<void> {
  // Other screens don't show the date, and a change would only end their reads. It is changed on the way to the workday.
  if (!showsDate() || !hasTurned() || !hasLeft()) return;
  if (globals.hasPendingWorkdayWrites() || document.querySelector("dialog[open]")) return;
  const today = runningDay();
  if (await openBusinessDate(today)) showToast(`Начался новый рабочий день: ${dayAndMonth(today)}`);
}

/** `abs`: the device's clock may have been set back since the last touch. */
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
