/*
 * Corrects or annuls an add-on sale of the loaded workday in one dialog. The sale is looked up in
 * the shared day state, its lines are painted as fields, and each input recounts the total from
 * those fields. Submitting reads the form either as a correction with items or as a deletion with
 * a reason alone, and the presence of items then picks the request. After success, or a conflict,
 * the day is merged from the server before the sale is looked up again. The fields on the page are
 * the working copy; the sale object itself is not changed.
 */
import type { AddonCorrectionItem, AddonSale, AddonSaleLine } from "../../../contracts/addons";
import type { Html } from "../../../contracts/html";
import { isCanonicallyEqual } from "../../../lib/canonical-json";
import { html } from "../../../lib/dom/html";
import { paint } from "../../../lib/dom/paint";
import { sumOf } from "../../../lib/domain/money";
import { commissionMinor } from "../../../lib/domain/salary";
import { globals } from "../../../lib/globals";
import { oncePerRecord } from "../../../lib/once";
import { asNumber } from "../../../lib/parse";
import { createCommand } from "../../../lib/screen/command";
import { createFormDialog } from "../../../lib/screen/form-dialog";
import type { Fields } from "../../../lib/screen/form-fields";
import { readMoney } from "../../../lib/screen/money-field";
import { withSum } from "../../../lib/text";
import { elements, engine, host, state } from "../page";
import { addonMoney } from "./addon-section";

const MIN_REASON_LENGTH = 3;

/**
 * The amount field shows whole units while the data attribute keeps the exact sum: 123450 minor
 * units appear as 1235. The commission percent and the product id travel in attributes too,
 * because the dialog is read back from the page alone.
 */
function addonCorrectionRowsHtml(sale: AddonSale): Html {
  const symbol = globals.cityCurrencySymbol();
  const rows = sale.items.map(
    (
      line,
    ) => html`<div class="addon-line" data-addon-sale-line data-product-id="${line.product_id}" data-commission-pct="${line.commission_pct}" data-sold-minor="${line.line_total_minor}">
      <span class="addon-about">
        <b data-i18n-skip>${line.name}</b>
        <span class="note">рекомендация ${addonMoney(line.recommended_total_minor)} · алерт ниже ${addonMoney(line.alert_total_minor)}</span>
      </span>
      <label class="field"><span class="field-label">Шт.</span><input class="input" type="number" inputmode="numeric" min="1" max="1000" step="1" data-addon-qty value="${line.quantity}"></label>
      <label class="field"><span class="field-label">Продал за, ${symbol}</span><input class="input" type="text" maxlength="20" autocomplete="off" inputmode="numeric" data-addon-line-total value="${Math.round(line.line_total_minor / 100)}"></label>
    </div>`,
  );
  return html`${rows}`;
}

/**
 * The sale as this page knew it, reduced to product, quantity and amount. It goes along as
 * `expectedItems` with a correction and with a deletion.
 */
const soldOf = ({ product_id, quantity, line_total_minor }: AddonSaleLine) => ({
  product_id,
  quantity,
  line_total_minor,
});

/**
 * Negative input becomes 0 and fractions are rounded, so 2.6 pieces count as 3. A result of 0
 * takes the line out of the items.
 */
function wholeNumberIn(line: Element, selector: string): number {
  return Math.max(0, Math.round(asNumber(line.querySelector<HTMLInputElement>(selector)?.value)));
}

/** The field has no room for kopecks. As long as nobody types another amount, they stay in the sale. */
function totalMinorIn(line: HTMLElement): number {
  const field = line.querySelector<HTMLInputElement>("[data-addon-line-total]");
  // `defaultValue` is the value the field was painted with. A sum of 123450 shown as 1235 is thus
  // returned as 123450 while untouched; typing 1300 gives 130000.
  if (field?.value === field?.defaultValue) return asNumber(line.dataset.soldMinor);
  const typed = readMoney(field?.value ?? "");
  // An unreadable amount counts as 0 here, so the running total simply leaves the line out while
  // somebody is typing. On submit `readCorrection` looks at the same field first and reports the
  // problem.
  return "amount" in typed ? typed.amount * 100 : 0;
}

/** A line whose quantity or amount was emptied is left out of the sale. */
function addonDialogItems(): AddonCorrectionItem[] {
  const lines = elements.addonCorrectionProducts.querySelectorAll<HTMLElement>("[data-addon-sale-line]");
  return [...lines]
    .map((line) => ({
      product_id: line.dataset.productId ?? "",
      commission_pct: Math.min(100, Math.max(0, Math.round(asNumber(line.dataset.commissionPct)))),
      quantity: wholeNumberIn(line, "[data-addon-qty]"),
      line_total_minor: totalMinorIn(line),
    }))
    .filter((item) => item.quantity > 0 && item.line_total_minor > 0);
}

/**
 * Runs over the same items that a correction would send, so the total matches the request. The
 * commission is added line by line because each line has its own percentage, and the company gets
 * the rest, so both shares add up to the turnover.
 */
function renderAddonDialogTotal(): void {
  let turnover = 0;
  let commission = 0;
  for (const item of addonDialogItems()) {
    turnover += item.line_total_minor;
    commission += commissionMinor(item);
  }
  paint(
    elements.addonCorrectionTotal,
    html`<span>Оборот</span><b class="figure">${addonMoney(turnover)}</b>
      <span class="caption">Фотографу ${addonMoney(commission)} · компании ${addonMoney(turnover - commission)}</span>`,
  );
}

/**
 * Looks through all shifts of the loaded day only. A sale that is not in that day gives undefined.
 */
function saleNamed(saleId: string): AddonSale | undefined {
  const sales = Object.values(state.addonDay.shifts).flatMap((shift) => shift.sales);
  return sales.find(({ id }) => id === saleId);
}

/**
 * Returns the shift's key, which is a string. Whoever compares it with a row's saved id has to
 * turn that id into a string first.
 */
function shiftOf(saleId: string): string | undefined {
  const shifts = Object.entries(state.addonDay.shifts);
  return shifts.find(([, { sales }]) => sales.some(({ id }) => id === saleId))?.[0];
}

/**
 * The total is read from the painted fields, so the rows have to come first.
 */
function paintSale(sale: AddonSale): void {
  paint(elements.addonCorrectionProducts, addonCorrectionRowsHtml(sale));
  renderAddonDialogTotal();
}

function typedReason(fields: Fields, ifMissing: string): string {
  const reason = fields.text("reason");
  return reason.length < MIN_REASON_LENGTH ? fields.refuse(ifMissing, "reason") : reason;
}

function readCorrection(fields: Fields, sale: AddonSale): { reason: string; items?: AddonCorrectionItem[] } {
  for (const field of elements.addonCorrectionProducts.querySelectorAll<HTMLInputElement>("[data-addon-line-total]")) {
    const typed = readMoney(field.value);
    // Left out with the emptied ones, its line would be gone from the sale.
    if ("problem" in typed) fields.refuse(typed.problem);
  }
  const items = addonDialogItems();
  // Emptying every line is not a way to delete a sale; that has its own button and asks for its
  // own reason.
  if (!items.length) fields.refuse("Проверь количество и сумму");
  if (isCanonicallyEqual(items, sale.items.map(soldOf))) fields.refuse("Ничего не изменилось");
  return { items, reason: typedReason(fields, "Укажи причину исправления") };
}

/** Made by the first press, which can come before the day's other late parts are wired. */
const correctionIn = oncePerRecord((element: HTMLDialogElement) => {
  const correct = createCommand(host, { failure: "Не удалось исправить продажу", keyField: "client_key" });
  const annul = createCommand(host, { failure: "Не удалось удалить продажу", keyField: false });
  // Tells `read` which button was pressed. It is true only during the synchronous part of a
  // deletion's submit.
  let isDeleting = false;

  const dialog = createFormDialog<AddonSale, ReturnType<typeof readCorrection>>(host, element, {
    guard: false,
    backdrop: false,
    closesWhileSending: true,
    fill: paintSale,
    // The deletion returns no items, and `send` recognises it by exactly that. The product fields
    // are not checked then, so a half-typed amount does not stand in the way.
    read: (fields, sale) =>
      isDeleting
        ? { reason: typedReason(fields, "Укажи причину удаления — она попадёт в Историю и Центр расхождений") }
        : readCorrection(fields, sale),
    send(change, sale) {
      const write = {
        path: `/api/addon-sales/${encodeURIComponent(sale.id)}`,
        body: { city: host.city.code(), ...change, expectedItems: sale.items.map(soldOf) },
      };
      return change.items ? correct.send({ ...write, method: "PATCH" }) : annul.send({ ...write, method: "DELETE" });
    },
    success: false,
    /** A colleague was quicker: their version is shown before anybody decides anew. The reason stays. */
    async failed({ kind }, { isLate }) {
      // Remembered before the wait. If the dialog has moved on to another sale by the time the day
      // is merged, the newer version must not be painted into it.
      const { subject } = dialog;
      if (kind !== "conflict" || isLate || !subject) return;
      await engine.mergeServerShifts(true);
      const newest = saleNamed(subject.id);
      if (!newest || dialog.subject !== subject) return;
      // From here on the dialog's subject is the newest version, so the next attempt sends its
      // lines as `expectedItems`. Without this the retry would repeat the outdated ones and
      // conflict again.
      dialog.adopt(newest);
      paintSale(newest);
    },
    async done(_outcome, { values }, sale) {
      // Waited for first, because the row and the shift below are looked up in the refreshed
      // state.
      await engine.mergeServerShifts(true);
      const text = values.items
        ? "Продажа исправлена, история сохранена"
        : "Продажа аннулирована, исходная запись сохранена";
      // An unsaved row has null as its id and is passed over, since null as text is no shift. If
      // no row is found, the toast goes out with an empty name.
      const row = state.rows.find(({ savedId }) => savedId !== null && String(savedId) === shiftOf(sale.id));
      // A deletion has no items of its own, so the sum of the sale as it was opened is named.
      const total = sumOf(values.items ?? sale.items, ({ line_total_minor }) => line_total_minor);
      host.toast(withSum(text, row?.employee ?? "", addonMoney(total)), "success");
    },
  });
  // Listens on the container, so the lines can be repainted without attaching anything again.
  elements.addonCorrectionProducts.addEventListener("input", renderAddonDialogTotal);
  elements.addonCorrectionDelete.addEventListener("click", () => {
    // The form is read before `submit` first waits.
    isDeleting = true;
    void dialog.submit();
    // Reset right away, so the next ordinary submit is read as a correction.
    isDeleting = false;
  });
  return dialog;
});

export function openAddonCorrection(saleId: string): void {
  const sale = saleNamed(saleId);
  // An id that is not in the loaded day opens nothing.
  if (sale) correctionIn(elements.addonCorrectionDialog).open(sale);
}
