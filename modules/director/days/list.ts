/** The month by day, and its decades. */
import type { DirectorDay, DirectorFigures, DirectorMonth } from "../../../contracts/director";
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html } from "../../../lib/dom/html";
import { classes } from "../../../lib/dom/marks";
import { decadeOf, WEEKDAYS_SHORT, weekdayIndex } from "../../../lib/domain/calendar";
import { dirShareField } from "../../../lib/domain/director";
import { formatNumber, sumOf } from "../../../lib/domain/money";
import { buttonHtml, chipHtml } from "../../../lib/screen/look/controls";
import { meterHtml } from "../../../lib/screen/look/figures";
import { type LedgerColumn, ledgerHtml } from "../../../lib/screen/look/ledger";
import { emptyHtml, panelGridHtml } from "../../../lib/screen/look/panels";
import type { Tone } from "../../../lib/screen/look/tone";
import { twoDigits } from "../../../lib/text";
import { roubles } from "../format";
import { dayOfMonth, isEmptyDay, partnerName } from "../overview/figures";

/**
 * All that the list needs for one paint. It owns no state: the open days and the choice to show
 * empty ones belong to the caller. drawerHtml may start a read, so it must be called for open days
 * only.
 */
interface DayList {
  summary: DirectorMonth;
  today: string;
  showsEmpty: boolean;
  open: ReadonlySet<string>;
  cityTitle(code: string): string;
  drawerHtml(day: DirectorDay): Html;
}

interface MoneyColumn {
  key: keyof DirectorFigures;
  label: string;
  tone?: Tone;
}

/**
 * The last range has no end because months differ in length.
 */
const DECADE_RANGES = ["1–10", "11–20", "21–…"] as const;

/**
 * Figures, an unclosed city or being today keep a day in the list whatever the switch says. The
 * switch adds past days only: with today at 2026-07-15, an empty 10th appears and an empty 20th
 * does not. ISO dates compare correctly as plain strings.
 */
export function shownDays({ summary, today, showsEmpty }: Pick<DayList, "summary" | "today" | "showsEmpty">) {
  // A day to come is not empty yet.
  return summary.days.filter(
    (day) => (showsEmpty && day.date < today) || !isEmptyDay(day) || day.openCities.length > 0 || day.date === today,
  );
}

/**
 * The month's split decides how many partner columns there are. Each key is both the field read
 * from a day and the name its total is found under, so the two must stay the same.
 */
function moneyColumns({ split }: DirectorMonth): MoneyColumn[] {
  return [
    { key: "adExpense", label: "Расход АД" },
    { key: "expense", label: "Расход" },
    { key: "bonus", label: "Бонус" },
    { key: "regionalDirectorShare", label: "Рег дир", tone: "violet" },
    { key: "transfer", label: "Отправка", tone: "teal" },
    ...split.partners.map(
      (partner): MoneyColumn => ({ key: dirShareField(partner.key), label: partnerName(partner), tone: "violet" }),
    ),
    { key: "dirExpense", label: "Дир" },
    { key: "net", label: "Чистая", tone: "good" },
  ];
}

function dateHtml({ date, openCities }: DirectorDay, { today, cityTitle }: DayList): Html {
  const unclosed =
    openCities.length > 0 &&
    html`<span class="chip tone-warn dirb-openday" title="Не закрыт: ${openCities.map(cityTitle).join(", ")}">⏳ ${openCities.length}</span>`;
  // Today's label takes the place of the unclosed mark, so that mark appears on other days only.
  return html`<b>${date.slice(8)}</b> <span class="muted">${WEEKDAYS_SHORT[weekdayIndex(date)]?.toLowerCase()}</span>
    ${date === today ? html`<span class="dirb-today">Сегодня</span>` : unclosed}`;
}

function columnsOf(list: DayList): LedgerColumn<DirectorDay>[] {
  const takings = list.summary.days.map(({ oborot }) => oborot).filter((amount) => amount > 0);
  // The 1 keeps the scale above zero in a month without takings, where a maximum over nothing
  // would be -Infinity.
  const peak = Math.max(1, ...takings);

  function turnoverHtml({ date, oborot }: DirectorDay): Html {
    // A best day needs at least three days with takings to compare. Today still counts towards the
    // peak but is not marked, so while today leads no row has the mark. Days that tie for the peak
    // each get it.
    const isBest = oborot === peak && takings.length >= 3 && date !== list.today;
    const mark = isBest && html`<span class="dirb-peak" title="Лучший день месяца">▲</span>`;
    return html`<span class="dirb-turnover">${mark}<span>${formatNumber(oborot)}</span>${meterHtml({ value: oborot, of: peak, tone: "muted" })}</span>`;
  }

  return [
    { key: "date", label: "День", cell: (day) => dateHtml(day, list) },
    { key: "oborot", label: "Оборот", isMain: true, isStrong: true, cell: turnoverHtml },
    ...moneyColumns(list.summary).map((column) => ({
      ...column,
      cell: (day: DirectorDay) => amountHtml(day[column.key]),
    })),
  ];
}

/**
 * A field that the day does not have counts as 0 and shows the same dash.
 */
function amountHtml(amount = 0): HtmlValue {
  if (amount === 0) return html`<span class="is-nil">—</span>`;
  return amount < 0 ? html`<span class="is-neg">${formatNumber(amount)}</span>` : formatNumber(amount);
}

function toolsHtml(list: DayList): Html {
  // This must agree with toggleAllDays, which folds only when no shown day is closed. Days hidden
  // by the switch do not count.
  const areAllOpen = shownDays(list).every(({ date }) => list.open.has(date));
  // The difference is what the switch would add, whichever way it stands now: 20 days with empties
  // and 14 without give 6. At 0 the button is left out.
  const emptyCount = shownDays({ ...list, showsEmpty: true }).length - shownDays({ ...list, showsEmpty: false }).length;
  const folding = areAllOpen
    ? { label: "Свернуть все", icon: "chevrons-up" }
    : { label: "Развернуть все", icon: "chevrons-down" };
  const empties = list.showsEmpty
    ? { label: "Скрыть пустые", icon: "eye-off" }
    : { label: `Пустые дни · ${emptyCount}`, icon: "eye" };
  return html`${buttonHtml({ ...folding, kind: "quiet", isSmall: true, marks: { "data-dirb-expand-all": true } })}${
    emptyCount > 0 &&
    buttonHtml({ ...empties, kind: "quiet", isSmall: true, marks: { "data-dirb-toggle-empty": true } })
  }`;
}

export function dayListHtml(list: DayList): Html {
  const { summary, today, open } = list;
  // Also true of a month with no days at all.
  if (summary.days.every(isEmptyDay))
    return html`<div class="panel">${emptyHtml({ icon: "calendar", title: "Нет данных за месяц" })}</div>`;
  // The totals are formatted here and matched to columns by key. The date member is added last, so
  // the word «Итого» lands in the day column.
  const totals = Object.entries(summary.totals).map(([key, amount]) => [key, formatNumber(amount)]);
  return ledgerHtml({
    label: "Дни месяца",
    tools: toolsHtml(list),
    columns: columnsOf(list),
    rows: shownDays(list),
    // The drawer is built for open days alone, because building one starts a read when the day has
    // no finance yet.
    row(day) {
      const { date } = day;
      // The 11th and the 21st are the first days of the second and third decades.
      const isDecadeEdge = [11, 21].includes(dayOfMonth(date));
      return {
        key: date,
        isToday: date === today,
        isDim: isEmptyDay(day),
        className: classes("dirb-trow", weekdayIndex(date) >= 5 && "is-weekend", isDecadeEdge && "is-dec-edge"),
        marks: { "data-date": date },
        drawer: open.has(date) && list.drawerHtml(day),
        drawerLabel: open.has(date) ? `Скрыть итоги городов за ${date}` : `Показать итоги городов за ${date}`,
      };
    },
    totals: [{ ...Object.fromEntries(totals), date: "Итого" }],
    totalsOnTop: true,
    opens: "data-dirb-toggle",
    editedAs: "dir-days",
  });
}

export function decadesHtml({ month, days }: DirectorMonth, today: string): Html {
  // In the running month, decades after today's are dimmed: on the 15th the second is under way
  // and the third is to come. For any other month infinity makes both comparisons false, so no
  // card is marked.
  const running = today.startsWith(month) ? Number(decadeOf(today)) : Number.POSITIVE_INFINITY;
  const cards = DECADE_RANGES.map((range, index) => {
    const decade = index + 1;
    // The sums take in all of the decade's days, even those the list hides. decadeOf gives a
    // string, hence the conversion.
    const own = days.filter(({ date }) => decadeOf(date) === String(decade));
    return html`<section class="${classes("card dirb-decade", decade > running && "is-future")}">
      <h3 class="caption"><span>Декада ${twoDigits(decade)} · ${range}</span>${decade === running && chipHtml("идёт", "info")}</h3>
      <strong class="figure">${roubles(sumOf(own, ({ oborot }) => oborot))}</strong>
      <span class="note">чистыми ${roubles(sumOf(own, ({ net }) => net))}</span>
    </section>`;
  });
  return panelGridHtml(cards, 220);
}
