// What a colleague has stored, to stand under one's own text while a conflict is open: nobody chooses between values unseen.
import type { DayPlan } from "../../contracts/day-plan";
import type { OutboxEntry } from "../../contracts/outbox";
import { parseTimeInput } from "../../lib/domain/typed-time";
import { asRecord } from "../../lib/parse";
import { changeIn, isSameText } from "../../lib/screen/theirs";
import { editorOwner, readLivePlan } from "./send";
import { type DayPlanEditorState, isAddition } from "./state";
import { textsOf } from "./texts-of";

const isSame = (one: string, other: string) => isSameText(parseTimeInput(one) ?? one, parseTimeInput(other) ?? other);

/** Nothing where the colleague has left the field alone, or has typed the same. */
export function theirText({ conflict, theirs, failure, drafts }: DayPlanEditorState, id: string, name: string) {
  const draft = drafts.get(id);
  const typed = draft?.values[name];
  if (!conflict || !theirs || failure?.id !== id || typed === undefined) return undefined;
  const now = textsOf(theirs.plan, id)[name];
  if (now === undefined || isSame(now, typed) || isSame(now, draft?.shown?.[name] ?? "")) return undefined;
  return now;
}

/** A colleague has changed something else: there is nothing to choose between. */
export function isUndisputed(state: DayPlanEditorState, id: string): boolean {
  if (isAddition(id)) return true;
  const now = state.theirs ? textsOf(state.theirs.plan, id) : {};
  const names = Object.keys(state.drafts.get(id)?.values ?? {});
  return names.length > 0 && names.every((name) => name in now && theirText(state, id, name) === undefined);
}

/** False while one's own text would take the place of one that has come since, or could not be read before. */
export function isAllShown({ theirs, drafts }: DayPlanEditorState, id: string, fresh: DayPlan): boolean {
  const draft = drafts.get(id);
  const shown = theirs ? textsOf(theirs.plan, id) : draft?.shown;
  return Object.entries(textsOf(fresh, id)).every(
    ([name, now]) => [undefined, now].includes(draft?.values[name]) || now === shown?.[name],
  );
}

/** `refused` says who was faster. Nothing where the server can't be asked. */
export async function readTheirs(
  state: DayPlanEditorState,
  refused: OutboxEntry,
): Promise<DayPlanEditorState["theirs"]> {
  const isOwned = editorOwner(state);
  const plan = await readLivePlan(state).catch(() => undefined);
  if (!plan || !isOwned()) return null;
  const change = changeIn(asRecord(refused.conflict));
  const isOwn = change.by !== "" && change.by === state.host.state.profile?.full_name;
  return { plan, change: isOwn ? { ...change, by: "Вы" } : change };
}
