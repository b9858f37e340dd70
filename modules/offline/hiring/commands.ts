// A leased card's command: it stands on the card as it was read, and only one per card waits at a time.
import type { HiringCard, HiringEntity } from "../../../contracts/hiring";
import type { HiringAction } from "../../../contracts/hiring-offline";
import type { OutboxEntry, OutboxWrite, WriteAuthority, WriteBody } from "../../../contracts/outbox";
import { newClientKey } from "../../../lib/net/client-key";
import { isLeaseEnd } from "../../../lib/net/server-clock";
import { asRecord, asText, isRecord, parseJson } from "../../../lib/parse";
import { hiringCommandIdentity } from "../outbox/domain-rules";
import { queueWrite } from "../outbox/enqueue";
import { accessFence, actingProfile } from "../outbox/fence";
import { writingIdentity } from "../outbox/identity-record";
import { queuedEntries } from "../outbox/queue";
import { actingHiringId, canWriteCity, commandActor } from "../outbox/rights";
import { flushQueue } from "../outbox/sending";
import { OFFLINE } from "../outbox/state";
import { CARD_ID, commandPath, HIRING_COMMAND_FIELDS, isHiringCommandQueueable } from "./command-fields";

const BAD_FIELDS = "Недопустимые поля команды найма";

type Leased = { id?: unknown; offlineCommandState?: unknown; _offlineCommandOperations?: unknown };

/** A lease that promises more than a day is refused like one that has run out. */
function isHiringCommandAvailable(card: Leased, city = asRecord(card._offlineCommandOperations).city): boolean {
  // The city defaults to the lease's own, for a card that is simply shown. A queued write passes
  // the city from its body instead, which then has to match the lease.
  const lease = asRecord(card._offlineCommandOperations);
  return (
    CARD_ID.test(asText(card.id)) &&
    isRecord(card.offlineCommandState) &&
    !OFFLINE.paused &&
    canWriteCity(actingProfile(), city) &&
    lease.protocol === 3 &&
    lease.city === city &&
    isLeaseEnd(lease.expiresAt) &&
    asText(asRecord(lease.actor).id) === actingHiringId()
  );
}

export async function authorityFor({ body, meta }: OutboxWrite): Promise<WriteAuthority> {
  // Rebuilds the card from what was queued, so that a waiting write meets the same conditions as a
  // card on screen.
  const card = {
    id: meta.entityId,
    offlineCommandState: body.expectedCurrent,
    _offlineCommandOperations: meta.capability,
  };
  // Returned as a function, not a result: the lease may run out, or the outbox be paused, between
  // two calls.
  const valid = () => isHiringCommandAvailable(card, body.city);
  if (!valid()) throw new Error("Полномочия команды не подтверждены");
  return { valid };
}

export async function isHiringCommandPending(entity: HiringEntity, id: string, city: string): Promise<boolean> {
  // Taken before the queue is read. If access changes during the wait, the answer is false
  // whatever the entries say.
  const fence = accessFence();
  const entries = await queuedEntries();
  return (
    fence.holds() &&
    entries.some(
      (row) => row.status === "pending" && row.body.city === city && hiringCommandIdentity(row) === `${entity}:${id}`,
    )
  );
}

/** An edit carries the whole card, so what it leaves out is sent as it stands. */
export function editedCard(entity: HiringEntity, state: WriteBody, fields: WriteBody): WriteBody {
  const { name, phone, telegram, comment, status, chatUrl, callbackAt, age } = state;
  const shared = { name, phone, telegram, comment, status };
  if (entity === "interview") {
    // "2026-07-15T09:30" splits into "2026-07-15" and "09:30". A card without a moment gives two
    // empty texts, which the field check refuses unless the typed fields replace them.
    const moment = asText(state.scheduledAt);
    return { ...shared, age, scheduledDate: moment.slice(0, 10), time: moment.slice(11, 16), ...fields };
  }
  const lead = { ...shared, chatUrl, callback_at: callbackAt, ...fields };
  // The card's callbackAt is sent as callback_at, but only if the final status, typed or kept, is
  // callback. Any other status clears the time.
  return lead.status === "callback" ? lead : { ...lead, callback_at: null };
}

export async function enqueueHiringCommand(
  entity: HiringEntity,
  shown: HiringCard,
  action: HiringAction,
  typed: WriteBody,
): Promise<OutboxEntry> {
  const fence = accessFence();
  // A private copy, so that changes to the shown card during the waits below can't alter the state
  // or the lease the command stands on.
  const card = structuredClone(shown);
  const { id, offlineCommandState: state, _offlineCommandOperations: capability } = card;
  // The round trip through JSON drops undefined values, so a field left undefined doesn't count as
  // typed. The clientKey is taken out because no form accepts it as a field.
  const { clientKey, ...fields } = asRecord(parseJson(JSON.stringify(typed)));
  if (!state || !capability || !isHiringCommandAvailable(card))
    throw new Error("Для этой команды сначала откройте карточку с интернетом");
  // Typed names are checked before the merge, since a card's state fills in the rest of an edit.
  const accepted = HIRING_COMMAND_FIELDS[`${entity}.${action}`]?.accepted ?? [];
  if (Object.keys(fields).some((name) => !accepted.includes(name))) throw new Error(BAD_FIELDS);

  const path = commandPath(entity, action, id);
  // The protocol fields come after the typed ones and win over them. A clientKey given by the
  // caller is kept, and a new one is made only when it is missing or empty.
  const body = {
    ...(action === "edit" ? editedCard(entity, state, fields) : fields),
    ...(action === "convert" && { leadId: id }),
    offlineProtocol: 3,
    offlineOperation: `hiring.${entity}.${action}`,
    clientKey: clientKey || newClientKey(),
    expectedActorId: actingHiringId(),
    expectedActor: commandActor(),
    city: capability.city,
    expectedCurrent: state,
    action,
  };
  // The same test serves as the outbox's queueable hook, so a body that fails it is refused before
  // anything is stored.
  if (!isHiringCommandQueueable(path, body)) throw new Error(BAD_FIELDS);
  // The lease is checked a second time because it may have ended while the identity was being
  // confirmed. The fence from the start ties that confirmation to whoever began the command.
  if (!(await writingIdentity(fence)) || !isHiringCommandAvailable(card))
    throw new Error("Локальный доступ изменился. Черновик сохранён");
  const method = action === "convert" ? "POST" : "PATCH";
  const meta = { kind: "hiring-command", actorRef: fence.actor, entity, entityId: id, method, capability } as const;
  const entry = await queueWrite(path, body, meta);
  // Sending isn't awaited: the caller gets the entry once it is queued, with or without a network.
  void flushQueue();
  return entry;
}
