// A unit as a form: a new one, or one that is there.
import type { EquipmentBody, InventoryUnit } from "../../../contracts/inventory";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { arrivedSince } from "../../../lib/domain/arrived";
import { EQUIP_KINDS, EQUIP_STATUSES } from "../../../lib/domain/stock-tables";
import { newClientKey } from "../../../lib/net/client-key";
import { asText } from "../../../lib/parse";
import { createCommand } from "../../../lib/screen/command";
import { createFormDialog } from "../../../lib/screen/form-dialog";
import { fieldOf } from "../../../lib/screen/form-fields";
import { currencySign } from "../../../lib/screen/money-field";
import type { Inventory } from "../context";
import { readPrice } from "../price";

interface Subject {
  city: string;
  /** Of a new unit, for as long as the dialog is open: after a lost reply it is neither added twice nor taken for the next. */
  key?: string;
  /** As the fields were filled: after a conflict, the colleague's version. */
  unit?: InventoryUnit;
  /** The ids that were there when it was opened. */
  known: readonly string[];
  /** What is known of a piece that lies in the stock, and is issued once it has a card of its own. */
  fromStock?: Partial<Typed>;
  /** Under which name a new unit was first sent without an answer. */
  lostName?: string;
}

const NEW = { name: "", kind: "camera", serial: "", cost: 0, status: "in_stock", note: "" };
type Typed = typeof NEW;

/** These are reached by «Выдать» and «Списать», which ask to whom and why. */
const NOT_CHOSEN = ["issued", "written_off"];

const optionsHtml = (choices: readonly { code: string; label: string }[]) =>
  html`${choices.map(({ code, label }) => html`<option value="${code}">${label}</option>`)}`;

export function createUnitDialog(
  inventory: Inventory,
  issue: (id: string) => void,
): (unit?: InventoryUnit, fromStock?: Partial<Typed>) => void {
  const { host, equipment } = inventory;
  const elements = findElements({
    equipmentDialog: "dialog",
    equipmentForm: "form",
    equipmentDialogTitle: "element",
    equipKind: "select",
    equipStatus: "select",
    equipStatusField: "element",
    equipCostUnit: "element",
    equipSubmit: "button",
  });
  const command = createCommand(host, { failure: "Ошибка" });
  patch(elements.equipKind, optionsHtml(EQUIP_KINDS));

  const dialog = createFormDialog<Subject, Typed>(host, elements.equipmentDialog, {
    fill({ unit, fromStock }) {
      const { name, kind, serial, cost, status, note } = unit ?? { ...NEW, ...fromStock };
      const offered = EQUIP_STATUSES.filter(({ code }) => code === status || !NOT_CHOSEN.includes(code));
      patch(elements.equipStatus, optionsHtml(offered));
      elements.equipStatusField.hidden = !unit;
      const values = { name, kind, serial, cost: cost ? String(cost).replace(".", ",") : "", status, note };
      for (const [field, value] of Object.entries(values)) fieldOf(elements.equipmentForm, field).value = value;
      const title = fromStock ? "Выдать фотографу" : unit ? "Единица техники" : "Новая единица техники";
      paintText(elements.equipmentDialogTitle, title);
      paintText(elements.equipSubmit, fromStock ? "Дальше" : "Сохранить");
      paintText(elements.equipCostUnit, currencySign(host.city.currency()));
    },
    read(fields) {
      const name = fields.text("name", "Название обязательно");
      const cost = readPrice(fields.text("cost"));
      if (cost === undefined) return fields.refuse("Стоимость — число без минуса", "cost");
      const [kind, serial, status, note] = ["kind", "serial", "status", "note"].map((field) => fields.text(field));
      return { ...NEW, name, kind, serial, cost: cost ?? 0, status, note } as Typed;
    },
    send({ status, ...typed }, { city, key, unit }) {
      // A status that nobody has chosen is not sent: «Выдать» and «Списать» have set some that an edit may not.
      const own = Object.entries({ status, ...typed }).filter(
        ([field, value]) => value !== unit?.[field as keyof Typed],
      );
      const known = unit && { id: unit.id, revision: unit.revision, ...Object.fromEntries(own) };
      const body: EquipmentBody = { city, ...(known ?? typed) };
      return command.send({ path: "/api/equipment", body, about: unit?.id, key });
    },
    success: "Единица сохранена",
    async done(outcome, _submission, { fromStock }) {
      await inventory.reload();
      if (fromStock && outcome.kind === "accepted") issue(asText(outcome.reply.id));
    },
    failed({ kind }, { isLate, values }) {
      const { subject } = dialog;
      if (kind === "unanswered" && !isLate && subject && !subject.unit)
        dialog.adopt({ lostName: values.name, ...subject });
    },
    async present(_failure, subject) {
      if (!(await inventory.reload())) return undefined;
      const items = equipment.data?.items ?? [];
      const { unit: old, known, lostName } = subject;
      // A new one has arrived as it was first sent, so the next press corrects it.
      const unit = old ? items.find(({ id }) => id === old.id) : arrivedSince(known, items, lostName);
      if (unit) return { subject: { ...subject, key: undefined, unit } };
      return old && "gone";
    },
  });

  return (unit, fromStock) => {
    const known = equipment.data?.items.map(({ id }) => id) ?? [];
    dialog.open({ city: host.city.code(), key: unit ? undefined : newClientKey(), unit, fromStock, known });
    fieldOf(elements.equipmentForm, "name").focus();
  };
}
