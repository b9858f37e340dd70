// Issue, return and write-off. None of them waits on the device: who holds a thing is settled at once or not at all.
import type { InventoryUnit, IssueBody } from "../../../contracts/inventory";
import { createCommand } from "../../../lib/screen/command";
import { type Outcome, report } from "../../../lib/screen/outcome";
import type { Inventory } from "../context";

const CLASSIC_DETAIL =
  "Техника исчезнет из активного списка, но карточка, серийник и журнал выдач останутся в истории.";
const BOARD_DETAIL = "Карточка и весь журнал останутся в истории. Для выданной техники сначала нужен возврат.";
/** In the words of the server, which judges once more. */
const HELD = "Техника на руках. Сначала прими возврат";
const HELD_IN_REPAIR = "Техника числится за сотрудником. Сначала поставь ей статус «На складе»";

export function createChanges(inventory: Inventory) {
  const { host, view } = inventory;
  const command = createCommand(host, { failure: "Ошибка" });
  const busy = new Set<string>();

  /** Busy until the list has been read again: also after a refusal, which mostly means that it is out of date. */
  async function send({ id, revision }: InventoryUnit, action: string, body: object): Promise<Outcome> {
    busy.add(id);
    inventory.repaint();
    const path = `/api/equipment/${encodeURIComponent(id)}/${action}`;
    const outcome = await command.send({ path, body: { ...body, revision } });
    void inventory.reload().finally(() => {
      busy.delete(id);
      inventory.repaint();
    });
    return outcome;
  }

  async function takeBack(unit: InventoryUnit): Promise<void> {
    const { id, name, holder_name: holder } = unit;
    if (busy.has(id)) return;
    const isSameView = host.capture();
    const isSure = await host.confirm(`Принять возврат «${name}»?${holder && ` Возвращает ${holder}.`}`);
    if (isSure && isSameView()) report(host, await send(unit, "return", {}), "Техника принята");
  }

  async function writeOff(unit: InventoryUnit): Promise<void> {
    const { id, name, status, holder_name: holder } = unit;
    if (busy.has(id)) return;
    // Before anybody explains a loss that is not taken yet.
    if (holder) return host.toast(status === "repair" ? HELD_IN_REPAIR : HELD, "warn");
    const isSameView = host.capture();
    let present = unit;
    await host.danger({
      title: `Списать «${name || "единицу"}»?`,
      detail: view.isBoard ? BOARD_DETAIL : CLASSIC_DETAIL,
      okText: "Списать технику",
      async send(loss) {
        if (!isSameView()) throw new Error("Аккаунт или город изменились.");
        if (report(host, await send(present, "cancel", loss))) return true;
        // The next press is about the unit as a colleague has left it.
        await inventory.reload();
        present = inventory.equipment.data?.items.find((each) => each.id === id) ?? present;
        return false;
      },
    });
  }

  return {
    isBusy: (id: string) => busy.has(id),
    issue: (unit: InventoryUnit, body: IssueBody) => send(unit, "issue", body),
    takeBack,
    writeOff,
  };
}
