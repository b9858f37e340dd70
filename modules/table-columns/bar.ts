/*
 * Builds the strip of controls above an editable table: a button with a popover of column
 * checkboxes, and a pair of scale buttons. The only state held here is whether the popover is
 * open; everything else is read from the stored preferences at each paint. A control's action
 * computes new preferences from the stored ones, writes them and repaints, which renews both the
 * table's style sheet and the strip's markup. The element comes back empty and detached, so the
 * caller has to insert it and call paint.
 */
import type { Host } from "../../contracts/host";
import type { Html } from "../../contracts/html";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { marksHtml } from "../../lib/dom/marks";
import { patch } from "../../lib/dom/patch";
import { bindActions } from "../../lib/screen/actions";
import { readPrefs, type TableColumnPrefs, withScaleStep, withShown, writePrefs } from "./prefs";
import { applyStyle, headCells } from "./style";

const LABEL_LENGTH = 40;

export interface Bar {
  element: HTMLElement;
  paint(): void;
  close(): void;
}

/** A column without a heading is not offered, but keeps its place in the count. */
function itemHtml(cell: HTMLElement, position: number, hidden: readonly number[]): Html | false {
  // The fallbacks apply only to a missing attribute. One that is present but empty ends the chain,
  // and the column is then left out of the list.
  const label = (cell.dataset.colLabel ?? cell.dataset.col ?? cell.textContent ?? "").trim().slice(0, LABEL_LENGTH);
  // The mere presence of data-col-lock disables the box, whatever its value.
  const box = { "data-coln": position, checked: !hidden.includes(position), disabled: "colLock" in cell.dataset };
  return (
    label !== "" &&
    html`<li class="blocks-item"><label class="choice"><input class="check" type="checkbox"${marksHtml(box)}>${label}</label></li>`
  );
}

function popoverHtml(table: HTMLTableElement, { hidden = [] }: TableColumnPrefs): Html {
  return html`<strong>Колонки таблицы</strong>
    <p class="note">Галочкой показать/скрыть колонку.</p>
    <ul class="blocks-list">${headCells(table).map((cell, index) => itemHtml(cell, index + 1, hidden))}</ul>
    <p class="note">Ширину тяни за правый край заголовка.</p>
    <button class="btn btn-sm" type="button" data-coledit-reset>Сбросить колонки</button>`;
}

function barHtml(table: HTMLTableElement, prefs: TableColumnPrefs, isOpen: boolean): Html {
  return html`<div class="blocks-editor">
      <button class="coledit-btn btn btn-quiet btn-sm" type="button" aria-expanded="${String(isOpen)}" data-coledit-toggle>${icon("sliders-horizontal")}Колонки</button>
      <div class="coledit-pop colcfg-pop menu blocks-pop" role="menu" ${!isOpen && "hidden"}>${isOpen && popoverHtml(table, prefs)}</div>
    </div>
    <div class="coledit-scale">
      <button class="coledit-scale-btn btn btn-quiet btn-sm btn-icon" type="button" data-scale-step="-1" title="Уменьшить таблицу" aria-label="Уменьшить таблицу">−</button>
      <span class="coledit-scale-val">${Math.round((prefs.scale ?? 1) * 100)}%</span>
      <button class="coledit-scale-btn btn btn-quiet btn-sm btn-icon" type="button" data-scale-step="1" title="Увеличить таблицу" aria-label="Увеличить таблицу">+</button>
    </div>`;
}

/** The controls above a table: which columns show, and its scale. */
export function createBar(host: Host, table: HTMLTableElement, key: string): Bar {
  const element = Object.assign(document.createElement("div"), { className: "coledit-bar folds" });
  let isOpen = false;

  function paint(): void {
    // The table is styled on each paint too, so one call brings both the columns and the controls
    // in line with storage.
    applyStyle(table, key);
    patch(element, barHtml(table, readPrefs(key), isOpen));
  }

  function setOpen(open: boolean): void {
    // The entry closes every other bar on outside events, and without this check each of those
    // calls would repaint a bar that is already shut.
    if (isOpen === open) return;
    isOpen = open;
    paint();
  }

  // Preferences are read again just before the write, so widths that the grips have stored since
  // the last paint are kept. The reset hands on only scale and boxW, which drops the hidden
  // columns and the widths.
  function change(next: (prefs: TableColumnPrefs) => TableColumnPrefs): void {
    writePrefs(key, next(readPrefs(key)));
    paint();
  }

  element.addEventListener("keydown", (event) => {
    // With the popover shut the key is left alone, so a surrounding dialog can still close on it.
    if (event.key !== "Escape" || !isOpen) return;
    // A dialog around the table stays.
    event.preventDefault();
    setOpen(false);
    // Focus may have been on a checkbox that has just gone with the popover, so it returns to the
    // button that opened it.
    element.querySelector<HTMLElement>("[data-coledit-toggle]")?.focus();
  });
  // The listeners leave with the element; on the host's signal they would keep every replaced table alive.
  bindActions(
    host,
    element,
    {
      click: {
        "coledit-toggle": () => setOpen(!isOpen),
        "coledit-reset": () => change(({ scale, boxW }) => ({ scale, boxW })),
        "scale-step": (step) => change((prefs) => withScaleStep(prefs, Number(step))),
      },
      change: {
        coln: (position, box) => change((prefs) => withShown(prefs, Number(position), box.matches(":checked"))),
      },
    },
    new AbortController().signal,
  );
  return { element, paint, close: () => setOpen(false) };
}
