// The money of a duel: how large the stakes are, when they are fixed, and what a final moves.
import { sumOf } from "../../lib/domain/money";
import { Refusal } from "../ground/http";
import type { City } from "../ground/world";
import type { CityDuelPosting, DuelPosting } from "../pay/postings";
import { type Duel, isOfCities, type Side } from "./duel";
import { type DaySource, type Placed, standingsOf } from "./score";

/**
 * The fixed stake, else what it would be now. Two leaders stake one sum, from the smaller of their salaries; in a group each
 * stakes from their own.
 */
function stakeOf(duel: Duel, placed: readonly Placed[], { side, standing }: Placed): number {
  const { stakeMode, stakeAmount, stakePercent } = duel.conditions;
  if (side.stake !== undefined) return side.stake;
  if (stakeMode === "fixed") return stakeAmount;
  const base = duel.kind === "city_pair" ? Math.min(...placed.map((each) => each.standing.salary)) : standing.salary;
  return Math.round((base * stakePercent) / 100);
}

function fixStakes(duel: Duel, placed: readonly Placed[]): void {
  for (const each of placed) each.side.stake = stakeOf(duel, placed, each);
}

/** Only the percentage of a pair of one city goes on growing with the salary. */
function growsWithSalary({ kind, conditions }: Duel): boolean {
  return kind === "photo_pair" && conditions.stakeMode === "percentage";
}

export function fixStakesAtStart(duel: Duel, source?: DaySource): void {
  if (!growsWithSalary(duel)) fixStakes(duel, standingsOf(duel, source));
}

/** Before anybody has earned, a percentage would be fixed at nothing for good, under a card that promises a sum. */
export function demandStakes(duel: Duel): void {
  const placed = standingsOf(duel);
  if (growsWithSalary(duel) || placed.every((each) => stakeOf(duel, placed, each) > 0)) return;
  const message = "Ставка пока 0: за этот день ещё мало заработано. Запусти зарубу позже или выбери ставку суммой";
  throw new Refusal(409, message, { code: "DUEL_STAKE_EMPTY" });
}

/** Freezes scores, salaries and stakes. */
export function freeze(duel: Duel, at: number, source?: DaySource): void {
  const placed = standingsOf(duel, source);
  fixStakes(duel, placed);
  for (const { side, standing } of placed) side.final = standing;
  duel.endedAt = at;
}

/** What a side's salary is now, and would be after a win and after a loss. */
export function prospectsOf(duel: Duel, placed: readonly Placed[], own: Placed) {
  const stake = stakeOf(duel, placed, own);
  const { salary } = own.standing;
  const pot = sumOf(placed, (each) => stakeOf(duel, placed, each)) - stake;
  return { stake, salary, win: salary + pot, lose: salary - stake, debt: Math.max(0, stake - salary) };
}

/** The losers' stakes, which the winner gets. */
export function transferOf({ status, sides, winnerKey }: Duel): number {
  return status === "settled" ? sumOf(sides, ({ key, stake = 0 }) => (key === winnerKey ? 0 : stake)) : 0;
}

/** Over a duel's sides these add up to zero. */
export function gainOf(duel: Duel, side: Side): number {
  if (duel.status !== "settled") return 0;
  return side.key === duel.winnerKey ? transferOf(duel) : 0 - (side.stake ?? 0);
}

function gainsIn(duel: Duel, city: City) {
  return duel.sides.flatMap((side) =>
    side.city === city && gainOf(duel, side) ? { ...side, amount: gainOf(duel, side) } : [],
  );
}

export function photographerPostings(duel: Duel, city: City): DuelPosting[] {
  if (isOfCities(duel)) return [];
  return gainsIn(duel, city).map(({ key: employeeId, name, date, amount }) => ({ employeeId, name, date, amount }));
}

export function leaderPostings(duel: Duel, city: City): CityDuelPosting[] {
  return gainsIn(duel, city).flatMap(({ leader, date, amount }) =>
    leader ? { accountId: leader.id, date, amount } : [],
  );
}
