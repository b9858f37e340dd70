// A decided card slides out, and the cards of its city glide into the gap.
import { sleep } from "../../../lib/async";
import { gamifReduceMotion } from "../../../lib/dom/less-motion";

const EXIT_MS = 140;
const GLIDE = { duration: 220, easing: "cubic-bezier(.2,.8,.2,1)" };

/** The card already carries its exit classes; `remove` takes it off the page. */
export async function removeWithMotion(card: Element | undefined, remove: () => void): Promise<void> {
  if (!card || gamifReduceMotion()) return remove();
  await sleep(EXIT_MS);
  const places = [...(card.parentElement?.children ?? [])].map(
    (other) => [other, other.getBoundingClientRect()] as const,
  );
  remove();
  const moves = places.flatMap(([other, before]) => {
    const after = other.getBoundingClientRect();
    return other.isConnected ? { other, x: before.left - after.left, y: before.top - after.top } : [];
  });
  for (const { other, x, y } of moves) {
    if (Math.abs(x) >= 1 || Math.abs(y) >= 1) other.animate({ translate: [`${x}px ${y}px`, "0 0"] }, GLIDE);
  }
}
