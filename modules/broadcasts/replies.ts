// What the server says of messages and of those who may get one. What it leaves out is empty.
import type {
  BroadcastChannel,
  BroadcastItem,
  BroadcastReply,
  BroadcastScope,
  BroadcastsReply,
  BroadcastTarget,
  BroadcastTargetsReply,
} from "../../contracts/broadcasts";
import type { Reply } from "../../contracts/reply";
import { asNumber, asRecord, asRecords, asText, asTexts } from "../../lib/parse";

/**
 * Values stay unknown until one of the `as…` helpers or a comparison has settled their type.
 */
type Fields = Record<string, unknown>;

function parseTarget({ id, name, city, photo, tg }: Fields): BroadcastTarget {
  return { id: asText(id), name: asText(name), city: asText(city), photo: asText(photo), tg: Boolean(tg) };
}

export function parseTargets(reply: Reply): BroadcastTargetsReply {
  // The spread carries the other fields over unchecked. `targets` has to come after it, or the raw
  // list would replace the parsed one.
  return { ...(reply as unknown as BroadcastTargetsReply), targets: asRecords(reply.targets).map(parseTarget) };
}

/**
 * A missing or unfamiliar kind becomes "all", so the view shows such a message as sent to
 * everyone.
 */
function parseScope(value: unknown): BroadcastScope {
  const scope = asRecord(value);
  if (scope.kind === "cities") return { kind: "cities", cities: asTexts(scope.cities) };
  return scope.kind === "people" ? { kind: "people", employee_ids: asTexts(scope.employee_ids) } : { kind: "all" };
}

/**
 * Any mode but "workchats" becomes "personal", and this decides which counters and which list
 * history.ts shows. The cast on `channels` checks nothing at run time: the strings pass as they
 * came.
 */
function parseItem(item: Fields): BroadcastItem {
  const options = asRecord(item.options);
  return {
    id: asNumber(item.id),
    text: asText(item.text),
    mode: item.mode === "workchats" ? "workchats" : "personal",
    scope: parseScope(item.scope),
    channels: asTexts(item.channels) as BroadcastChannel[],
    options: { pin: Boolean(options.pin), mention_all: Boolean(options.mention_all) },
    hasMedia: Boolean(item.hasMedia),
    authorName: asText(item.authorName),
    createdAt: asText(item.createdAt),
    total: asNumber(item.total),
    sent: asNumber(item.sent),
    read: asNumber(item.read),
    queued: asNumber(item.queued),
    blocked: asNumber(item.blocked),
    error: asNumber(item.error),
  };
}

export function parseSent(reply: Reply): BroadcastsReply {
  // `ok` is written here, not read from the reply, so this parser cannot tell a refusal from a
  // success.
  return { ok: true, items: asRecords(reply.items).map(parseItem) };
}

/**
 * The status casts hold for the compiler only. A status outside the union reaches the view as
 * plain text and is drawn there as a failure. An empty `readAt` counts as not read.
 */
export function parseDetail(reply: Reply): BroadcastReply {
  return {
    ok: true,
    broadcast: parseItem(asRecord(reply.broadcast)),
    recipients: asRecords(reply.recipients).map((person) => ({
      employeeId: asText(person.employeeId),
      name: asText(person.name),
      city: asText(person.city),
      photo: asText(person.photo),
      status: asText(person.status) as BroadcastReply["recipients"][number]["status"],
      readAt: asText(person.readAt),
      error: asText(person.error),
    })),
    deliveries: asRecords(reply.deliveries).map((delivery) => ({
      city: asText(delivery.city),
      channel: asText(delivery.channel) as BroadcastChannel,
      status: asText(delivery.status) as BroadcastReply["deliveries"][number]["status"],
      pinnedAt: asText(delivery.pinnedAt),
      sentAt: asText(delivery.sentAt),
      error: asText(delivery.error),
    })),
  };
}
