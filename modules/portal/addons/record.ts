import type { PortalAddonSales } from "../../../contracts/portal-checks";
import type { Reply } from "../../../contracts/reply";
import { parseAddonDay, parseAddonShift } from "../../../lib/domain/addons";
import { sumOf } from "../../../lib/domain/money";
import { asNumber, asRecords, asText } from "../../../lib/parse";
import { receiptsIn } from "../writes/receipts";

/** A sale that the device's copy does not know yet. */
function withReceipt(addons: PortalAddonSales, { sale: sent }: Reply, client_key: string): PortalAddonSales {
  const [sale] = parseAddonShift({ sales: [sent] }).sales;
  if (!sale || addons.sales.some(({ id }) => id === sale.id)) return addons;
  const { gross_minor = 0, commission_minor = 0, company_minor = 0 } = addons.totals;
  return {
    ...addons,
    products: addons.products.map((product) => {
      const sold = sumOf(sale.items, ({ product_id, quantity }) => (product_id === product.id ? quantity : 0));
      return { ...product, qty_remaining: Math.max(0, product.qty_remaining - sold) };
    }),
    sales: [{ ...sale, client_key }, ...addons.sales],
    totals: {
      gross_minor: gross_minor + sale.total_minor,
      commission_minor: commission_minor + sale.commission_minor,
      company_minor: company_minor + sale.company_minor,
    },
  };
}

export function parseAddonSales(reply: Reply): PortalAddonSales {
  const { sales, totals } = parseAddonShift(reply);
  const [sentProducts, sentSales] = [asRecords(reply.products), asRecords(reply.sales)];
  const addons = {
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
  return receiptsIn(reply).reduce((known, { receipt, key }) => withReceipt(known, receipt, key), addons);
}
