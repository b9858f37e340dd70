/*
 * Collects from the device what the shifts screen needs to work without a connection. Access is
 * captured first, then the identity and the asked weeks are read together, and the first week
 * found is handed on with its Monday. The result carries checks that can be asked again later.
 */
import type { OfflineIdentity } from "../../../contracts/outbox";
import type { Reply } from "../../../contracts/reply";
import { actingProfile } from "../../../lib/acting-profile";
import { globals } from "../../../lib/globals";
import { withQuery } from "../../../lib/net/api";
import type { ColdOptions } from "../../../lib/screen/cold/workspace";

export interface KeptWeek {
  monday: string;
  reply: Reply;
}

/** Nothing where the app has started, or for anybody but a photographer. Of the weeks, the first that the device keeps. */
export async function prepareShifts(
  mondays: readonly string[],
): Promise<(ColdOptions & { kept?: KeptWeek }) | undefined> {
  const pwa = globalThis.TarkelPWA;
  // This and the fence are taken before the first await, so that they stand for the access held
  // when the work began.
  const isAccessOn = globalThis.TarkelOfflineAccess?.capture() ?? (() => true);
  const fence = pwa?.accessFence();
  const profile = actingProfile();
  if (!pwa || !fence || globals.state.profile?.role || !pwa.canWriteShifts(profile, profile?.city)) return undefined;
  const [identity, ...weeks] = await Promise.all([
    pwa.snapshotRow<OfflineIdentity>("identity"),
    ...mondays.map((monday) => globals.shiftWeekSaved?.(withQuery("/api/my/open-slots", { week: monday }))),
  ]);
  // When no week is kept the index is -1, so both the reply and the Monday come out undefined and
  // `kept` is left empty.
  const index = weeks.findIndex(Boolean);
  const reply: Reply | undefined = await weeks[index]?.json();
  const monday = mondays[index];
  const savedAt = Number(reply?.offlineSavedAt ?? identity?.savedAt);
  return {
    id: "shiftOfflineWorkspace",
    title: "Смены без связи",
    savedAt,
    isAccessOn,
    hasShortcuts: true,
    // Both the shown data and the identity must be within the lease, and the fence must still hold
    // at the time of asking.
    isValid: () => fence.holds() && [savedAt, identity?.savedAt].every(pwa.isWithinLease),
    kept: reply && monday ? { monday, reply } : undefined,
  };
}
