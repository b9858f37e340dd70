// One tally of finals, from which league, champions, history and tower are all read.
import type { DuelLeagueRow, DuelTowerReply, DuelTowerRow } from "../../contracts/arena-league";
import type { City, World } from "../ground/world";
import { currencyOf, type Duel, isOfCities, type Side } from "./duel";
import { duelsOf } from "./records";
import { gainOf } from "./stakes";

export const FIRST_ELO = 1000;
const ELO_STEP = 32;

export interface Tally {
  /** From the latest final. */
  side: Side;
  elo: number;
  duels: number;
  wins: number;
  net: number;
  /** How often each opponent was met. */
  met: Map<string, { name: string; times: number }>;
}

/** Settled and cancelled duels, in the order in which they were decided. */
export function decidedDuels(world: World): Duel[] {
  const decided = duelsOf(world).filter(({ decidedAt }) => decidedAt !== undefined);
  return decided.sort((first, second) => (first.decidedAt ?? 0) - (second.decidedAt ?? 0));
}

/** In a group the winner beats each loser, and these games together weigh as much as one. */
function rate(winner: Tally, losers: readonly Tally[]): void {
  const before = winner.elo;
  for (const loser of losers) {
    const gain = ELO_STEP / losers.length / (1 + 10 ** ((before - loser.elo) / 400));
    winner.elo += gain;
    loser.elo -= gain;
  }
}

/** Of one kind and one currency: tenge are never added to roubles. */
export function tallyOf(duels: readonly Duel[], kind: DuelLeagueRow["kind"], currencyCode: string): Tally[] {
  const tallies = new Map<string, Tally>();
  const counts = (duel: Duel) =>
    duel.status === "settled" && isOfCities(duel) === (kind === "city") && currencyOf(duel) === currencyCode;
  for (const duel of duels.filter(counts)) {
    const playing = duel.sides.map((side) => {
      const tally = tallies.get(side.key) ?? { side, elo: FIRST_ELO, duels: 0, wins: 0, net: 0, met: new Map() };
      tallies.set(side.key, tally);
      tally.side = side;
      tally.duels += 1;
      tally.net += gainOf(duel, side);
      for (const { key, name } of duel.sides) {
        if (key !== side.key) tally.met.set(key, { name, times: (tally.met.get(key)?.times ?? 0) + 1 });
      }
      return tally;
    });
    const winner = playing.find(({ side }) => side.key === duel.winnerKey);
    if (!winner) continue;
    winner.wins += 1;
    rate(
      winner,
      playing.filter((tally) => tally !== winner),
    );
  }
  // As the table shows it: between equal ratings wins and money decide, not a hidden fraction.
  const rating = ({ elo }: Tally) => Math.round(elo);
  return [...tallies.values()].sort((first, second) => rating(second) - rating(first) || byWins(first, second));
}

function byWins(first: Tally, second: Tally): number {
  return second.wins - first.wins || second.net - first.net;
}

export function leagueRow({ side, elo, duels, wins, net }: Tally, place: number): DuelLeagueRow {
  return {
    kind: side.leader ? "city" : "photo",
    rank: place + 1,
    subjectKey: side.key,
    displayName: side.name,
    city: side.city.title,
    elo: Math.round(elo),
    duels,
    wins,
    losses: duels - wins,
    winRate: Math.round((wins / duels) * 100),
    netMinor: net * 100,
  };
}

/** Photographers of all time by wins: those of `city`, or everybody who counts in its currency. */
export function towerOf(city: City, askedScope: unknown, selfId = ""): DuelTowerReply {
  const scope = askedScope === "network" ? "network" : "city";
  const { world, currencyCode } = city;
  const tallies = tallyOf(decidedDuels(world), "photo", currencyCode)
    .filter(({ side }) => scope === "network" || side.city === city)
    .sort((first, second) => byWins(first, second) || first.side.name.localeCompare(second.side.name, "ru"));
  const items = tallies.map((tally): DuelTowerRow => {
    const { side, duels, wins, net } = tally;
    return {
      rank: tallies.findIndex((other) => byWins(other, tally) === 0) + 1,
      employeeId: side.key,
      name: side.name,
      avatarUrl: "",
      city: side.city.title,
      duels,
      wins,
      losses: duels - wins,
      winRate: wins / duels,
      netWinnings: net,
      isSelf: side.key === selfId,
    };
  });
  return { ok: true, scope, currencyCode, items, self: items.find(({ isSelf }) => isSelf) ?? null };
}
