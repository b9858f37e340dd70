// What follows the server's word that a command was applied, whichever way that word came.
import type { DayPlan } from "../../contracts/day-plan";
import { forgetTyped } from "../../lib/dom/hands";
import { gamifReduceMotion } from "../../lib/dom/less-motion";
import { acknowledge, showFirstError } from "./drafts";
import { editingField } from "./editing";
import {
  type DayPlanEditorState,
  type DayPlanPending,
  hasUnconfirmed,
  isAddition,
  isCurrent,
  rosterOf,
  rowOf,
} from "./state";
import { persist } from "./stored";

const ROW_EXIT = { duration: 240, easing: "cubic-bezier(.2,.7,.2,1)", fill: "forwards" } as const;

function leave(row: HTMLElement): Promise<unknown> {
  const height = `${row.offsetHeight}px`;
  const gone = { opacity: 0, transform: "translateX(14px)", overflow: "hidden" };
  const frames = [
    { opacity: 1, transform: "none", height, overflow: "hidden" },
    { ...gone, height, offset: 0.42 },
    { ...gone, height: "0px", minHeight: "0px", paddingBlock: "0px" },
  ];
  return row.animate(frames, ROW_EXIT).finished.catch(() => undefined);
}

async function animateRemovedRows(state: DayPlanEditorState): Promise<void> {
  const drawn = [...state.dialog.querySelectorAll<HTMLElement>("[data-dp-row]")];
  const removed = drawn.filter((row) => !rowOf(state, row.dataset.dpRow ?? ""));
  for (const row of removed) {
    row.setAttribute("aria-busy", "true");
    // The pressed button was disabled, which has dropped the focus already.
    state.focusAfterRemoval ||= row.contains(document.activeElement) || document.activeElement === document.body;
  }
  if (!gamifReduceMotion() && !document.hidden) await Promise.all(removed.map(leave));
}

/** Nobody is led away from where they have gone on to. */
export function showAddedPerson(state: DayPlanEditorState, employeeId: string): void {
  if (!state.addOpen) return;
  const field = editingField(state);
  state.search = "";
  state.addOpen = false;
  // On a slow line the person has gone on to another row by now.
  if (state.opening || (field && field.name !== "employeeSearch")) return;
  field?.blur();
  const row = rosterOf(state).findLast(({ person }) => person.employeeId === employeeId);
  if (row) state.view.enterRow(state, row.id);
}

function announce({ options }: DayPlanEditorState, { businessDate, header, cityPlan, totals }: DayPlan): void {
  const detail = { city: options.city, businessDate, header, cityPlan, totals };
  dispatchEvent(new CustomEvent("tarkel:day-plan-updated", { detail }));
}

/** The plan after the command is already the editor's. */
export async function finishCommand(state: DayPlanEditorState, plan: DayPlan, pending: DayPlanPending): Promise<void> {
  const { command, payload } = pending.body;
  acknowledge(state, plan, pending);
  if (command === "delete_row") await animateRemovedRows(state);
  // The stored record still names the command, so the next opening finishes it.
  if (!isCurrent(state)) return;

  state.pending = null;
  showFirstError(state);
  // The question about the next person may be open by now.
  if (command === "delete_row" && !rowOf(state, state.deletePrompt)) state.deletePrompt = "";
  if (command === "replace_row") state.replacement = null;
  if ("mode" in payload) state.calculationConfirm = null;
  if (!hasUnconfirmed(state) && command !== "prepare_workflow") {
    state.closePrompt = false;
    state.cardError = "";
  }
  // A sum that was a slip is still taken back with Escape. A remark was said to be saved, and stays when that closes the plan.
  const field = editingField(state);
  if (field instanceof HTMLTextAreaElement && !hasUnconfirmed(state)) forgetTyped(field);
  persist(state);
  announce(state, plan);
  const isLastAdded = command === "upsert_row" && ![...state.drafts.keys()].some(isAddition);
  if (isLastAdded && "employeeId" in payload) showAddedPerson(state, payload.employeeId);
}
