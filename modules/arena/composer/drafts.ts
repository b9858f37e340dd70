// The two creation forms as data. Numbers are kept as typed, and are judged when the form is sent.
import type { CityDuelMetric, DuelMode, StakeMode } from "../../../contracts/arena";
import { asNumber, asRecord, asText, asTexts } from "../../../lib/parse";

/**
 * The photographers' form also writes this limit out as 5 in its texts, which have to change
 * together with it.
 */
export const MOST_PHOTOGRAPHERS = 5;
export const MOST_CITIES = 13;
export const LONGEST_COMMENT = 160;
/**
 * Applied when a draft is read from the device or a template. A length typed into the form passes
 * without these bounds.
 */
export const MINUTES = { least: 15, most: 720 };
export const HIGHEST_STAKE: Readonly<Record<StakeMode, number>> = { fixed: 1_000_000, percentage: 100 };

export interface CommonDraft {
  /** "<city>|<date>" */
  scope: string;
  format: "pair" | "group";
  stakeMode: StakeMode;
  /**
   * The sum and the percentage are kept side by side, so switching the mode and back brings the
   * earlier stake again.
   */
  stakeAmount: number;
  stakePercent: number;
  durationMinutes: number;
  wagerComment: string;
}

export interface PhotographerDuelDraft extends CommonDraft {
  first: string;
  second: string;
  /**
   * Includes first and second, when set, ahead of the others. Change the three together through
   * withPhotographers.
   */
  participantEmployeeIds: string[];
  crossCity: boolean;
  duelMode: DuelMode;
  startLocal: string;
  endLocal: string;
}

export interface CityDuelDraft extends CommonDraft {
  challengerCity: string;
  opponentCity: string;
  participantCityCodes: string[];
  /** There is no default: it decides who pays. */
  metric: CityDuelMetric | "";
  windowMode: DuelMode;
}

/**
 * NaN passes through both bounds unchanged, so callers replace it beforehand.
 */
const clamp = (value: number, least: number, most: number) => Math.min(most, Math.max(least, Math.round(value)));
/**
 * Keeps the first appearance of a key and drops empty ones: A, empty, B, A becomes A, B.
 */
const distinct = (keys: readonly string[]) => [...new Set(keys)].filter(Boolean);

/**
 * The result is a whole number from 1 to the mode's highest: 150 percent gives 100, and 0 gives 1.
 * A text that is no number gives the fallback, or 1 where the fallback is itself 0 or NaN.
 */
export function normalizeDuelStakeValue(kind: StakeMode, typed: unknown, fallback = 1): number {
  const value = Number(typed);
  return clamp(Number.isFinite(value) ? value : fallback || 1, 1, HIGHEST_STAKE[kind]);
}

export function stakeOf({ stakeMode, stakeAmount, stakePercent }: CommonDraft): number {
  return stakeMode === "percentage" ? stakePercent : stakeAmount;
}

/**
 * Touches the stake of the given mode and leaves the other one out, so merging the result into a
 * draft does not erase it.
 */
export function withStake(stakeMode: StakeMode, stake: number): Partial<CommonDraft> {
  return stakeMode === "percentage" ? { stakeMode, stakePercent: stake } : { stakeMode, stakeAmount: stake };
}

/**
 * Zero counts as missing and takes the usual value before the bounds apply. With 30 usual minutes,
 * a stored 0 gives 30, 5 gives 15 and 900 gives 720.
 */
function readCommon(stored: Record<string, unknown>, scope: string, usualMinutes: number): CommonDraft {
  return {
    scope,
    format: stored.format === "group" ? "group" : "pair",
    stakeMode: stored.stakeMode === "percentage" ? "percentage" : "fixed",
    stakeAmount: normalizeDuelStakeValue("fixed", asNumber(stored.stakeAmount) || 500),
    stakePercent: normalizeDuelStakeValue("percentage", asNumber(stored.stakePercent) || 10),
    durationMinutes: clamp(asNumber(stored.durationMinutes) || usualMinutes, MINUTES.least, MINUTES.most),
    wagerComment: asText(stored.wagerComment).trim().slice(0, LONGEST_COMMENT),
  };
}

/** From the device or a template; from nothing, the fresh form. */
export function readPhotoDraft(value: unknown, scope: string): PhotographerDuelDraft {
  const stored = asRecord(value);
  return {
    ...readCommon(stored, scope, 30),
    first: asText(stored.first),
    second: asText(stored.second),
    participantEmployeeIds: asTexts(stored.participantEmployeeIds),
    crossCity: stored.crossCity === true,
    duelMode: stored.duelMode === "day" ? "day" : "timed",
    startLocal: asText(stored.startLocal),
    endLocal: asText(stored.endLocal),
  };
}

export function readCityDraft(value: unknown, scope: string, ownCity: string): CityDuelDraft {
  const stored = asRecord(value);
  // The own city stands in when the field is absent altogether. A challenger stored as empty stays
  // empty, so a place that was cleared is not filled again on restoring.
  const { metric, challengerCity = ownCity } = stored;
  return {
    ...readCommon(stored, scope, 60),
    challengerCity: asText(challengerCity),
    opponentCity: asText(stored.opponentCity),
    participantCityCodes: asTexts(stored.participantCityCodes),
    metric: metric === "total_revenue" || metric === "revenue_per_exit" ? metric : "",
    windowMode: stored.windowMode === "timed" ? "timed" : "day",
  };
}

/** The first two are named beside the list. Set apart from it, a removed one would come back. */
export function withPhotographers(ids: readonly string[]) {
  const [first = "", second = ""] = ids;
  return { first, second, participantEmployeeIds: distinct(ids).slice(0, MOST_PHOTOGRAPHERS) };
}

export function withCities(codes: readonly string[]) {
  const [challengerCity = "", opponentCity = ""] = codes;
  return { challengerCity, opponentCity, participantCityCodes: distinct(codes).slice(0, MOST_CITIES) };
}

/** A pair keeps an emptied place; a group closes ranks. */
function lineUp(
  format: CommonDraft["format"],
  pair: [string, string],
  list: string[],
  isOffered: (key: string) => boolean,
) {
  // The named pair goes first, which keeps its places when the list repeats the same keys in
  // another order.
  const selected = distinct([...pair, ...list]).filter(isOffered);
  // More than two people cannot be shown as a pair, so the format gives way to the list: a pair A,
  // B with a list of A, B, C becomes a group of three.
  if (format === "group" || selected.length > 2) return { format: "group" as const, keys: selected };
  // If A of the pair A, B is no longer offered, the result is an empty first place and B still
  // second. In a group B would move up to first.
  const [first = "", second = ""] = pair.map((key) => (isOffered(key) ? key : ""));
  return { format, keys: [first, second === first ? "" : second] };
}

/** Without those who cannot take part. While the candidates are not known (`undefined`), nobody is dropped. */
export function duelDraftFor(
  draft: PhotographerDuelDraft,
  candidateIds: readonly string[] | undefined,
): PhotographerDuelDraft {
  // An unknown list accepts everyone. Treating it as empty would wipe a restored draft before the
  // candidates had been read.
  const isOffered = (id: string) => candidateIds?.includes(id) ?? true;
  const { format, keys } = lineUp(draft.format, [draft.first, draft.second], draft.participantEmployeeIds, isOffered);
  return { ...draft, format, ...withPhotographers(keys) };
}

/**
 * The same rules for cities: until the eligible ones are known, the draft keeps what it names.
 */
export function cityDuelDraft(draft: CityDuelDraft, cityCodes: readonly string[] | undefined): CityDuelDraft {
  const isOffered = (code: string) => cityCodes?.includes(code) ?? true;
  const { format, keys } = lineUp(
    draft.format,
    [draft.challengerCity, draft.opponentCity],
    draft.participantCityCodes,
    isOffered,
  );
  return { ...draft, format, ...withCities(keys) };
}
