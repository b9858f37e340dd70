/*
 * Turns page events into calls on the workday's parts: outbox news goes to the commands, clicks to
 * loading, checks and settlement, typing to the plan, and a lost focus to merging and held rows.
 * The listeners sit on the window and the document and share the host's signal, so aborting it
 * removes them together.
 */
import { closest } from "../../../lib/dom/dom";
import { isMoneyText } from "../../../lib/domain/money";
import { errorMessage } from "../../../lib/parse";
import type { WorkdayContext } from "../context";
import { noteUnseenTakings } from "../editor/plain-fields";
import { MANUAL_CHECK_BUTTON } from "../manual-check";

/**
 * A closed day, a managed plan or a missing write right puts the text from `state.plan` back into
 * the field. Otherwise even an invalid amount enters the state and is only flagged, so typing is
 * never undone halfway.
 */
function editPlan(context: WorkdayContext, field: HTMLInputElement): void {
  const { view, state, parts } = context;
  if (state.dayClosedPersisted) view.notifyDayClosedOnce();
  if (state.dayClosedPersisted || state.planManaged || !context.canWriteWorkday()) {
    field.value = state.plan;
    return;
  }
  state.plan = field.value;
  field.ariaInvalid = isMoneyText(field.value) ? null : "true";
  // The day is marked dirty only when the plan save was really scheduled.
  if (parts.drafts.schedulePlanSave()) parts.editor.markDirty();
  view.refreshSummary();
}

function chooseTakings({ host, parts }: WorkdayContext, button: HTMLElement): void {
  const { workdayTakings = "", revision = "" } = button.dataset;
  const rowId = button.closest<HTMLElement>("[data-row-id]")?.dataset.rowId ?? "";
  try {
    parts.settlement.chooseTakings(rowId, workdayTakings, revision);
  } catch (error) {
    host.toast(errorMessage(error), "error");
  }
}

/** Installed once, for the life of the page. */
export function listen(context: WorkdayContext): void {
  const { host, elements, parts } = context;
  const { signal } = host;

  addEventListener(
    "tarkel:offline-actions-confirmed",
    ({ detail }) => parts.commands.takeConfirmation(detail.body, detail.receipt),
    { signal },
  );
  // This handler is looked up now, not at the event, so the parts must be filled before `listen`
  // runs.
  addEventListener("tarkel:offline-actions-outbox-changed", parts.commands.noteOutboxChange, { signal });

  document.addEventListener(
    "click",
    (event) => {
      if (closest(event, "[data-workday-retry]")) void parts.initialLoad.retryLoad();
      if (closest(event, MANUAL_CHECK_BUTTON)) void parts.manualChecks.openManualCheck();
      const choice = closest(event, "[data-workday-takings]");
      if (choice) chooseTakings(context, choice);
      // This return ends the handler for other clicks, so further click actions belong above it.
      if (!closest(event, "[data-workday-resolve-conflicts]")) return;
      // The operator is waiting for an answer to this click, so it is never held back as a repeated error.
      parts.settlement.resolveConflicts().catch((error) => host.toast(errorMessage(error), "error"));
    },
    { signal },
  );

  document.addEventListener("beforeinput", (event) => noteUnseenTakings(context, event), { signal });

  document.addEventListener(
    "input",
    ({ target }) => {
      if (elements.planInput && target === elements.planInput) editPlan(context, elements.planInput);
    },
    { signal },
  );

  // On its way from one field to the next the focus is nowhere, so look again a moment later.
  document.addEventListener(
    "focusout",
    (event) => {
      if (!closest(event, "[data-row-id]")) return;
      // A zero delay lets the next field take the focus before the merge looks.
      context.setTimer(parts.merge.renderIfDue, 0);
      void parts.rowCommands.resumeHeldRows();
    },
    { signal },
  );
}
