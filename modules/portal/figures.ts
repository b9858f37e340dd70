// The replies about the photographer's own money, as the dashboard, the board and the checks' blocks read them.
import type { Html } from "../../contracts/html";
import type {
  PortalDayDuel,
  PortalEarningsLive,
  PortalMenteeItem,
  PortalMonthlyGoal,
  PortalPersonalPlan,
  PortalStatsFigures,
  PortalStatsReply,
  PortalWeekStats,
  ShiftRank,
} from "../../contracts/portal-today";
import { dotted } from "../../lib/dom/dotted";
import { html, typed } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { patch } from "../../lib/dom/patch";
import { planTone } from "../../lib/domain/shift-figures";
import { asFigure, asNumber, asNumbers, asRecord, asRecords, asText, asTexts, isRecord } from "../../lib/parse";
import type { Tone } from "../../lib/screen/look/tone";
import { fmtRub, signedMoney } from "./cabinet";
import { parseBonuses, parseOtherPay, parseSettlement } from "./pay";
import "./figures.css";

type Fields = Record<string, unknown>;

/**
 * Indexed from 0, so a place counted from 1 needs one taken off; an index past 2 gives undefined.
 */
export const MEDALS = ["🥇", "🥈", "🥉"];

/**
 * The keys have to cover whatever planTone can answer, or the lookup in toneOfPlan comes back
 * empty. The const assertion keeps the literal names, which lets the result pass as a Tone.
 */
const PLAN_TONES = { low: "copper", mid: "info", done: "good" } as const;

/** Nothing for what is no number: a missing figure must not pass for 0. */
export function figureOf(value: unknown): number | undefined {
  return asFigure(value) ?? undefined;
}

/**
 * Rounds before bounding, so 99.6 becomes 100, 130 becomes 100 and -3 becomes 0. NaN goes through
 * unchanged, so a missing figure has to be sorted out by the caller first.
 */
export function clampPercent(percent: number): number {
  return Math.min(100, Math.max(0, Math.round(percent)));
}

/**
 * The thresholds live in planTone; here its answer is only turned into a colour. The percent goes
 * in unclamped, so the tone is judged by the real figure even where the bar stops at 100.
 */
export function toneOfPlan(percent: number): Tone {
  return PLAN_TONES[planTone(percent)];
}

/**
 * The bar is hidden from screen readers, so the figure it draws has to stand in text as well. Its
 * length is clamped but its tone is the caller's choice: 130 draws a full bar in whatever tone was
 * passed.
 */
export function barHtml(percent: number, tone: Tone = "info"): Html {
  return html`<span class="bar bar-thick tone-${tone}" style="--value:${clampPercent(percent)}%" aria-hidden="true"></span>`;
}

/** A block without content is hidden. */
export function showBlock(block: HTMLElement, content: Html | false | undefined): void {
  block.hidden = !content;
  // Hidden blocks are emptied too, so figures from an earlier reply do not linger in the page for
  // a later query to find.
  patch(block, content || html``);
}

export function parseRank(rank: unknown): ShiftRank | undefined {
  return isRecord(rank) ? { code: asText(rank.code), label: asText(rank.label), emoji: asText(rank.emoji) } : undefined;
}

/**
 * The flags hold only for a literal true: 1 or "true" counts as false. Without a record there is
 * no plan at all, which differs from a plan whose state says it is unavailable.
 */
export function parsePersonalPlan(plan: unknown): PortalPersonalPlan | undefined {
  if (!isRecord(plan)) return undefined;
  // The -1 stands for a missing target, so that one test below turns both missing and negative
  // values into null. A target of 0 stays 0: it is a figure, not an absence.
  const target = figureOf(plan.effectiveTargetMinor) ?? -1;
  return {
    state: asText(plan.state),
    available: plan.available === true,
    effectiveTargetMinor: target >= 0 ? target : null,
    effectiveSource: asText(plan.effectiveSource),
    targetDefined: plan.targetDefined === true,
    targetMinor: asNumber(plan.targetMinor),
    ambiguous: plan.ambiguous === true,
    rows: asRecords(plan.rows).map((row) => ({
      startTime: asText(row.startTime),
      endTime: asText(row.endTime),
      locationName: asText(row.locationName),
      statusLabel: asText(row.statusLabel),
      status: asText(row.status),
      excluded: row.excluded === true,
      targetDefined: row.targetDefined === true,
      targetMinor: asNumber(row.targetMinor),
    })),
  };
}

/**
 * Everything hangs on the total: without a readable one the whole pay is undefined, even if
 * bonuses came, and ownPay then falls back to basePay. A total of 0 is kept as a real answer.
 */
export function parsePay(reply: unknown): PortalEarningsLive["pay"] {
  const pay = asRecord(reply);
  const total = figureOf(pay.total);
  if (total === undefined) return undefined;
  return { total, addon: asNumber(pay.addon), ...parseOtherPay(pay), bonuses: parseBonuses(pay.bonuses) };
}

/**
 * An absent change stays undefined instead of becoming 0, because dayDuelHtml reads undefined as a
 * duel still open and 0 as a result.
 */
export function parseDayDuel(duel: unknown): PortalDayDuel | undefined {
  if (!isRecord(duel)) return undefined;
  return {
    rivals: asTexts(duel.rivals),
    stake: asNumber(duel.stake),
    isChallenge: duel.isChallenge === true,
    change: figureOf(duel.change),
  };
}

/** Whoever was staked by a manager learns here why the day's pay is what it is. */
export function dayDuelHtml(duel: PortalDayDuel | undefined): Html | false {
  if (!duel) return false;
  const { rivals, stake, isChallenge, change } = duel;
  // An unanswered challenge goes first, whatever the change says, and is a button leading to the
  // duels tab; the other duels are a plain line.
  if (isChallenge)
    return html`<button class="portal-entry portal-challenge" type="button" data-day-duel data-portal-tab="duels">
      ${icon("swords", "tone-warn")}<span><b>Вызов на зарубу</b><span>${dotted([typed(rivals.join(", ")), `ставка ${fmtRub(stake)}`])}</span></span>${icon("chevron-right")}
    </button>`;
  // With a stake of 500 and no change yet the line shows the 500 as being at stake; once a change
  // has come, even 0, the signed sum takes its place.
  const outcome = change === undefined ? `на кону ${fmtRub(stake)}` : signedMoney(change);
  return html`<p class="portal-line" data-day-duel><span>Заруба · ${typed(rivals.join(", "))}</span><b>${outcome}</b></p>`;
}

/**
 * Nested parts pass through asRecord before their fields are read, so a reply that lacks one still
 * parses. Plan figures and the percent stay undefined when absent, while plain sums go through
 * asNumber. The plan's target falls back to cityPlanPerExit only when planTarget is null or
 * undefined; a target of 0 is kept.
 */
export function parseEarnings(reply: Fields): PortalEarningsLive {
  const [rate, progress, ranks] = [asRecord(reply.rate), asRecord(reply.progress), asRecord(reply.rankProgress)];
  const settled = asRecord(reply.settled);
  return {
    date: asText(reply.date),
    earnedToday: asNumber(reply.earnedToday),
    pay: parsePay(reply.pay),
    duel: parseDayDuel(reply.duel),
    shiftRevenue: asNumber(reply.shiftRevenue),
    level: asText(reply.level),
    rate: { salary: asNumber(rate.salary), trainee: asNumber(rate.trainee), percent: figureOf(rate.percent) },
    progress: {
      bestShiftRevenue: asNumber(progress.bestShiftRevenue),
      isRecord: progress.isRecord === true,
      toRecord: asNumber(progress.toRecord),
      planPct: figureOf(progress.planPct),
      planLeft: figureOf(progress.planLeft),
      planTarget: figureOf(progress.planTarget ?? progress.cityPlanPerExit),
    },
    rank: parseRank(reply.rank),
    rankProgress: {
      current: parseRank(ranks.current),
      next: parseRank(ranks.next),
      toNext: asNumber(ranks.toNext),
      pct: asNumber(ranks.pct),
    },
    personalPlan: parsePersonalPlan(reply.personalPlan),
    settled: { earned: asNumber(settled.earned), payouts: asNumber(settled.payouts) },
  };
}

/** For the takings alone. The trainer's share of a first day is never the photographer's own. */
export function basePay({ rate, earnedToday }: PortalEarningsLive): number {
  // With a trainee rate of 500 and a salary of 1500 this gives 1500, whatever earnedToday says;
  // with a trainee rate of 0 it gives earnedToday.
  return rate.trainee > 0 ? rate.salary : earnedToday;
}

/** What statistics and payroll will count for the day. */
export function ownPay(live: PortalEarningsLive): number {
  // A total of 0 stands, since only a missing pay leads to basePay.
  return live.pay?.total ?? basePay(live);
}

/** The running month counts open days, and so stands beside sums that leave them out. */
export function openDaysHtml({ open }: NonNullable<PortalWeekStats["month"]>): Html | false {
  // One non-zero sum is enough to show the note; it is left out when both are 0 or absent.
  if (!open?.revenue && !open?.earned) return false;
  return html`<p class="note">Вместе с незакрытыми днями: в них сбор ${fmtRub(open.revenue)}, заработок ${fmtRub(open.earned)}</p>`;
}

export function parseMentees(reply: Fields): PortalMenteeItem[] {
  return asRecords(reply.items).map((item) => ({
    name: asText(item.name),
    location: asText(item.location),
    revenue: asNumber(item.revenue),
    checksCount: asNumber(item.checksCount),
    lastCheckAt: asText(item.lastCheckAt),
    lastCheckLocal: asText(item.lastCheckLocal),
    ended: item.ended === true,
    sinceMin: asNumber(item.sinceMin),
  }));
}

/**
 * A monthly goal is null unless it rounds to at least 1: 0, -200 and 0.4 all mean no goal. The
 * onTrack flag keeps three states, so an absent one is not taken for being behind.
 */
export function parseGoal(goal: unknown): PortalMonthlyGoal | undefined {
  if (!isRecord(goal)) return undefined;
  return {
    monthly: Math.max(0, Math.round(asNumber(goal.monthly))) || null,
    doneMonth: Math.max(0, asNumber(goal.doneMonth)),
    onTrack: typeof goal.onTrack === "boolean" ? goal.onTrack : undefined,
    perDay: asNumber(goal.perDay),
    perDayRevenue: asNumber(goal.perDayRevenue),
  };
}

/**
 * The earlier days keep their sums but no dates, so only their position can tell which day a sum
 * belongs to. The month and the forecast stay undefined when the reply has no record for them.
 */
export function parseWeek({ days, prevDays, weekSum, prevToDate, month, forecast, goal }: Fields): PortalWeekStats {
  // Negative takings are cut to 0, for the days and for the sums alike. The earnings of the month
  // and the forecast do not pass through here and keep their sign.
  const takings = (sum: unknown) => Math.max(0, asNumber(sum));
  return {
    days: asRecords(days).map((day) => ({ date: asText(day.date), dow: asText(day.dow), sum: takings(day.sum) })),
    prevDays: asRecords(prevDays).map((day) => ({ sum: takings(day.sum) })),
    weekSum: takings(weekSum),
    prevToDate: takings(prevToDate),
    month: isRecord(month)
      ? {
          ...asNumbers(month, ["revenue", "earned", "daysWorked"]),
          open: asNumbers(month.open, ["revenue", "earned"]),
        }
      : undefined,
    forecast: isRecord(forecast) ? { earned: asNumber(forecast.earned) } : undefined,
    goal: parseGoal(goal),
  };
}

/**
 * Shared by the totals and by each day of the breakdown, so that both have the same fields; a new
 * field added here reaches both.
 */
function parseStatsFigures(row: Fields): PortalStatsFigures {
  return {
    exits: asNumber(row.exits),
    revenue: asNumber(row.revenue),
    salary: asNumber(row.salary),
    bonus: asNumber(row.bonus),
    payout: asNumber(row.payout),
    ...parseOtherPay(row),
  };
}

/**
 * Totals are present even when the reply has none, while a missing settlement stays undefined and
 * can be told from one of zero.
 */
export function parseStats(reply: Fields): PortalStatsReply {
  return {
    totals: parseStatsFigures(asRecord(reply.totals)),
    settlement: isRecord(reply.settlement) ? parseSettlement(reply.settlement) : undefined,
    openDates: asTexts(reply.openDates),
    breakdown: asRecords(reply.breakdown).map((day) => ({
      date: asText(day.date),
      ...parseStatsFigures(day),
      bonuses: parseBonuses(day.bonuses),
    })),
  };
}
