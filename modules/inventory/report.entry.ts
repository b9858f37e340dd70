// The saved report of a finished stock-take, for the director's board and the region's screen.
import type { Html } from "../../contracts/html";
import type { InventoryRevision, InventoryRevisionLine, RevisionVerdict } from "../../contracts/inventory";
import type { Reply } from "../../contracts/reply";
import { defineEntry } from "../../lib/define-entry";
import { dotted } from "../../lib/dom/dotted";
import { findElements } from "../../lib/dom/elements";
import { type HtmlValue, html, typed } from "../../lib/dom/html";
import { patch } from "../../lib/dom/patch";
import { dayAndTime } from "../../lib/domain/dates";
import { withQuery } from "../../lib/net/api";
import { asRecord, isCount } from "../../lib/parse";
import { emptyHtml } from "../../lib/screen/look/panels";
import type { Tone } from "../../lib/screen/look/tone";
import { createModal } from "../../lib/screen/modal";
import { createRead } from "../../lib/screen/read";
import { namesOf } from "./revision/serial";

interface ReportTarget {
  auditId: number;
  city: string;
  /** "YYYY-MM" */
  month: string;
  /** The city's, for the heading alone. */
  title?: string;
}

declare global {
  interface Globals {
    /** Closes by itself once `canContinue` says no. Answers whether the report is shown. */
    openInventoryReport(target: ReportTarget, canContinue: () => boolean, launcher?: HTMLElement): Promise<boolean>;
  }
}

const LIMIT_MS = 15_000;
const WATCH_MS = 200;
/**
 * Keyed by route. On a route without an entry `openInventoryReport` answers false and opens
 * nothing.
 */
const PREFIXES: Readonly<Record<string, string>> = { dir: "/api/inventory", regional: "/api/regional/inventory" };

/**
 * Also the list of verdicts `isLine` accepts: one without an entry here makes the whole report be
 * refused.
 */
const VERDICTS: Readonly<Record<RevisionVerdict, readonly [label: string, tone: Tone]>> = {
  "": ["Не проверено", "muted"],
  ok: ["На месте", "good"],
  diff: ["Расхождение", "warn"],
  missing: ["Не найдено", "bad"],
};

const isId = (value: unknown): value is number => isCount(value) && value > 0;
/**
 * Null and undefined both stand for a value that was not recorded; 0 is a recorded value and must
 * not match.
 */
const isMissing = (value: unknown) => value === null || value === undefined;

/**
 * Checked before anything is opened or asked. The city must be lower case without blanks, and
 * "2026-13" fails because the month runs from 01 to 12.
 */
function isTarget({ auditId, city, month }: ReportTarget): boolean {
  return isId(auditId) && /^\S+$/.test(city) && city === city.toLowerCase() && /^\d{4}-(0[1-9]|1[0-2])$/.test(month);
}

/**
 * Optional fields may be missing but not of a wrong type. `Object.hasOwn` keeps inherited names
 * such as "toString" from passing as verdicts, so the lookup in `lineHtml` finds its pair.
 */
function isLine(value: unknown): value is InventoryRevisionLine {
  const line = asRecord(value);
  const counts = [line.qty_expected, line.qty_actual, line.price_minor, line.photo_count];
  const texts = [line.name, line.serial, line.comment, line.checked_by, line.checked_at];
  return (
    isId(line.id) &&
    typeof line.verdict === "string" &&
    Object.hasOwn(VERDICTS, line.verdict) &&
    counts.every((count) => isMissing(count) || isCount(count)) &&
    texts.every((text) => isMissing(text) || typeof text === "string")
  );
}

/** Nothing is shown of a reply that is not exactly the report that was asked for. */
function confirmed(reply: Reply, { auditId, city, month }: ReportTarget): InventoryRevision {
  const audit = asRecord(reply.audit);
  const { lines } = audit;
  // The id alone does not suffice: a reply with the right id but another city, month or status is
  // refused too.
  const isAsked = audit.id === auditId && audit.city === city && audit.month === month && audit.status === "done";
  if (!isAsked || !Array.isArray(lines)) throw new Error("Сервер не подтвердил выбранный отчёт");
  // Ids become the `data-key` of the drawn lines and so must differ. Two lines with id 7 make a
  // set of size 1, less than 2, and the report is refused.
  if (!lines.every(isLine) || new Set(lines.map(({ id }) => id)).size < lines.length)
    throw new Error("Некорректные строки сохранённого отчёта");
  return audit as unknown as InventoryRevision;
}

/**
 * Numbers are shown as they are, so a count of 0 reads "0"; only missing or blank text becomes "Не
 * записано".
 */
const recorded = (value: string | number | null | undefined): HtmlValue => {
  if (typeof value === "number") return value;
  return value?.trim() ? typed(value) : "Не записано";
};

function lineHtml(line: InventoryRevisionLine): Html {
  const { verdict, price_minor: price, photo_count: photos } = line;
  // Of equal cameras the serial alone says which one is missing.
  const { name, serial } = namesOf({ ...line, name: line.name ?? "" });
  const [label, tone] = VERDICTS[verdict];
  // The price is printed in minor units, undivided, because the report names no currency: 150000
  // stays 150000. Dates are formatted only when present, so a missing one falls through to
  // `recorded`.
  const facts: readonly (readonly [string, HtmlValue])[] = [
    ["Ожидалось", recorded(line.qty_expected)],
    ["Факт", recorded(line.qty_actual)],
    ["Отметка", html`<span class="tone-${tone}">${label}</span>`],
    ["Проверил", recorded(line.checked_by)],
    ["Время проверки", recorded(line.checked_at && dayAndTime(line.checked_at))],
    [
      "Цена снимка · малые единицы",
      isCount(price) ? html`${price} <span>(валюта не записана)</span>` : recorded(undefined),
    ],
  ];
  // A photo count of 0 is still shown, while a missing count leaves the line out.
  return html`<section class="inv-report-line" data-key="${line.id}">
    <h3>${recorded(name)} ${serial && html`<span class="note">S/N <span data-i18n-skip>${serial}</span></span>`}</h3>
    <dl>${facts.map(([term, value]) => html`<div><dt class="note">${term}</dt><dd>${value}</dd></div>`)}</dl>
    <p><b>Комментарий:</b> ${recorded(line.comment)}</p>
    ${isCount(photos) && html`<small class="note"><span>Фото в отчёте:</span> ${photos}</small>`}
  </section>`;
}

function reportHtml({ finished_by, finished_at, note, lines }: InventoryRevision): Html {
  return html`<p class="note inv-report-meta">${dotted([html`<span>Завершил:</span> ${recorded(finished_by)}`, recorded(finished_at && dayAndTime(finished_at))])}</p>
    ${note && html`<p data-i18n-skip>${note}</p>`}
    ${lines.length ? lines.map(lineHtml) : emptyHtml({ icon: "clipboard-check", title: "В отчёте нет сохранённых строк" })}`;
}

export default defineEntry({
  offers: ["openInventoryReport"],
  mount(host) {
    const elements = findElements({
      invReportDialog: "dialog",
      inventoryReportTitle: "element",
      invReportNotice: "element",
      invReportBody: "element",
    });
    // The report the dialog is open for, undefined while it is closed. The address, the check of
    // the reply, the timer and the return of focus all depend on it.
    let shown: { target: ReportTarget; prefix: string; holds(): boolean; launcher?: HTMLElement } | undefined;
    let watch = 0;

    const read = createRead<InventoryRevision>(host, {
      url: () => shown && withQuery(`${shown.prefix}/audit/history`, { audit_id: String(shown.target.auditId) }),
      parse(reply) {
        // The dialog may have been closed while the request was under way, and then there is no
        // target to check the reply against.
        if (!shown) throw new Error("Просмотр отменён");
        return confirmed(reply, shown.target);
      },
      // Without a report the body is emptied, so lines of an earlier one do not linger.
      paint: (report) => patch(elements.invReportBody, report ? reportHtml(report) : html``),
      notice: () => elements.invReportNotice,
      skeletonLines: 5,
      failure: "Отчёт не загрузился",
      limitMs: LIMIT_MS,
      timeoutText: "Сервер не ответил. Повторите загрузку",
    });

    const modal = createModal(host, elements.invReportDialog, {
      closed() {
        clearInterval(watch);
        // Taken out before `shown` is reset, because both are needed below. Focus goes back only
        // if the launcher is still in the document and the same view still holds.
        const { holds, launcher } = shown ?? {};
        shown = undefined;
        read.clear();
        if (launcher?.isConnected && holds?.()) launcher.focus();
      },
    });

    return {
      async openInventoryReport(target, canContinue, launcher) {
        const prefix = PREFIXES[host.state.route];
        // These checks come before the close below, so a call that is refused here leaves an
        // already open report alone.
        if (!prefix || !isTarget(target) || !canContinue()) return false;
        // Has to come before `shown` and `watch` are set for the new report, since `closed` resets
        // the one and stops the other.
        if (modal.isOpen()) modal.close();
        const isSameView = host.capture();
        const holds = () => isSameView() && canContinue();
        // Set before `read.load()`, because both `url` and `parse` take the target from it.
        shown = { target, prefix, holds, launcher };
        patch(elements.inventoryReportTitle, dotted([typed(target.title || target.city), target.month]));
        modal.open();
        // Nothing tells of a changed month, right or account.
        watch = window.setInterval(() => holds() || modal.close(), WATCH_MS);
        // A failed load answers false but leaves the dialog open, with the notice and its retry in
        // it.
        await read.load();
        return read.data !== undefined;
      },
    };
  },
});
