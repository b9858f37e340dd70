// A card may have one waiting command only. A mark that is corrected meanwhile stands on that one, and takes its place in the
// queue as soon as it is proven, whether or not the page is still there.
import type { HiringEntity } from "../../../contracts/hiring";
import type { OutboxEntry, WriteBody } from "../../../contracts/outbox";
import type { Reply } from "../../../contracts/reply";
import { isHiringMark } from "../../../lib/domain/hiring-fields";
import { newClientKey } from "../../../lib/net/client-key";
import { noteStored } from "../../../lib/net/waited-writes";
import { asRecord, isRecord } from "../../../lib/parse";
import { changeWaiting, queuedEntries } from "../outbox/queue";
import { editedCard } from "./commands";

/** Answers the key under which it will go out, or nothing where no mark of the card waits. */
export async function noteNextMark(entity: HiringEntity, id: string, fields: WriteBody): Promise<string | undefined> {
  const card = `/api/${entity}s/${encodeURIComponent(id)}/`;
  const isMark = ({ status, path, body }: OutboxEntry) =>
    status === "pending" && `${path}/`.startsWith(card) && body.status !== undefined && isHiringMark(body);
  const waiting = (await queuedEntries()).findLast(isMark);
  const next = { ...fields, clientKey: newClientKey() };
  const isNoted = waiting && (await changeWaiting(waiting, ({ meta }) => ({ meta: { ...meta, next } })));
  if (!isNoted) return undefined;
  noteStored(next.clientKey);
  return next.clientKey;
}

/** On the card as the proven one has left it. */
export function nextMarkAfter({ body, meta }: OutboxEntry, reply: Reply): WriteBody | undefined {
  const { next, kind, entity = "lead" } = meta;
  if (!isRecord(next)) return undefined;
  const before = asRecord(body.expectedCurrent);
  const card = asRecord(reply[entity]);
  const expectedCurrent =
    kind === "hiring-command"
      ? asRecord(reply.offlineAfter)
      : Object.fromEntries(Object.keys(before).map((name) => [name, card[name] ?? null]));
  const changes = body.action === "edit" ? editedCard(entity, expectedCurrent, next) : next;
  return { ...body, ...changes, expectedCurrent };
}
