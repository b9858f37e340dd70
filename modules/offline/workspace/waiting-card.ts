import type { Html } from "../../../contracts/html";
import type { OutboxEntry } from "../../../contracts/outbox";
import { html, typed } from "../../../lib/dom/html";
import { asText } from "../../../lib/parse";
import { queueCardHtml, queueHtml } from "../../../lib/screen/look/queue-card";

/** What waits on the device, as the dialogs of saved data list it. Only these fields of a body are ever shown. */
const SHOWN_FIELDS = {
  title: "Название",
  body: "Текст",
  full_name: "Имя",
  descr: "Описание",
  note: "Комментарий",
  comment: "Комментарий",
};

interface WaitingCard {
  title: string;
  state: string;
  /** Why it did not go, where the entry itself does not say. */
  trouble?: string;
  /** Further lines. */
  more?: Html | false;
  actions?: Html | false;
}

export const isStopped = ({ status, conflict }: OutboxEntry) => status !== "pending" || Boolean(conflict);

export function waitingCardHtml(entry: OutboxEntry, { title, state, trouble, more, actions }: WaitingCard): Html {
  const { id, body, lastError } = entry;
  const fields = Object.entries(SHOWN_FIELDS).filter(([name]) => typeof body[name] === "string" && body[name]);
  const reason = lastError || trouble;
  return queueCardHtml({
    key: id,
    state: isStopped(entry) ? "conflict" : "local",
    face: isStopped(entry) ? { icon: "git-compare-arrows", tone: "warn" } : { icon: "cloud-upload" },
    title,
    reason: state,
    body: html`${reason && html`<p class="queue-status">${reason}</p>`}${fields.map(
      ([name, label]) => html`<p class="queue-status"><span>${label}</span>: ${typed(asText(body[name]))}</p>`,
    )}${more}`,
    actions,
  });
}

export function waitingHtml(cards: readonly Html[]): Html {
  return html`${cards.length > 0 && html`<h3>Очередь на устройстве</h3>${queueHtml(cards)}`}`;
}
