// The number on the bell and on the installed application's icon: what waits for this person.
import { paintText } from "../../../lib/dom/paint";

const STEP_MS = 45;
/** A longer way is taken in one leap. */
const LONGEST_COUNT = 30;

interface BellElements {
  button: HTMLElement;
  badge: HTMLElement;
}

export function createBadge({ button, badge }: BellElements) {
  /** Unknown at first: the icon still wears the number with which the application was left. */
  let shown: number | undefined;
  let counting: ReturnType<typeof setTimeout> | undefined;

  function step(value: number, target: number): void {
    paintText(badge, value > 99 ? "99+" : String(value));
    if (value !== target) counting = setTimeout(() => step(value + Math.sign(target - value), target), STEP_MS);
  }

  function shake(): void {
    button.classList.remove("shake");
    // Reading the layout makes the browser see the class go, so that the animation starts anew.
    void button.offsetWidth;
    button.classList.add("shake");
  }

  return (next: number): void => {
    if (next === shown) return;
    const before = shown ?? 0;
    shown = next;
    clearTimeout(counting);
    button.ariaLabel = next ? `Уведомления: требуют внимания ${next}` : "Уведомления";
    button.classList.toggle("has-unread", next > 0);
    badge.hidden = next === 0;
    if (next > 0) step(Math.abs(next - before) > LONGEST_COUNT ? next : before + Math.sign(next - before), next);
    if (next > before) shake();
    const marked = next ? navigator.setAppBadge?.(next) : navigator.clearAppBadge?.();
    marked?.catch(() => undefined);
  };
}
