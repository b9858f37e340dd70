// The stock on the board: a card for a row, one for a group of camera bodies, and a body's line inside its group.

import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { type HtmlValue, html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes, marksHtml } from "../../../lib/dom/marks";
import { rowName } from "../../../lib/dom/row-name";
import { INV_CATEGORY_MAP, INV_STATUSES } from "../../../lib/domain/stock-tables";
import { buttonHtml, chipHtml, iconButtonHtml } from "../../../lib/screen/look/controls";
import { pluralize } from "../../../lib/text";
import { artworkHtml } from "../artwork";
import type { Inventory, StockRow } from "../context";
import { priceProvenance, priceText } from "../price";
import { ISSUES, issuesOf } from "./figures";
import { statusOf, toneOf } from "./marks";
import { isNew, isSingleCamera, type SerialGroup, serialTitle } from "./projection";

/**
 * These mark a whole group's card as a problem. A body's line and a single card go by "repair"
 * alone.
 */
const BROKEN = ["repair", "broken", "lost"];

/**
 * `doubled` holds serials without surrounding spaces, because `serialUnitHtml` trims a serial
 * before looking it up.
 */
export interface CardFacts {
  inventory: Inventory;
  doubled: ReadonlySet<string>;
}

/**
 * Gives `false` outside selection, which the callers put straight into their templates. `mark` is
 * the attribute's name, by which a row's tick is told from a group's. A given `label` stays the
 * same whether picked or not, and then only the icon and `aria-pressed` show the state.
 */
function tickHtml({ isSelecting }: Inventory["view"], isPicked: boolean, mark: string, id: string, label?: string) {
  const marks = { [mark]: id, "aria-pressed": String(isPicked), class: "btn btn-sm btn-icon inv-tick" };
  const name = label ?? (isPicked ? "Убрать из выбора" : "Выбрать");
  return (
    isSelecting &&
    html`<button type="button" aria-label="${name}" title="${name}"${marksHtml(marks)}>${icon(isPicked ? "check" : "plus")}</button>`
  );
}

/** Nothing unless rows are being selected. */
export function selectionHtml({ view }: Inventory, id: string) {
  return tickHtml(view, view.selected.has(id), "data-inv-select", id);
}

function filesButtonHtml({ id, filesCount }: StockRow): Html {
  // The count is left out at zero: no files give the bare clip, three give the clip and a 3.
  return html`<button class="btn btn-quiet btn-sm" type="button" aria-label="Файлы позиции" title="Фото и скрины состояния" data-inb-files="${id}">${icon("paperclip")}${filesCount > 0 && filesCount}</button>`;
}

/** What waits on this device, and what the server refused. */
export function standingHtml({ waiting, refusal }: StockRow): HtmlValue {
  // The two are independent, so a row may show either, both or neither.
  return [
    waiting && chipHtml(waiting, "local", "clock"),
    refusal && html`<p class="field-error" role="alert">${refusal}</p>`,
  ];
}

export function statusSelectHtml({ id, status }: StockRow, isDisabled: boolean): Html {
  // The option is compared with the resolved status and not with the row's raw one, so the
  // selected option and the tone come from the same entry.
  const chosen = statusOf(status);
  const options = INV_STATUSES.map(
    ({ code, label }) => html`<option value="${code}" ${code === chosen.code && "selected"}>${label}</option>`,
  );
  return html`<select class="${classes("input inv-status", `tone-${chosen.tone}`)}" aria-label="Состояние" data-inv-status="${id}" ${isDisabled && "disabled"}>${options}</select>`;
}

export function stepperHtml({ qty }: StockRow, mayWrite: boolean): Html {
  // Without the right to write both buttons are gone and the bare number stays. "Less" is disabled
  // from zero down: at 1 it still works, at 0 it does not. There is no upper limit here.
  const button = (action: string, label: string, sign: string, isOff = false) =>
    mayWrite &&
    html`<button class="btn btn-sm btn-icon" type="button" aria-label="${label}" title="${label}" data-inv-action="${action}" data-requires-write ${isOff && "disabled"}>${icon(sign)}</button>`;
  return html`<span class="inv-stepper">${button("qty-dec", "Меньше", "minus", qty <= 0)}<b>${qty}</b><span class="note">шт</span>${button("qty-inc", "Больше", "plus")}</span>`;
}

/**
 * The forms go in the order one, few, many: 1 корпус, 3 корпуса, 5 корпусов.
 */
export function bodiesText(count: number): string {
  return `${count} ${pluralize(count, "корпус", "корпуса", "корпусов")}`;
}

/**
 * `group.key` identifies the card for `data-key`, while `id` goes into the marks of the group's
 * own controls. The card has no `data-inb-id`, so the row actions of the screen find no row on it;
 * they work on the bodies' lines in the detail.
 */
export function groupCardHtml({ inventory }: CardFacts, group: SerialGroup<StockRow>, id: string): Html {
  const { view } = inventory;
  const { items, name, category } = group;
  const files = items.reduce((sum, { filesCount }) => sum + filesCount, 0);
  // Picked only when every body is: two selected out of three still show a plus. The tick reads
  // the same set of row ids as the single cards do, so a group keeps no selection of its own.
  const isPicked = items.every((item) => view.selected.has(item.id));
  // One chip for each status that occurs, in the table's order and not the bodies'. Three bodies
  // split two and one between two statuses give two chips, with 2 and 1; a status without bodies
  // yields an empty array, which `flatMap` drops.
  const statuses = INV_STATUSES.flatMap(({ code, label, tone }) => {
    const count = items.filter(({ status }) => statusOf(status).code === code).length;
    return count ? chipHtml(html`<span>${label}</span> ${count}`, toneOf(tone)) : [];
  });
  // One body is enough for each of these: a single busy, waiting or broken one marks the whole
  // card.
  const className = classes(
    "card record-card inb2-card",
    items.some(({ isBusy }) => isBusy) && "is-busy",
    items.some(({ waiting }) => waiting) && "is-local",
    items.some(({ status }) => BROKEN.includes(status)) && "is-problem",
  );
  return html`<article class="${className}" data-key="${group.key}" data-inb-group="${id}"${rowName(name)}>
    <header class="inv-card-head">
      ${chipHtml(INV_CATEGORY_MAP[category] ?? category, "muted", "camera")}
      ${chipHtml(html`${items.length} <span>${pluralize(items.length, "серийник", "серийника", "серийников")}</span>`, "muted", "hash")}
      ${files > 0 && chipHtml(files, "muted", "paperclip")}
    </header>
    ${items[0] && artworkHtml(items[0])}
    <div class="inv-name"><h2 title="${name}" data-i18n-skip>${name}</h2>${tickHtml(view, isPicked, "data-inv-select-group", id, "Выбрать все корпуса")}</div>
    <div class="inv-chips">${statuses}</div>
    ${items.map(standingHtml)}
    <footer class="inv-card-foot"><span class="note">${dotted([bodiesText(items.length), "управление внутри карточки"])}</span>
      ${buttonHtml({ label: "Открыть карточку", isSmall: true, marks: { "data-inv-group-detail": id } })}</footer>
  </article>`;
}

/** A body in its group's detail. `holder` says who has it, or offers to issue it: of two with one serial nobody knows. */
export function serialUnitHtml({ inventory, doubled }: CardFacts, row: StockRow, holder: Html | false): Html {
  const { id, serial, status, repair_note: note, isBusy } = row;
  // Spaces around a serial make no difference: " A12 " is looked up as "A12". A doubled one gets
  // the warning and loses `holder` below.
  const isDoubled = doubled.has(serial.trim());
  const mayWrite = inventory.mayWrite();
  const hint = isDoubled ? "Такой серийник уже есть в этом городе — проверь" : undefined;
  // The button names only the action. Which body it concerns comes from the `data-inb-id` on the
  // line around it, so it must stay inside that element.
  const tool = (action: string, label: string, name: string, title = label) =>
    iconButtonHtml({
      label,
      icon: name,
      kind: "quiet",
      isSmall: true,
      marks: { "data-inv-action": action, title, "data-requires-write": true },
    });
  // `data-inb-id` is what the screen's handler climbs to from the serial field, the status, the
  // files and the tools; without it none of them would find their row. A busy row locks the serial
  // field only, while a missing right to write also locks the status and takes the tools away.
  return html`<div class="${classes("inv-unit", isBusy && "is-busy", row.waiting && "is-local", status === "repair" && "is-problem")}" data-key="${id}" data-inb-id="${id}"${rowName(serialTitle(row))}>
    <label class="inv-serial" title="${serialTitle(row)}"><span class="sr-only">Серийный номер</span>
      <input class="input" data-inv-serial="${id}" value="${serial}" maxlength="80" autocomplete="off" placeholder="Серийник (с задней стенки)"${marksHtml({ title: hint, "data-doubled": isDoubled, disabled: isBusy || !mayWrite })}>
      ${hint && html`<span class="note tone-warn">${hint}</span>`}
    </label>
    ${status === "repair" && note && html`<p class="note">${icon("map-pin")}<span data-i18n-skip>${note}</span></p>`}
    <div class="inv-unit-tools">
      ${statusSelectHtml(row, !mayWrite)}${filesButtonHtml(row)}
      ${
        mayWrite && [
          tool("assign", "Поручить задачу", "clipboard-list", "Поручить задачу по этому серийнику"),
          tool("move", "Переместить этот серийник", "arrow-right-left"),
          tool("edit", "Изменить", "pencil"),
          tool("delete", "Удалить", "trash-2"),
        ]
      }${!isDoubled && holder}
    </div>
    ${standingHtml(row)}
  </div>`;
}

function repairHtml({ repair_qty: qty, repair_note: note }: StockRow): Html {
  const title = note ? `В ремонте: ${note}` : "В ремонте";
  // With a quantity in repair the chip counts it, such as "2 шт"; at zero it only says "ремонт".
  // The note, if there is one, is in the title.
  return html`<span class="chip tone-warn" title="${title}">${icon("wrench")}${qty > 0 ? `${qty} шт` : "ремонт"}</span>`;
}

/**
 * A row that `isNew` accepts is shown without the controls that need a known one: no files, tick,
 * issue chips, detail button or stepper buttons. Its quantity, price and status remain.
 */
export function stockCardHtml({ inventory }: CardFacts, row: StockRow): Html {
  const { id, name, category, qty, status, comment, repair_note: note, price, isBusy, waiting } = row;
  // The codes also go into `data-inv-issues`, joined by spaces, so a code must not contain one.
  // The chips follow the order of `ISSUES`, whatever the order here.
  const issues = issuesOf(row);
  const { label, tone } = statusOf(status);
  // Zero or less is out of stock: the card gets its class and "Нет", and the stepper disables its
  // minus by the same limit.
  const isOut = qty <= 0;
  const inRepair = status === "repair";
  const className = classes(
    "card record-card inb2-card",
    isOut && "is-out",
    isBusy && "is-busy",
    waiting && "is-local",
    inRepair && "is-problem",
  );
  // Compared with null and not tested for truth, so a price of 0 is still shown and only an absent
  // one is left out.
  const unitPrice =
    price !== null &&
    html`<span class="note" title="${priceProvenance(row)}">${priceText(price, inventory.host)}<span>/шт</span></span>`;
  // A single camera, or a quantity of 1 or less, is named by its serial. Otherwise the bodies are
  // counted: a quantity of 3 gives "3 корпуса". It is shown only for known rows of the camera
  // category.
  const bodies = isSingleCamera(row) || qty <= 1 ? serialTitle(row) : bodiesText(qty);
  const known = !isNew(row);
  return html`<article class="${className}" data-key="${id}" data-inb-id="${id}" data-inv-issues="${issues.join(" ")}"${rowName(name, row.serial)}>
    <header class="inv-card-head">
      ${chipHtml(INV_CATEGORY_MAP[category] ?? category, "muted", "tag")}
      ${inRepair && repairHtml(row)}${known && filesButtonHtml(row)}
    </header>
    ${artworkHtml(row)}
    <div class="inv-name"><h2 title="${name}" data-i18n-skip>${name}</h2>${known && selectionHtml(inventory, id)}</div>
    ${
      known &&
      issues.length > 0 &&
      html`<div class="inv-chips">${ISSUES.filter(({ code }) => issues.includes(code)).map(
        ({ code, chip }) => html`<span class="chip tone-warn" data-issue="${code}">${chip}</span>`,
      )}</div>`
    }
    ${inRepair && note && html`<p class="note">${icon("map-pin")}<span data-i18n-skip>${note}</span></p>`}
    ${comment && html`<p class="note inv-comment" title="${comment}" data-i18n-skip>${comment}</p>`}
    ${known && category === "camera" && html`<p class="note">${icon("hash")}${bodies}</p>`}
    ${standingHtml(row)}
    <div class="inv-quantity">${stepperHtml(row, known && inventory.mayWrite())}${unitPrice}${isOut && html`<b class="tone-bad">Нет</b>`}</div>
    <footer class="inv-card-foot">${chipHtml(label, tone)}
      ${known && buttonHtml({ label: "Карточка", isSmall: true, marks: { "data-inv-detail": `stock:${id}` } })}</footer>
  </article>`;
}
