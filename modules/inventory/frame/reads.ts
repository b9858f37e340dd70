// One read for each of the screen's lists. The parts only paint from them.

import type { Host } from "../../../contracts/host";
import type { EquipmentReply, RevisionReply, StockReply } from "../../../contracts/inventory";
import type { Reply } from "../../../contracts/reply";
import { withQuery } from "../../../lib/net/api";
import { createRead } from "../../../lib/screen/read";

const TRIES = 3;

/** `members` are the lists and records without which nothing can be shown. */
function confirmed<Answer>(reply: Reply, members: readonly string[], city: string, failure: string): Answer {
  if (reply.city !== city || members.some((name) => typeof reply[name] !== "object")) throw new Error(failure);
  return reply as unknown as Answer;
}

export type Reads = ReturnType<typeof createReads>;

export const stockPath = (city: string) => withQuery("/api/inventory", { city });
export const revisionPath = (city: string) => withQuery("/api/inventory/audit", { city });

export function createReads(host: Host, repaint: () => void) {
  const city = () => host.city.code();
  const inCity = (path: (city: string) => string) => () => (city() ? path(city()) : undefined);
  const notice = (name: string) => () => document.querySelector(`[data-inv-notice="${name}"]`);
  const common = { paint() {}, onStatus: repaint, tries: TRIES };

  return {
    stock: createRead<StockReply>(host, {
      ...common,
      url: inCity(stockPath),
      parse: (reply) => confirmed(reply, ["items", "totals"], city(), "Не удалось загрузить склад"),
      notice: notice("stock"),
      failure: "Не удалось загрузить склад",
    }),
    equipment: createRead<EquipmentReply>(host, {
      ...common,
      url: inCity((code) => withQuery("/api/equipment", { city: code })),
      parse: (reply) => confirmed(reply, ["items", "totals"], city(), "Не удалось загрузить технику"),
      notice: notice("equipment"),
      failure: "Не удалось загрузить технику",
    }),
    revision: createRead<RevisionReply>(host, {
      ...common,
      url: inCity(revisionPath),
      parse: (reply) => confirmed(reply, ["history"], city(), "Не удалось загрузить ревизию"),
      notice: notice("revision"),
      failure: "Не удалось загрузить ревизию",
    }),
  };
}
