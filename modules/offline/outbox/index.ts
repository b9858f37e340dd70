/*
 * Gathers the outbox's functions from their own modules into one object and hands it to `publish`
 * as `TarkelPWA`, the name of the global declared at the end. Most members pass through unchanged;
 * the logic written here is `bind` and two thin wrappers. Through `bind` the outbox receives its
 * bridge: the bridge goes into the outbox's state first, and a widened copy then goes to the
 * resource and operations engines.
 */
import type { OfflineEngineBridge, OutboxBridge } from "../../../contracts/outbox";
import { canonicalJson, sha256Hex } from "../../../lib/canonical-json";
import { globals } from "../../../lib/globals";
import { isIosDevice, isStandaloneApp } from "../../../lib/installed-app";
import { publish, requireBridge } from "../../../lib/publish";
import { showIosInstallHint } from "../install/offers";
import { chainedTo, noteOrder } from "./bodies";
import { isCheckAcknowledged } from "./check-receipt";
import { actionsSnapshot, reminderActionsSnapshot, shiftActionsSnapshot } from "./confirmations";
import { openDatabase, outboxStore, requestResult, storageTransaction, transactOutbox } from "./database";
import { keepWrite } from "./direct";
import { hiringEditPath, isReminderState, leadStatusLabel, ownPrincipal, reminderPath } from "./domain-rules";
import { clearDeviceDraft, listDeviceDrafts, readDeviceDraft, saveDeviceDraft } from "./drafts";
import { queueWrite } from "./enqueue";
import { notifyQueueChanged } from "./events";
import { accessFence, actingPrincipal, actingProfile, actingRef, offlineEpoch, pauseAccess } from "./fence";
import {
  distrustIdentity,
  forgetActor,
  isWithinLease,
  rememberActor,
  reminderLease,
  snapshotRow,
} from "./identity-record";
import { isOwnWrite, isReminderWrite, isResourceWrite, isShiftWrite } from "./kinds";
import { ownDoors } from "./own-doors";
import { operationsEngine, resourceEngine } from "./owners";
import { keepProvenWrite, provenWrites } from "./proven-writes";
import { changeQueued, deleteQueued, putQueued, queuedEntries, queueRecords } from "./queue";
import { resourceDoors } from "./resource-doors";
import { requestBackgroundSync } from "./retry";
import {
  actingHiringId,
  canWriteChat,
  canWriteCity,
  canWriteOwn,
  canWriteReminders,
  canWriteShifts,
  commandActor,
  maySendNow,
  ownScope,
  reminderScope,
} from "./rights";
import { enqueueHiringEdit, enqueueShift, enqueueSummaryNote, enqueueTask } from "./scoped-enqueue";
import {
  askForAnswers,
  blobToDataUrl,
  discardRejected,
  discardWithFollowers,
  flushQueue,
  holdQueue,
  reconcileScoped,
  retryEntry,
  retryFailed,
} from "./sending";
import { startOutbox } from "./start";
import { keepBridge, OFFLINE, refreshChip } from "./state";
import { inspectStorage, storageError, storageStatus } from "./storage-status";
import { isQueueablePath } from "./whitelist";
import { offerWorkspacePreference } from "./workspace-preference";

function bind(bridge: OutboxBridge): void {
  // Comes before the engines are touched: should `requireBridge` throw, neither the kept bridge
  // nor an engine has changed.
  keepBridge(requireBridge("TarkelPWA", bridge));
  // The spread stands first, so these four win over members of the same name in the bridge. It
  // copies the members once; one replaced on `bridge` later does not reach the engines.
  // `getProfile` is handed over as a function, not as a profile, so an engine can ask again
  // whenever it needs to know who is acting.
  const engineBridge: OfflineEngineBridge = {
    ...bridge,
    getProfile: actingProfile,
    stable: canonicalJson,
    sha: sha256Hex,
    blobData: blobToDataUrl,
  };
  // An engine that is absent now, or has no `bind`, is passed over silently, and nothing here
  // tries it again. Both engines get the same object, so a change one makes to it shows in the
  // other.
  resourceEngine()?.bind?.(engineBridge);
  operationsEngine()?.bind?.(engineBridge);
}

/**
 * Order matters around the two spreads: a door with the name of an earlier member replaces it, and
 * a later member replaces the door. The doors are copied when this module is evaluated, so one
 * added to `resourceDoors` or `ownDoors` afterwards is missing here. `renderWaitingActions` and
 * `readShiftWeek` look on `globals` at each call instead, so what they need may be set later;
 * without a week reader the request goes to plain `fetch` with the same arguments.
 */
export const pwa = publish("TarkelPWA", {
  bind,
  OFFLINE,
  startOutbox,
  refreshChip,
  offerWorkspacePreference,
  canonicalJson,
  sha256Hex,
  blobToDataUrl,

  // What a person sees
  renderWaitingActions: (place: HTMLElement | null | undefined): Promise<void> => globals.renderWaitingActions(place),
  showIosInstallHint,
  isIosDevice,
  isStandaloneApp,

  // The database
  openDatabase,
  transactOutbox,
  storageTransaction,
  outboxStore,
  requestResult,
  storageError,
  inspectStorage,
  storageStatus,

  // Who is acting
  actingProfile,
  actingRef,
  actingPrincipal,
  offlineEpoch,
  accessFence,
  pauseAccess,
  distrustIdentity,
  rememberActor,
  forgetActor,
  reminderLease,
  isWithinLease,

  /** As `fetch`, for a photographer's week of open places. It keeps the week, and answers it without a network. */
  readShiftWeek: async (path: string, init?: RequestInit): Promise<Response> =>
    ((await globals.shiftWeekReader?.()) ?? fetch)(path, init),

  // What they may write
  canWriteCity,
  actingHiringId,
  commandActor,
  canWriteShifts,
  canWriteChat,
  canWriteReminders,
  reminderScope,
  canWriteOwn,
  ownScope,

  // Into the outbox
  isQueueablePath,
  queueWrite,
  keepWrite,
  enqueueShift,
  enqueueHiringEdit,
  enqueueTask,
  enqueueSummaryNote,
  ...resourceDoors,
  ...ownDoors,

  // What waits
  queuedEntries,
  queueRecords,
  putQueued,
  deleteQueued,
  changeQueued,
  maySendNow,
  notifyQueueChanged,
  actionsSnapshot,
  shiftActionsSnapshot,
  reminderActionsSnapshot,
  chainedTo,

  // Out of it
  flushQueue,
  askForAnswers,
  holdQueue,
  requestBackgroundSync,
  isCheckAcknowledged,
  keepProvenWrite,
  provenWrites,
  reconcileScoped,
  retryFailed,
  retryEntry,
  discardRejected,
  discardWithFollowers,

  // Rows and forms of the domains
  snapshotRow,
  listDeviceDrafts,
  readDeviceDraft,
  saveDeviceDraft,
  clearDeviceDraft,
  isResourceWrite,
  isOwnWrite,
  isReminderWrite,
  isShiftWrite,
  ownPrincipal,
  noteOrder,
  reminderPath,
  isReminderState,
  hiringEditPath,
  leadStatusLabel,
});

declare global {
  // It has to be `var`: a `let` or `const` would not become a property of `globalThis`.
  // `undefined` makes callers allow for a page where nothing is published yet, and `typeof pwa`
  // keeps the type in step with the object above.
  var TarkelPWA: typeof pwa | undefined;
}
