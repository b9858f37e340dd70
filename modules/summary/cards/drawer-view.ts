/** What an opened day shows: who worked, the add-on sales, and what was spent. */
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { classes } from "../../../lib/dom/marks";
import { statusOptionLabel } from "../../../lib/domain/levels";
import { formatNumber, sumOf } from "../../../lib/domain/money";
import { planProgress, shiftsInWords } from "../../../lib/domain/shift-figures";
import { globals } from "../../../lib/globals";
import { buttonHtml, chipHtml } from "../../../lib/screen/look/controls";
import { type Fact, factsHtml, meterHtml } from "../../../lib/screen/look/figures";
import { personHtml } from "../../../lib/screen/look/person";
import { money } from "../../../lib/screen/rail-figures";
import type { Day } from "../month/model";
import type { ExpenseDetailsPack, ExpenseLine } from "./expense-details";
import type { DayShift } from "./month-shifts";

/**
 * Everything a drawer is drawn from, with loading kept apart from emptiness: undefined shifts have
 * not been read, while an empty list means that nobody worked that day.
 */
export interface Drawer {
  day: Day;
  /** Nothing until the month's shifts are read. */
  shifts: readonly DayShift[] | undefined;
  /**
   * May be true while shifts are present; the message then stands above the list that is already
   * held.
   */
  shiftsFailed: boolean;
  /**
   * Its lines may belong to other days too, and its ok flag is false when some of the reading
   * failed, even if lines did arrive.
   */
  pack: ExpenseDetailsPack | undefined;
  /** An expense has changed, and the month has not been read since. */
  confirmation?: "awaited" | "failed";
  photoOf(name: string): string;
}

/**
 * Translates the tones of planProgress into those of the meter, so a new progress tone needs an
 * entry here.
 */
const PLAN_TONES = { low: "copper", mid: "info", done: "good" } as const;

/**
 * The status role lets a screen reader announce the text when it changes.
 */
function statusHtml(text: string, isTrouble = false): Html {
  return html`<p class="${classes("sumb-status", isTrouble && "tone-warn")}" role="status">${text}</p>`;
}

/**
 * One person's shift. Level 0 is drawn as a dot, and a bonus is shown only when it is not zero.
 */
function shiftHtml({ name, point, level, takings, plan, bonus, salary, hours }: DayShift, photo: string): Html {
  const { currency } = globals.cityMoneyMeta(globals.currentCity());
  // The tooltip shows the plan that comes back from planProgress, not the raw one of the shift.
  // The bar takes width and the text takes pct, so the two are separate values.
  const progress = planProgress(takings, plan, currency);
  return html`<li class="sumb-shift">
    ${personHtml({ name: name || "—", photo, note: point && typed(point) })}
    <span class="level" data-level="${level}" title="${statusOptionLabel(level)}">${level === "0" ? "·" : level}</span>
    <span class="sumb-hours muted">${hours}</span>
    <span class="sumb-plan" title="Сбор ${formatNumber(takings)} из плана ${money(progress.plan)}">${meterHtml({
      value: progress.width,
      of: 100,
      tone: PLAN_TONES[progress.tone],
      size: "thin",
    })}<span>${progress.pct}%</span></span>
    <span class="sumb-pay">${bonus !== 0 && html`<span class="tone-good" title="Бонус">+${money(bonus)}</span> `}<span class="muted">ЗП ${money(salary)}</span></span>
    <b class="sumb-amount">${money(takings)}</b>
  </li>`;
}

/**
 * Returns false when the day had no add-on sales, and the template then prints nothing, even if a
 * cost is recorded.
 */
function addonLedgerHtml({ addonSales, addonSalary, addonCompany, addonCost }: Day): Html | false {
  const facts: Fact[] = [
    ["Оборот", money(addonSales)],
    ["Фотографам", money(addonSalary)],
    ["Компании до распределения", money(addonCompany)],
  ];
  if (addonCost !== 0) facts.push(["Себестоимость товара", money(addonCost)]);
  return (
    addonSales !== 0 &&
    html`<section class="sumb-part" data-key="addons" aria-label="Допродажи за день"><h4>Допродажи</h4>${factsHtml(facts)}</section>`
  );
}

/**
 * A pending line keeps its full amount and is only marked as awaiting approval.
 */
function expenseLineHtml({ kind, amount, category, comment, isPending, fileCount }: ExpenseLine): Html {
  return html`<li class="${classes("sumb-expense", isPending && "is-pending")}">
    <div>
      <span class="muted">${kind === "ad" ? "Расход Ад" : "Расход"}</span> <b>${category ? typed(category) : "Без категории"}</b>
      <p class="toolbar">
        <span class="note">${comment ? typed(comment) : "без комментария"}</span>
        ${fileCount > 0 && html`<span class="chip" title="Файлы чека">чек ${fileCount}</span>`}
        ${isPending && chipHtml("на одобрении", "warn")}
      </p>
    </div>
    <b class="sumb-amount">${money(amount)}</b>
  </li>`;
}

/**
 * The order of the checks matters. An unconfirmed change comes first, because the day's figures
 * may be older than the expense. Then come a day with nothing spent, a pack still loading, a sum
 * without lines, and finally the lines themselves.
 */
function expenseLinesHtml({ day, pack, confirmation }: Drawer): Html {
  if (confirmation === "failed") {
    return html`<b class="tone-warn">Сводная не подтверждена</b>${statusHtml("Не удалось подтвердить итог месяца. Обнови сводную, чтобы повторить.")}`;
  }
  if (confirmation) return statusHtml("Подтверждаю обновлённые расходы…");
  // A missing pack gives an empty list here, so a day with zero expenses is answered at once
  // instead of showing a loading text.
  const lines = pack?.lines.filter(({ date }) => date === day.date) ?? [];
  // A purchase and its refund on one day make a zero that still has lines.
  if (day.expense === 0 && day.adExpense === 0 && lines.length === 0) return statusHtml("Расходов в этот день не было");
  if (!pack) return statusHtml("Загружаю, на что списали…");
  if (lines.length === 0) {
    // At this point the day has a sum but no lines. A complete pack means that the two disagree,
    // so the reader is sent to the expenses section; an incomplete one can be read again by
    // reopening the day.
    const text = pack.ok
      ? "В сумме дня есть расход, но строку не нашёл. Проверь раздел «Расход»."
      : "Не удалось загрузить строки расходов. Закрой и снова открой день, чтобы повторить.";
    return statusHtml(text, true);
  }
  // Lines that did arrive are shown even from an incomplete pack, with the warning above them.
  return html`${!pack.ok && statusHtml("Не все расходы загружены. Закрой и снова открой день, чтобы повторить.", true)}
    <ul class="list">${lines.map(expenseLineHtml)}</ul>`;
}

/** With the commission the salaries make the row's «ЗП фото». */
function footHtml(day: Day, shifts: readonly DayShift[]): Html {
  // Takings and salaries are added up from the shifts listed above, while the add-on commission
  // comes from the day itself.
  const [takings, salaries] = [sumOf(shifts, (shift) => shift.takings), sumOf(shifts, (shift) => shift.salary)];
  return html`<footer class="sumb-foot">
    <b>${shiftsInWords(shifts.length)} · ${money(takings)} · ЗП ${money(salaries)}${day.addonSalary !== 0 && ` · с допродаж ${money(day.addonSalary)}`}</b>
    ${buttonHtml({ label: "Открыть этот день →", isSmall: true, marks: { "data-sumb-goto": day.date } })}
  </footer>`;
}

/**
 * Builds the whole drawer from its state without reading anything. The expenses are prepared first
 * because they can appear alone, before any shifts are there.
 */
export function drawerHtml(drawer: Drawer): Html {
  const { day, shifts, shiftsFailed, confirmation, photoOf } = drawer;
  const expenses = html`<section class="sumb-part" data-key="expenses" aria-label="Расходы за день"><h4>Расшифровка расходов</h4>${expenseLinesHtml(drawer)}</section>`;
  const failure =
    shiftsFailed && statusHtml("Не удалось загрузить выходы. Закрой и снова открой день, чтобы повторить.", true);
  // While a changed expense awaits confirmation, the expense part is shown without waiting for the
  // shifts. Otherwise a failure takes precedence over the loading text.
  if (!shifts) return confirmation ? expenses : failure || statusHtml("Загружаю выходы…");
  const people =
    shifts.length > 0
      ? html`<ul class="list sumb-shifts">${shifts.map((shift) => shiftHtml(shift, photoOf(shift.name)))}</ul>`
      : statusHtml("Выходов в этот день не было");
  return html`${failure}<div class="sumb-drawer">${people}<div class="stack">${addonLedgerHtml(day)}${expenses}</div></div>${
    shifts.length > 0 && footHtml(day, shifts)
  }`;
}
