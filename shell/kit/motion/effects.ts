/*
 * Holds the table of effects that the other modules pulse, and the clean-up for classes that stay
 * on elements. A pulse takes its own classes away again, so the clean-up deals with those set
 * directly, and with ripples.
 */
import type { Effect } from "./stage";

/**
 * The first argument becomes the event's name: `kpi-motion` is sent as `tarkel:kpi-motion`.
 */
function effect(name: string, ms: number, ...classes: string[]): Effect {
  return { event: `tarkel:${name}`, ms, classes };
}

/** Each is a bubbling event and classes that go again after at most `ms`. The style sheet owns their look. */
export const EFFECTS = {
  error: effect("error-motion", 420, "motion-error-shake"),
  success: effect("success-motion", 440, "motion-success"),
  badge: effect("badge-motion", 400, "motion-badge-change"),
  cell: effect("cell-motion", 440, "motion-cell-saved"),
  row: effect("row-motion", 460, "motion-row-new"),
  notification: effect("notification-motion", 460, "motion-notification-new", "motion-enter"),
  empty: effect("empty-motion", 460, "motion-empty-active"),
  content: effect("skeleton-motion", 460, "motion-enter"),
  contextButton: effect("fab-action", 360, "motion-fab-action"),
  kpi: effect("kpi-motion", 440, "motion-kpi-changed", "motion-value-change"),
  route: effect("route-motion", 480, "motion-route-enter"),
  portalView: effect("portal-motion", 480, "motion-route-enter"),
} as const;

/** The classes that no pulse takes away by itself. */
const LASTING_CLASSES = [
  "motion-runtime-ready",
  "is-motion-ready",
  "motion-reveal",
  "motion-press",
  "motion-ripple-host",
  "motion-sidebar-active",
  "motion-sidebar-group",
  "motion-sidebar-name",
  "motion-fab-open",
  "is-context-open",
  "motion-modal-open",
  "motion-modal-mobile",
  ...EFFECTS.notification.classes,
];

/**
 * Meant for switching motion off, after the running pulses have ended. The notification classes
 * are included because `markNotification` puts them on items in the closed panel without a pulse,
 * so no timer would remove them.
 */
export function removeTraces(): void {
  const marked = document.querySelectorAll(LASTING_CLASSES.map((name) => `.${name}`).join());
  // The list found above is static, so removing the classes it was selected by does not disturb
  // the loop.
  for (const element of marked) element.classList.remove(...LASTING_CLASSES);
  for (const ripple of document.querySelectorAll(".motion-ripple")) ripple.remove();
}
