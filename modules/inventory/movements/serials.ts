// A camera body's serial, written when its field is left. The field is locked meanwhile, so two can never cross.
import type { SerialReply } from "../../../contracts/inventory";
import { isCanonicallyEqual } from "../../../lib/canonical-json";
import { showDrawnValue } from "../../../lib/dom/patch-fields";
import { tellEnding } from "../../../lib/screen/ending";
import { type Field, isField } from "../../../lib/screen/form-fields";
import { typeAgain, wantsMine } from "../../../lib/screen/mine-or-theirs";
import { isFailed, type Outcome } from "../../../lib/screen/outcome";
import { type Change, changeIn } from "../../../lib/screen/theirs";
import type { Inventory, StockRow } from "../context";
import { stockPath } from "../frame/reads";
import type { createStock } from "../stock";

const LENGTH = 80;

export function createSerials(inventory: Inventory, changes: ReturnType<typeof createStock>["changes"]) {
  const { host } = inventory;

  function tell(outcome: Outcome): void {
    if (outcome.kind === "queued")
      void tellEnding(host, outcome.key, { waits: "Серийник сохранён на устройстве · ожидает сервера" });
    else if (outcome.kind === "unanswered") host.toast("Нет связи — серийник не сохранён", "error");
    else if (outcome.kind === "accepted") {
      const { changed_nonempty: isReplaced, dup: isDoubled } = outcome.reply as unknown as SerialReply;
      // One toast takes another's place, and the doubled number is what the person must look at.
      if (isDoubled) host.toast("⚠️ Такой серийник уже есть в этом городе — проверь", "error");
      else if (isReplaced) host.toast("Серийник изменён — отправлено уведомление", "info");
    } else if ("message" in outcome) host.toast(outcome.message, "error");
  }

  /** The row as a colleague has left it, if the serial is to go over that too: theirs only when the person says so. */
  async function newestFor(row: StockRow, serial: string, change: Change): Promise<StockRow | "open" | undefined> {
    const newest = (await inventory.reload()) ? inventory.find(row.id) : undefined;
    // A closed city refuses too, and nobody has changed anything.
    if (!newest || isCanonicallyEqual(newest._offlineCurrent, row._offlineCurrent)) return undefined;
    if ([row.serial, serial].includes(newest.serial)) return newest;
    const isMine = await wantsMine(host, serial, newest.serial, change, row.name);
    return isMine === undefined ? "open" : isMine ? newest : undefined;
  }

  async function write(row: StockRow, serial: string, control: Field): Promise<void> {
    const city = host.city.code();
    const isSameView = host.capture();
    const shown = inventory.ahead(row.id, { serial });
    const outcome = await changes.inTurn(row, (current) =>
      inventory.send({
        operation: "inventory.serial",
        path: `/api/inventory/${row.id}/serial`,
        city,
        entityKey: row.id,
        current,
        readPath: stockPath(city),
        title: row.name,
        body: { serial },
      }),
    );
    shown.end(outcome.kind === "queued" ? outcome.key : undefined);
    // Whoever has gone on takes the number for saved.
    if (!isSameView()) return isFailed(outcome) ? host.toast(`${row.name}:\n${outcome.message}`, "error") : undefined;
    const newest = outcome.kind === "conflict" ? await newestFor(row, serial, changeIn(outcome.reply)) : undefined;
    if (newest === "open") {
      showDrawnValue(control);
      return typeAgain(control, serial);
    }
    if (newest && isSameView()) return write(newest, serial, control);
    // It may have arrived all the same, and the field shows it then.
    const isRead = outcome.kind === "unanswered" && (await inventory.reload());
    if (isRead && inventory.find(row.id)?.serial === serial) return;
    tell(outcome);
    if (outcome.kind === "accepted" || outcome.kind === "queued") return;
    showDrawnValue(control);
    if (!isRead) await inventory.reload();
  }

  return (row: StockRow, control: HTMLElement): unknown => {
    if (!isField(control)) return;
    const serial = control.value.trim().slice(0, LENGTH);
    return row.isBusy || serial === row.serial ? showDrawnValue(control) : write(row, serial, control);
  };
}
