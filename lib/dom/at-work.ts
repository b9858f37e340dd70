import { endTellingOfNew, tellOfNew } from "./new-rows";
import { isUnderHand, showAsIs } from "./still-rows";

/**
 * Whether somebody's pointer or focus is in the list: then nothing may move in it that they have not moved themselves. A
 * button keeps the focus after a click, when the pointer is long gone.
 */
export function isAtWork(list: Element): boolean {
  const { activeElement } = document;
  return isUnderHand(list) || (list.contains(activeElement) && activeElement?.matches(":focus-visible") === true);
}

/** Whoever rests for so long is away, or has seen what stands there. */
const REST_MS = 10_000;

interface HeldRow<Row> {
  row: Row;
  /** It has left the list, or its place there. */
  isGone: boolean;
}

export interface StillList<Row> {
  /** The rows as they are to be drawn. `choice` names what the person wants to see: for another one nothing is held. */
  hold(rows: readonly Row[], choice?: string): readonly HeldRow<Row>[];
  /** For whoever has asked for the list as it is now. */
  letGo(): void;
}

/**
 * A list that stands still while somebody is at work in it, so that their next press meets the row that they have read,
 * whoever decides about the others. What has left stays at its place, to be drawn greyed, and what is new waits. The list
 * is painted anew once the pointer leaves it, a finger scrolls it or the hand rests.
 *
 *   const still = createStillList<Item>(list, ({ id }) => id, repaint, host.signal);
 *   still.hold(items, filter).map(({ row, isGone }) => rowHtml(row, isGone))    // at each paint
 */
export function createStillList<Row>(
  list: HTMLElement,
  keyOf: (row: Row) => string,
  repaint: () => void,
  signal: AbortSignal,
): StillList<Row> {
  let drawn: readonly Row[] = [];
  let drawnFor: string | undefined;
  let isBehind = false;
  let rest: ReturnType<typeof setTimeout> | undefined;

  function letGo(): void {
    drawn = [];
  }

  function release(): void {
    if (!isBehind) return;
    letGo();
    showAsIs(repaint);
  }

  function awaitRest(): void {
    clearTimeout(rest);
    rest = isBehind ? setTimeout(release, REST_MS) : undefined;
  }

  function hold(rows: readonly Row[], choice = ""): readonly HeldRow<Row>[] {
    const present = new Map(rows.map((row) => [keyOf(row), row]));
    const before = drawn.map(keyOf);
    const mayHold = choice === drawnFor && before.some((key) => present.has(key));
    const wasBehind = isBehind;
    isBehind = mayHold && String(before) !== String([...present.keys()]) && isAtWork(list);
    if (isBehind !== wasBehind) awaitRest();
    drawn = isBehind ? drawn.map((row) => present.get(keyOf(row)) ?? row) : rows;
    const waiting = [...present.keys()].filter((key) => isBehind && !before.includes(key)).length;
    if (waiting) tellOfNew(list, waiting);
    else if (wasBehind) endTellingOfNew(list);
    drawnFor = choice;
    return drawn.map((row) => ({ row, isGone: !present.has(keyOf(row)) }));
  }

  // By then the pointer or the focus is elsewhere. A finger's stays where it has tapped, until it scrolls.
  const leave = () => setTimeout(() => isBehind && !isAtWork(list) && release());
  for (const type of ["pointerleave", "focusout"]) list.addEventListener(type, leave, { signal });
  list.addEventListener("pointercancel", release, { signal });
  for (const type of ["pointermove", "pointerdown", "keydown"]) list.addEventListener(type, awaitRest, { signal });
  signal.addEventListener("abort", () => clearTimeout(rest));

  return { hold, letGo };
}
