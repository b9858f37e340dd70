/*
 * Reads the replies of the live blocks into the shapes that markup.ts draws. Each parser takes its
 * fields one by one through the helpers of lib/parse, so a field that is not named here does not
 * get through. extras.entry.ts hands the parsers to its reads, and the result goes straight to the
 * matching html function. They keep no state and can run in any order.
 */
import type {
  LeaderPlace,
  PortalArenaItem,
  PortalChallenge,
  PortalLeaderLive,
  PortalSettlement,
} from "../../../contracts/portal-today";
import type { Reply } from "../../../contracts/reply";
import { asNumber, asRecord, asRecords, asText, asTexts, isRecord } from "../../../lib/parse";
import { figureOf, parseRank } from "../figures";
import { parseSettlement } from "../pay";

export interface Payslip {
  month: string;
  /**
   * What the month has earned, before payouts and what is taken off.
   */
  total: number;
  /** Of the latest payout; empty before the first. */
  paidAt: string;
  /**
   * Absent when the reply has no figure for what was paid; monthHtml then falls back to paidAt.
   */
  settlement?: PortalSettlement;
  /**
   * Days not yet closed, which total leaves out.
   */
  openDates: string[];
  /** The month before it, whose last days are paid in this one. */
  before: { month: string; left: number; openDates: string[] };
  /** By cities with other money, where somebody worked before a move. */
  owedAbroad: { city: string; currencyCode: string; left: number }[];
}

/**
 * The parts of the settlement lie in the reply itself and not in a record of their own, so
 * parseSettlement gets the whole reply, while paid alone decides whether it is asked.
 */
export function parsePayslip(reply: Reply): Payslip {
  const before = asRecord(reply.before);
  return {
    month: asText(reply.month),
    paidAt: asText(reply.paidAt),
    settlement: figureOf(reply.paid) === undefined ? undefined : parseSettlement(reply),
    total: asNumber(asRecord(reply.gross).total),
    openDates: asTexts(reply.openDates),
    before: { month: asText(before.month), left: asNumber(before.left), openDates: asTexts(before.openDates) },
    owedAbroad: asRecords(reply.owedAbroad).map(({ city, currencyCode, left }) => ({
      city: asText(city),
      currencyCode: asText(currencyCode),
      left: asNumber(left),
    })),
  };
}

/**
 * ahead stays undefined unless it is a record, and gapText relies on that to tell the leader from
 * somebody with a rival in front.
 */
function parsePlace(place: unknown): LeaderPlace {
  const { rank, revenue, total, ahead } = asRecord(place);
  return {
    rank: asNumber(rank),
    revenue: asNumber(revenue),
    total: asNumber(total),
    ahead: isRecord(ahead) ? { employee: asText(ahead.employee), revenue: asNumber(ahead.revenue) } : undefined,
  };
}

/**
 * The id is read under either spelling, and employee_id wins unless it is null or undefined. isMe
 * needs a literal true, so a 1 or a "true" marks nobody.
 */
export function parseLeader(reply: Reply): PortalLeaderLive {
  return {
    network: parsePlace(reply.network),
    city: parsePlace(reply.city),
    top3: asRecords(reply.top3).map((row) => ({
      rank: asNumber(row.rank),
      employee: asText(row.employee),
      employeeId: asText(row.employee_id ?? row.employeeId),
      revenue: asNumber(row.revenue),
      isMe: row.isMe === true,
    })),
  };
}

/**
 * done needs a literal true as well, since it decides about the tick and the celebration.
 */
export function parseChallenges(reply: Reply): PortalChallenge[] {
  return asRecords(reply.challenges).map((challenge) => ({
    key: asText(challenge.key),
    kind: asText(challenge.kind),
    title: asText(challenge.title),
    emoji: asText(challenge.emoji),
    progress: asNumber(challenge.progress),
    target: asNumber(challenge.target),
    pct: asNumber(challenge.pct),
    done: challenge.done === true,
    reward: asText(challenge.reward),
  }));
}

/**
 * arenaHtml puts its own emoji where the rank brings none.
 */
export function parseArena(reply: Reply): PortalArenaItem[] {
  return asRecords(reply.items).map((item) => ({
    employee: asText(item.employee),
    revenue: asNumber(item.revenue),
    isMe: item.isMe === true,
    rank: parseRank(item.rank),
  }));
}
