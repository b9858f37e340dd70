// The leads of the city, as a board of rows or as the classic cards: one choice, one search and one pager for both.
import type { LeadRecord } from "../../../contracts/hiring";
import type { Html } from "../../../contracts/html";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { isHiringOnly } from "../../../lib/domain/hiring-only";
import { bindActions } from "../../../lib/screen/actions";
import { bindListSearch, matchesSearch, nothingFoundHtml } from "../../../lib/screen/list-search";
import { boardHtml } from "../../../lib/screen/look/board";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { pageOf, pagerHtml } from "../../../lib/screen/look/pager";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { revealRow } from "../../../lib/screen/reveal";
import type { Hiring } from "../context";
import { lbRowHtml, leadCard } from "./cards";
import { CALLBACK_QUEUE, chosenLeads, countByStatus, LEADS_PAGE_SIZE } from "./choice";
import { boardFunnelHtml, stageFilterHtml } from "./filters";

/**
 * The order of the checks decides the message: a search query wins over the filter, so an
 * unmatched search inside the callback queue reads as "nothing found", not as an empty queue. Any
 * other filter falls through to the general text with the add button.
 */
function noLeadsHtml(query: string, filter: string): Html {
  if (query) return nothingFoundHtml(query);
  if (filter === CALLBACK_QUEUE)
    return emptyHtml({
      icon: "phone",
      title: "Очередь пуста",
      text: "Никого не нужно перезвонить — все лиды обработаны.",
    });
  const action = buttonHtml({ label: "Добавить лида", icon: "user-plus", marks: { "data-lb-add": true } });
  return emptyHtml({ icon: "user-plus", title: "Лидов нет", text: "Добавь кандидата на обзвон.", action });
}

/**
 * The elements are looked up once and the handlers bound once, here. The returned functions share
 * `view`, `unfolded` and `search` through the closure, so one list keeps one choice across
 * repaints.
 */
export function createLeadList(hiring: Hiring, stuckDays: (id: string) => number | undefined) {
  const { host, presentation, leadSources } = hiring;
  const { leadsListWrap, lbFunnel, leadFilters, leadSourceFilters, leadsFind, leadsSort, leadsList, leadsSearch } =
    findElements({
      leadsListWrap: "element",
      lbFunnel: "element",
      leadFilters: "element",
      leadSourceFilters: "element",
      leadsFind: "element",
      leadsSort: "select",
      leadsList: "element",
      leadsSearch: "input",
    });
  const search = bindListSearch(host, leadsSearch, hiring.repaint);
  // `pageContext` records which choice `page` belongs to; listHtml compares and rewrites both on
  // each pass.
  const view = { filter: "all", sort: "date_desc", page: 1, pageContext: "" };
  // Ids of the board rows that stand open. They are kept outside the markup, so a row stays open
  // when the list is repainted or paged.
  const unfolded = new Set<string>();

  function listHtml(visible: readonly LeadRecord[], query: string): Html {
    const isBoard = presentation.isBoard();
    // A page number only makes sense for one particular list. If the city, source, filter, sort,
    // query or layout differs from the last pass, the strings differ and the list restarts at page
    // 1: on page 3, a new sort order leads back to page 1, while a mere repaint stays on 3.
    const pageContext = JSON.stringify([host.city.code(), leadSources.chosen, view.filter, view.sort, query, isBoard]);
    const page = pageOf(visible, pageContext === view.pageContext ? view.page : 1, LEADS_PAGE_SIZE);
    // The number that pageOf settled on is stored, not the requested one, so the next pass starts
    // from the page really shown.
    Object.assign(view, { pageContext, page: page.number });
    if (!page.total) return html`<div class="panel">${noLeadsHtml(query, view.filter)}</div>`;
    const look = { timezone: host.city.timezone(), canDelete: !isHiringOnly(host.state.profile) };
    const found = query || view.filter !== "all" ? `Найдено ${page.total}` : `Всего лидов ${page.total}`;
    const note = html`<p class="note"><span>${found}</span> · <span>${`показано ${page.items.length}`}</span></p>`;
    const pager = pagerHtml(page, "Страницы лидов", { mark: "data-leads-page" });
    if (!isBoard)
      return html`${note}<div class="lead-cards">${page.items.map((lead) => leadCard(lead, stuckDays(lead.id), look))}</div>${pager}`;
    const rows = page.items.map((lead) => lbRowHtml(lead, unfolded.has(lead.id), look));
    return html`${note}${boardHtml({ label: "Лиды", columns: "11.5rem 9rem", rows, foot: pager })}`;
  }

  function paint(): void {
    const { data } = hiring.leads;
    // Without data only the list is emptied; the funnel and the filters keep what they last
    // showed.
    if (!data) return void patch(leadsList, html``);
    const isBoard = presentation.isBoard();
    const query = search.query();
    const ofSource = data.leads.filter(leadSources.matches);
    // On the board the counts follow the chosen source; the cards use the counts delivered with
    // the data. Neither is narrowed by the search query.
    const [counts, total] = isBoard ? [countByStatus(ofSource), ofSource.length] : [data.counts, data.leads.length];
    const found = data.leads.filter(({ name, phone, comment, source, cityName }) =>
      matchesSearch(query, [name, phone, comment, source, cityName]),
    );
    const chosen = chosenLeads(found, view.filter, view.sort);
    lbFunnel.toggleAttribute("hidden", !isBoard);
    patch(lbFunnel, boardFunnelHtml(counts, total, view.filter));
    patch(leadFilters, stageFilterHtml(counts, total, view.filter));
    // The source filter gets the leads before the source is applied, and only the list below is
    // narrowed by it. Passing the narrowed leads would hide the other sources from it.
    patch(leadSourceFilters, leadSources.html(chosen));
    // A control carries `folds` while it stands at its default, and loses it once it affects the
    // list.
    leadsFind.classList.toggle("folds", !query);
    leadsSort.classList.toggle("folds", view.sort === "date_desc");
    leadSourceFilters.classList.toggle("folds", leadSources.chosen === "all");
    patch(leadsList, listHtml(chosen.filter(leadSources.matches), query));
  }

  // Callers need not reset the page when they change the filter or the sort, because listHtml
  // notices the new context.
  function show(change: Partial<typeof view>): void {
    Object.assign(view, change);
    paint();
  }

  function changeLeadsPage(page: string, { dataset }: HTMLElement): void {
    show({ page: Number(page) });
    // Repainting may disable or replace the pressed button, so focus goes to the enabled button
    // with the same key, or else to the current page mark.
    const same = leadsList.querySelector<HTMLElement>(`[data-page-key="${dataset.pageKey}"]:enabled`);
    (same ?? leadsList.querySelector<HTMLElement>(".pager [aria-current]"))?.focus({ preventScroll: true });
  }

  function toggle(id: string): void {
    // `delete` returns true only if the id was present, so one call both tests and folds;
    // otherwise the row is unfolded.
    if (!unfolded.delete(id)) unfolded.add(id);
    paint();
  }

  bindActions(host, leadsListWrap, {
    click: {
      "lead-filter": (filter) => show({ filter }),
      "leads-page": changeLeadsPage,
      "lb-toggle": toggle,
    },
    change: { "lead-sort": (_mark, { value }) => show({ sort: value }) },
  });

  // Does not paint, so the change shows at the next `paint`. Sort order and search text stay as
  // they are.
  function reset(): void {
    view.filter = "all";
    unfolded.clear();
  }

  /** Nothing that was chosen before may hide the lead, and its page is opened. */
  function reveal(id: string): boolean {
    // An id that is not among the loaded leads returns false before any choice is touched.
    if (!hiring.leads.data?.leads.some((lead) => lead.id === id)) return false;
    search.clear();
    leadSources.chosen = "all";
    unfolded.add(id);
    // This first paint must come before the page is set. It stores the context of the cleared
    // choice; without it the next pass would see a changed context and fall back to page 1.
    show({ filter: "all" });
    const leads = chosenLeads(hiring.leads.data.leads, view.filter, view.sort);
    // The position is taken in the same filtered and sorted order that paint uses. With a page
    // size of 20, index 45 gives floor(2.25) + 1 = page 3.
    show({ page: Math.floor(leads.findIndex((lead) => lead.id === id) / LEADS_PAGE_SIZE) + 1 });
    revealRow(leadsList.querySelector(`[data-key="${CSS.escape(id)}"]`));
    return true;
  }

  return { paint, reset, reveal, search };
}
