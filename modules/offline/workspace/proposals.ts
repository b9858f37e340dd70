import type { ActionsSnapshot, OutboxEntry, ScopedConfirmation } from "../../../contracts/outbox";
import { isCanonicallyEqual } from "../../../lib/canonical-json";
import { html } from "../../../lib/dom/html";
import { paint } from "../../../lib/dom/paint";
import { asRecord, asText } from "../../../lib/parse";
import { queueCardHtml, queueHtml } from "../../../lib/screen/look/queue-card";
import { labelOf } from "./domains";
import type { Opening } from "./opening";
import { outboxRows } from "./outbox-rows";

const KIND = "operation-command";

const SHOWN_FIELDS = {
  title: "Название",
  body: "Текст",
  full_name: "Имя",
  note: "Комментарий",
  comment: "Комментарий",
};

function isProven({ kind, body, receipt }: ScopedConfirmation): boolean {
  const { accepted, clientKey, actor } = asRecord(receipt.offlineReceipt);
  return (
    kind === KIND && accepted === true && clientKey === body.clientKey && isCanonicallyEqual(actor, body.expectedActor)
  );
}

/** Tells the forms on screen what became of their proposals. */
function tellForms({ waiting }: Opening, { pending, confirmed }: ActionsSnapshot): void {
  for (const [clientKey, form] of [...waiting]) {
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

const isStopped = ({ status, conflict }: OutboxEntry) => status !== "pending" || Boolean(conflict);

function cardHtml(entry: OutboxEntry) {
  const { id, meta, body, lastError, conflict } = entry;
  const needsPerson = isStopped(entry);
  const fields = Object.entries(SHOWN_FIELDS).filter(([name]) => typeof body[name] === "string" && body[name]);
  const trouble = lastError || conflict?.message;
  return queueCardHtml({
    key: id,
    state: needsPerson ? "conflict" : "local",
    face: needsPerson ? { icon: "git-compare-arrows", tone: "warn" } : { icon: "cloud-upload" },
    title: asText(meta.title) || labelOf(meta.domain),
    reason: needsPerson ? "Нужна сверка · исходное предложение сохранено" : "Ожидает подтверждения сервера",
    body: html`${trouble && html`<p class="queue-status">${trouble}</p>`}${fields.map(
      ([name, label]) => html`<p class="queue-status"><span>${label}</span>: <span>${asText(body[name])}</span></p>`,
    )}`,
  });
}

/** Only lists them: a refused proposal is sent again or removed behind the sync chip. */
export async function showProposals(opening: Opening, place: Element): Promise<void> {
  const rows = await outboxRows();
  if (!opening.current()) return;
  tellForms(opening, rows);
  const own = rows.pending.filter(({ meta }) => meta.kind === KIND && meta.personalScope === opening.scope);
  paint(place, html`${own.length > 0 && html`<h3>Очередь на устройстве</h3>${queueHtml(own.map(cardHtml))}`}`);
}
