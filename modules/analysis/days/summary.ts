/*
 * Draws the figures at the head of the days tab: three large cards and a compact strip of four
 * tiles. Both start from the same `DaysView`, whose sums are already computed, and choose
 * captions, notes and replacements for what is not known. A filter changes what may be claimed:
 * city-wide plans and expenses are not divided by scope, so their figures give way to a dash.
 */
import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { html } from "../../../lib/dom/html";
import { daysText } from "../../../lib/domain/counts";
import { formatDayShort } from "../../../lib/domain/dates";
import { changeHtml, heroCardsHtml, meterHtml, stripHtml, type Tile } from "../../../lib/screen/look/figures";
import { paceText } from "../insights/pace";
import { goalCaption, goalTone } from "../month/insights";
import { countPast } from "../month/stats";
import { NO_FILTER } from "./filter";
import type { DaysView } from "./view";
import { coverageText, exitsText, hoursText, moneyText, timedText } from "./words";

/**
 * Keeps the goal's figure to three digits: 1250% is shown as 999%.
 */
const MOST_PERCENT = 999;

/**
 * Speaks of today while the current month is open, and of the last worked day in any other month.
 */
function todayTile({ sheet, stats, days, excluded, filter }: DaysView): Tile {
  const last = stats.worked.at(-1);
  // `month` is the beginning of an ISO date: «2026-07» fits «2026-07-15» but not «2026-09-01».
  if (!sheet.todayDate.startsWith(sheet.month)) {
    const caption = "Последний рабочий день периода";
    if (!last) return { caption, icon: "calendar-check", figure: "—", note: "нет данных" };
    const note = `${formatDayShort(last.date)} · ${exitsText(last.exits)}`;
    return { caption, icon: "calendar-check", figure: moneyText(last.takings), note };
  }
  const caption = "Сегодня · день продолжается";
  const today = days.find(({ date }) => date === sheet.todayDate);
  // A day can be in the list without exits; it is then treated like a missing one.
  if (today && today.exits > 0) {
    // No rate per hour means that no time could be counted, which is told in words rather than as
    // zero.
    const rate = today.perHour === null ? "время не учтено" : `${moneyText(today.perHour)}/ч`;
    return { caption, icon: "sun", figure: moneyText(today.takings), note: `${exitsText(today.exits)} · ${rate}` };
  }
  const note = last
    ? `последний активный · ${formatDayShort(last.date)} · ${moneyText(last.takings)}`
    : "активных дней пока нет";
  // A day that the filter has taken out is not a quiet day, so the two get different words.
  const words = filter.mode !== "all" && excluded.has(sheet.todayDate) ? "вне фильтра" : "пока тихо";
  return { caption, icon: "sun", figure: html`<span class="muted">${words}</span>`, note };
}

function goalTile({ analysis, filter }: DaysView): Tile {
  const insights = analysis.insights();
  const [icon, caption] = ["target", "Сумма планов города"];
  // Asked before the insights: a scoped view gets the dash whether or not the plans have been
  // read.
  if (filter.scope) return { caption, icon, figure: "—", note: "Планы города не распределены на этот срез" };
  // Two reasons share the dash, and the note tells them apart: plans not read yet, or read and
  // adding up to nothing.
  if (!insights || insights.monthGoal.goal <= 0) {
    const note = insights ? "Планы дней не заданы" : "Планы дней ещё не прочитаны";
    return { caption, icon, figure: "—", note };
  }
  const goal = insights.monthGoal;
  const percent = Math.min(MOST_PERCENT, goal.pct);
  // Stays `false` unless part of the goal was estimated for days without a plan; then the note
  // splits the goal into its planned and estimated parts.
  const built =
    goal.estimatedTotal > 0 &&
    ` · по планам ${moneyText(goal.plannedTotal)}, достроено ${moneyText(goal.estimatedTotal)} (${goal.estimatedDays} дн.)`;
  return {
    caption: goalCaption(insights),
    icon,
    figure: `${percent}%`,
    beside: meterHtml({ value: percent, of: 100, tone: goalTone(insights) }),
    note: html`<span>оборот ${moneyText(goal.done)} из ${moneyText(goal.goal)}</span>${built}`,
  };
}

export function heroHtml(view: DaysView): Html {
  const { filter, stats } = view;
  // Either a mode or a scope narrows the sums, and the caption must then not promise the whole
  // month. The net figure is withheld for a scope alone.
  const isNarrowed = filter.mode !== "all" || filter.scope !== undefined;
  return heroCardsHtml([
    {
      caption: isNarrowed ? "Сбор по фильтру" : "Сбор за месяц",
      icon: "banknote",
      tone: "info",
      figure: moneyText(stats.takings),
      note: `без допродаж · ${exitsText(stats.exits)} · ${hoursText(stats.hours)} работы · ${moneyText(stats.mean)}/активный день`,
    },
    todayTile(view),
    {
      caption: "В кассу",
      icon: "wallet",
      tone: "good",
      figure: filter.scope ? "—" : moneyText(stats.net),
      note: filter.scope ? "расходы города не распределены" : "после начислений",
    },
  ]);
}

export function stripOfMonthHtml(view: DaysView): Html {
  const { analysis, sheet, stats, calendar, filter } = view;
  // May be missing while the plans are unread; the tiles below are drawn all the same.
  const insights = analysis.insights();
  // `null` covers both missing insights and too little data for a trend. The comparison is added
  // to the note in the second case only, since `against` is used when insights exist.
  const pace = insights?.trendPct ?? null;
  const against = pace === null ? "мало данных для сравнения" : paceText(sheet);
  // Days after today are not counted, or the rest of a running month would look idle.
  const idle = countPast(calendar, "idle", sheet.todayDate);
  const active = `${daysText(stats.activeDays)} с выходами${idle > 0 ? ` · ${idle} без выходов` : ""}`;
  // The pace is that of the whole month under any filter, and its caption says so. `NO_FILTER` is
  // compared by identity: an equal copy of it would count as a filter.
  return stripHtml(
    [
      goalTile(view),
      {
        caption: filter === NO_FILTER ? "Темп" : "Темп · весь месяц",
        icon: "activity",
        figure: pace === null ? "—" : changeHtml(pace),
        note: dotted([...(insights ? [against] : []), active]),
      },
      {
        caption: "Начислено фотографам",
        icon: "users",
        figure: moneyText(stats.pay),
        note: "расчёт за выходы, не факт выплаты",
      },
      {
        caption: "Сбор за учтённый час",
        icon: "clock-3",
        figure: moneyText(stats.coverage.rate),
        note: html`<span title="${coverageText(stats.coverage)}">${timedText(stats.coverage)}</span>`,
      },
    ],
    { isCompact: true },
  );
}
