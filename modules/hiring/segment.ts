// Interviews and leads are one section with one menu entry. Switching between them happens in place, without the
// router, so this file itself writes the route that live reloads, the context button and the rails follow.
import { warnOnFailure } from "../../lib/async";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { paint, paintText } from "../../lib/dom/paint";
import { globals } from "../../lib/globals";
import { writeStored } from "../../lib/storage";

type HiringKind = "interviews" | "leads";

function segmentButton(kind: HiringKind, picture: string, label: string) {
  return html`<button type="button" class="fnb2-seg-btn" role="tab" data-hire-kind="${kind}">
    ${icon(picture)}<span>${label}</span><small class="fnb2-seg-sum" data-hire-sum="${kind}">—</small>
  </button>`;
}

const SEGMENT = html`<div class="fnb2-seg-track segments" role="tablist" aria-label="Раздел найма"
  title="Свайп ← → или стрелки ← → переключают Собеседования и Лиды" aria-keyshortcuts="ArrowLeft ArrowRight">
  <span class="fnb2-seg-thumb" aria-hidden="true" hidden></span>
  ${segmentButton("interviews", "calendar-clock", "Собеседования")}${segmentButton("leads", "git-fork", "Лиды")}
</div>`;

function applyHireNav(): void {
  for (const link of document.querySelectorAll<HTMLElement>('a[data-route="interviews"], a[data-route="leads"]')) {
    const isSectionEntry = link.dataset.route === "interviews";
    link.classList.toggle("active", isSectionEntry);
    link.ariaCurrent = isSectionEntry ? "page" : null;
  }
}

function renderHireSeg(): void {
  const { route, leads, interviews } = globals.state;
  const shown: HiringKind = route === "interviews" ? "interviews" : "leads";
  const date = globals.cityDateIso();
  const today = interviews.filter(
    ({ scheduledDate, status }) => scheduledDate === date && (status === "planned" || status === "confirmed"),
  );
  const counts = {
    interviews: today.length ? `${today.length} сегодня` : "—",
    leads: leads.length ? `${leads.length} в воронке` : "—",
  };
  for (const container of document.querySelectorAll<HTMLElement>("#hireSegIv, #hireSegLeads")) {
    paint(container, SEGMENT);
    container.dataset.built = "1";
    // The segment's styles are the expense screen's, which know a left and a right slot by these names.
    container.dataset.kind = shown === "leads" ? "ad" : "expense";
    for (const [kind, count] of Object.entries(counts)) {
      const button = container.querySelector(`[data-hire-kind="${kind}"]`);
      button?.classList.toggle("is-active", kind === shown);
      button?.setAttribute("aria-selected", String(kind === shown));
      paintText(container.querySelector(`[data-hire-sum="${kind}"]`), count);
    }
  }
}

function hireSwitchKind(wanted?: string): void {
  const { state } = globals;
  const kind: HiringKind = wanted === "interviews" ? "interviews" : "leads";
  if (kind === state.route) return;
  if (kind === "leads") globals.closeInterviewDialog?.();
  state.leadsBeta = true;
  state.interviewsBeta = true;
  state.route = kind;
  history.replaceState(history.state, "", `#${kind}`);
  writeStored("tkr_route", kind);
  globals.showRouteFrame(kind);
  applyHireNav();
  renderHireSeg();
  if (kind === "leads") globals.loadLeads?.();
  else globals.loadInterviews?.();
  warnOnFailure("[hiring] rail sweep failed", () => globals.layoutSweep(kind));
}

function hireToggleKind(): true {
  hireSwitchKind(globals.state.route === "leads" ? "interviews" : "leads");
  if (navigator.userActivation?.hasBeenActive) navigator.vibrate?.(8);
  return true;
}

export const hiringSegment = { applyHireNav, hireSwitchKind, hireToggleKind, renderHireSeg };
