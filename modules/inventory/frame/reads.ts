// One read for each of the screen's lists. The parts only paint from them.
import type { Host } from "../../../contracts/host";
import type {
  EquipmentReply,
  InventoryItem,
  InventoryUnit,
  RevisionReply,
  StockReply,
} from "../../../contracts/inventory";
import type { Reply } from "../../../contracts/reply";
import { withQuery } from "../../../lib/net/api";
import { asFigure, asNumber, asRecord, asRecords, asText, asTexts } from "../../../lib/parse";
import { createRead, type Read } from "../../../lib/screen/read";
import { type ReadStatus, showReadNotice } from "../../../lib/screen/read-notice";

const TRIES = 3;

export const stockPath = (city: string) => withQuery("/api/inventory", { city });
export const revisionPath = (city: string) => withQuery("/api/inventory/audit", { city });
const equipmentPath = (city: string) => withQuery("/api/equipment", { city });

type Fields = Record<string, unknown>;

/** Numbers may come as text, and what a row has nothing of may be left out. */
export function parseItem(row: Fields): InventoryItem {
  return {
    ...(row as unknown as InventoryItem),
    id: asText(row.id),
    name: asText(row.name),
    qty: asNumber(row.qty),
    comment: asText(row.comment),
    repair_qty: asNumber(row.repair_qty),
    repair_note: asText(row.repair_note),
    price: asFigure(row.price),
    priceSource: asText(row.priceSource),
    priceUpdatedAt: asText(row.priceUpdatedAt),
    serial: asText(row.serial),
    filesCount: asNumber(row.filesCount),
    aliases: asTexts(row.aliases),
  };
}

function parseUnit(row: Fields): InventoryUnit {
  return {
    ...(row as unknown as InventoryUnit),
    id: asText(row.id),
    name: asText(row.name),
    serial: asText(row.serial),
    cost: asNumber(row.cost),
    note: asText(row.note),
    holder_name: asText(row.holder_name),
  };
}

interface ListOptions<Answer> {
  /** Of its place in the markup, `data-inv-notice`. */
  name: string;
  path(city: string): string;
  read(reply: Reply): Answer;
  failure: string;
  /** While the earlier data stays on screen. */
  outdated: string;
}

interface Ears {
  repaint(): void;
  /** The server's own reply has come, and is about to be shown. */
  stockRead(): void;
}

export function createReads(host: Host, { repaint, stockRead }: Ears) {
  function listRead<Answer>({ name, path, read: parseList, failure, outdated }: ListOptions<Answer>): Read<Answer> {
    const notice = document.querySelector(`[data-inv-notice="${name}"]`);

    function parse(reply: Reply): Answer {
      const city = host.city.code();
      if ([reply.city, asRecord(reply.audit).city].some((code) => (code ?? city) !== city)) throw new Error(failure);
      return parseList({ ...reply, city });
    }

    /** Quiet failures show too: nobody should count by a list that stands still. */
    function onStatus(status: ReadStatus): void {
      const told = status.failure && { ...status.failure, mode: "load" as const };
      const title = status.hasData ? outdated : failure;
      showReadNotice(notice, { ...status, failure: told }, { title, lines: undefined, retry: () => read.reload() });
    }

    const url = () => (host.city.code() ? path(host.city.code()) : undefined);
    const read = createRead<Answer>(host, { url, parse, onStatus, onNews: repaint, tries: TRIES, failure });
    return read;
  }

  return {
    stock: listRead<StockReply>({
      name: "stock",
      path: stockPath,
      read(reply) {
        if (reply.offlineSavedAt === undefined) stockRead();
        return { ...(reply as unknown as StockReply), items: asRecords(reply.items).map(parseItem) };
      },
      failure: "Не удалось загрузить склад",
      outdated: "Не удалось обновить склад — показаны прежние данные",
    }),
    equipment: listRead<EquipmentReply>({
      name: "equipment",
      path: equipmentPath,
      read: (reply) => ({
        ...(reply as unknown as EquipmentReply),
        items: asRecords(reply.items).map(parseUnit),
        totals: (reply.totals ?? {}) as EquipmentReply["totals"],
      }),
      failure: "Не удалось загрузить технику",
      outdated: "Не удалось обновить технику — показаны прежние данные",
    }),
    revision: listRead<RevisionReply>({
      name: "revision",
      path: revisionPath,
      read(reply) {
        const { audit = null, history = [] } = reply as unknown as Partial<RevisionReply>;
        if (audit && !Array.isArray(audit.lines)) throw new Error("Ревизия не загрузилась");
        return { ...(reply as unknown as RevisionReply), audit, history };
      },
      failure: "Ревизия не загрузилась",
      outdated: "Не удалось обновить ревизию — показаны прежние данные",
    }),
  };
}
