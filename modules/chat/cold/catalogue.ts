import type { OfflineIdentity } from "../../../contracts/outbox";
import type { ColdChatCatalog } from "../../../contracts/saved-reads";

/** The rooms of whoever acts, as the server listed them in the last 24 hours. Nothing about the person may have changed since. */
export async function coldChatCatalog(): Promise<ColdChatCatalog | undefined> {
  const pwa = globalThis.TarkelPWA;
  const profile = pwa?.actingProfile();
  if (!pwa || !profile || !pwa.canWriteChat(profile)) return undefined;
  const fence = pwa.accessFence();
  const scope = pwa.reminderScope(profile);
  const identity = await pwa.snapshotRow<OfflineIdentity>("identity").catch(() => undefined);
  const isSame = identity?.actorRef === fence.actor && pwa.reminderScope(identity.profile) === scope;
  if (identity?.schema !== 1 || !isSame) return undefined;
  const kept = await globalThis.TarkelOfflineReads?.getChatCatalog(profile);
  if (!kept) return undefined;
  const isSamePerson = () => fence.holds() && pwa.reminderScope() === scope && pwa.canWriteChat();
  const valid = () => isSamePerson() && pwa.isWithinLease(identity.savedAt) && kept.valid();
  return valid() ? { ...kept, valid } : undefined;
}
