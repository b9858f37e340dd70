// The first three, in both presentations.
import { dotted } from "../../lib/dom/dotted";
import { html, typed } from "../../lib/dom/html";
import { gamifReduceMotion } from "../../lib/dom/less-motion";
import { patch } from "../../lib/dom/patch";
import { photoUrlOf } from "../../lib/domain/people";
import { asNumber } from "../../lib/parse";
import { gamifBadgeStrip, shownBadges } from "../../lib/screen/game/badges";
import { meterHtml } from "../../lib/screen/look/figures";
import { podiumHtml, type Standing as Step } from "../../lib/screen/look/podium";
import { animateCountUp, confettiBurst, staggerReveal } from "../../lib/screen/motion/motion";
import {
  figureTexts,
  gamifOpenAttrs,
  gapText,
  lbbFmtVal,
  leaderboardCitiesText,
  levelPillHtml,
  memeHtml,
  streakHtml,
  type View,
} from "./pieces";
import { lbbRowKey, type Metric, PODIUM_PLACES, type Standing } from "./ranking";

/**
 * Applied after shownBadges has made its choice, so the limit counts only badges that may be
 * shown.
 */
const SHOWN_BADGES = 4;
/** A sum that still runs cannot be read. */
const COUNT_UP_MS = 400;

function stepOf(standing: Standing, metric: Metric, view: View): Step {
  const { row, place, value, share } = standing;
  // Takings go first whenever they are not the headline. Together with what figureTexts leaves
  // out, this keeps the metric in force from being written twice.
  const figures = [...(metric === "revenue" ? [] : [view.money(row.revenue)]), ...figureTexts(row, metric, view)];
  const badges = shownBadges(row.badges).slice(0, SHOWN_BADGES);
  // The key comes from the person and not from the place, so a step keeps its identity when the
  // ranking changes.
  return {
    key: lbbRowKey(row),
    place,
    name: row.employee,
    photo: photoUrlOf(row.employee_id),
    badge: memeHtml(standing, view),
    note: html`${levelPillHtml(row)} ${typed(leaderboardCitiesText(row, view))}`,
    aside: row.streak.longest > 0 && streakHtml(row),
    // The count-up writes the figure. Another figure is another element, so two runs never share one.
    figure: html`<span data-key="${lbbFmtVal(value, metric, view)}" data-lbb-countup="${value}"></span>`,
    figureNotes: [
      dotted(figures),
      meterHtml({ value: share, of: 100, size: "thin" }),
      gapText(standing, metric, view),
      badges.length > 0 && gamifBadgeStrip({ badges }),
    ],
    marks: { "data-place": place, ...gamifOpenAttrs(row) },
  };
}

export function paintPodium(element: Element, standings: readonly Standing[], metric: Metric, view: View): void {
  // Standings arrive sorted, so the slice is the top three; a shorter list simply gives fewer
  // steps.
  const steps = standings.slice(0, PODIUM_PLACES).map((standing) => stepOf(standing, metric, view));
  patch(element, podiumHtml("Тройка лидеров", steps));
  // The same formatting as in the figure's data-key, so the number a run ends on is the one its
  // element is keyed by.
  const format = (value: number) => lbbFmtVal(value, metric, view);
  // The :empty test picks figures not written yet. An element that the patch kept already holds
  // its text and is passed over, so a repaint with unchanged values starts no new run.
  for (const figure of element.querySelectorAll<HTMLElement>("[data-lbb-countup]:empty")) {
    animateCountUp(figure, asNumber(figure.dataset.lbbCountup), gamifReduceMotion(), { format, dur: COUNT_UP_MS });
  }
}

/** For a presentation's first paint only: rows come one after another, and the winner gets confetti. */
export function makeEntrance(podium: Element, rows: NodeListOf<Element>, [winner]: readonly Standing[]): void {
  // This must come before the class is added: rows marked "reveal" count on staggerReveal below to
  // bring them in.
  if (gamifReduceMotion()) return;
  for (const row of rows) row.classList.add("reveal");
  staggerReveal(rows, false);
  // A top value of 0 earns no confetti. The step is found by the data-place mark that stepOf sets,
  // so the podium has to be painted before this runs.
  if (winner?.value) confettiBurst(podium.querySelector('[data-place="1"]'));
}
