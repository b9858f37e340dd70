// «Ревизии»: the month's stock-takes of the signed-in person's own cities, also while another manager is looked at.
import type { RegionalAuditsOverview } from "../../../contracts/regional";
import { patch } from "../../../lib/dom/patch";
import { receiptActor } from "../../../lib/domain/receipts";
import { withQuery } from "../../../lib/net/api";
import { isRecord } from "../../../lib/parse";
import { createRead } from "../../../lib/screen/read";
import type { Part, Region } from "../context";
import { stockTakesHtml } from "./view";

function isOverview(reply: unknown): reply is RegionalAuditsOverview {
  return isRecord(reply) && Array.isArray(reply.cities);
}

export function createStockTakes(region: Region): Part {
  const { host } = region;
  const month = () => region.selected().month || host.city.today().slice(0, 7);
  let place: HTMLElement | undefined;

  function repaint(): void {
    if (place && region.selected().view === "inventory") patch(place, stockTakesHtml(read.data?.cities, read.status));
  }

  const read = createRead<RegionalAuditsOverview>(host, {
    url: () =>
      receiptActor(host.state) ? withQuery("/api/regional/inventory/audits-overview", { month: month() }) : undefined,
    parse(reply) {
      if (!isOverview(reply) || reply.month !== month()) throw new Error("Сервер не подтвердил месяц ревизий");
      return reply;
    },
    paint: repaint,
    onStatus: repaint,
    failure: "Ревизии недоступны",
    limitMs: 30_000,
    timeoutText: "Сервер не ответил. Повторите загрузку",
  });

  return {
    view: "inventory",
    paint(host) {
      place = host;
      repaint();
    },
    read: ({ quiet, canContinue, visit }) => (quiet && read.data ? read.refresh({ canContinue }) : read.reload(visit)),
  };
}
