// The browsers that show a system notification for a new message. A person's latest one gets it, no other.
import type { ChatPushMessage, ChatPushStatusReply, ChatPushSubscribeReply } from "../../contracts/chat";
import { asRecord, asText } from "../../lib/parse";
import { readText } from "../ground/fields";
import { newId, worldRecords } from "../ground/records";
import { noCity } from "../ground/rights";
import { read, write } from "../ground/route";
import type { World } from "../ground/world";
import type { InRoom } from "./fields";
import { hasChat, membersOf, readerOf, refuse } from "./people";
import { personalOf, type StoredMessage } from "./records";

export interface ChatDevice {
  id: string;
  actorId: string;
  endpoint: string;
  keys: { p256dh: string; auth: string };
  isEnabled: boolean;
  seenAt: number;
}

export const devicesOf = worldRecords((): ChatDevice[] => []);

function ownDevice(world: World, actorId: string, id: unknown): ChatDevice | undefined {
  return devicesOf(world).find((device) => device.id === id && device.actorId === actorId);
}

/** Whom to notify of a new message, and with what. */
export function pushesFor({ reader, room }: InRoom, message: StoredMessage) {
  const { world, me, people } = reader;
  const isMuted = (id: string) => personalOf(world).people.get(id)?.preferences.get(room.id)?.muted === true;
  return membersOf(people, room)
    .filter(({ id, isPresent }) => id !== me.id && isPresent && !isMuted(id))
    .flatMap(({ id }) => {
      const devices = devicesOf(world).filter(({ actorId, isEnabled }) => actorId === id && isEnabled);
      const [device] = devices.sort((a, b) => b.seenAt - a.seenAt);
      return device ? [{ device, push: textOf(device) }] : [];
    });

  function textOf({ actorId, id }: ChatDevice): ChatPushMessage {
    return {
      kind: "team_chat",
      actorId,
      subscriptionId: id,
      roomId: room.id,
      messageId: message.id,
      title: me.name,
      body: message.body.slice(0, 220) || "Новое сообщение",
    };
  }
}

function readSubscription(value: unknown): Pick<ChatDevice, "endpoint" | "keys"> {
  const { endpoint, keys } = asRecord(value);
  const { p256dh, auth } = asRecord(keys);
  const address = readText(endpoint, "Подписка", 2000);
  if (!URL.canParse(address) || !asText(p256dh) || !asText(auth))
    throw refuse(400, "bad_request", "Браузер прислал неполную подписку");
  return { endpoint: address, keys: { p256dh: asText(p256dh), auth: asText(auth) } };
}

export const pushRoutes = [
  read("GET /api/team-chat/push/status", {
    who: hasChat,
    find: noCity,
    reply(call): ChatPushStatusReply & { ok: true } {
      const { me } = readerOf(call);
      const own = devicesOf(call.world).filter(({ actorId }) => actorId === me.id);
      const subscriptions = own.map(({ id, isEnabled }) => ({ id, enabled: isEnabled ? 1 : 0 }) as const);
      return { ok: true, actorId: me.id, subscriptions };
    },
  }),
  write("POST /api/team-chat/push/subscribe", {
    who: hasChat,
    find: noCity,
    ignoresKey: true,
    apply(call): ChatPushSubscribeReply & { ok: true } {
      const { world } = call;
      const { me } = readerOf(call);
      const subscription = readSubscription(call.body.subscription);
      const devices = devicesOf(world);
      const known = devices.find(({ endpoint }) => endpoint === subscription.endpoint);
      // The browser then makes itself a new one, so that the other person's pushes cannot arrive here.
      if (known && known.actorId !== me.id)
        throw refuse(409, "push_actor_changed", "Уведомления этого браузера включены под другим аккаунтом");
      const device = known ?? { id: newId(world), actorId: me.id, ...subscription, isEnabled: true, seenAt: 0 };
      Object.assign(device, subscription, { isEnabled: true, seenAt: world.now() });
      if (!known) devices.push(device);
      return { ok: true, actorId: me.id, subscriptionId: device.id };
    },
  }),
  write("POST /api/team-chat/push/unsubscribe", {
    who: hasChat,
    find: noCity,
    ignoresKey: true,
    apply(call) {
      const { me } = readerOf(call);
      const device = ownDevice(call.world, me.id, call.body.subscriptionId);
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
      if (device) device.seenAt = call.world.now();
      return { ok: true, actorId: me.id };
    },
  }),
];
