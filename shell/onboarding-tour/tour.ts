/*
 * Runs the guided tour, one at a time, held in `tour` from `startTour` to `endTour`. Starting
 * builds the ring and the card; `setStep` then opens the step's screen, waits for its target and
 * renders. Clicks and keys come back through `go`, `chooseTrack` or `endTour`. Since a wait can be
 * overtaken by another move or by the end of the tour, `setStep` checks after it whether its step
 * is still wanted.
 */
import { closest, isEntryField } from "../../lib/dom/dom";
import { setMobileMenu } from "../../lib/dom/mobile-menu";
import { paint } from "../../lib/dom/paint";
import { readStored, writeStored } from "../../lib/storage";
import { state } from "../state";
import { cardHtml, position } from "./card";
import { isStepAvailable, reachTarget, tourTarget } from "./targets";
import { type TourStep, tourStepsFor, tourTrackEntries } from "./tracks";

interface Tour {
  steps: TourStep[];
  index: number;
  ring: HTMLElement;
  card: HTMLElement;
  opener: Element | null;
  listeners: AbortController;
}

const INVITATION_DELAY_MS = 900;

let tour: Tour | undefined;
/**
 * The number of the latest `setStep` call. An earlier call that is still waiting sees another
 * number and gives up.
 */
let newestMove = 0;

/**
 * Seen tours are remembered per person. With `||` an empty `portalAs` is passed over too: employee
 * 7 then gets "tkr_tour_v2:photographer:7".
 */
function tourStorageKey(): string {
  const { profile, portalMode, portalAs } = state;
  if (portalMode) return `tkr_tour_v2:photographer:${portalAs || profile?.employee_id || "self"}`;
  return profile?.id ? `tkr_tour_v2:${profile.id}` : "tkr_tour_v2";
}

function availableSteps(track: string | undefined): TourStep[] {
  const steps = tourStepsFor(state, track).filter(isStepAvailable);
  // A closing card alone is no tour: at least one step must point at something or offer the
  // choice.
  return steps.some(({ target, choice }) => target || choice) ? steps : [];
}

function reflow(): void {
  const step = tour?.steps[tour.index];
  if (tour && step) position(tour.ring, tour.card, tourTarget(step));
}

function render(): void {
  const step = tour?.steps[tour.index];
  if (!tour || !step) return;
  paint(tour.card, cardHtml(step, tour.index, tour.steps.length, tourTrackEntries(state)));
  tour.card.hidden = false;
  reflow();
  tour.card.querySelector<HTMLElement>(".btn-main, [data-tour-track]")?.focus({ preventScroll: true });
}

async function setStep(index: number): Promise<void> {
  const running = tour;
  const step = running?.steps[index];
  if (!running || !step) return;
  const move = ++newestMove;
  const isWanted = () => tour === running && move === newestMove;
  // Set before the wait, so a second "Далее" during it counts on from here: two quick clicks on
  // step 0 lead to step 2.
  running.index = index;
  await reachTarget(step, state.route, isWanted);
  if (!isWanted()) return;
  tourTarget(step)?.scrollIntoView({ block: "nearest", inline: "nearest" });
  render();
}

function endTour(seen = true): void {
  // Written even when no tour is running, as when the invitation is declined.
  if (seen) writeStored(tourStorageKey(), "1");
  document.getElementById("tourInvitation")?.toggleAttribute("hidden", true);
  if (!tour) return;
  const { ring, card, opener, listeners } = tour;
  // Cleared before the rest is taken down, so a `setStep` still waiting finds its tour gone and
  // renders nothing.
  tour = undefined;
  listeners.abort();
  ring.remove();
  card.remove();
  if (opener instanceof HTMLElement) opener.focus({ preventScroll: true });
}

function go(delta: number): void {
  // The choice is a list of one step, so without this check an arrow key there would end the tour:
  // 0 + 1 >= 1.
  if (!tour || tour.steps[tour.index]?.choice) return;
  if (tour.index + delta >= tour.steps.length) endTour();
  else void setStep(tour.index + delta);
}

function chooseTrack(track: string): void {
  const steps = availableSteps(track);
  // If no step of the chosen track can be shown, the choice stays on screen.
  if (!tour || !steps.length) return;
  tour.steps = steps;
  void setStep(0);
}

/** The page stays usable during a tour, so a field, a dialog and a focused control keep their own keys. */
function handleKey(event: KeyboardEvent): void {
  if (isEntryField(event.target) || document.querySelector("dialog[open]")) return;
  if (event.key === "Escape") endTour();
  // Arrows and Enter move the tour only when the focus is on the page itself or in the card;
  // Escape has been handled before that.
  const isOurs = event.target === document.body || closest(event, ".tour-card");
  // Enter on a button counts 0, because the button's own click follows and would move the tour a
  // second time.
  const delta = { ArrowRight: 1, ArrowLeft: -1, Enter: closest(event, "button") ? 0 : 1 }[event.key];
  if (!isOurs || !delta || event.altKey) return;
  event.preventDefault();
  go(delta);
}

function handleClick(event: Event): void {
  // `data-tour-end` has no value and reads as an empty string, so it is compared with undefined
  // below, not tested for truth.
  const { tourGo, tourTrack, tourEnd } = closest(event, "button")?.dataset ?? {};
  if (tourGo) go(Number(tourGo));
  else if (tourTrack) chooseTrack(tourTrack);
  else if (tourEnd !== undefined) endTour();
}

/** Without `force` a tour that was seen on this device does not start again. */
export function startTour(force = false, track = ""): void {
  if (tour || (!force && readStored(tourStorageKey()))) return;
  const steps = availableSteps(track);
  if (!steps.length) return;
  setMobileMenu(false);
  const ring = Object.assign(document.createElement("div"), { className: "tour-ring is-idle" });
  // Hidden until `render`, which comes after the first target was found or the wait for it ran
  // out.
  const card = Object.assign(document.createElement("section"), { className: "tour-card", hidden: true });
  card.setAttribute("role", "dialog");
  card.setAttribute("aria-labelledby", "tourTitle");
  card.setAttribute("aria-describedby", "tourText");
  document.body.append(ring, card);
  tour = { steps, index: 0, ring, card, opener: document.activeElement, listeners: new AbortController() };

  const { signal } = tour.listeners;
  // Needs no signal: this listener goes with the card.
  card.addEventListener("click", handleClick);
  document.addEventListener("keydown", handleKey, { signal });
  addEventListener("resize", reflow, { signal });
  // Scroll events of inner elements do not bubble; capturing them keeps the ring on a target
  // inside a scrolling panel.
  addEventListener("scroll", reflow, { signal, capture: true, passive: true });
  // Data that arrives late moves the target without either event.
  const layout = new ResizeObserver(reflow);
  layout.observe(document.body);
  signal.addEventListener("abort", () => layout.disconnect());
  void setStep(0);
}

/** From the settings, where it may have been seen already. */
export function restartTour(track: string): void {
  writeStored(tourStorageKey(), null);
  startTour(true, track);
}

/** A newcomer is only invited, from the sidebar: a tour that came by itself would stand between them and a check. */
export function maybeStartTour(): void {
  setTimeout(() => {
    const invitation = document.getElementById("tourInvitation");
    // Stops where the page has no invitation and also where it is already showing, so its buttons
    // do not get a second pair of listeners meanwhile.
    if (!invitation?.hidden || tour || state.portalMode || readStored(tourStorageKey())) return;
    invitation.hidden = false;
    invitation.querySelector("[data-tour-accept]")?.addEventListener("click", () => startTour(true));
    invitation.querySelector("[data-tour-decline]")?.addEventListener("click", () => endTour());
  }, INVITATION_DELAY_MS);
}
