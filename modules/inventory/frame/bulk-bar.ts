// What is picked while rows are being selected, and what can be done with all of it at once.
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { showDrawnValue } from "../../../lib/dom/patch-fields";
import { INV_STATUSES } from "../../../lib/domain/stock-tables";
import { mayGiveTasks } from "../../../lib/domain/task-rights";
import { globals } from "../../../lib/globals";
import { bindActions } from "../../../lib/screen/actions";
import { tellEnding } from "../../../lib/screen/ending";
import type { Field } from "../../../lib/screen/form-fields";
import { bulkBarHtml } from "../../../lib/screen/look/board";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { isFailed } from "../../../lib/screen/outcome";
import { pluralize } from "../../../lib/text";
import type { Inventory, Part } from "../context";
import type { createEquipment } from "../equipment";
import type { createStock } from "../stock";

export function createBulkBar(
  inventory: Inventory,
  stock: Pick<ReturnType<typeof createStock>, "changes" | "groupOf" | "visible">,
  equipment: Pick<ReturnType<typeof createEquipment>, "visible">,
): Part {
  const { host, page, view } = inventory;
  const { invBulkBar } = findElements({ invBulkBar: "element" });

  // Looks at `view.selected` on every call rather than holding the set, since `pick` hands over a
  // new one. Stock rows and equipment units share that set.
  const isPicked = ({ id }: { id: string }) => view.selected.has(id);
  const pickedRows = () => inventory.rows().filter(isPicked);
  const pickedUnits = () => inventory.equipment.data?.items.filter(isPicked) ?? [];

  function pick(ids: readonly string[], isOn: boolean): void {
    // Works on a copy and leaves the change to `inventory.choose`, so the current set is not
    // altered behind its back. An id already in the wanted state changes nothing.
    const selected = new Set(view.selected);
    for (const id of ids) isOn ? selected.add(id) : selected.delete(id);
    inventory.choose({ selected });
  }

  function pickGroup(key: string): void {
    const ids = stock.groupOf(key)?.items.map(({ id }) => id) ?? [];
    // With two of three rows picked, the first press picks all three and the next one lets all go.
    // An unknown key gives no ids; `every` is then true and no pick changes.
    pick(ids, !ids.every((id) => view.selected.has(id)));
  }

  function giveTask(): void {
    const names = [...pickedRows(), ...pickedUnits()].map(({ name }) => name);
    if (names.length) void globals.openTaskDialogWith({ descr: `Инвентаризация: ${names.join(", ")}` });
  }

  /** One after the other. What failed is not counted, and its reason stays in sight. */
  async function setStatus(code: string, control: Field): Promise<void> {
    // The ids are fixed at the start, so changing the selection during the run neither adds nor
    // drops rows.
    const ids = pickedRows().map(({ id }) => id);
    const isSameView = host.capture();
    let saved = 0;
    const queued: string[] = [];
    let problem = "";
    for (const id of code ? ids : []) {
      // Looked up anew each time, because the saves before it may have changed the rows. Once the
      // view has changed no row is given, so the remaining ids are passed over.
      const row = isSameView() ? inventory.find(id) : undefined;
      const outcome = row && (await stock.changes.setStatus(row, code));
      if (!outcome || outcome.kind === "ignored") continue;
      // The first reason is kept, later ones are dropped. With 5 rows, one failed and one ignored,
      // `saved` ends at 3; a queued change counts in it as well.
      if (isFailed(outcome)) problem ||= outcome.message;
      else saved++;
      if (outcome.kind === "queued") queued.push(outcome.key);
    }
    showDrawnValue(control);
    const result = `Статус обновлён у ${saved} ${pluralize(saved, "позиции", "позиций", "позиций")}`;
    // One message at most: a failure outranks the rest, then queued changes are followed by their
    // keys, and a plain success comes last. If nothing was saved or failed, nothing is said.
    if (problem) host.toast(saved ? `${problem} · ${result}` : problem, "error");
    else if (queued.length) void tellEnding(host, queued, { done: result, waits: `${result} · ожидает отправки` });
    else if (saved) host.toast(result, "success");
  }

  /** A repair needs its own answers for each row, so it is not offered. */
  function statusHtml(disabled: boolean) {
    const offered = INV_STATUSES.filter(({ code }) => code !== "repair");
    return html`<select class="input" aria-label="Статус" data-inv-bulk-status ${disabled && "disabled"}>
      <option value="">Не менять</option>${offered.map(({ code, label }) => html`<option value="${code}">${label}</option>`)}
    </select>`;
  }

  bindActions(host, page, {
    click: {
      "inv-select": (id) => pick([id], !view.selected.has(id)),
      "inv-select-group": pickGroup,
      "inv-select-all"() {
        // Adds what is visible in the present segment; picks made earlier, also in the other
        // segment, stay.
        const shown = view.segment === "stock" ? stock.visible() : equipment.visible();
        pick(
          shown.map(({ id }) => id),
          true,
        );
      },
      "inv-select-clear": () => inventory.choose({ selected: new Set() }),
      "inv-bulk-task": giveTask,
    },
    change: { "inv-bulk-status": (_, control) => setStatus(control.value, control) },
  });

  return {
    in: "catalog",
    paint() {
      const { isSelecting, isBoard, segment } = view;
      // Rows are counted apart because the status applies to them alone: with just units picked
      // the count is above zero but the select is disabled.
      const rows = pickedRows().length;
      const count = rows + pickedUnits().length;
      const button = (label: string, mark: string, disabled = !count) =>
        buttonHtml({ label, isSmall: true, marks: { [mark]: true, disabled } });
      const actions = [
        button("Выбрать всё", "data-inv-select-all", false),
        mayGiveTasks(host.state) && button("Поручить", "data-inv-bulk-task"),
        segment === "stock" && inventory.mayWrite() && statusHtml(!rows),
        // On phones the view bar's own «Готово» is folded.
        count ? button("Снять выбор", "data-inv-select-clear") : button("Готово", "data-inv-selecting", false),
      ];
      const title = html`<span>Выбрано:</span> ${count}`;
      // Outside the board or with selecting off, the bar is emptied.
      patch(invBulkBar, isSelecting && isBoard ? bulkBarHtml({ title, actions }) : html``);
    },
  };
}
