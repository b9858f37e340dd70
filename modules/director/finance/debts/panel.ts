// «Долги»: the folded section at the end of the view, with the two ledgers, the form and the feed.
import type { DebtLedgerKey } from "../../../../contracts/director";
import { findElements } from "../../../../lib/dom/elements";
import { html } from "../../../../lib/dom/html";
import { icon } from "../../../../lib/dom/icon";
import { patch } from "../../../../lib/dom/patch";
import { DDBT_LEDGERS, DDBT_TITLES } from "../../../../lib/domain/debts";
import { bindActions } from "../../../../lib/screen/actions";
import { segmentsHtml } from "../../../../lib/screen/look/controls";
import { roubles } from "../../format";
import { ddbtParseSigned } from "../amounts";
import type { Finance } from "../context";
import { offerRunningDay } from "../day-offer";
import { createDebtCommands } from "./commands";
import { type DebtsFilter, debtsFeedHtml, debtsFiltersHtml, debtsHeroHtml } from "./markup";

/**
 * Narrows the text of a `data-…` attribute to a ledger key. Anything but `kardo` becomes
 * `kantora`.
 */
const ledgerKey = (text: string): DebtLedgerKey => (text === "kardo" ? text : "kantora");

/**
 * Two pieces of state live here: the filters of the feed and the choices of the form. The clicks
 * change them through `change`, which repaints the whole section; date, amount and comment stay in
 * their inputs and are read at submit.
 */
export function createDebtsPanel(finance: Finance) {
  const { host, reads, director } = finance;
  const elements = findElements({
    dirDebtsBoard: "element",
    ddbtTotal: "element",
    ddbtHero: "element",
    ddbtFilters: "element",
    ddbtFeed: "element",
    ddbtForm: "form",
    ddbtLedgerChoice: "element",
    ddbtDate: "input",
    ddbtSignBtn: "button",
    ddbtAmount: "input",
    ddbtComment: "input",
    ddbtAdd: "button",
  });
  const commands = createDebtCommands(finance);
  const filter: DebtsFilter = { ledger: "", kind: "" };
  // Separate from the filter: narrowing the feed to one ledger does not change where the next
  // operation is booked.
  const entry: { ledger: DebtLedgerKey; isPayoff: boolean } = { ledger: "kantora", isPayoff: false };

  function renderForm(): void {
    const choices = DDBT_LEDGERS.map((value) => ({ value, label: DDBT_TITLES[value] }));
    patch(
      elements.ddbtLedgerChoice,
      segmentsHtml({ label: "Леджер", mark: "data-ddbt-fledger", chosen: entry.ledger, choices }),
    );
    const sign = elements.ddbtSignBtn;
    sign.classList.toggle("is-minus", entry.isPayoff);
    // Both classes are set on each paint, so the button carries exactly one of them.
    sign.classList.toggle("is-plus", !entry.isPayoff);
    patch(sign, entry.isPayoff ? html`${icon("trending-down")}Погашение` : html`${icon("trending-up")}Долг вырос`);
  }

  function renderDirDebts(): void {
    const { dirDebtsError } = reads.data;
    // Without the month's summary the debts are treated as not loaded: total, cards and filters
    // are emptied, and the feed shows the status line.
    const debts = director.summary() && reads.data.dirDebts;
    const isReadOnly = commands.isReadOnly();
    const status = dirDebtsError ? `Долги недоступны: ${dirDebtsError}` : "Загружаю леджер…";
    const view = { filter, isReadOnly, cityTitles: host.state.cities.flatMap(({ title }) => title ?? []) };
    // The form is hidden, not emptied, so a half typed entry survives a spell of read-only.
    elements.ddbtForm.hidden = isReadOnly;
    renderForm();
    patch(elements.ddbtTotal, html`${debts && roubles(debts.grandTotal)}`);
    patch(elements.ddbtHero, debts ? debtsHeroHtml(debts, isReadOnly) : html``);
    patch(elements.ddbtFilters, debts ? debtsFiltersHtml(filter) : html``);
    patch(elements.ddbtFeed, debts ? debtsFeedHtml(debts, view) : html`<p class="note" role="status">${status}</p>`);
  }

  async function submitDirDebt(event: Event): Promise<void> {
    event.preventDefault();
    const { ddbtAmount, ddbtComment, ddbtAdd } = elements;
    // The form can be submitted with Enter while a write is running; the busy mark drops that
    // second submit.
    if (ddbtAdd.ariaBusy || commands.isReadOnly()) return;
    const sum = ddbtParseSigned(ddbtAmount.value);
    const size = Math.abs(sum);
    // Catches both 0 and NaN, so an empty sum and an unreadable one get the same hint.
    if (!size) {
      host.toast("Введи сумму операции (целые рубли)", "warn");
      return ddbtAmount.focus();
    }
    // The texts as sent. After the write a field is emptied only if it still holds its text, so
    // what was typed during the wait is kept.
    const typed = [ddbtAmount, ddbtComment].map((field) => ({ field, text: field.value }));
    // An empty date, or one half typed, reads as an empty text and is replaced by the current
    // business day.
    const date = elements.ddbtDate.value || host.city.businessDate();
    const operation = {
      ledger: entry.ledger,
      date,
      // A minus is a payoff, whatever the switch says.
      amount: entry.isPayoff || sum < 0 ? -size : size,
      comment: ddbtComment.value.trim(),
    };
    ddbtAdd.ariaBusy = "true";
    await commands.record(operation, () => {
      for (const { field, text } of typed) if (field.value === text) field.value = "";
    });
    ddbtAdd.ariaBusy = null;
  }

  // Changes the object in place, because the handlers and the renderers hold references to
  // `filter` and `entry`; a new object would not reach them.
  function change<Choice extends object>(choice: Choice, next: Partial<Choice>): void {
    Object.assign(choice, next);
    renderDirDebts();
  }

  const { signal } = host;
  const { ddbtForm, ddbtDate, ddbtAmount, ddbtComment } = elements;
  const offerDay = offerRunningDay(host, ddbtForm, ddbtDate, [ddbtAmount, ddbtComment]);
  // Unfolding the section offers the current day before anybody touches the form.
  elements.dirDebtsBoard.addEventListener("toggle", offerDay, { signal });
  elements.ddbtForm.addEventListener("submit", submitDirDebt, { signal });
  // The filter's ledger is passed on as it is, for there the empty text means all. The form's
  // choice and the starting debt need a real key and go through `ledgerKey`.
  bindActions(host, elements.dirDebtsBoard, {
    click: {
      "ddbt-fledger": (key) => change(entry, { ledger: ledgerKey(key) }),
      "ddbt-sign": () => change(entry, { isPayoff: !entry.isPayoff }),
      "ddbt-ledger": (ledger) => change(filter, { ledger }),
      "ddbt-kind": (kind) => change(filter, { kind }),
      "ddbt-del": commands.remove,
      "ddbt-start": (key) => commands.changeStart(ledgerKey(key)),
    },
  });

  return { renderDirDebts };
}
