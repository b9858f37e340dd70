/*
 * Derives who is preparing offline data, for which city and for which working day, or throws the
 * reason why that cannot be settled. The result is a snapshot with a key over everything it
 * depends on. Long operations hold on to it and call isCurrent after each wait, which derives the
 * context again and compares the keys.
 */
import type { SignedInProfile } from "../../../contracts/profile";
import type { WorksetBridge, WorksetProfileKind } from "../../../contracts/workset";
import { mondayOf } from "../../../lib/domain/calendar";
import { isDay } from "../reads/shapes";

export interface WorksetContext {
  profileKind: WorksetProfileKind;
  profile: SignedInProfile;
  city: string;
  date: string;
  week: string;
  scope: string;
  actor: string;
  key: string;
  /** Asked after every wait: whatever was found for another person, city or day is dropped. */
  isCurrent(): boolean;
}

function mayHire(profile: SignedInProfile): boolean {
  if (["employee", "viewer", "observer"].includes(profile.role ?? "") || globalThis.TarkelObserverMode?.isReadOnly())
    return false;
  return !profile.read_only && !profile.read_only_admin && !profile.mustChangePassword;
}

function maySee(profile: SignedInProfile, city: string): boolean {
  // An employee passes for any city here, while other roles need a flag or the city in their list.
  return Boolean(profile.is_admin || profile.is_owner || profile.role === "employee" || profile.cities?.includes(city));
}

/** Throws the reason, in the person's words, why nothing can be prepared now. */
export function deriveContext(bridge: WorksetBridge | undefined): WorksetContext {
  const { TarkelOfflineAccess: access, TarkelOfflineResources: resources, TarkelPWA: outbox } = globalThis;
  if (access?.isEnabled() === false) throw new Error("Офлайн-доступ выключен на этом устройстве");
  const input = bridge?.getContext();
  const profile = input?.profile;
  // For hiring the profile alone decides. Otherwise the resources must agree, and if they are not
  // loaded the person does not qualify.
  const qualifies = profile?.role && (input?.profileKind === "hr" ? mayHire(profile) : resources?.canRead(profile));
  if (!bridge || !input || !profile || !qualifies || input.preview || outbox?.OFFLINE.paused) {
    throw new Error("Подтвердите аккаунт и доступ к городу с интернетом");
  }

  const { profileKind, timeZone } = input;
  const isOwnDay = profileKind === "photographer";
  // A photographer's city comes from the profile, not from the city chosen on the screen.
  const city = (isOwnDay ? profile.city || profile.emp_city || "" : input.city).toLowerCase();
  if (!city || city === "all" || (isOwnDay && profile.role !== "employee") || !maySee(profile, city)) {
    throw new Error("Выберите один доступный город");
  }
  if (!timeZone) throw new Error("Не найден часовой пояс города");
  const date = bridge.cityOperationalDateIso(timeZone);
  if (!isDay(date)) throw new Error("Не определена рабочая дата города");
  const [scope, actor] = [resources?.scope(profile), outbox?.actingRef()];
  if (!scope || !actor) throw new Error("Аккаунт не подтверждён");

  // A change in any of these makes the context stale. The week is left out because it follows from
  // the date.
  const key = JSON.stringify([
    access?.generation?.(),
    scope,
    outbox?.offlineEpoch(),
    actor,
    profileKind,
    city,
    date,
    timeZone,
  ]);
  // A derivation that throws, for example after access was switched off, gives undefined and so
  // counts as no longer current.
  const isCurrent = () => contextOrNothing(bridge)?.key === key;
  return { profileKind, profile, city, date, week: mondayOf(date), scope, actor, key, isCurrent };
}

export function contextOrNothing(bridge: WorksetBridge | undefined): WorksetContext | undefined {
  try {
    return deriveContext(bridge);
  } catch {
    return undefined;
  }
}
