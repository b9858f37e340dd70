/*
 * Draws the month as a ledger: a row for each active day, a totals row on top, and a drawer inside
 * the days that are open. ledgerViewHtml reads the open days and the working date from the region,
 * while columnsOf and totalsOf supply cells under the same column keys. Both put
 * regionalSalaryTotal in place of the summary's regionalShare, so rows and total come from one
 * source. Nothing here changes state; a click is handled elsewhere through the data attributes.
 */
import type { Html } from "../../../contracts/html";
import type {
  RegionalDayFinance,
  RegionalFinance,
  RegionalRecord,
  RegionalShift,
  RegionalSummary,
} from "../../../contracts/regional";
import { type HtmlValue, html } from "../../../lib/dom/html";
import { WEEKDAYS_SHORT, weekdayIndex } from "../../../lib/domain/calendar";
import { formatNumber } from "../../../lib/domain/money";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { type LedgerColumn, ledgerHtml } from "../../../lib/screen/look/ledger";
import { emptyHtml } from "../../../lib/screen/look/panels";
import type { Tone } from "../../../lib/screen/look/tone";
import { currencySign } from "../../../lib/screen/money-field";
import type { Region } from "../context";
import { money, regionSize } from "../format";
import { regionalSalaryTotal } from "../payments/lookups";
import { activeDays, ledgerCurrency } from "./days";
import { drawerHtml } from "./drawer";

/**
 * The order is the order of the columns. The totals row is built from the same keys, so a figure
 * added here gets both its day cells and its total.
 */
const FIGURES: readonly [key: keyof RegionalFinance, label: string, tone?: Tone][] = [
  ["photoSalary", "ЗП фото"],
  ["traineeSalary", "ЗП стаж."],
  ["bonus", "Бонус"],
  ["expense", "Расход"],
  ["adExpense", "Расх. АД"],
  ["net", "Чистая", "good"],
  ["adminShare", "Админ"],
  ["regionalShare", "Регионал", "violet"],
  ["regionalDirectorShare", "Рег дир", "violet"],
  ["transfer", "Отправка", "teal"],
];

/** The ledger is in one currency, which the cards above it name. Kopecks stand only where there are some. */
function figure(amount: number | null | undefined): HtmlValue {
  // Zero is a figure here and is written as one; only a missing amount becomes a dash. Day cells
  // turn zero into a dash before they get this far, so a zero shows mostly in the totals.
  return typeof amount === "number" ? formatNumber(amount) : "—";
}

function notedHtml(amount: HtmlValue, note: HtmlValue, hint?: string): Html {
  return html`<span class="region-noted"${hint && html` title="${hint}"`}><span data-live>${amount}</span>${note && html`<small>${note}</small>`}</span>`;
}

/** The turnover, and under it what add-on sales brought. */
function turnoverHtml({ oborot, baseOborot, addonSales }: RegionalFinance, currency: string): Html {
  // Without a base of its own the turnover is split by subtraction: 1200 with 200 of add-on sales
  // leaves 1000. With no add-on sales the hint is undefined, which drops both the tooltip and the
  // small line.
  const base = money(baseOborot ?? oborot - addonSales, currency);
  const hint = addonSales === 0 ? undefined : `сбор ${base} · доп ${money(addonSales, currency)}`;
  return notedHtml(html`<b>${figure(oborot)}</b>`, hint && `доп ${figure(addonSales)}`, hint);
}

/** Referral bonuses and penalties have no column of their own, and the row must add up to its net and its transfer. */
function sumHtml(figures: RegionalFinance, key: keyof RegionalFinance, amount = figures[key]): HtmlValue {
  // The amount can be passed apart from the figures because a day's regionalShare is not the one
  // in its own record. The notes still come from the figures, and only under net and transfer.
  const { referralBonus, penalty } = figures;
  if (key === "net" && referralBonus) return notedHtml(figure(amount), `агронабор ${figure(referralBonus)}`);
  if (key === "transfer" && penalty) return notedHtml(figure(amount), `штраф ${figure(penalty)}`);
  return html`<span data-live>${figure(amount)}</span>`;
}

/** Sent of those that there are, and how many have a receipt. Unknown while the month's marks are not read. */
function statusHtml({ transfers }: RegionalRecord, date: string): HtmlValue {
  // A missing list means the marks were not read, while an empty one gives 0/0. Marks without
  // amount, sending or receipt are not counted: of four marks on a date, one of them blank, two
  // sent and one with a receipt, the cell says 2/3 and 1.
  if (!transfers) return "—";
  const marks = transfers.filter((mark) => mark.date === date && (mark.amount || mark.sent || mark.receipt));
  const count = (has: (mark: (typeof marks)[number]) => unknown) => marks.filter(has).length;
  return html`<span class="region-status" data-live>${count(({ sent }) => sent)}/${marks.length} <small>${count(({ receipt }) => receipt)} чек.</small></span>`;
}

function dayHtml(date: string): Html {
  // Expects a date written as year, month and day: "2026-07-05" is cut to "05", and Number drops
  // the leading zero.
  return html`${Number(date.slice(8))} <span class="muted">${WEEKDAYS_SHORT[weekdayIndex(date)]?.toLowerCase()}</span>`;
}

function columnsOf(regional: RegionalRecord, currency: string): LedgerColumn<RegionalDayFinance>[] {
  // The regional manager's share is asked for by currency and date; the other keys are read
  // straight from the day.
  const amountOf = (day: RegionalDayFinance, key: keyof RegionalFinance) =>
    key === "regionalShare" ? regionalSalaryTotal(regional, currency, day.date) : day[key];
  return [
    { key: "date", label: "День", cell: ({ date }) => dayHtml(date) },
    { key: "oborot", label: "Оборот", isMain: true, cell: (day) => turnoverHtml(day, currency) },
    { key: "exits", label: "Вых.", cell: ({ exits }) => html`<span data-live>${exits}</span>` },
    ...FIGURES.map(
      ([key, label, tone]): LedgerColumn<RegionalDayFinance> => ({
        key,
        label,
        tone,
        // Nothing is a dash, so that the eye finds what there is.
        cell: (day) => (amountOf(day, key) ? sumHtml(day, key, amountOf(day, key)) : "—"),
      }),
    ),
    { key: "status", label: "Статус", cell: ({ date }) => statusHtml(regional, date) },
    {
      key: "cities",
      label: "Города",
      // Counts the cities that have a finance entry for the date, even if its amounts are zero.
      cell: ({ date }) => regional.summary?.byCity.filter(({ dailyFinance }) => dailyFinance[date]).length ?? 0,
    },
  ];
}

function totalsOf(regional: RegionalRecord, totals: RegionalFinance, currency: string): Record<string, HtmlValue> {
  // Called without a date, unlike in the day cells, so that it covers the month. The copy leaves
  // the summary's own totals untouched.
  const sums = { ...totals, regionalShare: regionalSalaryTotal(regional, currency) };
  return {
    date: "Итого",
    oborot: turnoverHtml(totals, currency),
    exits: totals.exits,
    ...Object.fromEntries(FIGURES.map(([key]) => [key, sumHtml(sums, key)])),
    cities: regionSize(regional),
  };
}

export function ledgerViewHtml(
  region: Region,
  regional: RegionalRecord,
  month: RegionalSummary,
  drawn: ReadonlySet<RegionalShift>,
): Html {
  const { summary, mixedCurrency } = regional;
  if (!summary) return html``;
  const { openDays } = region;
  const { date: chosen } = region.selected();
  const [days, currency] = [activeDays(summary), ledgerCurrency(regional)];
  // This must stay the same test as in toggleAll, or the button would announce the opposite of
  // what it does. The length check matters because `every` is true for an empty list.
  const areAllOpen = days.length > 0 && days.every(({ date }) => openDays.has(date));
  const tools = html`
    ${buttonHtml({ label: areAllOpen ? "Свернуть все" : "Развернуть все", icon: "chevrons-up-down", kind: "quiet", marks: { "data-reg-expand-days": true } })}
    <label class="region-date"><span class="note">Рабочая дата</span><input class="input" type="date" data-date-filter value="${chosen}" data-reg-date></label>
    <p class="note region-hint">${
      mixedCurrency
        ? `Строки и итог — только города с валютой ${currencySign(currency)}. Остальные — внутри дня и в карточках.`
        : "Раскрой день: внутри города доступны план, отправка, чек и выходы сотрудников."
    }</p>`;
  // isToday follows the chosen working date, which need not be the calendar's today; the summary
  // view scrolls to that row on entering. A drawer is built only for an open day.
  return html`${ledgerHtml({
    label: "Сводные региона",
    columns: columnsOf(regional, currency),
    rows: days,
    row: ({ date }) => ({
      key: date,
      isToday: date === chosen,
      drawer: openDays.has(date) && drawerHtml(region, regional, month, { date, drawn }),
      marks: { "data-reg-summary-date": date },
    }),
    totals: [totalsOf(regional, summary.totals, currency)],
    totalsOnTop: true,
    opens: "data-reg-toggle-day",
    tools,
  })}
  ${!days.length && html`<div class="panel">${emptyHtml({ icon: "calendar-days", title: "За месяц пока нет финансовых дней." })}</div>`}`;
}
