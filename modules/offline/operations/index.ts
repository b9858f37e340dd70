/*
 * Gathers the offline engine from its parts and publishes it as `TarkelOfflineOperations`, with
 * `finance` beside it as `TarkelFinanceOffline`. Reads, drafts and requests go to modules imported
 * up front, while verifying, delivery and audit periods are loaded by a call that needs them.
 */
import type { OfflineOperations } from "../../../contracts/offline-operations";
import { warnOnFailure } from "../../../lib/async";
import { photoMime } from "../../../lib/domain/photo-mime";
import { globals } from "../../../lib/globals";
// Brings what the build makes of an `import()`.
import "../../../lib/net/later";
import { publish } from "../../../lib/publish";
import { forgetInventoryFiles } from "../stored-files/forget";
import { chain } from "./chain";
import { finance } from "./finance";
import { authorityFor, confirmationBody, queueable, release } from "./hooks";
import { actor, bind, canRead, guard } from "./host";
import { forgetIntents } from "./intents";
import { capabilities } from "./leases";
import { forgetReads, read, whenReadSaved } from "./read";
import { request } from "./request";
import { getDraft, revoke, saveDraft, savedReads } from "./store";

// Nothing is sent in the first frame.
const loadVerify = () => import("./verify");
const loadDelivery = () => import("./delivery");
const loadAuditPeriod = () => import("./audit-period");

/**
 * The maps in memory are emptied before the first await. A save still under way then no longer
 * finds itself in `latestSaves`, so its guard fails while `revoke` runs.
 */
async function forget(): Promise<void> {
  forgetReads();
  forgetIntents();
  globals.closeOfflineWorkspace?.();
  await Promise.all([revoke(), forgetInventoryFiles()]);
}

/**
 * A missing `TarkelOfflineAccess` counts as switched on, since undefined is not false; `canRead`
 * must still agree before the workspace is opened.
 */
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
  saveAuditPeriod: async (...period) => (await loadAuditPeriod()).saveAuditPeriod(...period),
  saveDraft,
  getDraft,

  // Commands, and what the outbox asks about them
  request,
  photoMime,
  queueable,
  authorityFor,
  chain,
  confirmationBody,
  // The module system keeps what it has loaded, so later calls cost no second download.
  verify: async (entry) => (await loadVerify()).verify(entry),
  wireBody: async (entry) => (await loadDelivery()).wireBody(entry),
  acknowledged: async (...answer) => (await loadDelivery()).acknowledged(...answer),
  confirmed: async (entry) => (await loadDelivery()).confirmed(entry),
});

publish("TarkelFinanceOffline", finance);

addEventListener("tarkel:offline-actions-removed", ({ detail }) => {
  warnOnFailure("[offline] the secret of a removed command was not erased", () => release(detail.body));
});
