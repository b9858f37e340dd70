// What became of the messages that were sent.
import type {
  BroadcastChannel,
  BroadcastDelivery,
  BroadcastItem,
  BroadcastRecipient,
  BroadcastReply,
  BroadcastScope,
} from "../../contracts/broadcasts";
import type { Html } from "../../contracts/html";
import { dotted } from "../../lib/dom/dotted";
import { html, typed } from "../../lib/dom/html";
import { brWhen } from "../../lib/domain/moments";
import { chipHtml } from "../../lib/screen/look/controls";
import { meterHtml, percentOf } from "../../lib/screen/look/figures";
import { emptyHtml } from "../../lib/screen/look/panels";
import { personHtml } from "../../lib/screen/look/person";
import { CHANNEL_NAMES } from "./draft";

type CityTitle = (code: string) => string;

/** The hour alone on the same day. */
function brTimeShort(moment: string): string {
  // Only a leading «сегодня» and the one whitespace character after it are cut, so a moment from
  // another day keeps its whole text.
  return brWhen(moment).replace(/^сегодня\s/, "");
}

function brScopeLabel(scope: BroadcastScope, cityTitle: CityTitle): string {
  if (scope.kind === "people") return "адресно";
  // Any kind other than "people" or "cities" reads as everyone, which leaves the cities branch
  // below with a list it can rely on.
  if (scope.kind !== "cities") return "всем";
  const titles = scope.cities.map(cityTitle);
  // Without titles the join below would give an empty label, so a general word stands in.
  if (!titles.length) return "города";
  // Two names at most are spelled out: five cities give the first two and "+3", while exactly two
  // are listed with no count.
  return titles.length > 2 ? `${titles.slice(0, 2).join(", ")} +${titles.length - 2}` : titles.join(", ");
}

const brChannelBadge = (channel: BroadcastChannel) =>
  chipHtml(CHANNEL_NAMES[channel], channel === "vk" ? "info" : "teal");

/**
 * A read time outranks the status, so somebody who has read the message shows as a reader even if
 * the status still says queued or blocked.
 */
function brStatusHtml({ status, readAt, error }: BroadcastRecipient): Html {
  if (readAt) return html`<span>✅ прочитал ${brTimeShort(readAt)}</span>`;
  if (status === "sent") return html`<span>📬 доставлено</span>`;
  if (status === "queued") return html`<span>⏳ в очереди</span>`;
  // The test is for what is not "blocked", so an empty or unfamiliar status lands here as an error
  // too, with its raw text in the tooltip.
  if (status !== "blocked") return html`<span class="tone-bad" title="${error}">❌ ошибка</span>`;
  // The shorter wording goes into the line, while the title keeps the full error. An empty error
  // gives an empty reason, and then the colon is left out as well.
  const reason = error.replace("Нет Telegram-привязки", "нет Telegram");
  return html`<span class="tone-warn" title="${error}">⚠️ недоступен${reason && `: ${reason}`}</span>`;
}

/**
 * Statuses that no branch names end in the last line as a failure, with a general phrase where the
 * error text is empty.
 */
function brDeliveryStatusHtml({ status, pinnedAt, error }: BroadcastDelivery): Html {
  if (status === "sent") return html`<span>✅ доставлено${pinnedAt && " · закреплено"}</span>`;
  if (status === "sent_unpinned") return html`<span title="${error}">📬 доставлено · не закреплено</span>`;
  if (status === "queued" || status === "sending") return html`<span>⏳ в очереди</span>`;
  return html`<span class="tone-bad">❌ ${error || "ошибка доставки"}</span>`;
}

function detailHtml(detail: BroadcastReply | undefined, cityTitle: CityTitle): Html {
  // No detail means that the answer has not been stored yet, which differs from an answer with
  // empty lists: those get a note of their own below.
  if (!detail) return html`<div class="skeleton" aria-hidden="true"></div>`;
  const { broadcast, recipients, deliveries } = detail;
  // The mode picks the list: work chats are told by city and channel, personal messages by
  // recipient.
  if (broadcast.mode === "workchats") {
    if (!deliveries.length) return html`<p class="note">Нет доставок</p>`;
    // The key joins city and channel, because one city may have a row for each channel and its
    // code alone would then repeat.
    return html`<ul class="broadcast-rows">${deliveries.map(
      (delivery) =>
        html`<li data-key="${delivery.city}-${delivery.channel}"><span class="toolbar"><b>${cityTitle(delivery.city)}</b>${brChannelBadge(delivery.channel)}${
          delivery.sentAt && html`<span class="note">${brTimeShort(delivery.sentAt)}</span>`
        }</span>${brDeliveryStatusHtml(delivery)}</li>`,
    )}</ul>`;
  }
  if (!recipients.length) return html`<p class="note">Пусто</p>`;
  return html`<ul class="broadcast-rows">${recipients.map(
    (person) =>
      html`<li data-key="${person.employeeId}">${personHtml({ name: person.name, photo: person.photo, note: cityTitle(person.city) })}${brStatusHtml(person)}</li>`,
  )}</ul>`;
}

/**
 * `detail` is false for a closed card. A skeleton is markup like any other, so a card that still
 * waits for its detail already counts as expanded.
 */
function cardHtml(item: BroadcastItem, detail: Html | false, cityTitle: CityTitle): Html {
  const { id, text, mode, scope, channels, options, authorName, createdAt, total, read, sent, queued, blocked, error } =
    item;
  const isForChats = mode === "workchats";
  // Progress means delivery for work chats and reading for personal messages; the percentage and
  // the meter below both build on this number.
  const done = isForChats ? sent : read;
  // Zero counts become false and are filtered out. With queued 2, blocked 0 and error 1, two
  // entries remain, and with none left the note is not drawn.
  const counters = [
    queued > 0 && `⏳ в очереди: ${queued}`,
    !isForChats && blocked > 0 && `⚠️ без Telegram: ${blocked}`,
    error > 0 && `❌ ошибки: ${error}`,
  ].filter(Boolean);
  return html`<article class="card broadcast-card" data-record data-key="${id}">
    <button type="button" class="broadcast-head" aria-expanded="${String(detail !== false)}" data-br-card="${id}">
      <span class="broadcast-text">${typed(text)}</span>
      <span class="note">${dotted([brWhen(createdAt), authorName, brScopeLabel(scope, cityTitle)])}</span>
      ${
        isForChats &&
        html`<span class="toolbar">${channels.map(brChannelBadge)}<span class="note">${dotted(
          [item.hasMedia && "🖼 фото", options.mention_all && "@ всех", options.pin && "📌 закрепить"].filter(
            Boolean,
          ) as string[],
        )}</span></span>`
      }
      <span class="broadcast-progress"><span>${isForChats ? "Доставлено" : "Прочитали"} <b>${done}</b> из ${total}</span><span class="note">${Math.round(percentOf(done, total))}%</span></span>
      ${meterHtml({ value: done, of: total, tone: "good" })}
      ${counters.length > 0 && html`<span class="note">${counters.join("  ")}</span>`}
    </button>
    ${detail}
  </article>`;
}

interface HistoryView {
  /**
   * At most one card is open, and undefined means that all are closed.
   */
  expandedId: number | undefined;
  details: ReadonlyMap<number, BroadcastReply>;
  cityTitle: CityTitle;
}

export function historyHtml(items: readonly BroadcastItem[], { expandedId, details, cityTitle }: HistoryView): Html {
  if (!items.length) {
    return emptyHtml({
      icon: "megaphone",
      title: "Рассылок пока нет",
      text: "Напиши первое сообщение во вкладке «Новое»",
    });
  }
  // For every item but the expanded one the && gives false, which cardHtml takes as closed. The
  // expanded one may have no entry in `details` yet, and then gets the skeleton.
  return html`${items.map((item) =>
    cardHtml(item, item.id === expandedId && detailHtml(details.get(item.id), cityTitle), cityTitle),
  )}`;
}
