import type { OfflineOperations } from "../../../../contracts/offline-operations";
import type { OutboxEntry, ScopedConfirmation } from "../../../../contracts/outbox";
import { hashOf, isCanonicallyEqual } from "../../../../lib/canonical-json";
import { newClientKey } from "../../../../lib/net/client-key";
import { asRecord, asText } from "../../../../lib/parse";
import { isOfEntity, newest } from "../../operations/chain";
import { personalScope } from "../../operations/host";
import type { Desk, Section } from "../desk";
import type { FormDesign } from "./design";
import type { FormDraft } from "./draft";

export function engine(): OfflineOperations {
  if (!globalThis.TarkelOfflineOperations) throw new Error("Очередь не сохранена на устройстве");
  return globalThis.TarkelOfflineOperations;
}

export function newKey(operation: string): string {
  return `${operation === "arena.command" ? "arena" : "op"}:${newClientKey()}`;
}

const settle = <Value>(value: Value | ((body: Record<string, unknown>) => Value), body: Record<string, unknown>) =>
  value instanceof Function ? value(body) : value;

/**
 * Whether an own command about the same record, made here or on its screen, is not in that baseline yet. Of a refused one
 * the engine tells. A read that was asked for after the confirmation knows better: the record may have been put back since.
 */
export async function isBehindOwn(
  desk: Desk,
  { askedAt }: Section,
  design: FormDesign,
  baseline: unknown,
): Promise<boolean> {
  const [operations] = design.waitsForOwn ?? [];
  if (!operations) return false;
  const { operation: offlineOperation, city, entityKey } = design;
  const command = { offlineOperation, entityKey: settle(entityKey, {}), expectedCity: settle(city, {}) };
  const isOwn = (row: OutboxEntry | ScopedConfirmation) =>
    isOfEntity(row, command, personalScope()) && asText(row.body.offlineOperation).startsWith(operations);
  const { pending, confirmed } = await desk.rows();
  const waiting = pending.filter(isOwn);
  if (waiting.length) return waiting.every(({ status }) => status === "pending");
  const last = newest(confirmed.filter((row) => isOwn(row) && isCanonicallyEqual(row.body.expectedCurrent, baseline)));
  // One that changed nothing, or took back what the one before it did, has left the record as that baseline has it.
  if (!last || asRecord(last.receipt.offlineReceipt).afterHash === (await hashOf(baseline))) return false;
  return last.savedAt > askedAt || !isCanonicallyEqual(baseline, design.current);
}

/** Body and baseline as they will be sent; once prepared they stay the same for every repeat. */
export async function prepare(design: FormDesign, draft: FormDraft): Promise<Partial<FormDraft>> {
  const { fields, files, clientKey = "", current: baseline, preparedBody } = draft;
  if (preparedBody) return {};
  const draw = { fields, files, baseline, clientKey };
  const body = { ...(await design.build(draw)), clientKey };
  return { preparedBody: body, preparedCurrent: design.selectCurrent ? design.selectCurrent(draw, body) : baseline };
}

/** With what was chosen, which the body has as an id or a code: who is paid, above all. */
function titleOf({ title, fields = [], initial }: FormDesign, { fields: values }: FormDraft): string {
  const chosen = fields.flatMap(({ name, choices = [] }) =>
    choices
      .filter(([value]) => value && [values[name]].flat().includes(value) && value !== initial?.[name])
      .map(([, text]) => text),
  );
  return [title, ...chosen].join(" · ");
}

/** Puts the prepared proposal into the outbox and answers its key. */
export async function enqueue(design: FormDesign, section: Section, draft: FormDraft): Promise<string> {
  const { operation, path, method = "POST" } = design;
  const { preparedBody: body = {}, preparedCurrent: current } = draft;
  const [city, entityKey] = [settle(design.city, body), settle(design.entityKey, body)];
  const response = await engine().request(
    path,
    { method, headers: { "Content-Type": "application/json" }, body },
    { operation, city, current, entityKey, readPath: section.path, title: titleOf(design, draft) },
  );
  const reply = await response.json();
  if (!response.ok || reply.queued !== true) throw new Error(asText(reply.error) || "Не удалось сохранить команду");
  return asText(reply.clientKey);
}
