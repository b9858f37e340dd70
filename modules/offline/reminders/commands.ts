/*
 * Queues a change to personal reminders on the device, and later decides whether a waiting one may
 * be sent. The owner's reference goes into the command as `expectedActorId`, and the check
 * compares it with the owner named in the server's own list. Both halves capture who is acting
 * before their first wait and ask again afterwards, because the account may change meanwhile.
 */
import type { OutboxEntry, ReminderKind, WriteBody } from "../../../contracts/outbox";
import { newClientKey } from "../../../lib/net/client-key";
import { withinLimit } from "../../../lib/net/request";
import { asRecord } from "../../../lib/parse";
import { reminderPath } from "../outbox/domain-rules";
import { queueWrite } from "../outbox/enqueue";
import { distrustIdentity, reminderLease } from "../outbox/identity-record";
import { flushQueue } from "../outbox/sending";
import { isDenied, PROBE_LIMIT_MS, probe, signedInUser } from "../outbox/verify";
import { ACCOUNT_CHANGED, acting, REMINDERS_PATH } from "./acting";
import { isRemindersReply } from "./list";
import { isPerson } from "./read";

/** Stamps a change with its owner, queues it and starts sending. */
export async function enqueueReminder(path: string, body: WriteBody, kind: ReminderKind): Promise<OutboxEntry> {
  const target = reminderPath(path);
  const who = acting();
  if (!target || kind !== `reminder-${target.operation}` || !who.holds())
    throw new Error("Недоступное личное напоминание");
  const { personalActorRef } = await reminderLease(who.personalScope);
  if (body.expectedActorId && body.expectedActorId !== personalActorRef) throw new Error("Владелец изменился");
  if (!who.holds()) throw new Error(ACCOUNT_CHANGED);
  // The round trip through JSON detaches the command from the caller's object and drops undefined
  // fields. The stamped fields are spread in later, so they win over typed ones.
  const typed = asRecord(JSON.parse(JSON.stringify(body)));
  // A key that came with the body is kept; only a missing or empty one is replaced.
  const clientKey = typed.clientKey || newClientKey();
  const command = { ...typed, offlineProtocol: 1, expectedActorId: personalActorRef, clientKey };
  const { actorRef, personalScope } = who;
  const entry = await queueWrite(path, command, { kind, actorRef, personalScope });
  if (navigator.onLine) void flushQueue();
  return entry;
}

/** Whether a waiting change may leave now: the same person is signed in, and the reminders are still theirs. */
export function verifyReminder({ body, meta, actorRef }: OutboxEntry): Promise<boolean> {
  const who = acting(actorRef);
  const isCurrent = () => who.holds() && who.personalScope === meta.personalScope;
  if (!isCurrent()) return Promise.resolve(false);
  function distrust(): false {
    distrustIdentity();
    return false;
  }
  return withinLimit(PROBE_LIMIT_MS, undefined, async (signal) => {
    const user = await signedInUser("Личный доступ не подтверждён", signal);
    // An account that changed during the wait gives a plain false: the answer concerned the
    // earlier person, so the present identity is not distrusted.
    if (!isCurrent()) return false;
    if (!user || !isPerson(who, user)) return distrust();
    const { response, reply } = await probe(REMINDERS_PATH, signal);
    if (!isCurrent()) return false;
    if (isDenied(response)) return distrust();
    // Such a reply proves nothing about the owner. It rejects instead of answering false, and
    // leaves the identity alone.
    if (!response.ok || response.redirected || !isRemindersReply(reply))
      throw new Error("Ожидаем совместимую версию сервера; напоминание сохранено");
    return reply.actorRef === body.expectedActorId ? isCurrent() : distrust();
  });
}
