import type { OfflineOperations } from "../../../contracts/offline-operations";
import { warnOnFailure } from "../../../lib/async";
import { photoMime } from "../../../lib/domain/photo-mime";
import { globals } from "../../../lib/globals";
import { publish } from "../../../lib/publish";
import { forgetInventoryFiles } from "../stored-files/forget";
import { saveAuditPeriod } from "./audit-period";
import { chain } from "./chain";
import { finance } from "./finance";
import { acknowledged, authorityFor, confirmationBody, confirmed, queueable, release, wireBody } from "./hooks";
import { actor, bind, canRead, guard } from "./host";
import { forgetIntents } from "./intents";
import { capabilities } from "./leases";
import { forgetReads, read, whenReadSaved } from "./read";
import { request } from "./request";
import { getDraft, revoke, saveDraft, savedReads } from "./store";
import { verify } from "./verify";

async function forget(): Promise<void> {
  forgetReads();
  forgetIntents();
  globals.closeOfflineWorkspace?.();
  await Promise.all([revoke(), forgetInventoryFiles()]);
}

async function open(): Promise<boolean> {
  const isAccessOn = globalThis.TarkelOfflineAccess?.isEnabled() !== false;
  return isAccessOn && canRead() && globals.openOfflineWorkspace();
}

publish<OfflineOperations>("TarkelOfflineOperations", {
  bind,
  actor,
  guard,
  forget,
  open,

  // Reads and what is kept of them
  read,
  capabilities,
  snapshots: () => savedReads(() => true),
  whenReadSaved,
  saveAuditPeriod,
  saveDraft,
  getDraft,

  // Commands, and what the outbox asks about them
  request,
  photoMime,
  queueable,
  authorityFor,
  chain,
  verify,
  wireBody,
  acknowledged,
  confirmationBody,
  confirmed,
});

publish("TarkelFinanceOffline", finance);

addEventListener("tarkel:offline-actions-removed", ({ detail }) => {
  warnOnFailure("[offline] the secret of a removed command was not erased", () => release(detail.body));
});
