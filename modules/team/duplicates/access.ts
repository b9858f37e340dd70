import type { AppState } from "../../../contracts/state";

export function canUseDupMerge({ profile }: Pick<AppState, "profile">): boolean {
  return Boolean(profile && profile.role !== "employee" && (profile.is_admin || profile.cities?.length));
}

/** What was read, filtered and searched under one of these is not shown under another. */
export function dupActorScope({ profile, cities }: Pick<AppState, "profile" | "cities">): string {
  const actor = profile?.uid ?? profile?.id ?? "session";
  const codes = cities.map(({ code }) => code);
  return JSON.stringify([actor, profile?.role, Boolean(profile?.is_admin), profile?.cities?.toSorted(), codes.sort()]);
}
