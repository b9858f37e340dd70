// Leads and interviews without a network: loaded by the hiring screens, and by the outbox itself when such a write waits.
import type { HiringOffline } from "../../contracts/hiring-offline";
import type { DomainHooks } from "../../contracts/outbox";
import { defineEntry } from "../../lib/define-entry";
import { hiringApiErrorMessage } from "../../lib/domain/hiring-refusal";
import { announceChange } from "./hiring/announce";
import { isHiringCommandQueueable } from "./hiring/command-fields";
import { authorityFor, enqueueHiringCommand, isHiringCommandPending } from "./hiring/commands";
import { createContactsDialog } from "./hiring/contacts-dialog";
import { enqueueCandidate, isCreated, verifyCandidate } from "./hiring/creations";
import { nextMarkAfter, noteNextMark } from "./hiring/next-mark";
import { isHiringCommandAcknowledged } from "./hiring/proof";
import { readHiring, savedHiring } from "./hiring/read";

const hooks: DomainHooks = {
  authorityFor,
  queueable: isHiringCommandQueueable,
  verify: verifyCandidate,
  // Creations and commands are proven differently. A creation that the reply doesn't fully confirm
  // throws instead of answering false, so the entry is reported as awaiting reconciliation.
  async acknowledged(entry, reply) {
    if (entry.meta.kind !== "hiring-create") return isHiringCommandAcknowledged(entry, reply);
    if (!isCreated(entry, reply)) throw new Error("Запись принята, но подтверждение неполное — ожидает сверки");
    return true;
  },
  next: nextMarkAfter,
  // The announcement itself is synchronous; async turns anything it throws into a rejected
  // promise.
  confirmed: async (entry, reply) => announceChange(entry, reply),
  refusalOf: hiringApiErrorMessage,
};

export default defineEntry({
  offersQuietly: ["hiringOutboxHooks", "hiringOffline"],
  mount(host) {
    // Made once per mount, so every later edit request reaches the same dialog.
    const openContacts = createContactsDialog(host);
    const offline: HiringOffline = {
      readHiring: (path, init) => readHiring(host.transport.request, path, init),
      savedHiring,
      enqueueCandidate,
      enqueueHiringCommand,
      noteNextMark,
      isHiringCommandPending,
      // The entity is ignored: leads and interviews share the contacts dialog, which gets only the
      // card.
      openHiringEdit: (_entity, card) => openContacts(card),
    };
    // Both offers are functions that hand out the same object at each call, so callers share the
    // hooks and the dialog.
    return { hiringOutboxHooks: async () => hooks, hiringOffline: async () => offline };
  },
});
