/*
 * Turns the parsed figures of the day, the month, the leaders, the challenges and the arena into
 * html for the blocks that extras.entry.ts fills. The functions keep no state: each builds its
 * piece from what it is given, and several answer false or undefined when there is nothing to
 * show. The record, plan and rank lines share progressHtml, while the places of the leader block
 * take their words from gapText. holdsRecord is the one test for a record, used for the text here
 * and for the celebration in the entry.
 */
import type { Html } from "../../../contracts/html";
import type {
  LeaderPlace,
  PortalArenaItem,
  PortalChallenge,
  PortalEarningsLive,
  PortalLeaderLive,
} from "../../../contracts/portal-today";
import { type HtmlValue, html } from "../../../lib/dom/html";
import { classes } from "../../../lib/dom/marks";
import { formatAmount, formatNumber } from "../../../lib/domain/money";
import type { Tone } from "../../../lib/screen/look/tone";
import { colleagueAvatarHtml } from "../avatars";
import { fmtRub } from "../cabinet";
import { barHtml, clampPercent, MEDALS, toneOfPlan } from "../figures";
import { monthName, otherPayParts, payoutLabel, payPartsHtml, settlementHtml, withoutHtml } from "../pay";
import type { Payslip } from "./replies";

/**
 * The number in the text goes through clampPercent, while barHtml gets the percent as it came.
 * With showsPercent false the number is left out, as for a reached record or a rank.
 */
function progressHtml(text: string, percent: number, tone?: Tone, showsPercent = true): Html {
  return html`<p class="portal-line"><span>${text}</span>${showsPercent && html`<b>${clampPercent(percent)}%</b>`}</p>${barHtml(percent, tone)}`;
}

/** What the day's earnings are made of. */
export function rateHtml({ rate, pay }: PortalEarningsLive): Html {
  // A part without money leaves false, zero or undefined here, and filter(Boolean) drops it before
  // the join. A salary with no add-on sales therefore gives one part and no stray dot.
  const parts = [rate.salary > 0 && `ЗП ${fmtRub(rate.salary)}`, pay?.addon && `допродажи ${fmtRub(pay.addon)}`];
  // A trainee's pay takes the place of both parts and is not added to them.
  const line =
    rate.trainee > 0 ? `стажировщику с твоего сбора · ${fmtRub(rate.trainee)}` : parts.filter(Boolean).join(" · ");
  return html`${line} ${pay && payPartsHtml(otherPayParts(pay, pay.bonuses))}`;
}

/**
 * isRecord alone is not enough: a shift that has taken nothing yet holds no record.
 */
export function holdsRecord({ progress, shiftRevenue }: PortalEarningsLive): boolean {
  return progress.isRecord && shiftRevenue > 0;
}

export function recordHtml(live: PortalEarningsLive): Html | false {
  const { bestShiftRevenue: best, toRecord } = live.progress;
  if (holdsRecord(live)) return progressHtml("🏆 РЕКОРД СМЕНЫ!", 100, "gold", false);
  // Without an earlier best there is no line, which also keeps the division from a zero. With 15
  // 000 taken and a best of 20 000 the bar stands at 75%.
  return best > 0 && progressHtml(`Ещё ${fmtRub(toRecord)} до рекорда`, (live.shiftRevenue * 100) / best);
}

/**
 * A planPct of 0 still gives a bar; just an undefined one gives none. Without planTarget the sums
 * are left out and the percent says it alone.
 */
export function planHtml({ progress: { planPct, planTarget }, shiftRevenue }: PortalEarningsLive): Html | false {
  const text = planTarget ? `План: ${fmtRub(shiftRevenue)} / ${fmtRub(planTarget)}` : "До плана";
  return planPct !== undefined && progressHtml(text, planPct, toneOfPlan(planPct));
}

/**
 * There are three cases: a next rank gives the way to it, a current rank without a next one is the
 * highest, and with neither there is no line.
 */
export function rankProgressHtml({ rankProgress }: PortalEarningsLive): Html | undefined {
  if (!rankProgress?.next) return rankProgress?.current && progressHtml("🚀 Максимальный ранг!", 100, "violet", false);
  const { next, toNext, pct } = rankProgress;
  return progressHtml(`До ${next.emoji} ${next.label || "след. ранга"} ещё ${fmtRub(toNext)}`, pct, "violet", false);
}

/**
 * The order is by time: what is still due for the month before, then this month, then its payouts,
 * then debts in other currencies. A settlement goes before the bare payout date, which is shown
 * when there is no settlement.
 */
export function monthHtml(payslip: Payslip): Html {
  const { month, total, paidAt, settlement, openDates, before, owedAbroad } = payslip;
  const line = (label: string, sum: string, note?: HtmlValue) =>
    html`<p class="portal-line"><span>${label}</span> <b>${sum}</b> ${note && html`<span class="note">${note}</span>`}</p>`;
  // Open days are reason enough for the line. After a paid day is reopened it reads 0 ₽ with the
  // missing date beside it, and does not vanish.
  const isOwed = before.left > 0 || before.openDates.length > 0;
  return html`${isOwed && line(`Ещё выплатят за ${monthName(before.month)}`, fmtRub(before.left), withoutHtml(before.openDates))}
    ${line("За месяц:", fmtRub(total), [html`<span>по закрытым дням</span>`, openDates.length > 0 && " · ", withoutHtml(openDates)])}
    ${settlement ? settlementHtml(settlement, month) : paidAt && html`<p>${payoutLabel(paidAt)}</p>`}
    ${owedAbroad.map(({ city, left, currencyCode }) => line(`${city}: ещё выплатят`, formatAmount(left, currencyCode, "ru-RU")))}`;
}

/**
 * The order of the cases matters: somebody ahead comes first, then the lead, then the number of
 * participants. With 9 500 against 12 000 the gap is 2 500; equal sums read as level. A rank of 0
 * skips the first two cases.
 */
function gapText({ rank, revenue, total, ahead }: LeaderPlace): string {
  if (rank && ahead?.employee) {
    const gap = ahead.revenue - revenue;
    return gap > 0 ? `до @${ahead.employee} ещё ${fmtRub(gap)}` : `вровень с @${ahead.employee}`;
  }
  if (rank === 1) return "🥇 ты лидер!";
  return total ? `участников: ${total}` : "сегодня без выхода";
}

/** Until somebody has taken something, nobody leads. */
function placeHtml(id: string, caption: string, { rank, ...today }: LeaderPlace): Html {
  const isRanked = today.revenue > 0 || (today.ahead?.revenue ?? 0) > 0;
  // The rank is set to 0 before gapText sees it, so a first place with no takings shows a dash and
  // is not called the lead.
  const place = { ...today, rank: isRanked ? rank : 0 };
  return html`<p id="${id}">
    <span class="caption">${caption}</span><b class="figure leader-me-rank">${place.rank ? `#${place.rank}` : "—"}</b>
    <span class="note leader-me-ahead">${gapText(place)}</span>
  </p>`;
}

export function leaderHtml({ network, city, top3 }: PortalLeaderLive): Html {
  // MEDALS starts at index 0 and ranks at 1. A rank without a medal is written as a number, such
  // as #4.
  const rows = top3.map(
    ({ rank, employee, employeeId, revenue, isMe }) =>
      html`<div class="${classes("portal-person", isMe && "is-me")}" data-key="${employeeId || employee}">
        <span>${MEDALS[rank - 1] ?? `#${rank}`}</span>${colleagueAvatarHtml(employee, employeeId)}
        <p data-i18n-skip>${employee ? `@${employee}` : "—"}</p><p><b>${fmtRub(revenue)}</b></p>
      </div>`,
  );
  return html`<h3>Твоё место сегодня</h3>
    <div class="extras-places">${placeHtml("leaderMeNet", "В сети городов", network)}${placeHtml("leaderMeCity", "В городе", city)}</div>
    <div id="leaderMeTop3" class="extras-rows">${rows.length ? rows : html`<p class="note">Сегодня ещё нет лидеров — будь первым!</p>`}</div>`;
}

/**
 * renderChallenges in extras.entry.ts finds the row to celebrate by data-chkey, so the attribute
 * must hold the unchanged key.
 */
function challengeHtml({ key, kind, title, emoji, progress, target, pct, done, reward }: PortalChallenge): Html {
  const amount = kind === "money" ? fmtRub : formatNumber;
  return html`<div class="${classes("portal-progress", done && "done")}" data-key="${key}" data-chkey="${key}">
    <p class="extras-challenge"><span aria-hidden="true">${done ? "✅" : emoji || "🎯"}</span> <span>${title}</span></p>
    ${barHtml(pct, done ? "good" : "info")}
    <p class="portal-line"><span>${amount(progress)} / ${amount(target)}</span>${reward && html`<span>🎁 ${reward}</span>`}</p>
  </div>`;
}

export function challengesHtml(challenges: readonly PortalChallenge[]): Html | false {
  return (
    challenges.length > 0 &&
    html`<h3>Задания дня</h3><div id="challengesList" class="stack">${challenges.map(challengeHtml)}</div>`
  );
}

/**
 * The feed has tabindex 0 so that the keyboard can reach it, and the label gives the focused group
 * a name.
 */
export function arenaHtml(items: readonly PortalArenaItem[]): Html | false {
  const lines = items.map(
    ({ employee, revenue, isMe, rank }) =>
      html`<p class="${classes(isMe && "is-me")}"><span aria-hidden="true">${rank?.emoji || "🔥"}</span> <span>@${employee} пробил ${fmtRub(revenue)} за смену</span></p>`,
  );
  return (
    lines.length > 0 &&
    html`<h3>Арена</h3><div id="arenaFeed" class="extras-rows" role="group" aria-label="Арена" tabindex="0">${lines}</div>`
  );
}
