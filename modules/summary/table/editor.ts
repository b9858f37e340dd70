/*
 * Draws the column editor and turns its gestures, and drags on the table's heading edges, into
 * changes of the column preferences. Nothing is stored here: both binders hand the caller a
 * function from old preferences to new ones, and the caller saves and repaints. List items and
 * headings carry their column's key in the markup, which is how a drop or a drag finds the column
 * it concerns.
 */
import type { Html } from "../../../contracts/html";
import { closest } from "../../../lib/dom/dom";
import { followDrag } from "../../../lib/dom/drag";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes, marksHtml } from "../../../lib/dom/marks";
import { bindActions } from "../../../lib/screen/actions";
import { buttonHtml } from "../../../lib/screen/look/controls";
import type { Summary } from "../context";
import { type Column, LOCKED_COLUMN } from "./columns";
import { type ColumnPrefs, NO_PREFS, withMoved, withShown, withWidth } from "./prefs";

/** How near to a heading's right edge the mouse takes hold of it. */
const EDGE = 8;

/**
 * Takes an updater instead of finished preferences, so that each change builds on the latest ones
 * and not on those known at binding time.
 */
type Change = (change: (prefs: ColumnPrefs) => ColumnPrefs) => void;

function itemHtml({ key, label }: Column, isShown: boolean): Html {
  // The locked column can be neither unticked nor dragged.
  const isLocked = key === LOCKED_COLUMN;
  const box = marksHtml({ "data-column-shown": key, checked: isShown, disabled: isLocked });
  return html`<li class="${classes("colcfg-item blocks-item", isLocked && "is-lock")}" data-key="${key}" data-col="${key}" draggable="${String(!isLocked)}">
    ${icon("grip-vertical", "blocks-grip")}<label class="choice"><input class="check" type="checkbox"${box}><b>${label}</b></label>
  </li>`;
}

export function columnEditorHtml(columns: readonly Column[], shown: readonly Column[]): Html {
  return html`<strong>Колонки таблицы</strong>
    <p class="note">Перетащи за ${icon("grip-vertical")}, галочкой скрой/покажи. Ширину — потяни за правый край заголовка.</p>
    <ul class="blocks-list">${columns.map((column) => itemHtml(column, shown.includes(column)))}</ul>
    ${buttonHtml({ label: "Сбросить колонки", isSmall: true, marks: { "data-colcfg-reset": true } })}`;
}

export function bindColumnEditor({ host }: Summary, editor: HTMLElement, change: Change): void {
  const { signal } = host;
  const itemAt = (event: Event) => closest(event, ".colcfg-item");
  let dragged: HTMLElement | null = null;

  function start(event: DragEvent): void {
    dragged = itemAt(event);
    dragged?.classList.add("dragging");
    if (dragged) event.dataTransfer?.setData("text/plain", "");
  }

  function drop(event: DragEvent): void {
    // Both keys are read before end() clears the dragged item. A drop outside the items changes
    // nothing, and for an item dropped on itself withMoved returns the same preferences.
    const [moved, before] = [dragged?.dataset.col, itemAt(event)?.dataset.col];
    if (!moved || !before) return;
    event.preventDefault();
    end();
    change((prefs) => withMoved(prefs, moved, before));
  }

  function end(): void {
    dragged?.classList.remove("dragging");
    dragged = null;
  }

  editor.addEventListener("dragstart", start, { signal });
  // A browser allows a drop only where dragover is cancelled, so this is done only over an item
  // and during a drag that began on one.
  editor.addEventListener("dragover", (event) => dragged && itemAt(event) && event.preventDefault(), { signal });
  editor.addEventListener("drop", drop, { signal });
  editor.addEventListener("dragend", end, { signal });
  bindActions(host, editor, {
    click: { "colcfg-reset": () => change(() => NO_PREFS) },
    change: { "column-shown": (key, box) => change((prefs) => withShown(prefs, key, box.matches(":checked"))) },
  });
}

export function bindColumnWidths({ host: { signal } }: Summary, table: HTMLElement, change: Change): void {
  function headingAt(event: PointerEvent): HTMLElement | undefined {
    const heading = event.pointerType === "mouse" ? closest(event, "thead [data-col]") : null;
    // With the right edge at 300 the mouse takes hold from 292 on: at 291 the distance is 9, more
    // than EDGE.
    return heading && heading.getBoundingClientRect().right - event.clientX <= EDGE ? heading : undefined;
  }

  async function resize(event: PointerEvent): Promise<void> {
    const heading = headingAt(event);
    if (!heading) return;
    // Measured once, before the drag, so that each step is added to the starting width and not to
    // one already changed.
    const { width } = heading.getBoundingClientRect();
    document.body.classList.add("col-resizing");
    await followDrag(heading, event, (moved) =>
      change((prefs) => withWidth(prefs, heading.dataset.col ?? "", width + moved)),
    );
    document.body.classList.remove("col-resizing");
  }

  table.addEventListener("pointermove", (event) => table.classList.toggle("is-on-edge", Boolean(headingAt(event))), {
    signal,
  });
  table.addEventListener("pointerdown", resize, { signal });
}
