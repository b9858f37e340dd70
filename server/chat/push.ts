// The browsers that show a system notification for a new message. A person's latest one gets it, no other.
import type {
  ChatPushKeyReply,
  ChatPushMessage,
  ChatPushStatusReply,
  ChatPushSubscribeReply,
} from "../../contracts/chat";
import { stickerText } from "../../lib/domain/chat-stickers";
import { chatActorIdOf } from "../ground/profile";
import { newId, removeWhere, worldRecords } from "../ground/records";
import { noCity } from "../ground/rights";
import { read, write } from "../ground/route";
import { isAlive } from "../ground/sessions";
import type { Session, World } from "../ground/world";
import { postQuietly, signingKey } from "../push/sending";
import { type BrowserAddress, readSubscription } from "../push/subscriptions";
import type { InRoom } from "./fields";
import { hasChat, hasRoom, readerOf, refuse } from "./people";
import { personalOf, type StoredMessage } from "./records";

/**
 * Counts UTF-16 units, as slice does. Only the notification is cut, not the stored message.
 */
const MOST_TEXT = 220;

interface ChatDevice extends BrowserAddress {
  id: string;
  /** Whose it is. It ends with this sign-in. */
  session: Session;
  /**
   * Turned off by unsubscribe and on again by subscribe. The record stays in between, and the
   * status route still lists it, with 0.
   */
  isEnabled: boolean;
  /** When the person last had the chat open there. */
  seenAt: number;
}

/**
 * The raw list, which may still hold browsers of ended sign-ins. Readers go through devicesOf;
 * only adding and removing use it directly.
 */
const stored = worldRecords("chat.stored", (): ChatDevice[] => []);

/**
 * Clears the list each time it is asked for, so browsers whose sign-in has ended or whose account
 * is closed are gone before anyone looks.
 */
function devicesOf(world: World): ChatDevice[] {
  removeWhere(stored(world), ({ session }) => !isAlive(world, session) || session.account.isClosed === true);
  return stored(world);
}

function ownerOf({ session }: ChatDevice): string {
  return chatActorIdOf(session.account);
}

/**
 * Another person's device gives undefined just like an unknown id, so the callers cannot touch it
 * and answer as usual.
 */
function ownDevice(world: World, actorId: string, id: unknown): ChatDevice | undefined {
  return devicesOf(world).find((device) => device.id === id && ownerOf(device) === actorId);
}

function latestDevices(world: World): ChatDevice[] {
  const latest = new Map<string, ChatDevice>();
  for (const device of devicesOf(world)) {
    const known = latest.get(ownerOf(device));
    // Disabled browsers are left out before times are compared. With one enabled at 100 and one
    // disabled at 200, the first gets the push. On equal times the later one in the list wins.
    if (device.isEnabled && (!known || device.seenAt >= known.seenAt)) latest.set(ownerOf(device), device);
  }
  return [...latest.values()];
}

/** Tells everybody of the room who wants it, except the author. */
export function pushMessage({ reader, room }: InRoom, message: StoredMessage): void {
  const { world, me, people } = reader;
  if (!world.push) return;
  for (const device of latestDevices(world)) {
    const actorId = ownerOf(device);
    const person = people.get(actorId);
    // Read straight from the map, because belongingsOf would create a record for each person asked
    // about. No record or no preference means not muted.
    const isMuted = personalOf(world).people.get(actorId)?.preferences.get(room.id)?.muted === true;
    // The author is recognised by object identity, so me must be the very object that people
    // holds. Access to the room is checked per recipient, as devices belong to the whole workspace
    // and not to a room.
    if (!person || person === me || person.role === "observer" || isMuted || !hasRoom(person, room)) continue;
    const push: ChatPushMessage = {
      kind: "team_chat",
      actorId,
      subscriptionId: device.id,
      roomId: room.id,
      messageId: message.id,
      title: me.name,
      body: stickerText(message.body) || message.body.slice(0, MOST_TEXT) || "Новое сообщение",
    };
    // The callback removes this one record by identity. It looks the list up again when it runs,
    // and finding nothing there does no harm.
    postQuietly(world, device, JSON.stringify(push), () => removeWhere(stored(world), (known) => known === device));
  }
}

export const pushRoutes = [
  read("GET /api/team-chat/push/status", {
    who: hasChat,
    find: noCity,
    reply(call): ChatPushStatusReply & { ok: true } {
      const { me } = readerOf(call);
      const own = devicesOf(call.world).filter((device) => ownerOf(device) === me.id);
      const subscriptions = own.map(({ id, isEnabled }) => ({ id, enabled: isEnabled ? 1 : 0 }) as const);
      return { ok: true, actorId: me.id, subscriptions };
    },
  }),
  write("POST /api/team-chat/push/prepare-key", {
    who: hasChat,
    find: noCity,
    ignoresKey: true,
    // The same key as for all other pushes: a browser has one subscription, made with one key.
    prepare: async ({ world }) => signingKey(world),
    apply(call, _network, key): ChatPushKeyReply & { ok: true } {
      const { me } = readerOf(call);
      // The key was fetched by prepare before this runs. Without one the server cannot push, so
      // the browser is told not to subscribe.
      if (!key) throw refuse(409, "push_unavailable", "Этот сервер не отправляет уведомления");
      return { ok: true, actorId: me.id, publicKey: key.publicKey };
    },
  }),
  write("POST /api/team-chat/push/subscribe", {
    who: hasChat,
    find: noCity,
    ignoresKey: true,
    apply(call): ChatPushSubscribeReply & { ok: true } {
      const { world, session } = call;
      const { me } = readerOf(call);
      const address = readSubscription(call.body.subscription);
      // A browser is known by its endpoint, so subscribing again renews its record instead of
      // adding a second.
      const known = devicesOf(world).find(({ endpoint }) => endpoint === address.endpoint);
      // The browser then makes itself a new one, so that the other person's pushes cannot arrive here.
      if (known && ownerOf(known) !== me.id)
        throw refuse(409, "push_actor_changed", "Уведомления этого браузера включены под другим аккаунтом");
      // The record also takes over the present session: from now on it ends with this sign-in, not
      // with the earlier one.
      const device = { ...address, session, isEnabled: true, seenAt: world.now() };
      // The new fields hold no id, so the known record keeps its own and the subscriptionId the
      // browser already has stays valid.
      if (known) Object.assign(known, device);
      const { id } = known ?? { id: newId(world) };
      if (!known) stored(world).push({ ...device, id });
      return { ok: true, actorId: me.id, subscriptionId: id };
    },
  }),
  write("POST /api/team-chat/push/unsubscribe", {
    who: hasChat,
    find: noCity,
    ignoresKey: true,
    apply(call) {
      const { me } = readerOf(call);
      const device = ownDevice(call.world, me.id, call.body.subscriptionId);
      // An unknown id is answered with ok as well, so a repeated unsubscribe does not fail.
      if (device) device.isEnabled = false;
      return { ok: true, actorId: me.id };
    },
  }),
  write("POST /api/team-chat/push/heartbeat", {
    who: hasChat,
    find: noCity,
    ignoresKey: true,
    apply(call) {
      const { me } = readerOf(call);
      const device = ownDevice(call.world, me.id, call.body.subscriptionId);
      // This is what makes a browser the latest one in latestDevices. It does not turn a disabled
      // browser on again.
      if (device) device.seenAt = call.world.now();
      return { ok: true, actorId: me.id };
    },
  }),
];
