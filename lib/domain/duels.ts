import type { CityDuel, DuelStatus, PhotographerDuel } from "../../contracts/arena";
import { isRecord } from "../parse";

export const DUEL_STATUS_LABELS: Readonly<Record<DuelStatus, string>> = {
  active: "Идёт сейчас",
  pending: "Ждёт подтверждения",
  settled: "Зафиксирована",
  cancelled: "Отменена",
};

/** The duels among a reply's list. */
export function duelsIn<Duel extends PhotographerDuel | CityDuel>(list: unknown): Duel[] {
  const isDuel = (item: unknown): item is Duel =>
    isRecord(item) && typeof item.kind === "string" && Array.isArray(item.participants);
  return Array.isArray(list) ? list.filter(isDuel) : [];
}
