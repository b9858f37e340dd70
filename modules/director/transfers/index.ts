// «Переводы»: every city's transfers of the month. The marks and receipts are the very records of the cities' summaries.
import { createStillList } from "../../../lib/dom/at-work";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { addMonthsIso } from "../../../lib/domain/calendar";
import { withQuery } from "../../../lib/net/api";
import { monthRestHtml, parseMonthRest } from "../../../lib/screen/payments/month-rest";
import { canAttachReceipt, canMarkShipment } from "../../../lib/screen/payments/rights";
import { bindShipmentCells, createSentSwitch } from "../../../lib/screen/payments/shipment-controls";
import { shipmentsOf } from "../../../lib/screen/payments/stores";
import { createRead } from "../../../lib/screen/read";
import { CLOSURE_PATH } from "../closure/status";
import type { Director, Part } from "../context";
import { dirFinanceReadOnly } from "../finance/access";
import { unpaidLeadersText } from "../format";
import { cityTransfers, datesUntil, type Proofs, type TransferDay } from "./model";
import { transfersHtml } from "./view";

/**
 * Builds the panel from three sources: the month's summary gives the amounts, the confirmed stores
 * give marks, receipts and reviews, and a separate read gives the debts of earlier months. Each of
 * them ends in renderDirbShip, which draws the whole panel anew from what is held at that moment.
 */
export function createTransfersPanel(director: Director): Part {
  const { host, reads } = director;
  const { state } = host;
  const { dirbShip } = findElements({ dirbShip: "element" });
  const sent = createSentSwitch(host, { readAgain, repaint: renderDirbShip });
  /** A day that is marked stays where it is, for its receipt or a second thought, until the hand leaves. */
  const still = createStillList<string>(dirbShip, (key) => key, renderDirbShip);
  /** The running month says nothing of what those before it owe. */
  const earlier = createRead(host, {
    // Built at each request from the month then chosen: for 2026-08 it asks about 2026-07.
    url: () => withQuery(CLOSURE_PATH, { month: addMonthsIso(director.month(), -1) }),
    parse: ({ rest }) => parseMonthRest(rest),
    paint: renderDirbShip,
    failure: "Ошибка",
  });
  // Kept as functions because the rights and the read-only state may change after mounting; the
  // cells' controls get the functions, the view gets their present answers.
  const canMark = () => canMarkShipment(state) && !dirFinanceReadOnly(state, reads.data);
  const canAttach = () => canAttachReceipt(state) && !dirFinanceReadOnly(state, reads.data);

  /** A write ends the observation that the marks were confirmed in, and only a month read makes a new one. */
  async function readAgain(): Promise<boolean> {
    // With another view on screen there is nothing to read again, and that counts as success.
    if (!director.shows("transfers")) return true;
    await reads.loadDir(true);
    return !reads.data._dirRefreshError;
  }

  // Undefined unless the city is confirmed for the summary on screen and its records are held; the
  // card then shows dashes. The sent state is asked of the switch, not taken from the held marks.
  function proofsOf(city: string, month: string): Proofs | undefined {
    const held = reads.isTransfersConfirmed(city) ? shipmentsOf(state, city, month) : undefined;
    const reviews = state.summaryShipmentReviewsByCity[city] ?? {};
    return held && { isSent: (date) => sent.markOf(city, date), receipts: held.receipts, reviews };
  }

  function renderDirbShip(): void {
    const summary = director.summary();
    if (!summary || !director.shows("transfers")) return void patch(dirbShip, html``);
    const { month, byCity } = summary;
    const { dirLoading, dirError, _dirRefreshError } = reads.data;
    const dates = datesUntil(month, host.city.businessDate());
    // Drops a city only if it has neither turnover nor transfer. A negative transfer keeps its
    // row.
    const rows = byCity.filter(({ oborot, transfer }) => oborot || transfer);
    const cities = rows.map((row) => cityTransfers(row, dates, proofsOf(row.city, month)));
    const keyOf = (city: string, { date }: TransferDay) => `${city} ${date}`;
    // A day is unsettled until it is sent and has no review. Days of an unconfirmed city have no
    // known sent state, so they count as unsettled and stay unfolded.
    const unsettled = cities.flatMap(({ row, days }) =>
      days.filter(({ isSent, review }) => !isSent || review).map((day) => keyOf(row.city, day)),
    );
    // The held list may also contain days settled a moment ago, which is why openness is looked up
    // here and not worked out from the day itself.
    const open = new Set(still.hold(unsettled, month).map(({ row }) => row));
    const view = transfersHtml({
      month,
      earlier: monthRestHtml(earlier.data, unpaidLeadersText),
      cities,
      isOpen: (city, day) => open.has(keyOf(city, day)),
      isCurrent: reads.areAmountsCurrent(),
      monthRead: _dirRefreshError || dirError ? "failed" : dirLoading ? "running" : "idle",
      canMark: canMark(),
      canAttach: canAttach(),
    });
    patch(dirbShip, view);
  }

  bindShipmentCells(host, dirbShip, { canMark, canAttach, toggle: sent.toggle, onListed: readAgain });
  reads.on("transfers", renderDirbShip);
  // A month read asks for the earlier debts again, but only while this view is shown and no such
  // request is under way.
  reads.on("month", () => director.shows("transfers") && !earlier.status.loading && earlier.refresh());
  return {
    views: ["transfers"],
    paint({ revalidate }) {
      renderDirbShip();
      const { hasData, failure, loading } = earlier.status;
      // Starts the first read only. After a failure a painting does not try again, so repeated
      // paintings cannot turn into repeated requests.
      if (revalidate && director.shows("transfers") && !hasData && !failure && !loading) void earlier.load();
    },
    leave: () => patch(dirbShip, html``),
  };
}
