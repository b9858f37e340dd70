// Named equipment on the board, and what the card and the details share.

import type { Html } from "../../../contracts/html";
import type { InventoryUnit } from "../../../contracts/inventory";
import { dotted } from "../../../lib/dom/dotted";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes } from "../../../lib/dom/marks";
import { rowName } from "../../../lib/dom/row-name";
import { type Button, buttonHtml, chipHtml } from "../../../lib/screen/look/controls";
import { type Fact, factsHtml } from "../../../lib/screen/look/figures";
import { artworkHtml } from "../artwork";
import type { Inventory } from "../context";
import { priceText } from "../price";
import { selectionHtml } from "../stock/cards";
import { kindLabel, standingOf } from "./units";

/**
 * A kind that is not listed here gets the "package" icon on the card.
 */
const KIND_ICONS: Readonly<Record<string, string>> = { camera: "camera", lens: "aperture", flash: "zap" };

/** «Выдать» or «Вернуть»; nothing for a unit that is in repair or written off. */
export function handoverHtml({ status }: InventoryUnit, isBusy: boolean, button: Partial<Button> = {}): Html | false {
  // In both buttons `label` and `marks` are spread after the caller's `button`, so a caller can
  // change the look, such as `isSmall` or `kind`, but not the wording or the action.
  const issue = {
    label: "Выдать",
    marks: { "data-equip-action": "issue", "data-requires-write": true, title: "Выдать фотографу", disabled: isBusy },
  };
  const back = {
    label: "Вернуть",
    marks: { "data-equip-action": "return", "data-requires-write": true, title: "Принять возврат", disabled: isBusy },
  };
  // The status alone decides: "in_stock" gives the issue, "issued" gives the return, and anything
  // else gives false, which callers use to fall back.
  if (status === "in_stock") return buttonHtml({ ...button, ...issue });
  return status === "issued" && buttonHtml({ ...button, ...back });
}

/**
 * Repair gets a chip of its own with a wrench and a short word; the other standings take label and
 * tone from `standingOf`.
 */
function standingChipHtml(status: string): Html {
  const { code, label, tone } = standingOf(status);
  return code === "repair"
    ? html`<span class="chip tone-warn" title="В ремонте">${icon("wrench")}ремонт</span>`
    : chipHtml(label, tone);
}

/**
 * The card is briefer than the details: it leaves out what is not filled in, where the details say
 * so.
 */
export function unitCardHtml(inventory: Inventory, unit: InventoryUnit, isBusy: boolean): Html {
  const { id, name, kind, serial, note, cost, status, holder_name: holder } = unit;
  const inRepair = status === "repair";
  // Empty texts go before they are joined. With no serial and the note "Без крышки" there is one
  // part, and with neither the paragraph is dropped.
  const lines = [serial, note].filter(Boolean).map((text) => typed(text));
  const facts: Fact[] = [];
  if (cost > 0) facts.push(["Стоимость", priceText(cost, inventory.host)]);
  // Unlike the details, the card names a holder just for an issued unit, so one in repair shows
  // none here.
  if (status === "issued" && holder) facts.push(["На руках", typed(holder)]);
  const className = classes("card record-card inb2-card", isBusy && "is-busy", inRepair && "is-problem");
  // The empty span in the footer takes the place of a missing handover button, so that the
  // «Карточка» button remains the second child. Its "equipment:" prefix is what the details split
  // off to tell a unit from a stock row.
  return html`<article class="${className}" data-key="${id}" data-inb-id="${id}"${rowName(name)}>
    <header class="inv-card-head">${chipHtml(kindLabel(kind), "muted", KIND_ICONS[kind] ?? "package")}${standingChipHtml(status)}</header>
    ${(kind === "camera" || kind === "lens") && artworkHtml({ category: kind, name })}
    <div class="inv-name"><h2 title="${name}" data-i18n-skip>${name}</h2>${selectionHtml(inventory, id)}</div>
    ${lines.length > 0 && html`<p class="note">${dotted(lines)}</p>`}
    ${facts.length > 0 && factsHtml(facts)}
    <footer class="inv-card-foot">${(inventory.mayWrite() && handoverHtml(unit, isBusy, { isSmall: true })) || html`<span></span>`}
      ${buttonHtml({ label: "Карточка", isSmall: true, marks: { "data-inv-detail": `equipment:${id}` } })}</footer>
  </article>`;
}
