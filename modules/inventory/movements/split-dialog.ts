// «Разделить комплект»: a body that was entered with its lens becomes two cards, each with its own price.
import type { BundleSplitBody, BundleSplitReply } from "../../../contracts/inventory";
import { findElements } from "../../../lib/dom/elements";
import { paintText } from "../../../lib/dom/paint";
import { SHORTEST_SPLIT_REASON } from "../../../lib/domain/reasons";
import { createFormDialog } from "../../../lib/screen/form-dialog";
import { type Fields, fieldOf } from "../../../lib/screen/form-fields";
import { currencySign } from "../../../lib/screen/money-field";
import type { Inventory, StockRow } from "../context";
import { stockPath } from "../frame/reads";
import { readPrice } from "../price";
import { bundleOf } from "./bundles";

/**
 * What the person fills in. `read` returns it and `send` adds `mode` and `expected`, so neither
 * can come from the form.
 */
type Typed = Pick<BundleSplitBody, "body" | "component" | "reason">;

const REASON = "Разделение корпуса и объектива для точного учёта";

/** As it was typed: the server reads it, and an empty one is unknown, never 0. */
function priceIn(fields: Fields, name: string): string {
  // `readPrice` only judges the text here and its number is dropped. "1 500,5" passes and leaves
  // exactly as typed, "1.500" is refused as ambiguous, and an empty field gives null, which
  // passes.
  const typed = fields.text(name);
  if (readPrice(typed) === undefined) fields.refuse("Цена — число, ноль или больше", name);
  return typed;
}

/**
 * A fixed list of fields instead of the whole row, so local marks such as `isBusy` or
 * `_offlineCurrent` stay out of the request.
 */
function expectedOf({ category, name, qty, status, comment, repair_qty, repair_note, serial, price }: StockRow) {
  return { category, name, qty, status, comment, repair_qty, repair_note, serial, price };
}

/** `done` runs once the row has been split. */
export function createSplitDialog(inventory: Inventory, done: () => void) {
  const { host } = inventory;
  const elements = findElements({
    invSplitDialog: "dialog",
    invSplitForm: "form",
    invSplitName: "element",
  });

  const dialog = createFormDialog<StockRow, Typed>(host, elements.invSplitDialog, {
    fill(row) {
      const currency = host.city.currency();
      const { body, lensName } = bundleOf(row, currency);
      // Shown with a decimal comma: 1500.5 becomes "1500,5", which `readPrice` accepts again. A
      // missing price leaves the field empty.
      const bodyPrice = String(body.price ?? "").replace(".", ",");
      // The keys must equal the names of the form's fields, because the loop below looks each one
      // up by its key.
      const values = { bodyName: body.name, bodyPrice, lensName, lensPrice: "", reason: REASON };
      for (const [name, value] of Object.entries(values)) fieldOf(elements.invSplitForm, name).value = value;
      paintText(elements.invSplitName, row.name);
      for (const unit of elements.invSplitForm.querySelectorAll(".input-unit")) paintText(unit, currencySign(currency));
    },
    read(fields) {
      const body = { name: fields.text("bodyName", "Укажи название"), price: priceIn(fields, "bodyPrice") };
      // `priceIn` lets an empty field through, so the body's price needs this second check. A
      // typed "0" is a non-empty string and passes.
      if (!body.price) fields.refuse("Укажи цену корпуса", "bodyPrice");
      // An empty price turns into null, an unknown price, while "0" is kept as "0" because a
      // non-empty string is truthy.
      const lens = { name: fields.text("lensName", "Укажи название"), price: priceIn(fields, "lensPrice") || null };
      const reason = fields.text("reason");
      // The 5 in the message is written by hand and has to change together with
      // `SHORTEST_SPLIT_REASON`.
      if (reason.length < SHORTEST_SPLIT_REASON) fields.refuse("Причина — не короче 5 символов", "reason");
      return { body, component: lens, reason };
    },
    send(typed, row) {
      const city = host.city.code();
      const body: BundleSplitBody = { mode: "bundle", expected: expectedOf(row), ...typed };
      return inventory.send({
        operation: "inventory.split",
        path: `/api/inventory/${row.id}/split`,
        city,
        entityKey: row.id,
        body,
        // `expected` says what the split was made from; it also knows a row that was split so before.
        current: undefined,
        readPath: stockPath(city),
        title: row.name,
        only: "server",
      });
    },
    success: false,
    done(outcome) {
      // "noop" is an accepted reply too. Only the toast differs; `done` and the reload follow in
      // both cases.
      const isKnown = outcome.kind === "accepted" && (outcome.reply as unknown as BundleSplitReply).outcome === "noop";
      host.toast(isKnown ? "Комплект уже разделён" : "Корпус и объектив разделены", "success");
      done();
      return inventory.reload();
    },
    async present(_failure, { id }) {
      // Undefined when the rows could not be read again, "gone" when the fresh rows no longer hold
      // this id, otherwise the fresh row as the new subject.
      if (!(await inventory.reload())) return undefined;
      const subject = inventory.find(id);
      return subject ? { subject } : "gone";
    },
  });

  return dialog;
}
