// A row as a form: a new one, or one that is there.
import type { StockBody } from "../../../contracts/inventory";
import type { OutboxEntry } from "../../../contracts/outbox";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { arrivedSince } from "../../../lib/domain/arrived";
import { INV_CATEGORIES, INV_STATUSES } from "../../../lib/domain/stock-tables";
import { newClientKey } from "../../../lib/net/client-key";
import { asRecord } from "../../../lib/parse";
import { writeKeyOf } from "../../../lib/screen/follow";
import { createFormDialog } from "../../../lib/screen/form-dialog";
import { fieldOf } from "../../../lib/screen/form-fields";
import { currencySign } from "../../../lib/screen/money-field";
import { report } from "../../../lib/screen/outcome";
import { changeIn } from "../../../lib/screen/theirs";
import type { Inventory, StockRow } from "../context";
import { stockPath } from "../frame/reads";
import { priceText, readPrice } from "../price";

interface Typed {
  name: string;
  category: string;
  qty: string;
  status: string;
  comment: string;
  price: number | null;
}

interface Subject {
  city: string;
  /** Of a new row, for as long as the dialog is open: after a lost reply it is neither added twice nor taken for the next. */
  key?: string;
  /** As the fields were filled: after a conflict, the colleague's version. */
  row?: StockRow;
  /** The ids that were there when it was opened. */
  known: readonly string[];
  /** Under which name a new row was first sent without an answer. */
  lostName?: string;
  /** How many are repaired, and where, has no field here. Refused with the text that is back, it is sent again with that. */
  repair?: object;
}

const NEW: Typed = { name: "", category: "camera", qty: "1", status: "working", comment: "", price: null };

const typedOf = (row: StockRow | undefined): Typed => (row ? { ...row, qty: String(row.qty) } : NEW);

export function createItemDialog(inventory: Inventory): (row?: StockRow) => void {
  const { host } = inventory;
  const elements = findElements({
    inventoryDialog: "dialog",
    inventoryForm: "form",
    inventoryDialogTitle: "element",
    invCategory: "select",
    invStatus: "select",
    invPriceUnit: "element",
  });
  /** A repeated save of the same quantity does not ask again, and so stays the same intent. */
  let explained: { qty: string; loss: Pick<StockBody, "reason" | "proof"> } | undefined;

  for (const [select, choices] of [
    [elements.invCategory, INV_CATEGORIES],
    [elements.invStatus, INV_STATUSES],
  ] as const)
    patch(select, html`${choices.map(({ code, label }) => html`<option value="${code}">${label}</option>`)}`);

  /** Everything else in the form may wait on the device. */
  const priceWaits = (known: number | null) =>
    known === null
      ? "Без сети не сохраняется только цена. Оставь её пустой, остальное сохранится сейчас"
      : `Без сети не сохраняется только цена. Верни ${priceText(known, host)}, остальное сохранится сейчас`;

  async function lossOf(row: StockRow, qty: string) {
    if (Number(qty) >= row.qty) return {};
    if (explained?.qty !== qty) {
      const loss = await host.danger({
        title: "Уменьшить количество?",
        detail: `${row.name}: ${row.qty} → ${qty}. Укажи, куда делись единицы.`,
        okText: "Сохранить уменьшение",
      });
      explained = loss ? { qty, loss } : undefined;
    }
    return explained?.loss;
  }

  function show(typed: object): void {
    for (const [name, value] of Object.entries(typed).filter(([name]) => name in NEW))
      fieldOf(elements.inventoryForm, name).value = String(value ?? "").replace(".", name === "price" ? "," : ".");
  }

  const dialog = createFormDialog<Subject, Typed>(host, elements.inventoryDialog, {
    fill({ row }) {
      explained = undefined;
      show(typedOf(row));
      paintText(elements.inventoryDialogTitle, row ? "Позиция склада" : "Новая позиция");
      paintText(elements.invPriceUnit, currencySign(host.city.currency()));
    },
    read(fields, { row }) {
      const name = fields.text("name", "Укажи название");
      const qty = fields.text("qty");
      if (!/^\d+$/.test(qty)) fields.refuse("Количество — целое число, ноль или больше", "qty");
      const price = readPrice(fields.text("price"));
      const isInRoubles = host.city.currency() === "RUB";
      const priceRule = isInRoubles ? "Цена — число в рублях, без минуса" : "Цена — число, ноль или больше";
      if (price === undefined) return fields.refuse(priceRule, "price");
      const known = row?.price ?? null;
      if (price !== known && !navigator.onLine) return fields.refuse(priceWaits(known), "price");
      const [category, status, comment] = [fields.text("category"), fields.text("status"), fields.text("comment")];
      return { name, category, qty, status, comment, price };
    },
    async send({ name, category, qty, status, comment, price }, { city, key, row, repair }) {
      const loss = row ? await lossOf(row, qty) : {};
      const more = { ...(status === "repair" && repair), ...loss };
      return (
        loss &&
        inventory.send({
          operation: "inventory.upsert",
          path: "/api/inventory",
          city,
          title: name,
          key,
          body: { city, ...(row && { id: row.id }), name, category, qty, status, comment, price, ...more },
          current: row ? row._offlineCurrent : inventory.stock.data?.offlineCurrent,
          entityKey: row?.id ?? `inventory:${city}`,
          readPath: stockPath(city),
          only: price === (row?.price ?? null) ? undefined : "server",
        })
      );
    },
    success: false,
    done(outcome) {
      report(host, outcome, "Позиция сохранена", "Позиция сохранена на устройстве · ожидает отправки");
      return inventory.reload();
    },
    failed({ kind }, { isLate, values }) {
      const { subject } = dialog;
      if (kind !== "conflict") void inventory.reload();
      if (kind === "unanswered" && !isLate && subject && !subject.row)
        dialog.adopt({ lostName: values.name, ...subject });
    },
    async present(_failure, subject) {
      if (!(await inventory.reload())) return undefined;
      const { row: old, known, lostName } = subject;
      // A new one has arrived as it was first sent, so the next press corrects it.
      const row = old ? inventory.find(old.id) : arrivedSince(known, inventory.rows(), lostName);
      if (row) return { subject: { ...subject, key: undefined, row } };
      return old && "gone";
    },
  });

  /**
   * What the server refused after it had waited on the device comes back beside the colleague's values. The outbox itself is
   * asked: the next save takes the refused one away, and the list may hear of it seconds later.
   */
  async function resumeRefused(subject: Subject, row: StockRow): Promise<void> {
    const isIt = ({ status, body }: OutboxEntry) =>
      status === "failed" && body.offlineOperation === "inventory.upsert" && body.entityKey === row.id;
    const refused = (await globalThis.TarkelPWA?.queuedEntries().catch(() => []))?.filter(isIt) ?? [];
    // Each save carries the whole row, as the ones before it have left that.
    const newest = refused.at(-1);
    if (!newest || dialog.subject !== subject || dialog.isDirty()) return;
    const { body, conflict } = newest;
    const before = { ...subject, row: { ...row, ...asRecord(body.expectedCurrent) } };
    // Until then the list still lays the refused values over the server's.
    const present = inventory.stock.data?.items.find(({ id }) => id === row.id);
    const { repair_qty, repair_note } = body;
    const isOwnRepair = body.status === "repair" && present?.status !== "repair";
    const repair = isOwnRepair ? { repair_qty, repair_note } : undefined;
    const now = { ...subject, row: { ...row, ...present }, repair };
    const key = refused.map((entry) => writeKeyOf(entry.body));
    dialog.resume({ ...changeIn(asRecord(conflict)), key, before, type: () => show(body), now });
  }

  return (row) => {
    const known = inventory.rows().map(({ id }) => id);
    const subject = { city: host.city.code(), key: row ? undefined : newClientKey(), row, known };
    if (!dialog.open(subject)) return;
    fieldOf(elements.inventoryForm, "name").focus();
    if (row) void resumeRefused(subject, row);
  };
}
