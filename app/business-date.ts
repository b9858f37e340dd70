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
  const onWorkday = state.route === "today";
  if (onWorkday && globals.hasStoredDraft()) return;
  const date = cityOperationalDateIso(globals.currentCityTz());
  if (date === state.date) return;
  moveTo(date);
  if (onWorkday) globals.refreshDayStatus();
}

async function loadChosenDay(): Promise<void> {
  if (state.route === "duels") await globals.loadDuelsWorkspace({ force: true });
  if (state.route !== "today") return;
  await globals.loadWorkDay();
  if (state.rangeMode) globals.loadWorkRange();
}

async function openBusinessDate(date: string): Promise<boolean> {
  const choice = ++newestChoice;
  if (!isIsoDate(date) || date === state.date) {
    showDate(state.date);
    return date === state.date;
  }
  if (state.route === "today") {
    showDate(date);
    const isSettled = (await globals.flushWorkdayPending()) !== false;
    if (choice !== newestChoice) return false;
    if (!isSettled) {
      showDate(state.date);
      globals.showToast("Дата не переключена: изменения рабочего дня ещё не подтверждены сервером.", "error");
      return false;
    }
    globals.saveDraft();
  }
  moveTo(date);
  await loadChosenDay();
  return state.date === date;
}

expose({ setInitialDate, syncBusinessDateToCityTz, openBusinessDate });
