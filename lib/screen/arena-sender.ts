// Every duel command, a manager's or a photographer's, waits in the device's outbox first, also online. The screen
// that sends one follows it to its receipt.
import type { StillCurrent } from "../../contracts/globals/shell";
import type { Host } from "../../contracts/host";
import type { OfflineCommandOptions } from "../../contracts/offline-operations";
import type { OutboxEntry } from "../../contracts/outbox";
import { isCanonicallyEqual } from "../canonical-json";
import { globals } from "../globals";
import { newClientKey } from "../net/client-key";
import { asText } from "../parse";
import { captureArenaContext, isObserver } from "./arena-review";
import { createCommand } from "./command";
import { tellEnding } from "./ending";
import type { FollowedWrite } from "./follow";
import { isFailed } from "./outcome";
import { ownFields } from "./own-fields";
import { replaceRefused } from "./refused-writes";

export const OBSERVER_REFUSAL = "Режим наблюдателя: изменения недоступны";

/** How the arena's key travels with a request that is sent directly. */
export const DIRECT_KEYS = {
  keyField: "commandKey",
  keyHeaders: ["X-Command-Key", "Idempotency-Key"],
  keepAs: "tarkel:arena-command:keys",
};

const DUEL_TEXTS = {
  queued: "Команда сохранена на устройстве и ожидает подтверждения сервера",
  movedOn: "Контекст матча изменился. Команда сохранена в исходном аккаунте",
};
const MANAGEMENT_TEXTS = {
  queued: "Изменение Арены сохранено на устройстве и ожидает подтверждения.",
  movedOn: "Контекст Арены изменился. Команда сохранена в исходном аккаунте.",
};

export interface Order {
  path: string;
  body: object;
  /** An entity key that ends in ":" is a new duel's, and is completed by the command's own key. */
  offline: OfflineCommandOptions;
  /** Told the key before the command can be answered. */
  onKey?(key: string): void;
}

export type Sender = ReturnType<typeof createSender>;

/** The device's own word: what a screen has heard of may be some moments behind the last press. */
async function storedCommands(): Promise<OutboxEntry[]> {
  return (await globalThis.TarkelPWA?.queuedEntries().catch(() => [])) ?? [];
}

export function createSender(host: Host) {
  const command = createCommand(host, { ...DIRECT_KEYS, failure: "Операция с зарубой не выполнена" });
  let isBusy = false;

  /** The outbox outlives a reload and is shared by all tabs, so it is what knows that this very intent still waits. */
  async function waitingTwin({ body, offline }: Order): Promise<OutboxEntry | undefined> {
    const isOfEntity = (key: string) =>
      offline.entityKey.endsWith(":") ? key.startsWith(offline.entityKey) : key === offline.entityKey;
    return (await storedCommands()).find((entry) => {
      const { commandKey, ...fields } = ownFields(entry.body);
      return entry.status === "pending" && isOfEntity(asText(entry.body.entityKey)) && isCanonicallyEqual(fields, body);
    });
  }

  async function send(order: Order, control: HTMLElement, isCurrent: StillCurrent): Promise<void> {
    const { path, offline } = order;
    const texts = offline.operation === "arena.command" ? DUEL_TEXTS : MANAGEMENT_TEXTS;
    // What was refused has been told, and would hold back every later command on the same record.
    await replaceRefused(({ body }) => body.entityKey === offline.entityKey);
    const twin = await waitingTwin(order);
    if (!isCurrent()) throw new Error("Контекст матча изменился. Проверь условия заново.");
    const commandKey = newClientKey();
    const key = twin ? asText(twin.body.clientKey) : `arena:${commandKey}`;
    order.onKey?.(key);
    if (!twin) {
      const entityKey = offline.entityKey.endsWith(":") ? offline.entityKey + commandKey : offline.entityKey;
      const body = { ...order.body, commandKey };
      const outcome = await command.send({
        path,
        body,
        key,
        control,
        offline: { title: "Команда Арены", ...offline, entityKey },
      });
      if (isFailed(outcome)) throw new Error(outcome.message);
      if (!isCurrent()) throw new Error(texts.movedOn);
    }
    // The screen that follows its commands says how they went.
    void tellEnding(host, key, { waits: texts.queued });
  }

  /**
   * One command at a time, from its first question on. `decide` answers with nothing when the person backs out. Answers whether
   * the command is on its way.
   */
  async function run(control: HTMLElement, decide: () => Promise<Order | undefined>): Promise<boolean> {
    if (isBusy) return false;
    isBusy = true;
    try {
      if (isObserver(host)) throw new Error(OBSERVER_REFUSAL);
      // A page that is not served securely cannot hash, and so could never prove the command's receipt.
      if (!crypto.subtle) throw new Error("Браузер не поддерживает безопасный ключ команды Арены. Обнови приложение.");
      const isCurrent = captureArenaContext(host);
      const order = await decide();
      if (order) await send(order, control, isCurrent);
      return order !== undefined;
    } catch (error) {
      // A plain error carries words for the person; any other is a fault of the code.
      if (!(error instanceof Error) || error.constructor !== Error) throw error;
      host.toast(error.message, "error");
      return false;
    } finally {
      isBusy = false;
    }
  }

  return { run };
}

/** Fills the box's `data-entity-prefix` places. Online a command is gone in a moment, and would only make the page jump. */
export function showStuckCommands(box: HTMLElement, writes: readonly FollowedWrite[]): void {
  const isStuck = (write: FollowedWrite) =>
    write.state === "refused" || (write.state === "waiting" && (write.delay || !navigator.onLine));
  box.hidden = !writes.some(isStuck);
  if (box.hidden) return;
  for (const place of box.querySelectorAll<HTMLElement>("[data-entity-prefix]")) {
    // The device remembers a receipt for days, and its duel is on the screen already.
    place.dataset.unconfirmedOnly = "";
    void globals.renderWaitingActions(place);
  }
}
