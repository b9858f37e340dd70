import type { PortalAddonSales } from "../../../contracts/portal-checks";
import type { Reply } from "../../../contracts/reply";
import { parseAddonDay, parseAddonShift } from "../../../lib/domain/addons";
import { asNumber, asRecords, asText } from "../../../lib/parse";

export function parseAddonSales(reply: Reply): PortalAddonSales {
  const { sales, totals } = parseAddonShift(reply);
  const [sentProducts, sentSales] = [asRecords(reply.products), asRecords(reply.sales)];
  return {
    can_sell: Boolean(reply.can_sell ?? reply.enabled),
    stock_state: asText(reply.stock_state),
    reason: asText(reply.reason),
    products: parseAddonDay(reply).products.map((product, place) => ({
      ...product,
      qty_remaining: Math.max(0, asNumber(sentProducts[place]?.qty_remaining)),
      commission_pct: Math.max(0, asNumber(sentProducts[place]?.commission_pct)),
    })),
    sales: sales.map((sale, place) => ({ ...sale, client_key: asText(sentSales[place]?.client_key) })),
    totals,
  };
}
