import type { CityDuel, PhotographerDuel } from "../../contracts/arena";
import { isRecord } from "../parse";

/** The duels among a reply's list. */
export function duelsIn<Duel extends PhotographerDuel | CityDuel>(list: unknown): Duel[] {
  const isDuel = (item: unknown): item is Duel =>
    isRecord(item) && typeof item.kind === "string" && Array.isArray(item.participants);
  return Array.isArray(list) ? list.filter(isDuel) : [];
}
