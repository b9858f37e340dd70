/*
 * Issues add-on goods to the shifts of a day, records, corrects and voids their sales, and builds
 * the records that the replies carry. No remainder is stored: it is worked out on demand as the
 * issued quantity less the lines of the posted sales, so a correction changes it without further
 * bookkeeping. Each writing function first runs its checks, and changes the shift or the sale only
 * in the callback that it hands to a trail. The PATCH and DELETE routes know just a sale id, from
 * which first the day and then the stored sale are found.
 */
import type { AddonDay, AddonSale, AddonSaleLine, AddonShift } from "../../contracts/addons";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { sumOf } from "../../lib/domain/money";
import { asText } from "../../lib/parse";
import { catalogueOf, type Product, productsOf, soldAt } from "../addon-products/records";
import type { Call } from "../ground/call";
import { readReason, readRecords, readWhole } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { isManagement } from "../ground/rights";
import { write } from "../ground/route";
import type { Author } from "../ground/world";
import { annulment, dayById, demandOpen, liveShift, money, namedDay, nameOf } from "./days";
import { addonTotals, lineTotals } from "./finance";
import { type Day, liveShifts, nextId, postedSales, type Sale, type Shift, type SoldLine, saleLine } from "./records";
import { issueTrail, saleTrail } from "./trails";

const MAX_QUANTITY = 1000;
const SALE_NOT_FOUND = "Продажа не найдена";

/**
 * Sums over the lines, so a product listed twice counts together: lines of 2 and 3 pieces give 5.
 */
function unitsOf(productId: string, lines: readonly AddonSaleLine[]): number {
  return sumOf(lines, (line) => (line.product_id === productId ? line.quantity : 0));
}

/**
 * `except` is compared by identity, so it has to be the stored sale itself. A copy would match
 * nothing, and the old lines would be counted along with their correction.
 */
function soldLines(shift: Shift, except?: Sale): AddonSaleLine[] {
  return postedSales(shift).flatMap((sale) => (sale === except ? [] : sale.lines));
}

export function saleRecord({ id, lines, voided }: Sale): AddonSale {
  const { gross_minor, ...split } = lineTotals(lines);
  // The comparison is strict and made line by line: a line exactly at its alert total raises
  // nothing, and one line below it marks the whole sale.
  const below_alert = lines.some((line) => line.line_total_minor < line.alert_total_minor);
  return { id, status: voided ? "voided" : "posted", total_minor: gross_minor, ...split, below_alert, items: lines };
}

export function unitsLeft(shift: Shift, productId: string): number {
  return (shift.issued.get(productId) ?? 0) - unitsOf(productId, soldLines(shift));
}

function addonShift(shift: Shift): AddonShift {
  const issued = [...shift.issued].map(([id, quantity]) => {
    const sold = unitsOf(id, soldLines(shift));
    return { id, qty_issued: quantity, qty_sold: sold, qty_remaining: quantity - sold };
  });
  return { issued, sales: shift.sales.map(saleRecord), totals: addonTotals([shift]) };
}

export function addonDayOf(day: Day): AddonDay {
  const shifts = liveShifts(day);
  // An issue that was lowered to 0 stays in the map as an entry, so such a shift is still shown.
  const withAddons = shifts.filter((shift) => shift.issued.size || shift.sales.length);
  // These are the city's products of today. A day with past issues or sales stays enabled even
  // when this list has become empty.
  const products = productsOf(day.city);
  return {
    enabled: products.length > 0 || withAddons.length > 0,
    products,
    shifts: Object.fromEntries(withAddons.map((shift) => [shift.id, addonShift(shift)])),
    totals: addonTotals(shifts),
  };
}

/** Also an archived one: a sale that waited on a phone has brought its money all the same. */
function productOf({ city }: Day, id: unknown, moment = city.world.now()): Product {
  const card = catalogueOf(city.world).find((known) => known.id === asText(id));
  if (!card) throw new Refusal(404, "Товар не найден");
  // Terms are taken as of `moment`, which is now unless the caller names another time.
  return soldAt(card, city, moment);
}

function dayOfSale({ world, input }: Call): Day {
  return dayById(world, input.id, SALE_NOT_FOUND);
}

/**
 * Returns the stored objects, not copies: the callers change the sale in place, and soldLines
 * recognises it by identity. A sale on a shift that liveShifts leaves out is answered with 404.
 */
function saleIn(day: Day, id: unknown) {
  for (const shift of liveShifts(day)) {
    const sale = shift.sales.find((known) => known.id === id);
    if (sale) return { shift, sale };
  }
  throw new Refusal(404, SALE_NOT_FOUND);
}

/** All terms were fixed at the sale; the request is not believed. */
function readCorrectedLine(sale: Sale, item: Body): SoldLine {
  const sold = sale.lines.find((line) => line.product_id === asText(item.product_id));
  if (!sold) throw new Refusal(422, "В этой продаже не было такого товара");
  const quantity = readWhole(item.quantity, "Количество", 1, MAX_QUANTITY);
  // The stored line comes first, so a commission sent by the client changes nothing. Only quantity
  // and total are taken from the request, and the two reference totals scale with the quantity:
  // 100 000 for 2 pieces becomes 100 000 / 2 * 3 = 150 000 for 3.
  return {
    ...sold,
    quantity,
    line_total_minor: readWhole(item.line_total_minor, "Сумма", 1),
    recommended_total_minor: (sold.recommended_total_minor / sold.quantity) * quantity,
    alert_total_minor: (sold.alert_total_minor / sold.quantity) * quantity,
  };
}

/** The dialog says which sale it showed: two managers may have it open. */
function demandShownSale({ expectedItems }: Body, { lines }: Sale): void {
  if (expectedItems === undefined) return;
  // Only product, quantity and total are compared, so a client may send its items with more fields
  // or fewer of the others.
  const sumsOf = (items: readonly Body[] | readonly AddonSaleLine[]) =>
    items.map(({ product_id, quantity, line_total_minor }) => [asText(product_id), quantity, line_total_minor]);
  if (isCanonicallyEqual(sumsOf(readRecords(expectedItems, "Товары")), sumsOf(lines))) return;
  throw new Refusal(409, "Эту продажу уже исправили. Проверь её и повтори", {
    code: "ADDON_SALE_CHANGED",
  });
}

function saleMoney(day: Day, lines: readonly AddonSaleLine[]): string {
  return money(day, lineTotals(lines).gross_minor / 100);
}

function issue(author: Author, day: Day, body: Body): void {
  demandOpen(day);
  const shift = liveShift(day, body.shift_id);
  const product = productOf(day, body.product_id);
  const quantity = readWhole(body.quantity, "Количество", 0, MAX_QUANTITY);
  const sold = unitsOf(product.id, soldLines(shift));
  // With 3 pieces sold, an issue of 3 is accepted and 2 is refused. Without this the remainder
  // would fall below zero.
  if (quantity < sold) throw new Refusal(422, `Уже продано ${sold} шт. — выдача не может быть меньше`);
  const before = shift.issued.get(product.id) ?? 0;
  // Two managers who hand out one piece each would both ask for the same quantity.
  if (body.before !== undefined && body.before !== before) {
    throw new Refusal(409, `Выдачу уже изменили: сейчас ${before} шт. Проверь её и повтори`, {
      code: "ADDON_ISSUE_CHANGED",
    });
  }
  // Has to stay below the check of `before`. With 5 issued and two managers both going from 5 to
  // 6, the second would otherwise end here as a success, though one piece of the two was never
  // counted.
  if (quantity === before) return;
  // Only a raise needs the product to be on sale in the city. What was issued earlier can still be
  // lowered after the product has gone.
  if (quantity > before && !productsOf(day.city).some(({ id }) => id === product.id)) {
    throw new Refusal(422, "Этот товар больше не продаётся в городе");
  }
  const note = {
    action: "addon_issue.set",
    summary: `выход «${nameOf(shift)}» — выдано: ${product.name}, ${quantity} шт.`,
  } as const;
  issueTrail.changed(author, { day, shift, product }, note, () => shift.issued.set(product.id, quantity));
}

/** Draws on the first of the shifts that was issued enough of everything. */
export function recordSale(
  author: Author,
  day: Day,
  shifts: readonly Shift[],
  items: unknown,
  { clientKey, soldAt: moment }: { clientKey: string; soldAt: number },
): Sale {
  demandOpen(day);
  const lines = readRecords(items, "Товары").map((item) => {
    const quantity = readWhole(item.quantity, "Количество", 1, MAX_QUANTITY);
    // Priced at the time of the sale, not of its arrival, so terms that changed in between do not
    // touch it.
    return saleLine(productOf(day, item.product_id, moment), quantity, readWhole(item.line_total_minor, "Сумма", 1));
  });
  if (!lines.length) throw new Refusal(400, "Проверь количество и сумму");
  // One shift has to cover the whole sale, which is never split. Two lines of the same product
  // with 2 pieces each need 4 left on that shift.
  const shift = shifts.find((each) => lines.every(({ product_id: id }) => unitsOf(id, lines) <= unitsLeft(each, id)));
  if (!shift) throw new Refusal(422, "Столько товара на смену не выдано. Обнови остаток", { code: "OUT_OF_STOCK" });
  const note = { action: "addon_sale.create", summary: `допродажа ${saleMoney(day, lines)}` } as const;
  return saleTrail.created(author, day, note, () => {
    // The client key is only stored here. Nothing in this function looks for an earlier sale with
    // the same key.
    const sale: Sale = { id: nextId(day), clientKey, lines, corrections: [] };
    shift.sales.push(sale);
    return { day, shift, sale };
  }).sale;
}

function correctSale(author: Author, day: Day, body: Body): Sale {
  const { shift, sale } = saleIn(day, body.id);
  demandOpen(day);
  if (sale.voided) throw new Refusal(409, "Продажа уже аннулирована");
  demandShownSale(body, sale);
  const reason = readReason(body.reason);
  const lines = readRecords(body.items, "Товары").map((item) => readCorrectedLine(sale, item));
  if (!lines.length) throw new Refusal(400, "Проверь количество и сумму");
  // The sale's old lines are swapped for the new ones before counting. With 5 issued and 1 sold
  // elsewhere, this sale may be corrected from 2 to 4, since 1 + 4 = 5, but not to 5.
  const allSold = [...soldLines(shift, sale), ...lines];
  const short = lines.find(({ product_id: id }) => unitsOf(id, allSold) > (shift.issued.get(id) ?? 0));
  if (short) throw new Refusal(422, `«${short.name}»: продано больше, чем выдано. Сначала увеличь выдачу`);
  // Built before the change, because the callback replaces the lines from which the first sum
  // comes.
  const sums = `${saleMoney(day, sale.lines)} → ${saleMoney(day, lines)}`;
  const summary = `выход «${nameOf(shift)}» — допродажа ${sums} (${reason})`;
  saleTrail.changed(author, { day, shift, sale }, { action: "addon_sale.correct", reason, summary }, () => {
    // The old lines have to be kept before the next statement replaces them, or the history would
    // hold the new ones twice.
    sale.corrections.push({ ...annulment(author, reason), lines: sale.lines });
    sale.lines = lines;
  });
  return sale;
}

function voidSale(author: Author, day: Day, body: Body): Sale {
  const { shift, sale } = saleIn(day, body.id);
  // Comes before the check for an open day, so a repeated void succeeds even after the day was
  // closed.
  if (sale.voided) return sale;
  demandOpen(day);
  demandShownSale(body, sale);
  const reason = readReason(body.reason);
  const summary = `выход «${nameOf(shift)}» — аннулирована допродажа ${saleMoney(day, sale.lines)} (${reason})`;
  saleTrail.removed(author, { day, shift, sale }, { action: "addon_sale.delete", reason, summary }, () => {
    // The lines stay on the sale, so its record still shows what was sold, with the status
    // "voided".
    sale.voided = annulment(author, reason);
  });
  return sale;
}

export const addonRoutes = [
  write("POST /api/addon-issues", {
    who: isManagement,
    find: namedDay,
    apply(call, day) {
      issue(call, day, call.input);
      return { ok: true, city: day.city.code, date: day.date, ...addonDayOf(day) };
    },
  }),
  write("PATCH /api/addon-sales/:id", {
    who: isManagement,
    find: dayOfSale,
    apply: (call, day) => ({ ok: true, sale: saleRecord(correctSale(call, day, call.input)) }),
  }),
  write("DELETE /api/addon-sales/:id", {
    who: isManagement,
    find: dayOfSale,
    apply: (call, day) => ({ ok: true, sale: saleRecord(voidSale(call, day, call.input)) }),
  }),
];
