/**
 * Lists that stand still while a hand is in them, so that the next press meets the row that the person has read, whoever has
 * changed the others. `patch` asks here by itself: a row that has left stays greyed at its place, one that is new waits, and
 * none changes places until the hand leaves the list, scrolls it or rests.
 *
 * What somebody has asked for shows at once: whatever is painted while their press is being handled, or soon after one
 * elsewhere, as on a filter or in a dialog.
 */
import { PAINTED } from "./paint";
import type { Drawn } from "./patch-drawn";

/** A record's row or card, or the head above some. */
const ROW = ":is([role=group], article, details, li, tr, h3)[data-key]";
const PRESSES = ["click", "change", "submit", "keydown", "drop"];
const CONTROLS = "a, button, input, label, select, summary, [role=button]";
/** Within this time the server has answered what was asked for. */
const ASKED_MS = 2000;
/** On a slow line a new record may take so long to come. Whoever does not see it enters it again. */
const NEW_MS = 15_000;
/** Whoever rests for so long is away, or has seen what stands there. */
const REST_MS = 10_000;

/** The last press, what it went through, and whether it has decided about a row there. */
const NOTHING = { path: [] as readonly EventTarget[], isInRow: false, isDecision: false };
let asked = { ...NOTHING, at: Number.NEGATIVE_INFINITY };
/** By host, what shows the list as it is by now. */
const behind = new Map<Element, () => void>();
let rest: ReturnType<typeof setTimeout> | undefined;
let isReleasing = false;
/** A pointer that rests where the page happens to open under it is no hand at work. */
let hasMoved = false;

function isInList(host: Element, target: Element | undefined): boolean {
  if (!target || !host.contains(target)) return false;
  const row = target.closest(ROW);
  // Between two rows the hand is on what holds them.
  return row ? host.contains(row) : target.querySelector(ROW) !== null;
}

/** Where the hand is, if it is in a list of the host's and the person waits for nothing that they have asked for. */
function handIn(host: Element): Element | undefined {
  const { at, path, isInRow, isDecision } = asked;
  const isAnswer = !isDecision && PRESSES.includes(globalThis.event?.type ?? "");
  if (!hasMoved || isReleasing || isAnswer || !host.matches(":hover")) return undefined;
  if (performance.now() - at < ASKED_MS && !(isInRow && path.includes(host))) return undefined;
  const under = [...host.querySelectorAll(":hover")].at(-1) ?? host;
  return isInList(host, under) ? under : undefined;
}

function isRow({ node }: Drawn): boolean {
  return (
    node instanceof Element && node.matches("[data-key]") && (node.matches(ROW) || node.querySelector(ROW) !== null)
  );
}

function gone(drawn: Drawn): Drawn {
  return { ...drawn, attributes: new Map([...drawn.attributes, ["inert", ""], ["data-gone", ""]]) };
}

/** The siblings as they are to be drawn while the hand is there. */
function holdRows(hand: Element, parent: Element, before: readonly Drawn[], after: readonly Drawn[]): readonly Drawn[] {
  const rows = before.filter(isRow).map(({ key }) => key);
  const next = after.filter(isRow).map(({ key }) => key);
  const isOther = !asked.isDecision && !rows.some((key) => next.includes(key));
  if (isOther || !rows.length || rows.join() === next.join()) return after;

  const isAbove = !parent.contains(hand) && parent.compareDocumentPosition(hand) === Node.DOCUMENT_POSITION_FOLLOWING;
  const last = isAbove ? after.length : after.findLastIndex(({ key }) => rows.includes(key));
  const awaitsNew = !asked.isInRow && performance.now() - asked.at < NEW_MS;
  const left = [...after];
  const held: Drawn[] = [];
  for (const old of before) {
    const place = left.findIndex(({ key }) => key === old.key);
    const [same] = place < 0 ? [] : left.splice(place, 1);
    if (same ?? isRow(old)) held.push(same ?? gone(old));
  }
  for (const fresh of left) {
    const place = after.indexOf(fresh);
    if (isRow(fresh) && place < last && !awaitsNew) continue;
    const neighbour = after.slice(0, place).findLast((drawn) => held.includes(drawn));
    // Nothing comes before the one that has just been decided.
    const start = isRow(fresh) && last < 0 ? held.length : 0;
    held.splice(neighbour ? held.indexOf(neighbour) + 1 : start, 0, fresh);
  }
  return held;
}

/** For whoever knows that the list may move. */
export function showAsIs(paint: () => void): void {
  isReleasing = true;
  try {
    paint();
  } finally {
    isReleasing = false;
  }
}

function release(host: Element): void {
  const show = behind.get(host);
  behind.delete(host);
  // Another script may have painted something else there.
  if (show && !Reflect.has(host, PAINTED)) showAsIs(show);
}

function awaitRest(): void {
  clearTimeout(rest);
  rest = behind.size > 0 ? setTimeout(releaseAll, REST_MS) : undefined;
}

function releaseAll(): void {
  for (const host of behind.keys()) release(host);
}

/** Answers the siblings as they are to be drawn. */
export type Hold = (parent: Element, before: readonly Drawn[], after: readonly Drawn[]) => readonly Drawn[];

/** Paints the host, and once more with all that has waited when the hand has left. */
export function paintStill(host: Element, paint: (hold?: Hold) => void, show: () => void): boolean {
  const hand = handIn(host);
  behind.delete(host);
  paint(
    hand &&
      ((parent, before, after) => {
        const held = holdRows(hand, parent, before, after);
        if (held !== after) behind.set(host, show);
        return held;
      }),
  );
  awaitRest();
  return !behind.has(host);
}

addEventListener("pointerdown", () => (hasMoved = true), true);
addEventListener("pointermove", ({ movementX, movementY }) => (hasMoved ||= movementX + movementY !== 0), true);
const leave = ({ target }: Event) => {
  for (const host of behind.keys()) if (!isInList(host, target as Element)) release(host);
};
addEventListener("pointerover", leave, true);
document.documentElement.addEventListener("pointerleave", releaseAll);
for (const type of ["pointermove", "pointerdown", "keydown"]) addEventListener(type, awaitRest, true);
for (const type of PRESSES)
  addEventListener(
    type,
    (event) => {
      const target = event.target instanceof Element ? event.target : document.body;
      const isInRow = target.closest(ROW) !== null;
      // What stays greyed lets a press through to the ground beneath, which asks for nothing.
      if (event.type === "click" && !isInRow && !target.closest(CONTROLS)) return;
      const isDecision = isInRow && target.closest("[data-requires-write]") !== null;
      asked = { at: performance.now(), path: event.composedPath(), isInRow, isDecision };
    },
    true,
  );
for (const type of ["wheel", "pointercancel"])
  addEventListener(
    type,
    () => {
      asked = { ...NOTHING, at: performance.now() };
      releaseAll();
    },
    { capture: true, passive: true },
  );
