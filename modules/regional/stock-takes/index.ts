// «Ревизии»: the month's stock-takes of the signed-in person's own cities, also while another manager is looked at.
import type { RegionalAuditsOverview } from "../../../contracts/regional";
import { patch } from "../../../lib/dom/patch";
import { receiptActor } from "../../../lib/domain/receipts";
import { globals } from "../../../lib/globals";
import { withQuery } from "../../../lib/net/api";
import { isRecord } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { createRead } from "../../../lib/screen/read";
import type { Part, Region } from "../context";
import { stockTakesHtml } from "./view";

/**
 * Checks only the outer shape; the rows inside cities are taken as they come.
 */
function isOverview(reply: unknown): reply is RegionalAuditsOverview {
  return isRecord(reply) && Array.isArray(reply.cities);
}

export function createStockTakes(region: Region): Part {
  const { host } = region;
  // Worked out at each call, so the request, the check of the reply and the report button each use
  // the month selected at that moment. A business date of "2030-05-17" gives "2030-05".
  const month = () => region.selected().month || host.city.businessDate().slice(0, 7);
  // Empty until the first paint. Until then repaint stops here and does not touch read, which is
  // declared further down.
  let place: HTMLElement | undefined;

  function repaint(): void {
    // A reply that arrives after the person has moved to another view is not drawn; it shows when
    // this part is painted again.
    if (place && region.selected().view === "inventory") patch(place, stockTakesHtml(read.data, read.status));
  }

  const read = createRead<RegionalAuditsOverview>(host, {
    url: () =>
      receiptActor(host.state) ? withQuery("/api/regional/inventory/audits-overview", { month: month() }) : undefined,
    parse(reply) {
      // If the month was changed while the request was under way, the late reply is refused here
      // and cannot appear under the new month.
      if (!isOverview(reply) || reply.month !== month()) throw new Error("Сервер не подтвердил месяц ревизий");
      return reply;
    },
    paint: repaint,
    onStatus: repaint,
    failure: "Ревизии недоступны",
    limitMs: 30_000,
    timeoutText: "Сервер не ответил. Повторите загрузку",
  });

  // Opens a report only for a finished stock-take that is still among the rows read, matched by
  // city and number.
  function openReport(auditId: string, launcher: HTMLElement): unknown {
    const { cities = [], month: shownMonth = "" } = read.data ?? {};
    const { inventoryCity, inventoryMonth } = launcher.dataset;
    const row = cities.find(
      ({ city, status, audit_id }) => status === "done" && city === inventoryCity && String(audit_id) === auditId,
    );
    // The button's month, the month read and the selected month must all agree; a button left from
    // an earlier month does nothing.
    if (!row || inventoryMonth !== shownMonth || shownMonth !== month()) return false;
    const isSameView = region.capture();
    const target = { auditId: Number(auditId), city: row.city, month: shownMonth, title: row.city_title };
    return globals.openInventoryReport(target, isSameView, launcher);
  }

  bindActions(host, region.root, { click: { "inventory-report": openReport } });

  return {
    view: "inventory",
    paint(host) {
      place = host;
      repaint();
    },
    // A quiet read refreshes what is already held; without data, or when the person asked for it,
    // everything is loaded anew.
    read: ({ quiet, canContinue, visit }) => (quiet && read.data ? read.refresh({ canContinue }) : read.reload(visit)),
  };
}
