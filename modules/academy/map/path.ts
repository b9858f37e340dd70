// The column of modules.
import type { AcademyModuleSummary, AcademyOverview } from "../../../contracts/academy";
import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes } from "../../../lib/dom/marks";
import { moduleKind } from "../frame/kinds";
import { lessonsText } from "../frame/words";

/**
 * In the 64-unit box the radius plus half of the stroke, 26 + 3, stays inside the 32 available.
 */
const RADIUS = 26;
const CIRCUMFERENCE = 2 * Math.PI * RADIUS;

type Ranked = Pick<AcademyModuleSummary, "rank">;

function acadUnlocked({ rank }: Ranked, step: number): boolean {
  // A module without a rank counts as 0 and is open to everybody. Rank 2 at step 1 is locked, at
  // step 2 open.
  return Number(rank || 0) <= step;
}

/** The first module that is open and not done: where the learner stands. In one without any content there is nothing to do. */
export function nextModule({ modules, profile }: AcademyOverview): AcademyModuleSummary | undefined {
  // The order of the list decides, and locked modules are skipped, so a later open one can be
  // found. A learner without a rank is taken as rank 1, just as in `pathHtml`; the two must agree,
  // or the marked module could be drawn locked.
  return modules.find(
    (module) => !module.done && module.lessons + module.tests > 0 && acadUnlocked(module, profile.rank || 1),
  );
}

export function progressOf({ done, tests, testsPassed }: AcademyModuleSummary): number {
  // Only tests move the figure: 2 of 3 passed give about 66.7, however many lessons there are.
  // Without tests it jumps from 0 to 100 when the module is done.
  return tests ? (testsPassed / tests) * 100 : done ? 100 : 0;
}

function acadRing(progress: number, { done, locked }: { done: boolean; locked: boolean }): Html {
  // Rounds first, turns NaN into 0, then keeps the value between 0 and 100, so the arc cannot run
  // past the circle.
  const percent = Math.max(0, Math.min(100, Math.round(progress) || 0));
  // The dash is as long as the whole circle, and the offset hides the part still to do: at 25% it
  // is 122.52 of 163.36, at 100% it is 0. The rotation by -90 degrees starts the arc at the top.
  const offset = CIRCUMFERENCE * (1 - percent / 100);
  const centre = locked ? icon("lock") : done ? icon("check") : `${percent}%`;
  return html`<span class="${classes("acad-ring", done ? "is-done" : locked && "is-locked")}" role="img" aria-label="${`Прогресс ${percent}%`}">
    <svg viewBox="0 0 64 64" fill="none" stroke-width="6"><circle cx="32" cy="32" r="${RADIUS}"/><circle cx="32" cy="32" r="${RADIUS}" stroke-linecap="round" stroke-dasharray="${CIRCUMFERENCE.toFixed(2)}" stroke-dashoffset="${offset.toFixed(2)}" transform="rotate(-90 32 32)"/></svg>
    <span>${centre}</span>
  </span>`;
}

function contentsText({ lessons, tests, testsPassed }: AcademyModuleSummary): string[] {
  // Empty strings are filtered out, so a module with neither lessons nor tests falls through to
  // "скоро".
  const parts = [lessons ? lessonsText(lessons) : "", tests ? `${testsPassed}/${tests} тест.` : ""].filter(Boolean);
  return parts.length ? parts : ["скоро"];
}

function nodeHtml(module: AcademyModuleSummary, step: number, isHere: boolean): Html {
  const isOpen = acadUnlocked(module, step);
  const { label, icon: sign } = moduleKind(module.kind);
  // A locked node carries no module id for the click to open. It is not disabled, so pressing it
  // can still be answered with the reason.
  const mark = isOpen ? html`data-acad-module="${module.id}"` : html`data-acad-locked`;
  const state = classes("acad-node", module.done && "is-done", isOpen ? "is-open" : "is-locked", isHere && "is-here");
  return html`<li data-key="${module.id}"><button class="${state}" type="button" ${mark}>
    ${acadRing(progressOf(module), { done: module.done, locked: !isOpen })}
    <span class="acad-node-text">
      ${isHere && html`<span class="chip tone-info">Ты здесь</span>`}
      <span class="caption">${icon(sign)}${label}</span>
      <b>${typed(module.title)}</b>
      <span class="caption">${dotted(contentsText(module))}</span>
    </span>
    ${icon(isOpen ? "chevron-right" : "lock", "acad-node-way")}
  </button></li>`;
}

export function pathHtml(overview: AcademyOverview): Html {
  // `nextModule` returns an object from this same list, which is why comparing by identity is
  // enough to mark the node.
  const here = nextModule(overview);
  if (!overview.modules.length) return html`<p class="empty">Материалы скоро появятся</p>`;
  return html`<ol class="acad-path">${overview.modules.map((module) =>
    nodeHtml(module, overview.profile.rank || 1, module === here),
  )}</ol>`;
}
