// Serials, splits and moves: what keeps every camera body apart, and in the city where it is.
import type { UnitSplitReply } from "../../../contracts/inventory";
import { bindActions } from "../../../lib/screen/actions";
import type { Inventory, Part, StockRow } from "../context";
import type { Detail } from "../detail";
import { stockPath } from "../frame/reads";
import type { createStock } from "../stock";
import { createMoveDialog } from "./move-dialog";
import { createSerials } from "./serials";
import { createSplitDialog } from "./split-dialog";
import "./movements.css";

/**
 * Serial, split and move are handed out as row actions; the move of a whole serial group is bound
 * to the detail dialog instead, since it needs all the rows shown there.
 */
export function createMovements(
  inventory: Inventory,
  { changes }: Pick<ReturnType<typeof createStock>, "changes">,
  detail: Pick<Detail, "dialog" | "rows" | "close">,
): Part {
  const { host } = inventory;
  const moveDialog = createMoveDialog(inventory);
  const splitDialog = createSplitDialog(inventory, detail.close);

  /** A row of three bodies becomes three rows, each ready for its own serial. */
  async function splitUnits({ id, name, qty }: StockRow, control: HTMLElement): Promise<void> {
    if (qty < 2) return host.toast("Разбивать нечего — меньше двух единиц", "info");
    // Taken before the first wait, so that an answer given after the view has changed splits
    // nothing.
    const isSameView = host.capture();
    const question = `Разбить «${name}» на ${qty} отдельных единиц? У каждой будет своя строка со своим серийником. Действие необратимо.`;
    if (!(await host.confirm(question)) || !isSameView()) return;
    // The row may have changed while the question was open. If it asked about 3 and the row now
    // holds 2, the consent no longer fits and nothing is sent.
    const row = inventory.find(id);
    if (row?.qty !== qty || row.isBusy) return;
    const city = host.city.code();
    const outcome = await inventory.send({
      operation: "inventory.split",
      path: `/api/inventory/${id}/split`,
      city,
      entityKey: id,
      title: name,
      current: row._offlineCurrent,
      readPath: stockPath(city),
      body: {},
      only: "server",
      control,
    });
    if (!isSameView() || outcome.kind === "ignored") return;
    // Without an answer the fresh list decides: a row of several that now holds exactly 1 has been
    // split. If the reload fails too, nothing is proved and the split is reported as not done.
    const isRead = outcome.kind === "unanswered" && (await inventory.reload());
    // It may have arrived all the same.
    const hasArrived = isRead && inventory.find(id)?.qty === 1;
    if (outcome.kind === "accepted" || hasArrived) {
      // With no count in the reply it follows from the row: 3 pieces make 2 new rows.
      const { created = qty - 1 } = outcome.reply as Partial<UnitSplitReply>;
      host.toast(`Разбито на единицы (+${created}). Впиши серийник на каждой.`, "info");
    } else if (outcome.kind === "unanswered") host.toast("Нет связи — не разбито", "error");
    else if ("message" in outcome) host.toast(outcome.message, "error");
    // Skipped when the list was just read to settle a missing answer.
    if (!isRead) await inventory.reload();
  }

  bindActions(host, detail.dialog, { click: { "inv-group-move": () => moveDialog.open(detail.rows()) } });

  return {
    in: "catalog",
    reset() {
      moveDialog.close();
      splitDialog.close();
    },
    actions: {
      serial: createSerials(inventory, changes),
      split: splitUnits,
      "split-bundle": (row) => void splitDialog.open(row),
      // The dialog opens on the row handed to the callback, not on the one that was clicked.
      move: (row) => changes.afterwards(row, (present) => moveDialog.open([present])),
    },
  };
}
