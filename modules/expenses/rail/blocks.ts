// The side rail's blocks. All but the month's total, its forecast and the report are of the whole book.
import type { Html } from "../../../contracts/html";
import type { RailBlock } from "../../../contracts/layout";
import { html, typed } from "../../../lib/dom/html";
import { WEEKDAYS_SHORT, weekdayIndex } from "../../../lib/domain/calendar";
import { formatDayShort } from "../../../lib/domain/dates";
import { NO_COMMENT } from "../../../lib/domain/expenses";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { emptyBlock, listBlock, noteBlock, type Row } from "../../../lib/screen/rail-blocks";
import { money, percent, ratio, sum } from "../../../lib/screen/rail-figures";
import { fmtPct } from "../../../lib/text";
import { forecastOf, monthSaid, monthTotal, pendingOf, type RailView } from "./figures";

/**
 * Counts days that have an entry, not calendar days, so the list may reach back further than eight
 * days.
 */
const DAYS_SHOWN = 8;

/**
 * The headline and the share of advertising rest on approved money only. What is pending gets a
 * row of its own and is not added to the total: 8000 and 2000 approved with 500 pending make
 * 10000.
 */
function finBlockTotal(view: RailView): Html {
  const { expense, ad, total, pending } = monthTotal(view);
  const rows: Row[] = [
    ["Расход (одобрено)", money(expense)],
    ["Расход Ад (одобрено)", money(ad)],
    ["Доля Ад", fmtPct(percent(ad, total))],
    ...(pending ? [["Ещё ждёт одобрения", money(pending)] as const] : []),
  ];
  // `monthSaid` returns an empty list or a single label, so the spread passes the month's name
  // only when the report is of another month.
  return listBlock("Итого за месяц", money(total), rows, ...monthSaid(view));
}

/**
 * Counts both kinds together, whichever is on the board. The average is computed before the check
 * for zero, but its row is shown only when something is pending.
 */
function finBlockPending(view: RailView): Html {
  const pending = pendingOf(view);
  const rows: Row[] = [
    ["Записей", pending.count],
    ["Средний", money(ratio(pending.sum, pending.count))],
  ];
  const block = pending.count
    ? listBlock("Ждут одобрения", money(pending.sum), rows)
    : emptyBlock("Ждут одобрения", "Всё одобрено");
  // Whoever may not approve gets the figures without the buttons. The first button is disabled
  // when nothing is pending here; the one for all cities is not, because this count says nothing
  // about the others.
  if (!view.mayApprove) return block;
  return html`${block}<div id="finbApprove" class="toolbar">
    ${buttonHtml({ label: "Одобрить всё", isSmall: true, marks: { "data-finb-approve-city": true, disabled: !pending.count } })}
    ${buttonHtml({ label: "…во всех городах", kind: "quiet", isSmall: true, marks: { "data-finb-approve-all": true } })}
  </div>`;
}

/**
 * Dates are written year first, so comparing them backwards as text puts the newest day on top.
 * The headline is the number of rows shown and therefore never exceeds `DAYS_SHOWN`.
 */
function finBlockByDay({ data }: RailView): Html {
  const rows = Object.entries(data.rail.days)
    .sort(([one], [other]) => other.localeCompare(one))
    .slice(0, DAYS_SHOWN)
    .map(([date, amount]): Row => [formatDayShort(date), money(amount)]);
  return rows.length ? listBlock("Расход по дням", rows.length, rows) : emptyBlock("По дням");
}

function finBlockTopComments({ data }: RailView): Html {
  // The placeholder for a missing comment is the program's own text and goes in as it is; only
  // what a person wrote passes through `typed`.
  const rows = data.rail.topComments.map(
    ([comment, amount]): Row => [comment === NO_COMMENT ? comment : typed(comment), money(amount)],
  );
  return rows.length
    ? listBlock("Топ статей расхода", undefined, rows, "за всё время")
    : emptyBlock("Топ статей", "Нет расходов");
}

function finBlockPct(view: RailView): Html {
  const { report } = view;
  // A `spendPct` of 0 is a valid result and is shown. Only null, or no report at all, leads to the
  // empty block.
  if (!report || report.spendPct === null) return emptyBlock("Траты к обороту", "Отчёт за месяц недоступен");
  const rows: Row[] = [
    ["Выручка", money(report.revenue)],
    ["Расход", fmtPct(percent(report.expenseApproved, report.revenue))],
    ["Реклама", fmtPct(percent(report.adApproved, report.revenue))],
  ];
  // Passes the report's own month, unlike the total and the forecast. With August running and
  // July's report loaded, this block is labelled July and those two August.
  return listBlock("Траты к обороту", fmtPct(report.spendPct), rows, ...monthSaid(view, report.month));
}

/**
 * The key contains the city, so each city has its own note.
 */
function finBlockNote({ data }: RailView): Html {
  return noteBlock(`tq:finnote:${data.city}`, "Памятка по расходам…");
}

function finBlockAvgCheck({ data }: RailView): Html {
  const { approved } = data.rail;
  // Returning here keeps the average from being taken over zero records. Three approved records of
  // 9000 in sum give 3000.
  if (!approved.count) return emptyBlock("Средний чек");
  return listBlock("Средний чек расхода", money(ratio(approved.sum, approved.count)), [
    ["Записей", approved.count],
    ["Минимум", money(approved.min ?? 0)],
    ["Максимум", money(approved.max ?? 0)],
  ]);
}

/**
 * Adds up all days of the book by weekday. The place of a name in `WEEKDAYS_SHORT` has to be the
 * number that `weekdayIndex` gives for that day. Weekdays without spending are left out, so fewer
 * than seven rows may appear.
 */
function finBlockWeekday({ data }: RailView): Html {
  const days = Object.entries(data.rail.days);
  const rows = WEEKDAYS_SHORT.flatMap((name, weekday): Row[] => {
    const spent = sum(days.map(([date, amount]) => (weekdayIndex(date) === weekday ? amount : 0)));
    return spent > 0 ? [[name, money(spent)]] : [];
  });
  return rows.length ? listBlock("Расход по дням недели", undefined, rows) : emptyBlock("По дням недели");
}

/**
 * Nothing is sorted here: the headline is the amount of the first row, so `topExpenses` has to
 * arrive with the largest first. A comment that is missing or only blanks is replaced by the day.
 */
function finBlockTopExpenses({ data }: RailView): Html {
  const rows = data.rail.approved.topExpenses.map(
    ({ comment, date, amount }): Row => [comment?.trim() ? typed(comment.trim()) : formatDayShort(date), money(amount)],
  );
  return rows[0] ? listBlock("Крупнейшие траты", rows[0][1], rows) : emptyBlock("Крупнейшие траты");
}

/**
 * The headline weighs by money, the last row by number of records. With two approved records of
 * 9000 in sum and two pending of 1000, the headline is 90% and the share of records 50%.
 */
function finBlockApprovalRate(view: RailView): Html {
  const { approved, expense, ad } = view.data.rail;
  const [pending, count] = [pendingOf(view), expense.count + ad.count];
  if (!count) return emptyBlock("Дисциплина одобрения");
  return listBlock("Дисциплина одобрения", fmtPct(percent(approved.sum, approved.sum + pending.sum)), [
    ["Одобрено", `${approved.count} · ${money(approved.sum)}`],
    ["В ожидании", `${pending.count} · ${money(pending.sum)}`],
    ["Доля по записям", fmtPct(percent(approved.count, count))],
  ]);
}

function finBlockForecast(view: RailView): Html {
  // Undefined when no finished day of the month has spending, as on the first. Say 10000 was spent
  // over ten finished days and 500 today, the 11th of a month of 31 days: the daily average is
  // 1000, today counts as 1000 because that is more than 500, and the 20 days left add 20000,
  // which makes 31000. "Already spent" is 10500, today included.
  const forecast = forecastOf(view);
  if (!forecast) return emptyBlock("Прогноз месяца");
  const rows: Row[] = [
    ["Уже потрачено", money(forecast.spent)],
    ["В среднем в день", money(forecast.perDay)],
    ["Дней с тратами", forecast.dayCount],
  ];
  return listBlock("Прогноз на месяц", money(forecast.total), rows, ...monthSaid(view));
}

/**
 * The titles here are written separately from the headings inside the blocks, so renaming a block
 * means changing both. Every `render` takes the same `RailView` and handles its own lack of data.
 */
export const FINANCE_BLOCKS: readonly RailBlock<RailView>[] = [
  { key: "pending", title: "Ждут одобрения", render: finBlockPending },
  { key: "byDay", title: "Расход по дням", render: finBlockByDay },
  { key: "topComments", title: "Топ статей расхода", render: finBlockTopComments },
  { key: "note", title: "Заметка", render: finBlockNote },
  { key: "total", title: "Итого за месяц", render: finBlockTotal, off: true },
  { key: "pct", title: "Траты к обороту", render: finBlockPct, off: true },
  { key: "forecast", title: "Прогноз на месяц", render: finBlockForecast, off: true },
  { key: "avgCheck", title: "Средний чек расхода", render: finBlockAvgCheck, off: true },
  { key: "weekday", title: "Расход по дням недели", render: finBlockWeekday, off: true },
  { key: "topExpenses", title: "Крупнейшие траты", render: finBlockTopExpenses, off: true },
  { key: "approvalRate", title: "Дисциплина одобрения", render: finBlockApprovalRate, off: true },
];
