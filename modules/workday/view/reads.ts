import type { DayFinance } from "../../../contracts/workday";
import type { ChecksReadState, DayReadState } from "../../../contracts/workday-view";
import { sumOf } from "../../../lib/domain/money";
import { rowIsEmpty, workdayScope } from "../../../lib/domain/workday-row";
import { isCut } from "../checks/matching";
import { engine, host, state } from "../page";

/** What the screen may show while the read of the day or of its checks is pending or has failed. */
export interface Presentation<State> {
  /** Empty while what is on screen is confirmed. */
  state: State;
  preview: boolean;
  /** An ordinary refresh, which nobody needs to be told about. */
  quiet?: boolean;
}

export const DASH = "—";

/**
 * Every saved row makes the day be read again. Dashes and "loading" lines for that moment would blink all evening,
 * so a day that is already on screen keeps its figures this long before it owns up to waiting.
 */
const DAY_PATIENCE_MS = 2500;
/** The checks are read again only by the next live tick, which may be 8 s away. */
const CHECKS_PATIENCE_MS = 12_000;

let repaint = () => {};

export function onPatienceOver(listener: () => void): void {
  repaint = listener;
}

/** How a read is shown while it waits: as a quiet refresh at first, and after a failure still as that failure. */
function createPatience(patienceMs: number) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let usedUp = false;
  let failed = false;
  return <State>(read: Presentation<State>, waiting: boolean): Presentation<State | "pending" | "error"> => {
    if (!waiting) {
      clearTimeout(timer);
      timer = undefined;
      usedUp = false;
      failed = read.state === "error";
      return read;
    }
    if (failed) return { state: "error", preview: read.preview };
    timer ??= setTimeout(() => {
      usedUp = true;
      repaint();
    }, patienceMs);
    return usedUp ? read : { state: "pending", preview: true, quiet: true };
  };
}

const patientWithDay = createPatience(DAY_PATIENCE_MS);
const patientWithChecks = createPatience(CHECKS_PATIENCE_MS);

export function dayIsKnown(): boolean {
  return state.dayId !== null && state._workdayDayScope === workdayScope(host.city.code(), state.date);
}

export function mayShow(read: Presentation<string>): boolean {
  return read.state === "" || read.preview;
}

export function textOrDash(text: string, read: Presentation<string>): string {
  return mayShow(read) ? text : DASH;
}

function dayRead(): Presentation<DayReadState> {
  const read = state._workdayReadStatus;
  if (!read && dayIsKnown()) return { state: "", preview: false };
  if (!read) return { state: "pending", preview: state.rows.some((row) => !rowIsEmpty(row)) };
  if (!read.current()) return { state: "pending", preview: false };
  if (read.status !== "ready") return { state: read.status, preview: read.preview };
  const isUnconfirmed = read.offlineSavedAt !== undefined || read.financeCurrent?.() === false;
  return isUnconfirmed ? { state: "preview", preview: true } : { state: "", preview: read.preview };
}

export function workdayReadPresentation(): Presentation<DayReadState> {
  const read = dayRead();
  const waiting = read.state === "pending" || (read.state !== "error" && state._workdayFinanceState === "pending");
  return patientWithDay(read, waiting && dayIsKnown());
}

export function workdayConfirmedFinance(): DayFinance | undefined {
  const read = state._workdayReadStatus;
  return read?.financeCurrent?.() ? read.finance : undefined;
}

export function workdayReadStatusText(read: Presentation<DayReadState>): string {
  if (read.quiet) return "";
  const isSavedCopy = state._workdayReadStatus?.status === "ready" && state._workdayReadStatus.offlineSavedAt;
  if (isSavedCopy && !engine.hasPendingWorkdayWrites()) return "Сохранённая копия дня · данные могли устареть";
  if (read.state === "preview") return "Предпросмотр · есть неподтверждённые изменения";
  if (read.state === "") {
    return { "": "", pending: "Финансы обновляются…", error: "Не удалось обновить финансы" }[
      state._workdayFinanceState
    ];
  }
  if (!read.preview) return read.state === "error" ? "Не удалось обновить рабочий день" : "Загружаем рабочий день…";
  const confirmed = state._workdayReadStatus?.financeInputsCurrent?.();
  if (read.state === "error") {
    return confirmed
      ? "Не удалось обновить рабочий день · последние подтверждённые данные"
      : "Не удалось обновить рабочий день · предпросмотр";
  }
  return confirmed
    ? "Обновляем рабочий день · последние подтверждённые данные"
    : "Обновляем рабочий день · предпросмотр";
}

function checksRead(): Presentation<ChecksReadState> {
  const read = state._workdayChecksReadStatus;
  if (!read) return { state: "pending", preview: false };
  if (read.status === "ready" && read.current()) return { state: "", preview: true };
  const preview = read.previewCurrent() && (read.preview || read.data === state._dayChecksData);
  if (read.status === "error" && !read.overtaken) return { state: "error", preview };
  if (read.status !== "pending") return { state: "stale", preview };
  return { state: "pending", preview, quiet: preview && read.quietRefresh && read.current() };
}

export function workdayChecksPresentation(): Presentation<ChecksReadState> {
  const read = checksRead();
  const waiting = !read.quiet && (read.state === "pending" || read.state === "stale");
  // Only an admitted answer has a count; the record that stands in for it after a reset has none.
  const onScreen = dayIsKnown() && state._dayChecksData?.count !== undefined;
  return patientWithChecks(read, waiting && onScreen);
}

const CHECKS_STATUS = {
  pending: ["Загружаем чеки…", "Загружаем чеки… · последние подтверждённые"],
  stale: ["Чеки требуют обновления", "Чеки требуют обновления · последние подтверждённые"],
  error: ["Не удалось обновить чеки", "Не удалось обновить чеки · последние подтверждённые"],
} as const;

export function workdayChecksStatus(read: Presentation<ChecksReadState>): string {
  return read.state === "" || read.quiet ? "" : CHECKS_STATUS[read.state][read.preview ? 1 : 0];
}

export function dayChecksTotals(): { count: number; total: number } {
  const data = state._dayChecksData;
  const count = sumOf(state.rows, ({ _checkCount }) => _checkCount);
  if (isCut(state) && count > (data?.count ?? 0)) {
    return { count, total: sumOf(state.rows, ({ _checkTotal }) => _checkTotal) };
  }
  return { count: data?.count ?? data?.items.filter((item) => !item.voided).length ?? 0, total: data?.total ?? 0 };
}
