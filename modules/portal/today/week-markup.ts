/*
 * Turns the parsed week and month goal into markup, without reading the page or keeping state.
 * `weekHtml` puts the comparison chip, the chart and the month's figures into one block, and
 * `goalHtml` gives either an invitation to set a goal or the progress towards it. The caller
 * supplies today's date and paints the results. `isGoalReached` is shared with that caller, so the
 * congratulation in the text and the celebration follow the same rule. Both goal buttons carry
 * `data-mygoal-edit`, the name to which the caller binds its dialog.
 */
import type { Html } from "../../../contracts/html";
import type { PortalMonthlyGoal, PortalWeekStats } from "../../../contracts/portal-today";
import { dotted } from "../../../lib/dom/dotted";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes } from "../../../lib/dom/marks";
import { fmtRub } from "../cabinet";
import { barHtml, clampPercent, openDaysHtml, toneOfPlan } from "../figures";

/** A day without takings still shows where its bar would be. */
const LOWEST_BAR = 2;

function comparisonHtml({ weekSum, prevToDate }: PortalWeekStats): Html {
  // This return also guards the division below. With no takings in either week there is no chip at
  // all.
  if (!prevToDate) return html`${weekSum > 0 && html`<span class="chip is-new tone-info">новая неделя</span>`}`;
  // A change under half a percent counts as level: 10 040 after 10 000 gives 0.4, which rounds to
  // 0.
  const change = Math.round(((weekSum - prevToDate) * 100) / prevToDate);
  if (change > 0) return html`<span class="chip is-up tone-good">+${change}% к прошлой</span>`;
  // The sign is written as a typographic minus, so the number is negated to lose its own.
  if (change < 0) return html`<span class="chip is-down tone-copper">−${-change}% к прошлой</span>`;
  return html`<span class="chip">на уровне прошлой</span>`;
}

function chartHtml({ days, prevDays }: PortalWeekStats, today: string): Html {
  // Both weeks share one scale, so a bar can be compared with its ghost. The 1 keeps the divisor
  // above zero when there are no days or no takings.
  const highest = Math.max(1, ...[...days, ...prevDays].map(({ sum }) => sum));
  // With a highest day of 8 000, a day of 4 000 gets 50%, and one of 40 would round to 1% but is
  // raised to 2%.
  const height = (sum: number) => Math.max(LOWEST_BAR, Math.round((sum * 100) / highest));
  const columns = days.map(({ date, dow, sum }, place) => {
    // The weeks are matched by place and not by date, so both lists must begin on the same
    // weekday. A missing day counts as 0 and gets no ghost.
    const before = prevDays[place]?.sum ?? 0;
    const hint = `${dow} · ${fmtRub(sum)}${before ? ` · прошлая неделя ${fmtRub(before)}` : ""}`;
    // Only today's bar carries a figure: 999 stays 999, and 1 499 becomes 1к.
    const short = date === today && sum > 0 && (sum >= 1000 ? `${Math.round(sum / 1000)}к` : sum);
    const bars = html`${before > 0 && html`<i class="week-ghost" style="height:${height(before)}%"></i>`}<i class="week-bar" style="height:${height(sum)}%">${short && html`<b>${short}</b>`}</i>`;
    // Dates are compared as text, which gives the right order only for the year-month-day form. A
    // day still to come gets a dot instead of bars.
    return html`<div class="${classes("week-day", date === today && "is-today", date > today && "is-future")}" role="img" title="${hint}" aria-label="${hint}">
      <div>${date > today ? html`<i class="week-dot"></i>` : bars}</div><span>${dow}</span>
    </div>`;
  });
  return html`<div class="week-chart">${columns}</div>`;
}

export function weekHtml(stats: PortalWeekStats, today: string): Html {
  const { month, forecast } = stats;
  return html`<h3>📈 Моя неделя</h3>
    <p class="portal-line"><b>Неделя: ${fmtRub(stats.weekSum)}</b>${comparisonHtml(stats)}</p>
    ${chartHtml(stats, today)}
    ${month && html`<div class="today-fact">${dotted([html`Месяц: сбор <b>${fmtRub(month.revenue)}</b>`, html`заработано <b>${fmtRub(month.earned)}</b>`])}</div>`}
    ${month && openDaysHtml(month)}
    ${forecast && html`<p class="today-fact"><span>Прогноз к концу месяца: ≈${fmtRub(forecast.earned)} заработка</span> <span class="chip">по темпу</span></p>`}`;
}

export function isGoalReached({ monthly, doneMonth }: PortalMonthlyGoal): boolean {
  return monthly !== null && doneMonth >= monthly;
}

function paceHtml({ onTrack }: PortalMonthlyGoal): Html {
  // An absent verdict is not a bad one: only an explicit false may urge the person on.
  if (onTrack === undefined) return html``;
  return onTrack
    ? html`<span class="chip is-ok tone-good">Успеваешь ✅</span>`
    : html`<span class="chip is-warn tone-warn">Нужно поднажать 💪</span>`;
}

function hintHtml({ perDay, perDayRevenue }: PortalMonthlyGoal): Html {
  const takings = perDayRevenue > 0 && html` <span>(сбор ≈${fmtRub(perDayRevenue)}/день)</span>`;
  // The takings hang on the daily sum: without a positive `perDay` the whole hint is left out,
  // whatever `perDayRevenue` says.
  return html`${perDay > 0 && html`<p class="note"><span>Осталось ≈${fmtRub(perDay)} в день</span>${takings}</p>`}`;
}

export function goalHtml(goal: PortalMonthlyGoal): Html {
  if (!goal.monthly) {
    return html`<h3>🎯 Моя цель</h3>
      <p class="today-fact"><span aria-hidden="true">🚀</span> <span>Поставь цель на месяц — и каждый пробитый чек будет приближать к ней. Сильные цифры начинаются с цифры на прицеле.</span></p>
      <button class="btn" type="button" data-mygoal-edit data-requires-write>${icon("target")}Поставить цель месяца</button>`;
  }
  // The return above has dealt with null and 0, so the division has a real goal under it.
  const percent = clampPercent((goal.doneMonth * 100) / goal.monthly);
  // Judged by the sums and not by the percent shown. Once it holds, the pace chip and the daily
  // hint give way to the congratulation.
  const isReached = isGoalReached(goal);
  return html`<header class="portal-line">
      <h3>🎯 Моя цель</h3>
      <button class="btn btn-quiet btn-icon" type="button" data-mygoal-edit data-requires-write title="Изменить цель" aria-label="Изменить цель">${icon("pencil")}</button>
    </header>
    ${isReached && html`<p class="tone-good">Цель месяца выполнена! 🏆</p>`}
    <div class="portal-progress">
      <p class="portal-line"><b class="figure">${percent}%</b>${!isReached && paceHtml(goal)}</p>
      ${barHtml(percent, toneOfPlan(percent))}
      <p>Заработано ${fmtRub(goal.doneMonth)} из ${fmtRub(goal.monthly)}</p>
      ${!isReached && hintHtml(goal)}
    </div>`;
}
