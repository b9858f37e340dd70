// «Деньги»: the goal, the month before, where the takings go, the checks and the records.

import type { AnalysisInsights, ComparedPeriod } from "../../../contracts/analysis";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { dayAndMonth, monthLabelRu } from "../../../lib/domain/calendar";
import { daysText } from "../../../lib/domain/counts";
import { formatDayShort } from "../../../lib/domain/dates";
import { formatNumber, sumOf } from "../../../lib/domain/money";
import { rankedBarsHtml } from "../../../lib/screen/charts/ranked";
import { factsHtml, meterHtml } from "../../../lib/screen/look/figures";
import { panelHtml } from "../../../lib/screen/look/panels";
import { currencySign } from "../../../lib/screen/money-field";
import { moneyText } from "../days/words";
import { goalCaption, goalTone } from "../month/insights";
import type { MonthSheet } from "../month/sheet";
import type { MonthStats } from "../month/stats";

/**
 * Two thresholds are checked in turn: `goal`, the plans of the days, and `target`, the plan of the
 * month. With 900 done, a goal of 800 and a target of 1000, the text says that 100 is left to the
 * month's plan.
 */
function outlook({ goal, done, target, needPerDay, daysLeft }: AnalysisInsights["monthGoal"]): string {
  if (done >= goal)
    return done >= target
      ? "Цель месяца уже взята 🎉"
      : `Планы дней взяты, до плана на месяц осталось ${moneyText(target - done)}`;
  // Null means that no daily amount to catch up is given; the text then depends on whether any
  // days are left.
  if (needPerDay !== null)
    return `Чтобы догнать — нужно ${moneyText(needPerDay)}/день (осталось ${daysText(daysLeft)})`;
  return daysLeft > 0 ? "По прогнозу планы будут взяты" : "Месяц закончился";
}

/**
 * Without a goal above zero there is nothing to measure against, and the panel is left out.
 */
export function goalHtml(insights: AnalysisInsights): Html | false {
  const { goal, done, pct } = insights.monthGoal;
  return (
    goal > 0 &&
    panelHtml({
      title: goalCaption(insights),
      icon: "target",
      note: html`<b>${formatNumber(pct)}%</b>`,
      body: html`<p class="figure-line"><strong class="figure">${moneyText(done)}</strong><span class="note">оборота из ${moneyText(goal)}</span></p>
        ${meterHtml({ value: pct, of: 100, tone: goalTone(insights) })}
        <p class="note">${outlook(insights.monthGoal)}</p>`,
    })
  );
}

/**
 * One row of the comparison. `of` picks the value from a period and gives null where there is
 * none; `format` is then not called, and a dash is written.
 */
type Figure = readonly [
  label: string,
  of: (period: ComparedPeriod) => number | null,
  format: (value: number) => string,
];

function comparedHtml([label, of, format]: Figure, current: ComparedPeriod, previous: ComparedPeriod): Html {
  const [now, before] = [of(current), of(previous)];
  const written = (value: number | null) => (value === null ? "—" : format(value));
  // Without exits in the previous period there is no base: its takings of 0 would otherwise turn
  // any sum into a rise. The values themselves are still written, and just the arrow gives way to
  // words.
  const change = now === null || before === null || !previous.exits ? null : now - before;
  const mark =
    change === null
      ? html`<span class="muted">нет базы</span>`
      : change > 0
        ? html`<span class="tone-good" role="img" aria-label="выше">▲</span>`
        : change < 0
          ? html`<span class="tone-bad" role="img" aria-label="ниже">▼</span>`
          : "=";
  return html`<tr><th scope="row">${label}</th><td><b>${written(now)}</b></td><td>${written(before)}</td><td>${mark}</td></tr>`;
}

/**
 * "2026-07-05" is cut to "2026-07", and of its label the first word is kept.
 */
const nameOfMonth = (date: string) => monthLabelRu(date.slice(0, 7)).split(" ")[0] ?? "";
const periodText = ({ from, to }: ComparedPeriod) => `${dayAndMonth(from)} — ${dayAndMonth(to)}`;

export function comparisonHtml({ comparison, currencyCode }: AnalysisInsights): Html | false {
  if (!comparison) return false;
  const { current, previous, isPartial } = comparison;
  const [month, before] = [nameOfMonth(current.from), nameOfMonth(previous.from)];
  const sign = currencySign(currencyCode);
  // The order here is the order of the rows. Takings per exit are null when there were no exits,
  // which avoids dividing by zero.
  const figures: Figure[] = [
    ["Сбор", ({ revenue }) => revenue, moneyText],
    [`${sign}/учтённый час`, ({ timeCoverage }) => timeCoverage.rate, moneyText],
    [`${sign}/выход`, ({ revenue, exits }) => (exits > 0 ? revenue / exits : null), moneyText],
    ["Выходы", ({ exits }) => exits, formatNumber],
  ];
  return panelHtml({
    title: "Месяц к месяцу",
    icon: "git-compare",
    note: html`<span>${month}</span> <span>против</span> <span>${before}</span>`,
    body: html`<table class="insights-months"><thead><tr><td></td><th scope="col">${month}</th><th scope="col">${before}</th><td></td></tr></thead>
      <tbody>${figures.map((figure) => comparedHtml(figure, current, previous))}</tbody></table>
      <p class="note">${periodText(current)} против ${periodText(previous)}. ${
        isPartial ? "Одинаковый завершённый период; текущий день исключён." : "Завершённые периоды."
      } Часовая ставка учитывает только выходы с надёжным временем.</p>`,
  });
}

/** Whole per cent that add up to 100, unless pay and cash already exceed it. */
export function sharesOf({ takings, pay, net }: Pick<MonthStats, "takings" | "pay" | "net">) {
  // Pay and cash are rounded on their own, and the rest takes up the difference: 100 and 100 out
  // of 300 give 33, 33 and 34. `takings` must not be 0, or the shares are not numbers; the caller
  // sees to that.
  const [ofPay, ofCash] = [Math.round((pay / takings) * 100), Math.round((net / takings) * 100)];
  return { pay: ofPay, rest: Math.max(0, 100 - ofPay - ofCash), cash: ofCash };
}

/** The net also holds what add-on sales have brought, so they belong to the whole. */
export function economyHtml({ addonCompany }: MonthSheet, { takings, pay, net }: MonthStats): Html | false {
  // Tested before add-on sales are added, so a month that has brought nothing but those shows no
  // economy.
  if (takings <= 0) return false;
  // With takings of 900, add-ons of 100, pay of 400 and a net of 450 the shares are 40, 45 and a
  // rest of 15. Measured against 900 alone they would be 44, 50 and 6, and the other expenses
  // would look too small.
  const shares = sharesOf({ takings: takings + addonCompany, pay, net });
  return panelHtml({
    title: "Экономика месяца",
    icon: "wallet",
    note: "куда уходит сбор · в сумме 100%",
    body: rankedBarsHtml({
      of: 100,
      format: (share) => `${formatNumber(share)}%`,
      rows: [
        { label: "ЗП фотографов", value: shares.pay, note: moneyText(pay), tone: "info" },
        { label: "стаж · расходы", value: shares.rest, tone: "muted" },
        { label: "остаётся в кассе", value: shares.cash, note: moneyText(net), tone: "good" },
      ],
    }),
    foot: addonCompany
      ? `Сбор месяца ${moneyText(takings)} + допродажи ${moneyText(addonCompany)} = ЗП + прочие расходы + касса`
      : `Сбор месяца ${moneyText(takings)} = ЗП + прочие расходы + касса`,
  });
}

const FEWEST_CHECKS = 10;
/** From here on the mean tells more about the few large checks than about a usual one. */
const RAISED = 1.4;

export function checkSizesHtml({ checks, currencyCode }: AnalysisInsights): Html | false {
  const { buckets, median, avg } = checks;
  // Counts the checks, not the buckets. The minimum below also keeps this number from being 0
  // where the percentages are divided by it.
  const count = sumOf(buckets, ({ n }) => n);
  if (count < FEWEST_CHECKS) return false;
  // With a median of 1000 a mean of 1500 earns the remark, and one of 1300 does not. If either is
  // null, there is nothing to compare.
  const isRaised = median !== null && avg !== null && avg > median * RAISED;
  return panelHtml({
    title: "Из чего состоит касса",
    icon: "layers",
    isWide: true,
    note: `чеки по размеру, ${currencySign(currencyCode)}`,
    body: rankedBarsHtml({
      tone: "info",
      rows: buckets.map(({ label, n, sum }) => ({
        label: typed(label),
        value: n,
        text: `${formatNumber(n)} шт`,
        note: `${Math.round((n / count) * 100)}% · ${moneyText(sum)}`,
      })),
    }),
    foot:
      median !== null &&
      html`<span>Медианный чек <b>${moneyText(median)}</b>${isRaised && " — средний тянут вверх крупные чеки"}</span>`,
  });
}

/**
 * One record is enough for the panel: its line is shown and the other is left out. The closing
 * words concern the month's record and need `bestMonth`.
 */
export function recordsHtml({ records, year, month }: AnalysisInsights): Html | false {
  const { bestDay, bestMonth } = records;
  if (!bestDay && !bestMonth) return false;
  // A month that is not in the year's list counts as 0, so the whole record is still to be
  // reached.
  const takings = year.find((each) => each.month === month)?.rev ?? 0;
  // A record of 500 000 and takings of 420 000 leave 80 000 to go. At 0 or below, the month has
  // drawn level with the record or passed it, and is announced as the record itself.
  const gap = (bestMonth?.rev ?? 0) - takings;
  return panelHtml({
    title: "Рекорды города",
    icon: "crown",
    note: "за всю историю",
    body: factsHtml([
      ...(bestDay ? [["Лучший день", `${formatDayShort(bestDay.date)} · ${moneyText(bestDay.rev)}`] as const] : []),
      ...(bestMonth
        ? [["Лучший месяц", `${monthLabelRu(bestMonth.month)} · ${moneyText(bestMonth.rev)}`] as const]
        : []),
    ]),
    foot:
      bestMonth !== null &&
      (gap > 0
        ? `До рекорда месяца осталось ${moneyText(gap)}`
        : html`<span class="tone-good">🏆 Этот месяц — уже РЕКОРДНЫЙ!</span>`),
  });
}
