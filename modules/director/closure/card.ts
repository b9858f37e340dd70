/*
 * Turns the closure status of one month into the markup of its card, keeping no state and sending
 * nothing. The card's entry point draws the month picker and hands the rest to a chooser that
 * settles on one case: an error, loading, a closed month, a running month, a wrong order or a
 * month ready to close. What a person can press is marked with data-mcl attributes, and the
 * closure part binds its actions to those names, so renaming one here silently disconnects its
 * button. The line and the "earlier month" button are shared with the dialog's preview.
 */
import type { MonthClosureStatus } from "../../../contracts/director";
import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { monthLabelRu } from "../../../lib/domain/calendar";
import { dottedDate } from "../../../lib/domain/dates";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { factsHtml } from "../../../lib/screen/look/figures";
import { panelHtml } from "../../../lib/screen/look/panels";
import { type Tone, toneClass } from "../../../lib/screen/look/tone";
import { roubles } from "../format";
import { monthLabels } from "./status";
import "./closure.css";

interface ClosureCard {
  months: readonly string[];
  month: string;
  /** While the month loads there is neither a status nor an error. */
  status?: MonthClosureStatus;
  /**
   * Takes precedence over a status that is also present.
   */
  error?: string;
  isReadOnly: boolean;
}

export function lineHtml(iconName: string, tone: Tone, text: HtmlValue): Html {
  return html`<p class="mcl-line">${icon(iconName, toneClass(tone))}<span>${text}</span></p>`;
}

/**
 * `info` and its snapshot may be absent: the figures then fall back to zero and the partners'
 * rests are left out. Rolling back needs both the last closed month and the right to write.
 */
function closedHtml({ month, info, isLastClosed }: MonthClosureStatus, isReadOnly: boolean): Html {
  const { closedAt = "", closedBy, pdfDocumentId, snapshot } = info ?? {};
  const report =
    pdfDocumentId &&
    html` · <a href="/api/documents/${encodeURIComponent(pdfDocumentId)}/view" target="_blank" rel="noopener">📄 отчёт</a>`;
  // Only the date part of the timestamp is shown: a value starting with 2026-07-16 gives
  // 16.07.2026.
  const closing = html`<span>${monthLabelRu(month)} закрыт ${dottedDate(closedAt.slice(0, 10))}</span>${closedBy && html` · ${typed(closedBy)}`}${report}`;
  const rests = snapshot?.partners.map(({ key, label, rest }) => `${label || key}: ${roubles(rest)}`).join(" · ");
  return html`${lineHtml("shield-check", "good", closing)}
    ${factsHtml([
      ["Оборот", roubles(snapshot?.oborot ?? 0)],
      ["Чистая", roubles(snapshot?.net ?? 0)],
    ])}
    ${rests && html`<p class="note"><span>Остатки дележа:</span> ${typed(rests)}</p>`}
    ${
      isLastClosed && !isReadOnly
        ? buttonHtml({ label: "Откатить закрытие", icon: "undo-2", marks: { "data-mcl-reopen": true } })
        : html`<p class="note">Откат доступен только у последнего закрытого месяца</p>`
    }`;
}

/** Leads to the month that it names. */
export function earlierHtml(month: string): Html {
  return buttonHtml({
    label: `Сначала закрой ${monthLabelRu(month)}`,
    icon: "lock",
    marks: { "data-mcl-first": month },
  });
}

/**
 * Open days, pending expenses and ties are warnings here and do not disable the button; only
 * read-only access does. The dialog lists them in detail before anything is sent.
 */
function openHtml({ month, preconditions }: MonthClosureStatus, isReadOnly: boolean): Html {
  const { open_days, pending_expenses: expenses, ties = [] } = preconditions;
  const days = open_days.length;
  // The unmet conditions leave `false` in the list. They must be filtered out, because the length
  // decides between the warning line and the all-clear one.
  const warnings = [
    days > 0 && html`<span class="tone-warn">не закрыто дней: ${days}</span>`,
    expenses > 0 && html`<span>неодобренных расходов: ${expenses}</span>`,
    ties.length > 0 && html`<span>заруб без победителя: ${ties.length}</span>`,
  ].filter(Boolean);
  // Open days alone raise the tone to a warning: no open days and one pending expense give a muted
  // line.
  return html`${warnings.length ? lineHtml("triangle-alert", days ? "warn" : "muted", dotted(warnings)) : lineHtml("circle-check", "good", "Все дни закрыты — можно фиксировать итоги")}
    ${buttonHtml({ label: `Закрыть ${monthLabelRu(month)}`, icon: "lock", marks: { "data-mcl-close": true, "data-requires-write": true, disabled: isReadOnly } })}`;
}

/**
 * The order of the checks matters. A closed month is reported as closed even if later ones are
 * closed too, and a running month never reaches the questions of order.
 */
function bodyHtml({ month, status, error, isReadOnly }: ClosureCard): Html {
  const label = monthLabelRu(month);
  if (error)
    return html`${lineHtml("triangle-alert", "bad", `Не загрузилось: ${error}`)}${buttonHtml({ label: "Повторить", marks: { "data-mcl-retry": true } })}`;
  if (!status) return html`<p class="note">Загружаем статус месяца…</p>`;
  if (status.closed) return closedHtml(status, isReadOnly);
  if (!status.monthEnded)
    return lineHtml(
      "hourglass",
      "muted",
      `${label} ещё идёт — закрыть можно после его завершения (граница суток 8:00 по всем городам)`,
    );
  // Later closures are looked at before an earlier open month. With June closed and May open, May
  // asks for June's rollback first; with both open, June leads to May.
  if (!status.laterClosed.length)
    return status.earlierOpen ? earlierHtml(status.earlierOpen) : openHtml(status, isReadOnly);
  const order = `«${label}» раньше уже закрытого (${monthLabels(status.laterClosed)}). Закрывай месяцы по возрастанию — сначала откати более поздние закрытия.`;
  return lineHtml("lock", "muted", order);
}

export function closureCardHtml(card: ClosureCard): Html {
  const options = card.months.map(
    (month) => html`<option value="${month}"${month === card.month && " selected"}>${monthLabelRu(month)}</option>`,
  );
  // The body is busy only while neither a status nor an error has come. The flag is turned into
  // text so that the attribute reads "false" instead of receiving a bare boolean.
  return panelHtml({
    title: "Закрытие месяца",
    icon: "lock",
    note: html`<select class="input" data-mcl-month aria-label="Месяц закрытия">${options}</select>`,
    body: html`<div class="mcl-body" data-mcl-body role="status" aria-live="polite" aria-busy="${String(!card.status && !card.error)}">${bodyHtml(card)}</div>`,
  });
}
