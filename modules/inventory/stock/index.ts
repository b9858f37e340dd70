// «Расходники»: the city's stock, as cards on the board or as the classic table.
import type { RevealTarget } from "../../../contracts/screen";
import { findElements } from "../../../lib/dom/elements";
import { html, typed } from "../../../lib/dom/html";
import { paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { globals } from "../../../lib/globals";
import { asText } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { emptyHtml, panelGridHtml } from "../../../lib/screen/look/panels";
import { revealRow } from "../../../lib/screen/reveal";
import type { Inventory, Part, StockRow } from "../context";
import { groupCardHtml, stockCardHtml } from "./cards";
import { createChanges } from "./changes";
import { doubledSerials } from "./figures";
import { categoriesHtml, narrowed } from "./filters";
import { createItemDialog } from "./item-dialog";
import { isGroup, isNew, projected, type SerialGroup } from "./projection";
import { summaryHtml, tableHtml } from "./table";

/**
 * Board and classic table are two views of one narrowed list: `paint` fills the container in use
 * and empties the other. Row buttons and outside callers work through the same `changes`.
 */
export function createStock(inventory: Inventory) {
  const { host, page, view } = inventory;
  const elements = findElements({
    inbFilters: "element",
    inbCount: "element",
    inbList: "element",
    invTable: "element",
  });
  // One instance for the whole screen, because the record of changes under way lives inside it. A
  // second one would not wait for the first, and two changes of a row could overtake each other.
  const changes = createChanges(inventory);
  const openDialog = createItemDialog(inventory);
  // Filled as a side effect of `cardsHtml`, then read by `reveal` and `groupOf`. The keys are
  // places in the list, so they hold only until the next paint.
  let groups = new Map<string, SerialGroup<StockRow>>();

  function cardsHtml(visible: readonly StockRow[]) {
    // Looked for in all rows, not just the visible ones: a serial still counts as doubled when a
    // filter hides one of the pair.
    const facts = { inventory, doubled: doubledSerials(inventory.rows()) };
    return panelGridHtml(
      projected(visible).map((entry, place) => {
        if (!isGroup(entry)) return stockCardHtml(facts, entry);
        // The place counts single cards too: a group that comes third gets `sg-2`, even if it is
        // the first group.
        groups.set(`sg-${place}`, entry);
        return groupCardHtml(facts, entry, `sg-${place}`);
      }),
      280,
    );
  }

  function emptyListHtml() {
    const add = buttonHtml({ label: "Добавить позицию", icon: "plus", marks: { "data-inb-add": true } });
    const title = inventory.search.query() ? "Ничего не найдено" : "Склад пуст";
    return emptyHtml({ icon: "package", title, action: inventory.mayAdd() && add });
  }

  function classicHtml(rows: readonly StockRow[], visible: readonly StockRow[]) {
    const query = inventory.search.query();
    const note = query ? html`Ничего не найдено по запросу «${typed(query)}».` : "Пока пусто — добавь технику.";
    return html`${summaryHtml(rows, host.city.title())}${visible.length ? tableHtml(inventory, visible) : emptyHtml({ icon: "package", title: note })}`;
  }

  /** The only way to named equipment for a city that has none. */
  function firstUnitHtml() {
    // Until the equipment has been read `data` is empty, and no button is offered on a mere guess
    // that the city has none.
    const { data } = inventory.equipment;
    const link = { label: "+ Завести именную технику", kind: "quiet", marks: { "data-inb-addequip": true } } as const;
    return data && !data.items.length && inventory.mayAdd() && buttonHtml(link);
  }

  function paint(): void {
    // Before the first read both containers stay blank instead of claiming an empty stock, and the
    // chosen category is kept although no row matches it yet.
    const isRead = inventory.stock.data !== undefined;
    const rows = inventory.rows();
    // The category has gone with the last of its rows.
    if (isRead && !rows.some(({ category }) => category === view.category)) Object.assign(view, { category: "all" });
    // Has to follow the reset above, since `narrowed` reads `view.category`.
    const { total, visible } = narrowed(inventory);
    groups = new Map();
    elements.inbFilters.classList.toggle("folds", view.category === "all");
    patch(elements.inbFilters, isRead ? categoriesHtml(rows, view.category) : html``);
    // The total already respects category and missing data: 3 hits among 12 lenses read «3 из 12»,
    // whatever else is in stock.
    paintText(elements.inbCount, inventory.search.query() ? `${visible.length} из ${total}` : "");
    // A function, so that the classic table neither builds cards nor fills `groups`.
    const cards = () => html`${visible.length ? cardsHtml(visible) : emptyListHtml()}${firstUnitHtml()}`;
    patch(elements.inbList, isRead && view.isBoard ? cards() : html``);
    patch(elements.invTable, isRead && !view.isBoard ? classicHtml(rows, visible) : html``);
    if (view.isBoard) return;
    globals.layoutSweep("inventory");
    void globals.sweepTableColumns();
  }

  // Search and filters are cleared first, as either could hide the row. `groups` and the page are
  // read right after `choose`, so the card is found only if it has been painted by then.
  function reveal({ kind, id, text }: RevealTarget): boolean {
    const isSearch = kind === "search";
    if (!isSearch && (kind !== "inventory" || !inventory.find(asText(id)))) return false;
    if (!isSearch) inventory.search.clear();
    inventory.choose({ mode: "catalog", segment: "stock", category: "all", issue: "all" });
    if (isSearch) return inventory.search.open(text);
    // A row inside a group is reached through the card of its group.
    const group = [...groups].find(([, { items }]) => items.some((item) => item.id === asText(id)));
    const card = group
      ? page.querySelector(`[data-inb-group="${group[0]}"]`)
      : page.querySelector(`[data-inb-id="${CSS.escape(asText(id))}"]`);
    revealRow(card);
    return card !== null;
  }

  // `openDialog` is wrapped so that no click argument reaches it and passes for a row to edit.
  bindActions(host, page, {
    click: {
      "inb-filter": (category) => inventory.choose({ category }),
      "inb-add": () => openDialog(),
    },
  });

  const actions: Part["actions"] = {
    "qty-dec": (row) => changes.adjust(row, -1),
    "qty-inc": (row) => changes.adjust(row, 1),
    status: changes.chooseStatus,
    // Unlike the quantity buttons, which queue by themselves, the form waits for a change under
    // way and opens on the row as that left it.
    edit: (row) => changes.afterwards(row, openDialog),
    delete: (row) => changes.afterwards(row, changes.writeOff),
    assign: ({ name }) => globals.openTaskDialogWith({ descr: `Инвентарь: ${name}` }),
  };
  const parts: Part[] = [{ in: "catalog stock", paint, reveal, actions }];
  return {
    parts,
    /** By the id that its card carries as `data-inv-group-detail`. */
    groupOf: (id: string) => groups.get(id),
    /** Every row on the board, also those inside a group. */
    visible: () => narrowed(inventory).visible.filter((row) => !isNew(row)),
    changes,
    offered: { openInventoryDialog: () => openDialog() },
  };
}
