// The critical changes behind one screen: the day that the workday shows, or the city's stock.

import type { Host } from "../../../contracts/host";
import type { Html } from "../../../contracts/html";
import type { Reply } from "../../../contracts/reply";
import { dotted } from "../../../lib/dom/dotted";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { patch } from "../../../lib/dom/patch";
import { actionLabel } from "../../../lib/domain/audit/actions";
import { type ShownEvent, shownEvents } from "../../../lib/domain/audit/merge";
import { actionIcon, belongsToStrip, zoneOf } from "../../../lib/domain/audit/subject";
import { feedTime } from "../../../lib/domain/audit/when";
import { addDaysIso, formatBusinessDate, parseTimestamp } from "../../../lib/domain/dates";
import { globals } from "../../../lib/globals";
import { accepted, exchange, withQuery } from "../../../lib/net/api";
import { asNumber, asRecords, asText } from "../../../lib/parse";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { createRead } from "../../../lib/screen/read";
import { pluralize } from "../../../lib/text";
import { previewHtml } from "../changes";
import { type Feed, parseFeed } from "../feed";
import { authorOf } from "../person";

export type StripKind = "workday" | "inventory";

/**
 * How long an unforced load is content with what was read before.
 */
const FRESH_MS = 45_000;
const FAILURE = "История недоступна";

/**
 * The limits are strings because they go into the query as they are. `nothing` is the note shown
 * under «Изменений не было».
 */
const KINDS = {
  workday: { element: "workdayChangeStrip", limit: "500", nothing: "За этот рабочий день" },
  inventory: { element: "inbChangeStrip", limit: "300", nothing: "По текущему городу" },
} as const;

/**
 * The noun follows the number: 1 изменение, 3 изменения, 5 изменений.
 */
export function changesInWords(count: number): string {
  return `${count} ${pluralize(count, "изменение", "изменения", "изменений")}`;
}

/**
 * Reads the log for one strip, keeps the part that belongs to it and paints it. The screen calls
 * `load`; news from the read comes back through `repaint`, which also calls `changed` so that
 * whoever shows the same changes elsewhere can follow.
 */
export function createStrip(host: Host, kind: StripKind, changed: () => void) {
  const { state } = host;
  const { element, limit, nothing } = KINDS[kind];
  let readAt = 0;
  // The last result of `shown`, with the feed and the day's id that it was made from.
  let made: { feed: Feed; dayId: unknown; items: ShownEvent[]; saves: number } | undefined;

  // `more` is spread last, so it can also replace one of the common parameters.
  const address = (more: Record<string, string> = {}) =>
    withQuery("/api/audit", { preset: "history-critical", city: host.city.code(), limit, ...more });

  // No address means that there is nothing to read and the strip is hidden: no city is chosen, or
  // the person may not see the history. The workday asks for a day on either side too: for 16 July
  // from the 15th to the 17th, and `belongsToStrip` sorts out the rest.
  function url(): string | undefined {
    if (!host.city.code() || !globals.canSeeHistory()) return undefined;
    const { date } = state;
    return address(kind === "workday" && date ? { from: addDaysIso(date, -1), to: addDaysIso(date, 1) } : {});
  }

  /** In a week the workday's changes push those of the stock out of the city's latest. Those are asked for by their kind. */
  function lackingStock({ events, facets, hasMore }: Feed): string[] {
    // Compares the count that the server gives for a kind with the rows that arrived: if it counts
    // 4 and the page holds 2, that kind is asked for. When there are no more rows to fetch,
    // nothing can be lacking.
    const lacking = asRecords(hasMore && facets.entityGroups).filter(({ code, count }) => {
      const isStock = /^(inventory|equipment)/.test(asText(code));
      return isStock && events.filter(({ entity }) => entity === code).length < asNumber(count);
    });
    return lacking.map(({ code }) => address({ entityGroup: asText(code) }));
  }

  /** The log goes by the day of the change, and a closed day is also corrected weeks later. */
  function lateCorrections(): string[] {
    // The main read ends one day after the date, so this one goes on from the second: for 16 July
    // from the 18th. While that day is still to come, there is nothing to ask.
    const from = state.date && addDaysIso(state.date, 2);
    return from && from <= host.city.today() ? [address({ from })] : [];
  }

  // Fills up the first answer before it is parsed for the screen. A saved offline copy is left as
  // it is, without further requests. If one of the further reads is rejected, this is rejected
  // too, so no half-filled log passes for a whole one.
  async function complete(latest: Reply, signal: AbortSignal): Promise<Reply> {
    if ("offlineSavedAt" in latest) return latest;
    const feed = parseFeed(latest);
    const paths = kind === "inventory" ? lackingStock(feed) : lateCorrections();
    if (!paths.length) return latest;
    const further = await Promise.all(
      paths.map(async (path) =>
        parseFeed(accepted(await exchange(host.transport, path, { cache: "no-store", signal }), FAILURE)),
      ),
    );
    const events = [feed, ...further].flatMap((each) => each.events);
    // The answers may overlap, and a row that came twice would be counted twice. The map keeps one
    // for each id, and sorting by falling id puts the newest first again.
    const all = new Map(events.map((event) => [event.id, event]));
    return { ...latest, events: [...all.values()].sort((one, other) => other.id - one.id) };
  }

  const read = createRead<Feed>(host, {
    url,
    complete,
    parse: parseFeed,
    onNews: repaint,
    failure: FAILURE,
  });

  /** The day's id comes with the day, which may be later than its changes. */
  function shown() {
    const feed = read.data;
    if (!feed) return undefined;
    const { cities, dayId, date } = state;
    // Made anew when another feed or another day's id has come; otherwise callers get the same
    // object back. `saves` counts the rows before merging: three quick saves give 3 there and one
    // item.
    if (made?.feed !== feed || made.dayId !== dayId) {
      const own = feed.events.filter((event) => belongsToStrip(kind, event, { dayId, date }, cities));
      made = { feed, dayId, items: shownEvents(own), saves: own.length };
    }
    return made;
  }

  /** A failed quiet read leaves what is shown. */
  const failure = () => (read.status.failure?.mode === "quiet" && read.data ? undefined : read.status.failure);
  // Stricter than `failure`: after a failed quiet read the changes stay on show, but closing them
  // is not offered.
  const canReview = () => read.data?.capabilities.canReview === true && !read.status.failure;

  function lineHtml(): Html {
    const { cities } = state;
    const line = (name: string, title: string, note: Html | string, rest?: Html | false, buttons?: Html) =>
      html`${icon(name)}<div class="change-line"><p><b>${title}</b> <span class="note">${note}</span></p>${rest}</div>${buttons}`;
    const failed = failure();
    if (failed) {
      const retry = buttonHtml({
        label: "Повторить",
        icon: "refresh-cw",
        isSmall: true,
        marks: { "data-audit-context-refresh": kind },
      });
      return line("alert-triangle", "История недоступна", failed.message, false, retry);
    }
    // No items yet means that the log has not been read, and an empty list means that nothing was
    // changed. The two must not be told alike.
    const items = shown()?.items;
    const [latest] = items ?? [];
    if (!items) return line("history", "Изменения", "Загружаю журнал…");
    if (!latest) return line("shield-check", "Изменений не было", nothing);
    const note = dotted(
      [
        html`<span>Автор</span>: ${typed(authorOf(latest).name)}`,
        actionLabel(latest.action, latest.detail),
        feedTime(parseTimestamp(latest.ts), zoneOf(latest, cities)),
        read.status.savedAt !== undefined && "Сохранённые данные",
      ].filter(Boolean),
    );
    // The stock's changes can be closed together right here. On the workday the strip offers just
    // the comparison.
    const buttons = html`<div class="toolbar">
      ${buttonHtml({ label: "Было / стало", icon: "columns-3", isSmall: true, marks: { "data-audit-context-open": kind } })}
      ${
        kind === "inventory" &&
        canReview() &&
        buttonHtml({
          label: "Закрыть",
          icon: "check-check",
          isSmall: true,
          marks: { "data-audit-context-resolve": kind },
        })
      }
    </div>`;
    return line(actionIcon(latest.action), changesInWords(items.length), note, previewHtml(latest, cities, 1), buttons);
  }

  function repaint(): void {
    const strip = document.getElementById(element);
    // The strip may be absent from the page or hidden. Then nothing is painted, but `changed` is
    // still called.
    strip?.toggleAttribute("hidden", url() === undefined);
    if (strip && !strip.hidden) patch(strip, lineHtml());
    changed();
  }

  return {
    element: () => document.getElementById(element),
    shown,
    failure,
    canReview,
    repaint,
    isLoading: () => read.status.loading === "load",
    /** «Рабочий день · Североторск · 16 июля 2026 г.» */
    title: () =>
      kind === "inventory"
        ? `Инвентаризация · ${host.city.title()}`
        : `Рабочий день · ${host.city.title()} · ${formatBusinessDate(state.date)}`,
    // Resolves to whether the strip has current data: true at once if the last read is fresh
    // enough, otherwise as the read ends.
    async load(isForced = false, isQuiet = false, currentSince?: number): Promise<boolean> {
      // A quiet read says nothing until it brings news, but the day may have got its id meanwhile.
      if (!isQuiet || made?.dayId !== state.dayId) repaint();
      // A failure makes even a recent read stale, so the next load asks again.
      const isFresh = read.data && !read.status.failure && Date.now() - readAt < FRESH_MS;
      if (!isForced && isFresh) return true;
      const load = isForced ? read.reload : read.load;
      // Quiet needs something to leave on show. With no data yet, a quiet call becomes an ordinary
      // load, whose failure is told.
      const isRead = await (isQuiet && read.data ? read.refresh({ currentSince }) : load());
      // Only a read that succeeded starts the 45 seconds anew.
      if (isRead) readAt = Date.now();
      return isRead;
    },
  };
}
