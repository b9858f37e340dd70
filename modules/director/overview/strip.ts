/** The tiles under the hero cards. */
import type { Html } from "../../../contracts/html";
import type { RailBlock } from "../../../contracts/layout";
import { dotted } from "../../../lib/dom/dotted";
import { html } from "../../../lib/dom/html";
import { unplannedText } from "../../../lib/domain/counts";
import { formatNumber } from "../../../lib/domain/money";
import { REFERRAL_PERCENT } from "../../../lib/domain/salary";
import { changeHtml, meterHtml, type Tile, tileHtml } from "../../../lib/screen/look/figures";
import { type Tone, toneClass } from "../../../lib/screen/look/tone";
import { percent } from "../../../lib/screen/rail-figures";
import { pluralize } from "../../../lib/text";
import { fmtPct, roubles } from "../format";
import { paceIn, type ShownMonth } from "./figures";

/**
 * Flattens the summary into one object so that the chips can destructure what they need. Later
 * spreads win: a name found both in the KPIs and in the forecast takes the forecast's value.
 * `forecastPct` is undefined when there is no positive plan, and the chips below read that as "no
 * plan", which is different from a plan done by 0%. `monthComplete` needs each listed day to lie
 * before today, so the month stays open on its last day; an empty list of days counts as complete.
 */
function stripDataOf(shown: ShownMonth) {
  const { summary, today } = shown;
  const { kpis, totals, days } = summary;
  const { monthPlan, forecastDonePct } = kpis.forecast;
  return {
    ...kpis,
    ...kpis.ratios,
    ...kpis.forecast,
    transfer: totals.transfer,
    regionalDirectorShare: totals.regionalDirectorShare,
    forecastPct: monthPlan > 0 ? forecastDonePct : undefined,
    monthComplete: days.every(({ date }) => date < today),
    oborotDelta: paceIn(shown, "oborot"),
  };
}

/**
 * Taken from the function itself, so a field added to `stripDataOf` reaches the chips without a
 * second declaration.
 */
type DirectorStripData = ReturnType<typeof stripDataOf>;
/**
 * `amount` is mandatory because `render` in `block` formats it as the default figure. The other
 * tile fields are optional and override that default or the block's title.
 */
type Chip = Partial<Tile> & { amount: number };

/**
 * Drops false and empty strings, which lets callers write `condition && text` without leaving a
 * stray separator.
 */
function noteOf(...parts: (string | false)[]): Html {
  return dotted(parts.filter(Boolean));
}

/**
 * The bounds are inclusive: 100 is good, 99 and 60 are info, 59 is copper.
 */
function forecastTone(done: number): Tone {
  if (done >= 100) return "good";
  return done >= 60 ? "info" : "copper";
}

/**
 * Compared with undefined and not tested for truth, because 0% of an existing plan must still draw
 * its meter.
 */
function progressHtml(done: number | undefined): Html | false {
  return done !== undefined && meterHtml({ value: done, of: 100, tone: forecastTone(done), size: "thin" });
}

/**
 * The first case that fits wins: the plan and its progress, then the count of days with revenue
 * when the forecast is not positive, then the month's sum.
 */
function turnoverNote(data: DirectorStripData): Html {
  const { monthPlan, forecastPct, monthForecast, monthComplete, avgDay, daysWithRevenue, unplannedCities } = data;
  if (forecastPct !== undefined)
    return noteOf(`план ${roubles(monthPlan)}`, `выполнено ${forecastPct}%`, unplannedText(unplannedCities));
  if (monthForecast <= 0) return noteOf(`дней с выручкой ${daysWithRevenue}`);
  // The same `monthForecast` is called the outcome once all days are past and a forecast before
  // that.
  const outcome = monthComplete ? `итог ${roubles(monthForecast)}` : `прогноз ${roubles(monthForecast)}`;
  return noteOf(outcome, avgDay > 0 && `средний день ${roubles(avgDay)}`);
}

function turnoverChip(data: DirectorStripData): Chip {
  const { oborot, forecastPct, oborotDelta } = data;
  // Stays false without a plan; a plan done by 0% still gets its badge.
  const done =
    forecastPct !== undefined &&
    html`<span class="change ${toneClass(forecastTone(forecastPct))}" title="Выполнение плана месяца (факт/план)">${forecastPct}%</span>`;
  // Null means there is no pace to show, while a change of 0 is still printed.
  const pace = oborotDelta !== null && html`<span title="К обороту прошлого месяца">${changeHtml(oborotDelta)}</span>`;
  return {
    icon: "banknote",
    amount: oborot,
    // Unmarked: the hero's turnover is highlighted for it.
    figure: roubles(oborot),
    change: [done, pace],
    body: progressHtml(forecastPct),
    note: turnoverNote(data),
  };
}

/**
 * One block serves both cases. With a plan the amount is the plan and the block's own title stays;
 * without one the amount is the forecast and the caption returned here replaces that title.
 */
function planChip(data: DirectorStripData): Chip {
  const { monthPlan, forecastPct, monthComplete, neededPerDay, monthForecast, avgDay, unplannedCities } = data;
  if (forecastPct === undefined) {
    const average = avgDay > 0 && `средний день ${roubles(avgDay)}`;
    const note = noteOf(monthComplete ? "итог месяца" : "ожидаемо по темпу", average);
    return { caption: "Прогноз месяца", icon: "trending-up", amount: monthForecast, note };
  }
  // The praise needs a finished month as well as the percentage: 104% in the middle of the month
  // shows the progress but not "план взят".
  const note = noteOf(
    `выполнено ${forecastPct}%`,
    unplannedText(unplannedCities),
    neededPerDay !== null && `чтобы догнать — ${roubles(neededPerDay)}/день`,
    monthComplete && forecastPct >= 100 && "план взят ✅",
  );
  return { icon: "target", amount: monthPlan, body: progressHtml(forecastPct), note };
}

/**
 * Turns a chip function into a rail block. `off` is only passed on with the block; `render` does
 * not look at it, so a block that is off still draws when asked.
 */
function block(
  key: string,
  title: string,
  chipOf: (data: DirectorStripData) => Chip | false,
  { off = false } = {},
): RailBlock<ShownMonth | undefined> {
  function render(shown: ShownMonth | undefined): Html {
    // The data is derived again at each render, so nothing is kept between two months.
    const chip = shown && chipOf(stripDataOf(shown));
    // Covers both a month that is not there yet and a chip function that answered false; either
    // way the block draws nothing.
    if (!chip) return html``;
    // The raw amount stands in the attribute beside the formatted text, keyed by block, for
    // example `strip.expense`.
    const figure = html`<span data-dirb-value-key="strip.${key}" data-dirb-value="${chip.amount}">${roubles(chip.amount)}</span>`;
    // The chip is spread last so that its own caption or figure wins. The turnover chip relies on
    // this to replace the marked figure with plain text.
    return tileHtml({ caption: title, figure, ...chip });
  }
  return { key, title, off, render };
}

const OFF = { off: true };

/**
 * Shares of turnover are computed only when turnover is above zero; otherwise the note falls back
 * to words. The regional director's chip vanishes at exactly 0, so a negative share is still
 * shown, while the daily average needs a value above 0.
 */
export const DIRB_STRIP_BLOCKS = [
  // The hero cards above say these two already.
  block("oborot", "Оборот за месяц", turnoverChip, OFF),
  block(
    "chistaya",
    "Чистая",
    ({ chistaya, oborot }) => ({
      icon: "wallet",
      tone: "good",
      amount: chistaya,
      note: oborot > 0 ? `${formatNumber(percent(chistaya, oborot))}% от оборота` : "после расходов и ЗП",
    }),
    OFF,
  ),
  block("addons", "Допродажи", ({ addonSales, addonSalary, addonCompany }) => ({
    icon: "package-plus",
    tone: "good",
    amount: addonSales,
    note: noteOf(`фотографам ${roubles(addonSalary)}`, `компании ${roubles(addonCompany)}`),
  })),
  block("margin", "Чистая после Дир", ({ chistayaAfterDir, marginAfterDir }) => ({
    caption: "После Дир",
    icon: "crown",
    tone: "teal",
    amount: chistayaAfterDir,
    note: `маржа ${fmtPct(marginAfterDir)}`,
  })),
  block("expense", "Общий расход", ({ totalExpense, oborot }) => ({
    icon: "layers",
    amount: totalExpense,
    note:
      oborot > 0 ? `${formatNumber(percent(totalExpense, oborot))}% оборота` : "АД + Расход + Бонус + Агронабор + Дир",
  })),
  block(
    "referral",
    "Агрессивный набор",
    (data) => ({ amount: data.referralBonus, note: `${REFERRAL_PERCENT} за приведённых на ПД` }),
    OFF,
  ),
  block("transfer", "Отправка", ({ transfer }) => ({
    icon: "send",
    tone: "teal",
    amount: transfer,
    note: "в кассу компании",
  })),
  block(
    "regionalDirector",
    "ЗП рег директора",
    ({ regionalDirectorShare: amount }) =>
      amount !== 0 && { icon: "badge-percent", tone: "warn", amount, note: "от чистой по включённым городам" },
  ),
  block("forecast", "План месяца", planChip),
  block(
    "ad",
    "Расход АД",
    ({ adExpense, oborot }) => ({
      icon: "megaphone",
      amount: adExpense,
      note: oborot > 0 ? `${percent(adExpense, oborot)}% оборота` : "реклама",
    }),
    OFF,
  ),
  // The rail's forecast says it.
  block(
    "avg",
    "Средние в день",
    ({ avgDay, avgChecksPerDay }) =>
      avgDay > 0 && {
        icon: "calculator",
        amount: avgDay,
        note: noteOf(
          avgChecksPerDay > 0 &&
            `${formatNumber(avgChecksPerDay)} ${pluralize(avgChecksPerDay, "чек", "чека", "чеков")}/день`,
          "по завершённым дням",
        ),
      },
    OFF,
  ),
  block("dir", "Дир-расход", ({ dirExpense }) => ({ icon: "briefcase", amount: dirExpense, note: "за месяц" }), OFF),
];
