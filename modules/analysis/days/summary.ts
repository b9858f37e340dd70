import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { daysText } from "../../../lib/domain/counts";
import { formatDayShort } from "../../../lib/domain/dates";
import { planPercent } from "../../../lib/domain/plan-percent";
import { changeHtml, heroCardsHtml, meterHtml, stripHtml, type Tile } from "../../../lib/screen/look/figures";
import { countPast } from "../month/stats";
import type { DaysView } from "./view";
import { coverageText, exitsText, hoursText, moneyText, timedText } from "./words";

const MOST_PERCENT = 999;

function todayTile({ sheet, stats, days, excluded, filter }: DaysView): Tile {
  const last = stats.worked.at(-1);
  if (!sheet.todayDate.startsWith(sheet.month)) {
    const caption = "Последний рабочий день периода";
    if (!last) return { caption, icon: "calendar-check", figure: "—", note: "нет данных" };
    const note = `${formatDayShort(last.date)} · ${exitsText(last.exits)}`;
    return { caption, icon: "calendar-check", figure: moneyText(last.takings), note };
  }
  const caption = "Сегодня · день продолжается";
  const today = days.find(({ date }) => date === sheet.todayDate);
  if (today && today.exits > 0) {
    const rate = today.perHour === null ? "время не учтено" : `${moneyText(today.perHour)}/ч`;
    return { caption, icon: "sun", figure: moneyText(today.takings), note: `${exitsText(today.exits)} · ${rate}` };
  }
  const note = last
    ? `последний активный · ${formatDayShort(last.date)} · ${moneyText(last.takings)}`
    : "активных дней пока нет";
  const words = filter.mode !== "all" && excluded.has(sheet.todayDate) ? "вне фильтра" : "пока тихо";
  return { caption, icon: "sun", figure: html`<span class="muted">${words}</span>`, note };
}

function goalTile({ analysis, filter, stats }: DaysView): Tile {
  const goal = analysis.insights()?.monthGoal;
  const icon = "target";
  if (filter.scope) {
    return { caption: "Цель месяца", icon, figure: "—", note: "Городская цель не распределена на этот срез" };
  }
  if (!goal || goal.goal <= 0) {
    const note = goal ? "Цель месяца не задана" : "Планы дней ещё не прочитаны";
    return { caption: "Цель месяца", icon, figure: "—", note };
  }
  const percent = Math.min(MOST_PERCENT, planPercent(goal.done || stats.takings, goal.goal));
  const built =
    goal.estimatedTotal > 0 &&
    ` · по планам ${moneyText(goal.plannedTotal)}, достроено ${moneyText(goal.estimatedTotal)} (${goal.estimatedDays} дн.)`;
  return {
    caption: goal.estimatedTotal > 0 ? "Оценочная цель города на месяц" : "Сумма планов города",
    icon,
    figure: `${percent}%`,
    beside: meterHtml({ value: percent, of: 100, tone: percent >= 100 ? "good" : "info" }),
    note: html`${moneyText(goal.done)} из ${moneyText(goal.goal)}${built}`,
  };
}

export function heroHtml(view: DaysView): Html {
  const { filter, stats } = view;
  const isNarrowed = filter.mode !== "all" || filter.scope !== undefined;
  const perDay = stats.worked.length > 0 ? moneyText(stats.mean) : "—";
  return heroCardsHtml([
    {
      caption: isNarrowed ? "Сбор по фильтру" : "Сбор за месяц",
      icon: "banknote",
      tone: "info",
      figure: moneyText(stats.takings),
      note: `${exitsText(stats.exits)} · ${hoursText(stats.hours)} работы · ${perDay}/активный день`,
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
  const { sheet, stats, calendar } = view;
  const idle = countPast(calendar, "idle", sheet.todayDate);
  const active = `${daysText(stats.activeDays)} с выходами${idle > 0 ? ` · ${idle} без выходов` : ""}`;
  return stripHtml(
    [
      goalTile(view),
      {
        caption: "Темп",
        icon: "activity",
        figure: stats.trend === null ? "—" : changeHtml(stats.trend),
        note: `${stats.trend === null ? "мало данных для сравнения" : "к недавнему темпу"} · ${active}`,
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
