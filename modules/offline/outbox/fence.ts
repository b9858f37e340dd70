import type { SignedInProfile } from "../../../contracts/profile";
import { actorRefOf, principalOf } from "../../../lib/domain/identity";
import { globals } from "../../../lib/globals";
import { cancelRetryTimer, host, PWA } from "./state";

export type Profile = SignedInProfile | null | undefined;

/** The acting profile: the live one, or in a cold start that of the adopted identity. */
export function pwaHiringProfile(): SignedInProfile | undefined {
  const { profile } = host().getState();
  return profile?.role ? profile : PWA.hiringOfflineIdentity?.profile;
}

/** Empty while a manager previews somebody's cabinet, so nothing can be kept or sent then. */
export function pwaActorRef(profile: Profile = pwaHiringProfile()): string {
  return profile && !host().getState().portalAs ? actorRefOf(profile) : "";
}

export function pwaChatSessionPrincipal(profile: Profile = pwaHiringProfile()): string {
  return profile && !PWA.paused && !host().getState().portalAs ? principalOf(profile) : "";
}

export function pwaAccessEpoch(): number {
  return PWA.identityEpoch;
}

export interface Fence {
  actor: string;
  /** Somebody was acting at the capture and still is, with the same access. */
  holds(): boolean;
}

/** Captured before an operation's first wait and asked after every one. */
export function pwaFence(actor = pwaActorRef(), epoch = pwaAccessEpoch()): Fence {
  return { actor, holds: () => actor !== "" && !PWA.paused && epoch === pwaAccessEpoch() && actor === pwaActorRef() };
}

/** The identity can no longer be trusted. Nothing is deleted: it all waits for the same person's next page. */
export function pwaPause(): void {
  PWA.paused = true;
  PWA.identityEpoch += 1;
  PWA.hiringOfflineIdentity = null;
  PWA.sentDirectly.clear();
  dispatchEvent(new Event("tarkel:offline-access-paused"));
  for (const id of ["offlineSummaryNoteDialog", "offlineHiringEditDialog"]) document.getElementById(id)?.remove();
  PWA._writeController?.abort();
  cancelRetryTimer();
}

/** The page may go by cities that are no longer the person's. With the new ones it also stamps anew what waits. */
export function learnNewGrant(): void {
  void globals.refreshCities?.(true);
}
