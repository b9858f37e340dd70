// Messages to the staff. Nothing leaves the server: a simulated bot delivers them as the world's clock moves on.
import type {
  BroadcastChannel,
  BroadcastDelivery,
  BroadcastItem,
  BroadcastRecipient,
  BroadcastRequest,
  BroadcastScope,
} from "../../contracts/broadcasts";
import { SECOND_MS } from "../../lib/durations";
import { auditTrail } from "../ground/audit";
import { fileFacts, type StoredFile } from "../ground/files";
import { worldRecords } from "../ground/records";
import { isManagement } from "../ground/rights";
import { timestamp, type World } from "../ground/world";
import type { Recipient } from "./recipients";
import { seedBroadcasts } from "./seed";

/** The bot sends one message after another. */
const SEND_MS = 1.5 * SECOND_MS;
/**
 * Counted from the moment the message was sent, not from the creation of the broadcast.
 */
const READ_MS = 12 * SECOND_MS;
/** One in so many never reads what it got. */
const SILENT_ONE_IN = 7;

/**
 * Holds no status: deliveriesOf works it out from the place in the list and the clock.
 */
interface ChatDelivery {
  city: string;
  channel: BroadcastChannel;
  /** Why it never arrives. */
  failure?: string;
}

/**
 * What was asked for and whom it reaches, fixed at creation. Statuses are not stored: recipientsOf
 * and deliveriesOf derive them from createdAt and the current time, so reading a broadcast changes
 * nothing.
 */
export interface Broadcast {
  id: number;
  text: string;
  mode: BroadcastRequest["mode"];
  scope: BroadcastScope;
  channels: BroadcastChannel[];
  options: BroadcastRequest["options"];
  media?: StoredFile;
  author: { id: number; fullName: string };
  createdAt: number;
  /** For personal messages. */
  recipients: Recipient[];
  /** For work chats. */
  deliveries: ChatDelivery[];
}

/** Oldest first. */
export const broadcastsOf = worldRecords("broadcasts.broadcasts", (world: World) => ({
  sent: seedBroadcasts(world),
  /** Uploaded for a broadcast that has not come yet. */
  media: new Map<string, StoredFile>(),
}));

/**
 * The city is null because one broadcast may span several cities.
 */
export const broadcastTrail = auditTrail<{ city: null; record: Broadcast }>({
  entity: "broadcast",
  right: isManagement,
  describe: ({ record: { id, text, mode, scope, channels, options, media, recipients, deliveries } }) => ({
    id,
    city: null,
    fields: {
      text,
      mode,
      scope,
      channels,
      pin: options.pin,
      mentionAll: options.mention_all,
      media: media && fileFacts(media),
      total: recipients.length + deliveries.length,
    },
    target: { route: "team", recordLabel: text.slice(0, 80) },
  }),
});

/** The moment at which the place in the queue comes up, or nothing while it has not. */
function momentOf(now: number, createdAt: number, delay: number): number | undefined {
  // Gives the planned moment, not the current one, so a sent or read time stays the same however
  // late somebody looks.
  return now >= createdAt + delay ? createdAt + delay : undefined;
}

/**
 * The third person with Telegram is sent the message 4.5 seconds after creation and reads it at
 * 16.5 seconds. Order matters: moving a recipient in the list would change the times of those
 * after them.
 */
export function recipientsOf({ recipients, createdAt }: Broadcast, now: number): BroadcastRecipient[] {
  let place = 0;
  return recipients.map(({ employeeId, name, city, photo, hasTelegram }) => {
    const person = { employeeId, name, city, photo, readAt: "", error: "" };
    // Returns before the place is counted, so people without Telegram do not delay the others.
    if (!hasTelegram) return { ...person, status: "blocked", error: "Нет Telegram-привязки" };
    place += 1;
    const sentAt = momentOf(now, createdAt, place * SEND_MS);
    if (!sentAt) return { ...person, status: "queued" };
    // Places 7, 14 and so on stay unread. The place is counted among those with Telegram, not
    // among all recipients.
    const readAt = place % SILENT_ONE_IN === 0 ? undefined : momentOf(now, sentAt, READ_MS);
    return { ...person, status: "sent", readAt: readAt ? timestamp(readAt) : "" };
  });
}

/**
 * Unlike people without Telegram, a failing chat takes its turn. As fourth in the list it is
 * queued for 6 seconds and only then shows its error.
 */
export function deliveriesOf({ deliveries, options, createdAt }: Broadcast, now: number): BroadcastDelivery[] {
  return deliveries.map(({ city, channel, failure = "" }, index) => {
    const at = momentOf(now, createdAt, (index + 1) * SEND_MS);
    const delivery = { city, channel, pinnedAt: "", sentAt: "", error: "" };
    if (!at) return { ...delivery, status: "queued" };
    if (failure) return { ...delivery, status: "error", error: failure };
    return { ...delivery, status: "sent", sentAt: timestamp(at), pinnedAt: options.pin ? timestamp(at) : "" };
  });
}

/** A card's counts are those of its detail. */
export function itemOf(broadcast: Broadcast, now: number): BroadcastItem {
  const { id, text, mode, scope, channels, options, media, author, createdAt } = broadcast;
  const recipients = recipientsOf(broadcast, now);
  // A row has exactly one status, so sent, queued, blocked and error add up to the total. Read is
  // counted apart, from people only, and those are among the sent as well.
  const rows = [...recipients, ...deliveriesOf(broadcast, now)];
  const count = (status: string) => rows.filter((row) => row.status === status).length;
  return {
    id,
    text,
    mode,
    scope,
    channels,
    options,
    hasMedia: media !== undefined,
    authorName: author.fullName,
    createdAt: timestamp(createdAt),
    total: rows.length,
    sent: count("sent"),
    read: recipients.filter(({ readAt }) => readAt).length,
    queued: count("queued"),
    blocked: count("blocked"),
    error: count("error"),
  };
}
