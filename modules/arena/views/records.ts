// What every view asks of a duel, whoever its sides are.
import type { DuelStatus } from "../../../contracts/arena";
import { DUEL_STATUS_LABELS } from "../../../lib/domain/duels";
import { pluralize, twoDigits } from "../../../lib/text";
import { type ArenaChoices, type Duel, isCityDuel } from "../model";

/**
 * A status without a label is shown as its raw code.
 */
export function duelStatusLabel(status: DuelStatus): string {
  return DUEL_STATUS_LABELS[status] ?? status;
}

/** Behind the number of duels that run or wait. */
export const liveWords = (count: number) =>
  pluralize(count, "активная или ожидающая", "активных и ожидающих", "активных и ожидающих");

export function duelIsLive({ status }: Duel): boolean {
  return status === "pending" || status === "active";
}

/** Running duels come first, then the waiting ones. */
export function duelStatusRank({ status }: Duel): number {
  // The lower rank goes first. Whatever neither runs nor waits shares rank 2.
  if (status === "active") return 0;
  return status === "pending" ? 1 : 2;
}

export function duelNeedsAction(duel: Duel): boolean {
  // A waiting duel asks for nothing but an agreement, and the two kinds name that right
  // differently.
  if (duel.status === "pending") return isCityDuel(duel) ? duel.canConfirm : duel.canApprove;
  // An undecided tie counts for those who have the right to settle it, whatever the status of the
  // duel.
  const awaitsWinner = isCityDuel(duel)
    ? duel.awaitingTiebreak && duel.canTiebreak
    : duel.tieNeedsDecision && duel.canFinish;
  return awaitsWinner || (duel.status === "active" && duel.finishRequired && duel.canFinish);
}

/**
 * Rights count as well as taking part: someone who may cancel or finish a duel finds it under
 * «mine» without playing in it.
 */
export function duelIsMine(duel: Duel): boolean {
  if (duelNeedsAction(duel) || duel.canCancel || duel.canFinish) return true;
  return isCityDuel(duel)
    ? duel.participants.some((side) => side.isOwnCaptain)
    : duel.participants.some((person) => person.isCurrentUser);
}

/** Whether what was typed into a search field is found among these words. */
export function isFoundAmong(search: string, words: readonly (string | undefined)[]): boolean {
  // The words are joined by spaces, so a search may run across two neighbours, such as a name and
  // the city after it. An empty search matches everything.
  return words.join(" ").toLocaleLowerCase("ru").includes(search.trim().toLocaleLowerCase("ru"));
}

function searchWords(duel: Duel): (string | undefined)[] {
  const sides = isCityDuel(duel)
    ? duel.participants.flatMap((side) => [side.cityName, side.city, side.captainName])
    : [
        duel.city,
        duel.cityTitle,
        ...duel.cities,
        ...duel.participants.flatMap((person) => [person.name, person.employeeId, person.city, person.cityTitle]),
      ];
  // The status goes in as its code, not as the label on the card.
  return [duel.wagerComment, duel.status, ...sides];
}

/**
 * Keyed by the type of the filter, so a filter added there fails to compile until it has a test
 * here.
 */
const FILTERS: Readonly<Record<ArenaChoices["filter"], (duel: Duel) => boolean>> = {
  all: () => true,
  photo: (duel) => !isCityDuel(duel),
  city: isCityDuel,
  mine: duelIsMine,
  actions: duelNeedsAction,
};

export function duelMatchesArenaFilter(
  duel: Duel,
  { filter, search }: Pick<ArenaChoices, "filter" | "search">,
): boolean {
  return FILTERS[filter](duel) && isFoundAmong(search, searchWords(duel));
}

/** «1 ч 02 мин». */
export function duelLiveDuration(seconds: number): string {
  // Seconds are rounded and kept from going below zero, then cut to whole minutes: 3725 gives 62,
  // shown as «1 ч 02 мин».
  const minutes = Math.floor(Math.max(0, Math.round(seconds)) / 60);
  return minutes >= 60 ? `${Math.floor(minutes / 60)} ч ${twoDigits(minutes % 60)} мин` : `${minutes} мин`;
}

/** «14:00–15:30», or as much of it as is known. */
export function windowLabel(start: string, end: string): string {
  // Empty ends drop out together with the dash. With neither known the result is an empty string,
  // which callers replace by a length.
  return [start, end].filter(Boolean).join("–");
}
