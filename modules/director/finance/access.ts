import type { AppState } from "../../../contracts/state";
import type { DirectorData } from "../reads/data";

export const READ_ONLY = "Доступ только для просмотра — обновите данные директора";

/** Nothing is written by an observer, or from a copy saved on the device: the month's, or the given read's. */
export function dirFinanceReadOnly(
  { profile }: Pick<AppState, "profile">,
  { dirSummary }: Pick<DirectorData, "dirSummary">,
  payload?: object | null,
): boolean {
  const isSaved = [dirSummary, payload].some((read) => read && Object.hasOwn(read, "offlineSavedAt"));
  return Boolean(profile?.read_only_admin || profile?.read_only) || isSaved;
}
