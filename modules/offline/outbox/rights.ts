import type { OutboxWrite } from "../../../contracts/outbox";
import type { SignedInProfile } from "../../../contracts/profile";
import { hiringActorIdOf, isAccountId, isUserId, principalOf } from "../../../lib/domain/identity";
import { asText } from "../../../lib/parse";
import { citiesOf } from "./bodies";
import { actingProfile, actingRef, type Profile } from "./fence";
import { familyOfRow, type KindedRow } from "./kinds";
import { resourceEngine } from "./owners";
import { host, OFFLINE } from "./state";

/** Who may write what without a network. The server judges again when the write arrives. */

function isObserving(): boolean {
  return globalThis.TarkelObserverMode?.isReadOnly() === true;
}

function isWriter(profile: Profile): profile is SignedInProfile {
  if (!profile?.role || !actingRef(profile) || isObserving()) return false;
  return !profile.read_only && !profile.read_only_admin && !["viewer", "observer"].includes(profile.role);
}

export function isOneCity(city: unknown): city is string {
  return typeof city === "string" && city !== "" && city !== "all";
}

export function actingHiringId(profile: Profile = actingProfile()): string {
  return profile ? hiringActorIdOf(profile) : "";
}

/** Also the right to a city's day notes and new tasks. */
export function canWriteCity(profile: Profile, city: unknown): boolean {
  if (!isWriter(profile) || profile.role === "employee" || host().getState().portalMode || !isOneCity(city))
    return false;
  return profile.is_admin === true || (profile.cities ?? []).includes(city);
}

export function canWriteShifts(profile: Profile, city: unknown): boolean {
  if (!isWriter(profile) || profile.role !== "employee" || !isOneCity(city)) return false;
  return city === profile.city && actingRef(profile) === `emp:${asText(profile.employee_id)}`;
}

export function reminderScope(profile: Profile = actingProfile()): string {
  if (!profile?.role) return "";
  const { id, uid, aid, accountId, employee_id, role } = profile;
  const isKnown = [id, uid].some(isUserId) || [aid, accountId].some(isAccountId);
  return isKnown ? JSON.stringify([id, uid, aid, accountId, employee_id, role].map(asText)) : "";
}

/** Texts to colleagues, also from the cabinet. */
export function canWriteChat(profile: Profile = actingProfile()): boolean {
  return isWriter(profile) && !profile.ro && !profile.mustChangePassword;
}

export function canWriteReminders(profile: Profile = actingProfile()): boolean {
  return canWriteChat(profile) && !host().getState().portalMode && reminderScope(profile) !== "";
}

/** A photographer's own profile and galleries belong to their account, employee record and city together. */
export function ownScope(profile: Profile = actingProfile()): string {
  const principal = profile?.role === "employee" && principalOf(profile);
  return principal ? JSON.stringify([principal, asText(profile?.employee_id), profile?.city ?? ""]) : "";
}

export function canWriteOwn(profile: Profile = actingProfile()): boolean {
  if (!profile || profile.ro || profile.mustChangePassword) return false;
  return canWriteShifts(profile, profile.city) && ownScope(profile) !== "";
}

/** What a hiring command is stamped with: any change of account, role or cities makes it another actor. */
export function commandActor(profile: Profile = actingProfile()): Record<string, unknown> {
  const cities = profile?.is_admin ? null : [...new Set(profile?.cities)].sort();
  return { id: actingHiringId(profile), role: profile?.role ?? "", cities };
}

export function canWriteScoped(profile: Profile, write: OutboxWrite): boolean {
  if (!profile) return false;
  const family = familyOfRow(write);
  if (family === "resource") {
    const resources = resourceEngine();
    return resources?.canWrite(profile) === true && write.meta.personalScope === resources.scope(profile);
  }
  if (family === "own") return canWriteOwn(profile) && profile.city === write.body.city;
  const cities = citiesOf(write);
  const canWrite = family === "shift" ? canWriteShifts : canWriteCity;
  return cities.length > 0 && cities.every((city) => canWrite(profile, city));
}

/** By family; empty where the person may do no such work at all. */
function presentScopes(): Record<string, string> {
  const resources = resourceEngine();
  return {
    personal: reminderScope(),
    own: canWriteOwn() ? ownScope() : "",
    resource: resources?.canRead() ? resources.scope() : "",
  };
}

/**
 * A test of rows against the scopes of this moment. A row outside them is neither shown on a screen, nor sent, nor
 * confirmed, but stays stored until its scope returns or its owner removes it.
 */
export function scopeTest(): (row: KindedRow) => boolean {
  const scopes = presentScopes();
  return (row) => {
    const scope = scopes[familyOfRow(row)];
    return scope === undefined || (scope !== "" && scope === (row.meta?.personalScope ?? row.personalScope));
  };
}

/** Finds the entries that the account made under rights or for a city that it has no more. */
export function formerScopeTest(): (entry: OutboxWrite) => boolean {
  const isCurrent = scopeTest();
  const isKnown = !OFFLINE.paused && resourceEngine() !== undefined;
  return (entry) => isKnown && !isCurrent(entry);
}

export function isInScope(row: KindedRow): boolean {
  return scopeTest()(row);
}

/** Whether an entry may be sent or retried now. */
export function maySendNow(entry: KindedRow & { actorRef: string }): boolean {
  return entry.actorRef === actingRef() && isInScope(entry) && !isObserving();
}
