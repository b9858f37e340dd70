import { type ArenaChoices, type Duel, isCityDuel } from "../model";

export function duelIsLive({ status }: Duel): boolean {
  return status === "pending" || status === "active";
}

export function duelNeedsAction(duel: Duel): boolean {
  return duel.canTiebreak || (isCityDuel(duel) ? duel.canConfirm : duel.canApprove);
}

export function duelIsMine(duel: Duel): boolean {
  return duelNeedsAction(duel) || duel.canCancel || duel.canFinish;
}

export function duelMatchesArenaFilter(duel: Duel, { filter }: Pick<ArenaChoices, "filter" | "search">): boolean {
  return filter !== (isCityDuel(duel) ? "photo" : "city");
}
