// The boards of closed days, by takings and by quality.
import type { PortalLeaderboardReply, PortalTopRow, PortalTopScopeBlock } from "../../../contracts/portal-today";
import type { Period } from "../../../lib/domain/calendar";
import { sumOf } from "../../../lib/domain/money";
import { oncePerRecord } from "../../../lib/once";
import { perExit } from "../../gamification/honours";
import { gamificationOf } from "../../gamification/records";
import { contendersOf, type Share, sharesIn } from "../../leaderboard/board";
import type { PersonSums } from "../../pay/people";
import type { Cabinet } from "../photographer";
import { citiesOfOneCurrency, ranked } from "./ranking";

const LISTED_ROWS = 50;
/** Of shifts, and of checks. */
const LEAST_FOR_QUALITY = 3;

/**
 * A negative part counts as 0, and so does an empty whole, which avoids dividing by zero.
 */
const percent = (part: number, whole: number) => (whole > 0 ? Math.round((Math.max(0, part) * 100) / whole) : 0);

/** Years of days come as the same list while nobody has touched them. */
const habitsOver = oncePerRecord((days: PersonSums["days"]) => {
  // Takings of 100 and 300 have the mean 200 and a spread of 100 + 100 = 200. With no days the
  // mean is NaN, but there is no day to compare with it.
  const mean = sumOf(days, ({ revenue }) => revenue) / days.length;
  return {
    spread: sumOf(days, ({ revenue }) => Math.abs(revenue - mean)),
    disciplined: days.filter(({ minutes, checkSum, revenue }) => minutes > 0 && checkSum === revenue).length,
  };
});

/**
 * Clean checks were neither corrected nor deleted. Stability falls as the days' takings stray from their mean. A
 * disciplined day has its hours entered and its takings backed by checks.
 */
function quality({ days, exits, shifts, revenue, checkCount, cleanChecks, voidedChecks }: PersonSums) {
  const { spread, disciplined } = habitsOver(days);
  // Deleted checks are added to the whole, so each one lowers the rate: 8 clean of 9 present and 1
  // deleted make 80.
  const cleanRate = percent(cleanChecks, checkCount + voidedChecks);
  // Takings of 400 with a spread of 200 give 50. A spread larger than the takings gives 0, not a
  // negative figure.
  const stability = percent(revenue - spread, revenue);
  const discipline = percent(disciplined, exits);
  const eligible = shifts >= LEAST_FOR_QUALITY && checkCount >= LEAST_FOR_QUALITY;
  // Clean checks weigh half, the other two a quarter each: 90, 50 and 80 give 45 + 12.5 + 20,
  // rounded to 78. With too few shifts or checks the score is 0, but the three rates are still
  // returned.
  const score = eligible ? Math.round(cleanRate / 2 + stability / 4 + discipline / 4) : 0;
  return { eligible, score, cleanRate, stability, discipline };
}

/**
 * Rank 0 holds until `ranked` writes a place over it. Rows that are not eligible for the quality
 * board keep 0 there.
 */
function topRow(total: PersonSums, isMe: boolean): PortalTopRow {
  const { name, employeeId, revenue, shifts } = total;
  return { rank: 0, name, employeeId, isMe, revenue, exits: shifts, perExit: perExit(total), ...quality(total) };
}

/**
 * `rows` must be a whole ranked list, as the neighbour is found by rank. The gap is undefined for
 * the leader and for somebody who is not listed, and 0 when the figures are equal.
 */
function ownPlace(rows: readonly PortalTopRow[], figure: "revenue" | "score") {
  const own = rows.find(({ isMe }) => isMe);
  const ahead = own && rows[own.rank - 2];
  return { own, gap: ahead && ahead[figure] - own[figure] };
}

function scopeBlock(people: readonly PortalTopRow[]): PortalTopScopeBlock {
  const byTakings = ranked(people, ({ revenue }) => revenue);
  // Built from the list by takings, so of two equal scores the one with larger takings stands
  // higher. Ranking again replaces the place by takings with the place by quality.
  const byQuality = ranked(
    byTakings.filter(({ eligible }) => eligible),
    ({ score }) => score,
  );
  const unjudged = people.filter(({ eligible }) => !eligible);
  const [takings, judged] = [ownPlace(byTakings, "revenue"), ownPlace(byQuality, "score")];
  // Only the listed rows are cut to 50. The own row, its rank, the gap and the counts come from
  // the full lists, so they also hold for somebody in place 70. With one person on the board,
  // `awardRows` has a single row.
  return {
    rows: byTakings.slice(0, LISTED_ROWS),
    my: takings.own,
    myRank: takings.own?.rank,
    count: byTakings.length,
    gapToNext: takings.gap,
    awardRows: byTakings.filter(({ rank }) => rank === 1 || rank === byTakings.length),
    qualityRows: [...byQuality, ...unjudged].slice(0, LISTED_ROWS),
    myQuality: judged.own ?? unjudged.find(({ isMe }) => isMe),
    myQualityRank: judged.own?.rank,
    qualityCount: byQuality.length,
    gapToNextQuality: judged.gap,
  };
}

export function leaderboard({ city: home, employee }: Cabinet, period: Period): PortalLeaderboardReply {
  const isOwn = ({ total }: Share) => total.employeeId === employee.id;
  // A person may have worked in several cities, so one own share among theirs is enough to mark
  // the row.
  const rowsOf = (shares: readonly Share[]) =>
    contendersOf(home.world, shares).map((person) => topRow(person, person.shares.some(isOwn)));
  const shares = sharesIn(citiesOfOneCurrency(home), period);
  // The city's rows are made from its own shares alone, not cut out of the network's, so both
  // figures and places are those of the city.
  return {
    city: scopeBlock(rowsOf(shares.filter(({ city }) => city === home))),
    network: scopeBlock(rowsOf(shares)),
    leaderboardMemes: gamificationOf(home.world).leaderboardMemes,
  };
}
