// The short report that a business day carries. Saving replaces the stored one whole.
import type { ServerId } from "../../../contracts/workday";
import { whileDisabled } from "../../../lib/dom/dom";
import { paintText } from "../../../lib/dom/paint";
import { isMoneyText, parseMoney } from "../../../lib/domain/money";
import { workdayScope } from "../../../lib/domain/workday-row";
import { accepted, isSavedCopy, readJson, sendJson } from "../../../lib/net/api";
import { asNumber, asRecord, asText, errorMessage } from "../../../lib/parse";
import { bridge } from "./bridge";

const REPORT = "/api/work-day/report";
const NOT_COMPARED = "Не удалось сверить отчёт с сервером. Проверь соединение и повтори.";

/** One opening of the dialog. */
interface Sitting {
  typedIn: Set<EventTarget | null>;
  /** True when the fields stand on what the server holds right now. */
  read: Promise<boolean>;
}

let sitting: Sitting | undefined;

export function parseCount(value: unknown): number {
  const count = Math.round(Number(String(value ?? "").replace(/[^\d.-]/g, "")));
  return Number.isFinite(count) && count > 0 ? count : 0;
}

export function updateShiftReportCashView(): void {
  const { shiftReportCash, shiftReportCashView } = bridge().getElements();
  const cash = parseMoney(shiftReportCash?.value);
  paintText(shiftReportCashView, bridge().formatMoney(cash));
  shiftReportCashView?.classList.toggle("is-zero", cash <= 0);
}

export function noteShiftReportInput(event: Event): void {
  sitting?.typedIn.add(event.target);
  bridge().getElements().shiftReportCash?.removeAttribute("aria-invalid");
  updateShiftReportCashView();
}

/** Opening a day is a write; somebody who may only look takes the id that the screen has read. */
async function businessDayId(): Promise<ServerId> {
  const { dayId, _workdayDayScope, date } = bridge().getState();
  const known = _workdayDayScope === workdayScope(bridge().currentCity(), date) && dayId;
  const id = known || (await bridge().ensureBusinessDayId());
  if (!id) throw new Error("Сначала открой смену за этот день");
  return id;
}

async function readStoredReport(typedIn: Sitting["typedIn"]): Promise<boolean> {
  const answer = await readJson(bridge(), REPORT, { day_id: String(await businessDayId()) });
  const report = asRecord(accepted(answer, NOT_COMPARED).report);
  if (sitting?.typedIn !== typedIn) return false;
  const { shiftReportCash, shiftReportShots, shiftReportPhotos, shiftReportIssues } = bridge().getElements();
  const stored = [
    [shiftReportCash, asNumber(report.cash)],
    [shiftReportShots, asNumber(report.shots_count)],
    [shiftReportPhotos, asNumber(report.photos_count)],
    [shiftReportIssues, asText(report.issues)],
  ] as const;
  for (const [field, value] of stored) {
    if (field && !typedIn.has(field)) field.value = String(value || "");
  }
  updateShiftReportCashView();
  return !isSavedCopy(answer);
}

export async function openShiftReportDialog(): Promise<void> {
  const { route, date } = bridge().getState();
  const elements = bridge().getElements();
  if (route !== "today" || !elements.shiftReportForm) return;
  elements.shiftReportForm.reset();
  elements.shiftReportCash?.removeAttribute("aria-invalid");
  elements.shiftReportSubmit?.toggleAttribute("hidden", !bridge().canWriteWorkday());
  paintText(elements.shiftReportDate, `Отчёт · ${bridge().formatDayShort(date)}`);
  updateShiftReportCashView();
  elements.shiftReportDialog?.showModal();
  elements.shiftReportCash?.focus();

  const typedIn: Sitting["typedIn"] = new Set();
  sitting = { typedIn, read: readStoredReport(typedIn).catch(() => false) };
  await sitting.read;
}

/** Fields that are empty only because the read failed would wipe out what a colleague has reported. */
async function saveReport(opened: Sitting): Promise<void> {
  const dayId = await businessDayId();
  const isCompared = (await opened.read) || (await readStoredReport(opened.typedIn));
  if (!isCompared || sitting !== opened) throw new Error(NOT_COMPARED);
  const { shiftReportCash, shiftReportShots, shiftReportPhotos, shiftReportIssues } = bridge().getElements();
  const report = {
    business_day_id: dayId,
    cash: parseMoney(shiftReportCash?.value),
    shots_count: parseCount(shiftReportShots?.value),
    photos_count: parseCount(shiftReportPhotos?.value),
    issues: shiftReportIssues?.value.trim() ?? "",
  };
  accepted(await sendJson(bridge(), "POST", REPORT, report), "Ошибка");
}

export async function submitShiftReport(event: Event): Promise<void> {
  event.preventDefault();
  const { shiftReportCash, shiftReportSubmit, shiftReportDialog } = bridge().getElements();
  const opened = sitting;
  if (!opened || !bridge().canWriteWorkday()) return;
  if (!isMoneyText(shiftReportCash?.value)) {
    shiftReportCash?.setAttribute("aria-invalid", "true");
    shiftReportCash?.focus();
    return bridge().showToast("Впиши кассу числом", "error");
  }
  try {
    await whileDisabled([shiftReportSubmit], () => saveReport(opened));
    if (sitting === opened) shiftReportDialog?.close();
    bridge().showToast("Отчёт сохранён", "success");
  } catch (error) {
    bridge().showToast(errorMessage(error, "Ошибка"), "error");
  }
}
