import type { OfflineResources } from "../../../contracts/offline-operations";
import type { ResourceListKind } from "../../../contracts/offline-resources";
import type { OfflineEngineBridge } from "../../../contracts/outbox";
import type { SignedInProfile } from "../../../contracts/profile";
import { isReadOnlyProfile, resourcePrincipalOf, resourceScopeOf } from "../../../lib/domain/offline-actor";
import { globals } from "../../../lib/globals";
import { oncePerRecord } from "../../../lib/once";
import { publish, requireBridge } from "../../../lib/publish";
import { RESOURCE_IDENTITY_ID } from "./identity";

/** Whose saved rows and queued commands count now, and whether that person may read and write without a network. */

let bridge: OfflineEngineBridge | undefined;

function bind(given: OfflineEngineBridge): void {
  bridge = requireBridge("TarkelOfflineResources", given);
}

const scopeOf = oncePerRecord(resourceScopeOf);

/** Nobody acts while a manager looks at somebody else's cabinet, nor after a pause. */
function isAnybodyActing(): boolean {
  const isPreview =
    Boolean(bridge?.getState().portalAs) || (location.search !== "" && new URLSearchParams(location.search).has("as"));
  return !isPreview && !globalThis.TarkelPWA?.OFFLINE.paused;
}

const actingProfile = (): SignedInProfile => bridge?.getProfile() ?? {};

function principal(profile = actingProfile()): string {
  return isAnybodyActing() ? resourcePrincipalOf(profile) : "";
}

function scope(profile = actingProfile()): string {
  return isAnybodyActing() ? scopeOf(profile) : "";
}

function canRead(profile = actingProfile()): boolean {
  return profile.hiring_only !== true && profile.access_role !== "recruiter" && scope(profile) !== "";
}

function canWrite(profile = actingProfile()): boolean {
  const isHeldBack = isReadOnlyProfile(profile) || profile.mustChangePassword;
  return canRead(profile) && !isHeldBack && !globalThis.TarkelObserverMode?.isReadOnly();
}

/** Saved tasks and documents stay: they belong to their scope and end with their lease. */
async function forget(): Promise<void> {
  globals.closeOfflineResources?.();
  await Promise.all([
    globalThis.TarkelOfflineOperations?.forget(),
    globalThis.TarkelPWA?.snapshotRow(RESOURCE_IDENTITY_ID, null),
  ]);
}

async function open(kind: ResourceListKind): Promise<boolean> {
  const isAccessOn = globalThis.TarkelOfflineAccess?.isEnabled() !== false;
  return isAccessOn && canRead() && globals.openOfflineResources(kind);
}

publish<OfflineResources>("TarkelOfflineResources", {
  bind,
  principal,
  scope,
  canRead,
  canWrite,
  open,
  forget,
});
