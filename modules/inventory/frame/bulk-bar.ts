// What is picked while rows are being selected, and what can be done with all of it at once.
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { INV_STATUSES } from "../../../lib/domain/stock-tables";
import { mayGiveTasks } from "../../../lib/domain/task-rights";
import { bulkBarHtml } from "../../../lib/screen/look/board";
import { buttonHtml } from "../../../lib/screen/look/controls";
import type { Inventory, Part } from "../context";

export function createBulkBar(inventory: Inventory): Part {
  const { host, view } = inventory;
  const { invBulkBar } = findElements({ invBulkBar: "element" });

  /** A repair needs its own answers for each row, so it is not offered. */
  function statusHtml(disabled: boolean) {
    const offered = INV_STATUSES.filter(({ code }) => code !== "repair");
    return html`<select class="input" aria-label="Статус" data-inv-bulk-status ${disabled && "disabled"}>
      <option value="">Не менять</option>${offered.map(({ code, label }) => html`<option value="${code}">${label}</option>`)}
    </select>`;
  }

  return {
    in: "catalog",
    paint() {
      const { isSelecting, isBoard, selected, segment } = view;
      const disabled = selected.size === 0;
      const button = (label: string, mark: string, isOff = disabled) =>
        buttonHtml({ label, isSmall: true, marks: { [mark]: true, disabled: isOff } });
      const actions = [
        button("Выбрать всё", "data-inv-select-all", false),
        mayGiveTasks(host.state) && button("Поручить", "data-inv-bulk-task"),
        segment === "stock" && inventory.mayWrite() && statusHtml(disabled),
        button("Снять выбор", "data-inv-select-clear"),
      ];
      const title = html`<span>Выбрано:</span> ${selected.size}`;
      patch(invBulkBar, isSelecting && isBoard ? bulkBarHtml({ title, actions }) : html``);
    },
  };
}
