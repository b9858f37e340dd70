import type { CityDuel, PhotographerDuel } from "../../contracts/arena";
import type { ArenaModel, Duel } from "./model";
import { duelIsLive, duelStatusRank } from "./views/records";

export interface NetworkDuels {
  photo: PhotographerDuel[];
  city: CityDuel[];
  /** Finals keep their cards for the day, but are not in play. */
  liveCount: number;
}

/** What the city's own read leaves out, its baseline for one, the network's may still know. */
function overlaid<Kind extends Duel>(known: Kind | undefined, own: Kind): Kind {
  const told = Object.entries(own).filter(([, value]) => value !== undefined);
  return { ...own, ...known, ...Object.fromEntries(told), readOnlyNetwork: false };
}

/** The city's own live duels lie over the network's, so they can always be acted on. */
function mergeArenaNetworkDuels<Kind extends Duel>(network: readonly Kind[], own: readonly Kind[]): Kind[] {
  const merged = new Map(network.map((duel) => [duel.id, duel]));
  for (const duel of own.filter(duelIsLive)) merged.set(duel.id, overlaid(merged.get(duel.id), duel));
  return [...merged.values()]
    .filter(({ status }) => status !== "cancelled")
    .sort(
      (one, other) =>
        duelStatusRank(one) - duelStatusRank(other) ||
        Number(other.createdAt > one.createdAt) - Number(other.createdAt < one.createdAt),
    );
}

export function arenaNetworkDuels({ network, workspace, cityDuels }: ArenaModel): NetworkDuels {
  const photo = mergeArenaNetworkDuels(network.data?.photo ?? [], workspace.data?.duels ?? []);
  const city = mergeArenaNetworkDuels(network.data?.city ?? [], cityDuels.data?.items ?? []);
  return { photo, city, liveCount: [...photo, ...city].filter(duelIsLive).length };
}
