// What this device still holds of the stock's changes, also after a reload and from another tab, laid over each read.

import type { Host } from "../../../contracts/host";
import type { InventoryItem } from "../../../contracts/inventory";
import type { WriteBody } from "../../../contracts/outbox";
import { isCanonicallyEqual } from "../../../lib/canonical-json";
import { asNumber, asRecord, asText } from "../../../lib/parse";
import { type FollowedWrite, followWrites } from "../../../lib/screen/follow";
import type { StockRow } from "../context";

const TEXTS: Readonly<Record<string, string>> = {
  "inventory.writeoff": "Списание ждёт отправки",
  "inventory.move": "Перемещение ждёт отправки",
};
const FIELDS = [
  "name",
  "category",
  "qty",
  "status",
  "comment",
  "repair_qty",
  "repair_note",
  "price",
  "serial",
] as const satisfies readonly (keyof InventoryItem)[];

interface Edit {
  fields: Partial<InventoryItem>;
  /** Once it is in the queue, which then shows it in its own time. */
  key?: string;
}

const operationOf = ({ body }: FollowedWrite) => asText(body.offlineOperation);
const itemIdOf = ({ body }: FollowedWrite) => asText(body.entityKey);

/** A save carries the whole row. */
export function changedFields(body: WriteBody, current: unknown) {
  const before = asRecord(current);
  return FIELDS.filter((name) => body[name] !== undefined && asText(body[name]) !== asText(before[name]));
}

/** Only what the command changes: a colleague's newer values stay in sight. */
function changedBy({ body }: FollowedWrite, item: InventoryItem): Partial<InventoryItem> {
  if (body.offlineOperation === "inventory.move") return { qty: Math.max(0, item.qty - asNumber(body.qty)) };
  const names = changedFields(body, body.expectedCurrent);
  return Object.fromEntries(names.map((name) => [name, name === "qty" ? asNumber(body.qty) : body[name]]));
}

/** A read may meet a change on the server before its reply is here. What went as a whole has left the row as it was. */
function isInRead(write: FollowedWrite, { _offlineCurrent: read }: InventoryItem): boolean {
  const isAsLeft = write.state === "confirmed" && isCanonicallyEqual(write.baseline, read);
  return isAsLeft && !isCanonicallyEqual(write.body.expectedCurrent, read);
}

function newRow(write: FollowedWrite): StockRow {
  const blank = { name: "", category: "other", qty: 1, status: "working", comment: "", price: null } as const;
  return {
    ...blank,
    ...changedBy(write, { ...blank, qty: 0 } as InventoryItem),
    id: `local-${write.key}`,
    repair_qty: 0,
    repair_note: "",
    serial: "",
    filesCount: 0,
    aliases: [],
    priceSource: "",
    priceUpdatedAt: "",
    waiting: "Ждёт отправки",
    isLeaving: false,
    refusal: "",
    isBusy: false,
  };
}

export function createWaiting(host: Host, heard: { changed(): void; settled(): Promise<unknown> }) {
  let writes: readonly FollowedWrite[] = [];
  /** Confirmed, and not yet in any read. */
  const settling = new Set<string>();
  const edits = new Map<string, Edit>();

  const counts = ({ state, key }: FollowedWrite) => state === "waiting" || settling.has(key);

  async function hear(all: FollowedWrite[]): Promise<void> {
    const ended = all.filter(({ isNews, state }) => isNews && state !== "waiting");
    for (const { key, state } of ended) if (state === "confirmed") settling.add(key);
    writes = all;
    for (const [id, { key }] of edits) if (key && all.some((write) => write.key === key)) edits.delete(id);
    heard.changed();
    if (ended.length) await heard.settled();
  }

  followWrites(host, { operation: "inventory" }, hear);

  function rowOf(item: InventoryItem, ofCity: readonly FollowedWrite[]): StockRow {
    const own = ofCity.filter((write) => itemIdOf(write) === item.id);
    const waiting = own.slice(own.findLastIndex((write) => isInRead(write, item)) + 1).filter(counts);
    const refused = own.findLast(({ state }) => state === "refused");
    const edit = edits.get(item.id);
    const shown = { ...item };
    for (const write of waiting) Object.assign(shown, changedBy(write, shown));
    const last = waiting.at(-1);
    return {
      ...shown,
      ...edit?.fields,
      isLeaving: waiting.some((write) => operationOf(write) === "inventory.writeoff"),
      waiting: last ? (TEXTS[operationOf(last)] ?? "Ждёт отправки") : "",
      refusal: refused?.state === "refused" ? refused.message : "",
      isBusy: edit !== undefined,
    };
  }

  return {
    /** Every write of the inventory that this device knows, oldest first. */
    writes: () => writes,

    /** The stock has been read anew: laid over it once more, a move would count twice. */
    hasRead: () => settling.clear(),

    rows(items: readonly InventoryItem[], city: string): StockRow[] {
      const ofCity = writes.filter(({ body }) => body.expectedCity === city);
      const added = ofCity.filter(
        (write) =>
          counts(write) && itemIdOf(write) === `inventory:${city}` && operationOf(write) === "inventory.upsert",
      );
      return [...items.map((item) => rowOf(item, ofCity)), ...added.map(newRow)];
    },

    ahead(id: string, fields: Partial<InventoryItem>) {
      // The one before may still be on its way.
      const edit: Edit = { fields: { ...edits.get(id)?.fields, ...fields } };
      edits.set(id, edit);
      heard.changed();
      return {
        end(key?: string): void {
          if (edits.get(id) !== edit) return;
          if (key && !writes.some((write) => write.key === key)) edit.key = key;
          else edits.delete(id);
          heard.changed();
        },
      };
    },
  };
}
