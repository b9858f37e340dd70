import type { OfflineIdentity } from "../../../contracts/outbox";
import { cityOfTab } from "../../../lib/domain/first-city";
import { revokeStamp } from "../../../lib/saved-reads-revoke";
import { actingRef, offlineEpoch } from "./fence";
import { isWithinLease, snapshotRow } from "./identity-record";
import { host, OFFLINE } from "./state";

export type SavedPerson = Pick<OfflineIdentity, "schema" | "profile" | "cities" | "savedAt" | "revokeStamp">;

/**
 * Where the app could not start, the person whom the server last confirmed here acts from now on. Nobody does after a
 * sign-out, a pause or 24 hours.
 */
export async function adoptPerson<Row extends SavedPerson>(
  id: string,
  isAccessOn: () => boolean,
  isSamePerson: (row: Row) => boolean,
): Promise<Row | undefined> {
  const epoch = offlineEpoch();
  const { getState } = host();
  const isNobodyHere = () => isAccessOn() && !OFFLINE.paused && epoch === offlineEpoch() && !getState().profile?.role;
  if (!isNobodyHere() || new URLSearchParams(location.search).has("as")) return undefined;
  const row = await snapshotRow<Row>(id);
  const isUsable = row?.schema === 1 && isWithinLease(row.savedAt) && (row.revokeStamp ?? "") === revokeStamp();
  if (!isUsable || !isSamePerson(row) || !isNobodyHere()) return undefined;
  OFFLINE.hiringOfflineIdentity = row;
  // Forms ask for the city's clock, and go by the list of cities.
  const { profile, cities } = row;
  Object.assign(getState(), { cities, summaryCity: cityOfTab(profile, cities) ?? cities[0]?.code ?? "" });
  return row;
}

export function adoptSavedIdentity(isAccessOn: () => boolean): Promise<OfflineIdentity | undefined> {
  const isSamePerson = ({ actorRef, profile }: OfflineIdentity) => actorRef !== "" && actingRef(profile) === actorRef;
  return adoptPerson("identity", isAccessOn, isSamePerson);
}

export function releaseIdentity(): void {
  Object.assign(host().getState(), { cities: [], summaryCity: "" });
  OFFLINE.hiringOfflineIdentity = null;
}
