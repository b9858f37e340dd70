import type { ActionsSnapshot, OutboxEntry, ScopedConfirmation } from "../../../contracts/outbox";
import { isCanonicallyEqual } from "../../../lib/canonical-json";
import { paint } from "../../../lib/dom/paint";
import { asRecord, asText } from "../../../lib/parse";
import { labelOf } from "./domains";
import type { Opening } from "./opening";
import { outboxRows } from "./outbox-rows";
import { isStopped, waitingCardHtml, waitingHtml } from "./waiting-card";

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
    if (proof && !isProven(proof)) continue;
    const waits = !proof && pending.find(({ body }) => body.clientKey === clientKey);
    if (waits) {
      if (isStopped(waits)) form.refuse();
      continue;
    }
    waiting.delete(clientKey);
    if (proof) form.confirm();
    else form.reopen();
  }
}

function cardHtml(entry: OutboxEntry) {
  const { meta, conflict } = entry;
  return waitingCardHtml(entry, {
    title: asText(meta.title) || labelOf(meta.domain),
    state: isStopped(entry) ? "Нужна сверка · исходное предложение сохранено" : "Ожидает подтверждения сервера",
    trouble: conflict?.message,
  });
}

/** Only lists them: a refused proposal is sent again or removed behind the sync chip. */
export async function showProposals(opening: Opening, place: Element): Promise<void> {
  const rows = await outboxRows();
  if (!opening.current()) return;
  tellForms(opening, rows);
  const own = rows.pending.filter(({ meta }) => meta.kind === KIND && meta.personalScope === opening.scope);
  paint(place, waitingHtml(own.map(cardHtml)));
}
