/*
 * Turns an untyped answer about a day's add-on sales into typed records. The day's parser hands
 * each shift to the shift parser, which passes sales and their lines further down; a single shift
 * can also be parsed alone. Totals of a day and of a shift are read as given, not summed from the
 * sales.
 */
import type { AddonDay, AddonProduct, AddonSale, AddonSaleLine, AddonShift, AddonTotals } from "../../contracts/addons";
import { asNumber, asRecord, asRecords, asText } from "../parse";

type Fields = Record<string, unknown>;

function parseProduct(product: Fields): AddonProduct {
  return {
    id: asText(product.id),
    name: asText(product.name),
    image_url: asText(product.image_url),
    category_label: asText(product.category_label),
    recommended_price_minor: asNumber(product.recommended_price_minor),
    alert_price_minor: asNumber(product.alert_price_minor),
  };
}

function parseLine(line: Fields): AddonSaleLine {
  const recommended = asNumber(line.recommended_total_minor);
  // An alert total of 0 gives way to the recommended one: 0 with 50000 recommended becomes 50000.
  return {
    product_id: asText(line.product_id),
    name: asText(line.name),
    quantity: asNumber(line.quantity, 1),
    line_total_minor: asNumber(line.line_total_minor),
    commission_pct: asNumber(line.commission_pct),
    recommended_total_minor: recommended,
    alert_total_minor: asNumber(line.alert_total_minor) || recommended,
  };
}

function parseSale(sale: Fields): AddonSale {
  const total = asNumber(sale.total_minor);
  const commission = asNumber(sale.commission_minor);
  // Any status but "voided" counts as posted. The company's fallback share is the total less
  // commission, say 100000 - 15000 = 85000. `below_recommended` is consulted only where
  // `below_alert` is null or undefined, so an explicit false stands.
  return {
    id: asText(sale.id),
    status: sale.status === "voided" ? "voided" : "posted",
    total_minor: total,
    commission_minor: commission,
    company_minor: asNumber(sale.company_minor, total - commission),
    below_alert: Boolean(sale.below_alert ?? sale.below_recommended),
    items: asRecords(sale.items).map(parseLine),
  };
}

function parseTotals(value: unknown): AddonTotals {
  const totals = asRecord(value);
  const gross = asNumber(totals.gross_minor);
  const commission = asNumber(totals.commission_minor);
  return {
    gross_minor: gross,
    commission_minor: commission,
    company_minor: asNumber(totals.company_minor, gross - commission),
  };
}

export function parseAddonShift(value: unknown): AddonShift {
  const shift = asRecord(value);
  return {
    issued: asRecords(shift.issued).map((stock) => ({
      id: asText(stock.id),
      qty_issued: asNumber(stock.qty_issued),
      qty_sold: asNumber(stock.qty_sold),
      qty_remaining: asNumber(stock.qty_remaining),
    })),
    sales: asRecords(shift.sales).map(parseSale),
    totals: parseTotals(shift.totals),
  };
}

/** Without a record, add-on sales are off. */
export function parseAddonDay(value?: unknown): AddonDay {
  const day = asRecord(value);
  // Shifts stay keyed by the ids they came under.
  const shifts = Object.entries(asRecord(day.shifts)).map(([id, shift]) => [id, parseAddonShift(shift)]);
  // Only a literal true turns sales on; 1 or "true" leaves them off.
  return {
    enabled: day.enabled === true,
    products: asRecords(day.products).map(parseProduct),
    shifts: Object.fromEntries(shifts),
    totals: parseTotals(day.totals),
  };
}
