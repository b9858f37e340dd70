/**
 * The regional manager's amount of a day with its paid mark and receipts, and the clicks on all of them under a root.
 *
 *   const payouts = bindPayoutControls(host, page, { repaint, readAgain });
 *   patch(cell, payouts.regionalSalaryControlFor(date, city, amount));
 */
import type { Host } from "../../../contracts/host";
import type { Html } from "../../../contracts/html";
import type { FinanceReceiptsRequest } from "../../../contracts/receipts";
import { html } from "../../dom/html";
import { icon } from "../../dom/icon";
import { formatNumber } from "../../domain/money";
import { bindActions } from "../actions";
import { attachButtonHtml, footnoteHtml, markIcon, pressOf, unknownMarkHtml } from "./cells";
import { createMarkSwitch } from "./mark-switch";
import { PAYOUTS_PATH } from "./payouts";
import { openScopedReceipts } from "./receipts";
import { monthOf, payoutsOf, storeMark } from "./stores";

export const PAYOUT_CHANGED = "Начисление регионалу изменилось — нужна сверка выплаты";

interface PayoutControlOptions {
  /**
   * Runs at a press, after its answer and when receipts change. It has to draw the controls again
   * through regionalSalaryControlFor, since nothing here updates the page itself.
   */
  repaint(): void;
  /** After a mark that failed. */
  readAgain(city: string): unknown;
  /** The screen shows the device's copy, which grants no rights. */
  isSaved?(): boolean;
}

export type PayoutControls = ReturnType<typeof bindPayoutControls>;

export function bindPayoutControls(host: Host, root: HTMLElement, options: PayoutControlOptions) {
  const { repaint, readAgain, isSaved = () => false } = options;
  // Looked up at every use and not kept, because each read puts a new load object in the store. It
  // is undefined for another month or another signed-in person.
  const loadOf = (city: string, date: string) => payoutsOf(host.state, city, monthOf(date));
  // An empty object stands for no rights, both on a device's copy and before the payouts are read,
  // so callers can test a single right without asking why it is absent.
  const accessOf = (city: string, date: string) => (!isSaved() && loadOf(city, date)?.access) || {};

  const paid = createMarkSwitch(host, {
    path: PAYOUTS_PATH,
    field: "paid",
    // Undefined means the marks are not read, so the switch must not be offered. Once they are
    // read, a day without an entry counts as unpaid, while a stored null passes through as a mark
    // in doubt.
    stored(city, date) {
      const marks = loadOf(city, date)?.marks;
      return marks && (date in marks ? marks[date] : false);
    },
    // storeMark also flags the load as overtaken, which makes a server read under way ask again
    // instead of bringing back the older mark. A mark that is not null also clears the day's
    // earlier paid sum.
    store: (city, date, mark) => storeMark(host.state, { city, date, kind: "regional" }, mark),
    failure: ({ message }) => message || "Не удалось сохранить выплату",
    readAgain,
    repaint,
  });

  function toggleHtml(city: string, date: string, amount?: number): Html {
    // A press under way wins over the stored mark here, so the button turns before the server
    // answers. Undefined covers both marks not read and a mark in doubt.
    const isPaid = paid.markOf(city, date);
    if (isPaid === undefined) return unknownMarkHtml();
    const { canMark } = accessOf(city, date);
    const label = isPaid ? "Региональная ЗП выплачена" : "Ждёт выплаты регионалу";
    // An amount of 0 is muted just like an unknown one, but neither takes away the right to press.
    const looks = `${isPaid ? "is-sent" : "is-waiting"}${amount ? "" : " is-muted"}${canMark ? "" : " is-readonly"}`;
    // The click handler gets only this button, so the day, city and both sums travel as data
    // attributes. While a press is on its way the button has aria-disabled and not disabled, which
    // leaves it focusable.
    return html`<button class="ship-toggle regpay-toggle ${looks}" type="button" data-regpay-date="${date}"
      data-regpay-city="${city}" data-amount="${amount}" data-paid-before="${loadOf(city, date)?.invalidated[date]}" aria-pressed="${String(isPaid)}" title="${label}" aria-label="${label}"
      ${canMark ? html`data-requires-write` : html`disabled`} ${paid.isSending(city, date) && html`aria-disabled="true"`}>${markIcon(isPaid)}</button>`;
  }

  /** Without an amount the sum is not known: it reads 0, and a mark then stands for what the server has. */
  function regionalSalaryControlFor(date: string, city: string, amount?: number): Html {
    const load = loadOf(city, date);
    // A device's copy may lack marks altogether; the cell then says so in words and offers no
    // switch or receipts.
    if (isSaved() && !load?.marks) {
      return html`<span class="regional-salary-control"><b>${formatNumber(amount ?? 0)}</b><small class="muted">Статус выплаты недоступен</small></span>`;
    }
    // The sum paid before the amount changed. With 1000 here and an amount of 1500, the cell shows
    // 1500 with a footnote of 1000, and a press asks about the difference of 500.
    const paidBefore = load?.invalidated[date];
    // Compared with undefined because an earlier sum of 0 also calls for a check.
    const needsReview = paidBefore !== undefined;
    const figure = html`<b>${formatNumber(amount ?? 0)}${needsReview && footnoteHtml(`выплачено ${formatNumber(paidBefore)}`, "warn")}</b>`;
    const count = load?.receipts[date]?.count;
    return html`<span class="regional-salary-control"${needsReview && html` title="${PAYOUT_CHANGED}"`}>${figure}<span
      class="ship-cell${needsReview && " needs-review"}">${toggleHtml(city, date, amount)}<span class="finance-receipt-control">
        ${count !== undefined && html`<button class="receipt-chip" type="button" data-regpay-receipt="${date}" data-regpay-city="${city}" title="Чеки · ${count}">${icon("file")}<span class="sr-only">Чеки · </span>${count}</button>`}
        ${accessOf(city, date).canAttach && attachButtonHtml("Добавить чеки выплаты", html`data-regpay-attach="${date}" data-regpay-city="${city}"`)}
      </span></span></span>`;
  }

  // The control's own city comes first, as the root may show cities other than the current one.
  const cityOf = (control: HTMLElement) => control.dataset.regpayCity ?? host.city.code();
  const opener = (wish?: Partial<FinanceReceiptsRequest>) => (date: string, control: HTMLElement) =>
    openScopedReceipts(host, { city: cityOf(control), date, kind: "regional" }, repaint, wish);

  // Each key is a data attribute's name without "data-", and its value arrives as the first
  // argument, here the date. The right to mark is looked up again at the click, since access may
  // have changed after the button was drawn.
  bindActions(host, root, {
    click: {
      "regpay-unreceipt": opener({ remove: true }),
      "regpay-attach": opener({ pick: true }),
      "regpay-receipt": opener(),
      "regpay-date": (date, toggle) =>
        accessOf(cityOf(toggle), date).canMark && paid.toggle(cityOf(toggle), date, pressOf(toggle)),
    },
  });

  return { regionalSalaryControlFor };
}
