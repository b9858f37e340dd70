/** The month as rows that open; on a phone each is a card. */
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { classes } from "../../../lib/dom/marks";
import { weekdayIndex } from "../../../lib/domain/calendar";
import { formatDayShort } from "../../../lib/domain/dates";
import { formatNumber } from "../../../lib/domain/money";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { meterHtml } from "../../../lib/screen/look/figures";
import { type LedgerColumn, ledgerHtml } from "../../../lib/screen/look/ledger";
import { type Tone, toneClass } from "../../../lib/screen/look/tone";
import { type Day, type Figures, type Month, wasWorked } from "../month/model";
import { type Cells, transferHtml } from "../table/columns";

/**
 * What dayRowsHtml needs besides the month itself. The state of the screen, such as the selection,
 * the open days and the unfolded future, stays with the caller and is only asked for here, so the
 * rows can be drawn again at any moment.
 */
interface DayRows extends Pick<Cells, "marks" | "notes"> {
  month: Month;
  hasRegionalDirector: boolean;
  /** The days whose transfer is known to be unmarked. */
  unsent: readonly Day[];
  /**
   * When false, the days in the future list are left out of the rows; their count stays on the
   * button either way.
   */
  showsFuture: boolean;
  /**
   * Expects a name made by cellName.
   */
  isSelected(cell: string): boolean;
  drawerHtml(day: Day): Html | false;
}

/**
 * A column of one day figure. The figure gives the column its key, its default content, its zero
 * mark and its cell name; a custom cell replaces only what is drawn.
 */
interface MoneyColumn extends Partial<Pick<LedgerColumn<Day>, "cell" | "isMain" | "isStrong">> {
  figure: keyof Figures;
  label: string;
  tone?: Tone;
}

/**
 * Weekdays count from Monday as 0, so 5 and above is the weekend.
 */
const SATURDAY = 5;
/** With fewer, being the best of them says nothing. */
const DAYS_FOR_A_RECORD = 3;

/** The name of a cell in the selection. */
export function cellName({ date }: Day, figure: string): string {
  // The same string is written to data-cell, kept in the selection and rebuilt to find the
  // amounts, so all three must come from here.
  return `${date} ${figure}`;
}

function dateHtml({ date }: Day, isToday: boolean): Html {
  // The first two characters are taken as the day and the rest as the month, which gets its own
  // span for styling.
  const [dayAndMonth = "", weekday] = formatDayShort(date).split(" ");
  return html`<span>${dayAndMonth.slice(0, 2)}<span class="sumb-month">${dayAndMonth.slice(2)}</span></span>
    <span class="muted">${weekday}</span> ${isToday && html`<span class="sumb-today tone-info">Сегодня</span>`}`;
}

/**
 * The meter measures the day against the largest takings of the month, so the top day fills it. A
 * day without takings gets no meter, and the split into base and add-on sales appears only when
 * there were add-on sales.
 */
function takingsHtml({ sum, baseSum, addonSales }: Day, maxSum: number, isBest: boolean): Html {
  return html`<span class="sumb-takings">
    <span>${isBest && html`<span class="tone-gold" title="Лучший день месяца">▲</span> `}${formatNumber(sum)}</span>
    ${addonSales !== 0 && html`<small class="card-folds"><span><span>сбор ${formatNumber(baseSum)}</span> · </span><span>доп ${formatNumber(addonSales)}</span></small>`}
    ${sum > 0 && meterHtml({ value: sum, of: maxSum, size: "thin" })}
  </span>`;
}

export function dayRowsHtml(rows: DayRows): Html {
  const { month, marks, notes, showsFuture } = rows;
  const { days, todayDate } = month;
  // The floor of 1 gives an empty month a finite maximum, and keeps days with zero takings from
  // equalling it and being marked as the best.
  const maxSum = Math.max(1, ...days.map(({ sum }) => sum));
  // Days that tie are all marked. Today is never marked, yet its takings still count in maxSum: if
  // today leads with 900 and the next day has 800, no row gets the mark.
  const isBest = ({ sum, date }: Day) =>
    sum === maxSum && month.activeDayCount >= DAYS_FOR_A_RECORD && date !== todayDate;
  // A day to come that already has money in it is never folded away: the rows must add up to the month.
  const future = days.filter(
    (day) => todayDate && day.date > todayDate && !wasWorked(day) && !day.expense && !day.adExpense && !day.transfer,
  );

  // Turns a short description into a ledger column whose cells can be picked for the sum. The
  // class sc-sel and data-cell are what the selection looks for in a click.
  const moneyColumn = ({ figure, tone, cell = (day) => day[figure], ...column }: MoneyColumn): LedgerColumn<Day> => ({
    ...column,
    key: figure,
    cell,
    // Zero wins over any tone, and a negative net overrides the column's own. For net, 300 is
    // good, 0 is only is-zero and -200 is bad.
    marks: (day) => ({
      class: classes(
        "sc-sel",
        day[figure] === 0 ? "is-zero" : toneClass(figure === "net" && day.net < 0 ? "bad" : tone),
        column.isStrong && "is-strong",
        rows.isSelected(cellName(day, figure)) && "is-selected",
      ),
      "data-cell": cellName(day, figure),
    }),
  });
  // An empty list spreads to nothing, so the column disappears without a gap.
  const director: MoneyColumn[] = rows.hasRegionalDirector
    ? [{ figure: "regionalDirectorShare", label: "Рег дир", tone: "violet" }]
    : [];
  // The array order is the column order. Regional and transfer draw their own content, but are
  // still picked and summed by the figure of the day.
  const afterExits: MoneyColumn[] = [
    { figure: "photoSalary", label: "ЗП фото" },
    { figure: "traineeSalary", label: "ЗП стаж" },
    { figure: "referralBonus", label: "Агронабор" },
    { figure: "bonus", label: "Бонус" },
    { figure: "expense", label: "Расход", tone: "bad" },
    { figure: "adExpense", label: "Расход Ад", tone: "bad" },
    { figure: "net", label: "Чистая", tone: "good", isStrong: true },
    { figure: "adminShare", label: "Админ", tone: "violet" },
    { figure: "regional", label: "Регионал", tone: "violet", cell: (day) => marks.regionalHtml(day) },
    ...director,
    { figure: "transfer", label: "Отправка", tone: "teal", isStrong: true, cell: transferHtml },
  ];
  // Date, exits, sent and comment bypass moneyColumn, so clicks on them never pick a cell.
  const columns: LedgerColumn<Day>[] = [
    { key: "date", label: "Дата", cell: (day) => dateHtml(day, day.date === todayDate) },
    moneyColumn({
      figure: "sum",
      label: "Оборот",
      isMain: true,
      isStrong: true,
      cell: (day) => takingsHtml(day, maxSum, isBest(day)),
    }),
    { key: "exits", label: "Вых.", cell: (day) => day.exits },
    ...afterExits.map(moneyColumn),
    {
      key: "sent",
      label: "Отпр.",
      isText: true,
      stays: ({ transfer }) => transfer > 0,
      cell: (day) => marks.shipmentHtml(day),
      // The check compares objects, not dates: unsent must hold the very Day objects of this
      // month, as copies would never match.
      marks: (day) => (rows.unsent.includes(day) ? { class: "is-text is-unsent", title: "Отправка не отмечена" } : {}),
    },
    { key: "comment", label: "Заметка", isText: true, cell: (day) => notes.fieldHtml(day, "Заметка дня", "sumb-note") },
  ];

  return ledgerHtml({
    label: "Дни месяца",
    columns,
    rows: showsFuture ? days : days.filter((day) => !future.includes(day)),
    opens: "data-sumb-toggle",
    // The date ties a row to its key, its data-date and its drawer. The is-dec-edge pattern
    // matches dates ending in -11 or -21, the first days of the second and third decades.
    row: (day) => ({
      key: day.date,
      isToday: day.date === todayDate,
      isDim: !wasWorked(day),
      className: classes(
        "sumb-trow",
        weekdayIndex(day.date) >= SATURDAY && "is-weekend",
        /-[12]1$/.test(day.date) && "is-dec-edge",
        isBest(day) && "is-best",
      ),
      drawer: rows.drawerHtml(day),
      drawerLabel: `Состав и расходы за ${day.date}`,
      marks: { "data-date": day.date },
    }),
    keepsTools: true,
    tools:
      future.length > 0 &&
      buttonHtml({
        label: `Будущие дни · ${future.length}`,
        icon: showsFuture ? "eye-off" : "eye",
        kind: "quiet",
        isSmall: true,
        marks: { "data-sumb-future": true, "aria-expanded": String(showsFuture) },
      }),
  });
}
