// The view «Одобренные расходы»: the history of all the person's cities, for reading only.

import { findElements } from "../../../lib/dom/elements";
import { patch } from "../../../lib/dom/patch";
import { withPeriodEnd } from "../../../lib/domain/calendar";
import { bindActions } from "../../../lib/screen/actions";
import { createRead } from "../../../lib/screen/read";
import type { Approvals, View } from "../context";
import { paintFilters } from "../filter-fields";
import {
  type ApprovedFilter,
  journalAddress,
  persistApprovedExpenseFilter,
  rememberedFilter,
  usualPeriod,
} from "./filter";
import { joinPages, parseJournal } from "./reply";
import { filtersHtml, listHtml, summaryHtml } from "./view";

/**
 * Each keystroke restarts this pause, so the journal is read once the typing rests.
 */
const TYPING_PAUSE_MS = 250;

export function createApprovedView({ host, receipts, repaint }: Approvals): View {
  const elements = findElements({
    approvalsPage: "element",
    approvedFilters: "element",
    approvedSummary: "element",
    approvedNotice: "element",
    approvedList: "element",
  });
  // Kept beside the filter so that followDay can tell a date nobody touched from one that was
  // chosen. Both must move together.
  let usual = usualPeriod(host);
  let filter = rememberedFilter(host);
  let typingTimer: ReturnType<typeof setTimeout> | undefined;

  // The address is built from the filter at the time it is asked for, so a change needs no new
  // reader. The next page repeats the same filter with the cursor added, and an empty cursor ends
  // the paging.
  const journal = createRead(host, {
    url: () => journalAddress(filter),
    bare: true,
    parse: (reply) => parseJournal(reply, host.state.cities),
    pages: { next: ({ nextCursor }) => nextCursor && journalAddress(filter, nextCursor), join: joinPages },
    onNews: repaint,
    notice: () => elements.approvedNotice,
    failure: "История не загрузилась",
  });

  // Paints from what is held now and reads nothing itself, so it can run at any time. The usual
  // period goes along to show which dates differ from it.
  function paint(): void {
    const { data, status } = journal;
    paintFilters(elements.approvedFilters, filtersHtml(filter, usual, host.state.cities));
    patch(elements.approvedSummary, summaryHtml(data, status));
    patch(elements.approvedList, listHtml(data, status, receipts));
  }

  /** A page that stays open for days goes on with them: what the person has chosen of the period stays. */
  function followDay(): void {
    // The old period has to be kept before it is replaced, as the comparisons below ask what was
    // usual until now.
    const before = usual;
    usual = usualPeriod(host);
    // A chosen end fixes the whole period. Otherwise the end moves to today, and the start moves
    // if it was the usual one: from 2026-07-01 to 2026-07-31 becomes 2026-08-01 to 2026-08-01 a
    // day later, while a start of 2026-07-10 stays.
    if (filter.to !== before.to) return;
    filter = { ...filter, to: usual.to, from: filter.from === before.from ? usual.from : filter.from };
  }

  function choosePeriodEnd(end: "from" | "to", date: string): void {
    // Must come before withPeriodEnd, which works on the current filter and would otherwise start
    // from yesterday's end.
    followDay();
    refreshApprovedFilter(withPeriodEnd(filter, end, date));
  }

  // The shared path of all filter changes. The day is followed first, so that the change lands on
  // top of it and is not overwritten. The filter is saved at once, even when the reading waits.
  function refreshApprovedFilter(change: Partial<ApprovedFilter>, waitMs = 0): void {
    followDay();
    filter = { ...filter, ...change };
    persistApprovedExpenseFilter(host, filter);
    // Cancels a reading that still waits for typing to rest. Its text is already in the filter, so
    // the reading started below covers it, also when another field was changed in the meantime.
    clearTimeout(typingTimer);
    // Drops the records of the former filter, so they are not shown under the new one during the
    // pause.
    journal.clear();
    if (waitMs) typingTimer = setTimeout(() => journal.load(), waitMs);
    else void journal.load();
  }

  bindActions(host, elements.approvalsPage, {
    click: { "approved-expenses-refresh": () => journal.reload(), "approved-expenses-more": journal.more },
    change: {
      "approved-expenses-from": (_, { value }) => choosePeriodEnd("from", value),
      "approved-expenses-to": (_, { value }) => choosePeriodEnd("to", value),
      "approved-expenses-city": (_, { value }) => refreshApprovedFilter({ city: value }),
      "approved-expenses-kind": (_, { value }) => refreshApprovedFilter({ kind: value }),
      "approved-expenses-office": (_, box) => refreshApprovedFilter({ office: box.matches(":checked") }),
    },
    input: {
      "approved-expenses-search": (_, { value }) => refreshApprovedFilter({ search: value }, TYPING_PAUSE_MS),
      "approved-expenses-category": (_, { value }) => refreshApprovedFilter({ category: value }, TYPING_PAUSE_MS),
      "approved-expenses-author": (_, { value }) => refreshApprovedFilter({ author: value }, TYPING_PAUSE_MS),
    },
  });

  return {
    paint,
    // The day is followed before the reading, since the address takes its dates from the filter. A
    // page left open overnight would otherwise ask for yesterday's period.
    load(visit) {
      followDay();
      return journal.reload(visit);
    },
    refresh(context) {
      followDay();
      return journal.refresh(context);
    },
    // Stops a waiting reading from starting after the person has left. The typed text is not lost,
    // as it was saved with the keystroke.
    leave: () => clearTimeout(typingTimer),
  };
}
