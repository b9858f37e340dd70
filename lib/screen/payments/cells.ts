/** The pieces that the cells of a transfer and of a payout share. */
import type { Html } from "../../../contracts/html";
import { html } from "../../dom/html";
import { icon } from "../../dom/icon";
import { type Tone, toneClass } from "../look/tone";
import "./cells.css";

export function markIcon(isMade: boolean): Html {
  return isMade ? icon("check") : icon("clock");
}

/** Never the waiting clock: money that was sent must not look unsent. */
export function unknownMarkHtml(hint = "Отметка ещё не проверена"): Html {
  return html`<span class="ship-unknown" title="${hint}">—</span>`;
}

/** Words under an amount. Where they would widen its column, «!» stands for them, and says them when asked. */
export function footnoteHtml(text: string, tone?: Tone): Html {
  return html`<small class="footnote says-hint ${toneClass(tone)}" data-hint="${text}">${text}</small>`;
}

/** What a person says by pressing the switch of a day's payment. */
export interface Press {
  isMade: boolean;
  /** The sum on the screen: that is what was paid, whatever has become of the day since. */
  amount?: number;
  /** What was paid before the sum has changed. The press is then about the difference. */
  paidBefore?: number;
  /** The city's, where that is not the current one. */
  currency?: string;
}

/** Taken from the switch as it stands: a colleague's mark may have been read already, and not be painted yet. */
export function pressOf(button: HTMLElement): Press {
  const { amount, paidBefore, currency } = button.dataset;
  if (paidBefore && amount)
    return { isMade: true, amount: Number(amount), paidBefore: Number(paidBefore), currency: currency || undefined };
  const isMade = (button.getAttribute("aria-pressed") ?? button.getAttribute("aria-checked")) !== "true";
  return { isMade, amount: isMade && amount ? Number(amount) : undefined };
}

export function attachButtonHtml(label: string, marks: Html): Html {
  return html`<button class="receipt-attach" type="button" ${marks} data-requires-write title="${label}"
    aria-label="${label}">${icon("paperclip")}</button>`;
}
