import type { SignedInProfile } from "../../../contracts/profile";
import { actorRefOf, principalOf } from "../../../lib/domain/identity";
import { globals } from "../../../lib/globals";
import { cancelRetryTimer, host, OFFLINE } from "./state";

export type Profile = SignedInProfile | null | undefined;

/** The acting profile: the live one, or in a cold start that of the adopted identity. */
export function actingProfile(): SignedInProfile | undefined {
  const { profile } = host().getState();
  return profile?.role ? profile : OFFLINE.hiringOfflineIdentity?.profile;
}

/** Empty while a manager previews somebody's cabinet, so nothing can be kept or sent then. */
export function actingRef(profile: Profile = actingProfile()): string {
  return profile && !host().getState().portalAs ? actorRefOf(profile) : "";
}

export function actingPrincipal(profile: Profile = actingProfile()): string {
  return profile && !OFFLINE.paused && !host().getState().portalAs ? principalOf(profile) : "";
}

export function offlineEpoch(): number {
  return OFFLINE.identityEpoch;
}

export interface Fence {
  actor: string;
  /** Somebody was acting at the capture and still is, with the same access. */
  holds(): boolean;
}

/** Captured before an operation's first wait and asked after every one. */
export function accessFence(actor = actingRef(), epoch = offlineEpoch()): Fence {
  return { actor, holds: () => actor !== "" && !OFFLINE.paused && epoch === offlineEpoch() && actor === actingRef() };
}

/** The identity can no longer be trusted. Nothing is deleted: it all waits for the same person's next page. */
export function pauseAccess(): void {
  OFFLINE.paused = true;
  OFFLINE.identityEpoch += 1;
  OFFLINE.hiringOfflineIdentity = null;
  OFFLINE.sentDirectly.clear();
  dispatchEvent(new Event("tarkel:offline-access-paused"));
  for (const id of ["offlineSummaryNoteDialog", "offlineHiringEditDialog"]) document.getElementById(id)?.remove();
  OFFLINE._writeController?.abort();
  cancelRetryTimer();
}

/** The page may go by cities that are no longer the person's. With the new ones it also stamps anew what waits. */
export function learnNewGrant(): void {
  void globals.refreshCities?.(true);
}
