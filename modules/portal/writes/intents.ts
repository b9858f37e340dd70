import type { PortalCheckEnvelope, PortalSaleItem, PortalWriteOwner } from "../../../contracts/portal-checks";
import { CHECK_INTENTS, SALE_INTENTS } from "../../../lib/domain/unsent-sales";
import { isRecord } from "../../../lib/parse";
import { createIntentSlot } from "./intent-slot";

export const CHECK_PATH = "/api/my/check";
export const SALE_PATH = "/api/my/addon-sales";

export interface PendingAddonSale extends PortalWriteOwner {
  key: string;
  signature: string;
  items?: PortalSaleItem[];
  /** Whose goods they were: after a move the new city must not be charged for them. Absent in an older one. */
  expected_city?: string;
  source_event_at: string;
  at: number;
}

export const checkIntent = createIntentSlot({
  prefix: CHECK_INTENTS,
  keyField: "client_key",
  isValid: (stored, actor): stored is PortalCheckEnvelope =>
    isRecord(stored) && Boolean(stored.client_key && stored.source_event_at) && stored.expected_actor === actor,
  invalid: "Неподтверждённый черновик требует сверки. Он сохранён на устройстве.",
  unsaved: "Черновик не сохранён на устройстве.",
});

export const saleIntent = createIntentSlot({
  prefix: SALE_INTENTS,
  keyField: "key",
  isValid: (stored): stored is PendingAddonSale => isRecord(stored) && Boolean(stored.key && stored.signature),
  invalid: "Неподтверждённая продажа требует сверки. Исходный черновик сохранён.",
  unsaved: "Не удалось сохранить черновик на устройстве. Продажа не отправлена.",
});

/** The outbox compares bodies as text, so the order of the members is fixed. */
export function saleEnvelope({
  items,
  key,
  expected_actor,
  expected_employee_id,
  expected_uid,
  expected_city,
  source_event_at,
}: PendingAddonSale) {
  const owner = { expected_actor, expected_employee_id, expected_uid, ...(expected_city && { expected_city }) };
  return { items, client_key: key, ...owner, source_event_at };
}
