/*
 * Decides once, at start, whether the page's offline shell or a set of inert operations answers
 * the global offline calls. A candidate must have each required operation and then bind to the
 * frozen bridge without throwing; failing either step selects the fallback. The chosen module's
 * operations are published one by one, so callers use the same names whichever it is.
 */
import type { OfflineShell } from "../../../contracts/offline";
import { expose } from "../../../lib/globals";
import { isBuilt } from "../../../lib/net/module-files";
import { isRecord } from "../../../lib/parse";
import { forwardUntyped } from "../bridge";
import { operationOf } from "../module-calls";

const BRIDGE_MEMBERS = [
  "getElements",
  "getState",
  "readJsonSafe",
  "showToast",
  "refreshDayStatus",
  "rowIsEmpty",
  "scheduleRowSave",
  "schedulePlanSave",
  "flushWorkdayPending",
];

/** Published only by a module that has them; their callers test for them first. */
const OPTIONAL_OPERATIONS = [
  "pwaShiftCanWrite",
  "pwaShiftEnqueue",
  "pwaShiftRead",
  "pwaShiftActionsSnapshot",
  "pwaTaskRead",
  "pwaTaskCommand",
  "pwaTaskFileEnqueue",
  "pwaDocumentsRead",
  "pwaDocumentEnqueue",
  "pwaDocumentSaveFile",
  "pwaDocumentGetSavedFile",
  "pwaDocumentSaveFolderSnapshot",
  "pwaDocumentGetSavedFolder",
];

const pwaUnavailable = () => Promise.reject(new Error("PWA module unavailable"));
const no = () => false;
const nothing = () => {};
const nothingLater = async () => {};

/** What every caller gets while queueing is off: nothing can be queued, and the outbox is empty. */
const INERT_OPERATIONS = {
  pwaOpenDB: pwaUnavailable,
  pwaTx: pwaUnavailable,
  pwaReq: pwaUnavailable,
  pwaQueueAll: async () => [],
  pwaQueuePut: pwaUnavailable,
  pwaQueueDelete: pwaUnavailable,
  pwaIsQueueable: no,
  pwaEnqueue: pwaUnavailable,
  pwaFlushQueue: nothingLater,
  pwaRetryFailed: nothingLater,
  pwaRequestBackgroundSync: no,
  pwaRefreshChip: nothingLater,
  pwaShowChip: nothing,
  isIosDevice: no,
  isStandaloneApp: no,
  pwaIosInstallHint: nothing,
  pwaInitInstall: nothing,
  pwaShowInstallBanner: nothing,
  pwaInit: nothing,
};

/**
 * The inert set doubles as the list of required names: an operation added there also becomes a
 * condition for accepting a real shell.
 */
const OPERATIONS = Object.keys(INERT_OPERATIONS);
const PWA_REQUIRED_API = Object.freeze(["bind", "PWA", ...OPERATIONS]);

const PWA_FALLBACK = Object.freeze({
  PWA: Object.freeze({ QUEUEABLE: new Set<string>(), installPrompt: null, syncing: false }),
  PWA_INSTALL_DISMISS_KEY: "",
  bind: () => null,
  ...INERT_OPERATIONS,
});

/** The choice is final: half an offline shell would take writes that nothing ever sends. */
function chooseModule(candidate: OfflineShell | undefined, bridge: object): object {
  if (
    !candidate ||
    !isRecord(candidate.PWA) ||
    !["bind", ...OPERATIONS].every((name) => operationOf(candidate, name))
  ) {
    // With no candidate and no such module in the build the fallback is the normal case and stays
    // silent. A candidate that is present but incomplete warns whatever the build says.
    const wasExpected = candidate || isBuilt("pwa");
    if (wasExpected) console.warn("[startup] PWA module unavailable or incompatible; offline queue disabled");
    return PWA_FALLBACK;
  }
  try {
    // None of the shell's operations has been published at this point, so a throw here can still
    // switch to the fallback as a whole.
    candidate.bind?.(bridge);
    return candidate;
  } catch (error) {
    console.warn("[startup] PWA bridge failed; offline queue disabled", error);
    return PWA_FALLBACK;
  }
}

export function startPwa(): void {
  const bridge = Object.freeze(forwardUntyped(BRIDGE_MEMBERS));
  const pwaCandidate = globalThis.TarkelPWA;
  const module = chooseModule(pwaCandidate, bridge);
  // The fallback has none of these, so with it they are not published at all.
  const offered = OPTIONAL_OPERATIONS.filter((name) => operationOf(module, name));
  const members = [...OPERATIONS, ...offered, "PWA", "PWA_INSTALL_DISMISS_KEY"];
  const blockNames = {
    TarkelPWABridge: bridge,
    PWA_MODULE: module,
    PWA_FALLBACK,
    PWA_REQUIRED_API,
    pwaCandidate,
    pwaUnavailable,
  };
  // Functions are read from the module and passed on without being bound to it here, so an
  // operation should not count on `this`.
  expose(
    Object.fromEntries([...members.map((name) => [name, Reflect.get(module, name)]), ...Object.entries(blockNames)]),
  );
}
