// The classic dashboard's blocks.

import type { Html } from "../../../contracts/html";
import type { PortalEarningsLive, PortalMenteeItem, PortalStatsReply } from "../../../contracts/portal-today";
import { dotted } from "../../../lib/dom/dotted";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes } from "../../../lib/dom/marks";
import { checksText } from "../../../lib/domain/counts";
import { CODE_TO_LEVEL } from "../../../lib/domain/levels";
import { formatNumber } from "../../../lib/domain/money";
import { serverNow } from "../../../lib/net/server-clock";
import { pluralize } from "../../../lib/text";
import { fmtRub } from "../cabinet";
import { barHtml, basePay, clampPercent, dayDuelHtml, toneOfPlan } from "../figures";
import { otherPayParts } from "../pay";
import { portalDayLabel } from "../periods";
import { personalPlanHtml } from "./personal-plan";

/**
 * The circumference of the ring, about 289.03. The 46 is the radius of both circles in
 * goalRingHtml and has to change with them.
 */
const RING_LENGTH = 2 * Math.PI * 46;
const LAST_EXITS = 4;

/**
 * The arc is one dash as long as the whole circle, shifted back by the part not yet earned. At 25%
 * the offset is about 216.77, which leaves a quarter visible; at 100% it is 0.
 */
function goalRingHtml(planPct: number): Html {
  const percent = clampPercent(planPct);
  const offset = RING_LENGTH * (1 - percent / 100);
  return html`<div class="${classes("goal-ring", `tone-${toneOfPlan(percent)}`, percent === 100 && "is-complete")}" role="img" aria-label="План на смену выполнен на ${percent}%">
    <svg viewBox="0 0 120 120" fill="none" stroke-width="11">
      <circle cx="60" cy="60" r="46"></circle>
      <circle cx="60" cy="60" r="46" stroke-linecap="round" transform="rotate(-90 60 60)" stroke-dasharray="${RING_LENGTH.toFixed(2)}" stroke-dashoffset="${offset.toFixed(2)}"></circle>
    </svg>
    <b>${percent === 100 ? "🎯" : `${percent}%`}</b>
  </div>`;
}

/**
 * Takes the remainder from the reply if it is there, and otherwise subtracts the takings from the
 * target: 10000 less 9960 leaves 40.
 */
function planLine({ progress, shiftRevenue }: PortalEarningsLive): string {
  const left = progress.planLeft ?? (progress.planTarget ?? 0) - shiftRevenue;
  // 99,6% is shown as 100, and the plan is still not made.
  if (left > 0) return `До плана осталось ${fmtRub(left)}`;
  // Reached when nothing is left. Without a target the difference is zero or below for ordinary
  // takings, so the percentage is asked too, and a missing one gives the neutral line instead of a
  // success.
  return (progress.planPct ?? 0) >= 100 ? "🎯 План на смену выполнен!" : "🎯 План на смену";
}

/**
 * The ring and the plan line appear only with a known percentage; 0 counts as known. A distance of
 * 0 to the record prints nothing.
 */
export function takingsHtml(live: PortalEarningsLive): Html {
  const { planPct, isRecord, toRecord } = live.progress;
  const record = isRecord ? "🏆 Личный рекорд!" : toRecord !== 0 && `до рекорда ${fmtRub(toRecord)}`;
  return html`<p class="portal-line"><span>Собрано за смену</span><span class="note">${record}</span></p>
    <div class="today-takings">
      ${planPct !== undefined && goalRingHtml(planPct)}
      <p><b class="${classes("portal-total", isRecord && "is-record")}">${fmtRub(live.shiftRevenue)}</b>${planPct !== undefined && html`<span>${planLine(live)}</span>`}</p>
    </div>
    ${personalPlanHtml(live.personalPlan)}`;
}

/**
 * The distance is read only when there is a next rank, and the emoji and label fall back to those
 * of the start if empty.
 */
export function rankHtml({ rank, rankProgress }: PortalEarningsLive): Html {
  const next = rankProgress?.next;
  const way = next ? `до ${next.emoji} ${next.label} ещё ${fmtRub(rankProgress.toNext)}` : "Максимальный ранг смены!";
  return html`<div class="portal-progress">
    <p class="portal-line"><b>${rank?.emoji || "🔥"} ${rank?.label || "Старт"}</b><span>${way}</span></p>
    ${barHtml(rankProgress?.pct ?? 0)}
  </div>`;
}

/**
 * Figures in live.pay take precedence, and the sum is put together here only where they are
 * missing. The commission arrives in hundredths and is used only if pay has no addon: 12345
 * becomes 123.
 */
export function payHtml(live: PortalEarningsLive, commissionMinor = 0): Html {
  const isFirstDay = live.rate.trainee > 0;
  const commission = live.pay?.addon ?? Math.round(commissionMinor / 100);
  const duel = live.duel?.change ?? 0;
  // The duel is taken out of the base, since it is added back in the total and would count twice.
  // With a base pay of 3000, a duel of 500 and a commission of 200, the base shows 2500 and the
  // total 3200. On a trainee's first day nothing is taken out, so the same numbers give 3000 and
  // 3700.
  const base = basePay(live) - (isFirstDay ? 0 : duel);
  const total = live.pay?.total ?? base + duel + commission;
  // The duel's share is also removed from the adjustment before the other parts are listed: 700
  // with a duel of 500 leaves 200. Without pay there are no such lines, and a note under the total
  // says so.
  const { pay, rate } = live;
  // A duel has a line of its own, with the rival's name.
  const others = pay ? otherPayParts({ ...pay, duelAdjustment: pay.duelAdjustment - duel }, pay.bonuses) : [];
  const firstDay = rate.percent === undefined ? "ПД" : `ПД · ${formatNumber(rate.percent)}%`;
  // An unknown level code is shown as it is, and an empty one as a dash.
  const level = isFirstDay ? firstDay : (CODE_TO_LEVEL[live.level] ?? (live.level || "—"));
  return html`<p class="portal-line"><span>Твоя зарплата</span><span class="note today-lock">${icon("lock")}только просмотр</span></p>
    <b class="figure-hero">${fmtRub(total)}</b>
    <div class="portal-figures">
      <p><span class="caption">Обычная ЗП</span><b>${fmtRub(base)}</b></p>
      ${commission !== 0 && html`<p><span class="caption">Допродажи</span><b>${fmtRub(commission)}</b></p>`}
      ${others.map(({ label, reason, amount }) => html`<p><span class="caption">${label}</span><b>${fmtRub(amount)}</b>${reason && html`<span class="note">${typed(reason)}</span>`}</p>`)}
      <p><span class="caption">Уровень</span><b>${level}</b></p>
    </div>
    ${dayDuelHtml(live.duel)}
    ${isFirstDay && html`<p class="note">Стажировщику с твоего сбора · ${fmtRub(live.rate.trainee)} (не входит в твою ЗП)</p>`}
    <p class="portal-line today-due"><span>К выплате за смену</span><b id="todayDue">${fmtRub(total)}</b></p>
    ${!live.pay && html`<p class="note">Без бонусов, стажёров и рефералов: полная сумма — в статистике, когда день закроют</p>`}`;
}

/**
 * Expects the breakdown from oldest to newest: it drops days without exits, keeps the last four
 * and turns them round, so the newest is on top.
 */
export function lastExitsHtml(stats: PortalStatsReply | undefined): Html {
  const days = (stats?.breakdown ?? []).filter(({ exits }) => exits > 0).slice(-LAST_EXITS);
  // Reversing changes an array in place, but filter and slice have already made a new one, so the
  // stored stats keep their order.
  const rows = days
    .reverse()
    .map(
      ({ date, exits, revenue }) =>
        html`<p class="portal-line today-exit"><span>${portalDayLabel(date)}</span><span class="note">${exits} вых</span><b>${fmtRub(revenue)}</b></p>`,
    );
  // The note about no exits waits for the stats; until they are read only the header is shown.
  return html`<header class="portal-line">
      <h3>Последние выходы</h3>
      <button class="btn btn-quiet btn-sm" type="button" data-today-allchecks data-portal-tab="checks">Все чеки →</button>
    </header>
    ${rows.length ? rows : stats && html`<p class="note">Пока нет закрытых выходов за месяц</p>`}`;
}

/**
 * A finished shift is answered first, so it never turns into a warning however old its last check
 * is. The current time is a parameter that defaults to the server's clock, not the device's.
 */
export function menteeTimerInfo({ lastCheckAt, lastCheckLocal, ended }: PortalMenteeItem, now = serverNow()) {
  if (ended) {
    return {
      tone: "tone-ended",
      text: lastCheckLocal ? `Смена завершена · последний чек ${lastCheckLocal}` : "Смена завершена",
    };
  }
  // A check slightly ahead of the clock counts as 0 minutes. An unreadable time stays NaN, because
  // Math.max passes it through, and the next line relies on that.
  const minutes = Math.max(0, Math.floor((now - Date.parse(lastCheckAt)) / 60_000));
  if (Number.isNaN(minutes)) return { tone: "", text: "Чеков пока нет" };
  // The higher limit is tested first. At 29 minutes there is no tone, from 30 a warning, and from
  // 60 danger; 59 minutes and 50 seconds still count as 59.
  const tone = minutes >= 60 ? "tone-danger" : minutes >= 30 ? "tone-warn" : "";
  return { tone, text: `Последний чек ${lastCheckLocal || "—"} · ${minutes ? `${minutes} мин назад` : "только что"}` };
}

function menteeHtml(mentee: PortalMenteeItem): Html {
  const { name, location, revenue, checksCount, ended } = mentee;
  const { tone, text } = menteeTimerInfo(mentee);
  return html`<div class="today-mentee">
    <div class="portal-person">
      <p><b>${name ? typed(name) : "ПД"}</b><span class="note">${location ? typed(location) : "Точка не указана"}</span></p>
      <p><b>${fmtRub(revenue)}</b><span class="note">${checksText(checksCount)}</span></p>
    </div>
    <div class="${classes("today-timer", tone)}" data-mentee-last>${icon(ended ? "circle-check" : "timer")}${dotted(text)}</div>
  </div>`;
}

/**
 * Expects at least one trainee, which renderMyMentees checks. Each redraw works out the timers
 * anew, so the minutes move on without another read.
 */
export function menteesHtml(mentees: readonly PortalMenteeItem[]): Html {
  const count = mentees.length;
  return html`<header class="portal-line">
      <h3>${icon("users")}Мои ПД сегодня</h3><span class="note">${count} ${pluralize(count, "человек", "человека", "человек")}</span>
    </header>
    ${mentees.map(menteeHtml)}`;
}
