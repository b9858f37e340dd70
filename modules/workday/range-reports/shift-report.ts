// The short report that a business day carries. Saving replaces the stored one whole, so it never goes over a
// text that the person was not shown.
import type { ServerId } from "../../../contracts/workday";
import { paintText } from "../../../lib/dom/paint";
import { parseMoney } from "../../../lib/domain/money";
import { workdayScope } from "../../../lib/domain/workday-row";
import { globals } from "../../../lib/globals";
import { accepted, isSavedCopy, readJson } from "../../../lib/net/api";
import { asNumber, asRecord, asText, errorMessage } from "../../../lib/parse";
import { createCommand } from "../../../lib/screen/command";
import { createFormDialog } from "../../../lib/screen/form-dialog";
import { type Fields, fieldOf, fieldsOf } from "../../../lib/screen/form-fields";
import { showReadNotice } from "../../../lib/screen/read-notice";
import { elements, engine, host, state } from "../page";
import { canWriteWorkday } from "../write-right";
import { parseCount } from "./counts";

const REPORT = "/api/work-day/report";
const READ_FAILED = "Не удалось загрузить отчёт";
const NOT_COMPARED = "Не удалось сверить отчёт с сервером. Проверь соединение и повтори.";
const NUMBERS = ["cash", "shots_count", "photos_count"] as const;
const NAMES = [...NUMBERS, "issues"] as const;

type Report = { cash: number; shots_count: number; photos_count: number; issues: string };
type Name = keyof Report;

/** One opening of the dialog. */
interface Sitting {
  /** What is stored, as the person was last shown it. */
  seen: Partial<Report>;
  /** The form stood empty only because the report could not be read. */
  wasBlind: boolean;
  typedIn: Set<EventTarget | null>;
  isOver: boolean;
  /** What stands in the fields now is not the person's input. */
  markClean(): void;
}

function parseReport(value: unknown): Report {
  const { cash, shots_count, photos_count, issues } = asRecord(value);
  return {
    cash: asNumber(cash),
    shots_count: asNumber(shots_count),
    photos_count: asNumber(photos_count),
    issues: asText(issues),
  };
}

function typedReport(fields: Fields): Report {
  const count = (name: Name) => parseCount(fields.text(name)) ?? fields.refuse("Впиши одно целое число", name);
  return {
    cash: fields.money("cash", { invalid: "Впиши кассу числом" }),
    shots_count: count("shots_count"),
    photos_count: count("photos_count"),
    issues: fields.text("issues"),
  };
}

function updateShiftReportCashView(): void {
  const cash = parseMoney(elements.shiftReportCash.value);
  paintText(elements.shiftReportCashView, globals.formatMoney(cash));
  elements.shiftReportCashView.classList.toggle("is-zero", cash <= 0);
}

/** Opening a day is a write; somebody who may only look takes the id that the screen has read. */
async function businessDayId(): Promise<ServerId> {
  const known = state._workdayDayScope === workdayScope(host.city.code(), state.date) && state.dayId;
  const id = known || (await engine.ensureBusinessDayId());
  if (!id) throw new Error("Сначала открой смену за этот день");
  return id;
}

function showReadFailure(sitting: Sitting, message?: string): void {
  const failure = message === undefined ? undefined : ({ message, status: 0, mode: "load" } as const);
  const status = { hasData: true, loading: undefined, savedAt: undefined, failure };
  showReadNotice(elements.shiftReportNotice, status, { title: READ_FAILED, lines: 0, retry: () => load(sitting) });
}

/** Fills the fields that nobody has typed in. */
async function readStoredReport(sitting: Sitting): Promise<{ stored: Report; isFresh: boolean }> {
  const answer = await readJson(host.transport, REPORT, { day_id: String(await businessDayId()) });
  const stored = parseReport(accepted(answer, READ_FAILED).report);
  if (sitting.isOver) return { stored, isFresh: false };
  for (const name of NAMES) {
    const field = fieldOf(elements.shiftReportForm, name);
    if (sitting.typedIn.has(field)) continue;
    field.value = String(stored[name] || "");
    Object.assign(sitting.seen, { [name]: stored[name] });
  }
  if (sitting.typedIn.size === 0) sitting.markClean();
  updateShiftReportCashView();
  showReadFailure(sitting);
  return { stored, isFresh: !isSavedCopy(answer) };
}

async function load(sitting: Sitting): Promise<void> {
  await readStoredReport(sitting).catch((error) => {
    sitting.wasBlind = true;
    if (!sitting.isOver) showReadFailure(sitting, errorMessage(error, READ_FAILED));
  });
}

/** Nothing when the stored report cannot be read: fields that are empty only for that reason would wipe it out. */
async function reportToSave(sitting: Sitting): Promise<object | undefined> {
  const business_day_id = await businessDayId();
  const read = await readStoredReport(sitting).catch(() => undefined);
  if (!read?.isFresh) return void host.toast(NOT_COMPARED, "error");
  const fields = fieldsOf(elements.shiftReportForm);
  const report = typedReport(fields);
  const { stored } = read;
  for (const name of sitting.wasBlind ? NUMBERS : []) {
    if ([0, sitting.seen[name], report[name]].includes(stored[name])) continue;
    sitting.seen[name] = stored[name];
    return fields.refuse(`В отчёте уже стоит ${stored[name]}. Проверь и сохрани ещё раз.`, name);
  }
  const { issues } = stored;
  if (!issues || issues === sitting.seen.issues || issues === report.issues) return { business_day_id, ...report };
  sitting.seen.issues = issues;
  elements.shiftReportIssues.value = `${issues}
${report.issues}`.trim();
  return fields.refuse("Коллега уже описал проблемы, текст добавлен выше. Проверь и сохрани ещё раз.", "issues");
}

export function wireShiftReport(): void {
  const save = createCommand(host, { failure: "Ошибка", keyField: false });
  let sitting: Sitting | undefined;
  const dialog = createFormDialog<Sitting>(host, elements.shiftReportDialog, {
    backdrop: false,
    fill(opened) {
      sitting = opened;
      elements.shiftReportSubmit.hidden = !canWriteWorkday();
      paintText(elements.shiftReportDate, `Отчёт · ${globals.formatDayShort(state.date)}`);
      updateShiftReportCashView();
      showReadFailure(opened);
      void load(opened);
    },
    read: typedReport,
    async send(_typed, opened) {
      const body = canWriteWorkday() ? await reportToSave(opened) : undefined;
      return body && save.send({ path: REPORT, body });
    },
    success: "Отчёт сохранён",
    closed() {
      if (sitting) sitting.isOver = true;
    },
  });

  elements.shiftReportForm.addEventListener("input", ({ target }) => {
    sitting?.typedIn.add(target);
    updateShiftReportCashView();
  });
  elements.shiftReportButton.addEventListener("click", () => {
    dialog.open({ seen: {}, wasBlind: false, typedIn: new Set(), isOver: false, markClean: dialog.markClean });
    elements.shiftReportCash.focus();
  });
}
