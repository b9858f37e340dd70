/*
 * Sorts one frame's batch of mutation records and passes each change on to the badges, figures,
 * cells, dialogs and reveals it concerns. Touched elements are read first, then whatever was
 * added, then content that took a skeleton's place. Limits bound the work per frame, and a batch
 * that reaches them ends with the whole page being learned afresh, without effects.
 */
import type { Chrome } from "./chrome";
import { EFFECTS } from "./effects";
import type { Feedback } from "./feedback";
import { isRevealItem, type Reveals } from "./reveals";
import { elementsUnder, type Stage } from "./stage";
import { BADGE, CELL, CHROME, KPI, LIMITS, MODAL, NOTIFICATION, SKELETON } from "./vocabulary";

interface Parts {
  stage: Stage;
  feedback: Feedback;
  chrome: Chrome;
  reveals: Reveals;
}

function elementsOf(nodes: NodeList): Element[] {
  return [...nodes].filter((node) => node instanceof Element);
}

function holdsSkeleton(element: Element): boolean {
  return element.matches(SKELETON) || element.querySelector(SKELETON) !== null;
}

function pageAttributeChanged({ attributeName }: MutationRecord, target: Element, feedback: Feedback): void {
  if (attributeName === "hidden") feedback.activateEmpty(target);
  if (attributeName !== "aria-invalid") return;
  // Forgetting lets the same message shake the field again later; while it is remembered,
  // `signalError` ignores a repeat.
  if (target.getAttribute("aria-invalid") !== "true") feedback.forgetError(target);
  else feedback.signalError(target, Reflect.get(target, "validationMessage") || "aria-invalid");
}

function inspectArrivals(arrivals: readonly Element[], { stage, feedback, chrome, reveals }: Parts): void {
  for (const element of arrivals) {
    if (element.matches(CHROME)) chrome.observe(element);
    if (element.matches(BADGE)) feedback.inspectBadge(element);
    if (element.matches(NOTIFICATION)) feedback.markNotification(element);
    // Badges, notifications and shell elements count wherever they stand; the rest applies to the
    // active page alone.
    if (!stage.isOnPage(element)) continue;
    feedback.inspectArrival(element);
    if (element.matches(MODAL)) chrome.syncModal(element, true);
  }
  reveals.queue(
    arrivals.filter((element) => isRevealItem(element) && stage.isOnPage(element)).slice(0, LIMITS.itemsPerFrame),
  );
  // Set after the loop, so the first notifications to arrive are remembered by `markNotification`
  // but do not enter.
  feedback.notificationsPrimed ||= arrivals.some((element) => element.matches(NOTIFICATION));
}

/** Turns one frame's changes into feedback. */
export function handleChanges(records: readonly MutationRecord[], parts: Parts): void {
  const { stage, feedback, chrome } = parts;
  const targets = new Set<Element>();
  const addedRoots = new Set<Element>();
  // Keyed by container, so several swaps in one container give one pulse, on the latest content.
  const loadedContent = new Map<Element, Element>();

  for (const record of records) {
    // A text change has the text node as its target, so the parent element stands in for it.
    const target = record.target instanceof Element ? record.target : record.target.parentElement;
    if (!target) continue;
    targets.add(target);
    const onPage = stage.isOnPage(target);
    if (record.type === "attributes") {
      chrome.attributeChanged(record, target);
      if (onPage) pageAttributeChanged(record, target, feedback);
    }
    const added = elementsOf(record.addedNodes);
    for (const root of added) if (addedRoots.size < LIMITS.itemsPerFrame) addedRoots.add(root);
    // Counts as loaded only if one record both removes a skeleton and adds an element without one,
    // as replacing all children at once does.
    if (onPage && elementsOf(record.removedNodes).some(holdsSkeleton)) {
      const content = added.find((element) => !holdsSkeleton(element));
      if (content) loadedContent.set(target, content);
    }
  }

  // Elements that stayed are read before new ones, so that a value is compared with its real predecessor.
  const around = (selector: string) => [...new Set([...targets].flatMap((target) => target.closest(selector) ?? []))];
  for (const kpi of around(KPI)) if (stage.isOnPage(kpi)) feedback.inspectKpi(kpi);
  for (const badge of around(BADGE)) feedback.inspectBadge(badge);
  for (const cell of around(CELL)) if (stage.isOnPage(cell)) feedback.inspectCell(cell);

  // Records use up the same allowance as arrivals: with a limit of 300, a batch of 120 records
  // would leave 180 elements to inspect.
  const budget = LIMITS.elementsPerFrame - records.length;
  const arrivals = new Set<Element>();
  for (const root of addedRoots) {
    // A root that was added and removed again within the frame is skipped. The set keeps an
    // element once, even if it lies under two added roots.
    if (root.isConnected) for (const element of elementsUnder(root, budget - arrivals.size)) arrivals.add(element);
  }
  inspectArrivals([...arrivals], parts);
  for (const content of loadedContent.values()) stage.pulse(content, EFFECTS.content);

  // A day's first paint is always over the limits. Unlearned, its figures would miss their first change.
  const shed = records.length >= LIMITS.recordsPerFrame || arrivals.size >= budget;
  if (shed && stage.page) feedback.primePage(stage.page);
}
