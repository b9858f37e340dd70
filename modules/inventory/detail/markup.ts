// What an asset's details show. The rarer actions live here, so that the cards stay light.
import type { Html } from "../../../contracts/html";
import type { InventoryUnit } from "../../../contracts/inventory";
import { html, typed } from "../../../lib/dom/html";
import { classes } from "../../../lib/dom/marks";
import { INV_CATEGORY_MAP } from "../../../lib/domain/stock-tables";
import { mayGiveTasks } from "../../../lib/domain/task-rights";
import { type Button, buttonHtml, chipHtml } from "../../../lib/screen/look/controls";
import { factsHtml } from "../../../lib/screen/look/figures";
import { pluralize } from "../../../lib/text";
import type { Inventory, StockRow } from "../context";
import { handoverHtml } from "../equipment/cards";
import { kindLabel, standingOf } from "../equipment/units";
import { priceProvenance, priceText } from "../price";
import { bodiesText, type CardFacts, serialUnitHtml, standingHtml, statusSelectHtml } from "../stock/cards";
import { needsBundleSplit } from "../stock/figures";
import "./detail.css";

/**
 * Stands for a stock price of null and for a unit's cost that is not above zero. So a unit that
 * costs 0 reads as not filled in, while a stock row priced at 0 goes through `priceText`.
 */
const NO_PRICE = "Не заполнена";

/** A body and its lens are two things, and so are two bodies: each gets a row of its own before it gets a serial. */
function cameraHtml({ serial, name, qty, category, isBusy }: StockRow): Html {
  // Both ways of splitting are actions of the row: the name lands in `data-inv-action` and is
  // looked up among `Part.actions`. The button is locked while a write for the row is under way.
  const split = (action: string, label: Html | string) =>
    html`<button class="btn" type="button" data-inv-action="${action}" data-requires-write${isBusy && html` disabled`}>${label}</button>`;
  // Asked before the quantity, because a bundle has to be taken apart first. A bundle of 1 gets
  // the button that separates the lens; a bundle of 3 gets just the note, since nobody has said
  // yet which lens belongs to which body.
  if (needsBundleSplit({ name, category })) {
    if (qty <= 1) return split("split-bundle", "Отделить объектив от корпуса");
    return html`<p class="tone-warn"><b>Состав нужно уточнить</b></p>
      <p class="note">В карточке ${qty} ${pluralize(qty, "комплект", "комплекта", "комплектов")}. Сначала укажи, какой объектив относится к каждому корпусу.</p>`;
  }
  // Plain bodies from here on. A quantity of 3 offers «Разбить на 3 корпуса»; the serial field
  // below is reached with a quantity of 1 or less, so one serial never stands for several bodies.
  if (qty > 1) return split("split", `Разбить на ${qty} ${pluralize(qty, "корпус", "корпуса", "корпусов")}`);
  return html`<label class="field"><span class="field-label">Серийный номер</span>
    <input class="input" data-inv-serial value="${serial}" maxlength="80" autocomplete="off" placeholder="Серийный номер"${isBusy && html` disabled`}></label>`;
}

/** Who holds a camera stands on a card of its own, which is found by its serial: without one it could be issued again and again. */
function holderHtml({ equipment, mayWrite, mayAdd }: Inventory, row: StockRow, isSmall = false): Html | false {
  const { serial, status, category, isBusy } = row;
  // Until the equipment has been read, nobody can tell whether the camera is already out. Showing
  // nothing is better than offering to issue it twice.
  if (category !== "camera" || !mayWrite() || !equipment.data) return false;
  // An empty serial must not match: otherwise a body without one would be paired with the first
  // unit that has none either, and would show that unit's holder.
  const unit = equipment.data.items.find((each) => serial !== "" && each.serial === serial);
  if (unit) {
    const { id, holder_name: holder } = unit;
    // The inner `data-inb-id` carries the unit's id, not the row's, so that the handover button
    // inside it concerns the unit although it stands within the details of a stock row.
    return html`<div class="toolbar" data-inb-id="${id}">${holder && html`<p><span>На руках:</span> ${typed(holder)}</p>`}${handoverHtml(unit, false, { isSmall })}</div>`;
  }
  // Asked after the search for a unit, so a camera that is already on record keeps its holder and
  // its return button in a closed city or in any condition. A first issue needs an open city and a
  // camera that is working or in reserve.
  if (!mayAdd() || !["working", "reserve"].includes(status)) return false;
  if (!serial) return html`<p class="note">Чтобы выдать, нужен серийный номер</p>`;
  // This is an action of the stock row, as there is no unit to act on yet. Once one exists with
  // this serial, the branch above takes over with `data-equip-action`.
  const marks = {
    "data-inv-action": "issue",
    "data-requires-write": true,
    title: "Выдать фотографу",
    disabled: isBusy,
  };
  return buttonHtml({ label: "Выдать", isSmall, marks });
}

/**
 * Lays out one stock row. The outer `data-inb-id` ties the `data-inv-action` buttons inside to
 * that row.
 */
export function stockDetailHtml(inventory: Inventory, row: StockRow): Html {
  const { host, mayWrite } = inventory;
  const { id, category, qty, price, serial, comment, isBusy, isLeaving } = row;
  // Buttons are locked with the row unless the caller says otherwise: giving a task passes false
  // and stays open during a write, while the write-off is also locked when one is already waiting.
  const action = (name: string, label: string, kind?: Button["kind"], disabled = isBusy) =>
    buttonHtml({ label, kind, marks: { "data-inv-action": name, "data-requires-write": true, disabled } });
  // Compared with null and not tested for truth, so that a price of 0 still counts as a price and
  // keeps its provenance.
  const worth =
    price === null
      ? NO_PRICE
      : html`<span>${priceText(price, host)}</span> <small class="note">${priceProvenance(row)}</small>`;
  // Without the right to write, the condition is still shown, in a locked select, and the camera
  // part, the move, the write-off and the edit are left out.
  const isEditable = mayWrite();
  return html`<div class="${classes("stack inv-detail", row.waiting && "is-local")}" data-key="${id}" data-inb-id="${id}">
    ${factsHtml([
      ["Категория", INV_CATEGORY_MAP[category] ?? category],
      ["Количество", html`${qty} <span>шт</span>`],
      ["Цена", worth],
    ])}
    ${serial && html`<p class="note">${typed(serial)}</p>`}${comment && html`<p>${typed(comment)}</p>`}
    ${standingHtml(row)}
    ${category === "camera" && isEditable && cameraHtml(row)}
    <label class="field"><span class="field-label">Состояние</span>${statusSelectHtml(row, !isEditable)}</label>
    <div class="inv-detail-tools">
      ${holderHtml(inventory, row)}
      ${buttonHtml({ label: "Фото", icon: "paperclip", marks: { "data-inb-files": id } })}
      ${mayGiveTasks(host.state) && action("assign", "Поручить", undefined, false)}${isEditable && action("move", "Переместить")}
    </div>
    ${isEditable && html`<div class="actions">${action("delete", "Списать", "danger", isBusy || isLeaving)}${action("edit", "Изменить", "main")}</div>`}
  </div>`;
}

/**
 * Counts and lists the rows it is handed, which are the bodies still present. If a group was
 * opened with four and one has since gone, it says three.
 */
export function groupDetailHtml(facts: CardFacts, rows: readonly StockRow[]): Html {
  // Moves the group as a whole, so it stands outside the rows and carries no row id.
  const move = { label: "Переместить группу", icon: "arrow-right-left", marks: { "data-inv-group-move": true } };
  return html`<div class="inv-card-foot"><b>${bodiesText(rows.length)}</b>${facts.inventory.mayWrite() && buttonHtml(move)}</div>
    <div>${rows.map((row) => serialUnitHtml(facts, row, holderHtml(facts.inventory, row, true)))}</div>`;
}

/**
 * The counterpart of `stockDetailHtml` for a unit. Its buttons carry `data-equip-action`, which
 * keeps them apart from the row actions, and all of them are locked while `isBusy`.
 */
export function unitDetailHtml({ host, mayWrite }: Inventory, unit: InventoryUnit, isBusy: boolean): Html {
  const { id, kind, status, cost, serial, note, holder_name: holder } = unit;
  const { label, tone } = standingOf(status);
  const action = (name: string, text: string, look?: Button["kind"]) =>
    buttonHtml({
      label: text,
      kind: look,
      marks: { "data-equip-action": name, "data-requires-write": true, disabled: isBusy },
    });
  // The holder is named whatever the status, because a unit in repair can still be on somebody's
  // account, and that blocks its write-off.
  return html`<div class="stack inv-detail" data-key="${id}" data-inb-id="${id}">
    ${factsHtml([
      ["Тип", kindLabel(kind)],
      ["Статус", chipHtml(label, tone)],
      ["Стоимость", cost > 0 ? priceText(cost, host) : NO_PRICE],
    ])}
    ${serial && html`<p class="note">${typed(serial)}</p>`}
    ${holder && html`<p><span>На руках:</span> ${typed(holder)}</p>`}${note && html`<p>${typed(note)}</p>`}
    ${
      mayWrite() &&
      html`<div class="actions">${action("delete", "Списать", "danger")}${action("edit", "Изменить")}${handoverHtml(unit, isBusy, { kind: "main" })}</div>`
    }
  </div>`;
}
