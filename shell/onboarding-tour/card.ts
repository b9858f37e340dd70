// The tour on screen: a ring around the step's target and a card beside it. Neither takes a click from the page.
import type { Html } from "../../contracts/html";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import type { TourStep } from "./tracks";

/**
 * CSS pixels kept free between the card and its target, and between the card and the screen's
 * edges.
 */
const GAP = 12;

interface Box {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

interface Size {
  width: number;
  height: number;
}

/**
 * `index` counts from 0: step 0 of 4 reads "1 из 4" and has no way back. `data-tour-go` carries
 * the delta that the tour's click handler turns into a move.
 */
function controls(index: number, count: number): Html {
  return html`<div class="actions">
    <span class="note">${index + 1} из ${count}</span>
    ${index > 0 && html`<button class="btn btn-quiet" type="button" data-tour-go="-1">Назад</button>`}
    <button class="btn btn-main" type="button" data-tour-go="1">${index + 1 < count ? "Далее" : "Завершить"}</button>
  </div>`;
}

function choices(tracks: readonly [string, string][]): Html {
  const buttons = tracks.map(
    ([name, title]) => html`<button class="btn" type="button" data-tour-track="${name}">${title}</button>`,
  );
  return html`<div class="tour-tracks">${buttons}</div>`;
}

export function cardHtml(step: TourStep, index: number, count: number, tracks: readonly [string, string][]): Html {
  return html`<div class="dialog-head">
      <h2 id="tourTitle" class="title">${step.title}</h2>
      <button class="btn btn-quiet btn-icon" type="button" data-tour-end aria-label="Закрыть тур">${icon("x")}</button>
    </div>
    <p id="tourText" class="dialog-text">${step.text}</p>
    ${step.choice ? choices(tracks) : controls(index, count)}`;
}

/** Below the target, else above it, else to its right; over a target that fills the screen, at the screen's foot. */
function placeCard(target: Box | undefined, card: Size, screen: Size): { left: number; top: number } {
  // The furthest left and top that still leave a gap at the opposite edge: a card 300 wide on a
  // screen of 1000 may start at 688 at most.
  const [maxLeft, maxTop] = [screen.width - card.width - GAP, screen.height - card.height - GAP];
  // Centred: (688 + 12) / 2 is 350, the same as (1000 - 300) / 2.
  if (!target) return { left: (maxLeft + GAP) / 2, top: (maxTop + GAP) / 2 };
  // The lower bound is applied last, so on a screen too narrow for the card its left edge stays
  // visible.
  const left = Math.max(GAP, Math.min(target.left, maxLeft));
  if (target.bottom + GAP <= maxTop) return { left, top: Math.max(GAP, target.bottom + GAP) };
  // Two gaps, one under the card and one over it: a card 200 high fits from a target top of 224,
  // and then stands at 12.
  if (target.top - card.height >= 2 * GAP) return { left, top: Math.min(target.top - card.height - GAP, maxTop) };
  const top = Math.max(GAP, Math.min(target.top, maxTop));
  if (target.right + GAP <= maxLeft) return { left: target.right + GAP, top };
  if (target.left - card.width >= 2 * GAP) return { left: target.left - card.width - GAP, top };
  return { left, top: maxTop };
}

/**
 * The card must be displayed by now, since a hidden one measures 0 by 0. The target's box is
 * relative to the viewport, so the result is outdated after a scroll.
 */
export function position(ring: HTMLElement, card: HTMLElement, target: Element | null): void {
  const box = target?.getBoundingClientRect();
  const screen = { width: document.documentElement.clientWidth, height: innerHeight };
  const { left, top } = placeCard(box, { width: card.offsetWidth, height: card.offsetHeight }, screen);
  Object.assign(card.style, { left: `${left}px`, top: `${top}px` });
  ring.classList.toggle("is-idle", !box);
  // Replaces the whole inline style, so without a target nothing is left of the previous box.
  ring.style.cssText = box ? `left:${box.left}px;top:${box.top}px;width:${box.width}px;height:${box.height}px` : "";
}
