/*
 * Picks the outbox entries that belong to a person's task or document list, and draws each as a
 * waiting card. The entry's body and meta give the title, the state and the button, while
 * waitingCardHtml lays them out.
 */
import type { ResourceListKind } from "../../../contracts/offline-resources";
import type { OutboxEntry, OutboxKind } from "../../../contracts/outbox";
import { html } from "../../../lib/dom/html";
import { TASK_ACTIONS } from "../../../lib/domain/task-words";
import { asText, isCount } from "../../../lib/parse";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { joined } from "../queue/describe";
import { isStopped, waitingCardHtml } from "../workspace/waiting-card";

/**
 * Entries need not have a kind, so undefined is in the element type to let includes take it. It
 * stands in neither list, and such an entry is not listed.
 */
const KINDS: Readonly<Record<ResourceListKind, readonly (OutboxKind | undefined)[]>> = {
  tasks: ["task-command", "task-file", "task-create-files"],
  documents: ["document-upload"],
};

export function isListed(kind: ResourceListKind, scope: string, { meta }: OutboxEntry): boolean {
  return meta.personalScope === scope && KINDS[kind].includes(meta.kind);
}

/** A refused write is sent again or removed behind the sync chip. Its file can be saved from here. */
export function entryHtml(entry: OutboxEntry) {
  const { id, body, meta, status } = entry;
  const { index, done, file } = body;
  const copy = { label: "Скачать местную копию", icon: "download", marks: { "data-local-copy": id } };
  // The first title that is not empty wins. Checklist places count from 0, so index 0 reads "Пункт
  // 1". The copy button needs both a failed status and a file in the body.
  return waitingCardHtml(entry, {
    title: [body.name, meta.title, body.title].map(asText).find(Boolean) ?? "Изменение",
    state: joined([
      TASK_ACTIONS[asText(body.action)],
      isStopped(entry) ? "ошибка отправки" : "ожидает подтверждения сервера",
    ]),
    more:
      body.action === "check" &&
      isCount(index) &&
      html`<p class="queue-status"><span>Пункт ${index + 1}</span>: <span>${done ? "отметить" : "снять отметку"}</span></p>`,
    actions: status === "failed" && file instanceof Blob && buttonHtml(copy),
  });
}
