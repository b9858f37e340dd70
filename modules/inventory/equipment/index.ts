// «Именная техника»: single pieces that people take home, as cards on the board or as the classic table.
import type { InventoryUnit } from "../../../contracts/inventory";
import type { RevealTarget } from "../../../contracts/screen";
import { findElements } from "../../../lib/dom/elements";
import { html, typed } from "../../../lib/dom/html";
import { paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { EQUIP_KINDS, EQUIP_STATUSES } from "../../../lib/domain/stock-tables";
import { globals } from "../../../lib/globals";
import { asText } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { buttonHtml, type Choice, pillsHtml } from "../../../lib/screen/look/controls";
import { emptyHtml, panelGridHtml } from "../../../lib/screen/look/panels";
import { revealRow } from "../../../lib/screen/reveal";
import type { Inventory, Part } from "../context";
import { unitCardHtml } from "./cards";
import { createChanges } from "./changes";
import { createIssueDialog } from "./issue-dialog";
import { summaryHtml, tableHtml } from "./table";
import { createUnitDialog } from "./unit-dialog";
import { filtered, found } from "./units";
import "./equipment.css";

/**
 * Filters live here, the units in inventory.equipment.data and the query in inventory.search;
 * paint derives the whole view from these three. The dialogs and changes.ts get the same
 * inventory, and what is returned lets other parts find units and bind their buttons.
 */
export function createEquipment(inventory: Inventory) {
  const { host, page, view } = inventory;
  const elements = findElements({
    inbFilters: "element",
    inbCount: "element",
    inbEquipment: "element",
    equipTable: "element",
  });
  // "all" means no restriction, as filtered() reads it. The object is mutated in place by choose,
  // showAll and paint, so the closures here see the same choice.
  const filters = { kind: "all", status: "all" };
  const changes = createChanges(inventory);
  const openIssue = createIssueDialog(inventory, changes.issue);
  // The form hands over an id, not a unit, since the list has been reloaded by then. The unit is
  // looked up afresh, and if it is not in the list no issue dialog opens.
  const openDialog = createUnitDialog(inventory, (id) => {
    const unit = find(id);
    if (unit) openIssue(unit);
  });

  // Reads the data at every call, so a reload is seen at once. Before the first read it gives an
  // empty list, which looks like having no units; paint therefore tests for undefined itself.
  const units = () => inventory.equipment.data?.items ?? [];
  const find = (id: string) => units().find((unit) => unit.id === id);

  /** Only the codes that some unit has; on the board without their counts. */
  function pills(
    member: "kind" | "status",
    label: string,
    all: string,
    table: readonly { code: string; label: string }[],
  ) {
    // Counts run over all units, not over the filtered ones. With 3 cameras of which 1 is issued,
    // the camera pill says 3 even while "issued" is chosen.
    const countOf = (code: string) => units().filter((unit) => unit[member] === code).length;
    const choice = (value: string, name: string, count: number): Choice => ({
      value,
      label: name,
      count: view.isBoard ? undefined : String(count),
    });
    // A count of 0 is falsy and drops the code from the row.
    const present = table.filter(({ code }) => countOf(code));
    const choices = [
      choice("all", all, units().length),
      ...present.map(({ code, label: name }) => choice(code, name, countOf(code))),
    ];
    return present.length > 0 && pillsHtml({ label, mark: `data-equip-${member}`, chosen: filters[member], choices });
  }

  function filtersHtml() {
    return html`<div class="toolbar inv-unit-filters">
      ${pills("kind", "Тип", "Все типы", EQUIP_KINDS)}
      ${pills("status", "Статус", view.isBoard ? "Любой статус" : "Все", EQUIP_STATUSES)}</div>`;
  }

  // The search works on what the pills leave, which is also the total that paint names beside the
  // number found.
  const visible = () => found(filtered(units(), filters), inventory.search.query());

  function cardsHtml(shown: readonly InventoryUnit[]) {
    if (shown.length)
      return panelGridHtml(
        shown.map((unit) => unitCardHtml(inventory, unit, changes.isBusy(unit.id))),
        280,
      );
    const add = buttonHtml({ label: "Добавить единицу", icon: "plus", marks: { "data-inb-addequip": true } });
    const title = inventory.search.query() ? "Ничего не найдено" : "Единиц техники нет";
    return emptyHtml({ icon: "package", title, action: inventory.mayAdd() && add });
  }

  function classicHtml(shown: readonly InventoryUnit[]) {
    const query = inventory.search.query();
    const title = query
      ? html`Ничего не найдено по запросу «${typed(query)}».`
      : "Пока пусто — добавь технику под выдачу.";
    const table = () => tableHtml(shown, { mayWrite: inventory.mayWrite(), isBusy: changes.isBusy });
    return html`${summaryHtml(units(), host.city.title())}${shown.length ? table() : emptyHtml({ icon: "package", title })}`;
  }

  function paint(): void {
    // Until the data is there both views stay blank instead of claiming that nothing exists, and a
    // chosen filter is not reset merely because the list is still empty.
    const isRead = inventory.equipment.data !== undefined;
    // A code goes with the last unit that had it.
    for (const member of ["kind", "status"] as const)
      if (isRead && !units().some((unit) => unit[member] === filters[member])) filters[member] = "all";
    const shown = visible();
    elements.inbFilters.classList.toggle("folds", filters.kind === "all" && filters.status === "all");
    patch(elements.inbFilters, units().length ? filtersHtml() : html``);
    // With a query, 3 hits among 8 units that pass the pills read «3 из 8»; without one the text
    // is cleared.
    paintText(
      elements.inbCount,
      inventory.search.query() ? `${shown.length} из ${filtered(units(), filters).length}` : "",
    );
    // The view not in use is emptied, so a unit is not drawn here both as a card and as a row, and
    // a lookup by data-inb-id in reveal does not meet a stale twin.
    patch(elements.inbEquipment, isRead && view.isBoard ? cardsHtml(shown) : html``);
    patch(elements.equipTable, isRead && !view.isBoard ? classicHtml(shown) : html``);
    // The two layout calls below serve the classic table, so the board stops here.
    if (view.isBoard) return;
    globals.layoutSweep("inventory");
    void globals.sweepTableColumns();
  }

  // Looks for the unit among all units first and changes nothing if it is absent. Then filters and
  // search are cleared and the segment is switched before the row is sought, since a filtered-out
  // unit has no element to scroll to.
  function reveal({ kind, id }: RevealTarget): boolean {
    const unit = ["inventory", "equipment"].includes(kind) ? find(asText(id)) : undefined;
    if (!unit) return false;
    showAll();
    inventory.search.clear();
    inventory.choose({ mode: "catalog", segment: "equipment" });
    // The id goes into a selector, so characters such as quotes have to be escaped.
    const row = page.querySelector(`[data-inb-id="${CSS.escape(unit.id)}"]`);
    revealRow(row);
    return row !== null;
  }

  // Does not repaint; that is left to whoever calls it.
  function showAll(): void {
    Object.assign(filters, { kind: "all", status: "all" });
  }

  function choose(change: Partial<typeof filters>): void {
    Object.assign(filters, change);
    inventory.repaint();
  }

  const actions: Readonly<Record<string, (unit: InventoryUnit) => unknown>> = {
    edit: (unit) => openDialog(unit),
    issue: openIssue,
    return: changes.takeBack,
    delete: changes.writeOff,
  };

  // A button names just the action; the unit comes from the nearest ancestor with data-inb-id.
  // Without such an ancestor, or with an action missing from the table above, nothing is called.
  function act(action: string, control: HTMLElement): unknown {
    const unit = find(control.closest<HTMLElement>("[data-inb-id]")?.dataset.inbId ?? "");
    return unit && actions[action]?.(unit);
  }

  /** Makes the buttons of units work in a dialog of their own, as they do in the page. */
  const bindUnits = (root: HTMLElement) => bindActions(host, root, { click: { "equip-action": act } });

  bindUnits(page);
  bindActions(host, page, {
    click: {
      "equip-kind": (kind) => choose({ kind }),
      "equip-status": (status) => choose({ status }),
      "inb-addequip": () => openDialog(),
    },
  });

  const part: Part = {
    in: "catalog equipment",
    paint,
    reveal,
    reset: showAll,
    actions: {
      // No unit is passed, so the form opens for a new one with these values filled in. A missing
      // price becomes 0, which the form shows as an empty cost field.
      issue: ({ name, serial, price }) => openDialog(undefined, { name, serial, cost: price ?? 0 }),
    },
  };
  return { part, find, visible, bindUnits, isBusy: changes.isBusy };
}
