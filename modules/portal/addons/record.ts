/*
 * Builds the day's extra sales from a server reply and completes them with sales whose receipts
 * came later than the reply's data. parseAddonSales reads the reply, withLaterSales picks the
 * newest day among the reading and the receipts, and withReceipt adds that day's sales one by one.
 * Each step returns a new object, and client_key is what tells a sale already listed from a new
 * one.
 */
import type { PortalAddonSales } from "../../../contracts/portal-checks";
import type { Reply } from "../../../contracts/reply";
import { parseAddonDay, parseAddonShift } from "../../../lib/domain/addons";
import { cityOperationalDateIso } from "../../../lib/domain/dates";
import { sumOf } from "../../../lib/domain/money";
import { onServerClock } from "../../../lib/net/server-clock";
import { asNumber, asRecords, asText } from "../../../lib/parse";
import { portalTz } from "../cabinet";
import { receiptsIn } from "../writes/receipts";

/** A sale that the device's copy does not know yet. */
function withReceipt(addons: PortalAddonSales, { sale: sent }: Reply, client_key: string): PortalAddonSales {
  // The single sale is wrapped in a list so that it passes through the same parser as a whole
  // shift.
  const [sale] = parseAddonShift({ sales: [sent] }).sales;
  // Leaving here for a known key keeps stock and totals from being changed twice by one sale.
  if (!sale || addons.sales.some((known) => known.client_key === client_key)) return addons;
  const { gross_minor = 0, commission_minor = 0, company_minor = 0 } = addons.totals;
  return {
    ...addons,
    products: addons.products.map((product) => {
      const sold = sumOf(sale.items, ({ product_id, quantity }) => (product_id === product.id ? quantity : 0));
      // Stock stops at zero: 2 left and 3 sold gives 0.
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

/** By the server's clock, as a write names its moment. */
const dayAt = (moment: number) => cityOperationalDateIso(portalTz(), new Date(moment));

/** The first sale of a new day begins its list; one of an earlier day, such as last night's that has waited, changes nothing. */
export function withLaterSales(addons: PortalAddonSales, reply: Reply): PortalAddonSales {
  // An unreadable moment parses to NaN, which is falsy, so the time of saving takes its place.
  const later = receiptsIn(reply).map(({ body, receipt, savedAt }) => ({
    day: dayAt(Date.parse(asText(body.source_event_at)) || onServerClock(savedAt)),
    key: asText(body.client_key),
    receipt,
  }));
  const readOn = dayAt(onServerClock(asNumber(reply.offlineSavedAt)));
  // ISO dates sort as text in calendar order, so the last one is the latest day.
  const newest = [readOn, ...later.map(({ day }) => day)].sort().at(-1);
  const ofNewest = later.filter(({ day }) => day === newest);
  // Sales that were added before have begun the list already, and are off the stock.
  const hasBegun = addons.sales.some(({ client_key }) => ofNewest.some(({ key }) => key === client_key));
  // A new day empties the sales and totals but keeps the products and their stock.
  const known = newest === readOn || hasBegun ? addons : { ...addons, sales: [], totals: {} };
  return ofNewest.reduce((all, { receipt, key }) => withReceipt(all, receipt, key), known);
}

export function parseAddonSales(reply: Reply): PortalAddonSales {
  const { sales, totals } = parseAddonShift(reply);
  // Raw records are matched to parsed ones by position, so the parsers must keep their number and
  // order.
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
  return withLaterSales(addons, reply);
}
