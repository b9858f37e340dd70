/*
 * Lists the proposals that wait in the outbox and settles the open forms from the same rows. Each
 * drawing first records its opening, because the panel's `rows` callback works for whichever
 * opening was shown last.
 */
import type { Host } from "../../../contracts/host";
import type { ActionsSnapshot, ScopedConfirmation } from "../../../contracts/outbox";
import { isCanonicallyEqual } from "../../../lib/canonical-json";
import { asRecord } from "../../../lib/parse";
import { createPanel } from "../queue/panel";
import type { Opening } from "./opening";
import { outboxRows } from "./outbox-rows";
import { isStopped } from "./waiting-card";

const KIND = "operation-command";

function isProven({ kind, body, receipt }: ScopedConfirmation): boolean {
  const { accepted, clientKey, actor } = asRecord(receipt.offlineReceipt);
  return (
    kind === KIND && accepted === true && clientKey === body.clientKey && isCanonicallyEqual(actor, body.expectedActor)
  );
}

/** Tells the forms on screen what became of their proposals. */
function tellForms({ waiting }: Opening, { pending, confirmed }: ActionsSnapshot): void {
  for (const [clientKey, form] of waiting) {
    const proof = confirmed.find(({ body }) => body.clientKey === clientKey);
    // An unproven confirmation leaves the form waiting; falling through would reopen it as if its
    // proposal were gone.
    if (proof && !isProven(proof)) continue;
    const waits = !proof && pending.find(({ body }) => body.clientKey === clientKey);
    if (waits) {
      // A refused form stays in the map, so a later confirmation or removal still reaches it.
      if (isStopped(waits)) form.refuse();
      continue;
    }
    waiting.delete(clientKey);
    if (proof) form.confirm();
    else form.reopen();
  }
}

/** Lists what waits, and tells the open forms. */
export function createProposals(host: Host, place: HTMLElement) {
  let shown: Opening | undefined;
  const panel = createPanel(host, place, {
    isBesideForms: true,
    async rows() {
      const rows = await outboxRows();
      // Checked after the wait, during which the opening may have ended or been replaced.
      if (!shown?.current()) return [];
      tellForms(shown, rows);
      const { scope } = shown;
      // Narrowed only for the list: the forms above are matched by key against all rows.
      return rows.pending.filter(({ meta }) => meta.kind === KIND && meta.personalScope === scope);
    },
  });

  return async (opening: Opening): Promise<void> => {
    shown = opening;
    await panel.draw();
  };
}
