/*
 * Holds the data side of a photographer's own shift: it reads the server's replies into OwnShift
 * and draws a single check. parseShift builds a whole shift from a full reply, while withCheck
 * derives the next one from the shift on screen and the reply to a new check. Both take the streak
 * and the rank from parseGame. The functions change nothing they are given, so the caller keeps
 * the current shift.
 */
import type { Html } from "../../contracts/html";
import type { Reply } from "../../contracts/reply";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { asNumber, asRecord, asRecords, asText } from "../../lib/parse";

interface OwnCheck {
  amount: number;
  at: string;
  deletion?: { hasReason: boolean; by: string };
}

/**
 * count is kept apart from checks because it comes from the server as a figure of its own.
 */
export interface OwnShift {
  total: number;
  count: number;
  streakDays: number;
  rank: string;
  checks: OwnCheck[];
}

export const NO_SHIFT: OwnShift = { total: 0, count: 0, streakDays: 0, rank: "", checks: [] };

/**
 * newRank is the bare label for a message, while rank has the emotion in front. Both are empty
 * when the reply has no label.
 */
export function parseGame(value: unknown) {
  const game = asRecord(value);
  const label = asText(asRecord(game.rank).label);
  return {
    streakDays: asNumber(game.streakDays),
    rank: label && `${asText(game.emotion) || "🔥"} ${label}`,
    newRank: game.rankUp ? label : "",
    milestone: asNumber(game.milestone),
  };
}

function parseCheck(check: Record<string, unknown>): OwnCheck {
  const deletion = { hasReason: Boolean(check.deletionReason), by: asText(check.deletedBy) };
  return { amount: asNumber(check.amount), at: asText(check.at), deletion: check.voided ? deletion : undefined };
}

export function parseShift(reply: Reply): OwnShift {
  const { streakDays, rank } = parseGame(reply.game);
  const checks = asRecords(reply.checks).map(parseCheck);
  return { total: asNumber(reply.shiftTotal), count: asNumber(reply.count), streakDays, rank, checks };
}

/** The shift after an accepted check. One that the server knew already is not counted again. */
export function withCheck(shift: OwnShift, amount: number, reply: Reply): OwnShift {
  // The rank may be missing from the reply, and then the known one stays; the streak is taken as
  // it comes.
  const { streakDays, rank } = parseGame(reply.game);
  // With count 3, a new check gives 4 and goes to the top of the list; a repeat leaves 3 and the
  // list as it was.
  const added = reply.dedup ? [] : [{ amount, at: asText(asRecord(reply.check).at) }];
  return {
    total: asNumber(reply.shiftTotal, shift.total + amount),
    count: shift.count + added.length,
    streakDays,
    rank: rank || shift.rank,
    checks: [...added, ...shift.checks],
  };
}

/**
 * The caller passes money in, since the currency depends on the city, which a check does not
 * carry.
 */
export function checkHtml({ amount, at, deletion }: OwnCheck, money: (amount: number) => string): Html {
  const note = deletion?.hasReason ? "Удалён · причина сохранена в журнале" : "Удалён · причина не указана";
  return html`<li class="photog-check${deletion && " is-voided"}">
    ${icon("receipt-text")}<b class="amount">${money(amount)}</b><span class="caption">${at}</span>
    ${deletion && html`<span class="note"><span>${note}</span>${deletion.by && html` · <span data-i18n-skip>${deletion.by}</span>`}</span>`}
  </li>`;
}
