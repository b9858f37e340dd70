// What an undo brings back.
import { type AuditEvent, auditLog } from "../../server/ground/audit";
import type { World } from "../../server/ground/world";
import { bonusFact, decisionFact } from "./facts-people";
import { CARD_FIELDS, cardFact, type Facts, personFact, sumFact, takingsFact, typedFact } from "./ledger";

type Restored = (world: World, event: AuditEvent, before: unknown) => Facts;

/** Beside these, a card gets whatever belongs to its person. */
const FIELDS: Record<string, Restored> = {
  "work_shift employee_name": (world, { entityId }, name) => personFact(world, entityId, String(name)),
  "work_shift employee_id": () => ({}),
  ...Object.fromEntries(
    CARD_FIELDS.map((field): [string, Restored] => [
      `work_shift ${field}`,
      (world, { entityId }, value) => cardFact(world, entityId, field, String(value)),
    ]),
  ),
  "work_shift revenueMinor": (world, { entityId }, sum) => takingsFact(world, entityId, Number(sum) / 100),
  "work_shift bonusMinor": (world, { entityId }, sum) => typedFact(world, entityId, "bonus", Number(sum) / 100),
  "photo_check amountMinor": (world, { entityId }, sum) => ({
    [sumFact(world, "check", entityId)]: Number(sum) / 100,
  }),
  "expense amountMinor": (world, { entityId }, sum) => ({ [sumFact(world, "expense", entityId)]: Number(sum) / 100 }),
  "expense approval": (_world, { action, entityId, before }, approval) =>
    action === "expense.approval" ? decisionFact(entityId, Number(before?.amountMinor) / 100, String(approval)) : {},
  "employee_bonus status": (_world, { entityId }) => bonusFact(entityId, ""),
};

/** Of one change, or of several saves that the history shows as one. Nothing where the ledger has no word for a field. */
export function undoneFacts(world: World, ids: readonly number[]): Facts | undefined {
  const facts: Facts = {};
  const events = auditLog(world).filter(({ id }) => ids.includes(id));
  for (const event of events.toReversed()) {
    const { entity, before = {}, after = {} } = event;
    for (const [name, value] of Object.entries(before)) {
      if (name === "revision" || JSON.stringify(value) === JSON.stringify(after[name])) continue;
      const restored = FIELDS[`${entity} ${name}`];
      if (!restored) return undefined;
      Object.assign(facts, restored(world, event, value));
    }
  }
  return Object.keys(facts).length ? facts : undefined;
}
