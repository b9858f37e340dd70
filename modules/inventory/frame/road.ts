// How a command of the inventory leaves: straight to the server while there is a network and nothing of its record
// waits on the device, otherwise through the outbox.

import type { Host } from "../../../contracts/host";
import type { OutboxEntry } from "../../../contracts/outbox";
import { isCanonicallyEqual } from "../../../lib/canonical-json";
import { changeSameCount, operationDomain } from "../../../lib/domain/offline-catalogue";
import { asRecord, asText, errorMessage } from "../../../lib/parse";
import { createCommand, type Write } from "../../../lib/screen/command";
import { createIntentKeys, fingerprintOf } from "../../../lib/screen/intent-keys";
import { type Outcome, refusal } from "../../../lib/screen/outcome";
import { replaceRefused } from "../../../lib/screen/refused-writes";
import { changedFields } from "./waiting";

export interface InventoryCommand extends Pick<Write, "path" | "control" | "key"> {
  /** A name of the offline catalogue: "inventory.move". */
  operation: string;
  /** Without the baseline, which `current` brings. */
  body: object;
  city: string;
  /** The row's id. What has no row yet is named with a colon: "inventory:severogorsk". */
  entityKey: string;
  /** The baseline as the read gave it. A dialog keeps the one that it was opened with, also after a lost reply. */
  current: unknown;
  /** The read that the baseline is from, with its query. */
  readPath: string;
  /** How the queue names it. */
  title: string;
  /** "server" for what it must judge at once, "queue" for what always waits its turn. */
  only?: "server" | "queue";
}

export type Send = (command: InventoryCommand) => Promise<Outcome>;

const STILL_WAITS = "Прежнее изменение ещё ждёт отправки. Дождись его и повтори";

const isAbout =
  ({ entityKey, city }: InventoryCommand) =>
  ({ body }: Pick<OutboxEntry, "body">) =>
    operationDomain(body.offlineOperation) === "inventory" &&
    body.entityKey === entityKey &&
    body.expectedCity === city;

/** Whether the command says or decides anew all that the refused one has changed. Whatever else that says stays to be read. */
function replaces({ operation, body, current }: InventoryCommand, { body: refused }: OutboxEntry): boolean {
  if (refused.offlineOperation !== operation) return false;
  if (operation !== "inventory.upsert") return true;
  const own = asRecord(body);
  const decided: readonly string[] = changedFields(own, current);
  const isSaid = (name: string) => own[name] === undefined || asText(own[name]) === asText(refused[name]);
  return changedFields(refused, refused.expectedCurrent).every((name) => decided.includes(name) || isSaid(name));
}

async function queuedOf(command: InventoryCommand): Promise<OutboxEntry[]> {
  return ((await globalThis.TarkelPWA?.queuedEntries()) ?? []).filter(isAbout(command));
}

/**
 * An own change has just left the queue, and no read has brought its baseline yet. Sent directly, the next one would pass
 * for outdated; through the queue it follows the other.
 */
async function isAheadOfReads(command: InventoryCommand): Promise<boolean> {
  const { confirmed = [] } = (await globalThis.TarkelPWA?.actionsSnapshot()) ?? {};
  return confirmed
    .filter(isAbout(command))
    .some(({ body }) => isCanonicallyEqual(body.expectedCurrent, command.current));
}

/** `isCutOff` knows better than the browser: the stock on screen is the device's copy. */
export function createRoad(host: Host, isCutOff: () => boolean): Send {
  const sender = createCommand(host, {
    failure: "Не удалось сохранить",
    unanswered: "Сервер не ответил. Проверь подключение и сохрани ещё раз",
  });
  // One key for an intent on both ways: a creation whose reply was lost may be sent again by the other one.
  const keys = createIntentKeys({});

  async function send(command: InventoryCommand): Promise<Outcome> {
    const { path, body, control, operation, city, entityKey, current, readPath, title, only } = command;
    const isNew = entityKey.includes(":");
    const queued = await queuedOf(command);
    const waits = queued.some(({ status }) => status === "pending");
    // The person has seen the refusal and decides anew. A new record's text stays in the queue for them.
    const replaced = isNew ? [] : queued.filter((entry) => entry.status === "failed" && replaces(command, entry));
    const leaveQueue = () => replaceRefused(({ id }) => replaced.some((entry) => entry.id === id));
    // A refused line of the stock-take, say, would hold the new one back. A number of pieces does not, and stays until that is taken.
    if (replaced.some((entry) => !changeSameCount(entry.body, { offlineOperation: operation, id: entityKey })))
      await leaveQueue();
    if (only === "server" && waits) return refusal(STILL_WAITS);
    const mustFollow = waits || (!isNew && (await isAheadOfReads(command)));
    const isDirect = only === "server" || (only !== "queue" && !mustFollow && navigator.onLine && !isCutOff());
    const key = command.key ?? keys.keyFor(`${path}|${entityKey}`, fingerprintOf([body, current]));
    const write = { path, control, key, about: entityKey };
    const outcome = await sender.send(
      isDirect
        ? { ...write, body: { ...body, expectedCurrent: current } }
        : { ...write, body, offline: { operation, city, current, entityKey, readPath, title } },
    );
    if (outcome.kind !== "unanswered" && outcome.kind !== "ignored") keys.release(`${path}|${entityKey}`, key);
    if (outcome.kind === "accepted" || outcome.kind === "queued") await leaveQueue().catch(() => undefined);
    return outcome;
  }

  // Never rejects, as no command does: a change that is shown ahead of its answer would stay on the screen.
  return (command) => send(command).catch((error) => refusal(errorMessage(error, "Не удалось сохранить")));
}
