/*
 * Hands out the public signing key, takes a browser's subscription and ends it. The key comes
 * first, because a browser subscribes with it. A subscription is tied to the session that posts
 * it, and a device record, where one is sent, decides whether it is stored at all.
 */
import type { PushDeviceRecord, PushKeyReply, PushSubscribeReply } from "../../contracts/notifications";
import { asText, isRecord } from "../../lib/parse";
import type { RequestCall } from "../ground/call";
import { Refusal } from "../ground/http";
import { isSignedIn, noCity } from "../ground/rights";
import { read, write } from "../ground/route";
import { signingKey } from "./sending";
import { admitDevice, readSubscription, silenceDevice, subscribe, unsubscribe } from "./subscriptions";

/**
 * Anything but a record counts as no device, while a record with a wrong field is refused with
 * 422. The epoch must be a number: the text "3" fails, as `isSafeInteger` converts nothing.
 */
function readDevice(value: unknown): PushDeviceRecord | undefined {
  if (!isRecord(value)) return undefined;
  const { protocol, id, epoch } = value;
  const isSound =
    protocol === 1 && /^[0-9a-f]{32}$/.test(asText(id)) && Number.isSafeInteger(epoch) && Number(epoch) > 0;
  if (!isSound) throw new Refusal(422, "Приложение прислало неверный номер устройства");
  return { protocol: 1, id: asText(id), epoch: Number(epoch) };
}

function acceptSubscription({ world, session, input }: RequestCall): PushSubscribeReply {
  const { endpoint, keys } = readSubscription(input.subscription);
  const device = readDevice(input.device);
  if (!device) {
    subscribe(world, { endpoint, keys, session });
    return { ok: true };
  }
  // Has to come before `subscribe`: a silenced device gets `deviceEnabled: false` and no entry.
  // Only a literal `true` counts as the wish to wake it.
  const deviceEnabled = admitDevice(world, device, input.activate === true);
  if (deviceEnabled) subscribe(world, { endpoint, keys, session, deviceId: device.id });
  return { ok: true, deviceEnabled };
}

export const routes = [
  read("GET /api/push/vapid-key", {
    who: isSignedIn,
    find: noCity,
    async reply({ world }): Promise<PushKeyReply> {
      const key = await signingKey(world);
      return { ok: true, available: key !== undefined, publicKey: key?.publicKey ?? "" };
    },
  }),
  write("POST /api/push/subscribe", {
    who: isSignedIn,
    personal: true,
    find: noCity,
    ignoresKey: true,
    apply: (call: RequestCall) => acceptSubscription(call),
  }),
  write("POST /api/push/unsubscribe", {
    who: isSignedIn,
    personal: true,
    find: noCity,
    ignoresKey: true,
    apply({ world, account, input }) {
      const device = readDevice(input.device);
      if (device) silenceDevice(world, device);
      // The account must match as well: an endpoint that has since passed to another person's
      // sign-in is left to them here.
      unsubscribe(world, ({ endpoint, session }) => endpoint === input.endpoint && session.account === account);
      return { ok: true };
    },
  }),
];
