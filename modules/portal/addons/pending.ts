// Which sale may be sent: the unconfirmed one again, or a new one once that is settled.
import type { Host } from "../../../contracts/host";
import type { PortalSaleItem, PortalWriteOwner } from "../../../contracts/portal-checks";
import { globals } from "../../../lib/globals";
import { newClientKey } from "../../../lib/net/client-key";
import { serverNow } from "../../../lib/net/server-clock";
import { asNumber } from "../../../lib/parse";
import { type PendingAddonSale, saleIntent } from "../writes/intents";
import { portalWriteActor } from "../writes/owner";
import { addonSaleSignature, itemsOfSignature } from "./draft";

const ANOTHER_SALE =
  "Предыдущая продажа ещё не подтверждена. Обнови страницу: CRM проверит её и восстановит безопасный повтор";

const GIVE_UP = "Старую продажу отправить нельзя. Сначала сверь её с руководителем. Убрать её с устройства?";

/** Some earlier releases named neither the lines, the owner nor the moment. Such a sale stands under this person's own key. */
function unconfirmedSale(owner: PortalWriteOwner): PendingAddonSale | undefined {
  const stored = saleIntent.read(owner.expected_actor);
  if (!stored) return undefined;
  return {
    ...owner,
    items: itemsOfSignature(stored.signature),
    ...stored,
    source_event_at: stored.source_event_at || new Date(asNumber(stored.at) || serverNow()).toISOString(),
  };
}

/** The unconfirmed sale that the dialog offers for a repeat. */
export async function saleToRepeat(host: Host): Promise<PendingAddonSale | undefined> {
  const owner = portalWriteActor();
  await saleIntent.offerToDropInvalid(owner.expected_actor, () => host.confirm(GIVE_UP));
  return unconfirmedSale(owner);
}

/**
 * `shown` is the unconfirmed sale that the dialog offers for a repeat, `at` the moment of a new one. Throws with the text for
 * the person.
 */
export async function prepareSale(
  items: PortalSaleItem[],
  shown: PendingAddonSale | undefined,
  at: number,
): Promise<PendingAddonSale> {
  const signature = addonSaleSignature(items);
  const owner = portalWriteActor();
  const stored = unconfirmedSale(owner);
  if (
    stored &&
    (stored.expected_actor !== owner.expected_actor || stored.expected_employee_id !== owner.expected_employee_id)
  ) {
    throw new Error("Владелец черновика не подтверждён. Нужна сверка исходной продажи.");
  }
  // Also when another tab has settled it meanwhile: what the person takes for a repeat must stay one.
  const repeated = shown?.signature === signature ? shown : undefined;
  if (stored && stored.key !== repeated?.key) throw new Error(ANOTHER_SALE);
  const sale = repeated
    ? { ...repeated, items: repeated.items ?? items }
    : {
        key: newClientKey(),
        signature,
        items,
        ...owner,
        expected_city: globals.state.profile?.city,
        source_event_at: new Date(at).toISOString(),
        at,
      };
  await saleIntent.keep(owner.expected_actor, sale);
  return sale;
}
