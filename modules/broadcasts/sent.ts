/*
 * Keeps the list of sent messages on the screen and fetches the detail of the one that is open.
 * The list comes through `createRead`, while details are fetched one by one into a map, and
 * `paint` draws both from the same state. A late answer therefore only fills its own entry and
 * cannot open a card that was closed meanwhile.
 */
import type { BroadcastReply, BroadcastsReply } from "../../contracts/broadcasts";
import type { Host } from "../../contracts/host";
import { html } from "../../lib/dom/html";
import { patch } from "../../lib/dom/patch";
import { cityTitleByCode } from "../../lib/domain/city";
import { accepted, exchange } from "../../lib/net/api";
import { errorMessage } from "../../lib/parse";
import { createRead } from "../../lib/screen/read";
import { historyHtml } from "./history";
import { parseDetail, parseSent } from "./replies";

/** The list of what was sent. One message at a time shows whom it has reached. */
export function createSentMessages(host: Host, list: HTMLElement, notice: HTMLElement) {
  let expandedId: number | undefined;
  // Entries outlive the closing of a card, so a reopened one shows its earlier detail while the
  // new one loads.
  const details = new Map<number, BroadcastReply>();
  const cityTitle = (code: string) => cityTitleByCode(host.state.cities, code) || code;

  const messages = createRead<BroadcastsReply>(host, {
    url: () => "/api/broadcasts",
    parse: parseSent,
    paint,
    notice: () => notice,
    failure: "Ошибка загрузки рассылок",
    skeletonLines: 3,
  });

  function paint(): void {
    patch(list, messages.data ? historyHtml(messages.data.items, { expandedId, details, cityTitle }) : html``);
  }

  async function loadDetail(id: number, isQuiet = true): Promise<void> {
    try {
      const reply = accepted(await exchange(host.transport, `/api/broadcasts/${id}`, { cache: "no-store" }), "Ошибка");
      details.set(id, parseDetail(reply));
    } catch (error) {
      // Only a person's own click reports a failure; `load` and `refresh` leave the earlier detail
      // or the skeleton in place.
      if (!isQuiet) host.toast(errorMessage(error, "Ошибка"), "error");
    }
    paint();
  }

  return {
    async load(): Promise<void> {
      await Promise.all([messages.load(), expandedId && loadDetail(expandedId)]);
    },
    async refresh(): Promise<void> {
      await messages.refresh();
      // The id is read after the list has arrived, so a card opened during the wait is the one
      // refreshed.
      if (expandedId) await loadDetail(expandedId);
    },
    expand(id: number): void {
      // Neither paints nor fetches: the choice shows with the next paint, for instance after
      // `load`.
      expandedId = id;
    },
    toggle(id: number): void {
      expandedId = expandedId === id ? undefined : id;
      paint();
      if (expandedId) void loadDetail(id, false);
    },
  };
}
