// Interviews and leads are one section with one menu entry, and a switch between them.
import type { HiringList } from "../../contracts/hiring";
import { isEntryField } from "../../lib/dom/dom";
import { findElements } from "../../lib/dom/elements";
import { patch } from "../../lib/dom/patch";
import { bindActions } from "../../lib/screen/actions";
import { tabsHtml } from "../../lib/screen/look/controls";
import type { Hiring, Part } from "./context";
import { bindHiringSwipe } from "./swipe";

/**
 * Both the routes of this part and the values `shownList` can answer; on the section's other
 * routes it answers `undefined`.
 */
const LISTS: readonly HiringList[] = ["interviews", "leads"];

export function createSegment(hiring: Hiring, switchTo: (route: string) => void): Part {
  const { host } = hiring;
  const { hireSegIv, hireSegLeads } = findElements({ hireSegIv: "element", hireSegLeads: "element" });
  const shownList = () => LISTS.find((kind) => kind === hiring.route());

  // Each list's page has a bar of its own, and only the one on view is patched. With three
  // interviews today, one of them cancelled, the tab says "2 сегодня"; zero and a list not yet
  // read both give a dash.
  function paint(): void {
    const date = host.city.today();
    const today = hiring.interviews.data?.interviews.filter(
      // As the tile and the list below count them.
      ({ scheduledDate, status }) => scheduledDate === date && status !== "cancelled",
    ).length;
    const leads = hiring.leads.data?.leads.length;
    patch(
      shownList() === "leads" ? hireSegLeads : hireSegIv,
      tabsHtml({
        label: "Раздел найма",
        mark: "data-hire-kind",
        chosen: hiring.route(),
        choices: [
          {
            value: "interviews",
            icon: "calendar-clock",
            label: "Собеседования",
            count: today ? `${today} сегодня` : "—",
          },
          { value: "leads", icon: "git-fork", label: "Лиды", count: leads ? `${leads} в воронке` : "—" },
        ],
      }),
    );
  }

  function toggle(): void {
    switchTo(shownList() === "leads" ? "interviews" : "leads");
    // Browsers block vibration before the person has touched the page, and some have no `vibrate`
    // at all.
    if (navigator.userActivation?.hasBeenActive) navigator.vibrate?.(8);
  }

  // Either arrow toggles, as there are just two lists. The listener sits on the document until the
  // host's signal ends it, so it must check that a list is on view. Combinations such as Alt+Left
  // stay with the browser.
  function switchByArrow(event: KeyboardEvent): void {
    const isPlain = !(event.defaultPrevented || event.altKey || event.ctrlKey || event.metaKey || event.shiftKey);
    if (!isPlain || !["ArrowLeft", "ArrowRight"].includes(event.key) || !shownList()) return;
    // There the arrows move the caret or the choice.
    if (document.querySelector("dialog[open]") || isEntryField(document.activeElement)) return;
    event.preventDefault();
    toggle();
  }

  // The tab's value arrives as the route, so the values in `choices` must be names of routes.
  for (const bar of [hireSegIv, hireSegLeads]) bindActions(host, bar, { click: { "hire-kind": switchTo } });
  document.addEventListener("keydown", switchByArrow, { signal: host.signal });
  bindHiringSwipe("#interviewsPage, #leadsPage", toggle, host.signal);

  return {
    routes: LISTS,
    paint,
    open() {
      // Only a recruiter's menu has an entry of its own for the leads.
      const lit = document.querySelector('.nav-item[data-route="leads"]') ? hiring.route() : "interviews";
      // Both links are set each time, so the one that was left loses its mark; `null` removes
      // `aria-current` altogether.
      for (const link of document.querySelectorAll<HTMLElement>('a[data-route="interviews"], a[data-route="leads"]')) {
        const isLit = link.dataset.route === lit;
        link.classList.toggle("active", isLit);
        link.ariaCurrent = isLit ? "page" : null;
      }
    },
  };
}
