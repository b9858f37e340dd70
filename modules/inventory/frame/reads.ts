// One read for each of the screen's lists. The parts only paint from them.
import type { Host } from "../../../contracts/host";
import type { EquipmentReply, RevisionReply, StockReply } from "../../../contracts/inventory";
import type { Reply } from "../../../contracts/reply";
import { withQuery } from "../../../lib/net/api";
import { createRead, type Read } from "../../../lib/screen/read";
import { type ReadStatus, showReadNotice } from "../../../lib/screen/read-notice";

const TRIES = 3;

export const stockPath = (city: string) => withQuery("/api/inventory", { city });
export const revisionPath = (city: string) => withQuery("/api/inventory/audit", { city });
const equipmentPath = (city: string) => withQuery("/api/equipment", { city });

interface ListOptions {
  /** Of its place in the markup, `data-inv-notice`. */
  name: string;
  path(city: string): string;
  /** The lists and records without which nothing can be shown. */
  members: readonly string[];
  failure: string;
  /** While the earlier data stays on screen. */
  outdated: string;
}

export function createReads(host: Host, repaint: () => void) {
  function listRead<Answer>({ name, path, members, failure, outdated }: ListOptions): Read<Answer> {
    const notice = document.querySelector(`[data-inv-notice="${name}"]`);

    function parse(reply: Reply): Answer {
      if (reply.city !== host.city.code() || members.some((member) => typeof reply[member] !== "object"))
        throw new Error(failure);
      return reply as unknown as Answer;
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
      ...{ name: "stock", path: stockPath, members: ["items", "totals"] },
      failure: "Не удалось загрузить склад",
      outdated: "Не удалось обновить склад — показаны прежние данные",
    }),
    equipment: listRead<EquipmentReply>({
      ...{ name: "equipment", path: equipmentPath, members: ["items", "totals"] },
      failure: "Не удалось загрузить технику",
      outdated: "Не удалось обновить технику — показаны прежние данные",
    }),
    revision: listRead<RevisionReply>({
      ...{ name: "revision", path: revisionPath, members: ["history"] },
      failure: "Ревизия не загрузилась",
      outdated: "Не удалось обновить ревизию — показаны прежние данные",
    }),
  };
}
