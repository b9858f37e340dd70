import { EFFECTS } from "./effects";
import { BoundedMemory, type KeyKind, normalizedText, semanticKey } from "./keys";
import { elementsUnder, type Stage } from "./stage";
import { CELL, EMPTY, ERROR, HIDDEN, KPI, LIMITS, NOTIFICATION, ROW } from "./vocabulary";

const FIELD = "input, select, textarea";
const TYPING_PAUSE_MS = 500;

/** The rules: which change of which element deserves which effect. */
export class Feedback {
  /** The first list of notifications is old news; only later items enter. */
  notificationsPrimed = false;
  private readonly texts = new BoundedMemory();
  private readonly seenRows = new BoundedMemory();
  private readonly seenNotifications = new BoundedMemory();
  private readonly keylessTexts = new WeakMap<Element, string>();
  private readonly errorSignatures = new WeakMap<Element, string>();

  constructor(private readonly stage: Stage) {}

  /** Stores the element's text and answers the change, if one text gave way to another. */
  record(element: Element, kind: KeyKind): { previous: string; value: string } | undefined {
    const value = normalizedText(element);
    const stored = this.texts.store(semanticKey(element, kind, this.stage.route), value);
    const previous = stored ?? this.keylessTexts.get(element);
    if (kind === "value") this.keylessTexts.set(element, value);
    return previous !== undefined && previous !== value && value ? { previous, value } : undefined;
  }

  /**
   * Learns what a page shows when it opens, so that only later changes get feedback. Whether a figure can be seen is asked
   * when it changes: here the browser would lay out the page for the answer, and once more for its frame.
   */
  primePage(page: Element): void {
    for (const element of elementsUnder(page, LIMITS.primedElements)) {
      if (element.matches(KPI) && !element.closest(HIDDEN)) this.record(element, "value");
      if (element.matches(CELL)) this.record(element, "cell");
      if (element.matches(ROW)) this.seenRows.store(this.rowKey(element));
    }
  }

  primeNotifications(): void {
    const items = [...document.querySelectorAll(NOTIFICATION)].slice(0, LIMITS.itemsPerFrame);
    for (const item of items) this.seenNotifications.store(notificationKey(item));
    this.notificationsPrimed = items.length > 0;
  }

  inspectKpi(element: Element): void {
    const change = this.record(element, "value");
    if (!change?.previous || !/\d/.test(change.previous + change.value)) return;
    const { stage } = this;
    // The totals follow every digit. Flashing them each time tells nothing and holds up the next key.
    if (performance.now() - stage.typedAt < TYPING_PAUSE_MS) return;
    stage.pulse(element, EFFECTS.kpi, { route: stage.route, ...change }, () => stage.isEligible(element));
  }

  inspectBadge(element: Element): void {
    const change = this.record(element, "badge");
    if (change) this.stage.pulse(element, EFFECTS.badge, change);
  }

  inspectCell(element: Element): void {
    const change = this.record(element, "cell");
    if (change?.previous) this.stage.pulse(element, EFFECTS.cell, change);
  }

  /** An element that was added to the active page. */
  inspectArrival(element: Element): void {
    if (element.matches(KPI)) this.inspectKpi(element);
    if (element.matches(CELL)) this.inspectCell(element);
    if (element.matches(ROW)) {
      const key = this.rowKey(element);
      if (this.seenRows.isNew(key)) this.stage.pulse(element, EFFECTS.row, { key });
    }
    this.activateEmpty(element);
    if (element.matches(ERROR)) {
      const field = element.matches(FIELD) ? element : element.closest("label")?.querySelector(FIELD);
      // A message line that is painted empty only keeps the place for a later error.
      const blank = element.matches(":empty:not([aria-invalid='true'], [data-motion-error], input)");
      if (!blank) this.signalError(field ?? element, normalizedText(element) || "new-error");
    }
  }

  markNotification(item: Element): void {
    if (!this.seenNotifications.isNew(notificationKey(item)) || !this.notificationsPrimed) return;
    // Inside the closed panel it waits, marked, for the panel to open.
    if (item.closest("#notifPanel[hidden]")) item.classList.add(...EFFECTS.notification.classes);
    else this.stage.pulse(item, EFFECTS.notification);
  }

  activateEmpty(element: Element): void {
    if (element.matches(EMPTY) && !element.matches(".is-error") && !element.closest(HIDDEN)) {
      this.stage.pulse(element, EFFECTS.empty);
    }
  }

  signalError(element: Element, signature: string): void {
    if (!signature || this.errorSignatures.get(element) === signature) return;
    this.errorSignatures.set(element, signature);
    this.stage.pulse(element, EFFECTS.error, { signature });
  }

  forgetError(element: Element): void {
    this.errorSignatures.delete(element);
  }

  private rowKey(row: Element): string {
    return `${this.stage.route}:${row.getAttribute("data-row-id") ?? row.getAttribute("data-motion-row") ?? ""}`;
  }
}

function notificationKey(item: Element): string {
  return item.getAttribute("data-notification-id") || normalizedText(item);
}
