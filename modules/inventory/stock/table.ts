// The classic list of the stock.
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { classes } from "../../../lib/dom/marks";
import { INV_CATEGORY_MAP, INV_STATUSES, lowStock } from "../../../lib/domain/stock-tables";
import { mayGiveTasks } from "../../../lib/domain/task-rights";
import { iconButtonHtml } from "../../../lib/screen/look/controls";
import { ledgerHtml } from "../../../lib/screen/look/ledger";
import type { Inventory, StockRow } from "../context";
import { standingHtml, statusSelectHtml, stepperHtml } from "./cards";
import { figuresOf } from "./figures";
import { isNew } from "./projection";

/** «Северогорск · В работе 61 · Ремонт 4». */
export function summaryHtml(rows: readonly StockRow[], cityTitle: string): Html {
  const { byStatus } = figuresOf(rows);
  const present = INV_STATUSES.flatMap(({ code, label }) => {
    // A condition with a count of 0, or with none, gives an empty array, which `flatMap` drops
    // from the line.
    const count = byStatus[code as keyof typeof byStatus];
    return count ? html` · <span>${label}</span> ${count}` : [];
  });
  // With no condition left to name, the word for an empty stock stands after the city.
  return html`<p class="caption">${typed(cityTitle)}${present.length ? present : html` · <span>пусто</span>`}</p>`;
}

/**
 * The buttons carry only their action; the row's id stands once, on the span around them. Giving
 * tasks is a right of its own, checked on top of the right to write that the table asks for.
 */
function buttonsHtml({ host }: Inventory, { id }: StockRow): Html {
  // The title repeats the label unless a longer one is given, as it is for the task button.
  const button = (action: string, label: string, icon: string, title = label) =>
    iconButtonHtml({
      label,
      icon,
      kind: "quiet",
      isSmall: true,
      marks: { "data-inv-action": action, title, "data-requires-write": true },
    });
  return html`<span class="inv-row-buttons" data-key="${id}">
    ${mayGiveTasks(host.state) && button("assign", "Поручить задачу", "clipboard-list", "Поручить задачу по этой позиции")}
    ${button("edit", "Изменить", "pencil")}${button("delete", "Удалить", "trash-2")}
  </span>`;
}

/**
 * Each row is held to two conditions: the person may write, and the row has an id of the server's.
 * A row that still waits on this device is therefore shown without action buttons even to someone
 * who may write, because a command could not name it.
 */
export function tableHtml(inventory: Inventory, rows: readonly StockRow[]): Html {
  // Asked once, so that the rows of one table agree with each other.
  const mayWrite = inventory.mayWrite();
  return ledgerHtml({
    label: "Склад",
    columns: [
      {
        key: "name",
        label: "Название",
        isText: true,
        cell: (row) =>
          html`<b data-i18n-skip>${row.name}</b> ${row.serial && html`<span class="note" data-i18n-skip>${row.serial}</span>`} ${standingHtml(row)}`,
      },
      {
        key: "category",
        label: "Категория",
        isText: true,
        // A category that the map does not know shows as its bare code.
        cell: ({ category }) => INV_CATEGORY_MAP[category] ?? category,
      },
      { key: "qty", label: "Кол-во", cell: (row) => stepperHtml(row, mayWrite && !isNew(row)) },
      {
        key: "status",
        label: "Статус",
        isText: true,
        // This flag is the exact opposite of the one the quantity cell passes: true here means
        // that the row cannot be changed. Whoever alters the condition in one cell has to alter it
        // in the other as well.
        cell: (row) => statusSelectHtml(row, !mayWrite || isNew(row)),
      },
      {
        key: "comment",
        label: "Коммент",
        isText: true,
        // The title holds the whole comment too; an empty comment leaves the cell without a span.
        cell: ({ comment }) =>
          comment ? html`<span class="inv-comment" title="${comment}" data-i18n-skip>${comment}</span>` : undefined,
      },
      { key: "actions", label: "", cell: (row) => mayWrite && !isNew(row) && buttonsHtml(inventory, row) },
    ],
    rows,
    // The id goes out twice, as the ledger's key and as a mark on the row. A row can be low and
    // waiting at once, and then has both classes.
    row: (row) => ({
      key: row.id,
      className: classes(lowStock(row) && "inv-low-row", row.waiting && "is-local"),
      marks: { "data-inb-id": row.id },
    }),
    editedAs: "inventory",
  });
}
