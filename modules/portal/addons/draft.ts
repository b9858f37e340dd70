// A sale as it is being put together. All money here is in minor units.
import type { PortalAddonProduct, PortalSaleItem } from "../../../contracts/portal-checks";
import { sumOf } from "../../../lib/domain/money";
import { commissionMinor } from "../../../lib/domain/salary";
import { asNumber, asText, parseJson } from "../../../lib/parse";

export interface SaleLine {
  product: PortalAddonProduct;
  isChosen: boolean;
  quantity: number;
  /** The unit price as it was typed. */
  price: string;
  /** The total of a restored line. It need not divide by the quantity, and holds until the line is changed. */
  restoredTotal?: number;
}

const safe = (amount: number) => (Number.isSafeInteger(amount) ? amount : 0);

/** 0 for a text that is no price. */
export function addonSaleUnitMinor(text: string): number {
  const typed = text.trim().replace(",", ".");
  return /^\d+(\.\d{1,2})?$/.test(typed) ? safe(Math.round(Number(typed) * 100)) : 0;
}

export function addonSaleUnitValue(minor: number): string {
  const amount = Math.max(0, Math.round(minor));
  return (amount / 100).toFixed(amount % 100 ? 2 : 0);
}

export function lineTotal({ quantity, price, restoredTotal }: SaleLine): number {
  return restoredTotal || safe(quantity * addonSaleUnitMinor(price));
}

/** By the payroll's own rule, so that the share promised is the share paid. */
export function lineCommission(line: SaleLine): number {
  return commissionMinor({ line_total_minor: lineTotal(line), commission_pct: line.product.commission_pct });
}

/** An item whose product is no longer offered has no line. */
export function linesOf(products: readonly PortalAddonProduct[], restored: readonly PortalSaleItem[] = []): SaleLine[] {
  return products.map((product) => {
    const item = restored.find(({ product_id }) => product_id === product.id);
    if (!item)
      return { product, isChosen: false, quantity: 1, price: addonSaleUnitValue(product.recommended_price_minor) };
    const quantity = Math.max(1, item.quantity);
    const price = addonSaleUnitValue(item.line_total_minor / quantity);
    return { product, isChosen: true, quantity, price, restoredTotal: item.line_total_minor };
  });
}

function problemsOf(line: SaleLine): string[] {
  const { quantity, price, product } = line;
  const name = product.name || "товар";
  const problems: string[] = [];
  if (quantity > product.qty_remaining) problems.push(`Доступно только ${product.qty_remaining} шт.: ${name}`);
  if (addonSaleUnitMinor(price) < 1 || lineTotal(line) < 1) problems.push(`Укажи цену за 1 шт.: ${name}`);
  return problems;
}

export function myAddonSaleDraft(lines: readonly SaleLine[]) {
  const chosen = lines.filter(({ isChosen }) => isChosen);
  const sound = chosen.filter((line) => !problemsOf(line).length);
  const items = sound.map(
    (line): PortalSaleItem => ({
      product_id: line.product.id,
      quantity: line.quantity,
      line_total_minor: lineTotal(line),
    }),
  );
  return {
    items,
    errors: chosen.flatMap(problemsOf),
    totalMinor: sumOf(sound, lineTotal),
    commissionMinor: sumOf(sound, lineCommission),
  };
}

export type SaleDraft = ReturnType<typeof myAddonSaleDraft>;

/** Equal for two sales with the same lines in any order. */
export function addonSaleSignature(items: readonly PortalSaleItem[]): string {
  const ordered = items.toSorted((one, other) => one.product_id.localeCompare(other.product_id));
  return JSON.stringify(
    ordered.map(({ product_id, quantity, line_total_minor }) => [product_id, quantity, line_total_minor]),
  );
}

export function itemsOfSignature(signature: string): PortalSaleItem[] {
  const lines = parseJson(signature);
  return (Array.isArray(lines) ? lines : []).map(([product_id, quantity, line_total_minor]) => ({
    product_id: asText(product_id),
    quantity: asNumber(quantity),
    line_total_minor: asNumber(line_total_minor),
  }));
}
