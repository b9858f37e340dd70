/**
 * A figure that counts up, rows that come one after another, confetti. Each ends and clears up by itself.
 *
 *   animateCountUp(figure, takings, gamifReduceMotion(), { format: money });
 */
import { gamifReduceMotion } from "../../dom/less-motion";
import "./motion.css";

const LATE_FRAME_MS = 80;
const REVEAL_STEP_MS = 55;
const LAST_REVEAL_MS = 700;
const PARTICLES = 18;
const CONFETTI_MS = 1500;
const CONFETTI_COLOURS = ["--tier-gold", "--bad", "--good", "--info", "--violet"];

export function randomBetween(least: number, most: number): number {
  return least + Math.random() * (most - least);
}

interface CountUp {
  /** Is given whole numbers. */
  format?(value: number): string;
  dur?: number;
}

/** Give it a freshly painted element: two runs on one would both write. */
export function animateCountUp(
  element: Element,
  target: number,
  reduce: boolean,
  { format = String, dur = 900 }: CountUp = {},
): void {
  const write = (value: number) => element.replaceChildren(format(Math.round(value) || 0));
  if (reduce || !target || document.hidden) return void write(target);
  const startedAt = performance.now();
  let frame = 0;
  function step(): void {
    const part = Math.min(1, (performance.now() - startedAt) / dur);
    write(target * (1 - (1 - part) ** 3));
    if (part < 1) frame = requestAnimationFrame(step);
    else clearTimeout(safety);
  }
  // A tab that goes to the background draws no more frames.
  const safety = setTimeout(() => {
    cancelAnimationFrame(frame);
    write(target);
  }, dur + LATE_FRAME_MS);
  step();
}

/** Nodes of the class `reveal` are unseen until this has reached them. */
export function staggerReveal(nodes: Iterable<Element>, reduce: boolean, { instant = false } = {}): void {
  const waiting = [...nodes].filter((node) => !node.classList.contains("reveal-in"));
  for (const [place, node] of waiting.entries()) {
    const reveal = () => node.classList.add("reveal-in");
    if (reduce || instant) reveal();
    else setTimeout(reveal, Math.min(place * REVEAL_STEP_MS, LAST_REVEAL_MS));
  }
}

function particle(_unused: unknown, place: number): HTMLElement {
  const direction = (2 * Math.PI * place) / PARTICLES + randomBetween(-0.5, 0.5);
  const distance = randomBetween(60, 150);
  const bit = document.createElement("span");
  bit.style.cssText = `--x:${Math.cos(direction) * distance}px;--y:${Math.sin(direction) * distance - 40}px;
    --spin:${randomBetween(-360, 360)}deg;animation-delay:${randomBetween(0, 80)}ms;
    background:var(${CONFETTI_COLOURS[place % CONFETTI_COLOURS.length]})`;
  return bit;
}

export function confettiBurst(anchor: Element | null | undefined): void {
  if (!anchor || gamifReduceMotion() || document.hidden) return;
  anchor.querySelector(".confetti")?.remove();
  const layer = Object.assign(document.createElement("span"), { className: "confetti", ariaHidden: "true" });
  layer.append(...Array.from({ length: PARTICLES }, particle));
  anchor.append(layer);
  setTimeout(() => layer.remove(), CONFETTI_MS);
}
