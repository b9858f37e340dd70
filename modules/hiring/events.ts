/*
 * Turns clicks, changes, arrow keys and swipes on the two hiring pages into calls on the bridge.
 * Rules are delegated to the page elements and matched by data attributes, so rows can be redrawn
 * without binding again. What is unfolded and which scope is chosen live in the state object taken
 * from the bridge at the start, while the loading, writing and drawing stay behind the bridge.
 * Binding belongs at startup and happens once, since each call adds another keydown listener to
 * the document.
 */
import { type BridgeOf, choice, delegate, flip, isOnControl, marked, repainting } from "../../lib/dom/delegate";
import { isEntryField } from "../../lib/dom/dom";
import { asText } from "../../lib/parse";
import { installInterviewDiscardGuard } from "./discard-guard";
import { bindHiringSwipe } from "./swipe";

/**
 * The literal tuple gives the bridge its type, so a function called below has to be named here
 * first.
 */
export const HIRING_CALLS = [
  "getState",
  "askConfirm",
  "frontendApiFunction",
  "hireSwitchKind",
  "hireToggleKind",
  "renderInterviewsBeta",
  "openInterviewDialog",
  "closeInterviewDialog",
  "handleInterviewAction",
  "renderLeads",
  "renderLeadsBeta",
  "openLeadDialog",
  "handleLeadAction",
  "sendLeadStatus",
] as const;

const PAGES = "#interviewsPage, #leadsPage";

export function bindHiringEvents(bridge: BridgeOf<typeof HIRING_CALLS>): void {
  const state = bridge.getState();
  const changeLeads = repainting(state, () => bridge.renderLeadsBeta());

  function switchByArrow(event: KeyboardEvent): void {
    const direction = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    // Both directions are truthy, so the first test drops just the other keys. Modified arrows are
    // left to the browser.
    if (!direction || event.defaultPrevented || event.altKey || event.ctrlKey || event.metaKey || event.shiftKey)
      return;
    if (state.route !== "leads" && state.route !== "interviews") return;
    // Inside a dialog or an entry field the arrows move the caret or the choice and must not
    // switch the page.
    if (document.querySelector("dialog[open]") || isEntryField(document.activeElement)) return;
    // The default is prevented only if the kind did switch; otherwise the arrow keeps its usual
    // effect.
    if (bridge.hireToggleKind(direction)) event.preventDefault();
  }

  function chooseScope(scope: string): void {
    state.interviewScope = scope;
    for (const tab of document.querySelectorAll<HTMLElement>("[data-interview-scope]")) {
      tab.classList.toggle("active", tab.dataset.interviewScope === scope);
    }
    bridge.renderInterviewsBeta();
  }

  function foldInterview(inside: HTMLElement): void {
    const row = inside.closest<HTMLElement>(".ivb-row");
    state._ivbOpen ??= new Set();
    // The chevron carries the id itself, while a press on the line takes it from the row. The
    // result of flip forces the class, so class and set cannot drift apart. With no row around,
    // the optional call skips its arguments too, and the set stays as it was.
    row?.classList.toggle("open", flip(state._ivbOpen, inside.dataset.ivbToggle ?? row.dataset.interviewId ?? ""));
  }

  function foldLead(inside: HTMLElement): void {
    const row = inside.closest<HTMLElement>(".lb-row");
    state._lbOpen ??= new Set();
    row?.classList.toggle("open", flip(state._lbOpen, inside.dataset.lbToggle ?? row.dataset.leadId ?? ""));
  }

  async function changeLeadStatus(select: HTMLSelectElement): Promise<void> {
    const id = select.closest<HTMLElement>("[data-lead-id]")?.dataset.leadId;
    // Ids in the markup are text, so the record's id is converted before the strict comparison.
    const lead = state.leads.find((candidate) => asText(candidate.id) === id);
    // False: the question about the time of the call was cancelled, and the select has to show the old status.
    if ((await bridge.sendLeadStatus(id, select.value, lead?.callbackAt)) === false) bridge.renderLeads();
  }

  const kindRule = marked("data-hire-kind", (kind) => bridge.hireSwitchKind(kind));
  // The line rule ignores presses on controls: the chevron and the action buttons have rules of
  // their own, and a chevron press handled twice would unfold and fold at once.
  delegate("click", "#interviewsPage", [
    kindRule,
    marked("data-ivb-scope", chooseScope),
    marked("data-ivb-add", () => bridge.openInterviewDialog()),
    ["[data-ivb-toggle]", foldInterview],
    [
      "[data-interview-action], [data-interview-status], [data-interview-edit]",
      (_control, event) => void bridge.handleInterviewAction(event),
    ],
    [".ivb-line", (line, event) => !isOnControl(event) && foldInterview(line)],
  ]);
  delegate("click", "#leadsPage", [
    kindRule,
    marked("data-leads-page", (_page, _button, event) =>
      bridge.frontendApiFunction("TarkelHiring", "changeLeadsPage")?.(event),
    ),
    marked("data-lb-sort", (leadSort) => changeLeads({ leadSort })),
    marked("data-lb-filter", (leadFilter) => changeLeads({ leadFilter })),
    marked("data-lb-add", () => bridge.openLeadDialog()),
    ["[data-lb-toggle]", foldLead],
    marked("data-lead-action", (_action, _control, event) => bridge.handleLeadAction(event)),
    [".lb-line", (line, event) => !isOnControl(event) && foldLead(line)],
  ]);
  delegate("change", "#leadsPage", [choice("[data-lead-status-select]", changeLeadStatus)]);
  document.addEventListener("keydown", switchByArrow);
  bindHiringSwipe(PAGES, (direction) => bridge.hireToggleKind(direction));
  installInterviewDiscardGuard(bridge);
}
