/*
 * Links the tasks script and gives the rest of the app two ways in: published operations, and the
 * frozen `TarkelTasksBridge` for other screens. Reads through that bridge and through the global
 * `tskState` share one proxy, which asks the bound module for its state at each access and falls
 * back to a record of nulls. Actions take another path, through global names such as `loadTasks`,
 * so these must be published before a screen uses them.
 */
import { MONTHS_GENITIVE } from "../../../lib/domain/calendar";
import { globals } from "../../../lib/globals";
import { asRecord } from "../../../lib/parse";
import { callGlobal } from "../bridge";
import { exposeFacades, linkModule } from "../link";
import { exposeUntyped, forwardTo, forwardWords, operationsOf } from "../untyped";

const OPERATIONS = {
  effects: `tskLoadEvents tskSendComment loadTasks renderTskNavBadge tskApplyTask tskAction tskHandleAction
    tskDelete tskActionRaw openTaskEditDialog submitTaskEdit tskLoadTargets openTaskDialog renderTaskPrio
    renderTaskAsgSug renderTaskAsgPicked submitTaskCreate openTaskReturnDialog submitTaskReturn
    openTaskSubmitDialog renderTaskShots tskUploadAttachment renderTaskAttachChips tskAttachFromInput
    tskAddShots submitTaskProof loadMyTasksBlock renderMyTasksBlock openMyTasksDialog renderMyTasksDialog
    tskToggleCheck renderTskClEditor tskClAdd loadTaskRules renderRecKind renderRecDays renderRecMode
    renderRecPrio renderRecCity renderRecAsgSug renderRecAsgPicked openTaskRecurDialog submitTaskRecur
    tskRecToggleEnabled tskRecDelete tskLoadTemplates renderTaskTplRow tskApplyTemplate tskSaveTemplate
    tskDeleteTemplate openTaskReassignDialog renderTaskReasgSug tskReassignPick openTaskDialogWith
    tskDelegatedClick tskAttachFilesToTask tskPickAndAttach`,
  binder: "bindTasks",
  rights: `tskCanCreate tskIsClosed`,
  texts: `tskTodayIso tskDateShort tskDueChip tskAvaHtml tskStatusChip tskKindBadge tskChecklistChip
    tskChecklistHtml tskGroupChip tskFlowHtml tskTimelineHtml tskComposerHtml tskActionsHtml tskCardHtml
    tskRecScheduleText`,
  values: `tskFindTask`,
};

/** What other screens may do with tasks. The server checks every permission again. */
function tasksForOtherScreens(tskState: Record<string, unknown>) {
  // Tells a list that is absent from one that is empty: `items` gives `null` while the fallback is
  // in use, and `[]` once the module holds no tasks.
  const listOf = (field: string) => () => (Array.isArray(tskState[field]) ? tskState[field] : null);
  return Object.freeze({
    items: listOf("items"),
    // Returns the proxy itself, so a screen that assigns to a field writes into the module's
    // state.
    readState: () => tskState,
    counts: () => tskState.counts,
    cities: () => globals.state.cities,
    profile: () => globals.state.profile ?? {},
    toast: forwardTo("showToast"),
    // One of the three is enough: a profile with no rights but one city may create, while an empty
    // `cities` has length 0 and gives `false`, as does a missing profile.
    canCreate() {
      const { profile } = globals.state;
      return Boolean(profile?.can_manage_users || profile?.is_admin || profile?.cities?.length);
    },
    load: (options = {}) => callGlobal("loadTasks", options),
    openCreate: () => callGlobal("openTaskDialog", "workspace"),
    openCreateWith: (prefilled = {}) => callGlobal("openTaskDialogWith", prefilled),
    action: forwardTo("tskHandleAction"),
    actionRaw: (id: unknown, action: string, payload = {}) => callGlobal("tskActionRaw", id, action, payload),
    openReassign: forwardTo("openTaskReassignDialog"),
    toggleCheck: forwardTo("tskToggleCheck"),
    // A comment is an ordinary task action whose text travels in the payload.
    comment: (id: unknown, comment: string) => callGlobal("tskAction", id, "comment", { comment }),
    rules: listOf("rules"),
    loadRules: () => callGlobal("loadTaskRules"),
    // Without a rule the dialog receives an explicit `null`, not `undefined`.
    openRecurring: (rule = null) => callGlobal("openTaskRecurDialog", rule),
    toggleRecurring: forwardTo("tskRecToggleEnabled"),
    deleteRecurring: forwardTo("tskRecDelete"),
  });
}

export function startTasksModule(): void {
  const tasks = linkModule({
    name: "TarkelTasks",
    file: "tasks",
    load: "start",
    publishReady: true,
    bridgeName: "TarkelTasksModuleBridge",
    bridge: {
      ...forwardWords(`getState getElements readJsonSafe escapeHtml skeletonHtml showToast askConfirm currentCity
        cityTitleByCode addDaysIso betaHue betaInitials brWhen fetchRetry withPortalAs`),
      getPortalMonthsGen: () => MONTHS_GENITIVE,
      bugShotFromFile: forwardTo("_bugShotFromFile"),
    },
  });
  // Made once per start. Nothing here copies it into the module, so after the bind the module's
  // own state is what counts.
  const fallback = { items: null, myItems: null, counts: null, rules: null };
  // The fallback covers three cases: no bound module, a module without `getState`, and a state
  // that is null or undefined. Nothing is cached, so a module that replaces its state object is
  // still followed.
  const held = () => asRecord(tasks.bound()?.getState?.() ?? fallback);
  const tskState = new Proxy<Record<string, unknown>>(
    {},
    {
      // Just reading and writing of fields are redirected. `Object.keys(tskState)` or a spread
      // looks at the empty target and finds nothing.
      get: (_view, field) => Reflect.get(held(), field),
      set: (_view, field, value) => Reflect.set(held(), field, value),
    },
  );
  exposeFacades("tasks", operationsOf(tasks, OPERATIONS));
  exposeUntyped({ loadTasksModule: tasks.load, tskState, TarkelTasksBridge: tasksForOtherScreens(tskState) });
}
