import type { OfflineIdentity } from "../../../contracts/outbox";
import type { SignedInProfile } from "../../../contracts/profile";
import { warnOnFailure } from "../../../lib/async";
import { isPrincipal } from "../../../lib/domain/identity";
import { DAY_MS } from "../../../lib/durations";
import { globals } from "../../../lib/globals";
import { revokeStamp } from "../../../lib/saved-reads-revoke";
import { openDatabase, transactOutbox } from "./database";
import { accessFence, actingRef, type Fence, pauseAccess } from "./fence";
import { loadDomain, resourceEngine } from "./owners";
import { canWriteCity, canWriteOwn, canWriteReminders, canWriteShifts, reminderScope } from "./rights";
import { host, OFFLINE } from "./state";

export const HIRING_OFFLINE_LEASE_MS = DAY_MS;

const IDENTITY = "identity";
const always = () => true;

/** A clock that was set back makes a record invalid, never younger. */
export function isWithinLease(savedAt: unknown): boolean {
  const age = typeof savedAt === "number" ? Date.now() - savedAt : Number.NaN;
  return age >= 0 && age <= HIRING_OFFLINE_LEASE_MS;
}

/** Reads one row of the snapshot store; with a value it replaces the row, with `null` it deletes it. */
export async function snapshotRow<Row extends object = Record<string, unknown>>(
  id: string,
  value?: Row | null,
  isCurrent: () => boolean = always,
): Promise<Row | undefined> {
  if (value === undefined) {
    return transactOutbox(OFFLINE.SNAPSHOTS, "readonly", ({ store, read }) => read(store(OFFLINE.SNAPSHOTS).get(id)));
  }
  const owner = id === IDENTITY && value ? accessFence(String(Reflect.get(value, "actorRef"))) : undefined;
  await openDatabase();
  if (owner && !owner.holds()) throw new Error("Аккаунт изменился");
  if (!isCurrent()) return undefined;
  await transactOutbox(OFFLINE.SNAPSHOTS, "readwrite", ({ store }) => {
    if (!isCurrent()) return;
    // Signing out renews the stamp at once, also on a page that cannot reach this database.
    if (value) store(OFFLINE.SNAPSHOTS).put({ ...value, id, ...(owner && { revokeStamp: revokeStamp() }) });
    else store(OFFLINE.SNAPSHOTS).delete(id);
  });
  return undefined;
}

/** The saved identity, as long as it is the fence's actor's and within its lease. */
export async function leasedIdentity(fence: Fence): Promise<OfflineIdentity | undefined> {
  const row = await snapshotRow<OfflineIdentity>(IDENTITY);
  const isLeased = row?.schema === 1 && row.actorRef === fence.actor && isWithinLease(row.savedAt);
  return isLeased && fence.holds() ? row : undefined;
}

/** For a write. Its page may have been open for longer than the lease, so the server is asked before anything is refused. */
export async function writingIdentity(fence: Fence): Promise<OfflineIdentity | undefined> {
  const row = await leasedIdentity(fence);
  if (row || !navigator.onLine || !fence.holds() || !(await globals.confirmSignIn?.())) return row;
  await rememberActor(fence.holds);
  return leasedIdentity(fence);
}

export async function reminderLease(scope = reminderScope()): Promise<OfflineIdentity> {
  const row = await leasedIdentity(accessFence());
  const scopes = [reminderScope(), row?.personalScope, row && reminderScope(row.profile)];
  const isSame = scopes.every((each) => each === scope) && isWithinLease(row?.personalSavedAt);
  if (!row || !canWriteReminders() || !isSame || !isPrincipal(row.personalActorRef)) {
    throw new Error("Для личных напоминаний сначала войдите с интернетом. Локальный доступ — 24 часа");
  }
  return row;
}

/** No cold start opens afterwards. Queued writes and drafts stay. */
export async function forgetActor(): Promise<void> {
  OFFLINE.reminderAuthority = null;
  await Promise.all([snapshotRow(IDENTITY, null), resourceEngine()?.forget?.()]);
}

export function forgetIdentitySoon(): void {
  warnOnFailure("[offline] the saved identity was not erased", forgetActor);
}

/** The server no longer takes this page for whom it acts. */
export function distrustIdentity(): void {
  forgetIdentitySoon();
  pauseAccess();
}

type PersonalPart = Pick<OfflineIdentity, "personalScope" | "personalActorRef" | "personalSavedAt">;

/** Outlives a reload: until the reminders are read again, the stored row alone knows whose they are. */
async function personalPart(profile: SignedInProfile, actorRef: string): Promise<PersonalPart | undefined> {
  if (!canWriteReminders(profile)) return undefined;
  const stored = OFFLINE.reminderAuthority ? undefined : await snapshotRow<OfflineIdentity>(IDENTITY);
  // They may just have been read.
  const { reminderAuthority: read } = OFFLINE;
  const known: PersonalPart | undefined = read
    ? { personalScope: read.scope, personalActorRef: read.actorRef, personalSavedAt: read.savedAt }
    : stored?.actorRef === actorRef
      ? stored
      : undefined;
  if (known?.personalScope !== reminderScope(profile) || !isWithinLease(known.personalSavedAt)) return undefined;
  const { personalScope, personalActorRef, personalSavedAt } = known;
  return { personalScope, personalActorRef, personalSavedAt };
}

export async function rememberActor(isCurrent: () => boolean = always): Promise<void> {
  const { profile, cities: granted, bootHalted, offlineStartup } = host().getState();
  const actorRef = actingRef();
  if (!isCurrent() || !actorRef || OFFLINE.paused || !profile?.role) return;
  if (bootHalted || offlineStartup || !navigator.onLine) return;
  const { city = "" } = profile;
  const cities = canWriteShifts(profile, city)
    ? [{ code: city, title: city }]
    : granted.filter(({ code }) => canWriteCity(profile, code));
  const personal = await personalPart(profile, actorRef);
  if (!cities.length && !personal) {
    // Only this record: an observer has nowhere to write, yet keeps the sections saved for reading.
    await snapshotRow(IDENTITY, null, isCurrent);
    return;
  }
  const identity: OfflineIdentity = { schema: 1, actorRef, profile, cities, savedAt: Date.now(), ...personal };
  await snapshotRow(IDENTITY, identity, isCurrent);
  if (!isCurrent() || !canWriteOwn(profile)) return;
  warnOnFailure("[offline] own data was not preloaded", async () => (await loadDomain("own"))?.preload?.());
}
