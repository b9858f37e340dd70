// The classic list of named equipment.
import type { Html } from "../../../contracts/html";
import type { InventoryUnit } from "../../../contracts/inventory";
import { html, typed } from "../../../lib/dom/html";
import { EQUIP_STATUSES } from "../../../lib/domain/stock-tables";
import { chipHtml, iconButtonHtml } from "../../../lib/screen/look/controls";
import { ledgerHtml } from "../../../lib/screen/look/ledger";
import { handoverHtml } from "./cards";
import { kindLabel, standingOf } from "./units";

/**
 * Shared by the cells for the serial number and the holder when there is nothing to show.
 */
const NOTHING = html`<span class="tone-muted">—</span>`;

/** «Северогорск · На складе 2 · Выдано 2». */
export function summaryHtml(units: readonly InventoryUnit[], cityTitle: string): Html {
  // flatMap lets a status without units vanish, as an empty array adds nothing. Two units in stock
  // and one issued give two parts, in the order of EQUIP_STATUSES and not of the units.
  const present = EQUIP_STATUSES.flatMap(({ code, label }) => {
    const count = units.filter(({ status }) => status === code).length;
    return count ? html` · <span>${label}</span> ${count}` : [];
  });
  return html`<p class="caption">${typed(cityTitle)}${present.length ? present : html` · <span>пусто</span>`}</p>`;
}

/**
 * Both rights and busy state are read while the rows are drawn, so a change in either shows after
 * the next paint.
 */
export function tableHtml(
  units: readonly InventoryUnit[],
  { mayWrite, isBusy }: { mayWrite: boolean; isBusy(id: string): boolean },
): Html {
  // The action mark is what act in index.ts looks up in its table of actions; a new tool needs an
  // entry there too.
  const tool = (action: string, label: string, icon: string) =>
    iconButtonHtml({
      label,
      icon,
      kind: "quiet",
      isSmall: true,
      marks: { "data-equip-action": action, "data-requires-write": true },
    });
  const isText = true;
  return ledgerHtml({
    label: "Именная техника",
    columns: [
      { key: "name", label: "Название", isText, cell: ({ name }) => html`<b data-i18n-skip>${name}</b>` },
      { key: "kind", label: "Тип", isText, cell: ({ kind }) => kindLabel(kind) },
      { key: "serial", label: "Серийник", isText, cell: ({ serial }) => (serial ? typed(serial) : NOTHING) },
      {
        key: "status",
        label: "Статус",
        isText,
        // The label and tone go through standingOf, so a code unknown to the client still gets a
        // chip.
        cell({ status }) {
          const { label, tone } = standingOf(status);
          return chipHtml(label, tone);
        },
      },
      {
        key: "holder",
        label: "У кого",
        isText,
        // A name alone is not enough: a unit in stock that still carries a holder_name shows the
        // dash.
        cell: ({ status, holder_name: holder }) => (status === "issued" && holder ? typed(holder) : NOTHING),
      },
      {
        key: "actions",
        label: "",
        // Without the right to write the cell is false instead of buttons, while the column itself
        // stays in the list.
        cell: (unit) =>
          mayWrite &&
          html`<span class="inv-row-buttons">${handoverHtml(unit, isBusy(unit.id), { isSmall: true })}${tool("edit", "Изменить", "pencil")}${tool("delete", "Удалить", "trash-2")}</span>`,
      },
    ],
    rows: units,
    // The mark ties a row to its unit: act climbs to it from a clicked button, and reveal searches
    // the page for it.
    row: ({ id }) => ({ key: id, marks: { "data-inb-id": id } }),
    editedAs: "equipment",
  });
}
