import { Hono } from "hono";
import type { AddonDay, AddonSale, AddonSaleLine, AddonShift } from "../../contracts/addons";
import { sumOf } from "../../lib/domain/money";
import { asRecords, asText } from "../../lib/parse";
import { readReason, readWhole } from "../ground/fields";
import { type Body, type Call, Refusal, readBody, type Scope } from "../ground/http";
import { writeOnce } from "../ground/idempotency";
import { annulment, dayById, demandOpen, liveShift, money, nameOf, recordChange, requestedDay } from "./days";
import { addonTotals, lineTotals } from "./finance";
import { type Day, liveShifts, type Product, postedSales, type Sale, type Shift, saleLine } from "./records";

const MAX_QUANTITY = 1000;
const SALE_NOT_FOUND = "Продажа не найдена";

function unitsOf(productId: string, lines: readonly AddonSaleLine[]): number {
  return sumOf(lines, (line) => (line.product_id === productId ? line.quantity : 0));
}

function soldLines(shift: Shift, except?: Sale): AddonSaleLine[] {
  return postedSales(shift).flatMap((sale) => (sale === except ? [] : sale.lines));
}

function saleRecord({ id, lines, voided }: Sale): AddonSale {
  const { gross_minor, ...split } = lineTotals(lines);
  const below_alert = lines.some((line) => line.line_total_minor < line.alert_total_minor);
  return { id, status: voided ? "voided" : "posted", total_minor: gross_minor, ...split, below_alert, items: lines };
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
  const withAddons = shifts.filter((shift) => shift.issued.size || shift.sales.length);
  return {
    enabled: day.city.products.length > 0,
    products: day.city.products,
    shifts: Object.fromEntries(withAddons.map((shift) => [shift.id, addonShift(shift)])),
    totals: addonTotals(shifts),
  };
}

function productOf(day: Day, id: unknown): Product {
  const product = day.city.products.find((known) => known.id === asText(id));
  if (!product) throw new Refusal(404, "Товар не найден");
  return product;
}

function requestedSale(call: Call) {
  const id = call.req.param("id");
  const day = dayById(call, id, SALE_NOT_FOUND);
  for (const shift of liveShifts(day)) {
    const sale = shift.sales.find((known) => known.id === id);
    if (sale) return { day, shift, sale };
  }
  throw new Refusal(404, SALE_NOT_FOUND);
}

/** The commission was fixed at the sale; the one in the request is not believed. */
function readCorrectedLine(day: Day, sale: Sale, item: Body): AddonSaleLine {
  const product = productOf(day, item.product_id);
  const sold = sale.lines.find((line) => line.product_id === product.id);
  if (!sold) throw new Refusal(422, "В этой продаже не было такого товара");
  const quantity = readWhole(item.quantity, "Количество", 1, MAX_QUANTITY);
  const line = saleLine(product, quantity, readWhole(item.line_total_minor, "Сумма", 1));
  return { ...line, commission_pct: sold.commission_pct };
}

function saleMoney(day: Day, lines: readonly AddonSaleLine[]): string {
  return money(day, lineTotals(lines).gross_minor / 100);
}

export const addonRoutes = new Hono<Scope>()
  .post("/addon-issues", async (call) => {
    const body = await readBody(call);
    const day = requestedDay(call, body);
    return writeOnce(call, body, () => {
      demandOpen(day);
      const shift = liveShift(day, body.shift_id);
      const { id, name } = productOf(day, body.product_id);
      const quantity = readWhole(body.quantity, "Количество", 0, MAX_QUANTITY);
      const sold = unitsOf(id, soldLines(shift));
      if (quantity < sold) throw new Refusal(422, `Уже продано ${sold} шт. — выдача не может быть меньше`);
      if (quantity !== (shift.issued.get(id) ?? 0)) {
        shift.issued.set(id, quantity);
        recordChange(call.var, day, "addon.issue", `выход «${nameOf(shift)}» — выдано: ${name}, ${quantity} шт.`);
      }
      return { ok: true, city: day.city.code, date: day.date, ...addonDayOf(day) };
    });
  })
  .patch("/addon-sales/:id", async (call) => {
    const body = await readBody(call);
    const { day, shift, sale } = requestedSale(call);
    return writeOnce(call, body, () => {
      demandOpen(day);
      if (sale.voided) throw new Refusal(409, "Продажа уже аннулирована");
      const reason = readReason(body.reason);
      const lines = asRecords(body.items).map((item) => readCorrectedLine(day, sale, item));
      if (!lines.length) throw new Refusal(400, "Проверь количество и сумму");
      const allSold = [...soldLines(shift, sale), ...lines];
      const short = lines.find(({ product_id: id }) => unitsOf(id, allSold) > (shift.issued.get(id) ?? 0));
      if (short) throw new Refusal(422, `«${short.name}»: продано больше, чем выдано. Сначала увеличь выдачу`);
      const sums = `${saleMoney(day, sale.lines)} → ${saleMoney(day, lines)}`;
      sale.corrections.push({ ...annulment(call.var, reason), lines: sale.lines });
      sale.lines = lines;
      recordChange(call.var, day, "addon.correct", `выход «${nameOf(shift)}» — допродажа ${sums} (${reason})`);
      return { ok: true, sale: saleRecord(sale) };
    });
  })
  .delete("/addon-sales/:id", async (call) => {
    const body = await readBody(call);
    const { day, shift, sale } = requestedSale(call);
    if (!sale.voided) {
      demandOpen(day);
      const reason = readReason(body.reason);
      sale.voided = annulment(call.var, reason);
      const summary = `выход «${nameOf(shift)}» — аннулирована допродажа ${saleMoney(day, sale.lines)} (${reason})`;
      recordChange(call.var, day, "addon.void", summary);
    }
    return call.json({ ok: true, sale: saleRecord(sale) });
  });
