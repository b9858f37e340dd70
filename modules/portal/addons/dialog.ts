// The sale dialog: goods, quantities and prices, and the durable write of one sale.
import type { Host } from "../../../contracts/host";
import type { PortalAddonProduct, PortalAddonSales } from "../../../contracts/portal-checks";
import { findElements } from "../../../lib/dom/elements";
import { paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { sumOf } from "../../../lib/domain/money";
import { asNumber, asRecord, errorMessage } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { createModal } from "../../../lib/screen/modal";
import { announceShiftMoney, refusesInPreview } from "../cabinet";
import { createEntryTime } from "../writes/entry-time";
import { type PendingAddonSale, SALE_PATH, saleEnvelope, saleIntent } from "../writes/intents";
import { isStillOwner } from "../writes/owner";
import { createDelivery, type Delivery } from "../writes/send";
import {
  addonSaleSignature,
  addonSaleUnitMinor,
  addonSaleUnitValue,
  linesOf,
  myAddonSaleDraft,
  type SaleLine,
} from "./draft";
import { minorMoney, saleLinesHtml, saleTotalHtml } from "./markup";
import { prepareSale, saleToRepeat } from "./pending";

const USUAL_HINT = "Цена вводится за одну штуку. Итог посчитается автоматически.";
const ALREADY_SAVED = "Прежняя продажа уже сохранена. Следующую запиши отдельно.";
const EARLIER_WAITS = "Прежняя продажа ждёт отправки. Следующую запиши отдельно.";
const soldEarlier = (day: string) =>
  `Продажа введена ${day}. Ещё раз «Записать» запишет её в тот день. Для сегодняшней открой окно заново.`;
/**
 * Adds up the sale that was sent and not the lines on screen, which may by now belong to the next
 * customer.
 */
const refusedText = ({ items = [] }: PendingAddonSale, reason: string) =>
  `Допродажа ${minorMoney(sumOf(items, ({ line_total_minor }) => line_total_minor))} не принята и ждёт на устройстве. ${reason}`;
const RESTORED_HINT = "Восстановлена неподтверждённая продажа. Повторная отправка не создаст дубль.";

export function createSaleDialog(host: Host) {
  const page = findElements({
    addonSaleDialog: "dialog",
    addonSaleForm: "form",
    addonSaleProducts: "element",
    addonSaleHint: "element",
    addonSaleTotal: "element",
    addonSaleSubmit: "button",
    addonSaleSubmitLabel: "element",
  });
  const modal = createModal(host, page.addonSaleDialog, { backdrop: false });
  const entryTime = createEntryTime(host);
  let products: PortalAddonProduct[] = [];
  let lines: SaleLine[] = [];
  /** Counts them: a sale may still be under way when the dialog is opened for the next customer. */
  let opening = 0;
  /** The unconfirmed sale that the dialog offers for a repeat. */
  let shown: PendingAddonSale | undefined;
  let isSubmitting = false;
  const delivery = createDelivery(host);

  function hint(text: string, tone: "" | "warn" | "error" = ""): void {
    paintText(page.addonSaleHint, text);
    page.addonSaleHint.dataset.tone = tone;
  }

  // Redraws everything from the lines, so whatever changes them must call it. One faulty chosen
  // line disables the button even if the others are sound, because a sale is sent whole or not at
  // all.
  function renderMyAddonSaleSummary(): void {
    const draft = myAddonSaleDraft(lines);
    const isReady = draft.items.length > 0 && !draft.errors.length;
    patch(page.addonSaleProducts, saleLinesHtml(lines));
    patch(page.addonSaleTotal, saleTotalHtml(draft));
    paintText(page.addonSaleSubmitLabel, isReady ? `Записать · ${minorMoney(draft.totalMinor)}` : "Выбери товар");
    page.addonSaleSubmit.disabled = isSubmitting || !isReady;
    page.addonSaleProducts.inert = isSubmitting;
    for (const element of [page.addonSaleForm, page.addonSaleSubmit]) element.ariaBusy = isSubmitting ? "true" : null;
  }

  function setSubmitting(value: boolean): void {
    isSubmitting = value;
    renderMyAddonSaleSummary();
  }

  // Nothing on the form changes until every step that can fail is over. If one does, a toast gives
  // the reason and the dialog stays as it was.
  async function open(addons: PortalAddonSales): Promise<void> {
    if (!addons.can_sell) return host.toast(addons.reason || "Для продажи сначала нужен выданный товар", "warn");
    try {
      // Room is made first: a delivery still under way gives up the form, and its intent is
      // cleared before the search for a sale to repeat. Otherwise the last customer's sale would
      // be offered to the next one, on a form still locked by it.
      const left = await delivery.makeRoom();
      if (left) saleIntent.clear(left.envelope.expected_actor, left.envelope.client_key);
      if (left) isSubmitting = false;
      shown = await saleToRepeat(host);
    } catch (error) {
      return host.toast(errorMessage(error), "warn");
    }
    // From here on, a delivery begun under an earlier number no longer closes the dialog.
    opening += 1;
    entryTime.touch();
    products = addons.products;
    lines = linesOf(products, shown?.items);
    hint(shown ? RESTORED_HINT : USUAL_HINT, shown ? "warn" : "");
    renderMyAddonSaleSummary();
    modal.open();
  }

  // Replaces only the line of the pressed control and leaves the others as they are. Each edit
  // also touches the entry time, from which the moment of the sale is taken.
  function change(control: Element, edit: (line: SaleLine) => Partial<SaleLine>): void {
    const id = control.closest<HTMLElement>("[data-addon-sale-line]")?.dataset.productId;
    entryTime.touch();
    lines = lines.map((line) => (line.product.id === id ? { ...line, ...edit(line) } : line));
    renderMyAddonSaleSummary();
  }

  // A typed price survives switching a line off and on, and the recommended one steps in only for
  // a text that is no price. A restored total stays too, since neither price nor quantity has
  // changed.
  function toggle({ isChosen, price, product }: SaleLine): Partial<SaleLine> {
    const usable = addonSaleUnitMinor(price) > 0 ? price : addonSaleUnitValue(product.recommended_price_minor);
    return { isChosen: !isChosen, price: usable };
  }

  // With 3 left, a step up from 3 stays at 3, and a step down from 1 stays at 1. With none left
  // the result is still 1, which the draft then reports as too many. The restored total goes, so
  // that quantity times price counts again.
  function step({ quantity, product }: SaleLine, by: number): Partial<SaleLine> {
    return { quantity: Math.max(1, Math.min(product.qty_remaining, quantity + by)), restoredTotal: undefined };
  }

  /** The dialog no longer holds an earlier sale. Left on screen, its lines would be entered anew. */
  function offerNext({ signature }: PendingAddonSale): void {
    // Lines are reset only if they still match the sale that was sent. Anything the seller has
    // entered since is kept.
    if (addonSaleSignature(myAddonSaleDraft(lines).items) === signature) lines = linesOf(products);
    shown = undefined;
    hint(USUAL_HINT);
    renderMyAddonSaleSummary();
  }

  function sayWaits(): void {
    // The next customer's purchase, taken for saved, would be lost.
    if (modal.isOpen()) hint(EARLIER_WAITS, "warn");
    else host.toast("Допродажа ожидает подтверждения · сохранена на устройстве", "warn");
  }

  function saySaved(sale: unknown, isRepeat: boolean): void {
    if (!isRepeat) host.toast(`Допродажа ${minorMoney(asNumber(asRecord(sale).total_minor))} сохранена`, "success");
    else if (modal.isOpen()) hint(ALREADY_SAVED, "warn");
    else host.toast(ALREADY_SAVED, "warn");
  }

  // A wrong or unsettled ending leaves the lines in place, to be corrected or sent again. For the
  // other endings the form is done with the sale, and what is left is to close it or free it for
  // the next.
  function report(ending: Delivery, sent: PendingAddonSale, sentFrom: number): void {
    if (ending.kind === "wrong" || ending.kind === "unsettled") {
      if (!modal.isOpen()) host.toast(ending.message, "error");
      return void hint(ending.message, "error");
    }
    const { kind, isRepeat } = ending;
    // Closes only the opening that sent the sale. If it was sent from opening 4 and the dialog is
    // now at 5, the next customer's form stays open. A repeat also leaves it open, as the seller
    // may have come to enter a new sale.
    if (opening === sentFrom && !isRepeat) modal.close();
    else offerNext(sent);
    if (kind === "refused") return void host.toast(refusedText(sent, ending.message), "error");
    if (kind === "queued") return void sayWaits();
    saySaved(ending.reply.sale, isRepeat);
    void announceShiftMoney();
  }

  // The form is locked before the first wait, so a second press while the sale is being prepared
  // does nothing.
  async function submitMyAddonSale(event: Event): Promise<void> {
    event.preventDefault();
    if (refusesInPreview(host) || isSubmitting) return;
    const { items, errors, totalMinor } = myAddonSaleDraft(lines);
    if (errors.length || !items.length) return hint(errors[0] ?? "Сначала выбери товар", "error");
    // The question about the day is left out for a restored sale, which was entered before this
    // opening.
    const earlierDay = shown ? undefined : entryTime.earlierDayToTell();
    if (earlierDay) return hint(soldEarlier(earlierDay), "warn");
    setSubmitting(true);
    // A failure to prepare the sale becomes a hint and leaves no sale, so the form is unlocked and
    // nothing is sent.
    const sale = await prepareSale(items, shown, entryTime.moment()).catch((error) =>
      hint(errorMessage(error), "error"),
    );
    if (!sale) return setSubmitting(false);
    // Both are taken before the line below replaces the shown sale; after it, each sale would look
    // like a repeat.
    const [isRepeat, sentFrom] = [sale.key === shown?.key, opening];
    shown = sale;
    // The write itself knows the goods by their ids alone.
    const sold = lines.filter(({ isChosen }) => isChosen);
    const goods = sold.map(({ product, quantity }) => `${product.name} × ${quantity}`).join(", ");
    const meta = { kind: "addon-sale", total_minor: totalMinor, goods } as const;
    await delivery.run({ path: SALE_PATH, envelope: saleEnvelope(sale), meta, isRepeat }, (ending) => {
      // What the outbox holds is over for the form, and the next customer's sale may wait beside it.
      if (ending.kind !== "unsettled") saleIntent.clear(sale.expected_actor, sale.key);
      // The refused lines may now be changed, and the next press counts as a new sale and not as a
      // repeat.
      if (ending.kind === "wrong") shown = undefined;
      // The screen may belong to another person or be gone; from here on it would be touched.
      if (!isStillOwner(sale) || host.signal.aborted) return;
      if (ending.kind === "unsettled") saleIntent.markTold(sale.expected_actor, sale.key);
      setSubmitting(false);
      report(ending, sale, sentFrom);
    });
  }

  /** The server has the sale that the dialog offers for a repeat. Left on screen, it would be entered anew. */
  function dropDelivered(key: string): void {
    // While a submission is under way, its own ending reports the sale. A closed dialog needs no
    // change, as its lines are built anew at the next opening.
    if (shown?.key !== key || isSubmitting || !modal.isOpen()) return;
    const { items, totalMinor } = myAddonSaleDraft(lines);
    // Compared before the shown sale is dropped. Untouched lines are the delivered sale itself, so
    // the dialog closes with a success message; edited ones stay open as a sale of their own.
    const isUntouched = addonSaleSignature(items) === shown.signature;
    shown = undefined;
    hint(USUAL_HINT);
    if (!isUntouched) return;
    modal.close();
    host.toast(`Допродажа ${minorMoney(totalMinor)} сохранена`, "success");
  }

  // All three bindings are tied to the host and end with it.
  saleIntent.onConfirmed(host.signal, dropDelivered);
  page.addonSaleForm.addEventListener("submit", submitMyAddonSale, { signal: host.signal });
  bindActions(host, page.addonSaleProducts, {
    click: {
      "addon-select": (_value, button) => change(button, toggle),
      "addon-qty-step": (by, button) => change(button, (line) => step(line, Number(by))),
    },
    input: {
      "addon-unit-price": (_value, field) => change(field, () => ({ price: field.value, restoredTotal: undefined })),
    },
  });

  return { open };
}
