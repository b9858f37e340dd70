import type { WorkdayScope, WorkdayWrite } from "../../../contracts/workday";
import { workdayScope } from "../../../lib/domain/workday-row";
import { workdayMandatoryChecksOwner } from "../checks-read";
import { createDayCommands } from "../commands";
import { offlineDayReady } from "../commands/outbox";
import type { WorkdayBridge, WorkdayContext, WorkdayOwners } from "../context";
import { workdayDraftPlanOwner } from "../drafts";
import { workdayEditor } from "../editor";
import { workdayInitialLoadOwner } from "../initial-load";
import { workdayManualChecks } from "../manual-check";
import { workdayMergeOwner } from "../merge";
import { workdayReadOwner } from "../optional-reads";
import { workdayRowCodec } from "../row-codec";
import { workdayRowCommands } from "../row-commands";
import { workdayWriteSettlement } from "../settlement";
import { render, showSaveState } from "./painting";
import { requestJson, requestJsonTimed } from "./requests";

export type Clock = Pick<WorkdayContext, "now" | "setTimer" | "clearTimer">;

const DEVICE_CLOCK: Clock = {
  now: () => Date.now(),
  setTimer: (callback, ms) => setTimeout(callback, ms),
  clearTimer: (timer) => clearTimeout(timer),
};

/**
 * One workday runtime: the owners, and the two facts that all of them compare against. It starts nothing, and
 * all that it knows of the page, the network and the storage comes through the bridge.
 */
export function createEngine(bridge: WorkdayBridge, clock = DEVICE_CLOCK): WorkdayContext {
  const state = bridge.getState();
  let activeScope: WorkdayScope = "";
  let ackGeneration = 0;

  const currentWorkdayScope = () => workdayScope(bridge.currentCity(), state.date);
  const isActiveWorkdayScope = (scope = activeScope) => scope === activeScope && scope === currentWorkdayScope();
  const canWriteWorkday = (operation: WorkdayWrite) => bridge.canWriteWorkday(operation) === true;

  function captureWriteOwner(scope = activeScope) {
    const { profile } = state;
    const describeWriter = () => JSON.stringify([state.profile, state.cities, state.portalMode, state.portalAs]);
    const writer = describeWriter();
    return () =>
      isActiveWorkdayScope(scope) &&
      state.profile === profile &&
      !state.bootHalted &&
      canWriteWorkday("saveRow") &&
      describeWriter() === writer;
  }

  // An owner keeps the record and looks a sibling up only when it calls it.
  const owners: WorkdayOwners = Object.create(null);

  const context: WorkdayContext = {
    ...clock,
    bridge,
    state,
    elements: bridge.getElements(),
    owners,

    currentWorkdayScope,
    isActiveWorkdayScope,
    getActiveWorkdayScope: () => activeScope,
    setActiveWorkdayScope(scope) {
      activeScope = scope;
    },
    getWorkdayAckGeneration: () => ackGeneration,
    advanceWorkdayAckGeneration() {
      ackGeneration += 1;
    },

    writeRuntime(operation) {
      if (!canWriteWorkday(operation)) throw new Error("Режим просмотра: изменения недоступны");
    },
    canWriteWorkday,
    canDeleteRow: () => canWriteWorkday("deleteRow"),
    canWriteManualCheck: () => canWriteWorkday("manual-check") && !state.dayClosedPersisted,
    captureWriteOwner,

    requestJson: (url, init) => requestJson(bridge, url, init),
    requestJsonTimed: (url, init, timeoutMs) => requestJsonTimed(context, url, init, timeoutMs),
    offlineDayReady: () => offlineDayReady(context),

    render: (options) => render(context, options),
    showRowSaveError: (message) => bridge.reportWorkdaySaveError(message),
    showSaveState: (status) => showSaveState(context, status),
  };

  Object.assign(owners, {
    codec: workdayRowCodec.create(context),
    drafts: workdayDraftPlanOwner.create(context),
    rowCommands: workdayRowCommands.create(context),
    commands: createDayCommands(context),
    merge: workdayMergeOwner.create(context),
    checks: workdayMandatoryChecksOwner.create(context),
    reads: workdayReadOwner.create(context),
    editor: workdayEditor.create(context),
    manualChecks: workdayManualChecks.create(context),
    initialLoad: workdayInitialLoadOwner.create(context),
    settlement: workdayWriteSettlement.create(context),
  } satisfies WorkdayOwners);
  return context;
}
