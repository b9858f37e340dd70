// «Карточка техники»: a row of the stock, a group of camera bodies or a unit of equipment, with all that can be done to it.
import { findElements } from "../../../lib/dom/elements";
import { paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { bindActions } from "../../../lib/screen/actions";
import { createModal } from "../../../lib/screen/modal";
import type { Inventory, Part, StockRow } from "../context";
import type { createEquipment } from "../equipment";
import type { createStock } from "../stock";
import { doubledSerials } from "../stock/figures";
import { groupDetailHtml, stockDetailHtml, unitDetailHtml } from "./markup";

type Asset =
  | { kind: "stock" | "equipment"; id: string }
  /** The bodies that the group had when it was opened, whatever the list shows by now. */
  | { kind: "group"; ids: readonly string[] };

export type Detail = ReturnType<typeof createDetail>;

export function createDetail(
  inventory: Inventory,
  stock: Pick<ReturnType<typeof createStock>, "groupOf">,
  equipment: Pick<ReturnType<typeof createEquipment>, "find" | "bindUnits" | "isBusy">,
) {
  const { host, page } = inventory;
  const elements = findElements({
    invAssetDetailDialog: "dialog",
    invAssetDetailTitle: "element",
    invAssetDetailBody: "element",
  });
  const { invAssetDetailDialog: dialog } = elements;
  const modal = createModal(host, dialog, {
    closed() {
      shown = undefined;
    },
  });
  let shown: Asset | undefined;

  /** The rows that it shows, as they are now. */
  function rows(): readonly StockRow[] {
    if (!shown || shown.kind === "equipment") return [];
    const ids = shown.kind === "group" ? shown.ids : [shown.id];
    return ids.flatMap((id) => inventory.find(id) ?? []);
  }

  /** Nothing when the asset has gone. */
  function content() {
    if (shown?.kind === "equipment") {
      const unit = equipment.find(shown.id);
      return (
        unit && { title: unit.name || "Техника", body: unitDetailHtml(inventory, unit, equipment.isBusy(unit.id)) }
      );
    }
    const present = rows();
    const [first] = present;
    if (!first) return undefined;
    if (shown?.kind === "stock") return { title: first.name || "Позиция", body: stockDetailHtml(inventory, first) };
    const facts = { inventory, doubled: doubledSerials(inventory.rows()) };
    return { title: first.name || "Камеры", body: groupDetailHtml(facts, present) };
  }

  /** It follows every change: a condition that was refused, or set by a colleague, never stands here as if it were saved. */
  function paint(): void {
    if (!shown) return;
    const now = content();
    if (!now) {
      shown = undefined;
      modal.close();
      return;
    }
    paintText(elements.invAssetDetailTitle, now.title);
    patch(elements.invAssetDetailBody, now.body);
  }

  function open(asset: Asset): void {
    shown = asset;
    paint();
    if (shown) modal.open();
  }

  inventory.bindRows(dialog);
  equipment.bindUnits(dialog);
  bindActions(host, page, {
    click: {
      "inv-detail"(value) {
        const [kind, id = ""] = value.split(":");
        open({ kind: kind === "stock" ? "stock" : "equipment", id });
      },
      "inv-group-detail"(key) {
        const group = stock.groupOf(key);
        if (group) open({ kind: "group", ids: group.items.map(({ id }) => id) });
      },
    },
  });

  const part: Part = { in: "catalog", paint, reset: modal.close };
  return { part, dialog, open, close: modal.close, rows };
}
