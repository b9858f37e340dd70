/** The classic layout's table of days. */
import type { DirectorDay, DirectorFigures, DirectorMonth } from "../../../contracts/director";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { classes } from "../../../lib/dom/marks";
import { weekdayIndex } from "../../../lib/domain/calendar";
import { formatDayShort } from "../../../lib/domain/dates";
import { dirShareField } from "../../../lib/domain/director";
import { formatNumber, sumOf } from "../../../lib/domain/money";
import { changeHtml, meterHtml } from "../../../lib/screen/look/figures";
import { type LedgerTotal, ledgerHtml } from "../../../lib/screen/look/ledger";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { DECADE_RANGES, decadeIndex } from "../days/list";
import { roubles } from "../format";
import { type ComparedMonth, cutDay, daysUpTo, dirbPacePct, isEmptyDay, partnerName } from "../overview/figures";

/**
 * Both switches change only which rows are listed and how they are grouped. The totals under the
 * table are built from the month's summary, so they stay the same.
 */
export interface TableSettings {
  hidesEmpty: boolean;
  byDecades: boolean;
  /** The day's cities, while its row is open. */
  drillHtml(date: string): Html | false;
}

type Field = { key: keyof DirectorFigures; label: string };
/** A day, or the sum of a decade's days. */
type Line = { label: string; days: readonly DirectorDay[]; day?: DirectorDay };

/**
 * The order here is the order of the columns, and footOf fills its rows by the same keys. Partners
 * differ from month to month, so their columns come from the month's own split.
 */
function fieldsOf({ split }: DirectorMonth): Field[] {
  return [
    { key: "oborot", label: "Оборот" },
    { key: "adExpense", label: "Расход АД" },
    { key: "expense", label: "Расход" },
    { key: "bonus", label: "Бонус" },
    { key: "transfer", label: "Отправка" },
    ...split.partners.map((partner) => ({ key: dirShareField(partner.key), label: partnerName(partner) })),
    { key: "dirExpense", label: "Дир-расход" },
  ];
}

/**
 * A figure that a day lacks counts as zero, so a partner without a share on some day does not
 * spoil the sum.
 */
function sumOver(days: readonly DirectorFigures[], key: Field["key"]): number {
  return sumOf(days, (day) => day[key] ?? 0);
}

/**
 * With decades on, each decade's days are followed by one line that sums them. That line has no
 * `day`, which is how the cells and rows below tell it from a real day. A decade with no days left
 * gives no line.
 */
function linesOf(days: readonly DirectorDay[], byDecades: boolean): Line[] {
  const lineOf = (day: DirectorDay): Line => ({ label: formatDayShort(day.date), days: [day], day });
  if (!byDecades) return days.map(lineOf);
  return DECADE_RANGES.flatMap((range, index) => {
    const own = days.filter(({ date }) => decadeIndex(date) === index);
    return own.length > 0 ? [...own.map(lineOf), { label: `Декада ${range}`, days: own }] : [];
  });
}

/**
 * The figures are summed over a list, so one ready-made total and a run of days go through the
 * same `row`. Without a comparison only the total and the average are shown.
 */
function footOf(shown: ComparedMonth): LedgerTotal[] {
  const { summary, previous, compares, today } = shown;
  const row = (date: string, figures: readonly DirectorFigures[]): LedgerTotal => ({
    ...Object.fromEntries(fieldsOf(summary).map(({ key }) => [key, formatNumber(sumOver(figures, key))])),
    date,
  });
  const foot = [row("ИТОГО", [summary.totals]), row("Средняя", [summary.averages])];
  if (!compares) return foot;
  // The partial row makes sense only while the shown month is still running: with today at
  // 2026-06-24 the month 2026-06 qualifies and 2026-05 does not.
  if (previous && today.startsWith(summary.month)) {
    const passed = daysUpTo(previous.days, cutDay(shown));
    const base = sumOver(passed, "oborot");
    const pace = html`<span title="Оборот сейчас против прошлого месяца на этот же день">${changeHtml(dirbPacePct(summary.totals.oborot, base))}</span>`;
    // The spread comes first so that the turnover cell can be replaced by the base together with
    // its pace.
    foot.push({ ...row(`Прошлый до ${today.slice(8)}-го`, passed), oborot: html`${formatNumber(base)} ${pace}` });
  }
  return [...foot, row("Прошлый месяц", previous ? [previous.totals] : [])];
}

export function dayTableHtml(shown: ComparedMonth, { hidesEmpty, byDecades, drillHtml }: TableSettings): Html {
  const { summary, today } = shown;
  const { days, totals } = summary;
  const fields = fieldsOf(summary);
  // A day may count as empty and still hold a figure in some column. Then the message stands under
  // the table; it stands alone only when every column of every day is blank or zero.
  const nothing = days.every(isEmptyDay) && emptyHtml({ icon: "calendar", title: "Нет данных за месяц" });
  if (days.every((day) => fields.every(({ key }) => !day[key]))) return html`${nothing}`;

  const visible = days.filter((day) => !hidesEmpty || !isEmptyDay(day));
  // A month without any turnover is judged by its transfers instead, and the marks, the meters and
  // the note all follow this one choice.
  const leading = days.some(({ oborot }) => oborot > 0) ? "oborot" : "transfer";
  const worked = days.filter((day) => day[leading] > 0);
  // Days at zero or below are left out, so the worst day is the weakest one that brought
  // something. The sort is stable: of equal days the earlier in the list wins.
  const [best] = worked.toSorted((one, other) => other[leading] - one[leading]);
  const [worst] = worked.toSorted((one, other) => one[leading] - other[leading]);
  const sum = leading === "oborot" ? `оборот ${roubles(totals.oborot)}` : `отправка ${roubles(totals.transfer)}`;

  // Days are compared by identity, which holds because filtering and mapping pass the same objects
  // on. With a single working day best and worst coincide, and the first check gives it ▲.
  function markHtml({ day }: Line): Html | false {
    if (day && day === best) return html`<span class="tone-good" title="Лучший день месяца">▲</span>`;
    return day !== undefined && day === worst && html`<span class="tone-bad" title="Худший день месяца">▼</span>`;
  }

  // Only a real day's positive figure in the leading column gets a meter, measured against the
  // best day: 50 beside a best of 200 is a quarter. Decade sums stay plain numbers, since they
  // could exceed that scale.
  function cell(line: Line, key: Field["key"]): Html | number {
    const value = sumOver(line.days, key);
    if (key !== leading || !line.day || !best || value <= 0) return value;
    return html`<span class="dirb-turnover">${formatNumber(value)}${meterHtml({ value, of: best[leading], tone: "muted" })}</span>`;
  }

  return html`${ledgerHtml({
    label: "Дни месяца",
    tools: !nothing && html`<span class="note">${visible.length} дн. · ${sum}</span>`,
    columns: [
      { key: "date", label: "Дата", cell: (line) => html`${line.label} ${markHtml(line)}` },
      ...fields.map((field) => ({ ...field, cell: (line: Line) => cell(line, field.key) })),
    ],
    rows: linesOf(visible, byDecades),
    row({ day, label }) {
      if (!day) return { key: label, className: "ledger-total is-decade" };
      const marks = { "data-dir-day": day.date, title: "Разбивка по городам", tabindex: 0 };
      const className = classes(weekdayIndex(day.date) >= 5 && "is-weekend");
      return {
        key: day.date,
        isToday: day.date === today,
        isDim: isEmptyDay(day),
        className,
        marks,
        drawer: drillHtml(day.date),
      };
    },
    totals: footOf(shown),
    isMatrix: true,
  })}${nothing}`;
}
