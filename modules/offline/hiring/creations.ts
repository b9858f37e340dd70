// A new lead or interview goes through the outbox also when online, under the key of the draft that it was typed into.
import type { HiringOffline } from "../../../contracts/hiring-offline";
import type { OfflineIdentity, OutboxEntry, OutboxWrite, WriteBody } from "../../../contracts/outbox";
import type { SignedInProfile } from "../../../contracts/profile";
import type { Reply } from "../../../contracts/reply";
import { isStorageFailure } from "../../../lib/device-database";
import { creationKeyOf } from "../../../lib/domain/draft-key";
import { hiringApiErrorMessage } from "../../../lib/domain/hiring-refusal";
import { exchange, withQuery } from "../../../lib/net/api";
import { profileIn } from "../../../lib/net/confirmed-profile";
import { server } from "../../../lib/net/direct";
import { asRecord, asText } from "../../../lib/parse";
import { hiringActionsSnapshot } from "../outbox/confirmations";
import { queueWrite } from "../outbox/enqueue";
import { announceConfirmed } from "../outbox/events";
import { accessFence, actingProfile, actingRef, type Fence } from "../outbox/fence";
import { distrustIdentity, leasedIdentity, snapshotRow } from "../outbox/identity-record";
import { actingHiringId, canWriteCity } from "../outbox/rights";
import { flushQueue } from "../outbox/sending";
import { host } from "../outbox/state";
import { isStillGranted, probe, verifySender } from "../outbox/verify";
import { announceChange } from "./announce";

const UNCONFIRMED = "Сохранение на сервере не подтверждено. Повторите эту форму";

/**
 * An ok status alone does not prove a creation: the reply must carry the new record's id, under
 * `lead` for `/api/leads` and under `interview` for any other path.
 */
export function isCreated({ path }: OutboxWrite, reply: Reply): boolean {
  return asText(asRecord(reply[path === "/api/leads" ? "lead" : "interview"]).id) !== "";
}

async function keyOf(path: string, { clientKey, ...content }: WriteBody): Promise<string> {
  // A device that cannot read its queue has none that could hold another person under this key.
  const sent = await hiringActionsSnapshot().catch(() => undefined);
  return sent ? creationKeyOf(sent, asText(clientKey), path, content) : asText(clientKey);
}

async function demandCreateProtocol({ city, smsCreateContract }: WriteBody): Promise<void> {
  const { response, reply } = await probe(withQuery("/api/hiring/sources", { city: asText(city) }));
  // `offlineSavedAt` marks a reply that came from a copy on the device, which proves nothing about
  // the server as it is now. An SMS contract is compared only when the body names one.
  const isLive = response.ok && reply.ok === true && !("offlineSavedAt" in reply);
  const takesSms = smsCreateContract === undefined || reply.offlineCreateSmsReplayContract === smsCreateContract;
  if (!isLive || reply.offlineCreateProtocol !== 1 || !takesSms)
    throw new Error("Ожидаем совместимую версию сервера. Запись сохранена на устройстве");
}

/**
 * Decides whether a queued creation may go out: false where the sender, the hiring id or the grant
 * no longer fits, an error where the server's protocol does not. The fence is asked again at the
 * end because the account may change during the awaited checks.
 */
export async function verifyCandidate(entry: OutboxEntry): Promise<boolean> {
  const fence = accessFence(entry.actorRef);
  const user = await verifySender(fence);
  if (!user) return false;
  if (actingHiringId(user) !== entry.body.expectedActorId) {
    distrustIdentity();
    return false;
  }
  if (!(await isStillGranted(entry, user))) return false;
  await demandCreateProtocol(entry.body);
  return fence.holds();
}

/** Who the server takes this page for. Nobody when it does not answer: the saved identity decides then. */
async function confirmedProfile(fence: Fence, city: unknown): Promise<SignedInProfile | undefined> {
  // Being offline or a failed probe gives undefined, which leaves the decision to the saved
  // identity. Just 401 and 403 make that identity distrusted; a 500 does not.
  const answer = navigator.onLine ? await probe("/api/me").catch(() => undefined) : undefined;
  if (answer && [401, 403].includes(answer.response.status)) {
    distrustIdentity();
    throw new Error("Войдите в тот же аккаунт для сохранения");
  }
  const user = answer && profileIn(answer);
  if (!user) return undefined;
  if (!fence.holds() || actingRef(user) !== fence.actor) throw new Error("Аккаунт изменился");
  if (!canWriteCity(user, city)) throw new Error("Доступ к городу изменился");
  return user;
}

/**
 * Without a confirmed profile the write rests on the saved identity and is refused where there is
 * none. With one, the identity is renewed first and the write queued after it, so a failure to
 * store the identity reaches the caller before anything is queued.
 */
async function store({ path, body, meta }: OutboxWrite, fence: Fence, profile: SignedInProfile | undefined) {
  const saved = await leasedIdentity(fence);
  if (profile) {
    const cities = host()
      .getState()
      .cities.filter(({ code }) => canWriteCity(profile, code));
    // `saved` is spread first so that the confirmed values replace its own. It may be undefined,
    // which adds nothing.
    const identity: OfflineIdentity = {
      ...saved,
      schema: 1,
      actorRef: fence.actor,
      profile,
      cities,
      savedAt: Date.now(),
    };
    await snapshotRow("identity", identity, fence.holds);
  } else if (!saved) {
    throw new Error("Для оффлайн-записи сначала войдите с интернетом. Срок локального доступа — 24 часа");
  }
  return queueWrite(path, body, meta);
}

/** The very body that would have waited, so that the server knows a repeat of either. */
async function sendDirectly(write: OutboxWrite, fence: Fence): Promise<Reply> {
  const init = { method: "POST", headers: { "Content-Type": "application/json" }, body: JSON.stringify(write.body) };
  // A failed protocol check and a failed exchange both end as `UNCONFIRMED`. The check's own
  // message says that the record is saved on the device, which does not hold on this route.
  const answer = await demandCreateProtocol(write.body)
    .then(() => exchange(server, write.path, init))
    .catch(() => undefined);
  if (!answer || answer.reply.receiptUnknown) throw new Error(UNCONFIRMED);
  const { response, reply } = answer;
  if (!response.ok || !isCreated(write, reply)) throw new Error(hiringApiErrorMessage(reply) || UNCONFIRMED);
  announceChange(write, reply);
  announceConfirmed({ ...write, actorRef: fence.actor }, reply);
  return reply;
}

/**
 * Settles the key before the body is built, asks the server who is signed in, then stores the
 * write and starts the queue without waiting for it. The caller gets the queue entry, or an
 * `onlineReceipt` when the write went straight to the server.
 */
export const enqueueCandidate: HiringOffline["enqueueCandidate"] = async (path, fields) => {
  const fence = accessFence();
  if (!fence.holds() || !canWriteCity(actingProfile(), fields.city)) throw new Error("Нет доступа к записи найма");
  const clientKey = await keyOf(path, fields);
  const body = { ...fields, clientKey, offlineProtocol: 1, expectedActorId: actingHiringId() };
  const write: OutboxWrite = { path, body, meta: { kind: "hiring-create", actorRef: fence.actor } };
  const profile = await confirmedProfile(fence, fields.city);
  try {
    const entry = await store(write, fence, profile);
    void flushQueue();
    return entry;
  } catch (error) {
    // The direct route needs a storage failure, a profile that the server has confirmed and a
    // fence that still holds. Offline, `profile` is undefined and the error goes to the caller.
    if (!profile || !fence.holds() || !isStorageFailure(error)) throw error;
    return { onlineReceipt: await sendDirectly(write, fence) };
  }
};
