import type { OfflineIdentity } from "../../../contracts/outbox";
import type { ColdChatCatalog } from "../../../contracts/saved-reads";

/** The rooms of whoever acts, as the server listed them in the last 24 hours. Nothing about the person may have changed since. */
export async function pwaChatCatalog(): Promise<ColdChatCatalog | undefined> {
  const pwa = globalThis.TarkelPWA;
  const profile = pwa?.pwaHiringProfile();
  if (!pwa || !profile || !pwa.pwaChatCanWrite(profile)) return undefined;
  const fence = pwa.pwaFence();
  const scope = pwa.pwaReminderScope(profile);
  const identity = await pwa.pwaHiringSnapshot<OfflineIdentity>("identity").catch(() => undefined);
  const isSame = identity?.actorRef === fence.actor && pwa.pwaReminderScope(identity.profile) === scope;
  if (identity?.schema !== 1 || !isSame) return undefined;
  const kept = await globalThis.TarkelOfflineReads?.getChatCatalog(profile);
  if (!kept) return undefined;
  const isSamePerson = () => fence.holds() && pwa.pwaReminderScope() === scope && pwa.pwaChatCanWrite();
  const valid = () => isSamePerson() && pwa.isWithinLease(identity.savedAt) && kept.valid();
  return valid() ? { ...kept, valid } : undefined;
}
