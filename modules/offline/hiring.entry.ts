// Leads and interviews without a network: loaded by the hiring screens, and by the outbox itself when such a write waits.
import type { HiringOffline } from "../../contracts/hiring-offline";
import type { DomainHooks } from "../../contracts/outbox";
import { defineEntry } from "../../lib/define-entry";
import { hiringApiErrorMessage } from "../../lib/domain/hiring-refusal";
import { announceChange } from "./hiring/announce";
import { pwaHiringCommandQueueable } from "./hiring/command-fields";
import { authorityFor, pwaHiringCommandEnqueue, pwaHiringCommandPending } from "./hiring/commands";
import { createContactsDialog } from "./hiring/contacts-dialog";
import { isCreated, pwaHiringEnqueue, pwaHiringVerify } from "./hiring/creations";
import { pwaHiringCommandAcknowledged } from "./hiring/proof";
import { pwaHiringRead, pwaHiringSaved } from "./hiring/read";

const hooks: DomainHooks = {
  authorityFor,
  queueable: pwaHiringCommandQueueable,
  verify: pwaHiringVerify,
  async acknowledged(entry, reply) {
    if (entry.meta.kind !== "hiring-create") return pwaHiringCommandAcknowledged(entry, reply);
    if (!isCreated(entry, reply)) throw new Error("Запись принята, но подтверждение неполное — ожидает сверки");
    return true;
  },
  confirmed: async (entry, reply) => announceChange(entry, reply),
  refusalOf: hiringApiErrorMessage,
};

export default defineEntry({
  offersQuietly: ["hiringOutboxHooks", "hiringOffline"],
  mount(host) {
    const openContacts = createContactsDialog(host);
    const offline: HiringOffline = {
      pwaHiringRead: (path, init) => pwaHiringRead(host.transport.request, path, init),
      pwaHiringSaved,
      pwaHiringEnqueue,
      pwaHiringCommandEnqueue,
      pwaHiringCommandPending,
      pwaOpenHiringEdit: (_entity, card) => openContacts(card),
    };
    return { hiringOutboxHooks: async () => hooks, hiringOffline: async () => offline };
  },
});
