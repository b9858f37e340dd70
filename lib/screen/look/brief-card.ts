import type { Html } from "../../../contracts/html";
import { html } from "../../dom/html";
import { icon } from "../../dom/icon";
import "./brief-card.css";

/**
 * Stands in a card with the class `brief-card`, which on a phone shows only what lacks `card-folds` until it is tapped. The
 * whole card is the button, but for the controls in it.
 */
export const CARD_FOLD: Html = html`<details class="card-fold"><summary title="Подробнее" aria-label="Подробнее">${icon("chevron-down")}</summary></details>`;
