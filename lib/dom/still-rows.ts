/**
 * Lists of records stand still while a hand is in them.
 *
 * Anna, a manager, aims at the pencil beside Boris's check of 400 ₽. Before she presses, Vera's check comes in above and would
 * push Boris's row down: Anna would correct Vera's sum. So
 *
 * - while her pointer is in a list of records, none of them moves: a new one waits, and one that has left stays greyed;
 * - what Anna does herself shows at once: what her press changes, and the records that this page has made;
 * - all shows once her pointer leaves the list, she scrolls, or her hand has rested for some seconds.
 *
 * A record is what says so (`RECORD`), outside of forms. `patch` and `patchList` do all this by themselves. Where records move all the
 * same, the one under the hand keeps its place on screen, and a press that comes too soon to have been meant for the record which
 * it meets does nothing.
 */
import { isOnScreen } from "./dom";
import { hand } from "./hands";
import { findInSight, OUT_OF_SIGHT } from "./in-sight";
import { endTellingOfNew, tellOfNew } from "./new-rows";
import { MEANT_MS, refusePress, wasTooSoon } from "./not-taken";
import { PAINTED } from "./paint";
import type { Drawn } from "./patch-drawn";
import { RECORD } from "./row-name";

const CONTROLS = "a, button, input, label, select, summary, [role=button], [tabindex]";
const CAN_BE_PRESSED = `${RECORD}:is(${CONTROLS}), ${RECORD} :is(${CONTROLS})`;
/** Whoever rests for so long is away, or has seen what stands there. */
const REST_MS = 10_000;

interface HeldList {
  host: Element;
  /** Paints what waits. */
  show(): void;
  isHeld(): boolean;
}

/** By whoever holds them: a host that is painted, or a `StillList`. */
const behind = new Map<object, HeldList>();
let rest: ReturnType<typeof setTimeout> | undefined;
let isReleasing = false;
/** While a press is being answered that changes no record: a fold, a tab, a tick. */
let isLooking = false;

/** The ids in the server's answers to what this page has written, the latest last. */
let own: string[] = [];
const OWN_KEPT = 100;

/** Whoever does not see what they have just entered enters it again, and pays twice. */
export function noteOwnRecords(reply: string): void {
  const ids = [...reply.matchAll(/"(?:id|clientKey)":\s*"?([\w-]+)/g)].map(([, id = ""]) => id);
  own = [...own, ...ids].slice(-OWN_KEPT);
}

export const isOwn = (key: string) => key.split(/[^\w-]/).some((part) => part !== "" && own.includes(part));
const since = (moment: number) => performance.now() - moment;

/** The innermost element that the hand has come to, as far as it is still in sight. */
const underHand = () =>
  hand.place.find(
    (place): place is Element => place instanceof Element && place.isConnected && !place.closest(OUT_OF_SIGHT),
  );

export function isUnderHand(host: Element): boolean {
  return host.contains(underHand() ?? null);
}

const isResting = () => hand.isOnKeys || since(hand.movedAt) >= REST_MS;

/** Whether the hand is in a list of the host's and can press something there. */
export function isHandIn(host: Element): boolean {
  const under = underHand();
  if (isReleasing || isResting() || !under || !host.contains(under)) return false;
  // In the gap between two records the pointer is on their parent.
  const record = under.closest(RECORD) ?? under.querySelector(RECORD);
  return record !== null && host.contains(record) && host.querySelector(CAN_BE_PRESSED) !== null;
}

/** Also the group that some records stand in. */
function isRow({ node }: Drawn): boolean {
  return (
    node instanceof Element && node.matches("[data-key]") && (node.matches(RECORD) || !!node.querySelector(RECORD))
  );
}

type Change = "none" | "other" | "moved";

const keysOf = (siblings: readonly Drawn[]) => siblings.map(({ key }) => key);

/** What becomes of the records among the siblings. */
function changeOf(parent: Element, before: readonly Drawn[], after: readonly Drawn[]): Change {
  if (keysOf(before).join() === keysOf(after).join() || parent.closest("form, [role=form]")) return "none";
  const [rows = [], next = []] = [before, after].map((siblings) => keysOf(siblings.filter(isRow)));
  if (rows.join() === next.join()) return "other";
  // Where only one stands, the next takes the place of the one that was read. One's own shows all the same.
  if (rows.length === 1 && next.length === 1 && !next.every(isOwn)) return "moved";
  // A message that has got its number, say, has kept its place.
  const isInPlace = rows.length === next.length && rows.every((key, at) => key === next[at] || !next.includes(key));
  return !isInPlace && rows.some((key) => next.includes(key)) ? "moved" : "other";
}

interface Keyed {
  key: string;
}

interface Choice<Item> {
  /** What stays of one that has left. */
  left(item: Item): Item | undefined;
  /** Whether a new one may come already. */
  comes(item: Item, isLast: boolean): boolean;
}

/** The items as they are to be drawn while the hand is there: the old ones at their places. */
export function holdPlaces<Item extends Keyed>(
  before: readonly Item[],
  after: readonly Item[],
  { left, comes }: Choice<Item>,
): Item[] {
  const fresh = [...after];
  const held = before.flatMap((old) => {
    const place = fresh.findIndex(({ key }) => key === old.key);
    return (place < 0 ? left(old) : fresh.splice(place, 1)[0]) ?? [];
  });
  const last = after.findLastIndex((item) => held.includes(item));
  for (const item of fresh) {
    const place = after.indexOf(item);
    if (!comes(item, place > last)) continue;
    const neighbour = after.slice(0, place).findLast((each) => held.includes(each));
    // If all the old ones have left, the new ones stand below their greyed places.
    const start = last < 0 ? held.length : 0;
    held.splice(neighbour ? held.indexOf(neighbour) + 1 : start, 0, item);
  }
  return held;
}

const gone = (drawn: Drawn): Drawn => ({
  ...drawn,
  attributes: new Map([...drawn.attributes, ["inert", ""], ["data-gone", ""]]),
});

/** Paints without holding any row. */
export function showAsIs(paint: () => void): void {
  isReleasing = true;
  try {
    paint();
  } finally {
    isReleasing = false;
  }
}

/** The list shows what waits as soon as it is held no more. `news` says how many new records do. */
export function showLater(holder: object, list: HeldList, news: number, place = list.host): void {
  behind.set(holder, list);
  if (news > 0) tellOfNew(place, news);
  else endTellingOfNew(list.host);
  awaitRest();
}

export function showsAll(holder: object): void {
  const list = behind.get(holder);
  if (list && behind.delete(holder)) endTellingOfNew(list.host);
  if (behind.size > 0) return;
  clearTimeout(rest);
  rest = undefined;
}

function release(isOver: (list: HeldList) => boolean): void {
  for (const [holder, list] of behind) {
    if (!isOver(list)) continue;
    showsAll(holder);
    // Another script may have painted something else there.
    if (!Reflect.has(list.host, PAINTED)) showAsIs(list.show);
  }
}
const releaseAll = () => release(() => true);
const releaseLeft = () => release((list) => !list.isHeld());

/** However often the lists are painted meanwhile. */
function awaitRest(): void {
  if (rest !== undefined || behind.size === 0) return;
  const left = REST_MS - since(hand.movedAt);
  const end = () => {
    rest = undefined;
    if (isResting()) releaseAll();
    else awaitRest();
  };
  rest = setTimeout(end, left > 0 ? left : REST_MS);
}

interface Move {
  at: number;
  /** Where the records stood before. */
  boxes: ReadonlyMap<Element, DOMRect>;
  /** What lies under the hand, and the records from there on, with their places on screen. */
  seen: ReadonlyMap<Element, DOMRect>;
}

let lastMoves: Move[] = [];

/** To measure a card that the browser has not laid out, far below the window, would lay it out. */
const isLaidOut = (record: Element) => record.checkVisibility?.({ contentVisibilityAuto: true }) ?? true;

function noteMove(): Move {
  const records = findInSight<Element>(RECORD).filter(isLaidOut);
  const boxes = new Map(records.map((record) => [record, record.getBoundingClientRect()]));
  const under = isResting() ? undefined : underHand();
  const record = under?.closest(RECORD);
  const next = record ? [...boxes].slice(records.indexOf(record)) : [];
  const seen = new Map(under && [[under, under.getBoundingClientRect()], ...next]);
  const move = { at: performance.now(), boxes, seen };
  // Whoever scrolls will look before the next tap.
  if (!hand.isScrolling) lastMoves = [...lastMoves.filter(({ at }) => since(at) < 2 * MEANT_MS), move];
  // The time for reading begins when the rows are on screen.
  requestAnimationFrame(() => setTimeout(() => (move.at = performance.now())));
  return move;
}

const canScroll = (part: Element) =>
  part === document.documentElement || /auto|scroll/.test(getComputedStyle(part).overflowY);

/** What lies under the hand stays where it was on screen. If it has gone, or was scrolled away, the next record does. */
function keepPlace({ seen }: Move): void {
  const [place, box] = [...seen].find(([element, was]) => element.isConnected && isOnScreen(was)) ?? [];
  const moved = () => (place?.getBoundingClientRect().top ?? 0) - (box?.top ?? 0);
  if (!place || place.closest("dialog") || !moved()) return;
  for (let part = place.parentElement; part && moved(); part = part.parentElement) {
    if (part.scrollHeight <= part.clientHeight || !canScroll(part)) continue;
    const [before, { scrollTop }] = [moved(), part];
    part.scrollBy({ top: before, behavior: "instant" });
    // A column that stays in sight does not move with the page.
    if (moved() === before) part.scrollTop = scrollTop;
  }
  // The browser tells of it late. By then the live refresh would have put the page back to where it was.
  document.dispatchEvent(new Event("scroll"));
}

// Another record stood at the place of the press so recently that the press was meant for that one.
refusePress((control, { clientX, clientY }) => {
  const record = control.closest(RECORD);
  const isAt = (box?: DOMRect) =>
    box && clientX >= box.left && clientX < box.right && clientY >= box.top && clientY < box.bottom;
  const isOther = (other: Element) => !other.contains(record) && !record?.contains(other);
  return lastMoves.some(
    ({ at, boxes }) =>
      record &&
      wasTooSoon(at) &&
      !isAt(boxes.get(record)) &&
      [...boxes].some(([other, box]) => isAt(box) && isOther(other)),
  );
});

/** Answers the siblings as they are to be drawn. */
export type Hold = (parent: Element, before: readonly Drawn[], after: readonly Drawn[]) => readonly Drawn[];

/** Paints the host, and once more with all that has waited when the hand has left. */
export function paintStill(host: Element, paint: (hold?: Hold) => void, show: () => void): boolean {
  const isHeld = !isLooking && isHandIn(host);
  let move: Move | undefined;
  let waits = false;
  let news: { place: Element; count: number } | undefined;
  paint((parent, before, after) => {
    const change = isLooking ? "none" : changeOf(parent, before, after);
    // A question that comes into a card moves all cards below, wherever the hand is: it may be on its way to one of them.
    const mayMove = change === "other" && (parent.closest(RECORD) ?? underHand()?.closest(RECORD));
    if (change === "moved" || mayMove) move ??= noteMove();
    if (!isHeld || change !== "moved") return after;
    waits = true;
    const shown = holdPlaces(before, after, {
      left: (old) => (isRow(old) ? gone(old) : undefined),
      comes: (fresh, isLast) =>
        !isRow(fresh) || (isLast && isUnderHand(parent)) || isOwn(fresh.attributes.get("data-key") ?? ""),
    });
    const count = after.filter((drawn) => isRow(drawn) && !shown.includes(drawn)).length;
    if (count) news = { place: parent, count };
    return shown;
  });
  if (move) keepPlace(move);
  if (waits) showLater(host, { host, show, isHeld: () => isHandIn(host) }, news?.count ?? 0, news?.place);
  else showsAll(host);
  return !waits;
}

// A finger's own moves end with its click. Rows that moved in between would bring another one under that click.
addEventListener("pointermove", ({ pointerType }) => pointerType === "touch" || releaseLeft(), true);
addEventListener("click", () => setTimeout(releaseLeft), true);
addEventListener("focusout", () => setTimeout(releaseLeft), true);
document.documentElement.addEventListener("pointerleave", () => setTimeout(releaseLeft));
addEventListener(
  "wheel",
  () => {
    releaseAll();
    // Whoever scrolls will look before the next press.
    lastMoves = [];
  },
  { capture: true, passive: true },
);
addEventListener("pointercancel", releaseAll, true);
for (const type of ["click", "change"])
  addEventListener(
    type,
    ({ target }) => {
      const control = target instanceof Element && target.closest(CONTROLS);
      isLooking = control instanceof Element && !control.matches("[data-requires-write]");
      setTimeout(() => (isLooking = false));
    },
    true,
  );
