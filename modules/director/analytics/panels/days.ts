// How the days of the month went.
import type { DirectorDay } from "../../../../contracts/director";
import type { Html } from "../../../../contracts/html";
import { dotted } from "../../../../lib/dom/dotted";
import { html } from "../../../../lib/dom/html";
import {
  datesOfMonth,
  dayAndMonth,
  dayWithWeekday,
  MONTHS_GENITIVE,
  monthLabelRu,
  WEEKDAYS_SHORT,
  weekdayIndex,
} from "../../../../lib/domain/calendar";
import { changePct, comparedMonths } from "../../../../lib/domain/compared";
import { legendHtml, placeholderHtml } from "../../../../lib/screen/charts/frame";
import { monthHeatHtml } from "../../../../lib/screen/charts/heat";
import { type LineSeries, lineChartHtml } from "../../../../lib/screen/charts/line";
import { rankedBarsHtml } from "../../../../lib/screen/charts/ranked";
import { factsHtml } from "../../../../lib/screen/look/figures";
import { roubles } from "../../format";
import { dayOfMonth } from "../../overview/figures";
import { daysWithTakings, forecastCorridor, runningTotals, sumOfDays, weekdayMean } from "../day-figures";
import { type Analytics, isRunning, lastFactDay, previousOf } from "../model";
import { analyticsPanelHtml, NO_TAKINGS, NOTHING_FINISHED, signOf } from "./frame";

const NO_WORKED_DAYS = "За месяц ещё нет дней со сбором";
const MEDALS = ["🥇", "🥈", "🥉"];

/**
 * One decimal, kept even when it is zero: 12 000 000 gives 12,0 and 12 340 000 gives 12,3. Both
 * ends of the corridor so have the same form.
 */
function millions(amount: number): string {
  return (amount / 1_000_000).toLocaleString("ru-RU", { minimumFractionDigits: 1, maximumFractionDigits: 1 });
}

export function trajectoryHtml(model: Analytics): Html | undefined {
  const { month, summary } = model;
  if (!summary) return undefined;
  const head = {
    title: "Траектория месяца",
    icon: "route",
    help: "Кумулятивный сбор по дням: зелёная — этот месяц, серая пунктирная — прошлый, синяя — равномерный темп к плану. Видно, обгоняем ли мы прошлый месяц и успеваем ли к плану.",
    note: monthLabelRu(month),
  };
  // Gives markup only when no day has takings, and nothing otherwise. Returning here keeps the
  // chart below from being drawn as a flat line at zero.
  const placeholder = placeholderHtml({ empty: NO_TAKINGS }, daysWithTakings(summary.days).length > 0);
  if (placeholder) return analyticsPanelHtml({ ...head, body: placeholder });

  const [dates, lastDay, previous] = [datesOfMonth(month), lastFactDay(model), previousOf(model)];
  // Each value is the sum of all days so far. The cut at the last day with facts ends the line
  // there; uncut, it would run on level to the end of the month as if nothing more were coming in.
  // Today is included.
  const fact = runningTotals(summary.days, dates.length).slice(0, lastDay);
  const { monthPlan: plan, unplannedCities } = summary.kpis.forecast;
  // Short remarks beside the leading figure. The plan may add one below, so the list is joined
  // only when the panel is built.
  const standing = [isRunning(model) ? `сегодня ${lastDay}-й день` : "месяц завершён"];
  const series: LineSeries[] = [{ label: "факт", tone: "good", values: fact, hasArea: true }];
  if (previous) {
    // The past month is fitted to the length of this one, because the lines share their points.
    // Under June's 30 points, the last point of May carries its 30th and 31st together, so the
    // line still ends at May's whole total.
    const values = runningTotals(previous.days, dates.length);
    series.push({ label: "прошлый", tone: "muted", values, isReference: true });
  }
  // The fact is the whole network's, and so must be the plan beside it.
  if (plan > 0 && unplannedCities) standing.push("план не у всех городов");
  else if (plan > 0) {
    // What is due by the end of each day: the value card sets it beside that day's fact.
    const values = dates.map((_, place) => Math.round((plan * (place + 1)) / dates.length));
    // An even pace: a plan of 3 000 000 over 30 days asks for 100 000 by the end of the 1st, 1 500
    // 000 by the 15th and the whole by the 30th. Without a plan there is no such line.
    series.push({ label: "план", tone: "info", values, isReference: true });
  }
  const points = dates.map((date) => ({ label: String(dayOfMonth(date)), title: dayWithWeekday(date) }));
  // The corridor is built on finished days, so a running month passes the day before today. With
  // fewer than five days of takings there is no corridor, and the foot is left out.
  const corridor = forecastCorridor(summary.days, lastDay - Number(isRunning(model)), dates.length);
  return analyticsPanelHtml({
    ...head,
    body: html`<div class="dirb-an-lead">
        <strong class="figure">${roubles(fact.at(-1) ?? 0)}</strong>
        <span class="note">${dotted(standing)}</span>
        ${legendHtml(series.map(({ label, tone, isReference }) => ({ label, tone, shape: isReference ? "dashed" : "line" })))}
      </div>
      ${lineChartHtml({ label: head.title, points, series, format: roubles })}`,
    foot:
      corridor &&
      html`<span>Прогноз на конец месяца: <b>${millions(corridor.low)}–${millions(corridor.high)} млн ₽</b></span>
        <span class="note">коридор: темп худших / лучших дней</span>`,
  });
}

function weekendFootHtml(days: readonly DirectorDay[]): Html | undefined {
  // Weekdays are numbered from Monday as 0, so 5 and 6 are Saturday and Sunday. The counts cover
  // days with takings only.
  const [week, weekend] = [weekdayMean(days, [0, 1, 2, 3, 4]), weekdayMean(days, [5, 6])];
  // Two means are needed for a comparison. In a month that has worked only from Monday to Friday
  // so far, the foot is left out.
  if (!week.count || !weekend.count) return undefined;
  const change = changePct(weekend.mean, week.mean);
  // The larger mean is set in bold. The two calls below use different signs for equality, so on a
  // tie just the first one is bold.
  const meanHtml = ({ mean }: typeof week, isLarger: boolean) =>
    isLarger ? html`<b>${roubles(mean)}</b>` : html`<span>${roubles(mean)}</span>`;
  return html`<span><span>Будни в среднем</span> ${meanHtml(week, week.mean >= weekend.mean)} ·
    <span>выходные</span> ${meanHtml(weekend, weekend.mean > week.mean)}${
      change !== null && ` (${signOf(change)}${Math.abs(change)}%)`
    }</span>`;
}

export function weekdaysHtml({ month, summary, today }: Analytics): Html | undefined {
  if (!summary) return undefined;
  // The running day would weaken its weekday.
  const finished = summary.days.filter(({ date }) => date < today);
  // Every weekday keeps its row, even one without takings, which gets a mean of zero and a dash.
  const means = WEEKDAYS_SHORT.map((label, weekday) => ({ label, ...weekdayMean(finished, [weekday]) }));
  const largest = Math.max(...means.map(({ mean }) => mean));
  // On equal means the earliest weekday is marked. When all are zero this finds Monday, but no row
  // is then drawn, so nothing is marked.
  const best = means.find(({ mean }) => mean === largest);
  // Two reasons for an empty chart: on the first day nothing has finished yet, while later on the
  // finished days have simply brought nothing.
  const empty = comparedMonths(month, today) ? NO_WORKED_DAYS : NOTHING_FINISHED;
  const rows = means.map((weekday) => ({
    label: weekday.label,
    value: weekday.mean,
    text: weekday.mean ? roubles(weekday.mean) : "—",
    after: weekday.count ? `${weekday.count} дн.` : html``,
    isCurrent: weekday === best,
  }));
  return analyticsPanelHtml({
    title: "Деньги по дням недели",
    icon: "calendar-days",
    help: "Средний оборот сети по дням недели за выбранный месяц (считаются только дни, когда был сбор). Лучший день подсвечен — по нему видно, куда ставить больше людей и где не закрываться раньше.",
    body: rankedBarsHtml({ rows: largest > 0 ? rows : [], isInline: true, empty }),
    foot: weekendFootHtml(finished),
  });
}

export function monthHeatPanelHtml(model: Analytics): Html | undefined {
  const { month, today, summary } = model;
  if (!summary) return undefined;
  const title = "Тепло месяца";
  // The days are passed in because a declared function doesn't keep the knowledge, gained above,
  // that the summary is there.
  function cellOf(date: string, days: readonly DirectorDay[]) {
    // A day still to come has no value, which is not the same as a zero: a past day without
    // takings shows 0 in its title. Dates in year-month-day form sort as text in calendar order.
    if (isRunning(model) && date > today) return { value: null, title: dayAndMonth(date) };
    // A range that starts and ends on the same day picks out that one day.
    const value = sumOfDays(days, "oborot", dayOfMonth(date), dayOfMonth(date));
    return { value, title: `${dayAndMonth(date)} — ${roubles(value)}`, isCurrent: date === today };
  }
  return analyticsPanelHtml({
    title,
    icon: "flame",
    help: "Каждая клетка — день месяца, чем зеленее — тем больше сбор. Сразу видно провальные и ударные дни.",
    body: monthHeatHtml({
      label: title,
      month,
      tone: "good",
      empty: NO_TAKINGS,
      day: (date) => cellOf(date, summary.days),
    }),
  });
}

function recordDaysHtml(caption: string, days: readonly DirectorDay[], medals: readonly string[] = []): Html {
  const facts = days.map(({ date, oborot }, place) => {
    // The month stands in characters 5 and 6 of the date and the names are counted from zero: for
    // 2026-06-06 this reads 06, takes the name at place 5 and cuts it to "июн".
    const monthName = MONTHS_GENITIVE[Number(date.slice(5, 7)) - 1]?.slice(0, 3);
    const label = `${dayOfMonth(date)} ${monthName}, ${WEEKDAYS_SHORT[weekdayIndex(date)]}`;
    // Without medals given, or past the third place, there is none, and the amount is then muted.
    // The quiet days use this to stay in the background.
    const medal = medals[place] && html`<span>${medals[place]}</span> `;
    return [html`${medal}${label}`, roubles(oborot), medal ? undefined : "muted"] as const;
  });
  return html`<div class="dirb-an-records"><h4 class="note">${caption}</h4>${factsHtml(facts)}</div>`;
}

export function recordsHtml({ summary, today }: Analytics): Html | undefined {
  if (!summary) return undefined;
  // Sorted once, largest first; both lists below are cut from this order, the best from its head
  // and the quiet ones from its tail.
  const ranked = daysWithTakings(summary.days).sort((first, second) => second.oborot - first.oborot);
  // Today may already be a record, but it can't be called quiet while it is still earning. With
  // four finished days or more the last three are turned round, weakest first, and a day may then
  // stand in both lists.
  const finished = ranked.filter(({ date }) => date < today);
  return analyticsPanelHtml({
    title: "Рекорды месяца",
    icon: "trophy",
    help: "Лучшие и самые слабые дни месяца по сбору сети (нулевые не считаются).",
    body: placeholderHtml({ empty: NO_WORKED_DAYS }, ranked.length > 0) ?? [
      recordDaysHtml("Топ-3 дня", ranked.slice(0, 3), MEDALS),
      finished.length > 3 && recordDaysHtml("Тихие дни", finished.slice(-3).reverse()),
    ],
  });
}
