// The inside of the dialog that shows what a closure would fix, and what still stands in its way.
import type { ClosurePreview, MonthClosureStatus, OpenDay } from "../../../contracts/director";
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { monthLabelRu } from "../../../lib/domain/calendar";
import { dottedDate, formatDayShort } from "../../../lib/domain/dates";
import { buttonHtml, iconButtonHtml } from "../../../lib/screen/look/controls";
import { factsHtml } from "../../../lib/screen/look/figures";
import { monthRestHtml } from "../../../lib/screen/payments/month-rest";
import { roubles, unpaidLeadersText } from "../format";
import { earlierHtml, lineHtml } from "./card";
import { monthLabels } from "./status";

/**
 * With neither a status nor an error the preview is still being counted. A status wins over an
 * error here, so a failed refresh keeps the figures on screen.
 */
interface ClosureDialog {
  month: string;
  status?: MonthClosureStatus;
  error?: string;
  canConfirm: boolean;
  isClosing: boolean;
}

/**
 * Bounds the buttons, not the count in the heading: 43 open days give 40 buttons and a note about
 * 3 more.
 */
const MOST_DAYS = 40;

function sectionHtml(title: string, body: HtmlValue): Html {
  return html`<section class="mcl-section"><h3>${title}</h3>${body}</section>`;
}

/**
 * An empty string means that nothing here forbids the closure. An earlier open month is left to
 * the caller, which can offer a button instead of a text. The checks run in the card's order, so a
 * closed month is called closed even when later ones are closed as well.
 */
function obstacleOf({ closed, monthEnded, laterClosed }: MonthClosureStatus): string {
  if (closed) return "Месяц уже закрыт";
  if (!monthEnded) return "Месяц ещё идёт — закрытие недоступно";
  if (!laterClosed.length) return "";
  return `Закрывай по порядку: позже уже закрыт ${monthLabels(laterClosed)} — сначала откати более поздние закрытия`;
}

/**
 * Each button carries its city and date in data attributes, from which the dialog opens that day.
 * The label drops the year: 2026-06-24 becomes 24.06.
 */
function openDaysHtml(days: readonly OpenDay[]): Html {
  const buttons = days.slice(0, MOST_DAYS).map(({ city, title, date }) =>
    buttonHtml({
      label: `${title} ${dottedDate(date).slice(0, 5)}`,
      icon: "calendar-clock",
      isSmall: true,
      marks: { title: "Открыть Рабочий день", "data-mcl-go": true, "data-city": city, "data-date": date },
    }),
  );
  const rest = days.length > MOST_DAYS && html`<span class="note">и ещё ${days.length - MOST_DAYS}…</span>`;
  return sectionHtml(`Сначала закрой дни (${days.length})`, html`<div class="toolbar">${buttons}${rest}</div>`);
}

/**
 * A partner with nothing carried over has no entry in `byPartner` and is shown with zero.
 */
function partnersHtml({ partners, carryover_in }: ClosurePreview): Html {
  const rows = partners.map(
    ({ key, label, accrued, paid, rest }) =>
      html`<tr><th scope="row">${typed(label || key)}</th><td>${roubles(accrued)}</td><td>${roubles(paid)}</td><td class="${rest > 0 && "tone-good"}">${roubles(rest)}</td><td>${roubles(carryover_in.byPartner[key] ?? 0)}</td></tr>`,
  );
  // Only months that still have a rest are named, and a negative rest counts as one too.
  const carried = carryover_in.months.filter(({ rest }) => rest).map(({ month }) => month);
  return sectionHtml(
    "Дележ партнёров",
    html`<div class="mcl-table"><table>
      <thead><tr><td></td>${["Начислено", "Отдано", "Остаток", "Долг прошлых"].map((name) => html`<th scope="col">${name}</th>`)}</tr></thead>
      <tbody>${rows}</tbody>
    </table></div>
    <p class="note">${carried.length > 0 && html`<span>Долг прошлых — за ${monthLabels(carried)}.</span> `}<span>Остатки переносятся дальше и гасятся выплатами «Отдал» — выплаты не блокируются закрытием.</span></p>`,
  );
}

/**
 * The main figures always come out. The partners' table and the note on data gaps appear only when
 * their lists are not empty, and a net of exactly zero is toned as good.
 */
function previewHtml(preview: ClosurePreview): Html {
  const { oborot, expenses, salary, net, partners, dataFlags } = preview;
  const totals = factsHtml([
    ["Оборот", roubles(oborot)],
    ["Расходы", roubles(expenses.total)],
    ["ЗП", roubles(salary.accrued)],
    ["Чистая", roubles(net), net < 0 ? "bad" : "good"],
  ]);
  // `beside` may be missing, which counts as zero for both. The note appears as soon as either
  // differs from zero: advertising of 500 with no director's expense shows both, the second as
  // zero.
  const { advertising = 0, director = 0 } = expenses.beside ?? {};
  const beside = (advertising !== 0 || director !== 0) && [
    html`<p class="note">Чистая — это оборот без расходов и ЗП. Расход АД ${roubles(advertising)} и дир-расход ${roubles(director)} вычитаются позже, из отправки и дележа.</p>`,
  ];
  return html`${sectionHtml("Итоги месяца", [totals, beside])}${partners.length > 0 && partnersHtml(preview)}
    ${dataFlags.length > 0 && html`<p class="note">Пробелы данных: ${dataFlags.length} — проверь города в Дире перед закрытием</p>`}`;
}

function tiesHtml(ties: NonNullable<MonthClosureStatus["preconditions"]["ties"]>): Html {
  const named = ties.map(({ names, date }) => html`<li>${typed(names)} · <span>${formatDayShort(date)}</span></li>`);
  return sectionHtml(
    `Зарубы без победителя (${ties.length})`,
    html`<ul class="note">${named}</ul><p class="note">Выбери победителя в Арене до закрытия: потом такую зарубу можно будет только отменить.</p>`,
  );
}

/**
 * Gathers the blocks in reading order, from what forbids the closure, through what is left to
 * settle, down to the figures. Blocks that do not apply stay as empty values in the list.
 */
function mclRenderDialogBody(status: MonthClosureStatus): HtmlValue {
  const { month, earlierOpen, preconditions, preview, previewError, rest } = status;
  const { open_days, pending_expenses, ties = [] } = preconditions;
  const obstacle = obstacleOf(status);
  // An obstacle hides the button to an earlier month, because closing that month would not help
  // while the obstacle stands.
  const blocks = [
    obstacle ? lineHtml("triangle-alert", "warn", obstacle) : earlierOpen && earlierHtml(earlierOpen),
    open_days.length > 0 && openDaysHtml(open_days),
    pending_expenses > 0 &&
      html`<p class="note">⚠️ Неодобренных расходов: ${pending_expenses} — они уже учтены в цифрах; после закрытия их можно будет одобрить, но не отклонить</p>`,
    ties.length > 0 && tiesHtml(ties),
    monthRestHtml(
      rest?.filter((each) => each.month === month),
      unpaidLeadersText,
    ),
    preview
      ? previewHtml(preview)
      : previewError && lineHtml("triangle-alert", "warn", `Превью не посчиталось: ${previewError}`),
  ];
  // The placeholder is for a status that yields no block at all; a single filled one is enough to
  // show the list.
  return blocks.some(Boolean) ? blocks : html`<p class="note">Нет данных</p>`;
}

/**
 * `mclRenderDialogBody` takes over once there is a status; before that one line tells of waiting
 * or failure. The dialog is drawn whole each time, buttons included, so their state follows the
 * arguments.
 */
export function closureDialogHtml({ month, status, error, canConfirm, isClosing }: ClosureDialog): Html {
  const waiting = error
    ? lineHtml("triangle-alert", "bad", `Не удалось посчитать итоги: ${error}`)
    : html`<p class="note">Считаю итоги месяца…</p>`;
  // Shared by the cross and the cancel button, so both are locked while a closure is being sent.
  const dismiss = { "data-dialog-dismiss": true, disabled: isClosing };
  // Two separate reasons disable it: there is nothing fit to confirm, or the request is already
  // under way and a second press must not repeat it.
  const confirm = { "data-mcl-confirm": true, disabled: !canConfirm || isClosing };
  return html`<div class="dialog-body">
    <div class="dialog-head">
      <h2 id="mclTitle" class="title">Закрыть ${monthLabelRu(month)}?</h2>
      ${iconButtonHtml({ label: "Отмена", icon: "x", kind: "quiet", marks: dismiss })}
    </div>
    <div class="mcl-preview" aria-live="polite">${status ? mclRenderDialogBody(status) : waiting}</div>
    <div class="actions">
      ${buttonHtml({ label: "Отмена", marks: dismiss })}
      ${buttonHtml({ label: isClosing ? "Закрываю…" : "Закрыть месяц", kind: "main", marks: confirm })}
    </div>
  </div>`;
}
