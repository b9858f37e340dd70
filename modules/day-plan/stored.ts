// The device's copy of what the server has not confirmed. It is written on every key.
import { readDurable, restoreDurable, wasRestored, writeDurable } from "../../lib/durable-storage";
import { asRecord, isRecord, parseJson } from "../../lib/parse";
import { readSession, removeSession } from "../../lib/storage";
import { scopeOf } from "./options";
import type { DayPlanDraft, DayPlanEditorState, DayPlanPending, DayPlanReplacement } from "./state";

const PREFIX = "tarkel:day-plan:autosave:";

function keyOf({ options }: DayPlanEditorState): string | undefined {
  return options.actorKey ? PREFIX + scopeOf(options) : undefined;
}

function isDraft(value: unknown): value is DayPlanDraft {
  const { values } = asRecord(value);
  return isRecord(values) && Object.values(values).every((text) => typeof text === "string");
}

function isPending(value: unknown): value is DayPlanPending {
  const { id, body } = asRecord(value);
  return typeof id === "string" && isRecord(asRecord(body).payload);
}

function isReplacement(value: unknown): value is DayPlanReplacement {
  return typeof asRecord(value).rowId === "string";
}

/** Brings back what a killed browser had not yet written to its local storage. */
export async function prepareStored(): Promise<void> {
  if (!wasRestored(PREFIX)) await restoreDurable(PREFIX);
}

export function persist(state: DayPlanEditorState): void {
  const key = keyOf(state);
  // Without a plan the record has not been read, and writing would erase it.
  if (!key || !state.plan) return;
  // The next opening asks the outbox about a refused command and so hears the refusal again.
  const pending = state.pending ?? state.refused;
  const replacement = state.replacement && { ...state.replacement, preview: null, loading: false };
  const isEmpty = !state.drafts.size && !pending && !replacement;
  const text = isEmpty ? null : JSON.stringify({ drafts: Object.fromEntries(state.drafts), pending, replacement });
  // An idle editor must not erase what a second window has typed into the same plan.
  if (text === state.storedText) return;
  state.storedText = text;
  writeDurable(key, text);
}

/** An older version kept the record only for the life of the tab. */
function readRecord(key: string): string | null {
  const ofTab = readSession(key);
  removeSession(key);
  if (ofTab !== null && readDurable(key) === null) writeDurable(key, ofTab);
  return readDurable(key);
}

/** Puts the record of the editor's scope into the editor. */
export function restoreStored(state: DayPlanEditorState): void {
  const key = keyOf(state);
  state.storedText = key ? readRecord(key) : null;
  const { drafts, pending, replacement } = asRecord(parseJson(state.storedText));
  for (const [id, draft] of Object.entries(asRecord(drafts))) if (isDraft(draft)) state.drafts.set(id, draft);
  if (isPending(pending)) state.pending = pending;
  if (isReplacement(replacement)) {
    const error = "Черновик замены восстановлен. Выберите сотрудника для повторной проверки.";
    state.replacement = { ...replacement, preview: null, loading: false, error };
  }
}
