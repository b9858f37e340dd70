// The arena's store. It belongs to the network, because a duel can span cities.
import { asText } from "../../lib/parse";
import { auditTrail } from "../ground/audit";
import { Refusal } from "../ground/http";
import { worldRecords } from "../ground/records";
import { isManagement } from "../ground/rights";
import { type Actor, type City, timestamp, type World } from "../ground/world";
import { currencyOf, type Duel, isOfCities, isPlayedOn, isTied, namesIn, type Practice, type Side } from "./duel";
import { seededDuels } from "./seed";

/** Oldest first. A seeded final that is called off stays in the seed: it tells what had been paid. */
export const duelsOf = worldRecords("arena.duels", (world): Duel[] => [
  ...seededDuels(world).finals.map((duel) => ({ ...duel })),
  ...seededDuels(world).live,
]);

export const practicesOf = worldRecords("arena.practices", (world): Practice[] => [...seededDuels(world).practices]);

/** With the cancelled ones. */
export function duelsOn(city: City, date: string): Duel[] {
  return duelsOf(city.world).filter((duel) => isPlayedOn(duel, city, date));
}

/** Those whose winner nobody has named yet, for as long as that takes. */
export function tiesOf(world: World): Duel[] {
  return duelsOf(world).filter(isTied);
}

/** Who has staked the leader's share of a day, once the duel is decided. The next leader has never agreed to win or lose it. */
export function stakerOn(city: City, date: string): Actor | undefined {
  const decided = duelsOn(city, date).find((duel) => isOfCities(duel) && duel.status === "settled");
  return decided?.sides.find((side) => side.city === city)?.leader;
}

function moneyDuelsOf(city: City, date: string, employeeId: string): Duel[] {
  const isOwn = (side: Side) => side.key === employeeId && side.city === city && side.date === date;
  return duelsOf(city.world).filter((duel) => !isOfCities(duel) && duel.sides.some(isOwn));
}

/** The one money duel that a photographer may have on a day. */
export function moneyDuelOf(city: City, date: string, employeeId: string): Duel | undefined {
  return moneyDuelsOf(city, date, employeeId).find(({ status }) => status === "active" || status === "settled");
}

/** Until both have agreed a challenge binds nobody, so there may be several. Those that wait for the employee's own word come first. */
export function challengesOf(city: City, date: string, employeeId: string): Duel[] {
  const hasAgreed = ({ sides }: Duel) => Number(sides.some(({ key, confirmed }) => key === employeeId && confirmed));
  const pending = moneyDuelsOf(city, date, employeeId).filter(({ status }) => status === "pending");
  return pending.sort((one, other) => hasAgreed(one) - hasAgreed(other));
}

export function duelById(world: World, id: unknown, fits: (duel: Duel) => boolean = () => true): Duel {
  const duel = duelsOf(world).find((known) => known.id === asText(id));
  if (!duel || !fits(duel)) throw new Refusal(404, "Заруба не найдена");
  return duel;
}

/** As the log tells it. */
const windowFields = (window: Duel["window"]) => ({
  from: window ? timestamp(window.from) : null,
  to: window ? timestamp(window.to) : null,
});

/** A duel as plain data, for the audit log and the backup. */
export function duelFacts({ id, kind, status, sides, window, endedAt, winnerKey, cancelReason, conditions }: Duel) {
  const { stakeAmount, ...terms } = conditions;
  return {
    id,
    kind,
    status,
    ...terms,
    stakeMinor: stakeAmount * 100,
    window: window ?? null,
    endedAt: endedAt ?? null,
    winnerKey: winnerKey ?? null,
    cancelReason: cancelReason ?? "",
    sides: sides.map(({ key, name, city, date, leader, confirmed, stake, final }) => ({
      key,
      name,
      city: city.code,
      date,
      leaderName: leader?.fullName ?? null,
      confirmed,
      stakeMinor: stake === undefined ? null : stake * 100,
      revenueMinor: final ? final.revenue * 100 : null,
    })),
  };
}

export const duelTrail = auditTrail<Duel>({
  entity: "duel",
  right: isManagement,
  describe(duel) {
    const { id, window: _window, ...fields } = duelFacts(duel);
    const { city, date } = duel.sides[0];
    return {
      id,
      city,
      fields: { ...fields, ...windowFields(duel.window) },
      target: { route: "duels", businessDate: date, recordLabel: namesIn(duel) },
      detail: { currency: currencyOf(duel) },
    };
  },
});

export const practiceTrail = auditTrail<Practice>({
  entity: "arena_practice",
  right: isManagement,
  describe: ({ id, city, date, status, players, window }) => ({
    id,
    city,
    fields: { status, players, ...windowFields(window) },
    target: { route: "duels", businessDate: date, recordLabel: players.map(({ name }) => name).join(" · ") },
  }),
});
