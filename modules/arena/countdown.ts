import { serverNow } from "../../lib/net/server-clock";
import { twoDigits } from "../../lib/text";

export function countdownText(secondsLeft: number): string {
  if (secondsLeft <= 0) return "время вышло";
  const hours = Math.floor(secondsLeft / 3600);
  const clock = [twoDigits(Math.floor(secondsLeft / 60) % 60), twoDigits(secondsLeft % 60)];
  return `осталось ${(hours ? [hours, ...clock] : clock).join(":")}`;
}

/** Written past the painter, so that a card's markup does not change with every second. */
export function updateCountdown(root: Element): void {
  for (const chip of root.querySelectorAll<HTMLElement>("[data-duel-countdown]")) {
    const end = Date.parse(chip.dataset.duelCountdown ?? "");
    const words = chip.querySelector("span")?.firstChild;
    if (Number.isNaN(end) || !words) continue;
    const secondsLeft = Math.floor((end - serverNow()) / 1000);
    // Until its window begins, the chip says when that will be.
    if (secondsLeft > Number(chip.dataset.duelMinutes) * 60) continue;
    const text = countdownText(secondsLeft);
    if (words.nodeValue !== text) words.nodeValue = text;
  }
}

export function runCountdown(root: Element, signal: AbortSignal): void {
  const timer = setInterval(() => updateCountdown(root), 1000);
  signal.addEventListener("abort", () => clearInterval(timer));
}
