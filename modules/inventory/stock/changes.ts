// What a person does to one row: quantity, condition, write-off. Board, details and the classic table share it.
import type { InventoryItem, LossReason, StockBody } from "../../../contracts/inventory";
import { hand } from "../../../lib/dom/hands";
import { showDrawnValue } from "../../../lib/dom/patch-fields";
import { INV_STATUS_MAP } from "../../../lib/domain/stock-tables";
import { asRecord } from "../../../lib/parse";
import { tellEnding } from "../../../lib/screen/ending";
import { isField } from "../../../lib/screen/form-fields";
import { isFailed, type Outcome } from "../../../lib/screen/outcome";
import { askBeforeUnload } from "../../../lib/screen/unload";
import type { Inventory, StockRow } from "../context";
import { stockPath } from "../frame/reads";
import { createRepairDialog } from "./repair-dialog";

type Change = Partial<Pick<InventoryItem, "qty" | "status" | "repair_qty" | "repair_note">>;

interface Saved {
  outcome: Outcome;
  /** On which the next change of the row stands. */
  baseline: unknown;
}

type SendFrom = (current: unknown) => Promise<Outcome>;

const COMPARE_COUNT = "Сервер не ответил. Сверь количество: изменение могло сохраниться";

/** The whole row goes along, so that nothing is cleared by being left out; the baseline guards a colleague's change. */
function bodyOf(row: InventoryItem, city: string): StockBody {
  const { id, name, category, qty, status, comment, repair_qty, repair_note, price } = row;
  return { city, id, name, category, qty: String(qty), status, comment, repair_qty, repair_note, price };
}

export function createChanges(inventory: Inventory) {
  const { host } = inventory;
  const askAboutRepair = createRepairDialog(host);

  /** By row, the last change that is on its way. Whoever counts presses faster than the line answers, and means each press. */
  const underWay = new Map<string, Promise<Saved>>();
  // Those that wait for the one before exist in this page only.
  askBeforeUnload(host, () => underWay.size > 0);

  async function deliver(row: StockRow, send: SendFrom, before?: Promise<Saved>): Promise<Saved> {
    const earlier = await before;
    // It has counted on that one.
    if (earlier && isFailed(earlier.outcome)) return earlier;
    const current = earlier ? earlier.baseline : row._offlineCurrent;
    const outcome = await send(current);
    if (outcome.kind !== "accepted") return { outcome, baseline: current };
    await inventory.adopt(outcome.reply);
    return { outcome, baseline: asRecord(outcome.reply.item)._offlineCurrent };
  }

  /** `before` is what was under way at the press, where a question has been asked since. */
  async function inTurn(row: StockRow, send: SendFrom, before?: Promise<Saved>): Promise<Outcome> {
    const saved = deliver(row, send, before);
    underWay.set(row.id, saved);
    const { outcome } = await saved;
    if (underWay.get(row.id) === saved) underWay.delete(row.id);
    return outcome;
  }

  /**
   * For a row's forms: opened over a change that is under way, they would take that for a colleague's. Whoever presses something
   * else meanwhile wants that.
   */
  async function afterwards(row: StockRow, open: (present: StockRow) => unknown): Promise<unknown> {
    const saved = underWay.get(row.id);
    if (!saved) return open(row);
    const { pressedAt } = hand;
    const isSameView = host.capture();
    const { outcome } = await saved;
    const present = inventory.find(row.id);
    return present && !isFailed(outcome) && isSameView() && hand.pressedAt === pressedAt && open(present);
  }

  /** Shows the change at once, and takes it back when it fails. Says nothing: a series has one message of its own. */
  async function save(row: StockRow, change: Change, before?: Promise<Saved>, loss?: LossReason): Promise<Outcome> {
    const city = host.city.code();
    const shown = inventory.ahead(row.id, change);
    const send = (current: unknown) =>
      inventory.send({
        operation: "inventory.upsert",
        path: "/api/inventory",
        city,
        entityKey: row.id,
        title: row.name,
        current,
        readPath: stockPath(city),
        body: { ...bodyOf({ ...row, ...change }, city), ...loss },
      });
    const outcome = await inTurn(row, send, before);
    shown.end(outcome.kind === "queued" ? outcome.key : undefined);
    if (isFailed(outcome)) void inventory.reload();
    return outcome;
  }

  function tell(outcome: Outcome, done: string, waits: string): boolean {
    if (isFailed(outcome)) host.toast(outcome.message, "error");
    else if (outcome.kind === "queued") void tellEnding(host, outcome.key, { done, waits });
    return !isFailed(outcome);
  }

  const tellChange = (outcome: Outcome) =>
    tell(outcome, "Изменение сохранено", "Изменение сохранено на устройстве · ожидает отправки");

  async function adjust(row: StockRow, by: number): Promise<void> {
    const qty = Math.max(0, row.qty + by);
    if (qty === row.qty) return;
    const before = underWay.get(row.id);
    const question = {
      title: "Уменьшить количество?",
      detail: `${row.name}: ${row.qty} → ${qty}. Укажи, куда делась единица.`,
      okText: "Уменьшить",
    };
    const isSameView = host.capture();
    const loss = qty < row.qty ? await host.danger(question) : undefined;
    if (loss === null || !isSameView()) return;
    const outcome = await save(row, { qty }, before, loss);
    // A step that has arrived after all would be counted twice by whoever simply presses again.
    tellChange(outcome.kind === "unanswered" ? { ...outcome, message: COMPARE_COUNT } : outcome);
  }

  /** Nothing when the person thought better of it, or nothing would change. */
  async function statusChange(row: StockRow, code: string): Promise<Change | undefined> {
    const status = code as StockRow["status"];
    if (status === row.status || !INV_STATUS_MAP[status]) return undefined;
    if (status !== "repair") return { status, ...(row.status === "repair" && { repair_qty: 0, repair_note: "" }) };
    const repair = await askAboutRepair(row);
    return repair && { status, repair_qty: repair.qty, repair_note: repair.note };
  }

  /** For a series: nothing when the row has that status already. */
  async function setStatus(row: StockRow, code: string, isMeant = () => true): Promise<Outcome | undefined> {
    const before = underWay.get(row.id);
    const change = await statusChange(row, code);
    return change && isMeant() ? save(row, change, before) : undefined;
  }

  async function chooseStatus(row: StockRow, control: HTMLElement): Promise<void> {
    if (!isField(control)) return;
    const isSameView = host.capture();
    const outcome = await setStatus(row, control.value, isSameView);
    const isSaved = outcome !== undefined && tellChange(outcome);
    // The markup has not changed, so no repaint takes the choice back.
    if (!isSaved) showDrawnValue(control);
  }

  async function writeOff(row: StockRow): Promise<void> {
    if (row.isLeaving) return host.toast("Списание уже ожидает подтверждения сервера.", "warn");
    const isSameView = host.capture();
    let present = row;
    await host.danger({
      title: `Списать «${row.name || "позицию"}»?`,
      detail: "Позиция останется в истории и перестанет участвовать в остатках.",
      okText: "Списать",
      async send(loss) {
        if (!isSameView()) throw new Error("Аккаунт или город изменились.");
        if (await sendWriteOff(present, loss)) return true;
        // The next press is about the row as a colleague has left it.
        present = inventory.find(row.id) ?? present;
        return false;
      },
    });
  }

  async function sendWriteOff(row: StockRow, loss: LossReason): Promise<boolean> {
    const city = host.city.code();
    const shown = inventory.ahead(row.id, {});
    const outcome = await inventory.send({
      operation: "inventory.writeoff",
      path: `/api/inventory/${row.id}/cancel`,
      city,
      entityKey: row.id,
      current: row._offlineWriteoffCurrent,
      readPath: stockPath(city),
      title: row.name,
      body: loss,
    });
    const waits = "Предложение о списании сохранено — ждёт подтверждения сервера.";
    const isThrough = tell(outcome, "Позиция списана", waits);
    await inventory.reload();
    shown.end(outcome.kind === "queued" ? outcome.key : undefined);
    return isThrough;
  }

  return { inTurn, afterwards, setStatus, adjust, chooseStatus, writeOff };
}
