import type { Host } from "../../contracts/host";
import type { WorkdaySaveStatus } from "../../contracts/workday-view";
import { isPauseOver } from "../../lib/async";
import { paintText } from "../../lib/dom/paint";
import { say } from "../../lib/dom/say";
import { globals } from "../../lib/globals";

const TEXTS: Readonly<Record<WorkdaySaveStatus, string | undefined>> = {
  loading: "Загрузка рабочего дня…",
  "read-error": "Не удалось загрузить рабочий день",
  "read-loaded": "Загружено из базы",
  saving: "Сохраняю…",
  pending: undefined,
  error: "⚠ НЕ сохранено в базу",
  stale: "Нет связи — данные могли устареть",
  "draft-saved": "Черновик сохранён",
  saved: "Сохранено · видно всем",
  loaded: "Загружено из базы",
  "saved-copy": "Нет связи — сохранённая копия дня",
  reloaded: "Перезагружено из базы",
  "server-newer": "В базе есть свежие данные",
};

const READ_STATES: readonly WorkdaySaveStatus[] = ["loading", "read-error", "read-loaded"];

/** Every save is followed by a read at once, whose news would otherwise wipe the confirmation unseen. */
const SAVED_STAYS_MS = 2000;
const WAITS_FOR_SAVED: readonly WorkdaySaveStatus[] = ["loading", "read-loaded", "loaded"];

/** What became of a save. A typed sum passes through several states, of which only the last is said; an error has its message. */
const LAST_WORDS: readonly WorkdaySaveStatus[] = ["saved", "draft-saved", "stale"];
const LAST_WORD_MS = 1500;

let lastWord: ReturnType<typeof setTimeout> | undefined;
/** By whom it is about, what the server has since the last word. Whoever sees the page reads it on the card. */
const stored = new Map<string, string>();
let savedStays: ReturnType<typeof setTimeout> | undefined;
let postponed: WorkdaySaveStatus | undefined;

/** A phone's top bar has room only for the cloud, so the workday repeats the words. */
const saveNote = () => document.getElementById("workdaySaveNote");

function showText(badge: HTMLElement, status: WorkdaySaveStatus): void {
  const text = TEXTS[status];
  if (!text) return;
  paintText(badge.querySelector("span"), text);
  paintText(saveNote(), text);
}

/** «Сохранена», which the last read has left there, is not true of a day whose edits are only on the device, or nowhere. */
function markDayStatus(badge: HTMLElement): void {
  const isUnsaved = badge.matches(".save-error, .on-device");
  document.getElementById("dayStatus")?.classList.toggle("is-outdated", isUnsaved);
}

/** A read never hides a write that is still open. */
function showReadState(badge: HTMLElement, status: WorkdaySaveStatus): void {
  if (badge.dataset.workdayReadState !== status) badge.dataset.workdayReadState = status;
  if (badge.matches(".dirty, .save-error") || globals.state.rows.some((row) => row._unsynced || row._pendingSave))
    return;
  badge.classList.toggle("on-device", false);
  markDayStatus(badge);
  showText(badge, status);
}

function showWriteState(badge: HTMLElement, status: WorkdaySaveStatus): void {
  const trouble = status === "error" || status === "stale" || status === "saved-copy";
  if (!trouble || status === "saved-copy") badge.classList.toggle("dirty", status === "saving");
  badge.classList.toggle("save-error", status === "error");
  saveNote()?.classList.toggle("is-trouble", trouble);
  badge.classList.toggle("stale", trouble && status !== "error");
  badge.classList.toggle("on-device", status === "draft-saved" || status === "pending");
  if (status !== "saving") markDayStatus(badge);
  showText(badge, status);
  if (status === "saved" || status === "draft-saved") {
    globals.safelyRunTarkelMotion((motion) => motion.acknowledgeSuccess(badge));
  }
}

export function noteStored(whose: string, what: string): void {
  stored.set(whose, what);
}

function sayLastWord(status: WorkdaySaveStatus): void {
  clearTimeout(lastWord);
  // With a network there, a draft is only the way to the server.
  if (!LAST_WORDS.includes(status) || (status === "draft-saved" && navigator.onLine)) return;
  lastWord = setTimeout(() => {
    const facts = status === "saved" ? [...stored].map(([whose, what]) => `${whose}: ${what}`) : [];
    stored.clear();
    say(facts.join(" · ") || (TEXTS[status] ?? ""));
  }, LAST_WORD_MS);
}

function endSavedStay(): void {
  savedStays = undefined;
  if (postponed) setWorkdaySaveState(postponed);
}

export function setWorkdaySaveState(status: WorkdaySaveStatus): void {
  const badge = globals.elements.saveState;
  if (!badge) return;
  postponed = savedStays !== undefined && WAITS_FOR_SAVED.includes(status) ? status : undefined;
  if (postponed) return;
  clearTimeout(savedStays);
  savedStays = status === "saved" ? setTimeout(endSavedStay, SAVED_STAYS_MS) : undefined;
  if (READ_STATES.includes(status)) showReadState(badge, status);
  else {
    showWriteState(badge, status);
    sayLastWord(status);
  }
}

/** When the network drops, every row of the day fails in the same breath: one toast says it all. */
const QUIET_MS = 8000;

let lastToastAt = 0;

export function reportSaveError({ toast }: Pick<Host, "toast">, message: string): void {
  setWorkdaySaveState("error");
  if (!isPauseOver(lastToastAt + QUIET_MS, QUIET_MS)) return;
  lastToastAt = Date.now();
  toast(message || "Не удалось сохранить в базу", "error");
}
