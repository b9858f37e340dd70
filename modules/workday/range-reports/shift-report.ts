// The short report that a business day carries. Saving replaces the stored one whole, so it names what it was drawn from.
import type { Reply } from "../../../contracts/reply";
import type { ServerId } from "../../../contracts/workday";
import { paintText } from "../../../lib/dom/paint";
import { parseMoney } from "../../../lib/domain/money";
import { workdayScope } from "../../../lib/domain/workday-row";
import { globals } from "../../../lib/globals";
import { accepted, readJson } from "../../../lib/net/api";
import { asNumber, asRecord, asText, errorMessage } from "../../../lib/parse";
import { createCommand } from "../../../lib/screen/command";
import { createFormDialog } from "../../../lib/screen/form-dialog";
import { type Fields, fieldOf } from "../../../lib/screen/form-fields";
import { showReadNotice } from "../../../lib/screen/read-notice";
import { changeIn } from "../../../lib/screen/theirs";
import { elements, engine, host, state } from "../page";
import { canWriteWorkday } from "../write-right";
import { parseCount } from "./counts";

const REPORT = "/api/work-day/report";
const READ_FAILED = "Не удалось загрузить отчёт";
const NAMES = ["cash", "shots_count", "photos_count", "issues"] as const;

type Report = { cash: number; shots_count: number; photos_count: number; issues: string };
type Name = keyof Report;

/** The form's day is that at which it was opened: by the time of the save another city may be. */
interface Opened {
  scope: string;
  dayId?: ServerId;
  /** What the server held when the fields were filled. */
  report: Report;
  /** The texts that this form has sent: one that had arrived without an answer is no colleague's. */
  sent: string[];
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
async function dayOf(opened: Opened): Promise<ServerId> {
  const known = state._workdayDayScope === opened.scope && state.dayId;
  opened.dayId ||= known || (await engine.ensureBusinessDayId(opened.scope));
  if (!opened.dayId) throw new Error("Сначала открой смену за этот день");
  return opened.dayId;
}

function showReadFailure(message?: string, retry = () => {}): void {
  const failure = message === undefined ? undefined : ({ message, status: 0, mode: "load" } as const);
  const status = { hasData: true, loading: undefined, savedAt: undefined, failure };
  showReadNotice(elements.shiftReportNotice, status, { title: READ_FAILED, lines: 0, retry });
}

const readStored = async (opened: Opened): Promise<Reply> =>
  accepted(await readJson(host.transport, REPORT, { day_id: String(await dayOf(opened)) }), READ_FAILED);

/** Two people tell of different troubles: a colleague's text stays above one's own. */
function keepBothTexts({ report: { issues: seen }, sent }: Opened, theirs: string): void {
  const own = elements.shiftReportIssues.value.trim();
  if (theirs && ![seen, ...sent].includes(theirs) && ![seen, theirs].includes(own))
    elements.shiftReportIssues.value = `${theirs}\n${own}`.trim();
}

export function wireShiftReport(): void {
  const save = createCommand(host, { failure: "Ошибка", keyField: false });
  const dialog = createFormDialog<Opened, Report>(host, elements.shiftReportDialog, {
    backdrop: false,
    fill({ report }) {
      for (const name of NAMES) fieldOf(elements.shiftReportForm, name).value = String(report[name] || "");
      updateShiftReportCashView();
      showReadFailure();
    },
    read: typedReport,
    async send(report, opened) {
      if (!canWriteWorkday()) return undefined;
      const business_day_id = await dayOf(opened);
      opened.sent.push(report.issues);
      return save.send({ path: REPORT, body: { business_day_id, ...report, before: opened.report } });
    },
    present({ reply }, opened) {
      if (!reply.current) return undefined;
      const report = parseReport(reply.current);
      keepBothTexts(opened, report.issues);
      return { subject: { ...opened, report } };
    },
    success: "Отчёт сохранён",
  });

  async function load(opened: Opened): Promise<void> {
    const reply = await readStored(opened).catch((error) => errorMessage(error, READ_FAILED));
    if (dialog.subject !== opened) return;
    if (typeof reply === "string") return showReadFailure(reply, () => load(opened));
    const report = parseReport(reply.report);
    // Only what was typed before the answer came stands against it.
    for (const name of NAMES) fieldOf(elements.shiftReportForm, name).value ||= String(report[name] || "");
    dialog.meet({ subject: { ...opened, report }, ...changeIn(reply) });
  }

  elements.shiftReportForm.addEventListener("input", updateShiftReportCashView);
  elements.shiftReportButton.addEventListener("click", () => {
    const opened = { scope: workdayScope(host.city.code(), state.date), report: parseReport({}), sent: [] };
    elements.shiftReportSubmit.hidden = !canWriteWorkday();
    paintText(elements.shiftReportDate, `Отчёт · ${globals.formatDayShort(state.date)}`);
    dialog.open(opened);
    void load(opened);
    elements.shiftReportCash.focus();
  });
}
