// The photographer sells what the manager has issued for the shift.
import type { PortalAddonProduct, PortalAddonSales } from "../../contracts/portal-checks";
import { canonicalJson } from "../../lib/canonical-json";
import { productsOf } from "../addon-products/records";
import type { Call } from "../ground/call";
import { readRecords } from "../ground/fields";
import { leaseOf } from "../ground/offline/leases";
import { cityRecords } from "../ground/records";
import { read, write } from "../ground/route";
import type { Employee } from "../ground/world";
import { recordSale, saleRecord, unitsLeft } from "../workday/addons";
import { shiftAt } from "../workday/checks";
import { businessDate, peekDay } from "../workday/days";
import { addonTotals } from "../workday/finance";
import { type Day, liveShifts, type Sale, type Shift } from "../workday/records";
import { demandOwner, keyReused, readClientKey, whenMade } from "./envelope";
import { ownShifts } from "./own-day";
import { type Cabinet, cabinetRead, cabinetWrite } from "./photographer";

const REASONS = {
  ready: "",
  no_workday: "Рабочий день ещё не начат",
  no_shift: "Откроется с началом смены",
  not_issued: "",
  sold_out: "Весь выданный товар продан",
  closed: "День закрыт, продажи не принимаются",
};

/** By employee and key. A repeat may list the same lines in another order. */
const enteredSales = cityRecords("portal.enteredSales", () => new Map<string, { sale: Sale; lines: string }>());

/** The one of that time first. */
function sellingShifts(day: Day, employee: Employee, moment?: number): Shift[] {
  const shifts = ownShifts(day, employee);
  const selling = shiftAt(day, shifts, moment);
  // The comparison is 1 or -1 only when one of the two is the selling shift. The others compare as
  // 0 and keep their order, and with no selling shift nothing moves.
  return shifts.sort((one, other) => Number(other === selling) - Number(one === selling));
}

/**
 * Works on one shift's stock. The cost is taken out before the product leaves the server, and
 * products with nothing left are dropped, so an empty list means that this shift has nothing to
 * sell.
 */
function onHand(day: Day, shift: Shift): PortalAddonProduct[] {
  return productsOf(day.city)
    .map(({ commissionPct, costMinor: _cost, ...product }) => ({
      ...product,
      commission_pct: commissionPct,
      qty_remaining: unitsLeft(shift, product.id),
    }))
    .filter(({ qty_remaining }) => qty_remaining > 0);
}

/**
 * The order of the tests decides the answer: a closed day wins over stock that is still left.
 * Without stock, one non-zero issued quantity on some shift is enough for "sold_out"; otherwise
 * nothing was issued.
 */
function stockState(day: Day, shifts: readonly Shift[], hasStock: boolean): keyof typeof REASONS {
  if (day.closedWith) return "closed";
  if (!shifts.length) return liveShifts(day).length ? "no_shift" : "no_workday";
  if (hasStock) return "ready";
  return shifts.some(({ issued }) => [...issued.values()].some(Boolean)) ? "sold_out" : "not_issued";
}

function ownSale(sale: Sale) {
  const record = saleRecord(sale);
  // What the goods cost the company is not the photographer's to see.
  const items = sale.lines.map(({ unit_cost_minor: _cost, ...line }) => line);
  return { ...record, items, client_key: sale.clientKey ?? "" };
}

export function ownAddonSales(day: Day, employee: Employee): PortalAddonSales {
  const shifts = sellingShifts(day, employee);
  // Stock is not added up across shifts: the first one with goods is shown whole. If the selling
  // shift has none left and the next has 2 magnets, the list shows those 2.
  const products = shifts.map((shift) => onHand(day, shift)).find((stock) => stock.length) ?? [];
  const state = stockState(day, shifts, products.length > 0);
  // `can_sell` is true for "ready" alone, so it can't disagree with the reason given beside it.
  // The sales are reversed after all shifts are joined, which puts the last sale of the last shift
  // on top.
  return {
    can_sell: state === "ready",
    stock_state: state,
    reason: REASONS[state],
    products,
    sales: ownShifts(day, employee)
      .flatMap(({ sales }) => sales.map(ownSale))
      .reverse(),
    totals: addonTotals(shifts),
  };
}

function takeSale(call: Call, cabinet: Cabinet) {
  const { city, employee } = cabinet;
  demandOwner(call, cabinet);
  const clientKey = readClientKey(call);
  const slot = `${employee.id} ${clientKey}`;
  // Each line becomes text with its keys in a fixed order, and the texts are sorted, so frames
  // then magnets equals magnets then frames. A changed quantity gives another string.
  const lines = readRecords(call.input.items, "Товары")
    .map((item) => canonicalJson(item))
    .sort()
    .join();
  // Looked up before the time and the stock are judged. The first copy may have taken the last
  // units, and its repeat must still get the recorded sale instead of a refusal.
  const known = enteredSales(city).get(slot);
  if (known && known.lines !== lines) throw keyReused();
  if (known) return { sale: ownSale(known.sale), dedup: true };
  const { day, moment } = whenMade(call, cabinet);
  const made = { clientKey, soldAt: moment };
  const sale = recordSale(call, day, sellingShifts(day, employee, moment), call.input.items, made);
  // Set only after the sale was recorded. If `recordSale` throws, the key stays free and the same
  // request can be sent again.
  enteredSales(city).set(slot, { sale, lines });
  return { sale: ownSale(sale), dedup: false };
}

export const addonSaleRoutes = [
  read("GET /api/my/addon-sales", {
    ...cabinetRead,
    // A preview asks for a read-only lease, since whoever looks at another's cabinet does not sell
    // from it.
    reply: (call, { city, employee, isPreview }) => ({
      ok: true,
      ...ownAddonSales(peekDay(city, businessDate(city)), employee),
      offlineOperations: leaseOf(call, city, { readOnly: isPreview }),
    }),
  }),
  write("POST /api/my/addon-sales", {
    ...cabinetWrite,
    clientKeyNamesRow: true,
    apply: (call, cabinet) => ({ ok: true, ...takeSale(call, cabinet) }),
  }),
];
