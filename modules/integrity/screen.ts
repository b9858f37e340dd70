// «Центр расхождений»: what does not add up in the records, queue by queue, and what people decided about it.

import type { IssueQueue } from "../../contracts/history";
import type { LiveReloadContext } from "../../contracts/live";
import type { Reply } from "../../contracts/reply";
import type { Visit } from "../../contracts/screen";
import { defineScreen } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { html } from "../../lib/dom/html";
import { patch } from "../../lib/dom/patch";
import { withPeriodEnd } from "../../lib/domain/calendar";
import { mayGiveTasks } from "../../lib/domain/task-rights";
import { globals } from "../../lib/globals";
import { asRecord, asRecords, asText } from "../../lib/parse";
import { bindActions } from "../../lib/screen/actions";
import { bindLook } from "../../lib/screen/look/keyboard";
import { createRead } from "../../lib/screen/read";
import { activeFilters, barHtml, contentHtml, stateHtml, summaryHtml, toolsHtml } from "./board";
import {
  afterReview,
  type Centre,
  centreAddress,
  joinPages,
  parseCentre,
  type ReviewKind,
  signatureOf,
} from "./centre";
import {
  type Filters,
  filtersInAddress,
  NO_FILTERS,
  type PeriodName,
  periodDates,
  rememberInAddress,
  withApplied,
} from "./filters";
import { createReviews } from "./reviews";
import { openSource } from "./source";
import { openTaskAbout } from "./task";
import "./integrity.css";

/**
 * Mounts the screen that lists discrepancies with its filters, pages and decisions. Control runs
 * in a circle: a visit or a changed filter sets `filters` and `asked`, the read fetches the
 * address built from `asked`, adopt takes over the reply, and repaint patches each region from the
 * current state. Decisions go through `reviews`, which calls back into the same read and repaint.
 * `filters` is what the controls show, `asked` what was requested and `last` what was painted;
 * they are separate because they can differ while a request is under way. Nothing is painted
 * before `asked` is set.
 */
const TYPING_PAUSE_MS = 280;

export default defineScreen({
  routes: ["integrity"],
  mount(host) {
    const elements = findElements({
      integrityPage: "element",
      integrityBar: "element",
      integrityState: "element",
      integritySummary: "element",
      integrityTools: "element",
      integrityContent: "element",
    });
    // Ids of the unfolded cards. Reloads and new filters leave them alone; only a second toggle
    // removes one.
    const expanded = new Set<string>();
    // Whatever queue the address names, the centre first opens on what is urgent.
    let filters: Filters = { ...NO_FILTERS, queue: "critical" };
    /** The filters as they were asked for. The server may clamp them, which is no reason to read again. */
    let asked: Filters | undefined;
    /** What was last on screen, and for which filters. It stays, dimmed, while other filters are read. */
    let last: { centre: Centre; filters: Filters } | undefined;
    let isFirstVisit = true;
    // The search that waits for a pause in typing. At most one is pending, since choose clears it
    // before setting another.
    let typing: ReturnType<typeof setTimeout> | undefined;

    const read = createRead<Centre>(host, {
      url: () => asked && centreAddress(asked),
      bare: true,
      parse: (reply) => parseCentre(reply, asked?.queue ?? "critical"),
      complete: readLoadedPages,
      pages: {
        // With 50 cases loaded, the next address starts at 50 and carries the cursor. Undefined
        // means that there is nothing more to fetch.
        next: ({ hasMore, issues, nextCursor }) =>
          asked && hasMore ? centreAddress(asked, issues.length, nextCursor) : undefined,
        join: joinPages,
      },
      paint: adopt,
      onNews: repaint,
      failure: "Не удалось загрузить расхождения",
    });
    // The waiting mark of a confirmed decision is dropped once this reload settles, so its promise
    // has to be passed on and not swallowed.
    const reviews = createReviews(host, { settled: () => read.reload(), changed: repaint });

    /** A reload reads as many pages as are on screen, so that it takes none of them away. */
    async function readLoadedPages(first: Reply, signal: AbortSignal): Promise<Reply> {
      // Taken before the new reply replaces the data, while the old list can still be counted.
      const wanted = read.data?.issues.length ?? 0;
      const isFirstPage = !asRecord(first.pagination).offset;
      // A later page goes through unchanged, and so does a saved copy, to which no live pages are
      // added.
      if (!asked || !isFirstPage || first.offlineSavedAt !== undefined) return first;
      let reply = first;
      // With 120 cases on screen and pages of 50, the reply grows to 100 and then 150 before the
      // loop ends.
      while (asRecords(reply.issues).length < wanted && asRecord(reply.pagination).hasMore === true) {
        const issues = asRecords(reply.issues);
        const address = centreAddress(asked, issues.length, asText(asRecord(reply.pagination).nextCursor));
        const response = await host.transport.request(address, { cache: "no-store", signal });
        const page = await host.transport.readJsonSafe(response);
        // One failed page fails the whole reload; returning what was gathered so far would shorten
        // the list without a word.
        if (!response.ok || !Array.isArray(page.issues))
          throw new Error(page.error || "Не удалось загрузить расхождения");
        // An empty page that still claims to have more would keep the loop running forever.
        if (!page.issues.length) break;
        // All but the cases comes from the newest page, so the next round, and later the "more"
        // button, continue from its cursor.
        reply = { ...page, issues: [...issues, ...page.issues] };
      }
      return reply;
    }

    function adopt(centre: Centre | undefined): void {
      if (centre && asked) {
        // Stored under the filters that were asked for, before the line below adjusts `filters` to
        // what the server applied.
        last = { centre, filters: asked };
        const { search } = filters;
        const isTyping = document.activeElement?.matches("[data-integrity-search]");
        // While the search field has focus its text wins, because the reply may answer an earlier
        // state of the typing.
        filters = { ...withApplied(filters, centre.applied), ...(isTyping && { search }) };
        rememberInAddress(filters);
      }
      repaint();
    }

    function repaint(): void {
      if (!asked) return;
      const { state } = host;
      const { cities } = state;
      const { status, data } = read;
      // If the read for new filters failed, the old list must not stand in for its result.
      if (!data && status.failure) last = undefined;
      // No data yet, but an earlier list is at hand: that one stays visible in the meantime.
      const isUpdating = !data && last !== undefined;
      // After a failed reload nobody decides on what may have changed; a saved copy keeps its actions.
      const held = data ?? last?.centre;
      // A copy, because `held` is the very object kept by the read or by `last`; changing it would
      // leave the actions blocked after the failure is over.
      const centre = held && status.failure ? { ...held, state: { ...held.state, actionable: false } } : held;
      patch(elements.integrityBar, barHtml(filters, centre, cities));
      patch(elements.integrityState, html`${stateHtml(centre, status)}`);
      patch(elements.integritySummary, summaryHtml(filters, centre?.summary));
      patch(elements.integrityTools, toolsHtml(filters, centre?.summary, cities));
      // Keeps clicks and focus away from cases that belong to the previous filters.
      elements.integrityContent.inert = isUpdating;
      const context = {
        centre,
        cities,
        isApprover: globals.canApprove(),
        canGiveTask: mayGiveTasks(state),
        isExpanded: (id: string) => expanded.has(id),
        markOf: reviews.markOf,
        running: reviews.running(),
      };
      // An old list is drawn with the filters it was read for, while the bar and the tools already
      // show the new choice.
      patch(elements.integrityContent, contentHtml(context, (isUpdating && last?.filters) || filters, status));
    }

    function choose(change: Partial<Filters>, waitMs = 0): void {
      filters = { ...filters, ...change };
      asked = filters;
      rememberInAddress(filters);
      // Typing three letters in quick succession starts one read, for the last text. A click on
      // another filter during the pause reads at once and includes the search, which `filters`
      // already holds.
      clearTimeout(typing);
      // What is on its way answers an older question.
      if (waitMs) typing = setTimeout(() => read.load(), waitMs);
      else void read.load();
      repaint();
    }

    // Searches the current data and not `last`, so an id from a list that is being replaced finds
    // nothing.
    const issueOf = (id: string) => read.data?.issues.find((issue) => issue.id === id);

    async function review(id: string, kind: ReviewKind): Promise<void> {
      const issue = issueOf(id);
      // Only a decision accepted by the server goes on. One that waits on the device leaves the
      // list as it is and shows through its mark.
      if (!issue || !(await reviews.decide(issue, kind))) return;
      // Shows the effect at once; the reload after it brings the server's own list.
      read.amend((centre) => afterReview(centre, issue, kind));
      await read.reload();
    }

    // Looked up at each call, since repaints patch this region.
    const filterPanel = () => elements.integrityTools.querySelector("details");
    const filterSummary = () => elements.integrityTools.querySelector("summary");

    function closeFilters(): void {
      filterPanel()?.removeAttribute("open");
      // Focus moves to the summary, as a field inside a closed panel cannot keep it.
      filterSummary()?.focus();
    }

    function removeFilter(key: string): void {
      const shown = activeFilters(filters, host.state.cities);
      // The position has to be found before choose repaints the tools without this filter.
      const place = shown.findIndex((filter) => filter.key === key);
      choose(shown[place]?.usual ?? {});
      const left = elements.integrityTools.querySelectorAll<HTMLElement>("[data-integrity-filter-remove]");
      // The next filter has moved into the freed place. Removing the last of three gives min(2,
      // 1), so the new last one gets the focus; with none left the index is -1 and the summary
      // gets it.
      (left[Math.min(place, left.length - 1)] ?? filterSummary())?.focus();
    }

    bindLook(elements.integrityPage, host.signal);
    bindActions(host, elements.integrityPage, {
      click: {
        "integrity-retry": () => read.reload(),
        "error-retry": () => read.reload(),
        "integrity-more": () => read.more(),
        "integrity-filter": (queue) => queue !== filters.queue && choose({ queue: queue as IssueQueue }),
        "integrity-preset": (name) => choose(periodDates(name as PeriodName)),
        "integrity-filter-remove": removeFilter,
        "integrity-search-clear": () => {
          const field = elements.integrityTools.querySelector("input");
          // Typed text lives in the field and not in its markup, so it is emptied directly.
          if (field) field.value = "";
          choose({ search: "" });
          field?.focus();
        },
        "integrity-filter-reset": () => choose(NO_FILTERS),
        "integrity-filter-close": closeFilters,
        "integrity-toggle": (id) => {
          // Set.delete answers whether the id was there: if so the card folds, otherwise it
          // unfolds.
          if (!expanded.delete(id)) expanded.add(id);
          repaint();
        },
        "integrity-open": async (id) => {
          const issue = issueOf(id);
          if (issue) await openSource(host, issue);
        },
        "integrity-task": (id) => {
          const issue = issueOf(id);
          if (issue) openTaskAbout(issue, host.state.cities);
        },
        "integrity-resolve": (id) => review(id, "resolve"),
        "integrity-quick": (id) => review(id, "quick"),
        "integrity-submit": (id) => review(id, "submit"),
        "integrity-reopen": (id) => review(id, "reopen"),
      },
      change: {
        "integrity-date": (end, { value }) => choose(withPeriodEnd(filters, end as "from" | "to", value)),
        "integrity-choice": (field, { value }) => choose({ [field]: value }),
      },
      input: {
        "integrity-search": (_, { value }) =>
          value.trim() !== filters.search && choose({ search: value.trim() }, TYPING_PAUSE_MS),
      },
    });
    elements.integrityTools.addEventListener(
      "keydown",
      (event) => {
        // With the panel closed, Escape goes on to whoever else listens for it.
        if (event.key !== "Escape" || !filterPanel()?.open) return;
        event.preventDefault();
        // This Escape is used up by the panel and must not also act on handlers further out.
        event.stopPropagation();
        closeFilters();
      },
      { signal: host.signal },
    );

    /** One row tells whether anything has moved; the whole list is read only then. */
    async function hasMoved(): Promise<boolean> {
      // Without data there is nothing to compare with, so a full read is due.
      if (!asked || !read.data) return true;
      // Remembered because the queue may be switched during the request; a reply about the old
      // queue says nothing about the new one.
      const { queue } = asked;
      const address = centreAddress(asked, 0, "", 1);
      const response = await host.transport.request(address, { cache: "no-store" });
      const reply = await host.transport.readJsonSafe(response);
      // A refused request counts as no movement. The signature must rest on facts that a reply of
      // one row shares with the full list, or each probe would cause a reload.
      return response.ok && asked.queue === queue && signatureOf(parseCentre(reply, queue)) !== signatureOf(read.data);
    }

    function open(visit: Visit): Promise<boolean> {
      const told = filtersInAddress(location.search, host.state.cities);
      // After the first visit the queue in the address counts, and without one the queue chosen
      // last stays.
      filters = { ...told, queue: isFirstVisit ? "critical" : (told.queue ?? filters.queue) };
      isFirstVisit = false;
      asked = filters;
      // The address may have named another queue than the one that opens, so it is brought in
      // line.
      rememberInAddress(filters);
      const loading = read.reload(visit);
      repaint();
      return loading;
    }

    async function reload(context: LiveReloadContext): Promise<boolean> {
      // A probe that throws is treated as no movement: the list stays and the next round tries
      // again.
      if (context.probe && !(await hasMoved().catch(() => false))) return false;
      return read.refresh(context);
    }

    return {
      open,
      reload,
      reloadsEveryMs: 60_000,
      isProbed: true,
      selection: () => asked && centreAddress(asked),
      liveCity: () => "",
      // Nothing here belongs to the open city.
      cityChanged: repaint,
      // A search still waiting for its pause would otherwise start a read after the screen is
      // left.
      close: () => clearTimeout(typing),
    };
  },
});
