import type { OfflineEngineBridge, OutboxBridge } from "../../../contracts/outbox";
import { canonicalJson, sha256Hex } from "../../../lib/canonical-json";
import { globals } from "../../../lib/globals";
import { isIosDevice, isStandaloneApp } from "../../../lib/installed-app";
import { publish, requireBridge } from "../../../lib/publish";
import { pwaIosInstallHint } from "../install/offers";
import { pwaChainedTo, pwaNoteOrder } from "./bodies";
import { pwaCheckAcknowledged } from "./check-receipt";
import { pwaActionsSnapshot, pwaReminderActionsSnapshot, pwaShiftActionsSnapshot } from "./confirmations";
import { pwaOpenDB, pwaReq, pwaStorageTransaction, pwaTransact, pwaTx } from "./database";
import { pwaKeep } from "./direct";
import {
  pwaHiringEditPath,
  pwaLeadStatusLabel,
  pwaOwnPrincipal,
  pwaReminderPath,
  pwaReminderStateValid,
} from "./domain-rules";
import { pwaHiringDraftClear, pwaHiringDraftList, pwaHiringDraftRead, pwaHiringDraftSave } from "./drafts";
import { pwaEnqueue } from "./enqueue";
import { pwaNotifyQueueChanged } from "./events";
import { pwaAccessEpoch, pwaActorRef, pwaChatSessionPrincipal, pwaFence, pwaHiringProfile, pwaPause } from "./fence";
import {
  isWithinLease,
  pwaDistrustIdentity,
  pwaHiringForgetIdentity,
  pwaHiringRememberIdentity,
  pwaHiringSnapshot,
  pwaReminderLease,
} from "./identity-record";
import { pwaOwnWrite, pwaReminderWrite, pwaResourceWrite, pwaShiftWrite } from "./kinds";
import { ownDoors } from "./own-doors";
import { operationsEngine, resourceEngine } from "./owners";
import { pwaQueueAll, pwaQueueChangeExisting, pwaQueueDelete, pwaQueuePut, pwaQueueRecords } from "./queue";
import { resourceDoors } from "./resource-doors";
import { pwaRequestBackgroundSync } from "./retry";
import {
  pwaChatCanWrite,
  pwaHiringActorId,
  pwaHiringCanWrite,
  pwaHiringCommandActor,
  pwaOwnCanWrite,
  pwaOwnScope,
  pwaQueueEligible,
  pwaReminderCanWrite,
  pwaReminderScope,
  pwaShiftCanWrite,
} from "./rights";
import { pwaHiringEditEnqueue, pwaShiftEnqueue, pwaSummaryNoteEnqueue, pwaTaskEnqueue } from "./scoped-enqueue";
import {
  pwaBlobToDataUrl,
  pwaDiscardRejected,
  pwaFlushQueue,
  pwaHoldQueue,
  pwaRetryEntry,
  pwaRetryFailed,
  pwaScopedReconcile,
} from "./sending";
import { pwaInit } from "./start";
import { keepBridge, PWA, pwaRefreshChip } from "./state";
import { pwaStorageError, pwaStorageInspect, pwaStorageStatus } from "./storage-status";
import { pwaIsQueueable } from "./whitelist";
import { pwaOfflineWorkspacePreference } from "./workspace-preference";

function bind(bridge: OutboxBridge): void {
  keepBridge(requireBridge("TarkelPWA", bridge));
  const engineBridge: OfflineEngineBridge = {
    ...bridge,
    getProfile: pwaHiringProfile,
    stable: canonicalJson,
    sha: sha256Hex,
    blobData: pwaBlobToDataUrl,
  };
  resourceEngine()?.bind?.(engineBridge);
  operationsEngine()?.bind?.(engineBridge);
}

export const pwa = publish("TarkelPWA", {
  bind,
  PWA,
  pwaInit,
  pwaRefreshChip,
  pwaOfflineWorkspacePreference,
  pwaStableJson: canonicalJson,
  pwaSha256: sha256Hex,
  pwaBlobToDataUrl,

  // What a person sees
  pwaRenderActions: (place: HTMLElement | null | undefined): Promise<void> => globals.pwaRenderActions(place),
  pwaIosInstallHint,
  isIosDevice,
  isStandaloneApp,

  // The database
  pwaOpenDB,
  pwaTransact,
  pwaStorageTransaction,
  pwaTx,
  pwaReq,
  pwaStorageError,
  pwaStorageInspect,
  pwaStorageStatus,

  // Who is acting
  pwaHiringProfile,
  pwaActorRef,
  pwaChatSessionPrincipal,
  pwaAccessEpoch,
  pwaFence,
  pwaPause,
  pwaDistrustIdentity,
  pwaHiringRememberIdentity,
  pwaHiringForgetIdentity,
  pwaReminderLease,
  isWithinLease,

  /** As `fetch`, for a photographer's week of open places. It keeps the week, and answers it without a network. */
  pwaShiftRead: async (path: string, init?: RequestInit): Promise<Response> =>
    ((await globals.shiftWeekReader?.()) ?? fetch)(path, init),

  // What they may write
  pwaHiringCanWrite,
  pwaHiringActorId,
  pwaHiringCommandActor,
  pwaShiftCanWrite,
  pwaChatCanWrite,
  pwaReminderCanWrite,
  pwaReminderScope,
  pwaOwnCanWrite,
  pwaOwnScope,

  // Into the outbox
  pwaIsQueueable,
  pwaEnqueue,
  pwaKeep,
  pwaShiftEnqueue,
  pwaHiringEditEnqueue,
  pwaTaskEnqueue,
  pwaSummaryNoteEnqueue,
  ...resourceDoors,
  ...ownDoors,

  // What waits
  pwaQueueAll,
  pwaQueueRecords,
  pwaQueuePut,
  pwaQueueDelete,
  pwaQueueChangeExisting,
  pwaQueueEligible,
  pwaNotifyQueueChanged,
  pwaActionsSnapshot,
  pwaShiftActionsSnapshot,
  pwaReminderActionsSnapshot,
  pwaChainedTo,

  // Out of it
  pwaFlushQueue,
  pwaHoldQueue,
  pwaRequestBackgroundSync,
  pwaCheckAcknowledged,
  pwaScopedReconcile,
  pwaRetryFailed,
  pwaRetryEntry,
  pwaDiscardRejected,

  // Rows and forms of the domains
  pwaHiringSnapshot,
  pwaHiringDraftList,
  pwaHiringDraftRead,
  pwaHiringDraftSave,
  pwaHiringDraftClear,
  pwaResourceWrite,
  pwaOwnWrite,
  pwaReminderWrite,
  pwaShiftWrite,
  pwaOwnPrincipal,
  pwaNoteOrder,
  pwaReminderPath,
  pwaReminderStateValid,
  pwaHiringEditPath,
  pwaLeadStatusLabel,
});

declare global {
  var TarkelPWA: typeof pwa | undefined;
}
