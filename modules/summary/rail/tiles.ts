/** The rail's figures of the month. */
import { formatNumber, sumOf } from "../../../lib/domain/money";
import { REFERRAL_PERCENT } from "../../../lib/domain/salary";
import type { Tone } from "../../../lib/screen/look/tone";
import { money } from "../../../lib/screen/rail-figures";
import type { Figures, Month } from "../month/model";
import { percentText } from "../percent";

/**
 * What each tile is given to work out its figure and foot; `total` holds the month's sums, in the
 * same fields as a day.
 */
export interface MonthView {
  month: Month;
  total: Figures;
  hasRegionalDirector: boolean;
}

interface Described {
  key: string;
  tone: Tone;
  icon: string;
  label: string;
  /** In the editor's list. */
  description: string;
  foot(view: MonthView): string;
}

/** Its figure is the sum of the days, which a press lists. */
export interface SummedKpi extends Described {
  /**
   * Has to yield something that can be added up, since the tile's figure, its sparkline and the
   * list of days all rest on it.
   */
  pick(day: Figures): number;
  isCount?: boolean;
}

/** Has a figure for the month only. */
interface DerivedKpi extends Described {
  /**
   * Finished text, because a ratio or an average cannot be had by adding up days.
   */
  value(view: MonthView): string;
  /**
   * Need not be in the unit of `value`: it gives the sparkline a daily number to draw.
   */
  spark(day: Figures): number;
}

/**
 * The two are told apart by the presence of `pick`, so a derived tile must not have one.
 */
export type Kpi = SummedKpi | DerivedKpi;

/** «3 Ш, 2 ПРО», the most numerous first. */
function levelSummary(levels: Readonly<Record<string, number>>): string {
  // `{ "0": 4, "ПРО": 2, "Ш": 3 }` gives «3 Ш, 2 ПРО»: level "0" and the unnamed one are skipped.
  // The space inside each pair does not break, so a count stays with its level. Nothing left gives
  // an empty string, for which the foot of the exits has a word ready.
  return Object.entries(levels)
    .filter(([level, count]) => count > 0 && level !== "0" && level !== "")
    .sort(([, one], [, other]) => other - one)
    .map(([level, count]) => `${count}\u00a0${level}`)
    .join(", ");
}

/** As in «Анализ»: add-on sales are in no exit's takings. */
export function perExit({ baseSum, exits }: Figures): number {
  // Without exits the answer is 0 and not a division by zero. Takings of 10000 over 3 exits give
  // 3333.
  return exits > 0 ? Math.round(baseSum / exits) : 0;
}

/** Before the first day has ended nothing is known of one. */
export function averageText({ totals: { average } }: Month): string {
  return average.sum > 0 ? money(average.sum) : "—";
}

/**
 * In a month without turnover this reads 0%, through `wholePercent`.
 */
function ofTurnover(part: number, { sum }: Figures): string {
  return `${percentText(part, sum)}% от оборота`;
}

/** Shown until a person chooses otherwise. */
export const SUMMARY_KPIS: readonly Kpi[] = [
  {
    key: "sum",
    tone: "info",
    icon: "banknote",
    label: "Оборот за месяц",
    description: "Сбор смен вместе с допродажами",
    pick: (day) => day.sum,
    foot: ({ month }) => `Ср/день ${averageText(month)} · по завершённым дням`,
  },
  {
    key: "net",
    tone: "good",
    icon: "wallet",
    label: "Чистая касса",
    description: "Оборот без зарплат, бонусов и расхода",
    pick: (day) => day.net,
    foot: ({ total }) => ofTurnover(total.net, total),
  },
  {
    key: "expense",
    tone: "bad",
    icon: "trending-down",
    label: "Расход",
    description: "Все траты вместе с рекламой",
    // The two fields do not overlap: 700 of other costs and 300 of advertising make 1000. The foot
    // names both parts, and the extra tiles «adexp» and «expother» show each alone.
    pick: (day) => day.expense + day.adExpense,
    foot: ({ total }) => `Расход Ад ${money(total.adExpense)} · прочее ${money(total.expense)}`,
  },
  {
    key: "salary",
    tone: "warn",
    icon: "users",
    label: "ЗП + бонусы",
    description: "Все начисления за смены",
    // The foot names three of these four parts; `photoSalary` is left out there, so the amounts in
    // the foot need not add up to the figure.
    pick: (day) => day.photoSalary + day.traineeSalary + day.referralBonus + day.bonus,
    foot: ({ total }) =>
      `Стажёры ${money(total.traineeSalary)} · агронабор ${money(total.referralBonus)} · бонус ${money(total.bonus)}`,
  },
  {
    key: "transfer",
    tone: "teal",
    icon: "send",
    label: "Отправка",
    description: "Что город отправляет компании",
    pick: (day) => day.transfer,
    // The director's share is named only where `hasRegionalDirector` holds, so other cities do not
    // see an empty amount.
    foot: ({ total, hasRegionalDirector }) =>
      hasRegionalDirector
        ? `Регионал ${money(total.regional)} · Рег дир ${money(total.regionalDirectorShare)}`
        : `Регионал ${money(total.regional)}`,
  },
  {
    key: "exits",
    tone: "muted",
    icon: "user-check",
    label: "Выходы за месяц",
    description: "Число смен и сегодняшний состав",
    isCount: true,
    // Goes with `isCount`, by which `formatOf` prints a plain number and not money.
    pick: (day) => day.exits,
    // When no level can be named, the word «состав» stands in, so the line does not end in a bare
    // dot.
    foot: ({ month: { today } }) =>
      today.exits > 0 ? `Сегодня ${today.exits} · ${levelSummary(today.levels) || "состав"}` : "Сегодня выходов нет",
  },
];

/**
 * Hidden until ticked, because the default set in the layout takes its tiles from `SUMMARY_KPIS`
 * alone.
 */
const SUMMARY_KPI_EXTRA: readonly Kpi[] = [
  {
    key: "regional",
    tone: "violet",
    icon: "split",
    label: "Регионал за месяц",
    description: "Начислено регионалу",
    pick: (day) => day.regional,
    foot: ({ total }) => ofTurnover(total.regional, total),
  },
  {
    key: "regionalDirector",
    tone: "warn",
    icon: "badge-percent",
    label: "Рег дир за месяц",
    description: "Доля рег директора",
    pick: (day) => day.regionalDirectorShare,
    // Measured against the net, while the regional's tile measures against the turnover; the two
    // percentages cannot be compared or added.
    foot: ({ total }) => `${percentText(total.regionalDirectorShare, total.net)}% чистой`,
  },
  {
    key: "adexp",
    tone: "bad",
    icon: "megaphone",
    label: "Расход Ад",
    description: "Только реклама",
    pick: (day) => day.adExpense,
    foot: ({ total }) => ofTurnover(total.adExpense, total),
  },
  {
    key: "expother",
    tone: "bad",
    icon: "receipt",
    label: "Прочий расход",
    description: "Без рекламы",
    pick: (day) => day.expense,
    foot: () => "Без рекламы",
  },
  {
    key: "avgcheck",
    tone: "info",
    icon: "calculator",
    label: "За выход",
    description: "Сбор ÷ выходы",
    // The month's takings over the month's exits, not the mean of daily averages. Days of 1000
    // with 1 exit and 1000 with 3 give 2000 ÷ 4 = 500, where averaging 1000 and 333 would give
    // 667.
    value: ({ total }) => money(perExit(total)),
    spark: (day) => day.baseSum,
    foot: () => "Сбор ÷ выходы",
  },
  {
    key: "avgday",
    tone: "info",
    icon: "calendar",
    label: "Оборот в день",
    description: "В среднем за день со сбором",
    // The same text as in the foot of the turnover, so the two tiles agree, down to the dash when
    // there is no average yet.
    value: ({ month }) => averageText(month),
    spark: (day) => day.sum,
    foot: () => "по завершённым дням",
  },
  {
    key: "activedays",
    tone: "good",
    icon: "calendar-check",
    label: "Активных дней",
    description: "Дни, в которые был сбор",
    value: ({ month }) => formatNumber(month.activeDayCount),
    // Either 1 or 0, so the sparkline shows which days had takings and not how much.
    spark: (day) => (day.sum > 0 ? 1 : 0),
    foot: ({ month }) => `из ${month.days.length} дней месяца`,
  },
  {
    key: "bonus",
    tone: "warn",
    icon: "gift",
    label: "Бонусы",
    description: "Бонусы фотографам",
    // This tile and the next two show parts of the salary tile. Shown together, their amounts must
    // not be added to it.
    pick: (day) => day.bonus,
    foot: () => "Бонусы фотографам",
  },
  {
    key: "trainee",
    tone: "warn",
    icon: "graduation-cap",
    label: "ЗП стажёров",
    description: "Только стажировщикам",
    pick: (day) => day.traineeSalary,
    foot: () => "Только стажировщикам",
  },
  {
    key: "referral",
    tone: "warn",
    icon: "user-round-plus",
    label: "Агрессивный набор",
    description: `${REFERRAL_PERCENT} за приведённых на ПД`,
    pick: (day) => day.referralBonus,
    foot: () => `${REFERRAL_PERCENT} за приведённых на ПД`,
  },
  {
    key: "margin",
    tone: "good",
    icon: "percent",
    label: "Маржа",
    description: "Чистая ÷ оборот",
    // A net of 300 out of 1000 gives 30%, and a loss keeps its minus: −120 gives −12%.
    value: ({ total }) => `${percentText(total.net, total.sum)}%`,
    // Draws the net as an amount, so a big day stands out even if its margin is thin.
    spark: (day) => day.net,
    foot: () => "Чистая ÷ оборот",
  },
];

/**
 * The order here is that of the tiles in the rail and of their lines in the editor.
 */
export const ALL_SUMMARY_KPIS: readonly Kpi[] = [...SUMMARY_KPIS, ...SUMMARY_KPI_EXTRA];

export function isSummed(kpi: Kpi): kpi is SummedKpi {
  return "pick" in kpi;
}

export function formatOf({ isCount }: SummedKpi): (value: number) => string {
  return isCount ? formatNumber : money;
}

/**
 * Added up from the days and not read from `view.total`, so the figure always equals the sum of
 * the list under the tile: days of 100, 0 and −30 give 70.
 */
export function figureOf(kpi: Kpi, view: MonthView): string {
  return isSummed(kpi) ? formatOf(kpi)(sumOf(view.month.days, kpi.pick)) : kpi.value(view);
}
