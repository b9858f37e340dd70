// «Расходники»: the city's stock, as cards on the board or as the classic table.
import type { RevealTarget } from "../../../contracts/screen";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { asText } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { emptyHtml, panelGridHtml } from "../../../lib/screen/look/panels";
import { revealRow } from "../../../lib/screen/reveal";
import type { Inventory, Part, StockRow } from "../context";
import { groupCardHtml, stockCardHtml } from "./cards";
import { doubledSerials } from "./figures";
import { categoriesHtml, narrowed } from "./filters";
import { isGroup, projected, type SerialGroup } from "./projection";

export function createStock(inventory: Inventory) {
  const { host, page, view } = inventory;
  const elements = findElements({
    inbFilters: "element",
    inbCount: "element",
    inbList: "element",
    invTable: "element",
  });
  let groups = new Map<string, SerialGroup<StockRow>>();

  function cardsHtml(visible: readonly StockRow[]) {
    const facts = { inventory, doubled: doubledSerials(inventory.rows()) };
    return panelGridHtml(
      projected(visible).map((entry, place) => {
        if (!isGroup(entry)) return stockCardHtml(facts, entry);
        groups.set(`sg-${place}`, entry);
        return groupCardHtml(facts, entry, `sg-${place}`);
      }),
      280,
    );
  }

  function emptyListHtml() {
    const add = buttonHtml({ label: "Добавить позицию", icon: "plus", marks: { "data-inb-add": true } });
    const title = inventory.query() ? "Ничего не найдено" : "Склад пуст";
    return emptyHtml({ icon: "package", title, action: inventory.mayWrite() && add });
  }

  /** The only way to named equipment for a city that has none. */
  function firstUnitHtml() {
    const { data } = inventory.equipment;
    const link = { label: "+ Завести именную технику", kind: "quiet", marks: { "data-inb-addequip": true } } as const;
    return data && !data.items.length && inventory.mayWrite() && buttonHtml(link);
  }

  function paint(): void {
    const isRead = inventory.stock.data !== undefined;
    const rows = inventory.rows();
    // The category has gone with the last of its rows.
    if (isRead && !rows.some(({ category }) => category === view.category)) Object.assign(view, { category: "all" });
    const { total, visible } = narrowed(inventory);
    groups = new Map();
    patch(elements.inbFilters, isRead ? categoriesHtml(rows, view.category) : html``);
    paintText(elements.inbCount, inventory.query() ? `${visible.length} из ${total}` : "");
    const list = visible.length ? cardsHtml(visible) : emptyListHtml();
    patch(elements.inbList, isRead ? html`${list}${firstUnitHtml()}` : html``);
  }

  function reveal({ kind, id }: RevealTarget): boolean {
    if (kind !== "inventory" || !inventory.find(asText(id))) return false;
    inventory.choose({ mode: "catalog", segment: "stock", category: "all", issue: "all" });
    const card = page.querySelector(`[data-inb-id="${CSS.escape(asText(id))}"]`);
    revealRow(card);
    return card !== null;
  }

  bindActions(host, page, { click: { "inb-filter": (category) => inventory.choose({ category }) } });

  const parts: Part[] = [{ in: "catalog stock", paint, reveal }];
  return {
    parts,
    /** By the id that its card carries as `data-inv-group-detail`. */
    groupOf: (id: string) => groups.get(id),
    offered: { openInventoryDialog() {} },
  };
}
