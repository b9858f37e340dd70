// Remarks are also typed in «Работа без связи», where there is no draft. The editor takes over those that were refused, with what
// waits behind them: here a colleague's text stands beside one's own.
import type { DayPlan, DayPlanBaseline } from "../../contracts/day-plan";
import type { OutboxEntry } from "../../contracts/outbox";
import { warnOnFailure } from "../../lib/async";
import { asNumber, asRecord, asText, mapValues } from "../../lib/parse";
import { followWrites } from "../../lib/screen/follow";
import { draftFor } from "./drafts";
import { type DayPlanEditorState, isCurrent } from "./state";
import { entityKeyOf, entriesOf, persist } from "./stored";

const REMARKS = ["dayplan.row_note", "dayplan.summary_note"];

/** What was typed later into the same field stays. */
function adopt(state: DayPlanEditorState, plan: DayPlan, { body }: OutboxEntry): void {
  const { rowId, expectedRowRevision, changes, ...header } = asRecord(body.payload);
  const draft = draftFor(state, plan, asText(rowId) || "summary");
  draft.values = { ...mapValues(asRecord(changes ?? header), asText), ...draft.values };
  draft.offlineCurrent = body.expectedCurrent as DayPlanBaseline;
  const revision = rowId ? asNumber(expectedRowRevision) : undefined;
  // Which texts the person has seen is known only of a row that nobody has changed since.
  if (!rowId || revision !== draft.rowRevision) Object.assign(draft, { rowRevision: revision, shown: undefined });
}

/** Answers whether there were any. */
export async function takeOverRemarks(state: DayPlanEditorState): Promise<boolean> {
  const outbox = globalThis.TarkelPWA;
  const own = [state.pending, state.refused].map((command) => command?.body.clientKey);
  const entries = await entriesOf(state);
  const isRemark = ({ body }: OutboxEntry) =>
    REMARKS.includes(asText(body.offlineOperation)) && !own.includes(asText(body.clientKey));
  const refused = entries.filter((entry) => entry.status === "failed" && isRemark(entry));
  const { plan } = state;
  if (!outbox || !plan || !refused.length || !isCurrent(state)) return false;
  const stuck = new Set(refused.flatMap((entry) => [entry, ...outbox.chainedTo(entry, entries).filter(isRemark)]));
  for (const entry of [...stuck].sort((one, other) => other.createdAt - one.createdAt)) adopt(state, plan, entry);
  persist(state);
  const isAdopted = ({ id }: OutboxEntry) => [...stuck].some((entry) => entry.id === id);
  for (const entry of refused) await outbox.discardWithFollowers(entry, isAdopted);
  return true;
}

const followed = new WeakSet<DayPlanEditorState>();

/** For those that are refused while the plan is open: the editor's own command may wait behind them. */
export function followRemarks(state: DayPlanEditorState, sendNext: () => void): void {
  if (followed.has(state)) return;
  followed.add(state);
  const { host, options, life } = state;
  followWrites(
    host,
    { entityKey: entityKeyOf(options) },
    (writes) =>
      writes.some((write) => write.state === "refused") &&
      warnOnFailure("[day plan] a refused remark stays in the queue", async () => {
        if (!(await takeOverRemarks(state)) || !isCurrent(state)) return;
        state.view.render(state);
        sendNext();
      }),
    life.signal,
  );
}
