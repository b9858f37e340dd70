/*
 * Turns the device's saved reminders reply into the options of a workspace that works from it.
 * Access is checked before the copy is read, and the returned isValid asks the same fence again,
 * now with the lease counted from savedAt.
 */
import type { Reply } from "../../contracts/reply";
import { globals } from "../../lib/globals";
import type { ColdOptions } from "../../lib/screen/cold/workspace";

const UNREADABLE = "Не удалось открыть личные напоминания";

/** Nothing where nobody may keep reminders here. Throws, with a text for the person, where none are on the device. */
export async function prepareReminders(): Promise<(ColdOptions & { reply: Reply }) | undefined> {
  const pwa = globalThis.TarkelPWA;
  // Where TarkelOfflineAccess is absent this check passes, and the fence and canWriteReminders
  // decide.
  const isAccessOn = globalThis.TarkelOfflineAccess?.capture() ?? (() => true);
  const fence = pwa?.accessFence();
  if (!pwa || !isAccessOn() || !fence?.holds() || !pwa.canWriteReminders()) return undefined;
  const saved = await (await globals.reminderOffline?.())?.savedReminders();
  if (!saved) throw new Error(UNREADABLE);
  const reply: Reply = await saved.json();
  const savedAt = Number(reply.offlineSavedAt);
  return {
    id: "reminderOfflineWorkspace",
    title: "Личные напоминания",
    savedAt,
    isAccessOn,
    reply,
    hasShortcuts: true,
    isValid: () => fence.holds() && pwa.canWriteReminders() && pwa.isWithinLease(savedAt),
    endedText: "Личные записи сохранены. Войдите в тот же аккаунт с интернетом для продолжения",
  };
}
