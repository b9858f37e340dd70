import { cityOperationalDateIso, isIsoDate } from "../lib/domain/dates";
import { expose, globals } from "../lib/globals";
import { elements, state } from "./state";

let newestChoice = 0;

function showDate(date: string): void {
  if (elements.businessDate) elements.businessDate.value = date;
}

/** A save must never reach the previous day through its id, and no undo may bring that day's rows back. */
function moveTo(date: string): void {
  state.date = date;
  state.dayId = null;
  state.dayRevision = undefined;
  state.history = [];
  state.future = [];
  showDate(date);
}

function setInitialDate(): void {
  moveTo(cityOperationalDateIso(globals.currentCityTz()));
}

/** The start-up had to guess the date by the default city's clock; now the real city is known. */
function syncBusinessDateToCityTz(): void {
  const screen = globalThis.TarkelAppRouter?.openScreen();
  if (screen?.dateChanged && globals.hasStoredDraft()) return;
  const date = cityOperationalDateIso(globals.currentCityTz());
  if (date === state.date) return;
  moveTo(date);
  void screen?.dateChanged?.();
}

async function openBusinessDate(date: string): Promise<boolean> {
  const choice = ++newestChoice;
  if (!isIsoDate(date) || date === state.date) {
    showDate(state.date);
    return date === state.date;
  }
  const router = globalThis.TarkelAppRouter;
  if (router?.openScreen()?.dateChanged) {
    const isWanted = () => choice === newestChoice;
    showDate(date);
    const mayLeave = await router.mayLeave({ reason: "date", isWanted });
    if (!isWanted()) return false;
    showDate(state.date);
    if (!mayLeave) return false;
  }
  moveTo(date);
  await router?.openScreen()?.dateChanged?.();
  return state.date === date;
}

document.addEventListener("change", ({ target }) => {
  if (elements.businessDate && target === elements.businessDate) void openBusinessDate(elements.businessDate.value);
});

expose({ setInitialDate, syncBusinessDateToCityTz, openBusinessDate });
