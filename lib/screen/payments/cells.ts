/** The pieces that the cells of a transfer and of a payout share. */
import type { Html } from "../../../contracts/html";
import { html } from "../../dom/html";
import { icon } from "../../dom/icon";
import "./cells.css";

export function markIcon(isMade: boolean): Html {
  return isMade ? icon("check") : icon("clock");
}

/** Never the waiting clock: money that was sent must not look unsent. */
export function unknownMarkHtml(hint = "Отметка ещё не проверена"): Html {
  return html`<span class="ship-unknown" title="${hint}">—</span>`;
}

/** Of the switch that was pressed; its markup carries it as `data-amount`. */
export function amountOn({ dataset: { amount } }: HTMLElement): number | undefined {
  return amount ? Number(amount) : undefined;
}

export function attachButtonHtml(marks: Html): Html {
  return html`<button class="receipt-attach" type="button" ${marks} title="Добавить чеки"
    aria-label="Добавить чеки">${icon("paperclip")}</button>`;
}
