import type { AddonCorrectionItem, AddonSale } from "../../../contracts/addons";
import type { Html } from "../../../contracts/html";
import { whileDisabled } from "../../../lib/dom/dom";
import { html } from "../../../lib/dom/html";
import { paint, paintText } from "../../../lib/dom/paint";
import { globals } from "../../../lib/globals";
import { accepted, sendJson } from "../../../lib/net/api";
import { newClientKey } from "../../../lib/net/client-key";
import { server } from "../../../lib/net/direct";
import { asNumber, errorMessage } from "../../../lib/parse";
import { elements, state } from "../page";
import { addonMoney } from "./addon-section";

const MIN_REASON_LENGTH = 3;

/** The correction last sent without a confirmation: pressing again with the same values must not correct twice. */
let unconfirmed: { content: string; clientKey: string } | undefined;

function addonCorrectionRowsHtml(sale: AddonSale): Html {
  const symbol = globals.cityCurrencySymbol();
  const rows = sale.items.map(
    (
      line,
    ) => html`<div class="addon-line" data-addon-sale-line data-product-id="${line.product_id}" data-commission-pct="${line.commission_pct}">
      <span class="addon-about">
        <b data-i18n-skip>${line.name}</b>
        <span class="note">рекомендация ${addonMoney(line.recommended_total_minor)} · алерт ниже ${addonMoney(line.alert_total_minor)}</span>
      </span>
      <label class="field"><span class="field-label">Шт.</span><input class="input" type="number" inputmode="numeric" min="1" max="1000" step="1" data-addon-qty value="${line.quantity}"></label>
      <label class="field"><span class="field-label">Продал за, ${symbol}</span><input class="input" type="number" inputmode="numeric" min="1" step="1" data-addon-line-total value="${Math.round(line.line_total_minor / 100)}"></label>
    </div>`,
  );
  return html`${rows}`;
}

function wholeNumberIn(line: Element, selector: string): number {
  return Math.max(0, Math.round(asNumber(line.querySelector<HTMLInputElement>(selector)?.value)));
}

/** A line whose quantity or amount was emptied is left out of the sale. */
export function addonDialogItems(containerId = "addonCorrectionProducts"): AddonCorrectionItem[] {
  const lines = document.getElementById(containerId)?.querySelectorAll<HTMLElement>("[data-addon-sale-line]") ?? [];
  return [...lines]
    .map((line) => ({
      product_id: line.dataset.productId ?? "",
      commission_pct: Math.min(100, Math.max(0, Math.round(asNumber(line.dataset.commissionPct)))),
      quantity: wholeNumberIn(line, "[data-addon-qty]"),
      line_total_minor: wholeNumberIn(line, "[data-addon-line-total]") * 100,
    }))
    .filter((item) => item.quantity > 0 && item.line_total_minor > 0);
}

export function renderAddonDialogTotal(containerId?: string, targetId = "addonCorrectionTotal"): void {
  let turnover = 0;
  let commission = 0;
  for (const item of addonDialogItems(containerId)) {
    turnover += item.line_total_minor;
    commission += Math.round((item.line_total_minor * item.commission_pct) / 100);
  }
  paint(
    document.getElementById(targetId),
    html`<span>Оборот</span><b class="figure">${addonMoney(turnover)}</b>
      <span class="caption">Фотографу ${addonMoney(commission)} · компании ${addonMoney(turnover - commission)}</span>`,
  );
}

function showHint(text: string, isProblem = true): void {
  paintText(elements.addonCorrectionHint, text);
  elements.addonCorrectionHint?.classList.toggle("tone-bad", isProblem);
}

export function openAddonCorrection(saleId: string): void {
  const sales = Object.values(state.addonDay.shifts).flatMap((shift) => shift.sales);
  const sale = sales.find(({ id }) => id === saleId);
  const { addonCorrectionForm, addonCorrectionId, addonCorrectionProducts, addonCorrectionDialog } = elements;
  if (!sale || !addonCorrectionId) return;
  unconfirmed = undefined;
  paint(addonCorrectionProducts, addonCorrectionRowsHtml(sale));
  addonCorrectionForm?.reset();
  addonCorrectionId.value = sale.id;
  showHint("Исходная запись останется в истории.", false);
  renderAddonDialogTotal();
  addonCorrectionDialog?.showModal();
}

/** A refusal leaves the dialog open with everything typed. */
async function changeSale(method: "PATCH" | "DELETE", fields: object, done: string, failed: string): Promise<void> {
  const { addonCorrectionId, addonCorrectionDialog } = elements;
  const saleId = addonCorrectionId?.value ?? "";
  // By the time of the answer the dialog may have been closed, or opened for another sale.
  const isShown = () => addonCorrectionDialog?.open && addonCorrectionId?.value === saleId;
  const path = `/api/addon-sales/${encodeURIComponent(saleId)}`;
  const buttons = [elements.addonCorrectionSubmit, elements.addonCorrectionDelete];
  try {
    const body = { city: globals.currentCity(), ...fields };
    accepted(await whileDisabled(buttons, () => sendJson(server, method, path, body)), failed);
  } catch (error) {
    const message = errorMessage(error, failed);
    return isShown() ? showHint(message) : globals.showToast(message, "error");
  }
  if (isShown()) addonCorrectionDialog?.close();
  await globals.mergeServerShifts(true);
  globals.showToast(done, "success");
}

function typedReason(): string {
  const reason = elements.addonCorrectionReason?.value.trim() ?? "";
  if (reason.length >= MIN_REASON_LENGTH) return reason;
  elements.addonCorrectionReason?.focus();
  return "";
}

async function submitAddonCorrection(event: Event): Promise<void> {
  event.preventDefault();
  const items = addonDialogItems();
  if (!items.length) return showHint("Проверь количество и сумму");
  const reason = typedReason();
  if (!reason) return showHint("Укажи причину исправления");
  const content = JSON.stringify([reason, items]);
  if (unconfirmed?.content !== content) unconfirmed = { content, clientKey: newClientKey() };
  const fields = { reason, items, client_key: unconfirmed.clientKey };
  await changeSale("PATCH", fields, "Продажа исправлена, история сохранена", "Не удалось исправить продажу");
}

async function deleteAddonSale(): Promise<void> {
  const reason = typedReason();
  if (!reason) return showHint("Укажи причину удаления — она попадёт в Историю и Центр расхождений");
  await changeSale(
    "DELETE",
    { reason },
    "Продажа аннулирована, исходная запись сохранена",
    "Не удалось удалить продажу",
  );
}

export function wireAddonCorrection(): void {
  elements.addonCorrectionForm?.addEventListener("submit", submitAddonCorrection);
  elements.addonCorrectionProducts?.addEventListener("input", () => renderAddonDialogTotal());
  elements.addonCorrectionDelete?.addEventListener("click", deleteAddonSale);
}
