/**
 * Lists that stand still while a hand is in them.
 *
 * Anna, a manager, aims at the pencil beside Boris's check of 400 ₽. Before she presses, Vera's check comes in above and would
 * push Boris's row down: Anna would correct Vera's sum. So while her pointer is in the list,
 *
 * - a new row waits, and a small line at the list's edge counts those that wait (`new-rows.ts`);
 * - a row that has left the list stays at its place, greyed;
 * - no rows change places.
 *
 * The list shows everything once the pointer leaves it, Anna scrolls, or her hand has rested for some seconds. `patch` and
 * `patchList` do all this by themselves, for every list whose rows can be pressed.
 *
 * What Anna has asked for shows at once: what her own press changes, and the records that this page has made (`noteOwnRecords`).
 *
 * A finger counts as being where it last came down, until it scrolls. Nobody knows where the next tap will be. So if rows have
 * moved in a list without a finger in it, a tap on them is refused for a moment (`hasJustMoved`).
 */
import { hand } from "./hands";
import { endTellingOfNew, tellOfNew } from "./new-rows";
import { MEANT_MS, wasTooSoon } from "./not-taken";
import { PAINTED } from "./paint";
import type { Drawn } from "./patch-drawn";

/** A record's row or card, or the head above some. */
const ROW = ":is([role=group], a, article, button, details, div, figure, h3, label, li, tr)[data-key]";
const DECIDES = "[data-requires-write]";
const PRESSES = ["click", "change", "submit", "keydown", "drop"];
const CONTROLS = "a, button, input, label, select, summary, [role=button], [tabindex]";
const CAN_BE_PRESSED = `${ROW}:is(${CONTROLS}), ${ROW} :is(${CONTROLS})`;
/** What changes so soon after a press was changed by it: a folded group, or an entry that is stored on the device first. */
const AT_ONCE_MS = 150;
/** If the hand has not moved since its press, whatever changes within this time is taken for the answer to it. */
const ASKED_MS = 2000;
/** The same after a press that writes: on a slow line a new record takes that long, and must show when it comes. */
const LATE_MS = 20_000;

/** Whoever rests for so long is away, or has seen what stands there. */
const REST_MS = 10_000;

interface Press {
  at: number;
  /** How long its answer may take. */
  limit: number;
  /** The row that was pressed. */
  row?: Element | null | undefined;
  /** The same row, if the press decides about it: approves or deletes it, say. */
  decided?: Element | null | undefined;
}

const NONE: Press = { at: 0, limit: 0 };
let asked = NONE;
/** The hosts whose lists are held, each with the paint that shows what waits. */
const behind = new Map<Element, () => void>();
let rest: ReturnType<typeof setTimeout> | undefined;
let isReleasing = false;
const fingers = matchMedia("(hover: none)");
/** The last time that rows moved on a touch screen: when, in which lists, and the node after which they stand. */
let moved: { at: number; lists: Element[]; place?: Node | undefined } = { at: Number.NEGATIVE_INFINITY, lists: [] };

/** The ids in the server's answers to what this page has written, the latest last. */
let own: string[] = [];
const OWN_KEPT = 100;

/** Whoever does not see what they have just entered enters it again, and pays twice. */
export function noteOwnRecords(reply: string): void {
  const ids = [...reply.matchAll(/"(?:id|clientKey)":\s*"?([\w-]+)/g)].map(([, id = ""]) => id);
  own = [...own, ...ids].slice(-OWN_KEPT);
}

const isOwn = ({ attributes }: Drawn) =>
  (attributes.get("data-key") ?? "").split(/[^\w-]/).some((part) => part !== "" && own.includes(part));

const since = (moment: number) => performance.now() - moment;
const follows = (node: Node, place?: Node) =>
  Boolean(place && place.compareDocumentPosition(node) & Node.DOCUMENT_POSITION_FOLLOWING);

function isInList(host: Element, target: Element | undefined): boolean {
  if (!target || !host.contains(target)) return false;
  const row = target.closest(ROW);
  // In the gap between two rows the pointer is on their parent.
  return row ? host.contains(row) : target.querySelector(ROW) !== null;
}

/** The innermost element under the pointer that is still in the page. */
function underHand(host: Element): Element | undefined {
  if (hand.touched)
    return hand.touched.find((target): target is Element => target instanceof Element && target.isConnected);
  return host.matches(":hover") ? ([...host.querySelectorAll(":hover")].at(-1) ?? host) : undefined;
}

export function isUnderHand(host: Element): boolean {
  return host.contains(underHand(host) ?? null);
}

/** Where the hand is, if it is in a list of the host's and can press something there. */
function handIn(host: Element): Element | undefined {
  if (isReleasing || since(hand.movedAt) > REST_MS) return undefined;
  const under = underHand(host);
  return isInList(host, under) && host.querySelector(CAN_BE_PRESSED) ? under : undefined;
}

function isRow({ node }: Drawn): boolean {
  return (
    node instanceof Element && node.matches("[data-key]") && (node.matches(ROW) || node.querySelector(ROW) !== null)
  );
}

/** Whether rows leave, come or change places. */
function moves(before: readonly Drawn[], after: readonly Drawn[]): boolean {
  const [rows = [], next = []] = [before, after].map((siblings) => siblings.filter(isRow).map(({ key }) => key));
  if (!rows.length || rows.join() === next.join()) return false;
  if (asked.decided) return true;
  // Not a move: another list is shown, or a new record has got its id from the server.
  const isReplaced = rows.length === next.length && rows.every((key, at) => key === next[at] || !next.includes(key));
  return !isReplaced && rows.some((key) => next.includes(key));
}

function isAnswer(parent: Element): boolean {
  const { at, limit, row, decided } = asked;
  if (since(at) >= limit) return false;
  // Inside the pressed row everything may change: nobody else's sum can come under the hand.
  if (row?.contains(parent)) return true;
  // A hand that has moved since aims at something else. One that still rests on the row may press it again.
  const isResting = hand.movedAt < at && !parent.contains(row ?? null);
  return !decided && (since(at) < AT_ONCE_MS || isResting);
}

function gone(drawn: Drawn): Drawn {
  return { ...drawn, attributes: new Map([...drawn.attributes, ["inert", ""], ["data-gone", ""]]) };
}

/** The siblings as they are to be drawn while the hand is there. */
function holdRows(
  place: Element,
  parent: Element,
  before: readonly Drawn[],
  after: readonly Drawn[],
): readonly Drawn[] {
  const known = new Set(before.map(({ key }) => key));
  // In the list under the hand a new row may show at the end, where it moves no other. In other lists it waits.
  const last = parent.contains(place)
    ? after.findLastIndex((drawn) => isRow(drawn) && known.has(drawn.key))
    : after.length;
  const left = [...after];
  const held: Drawn[] = [];
  for (const old of before) {
    const place = left.findIndex(({ key }) => key === old.key);
    const [same] = place < 0 ? [] : left.splice(place, 1);
    if (same ?? isRow(old)) held.push(same ?? gone(old));
  }
  for (const fresh of left) {
    const place = after.indexOf(fresh);
    if (isRow(fresh) && place < last && !isOwn(fresh)) continue;
    const neighbour = after.slice(0, place).findLast((drawn) => held.includes(drawn));
    // If all the old rows have left, the new ones stand below their greyed places.
    const start = isRow(fresh) && last < 0 ? held.length : 0;
    held.splice(neighbour ? held.indexOf(neighbour) + 1 : start, 0, fresh);
  }
  return held;
}

/** While a finger scrolls, greyed rows go. The row after them stays where it is on screen, or it would slip past unread. */
function keepPlace(paint: () => void): void {
  const rows = [...document.querySelectorAll(ROW)]
    .map((row) => ({ row, box: row.getBoundingClientRect() }))
    .filter(({ box }) => box.bottom > 0);
  paint();
  const gone = rows.findIndex(({ row }) => !row.isConnected);
  const next = gone < 0 ? undefined : rows.slice(gone).find(({ row }) => row.isConnected);
  if (next) scrollBy({ top: next.row.getBoundingClientRect().top - next.box.top, behavior: "instant" });
}

/** Paints without holding any row. */
export function showAsIs(paint: () => void): void {
  isReleasing = true;
  try {
    if (hand.isScrolling) keepPlace(paint);
    else paint();
  } finally {
    isReleasing = false;
  }
}

function release(host: Element): void {
  const show = behind.get(host);
  behind.delete(host);
  endTellingOfNew(host);
  // Another script may have painted something else there.
  if (show && !Reflect.has(host, PAINTED)) showAsIs(show);
}

function awaitRest(): void {
  clearTimeout(rest);
  if (behind.size > 0)
    rest = setTimeout(
      () => (since(hand.movedAt) < REST_MS ? awaitRest() : releaseAll()),
      REST_MS - since(hand.movedAt),
    );
}

function releaseAll(): void {
  for (const host of behind.keys()) release(host);
}

function noteMove(parent: Element, before: readonly Drawn[], after: readonly Drawn[]): readonly Drawn[] {
  // Whoever scrolls will look before the next tap: none needs to be refused.
  if (!fingers.matches || hand.isScrolling || !moves(before, after)) return after;
  let steady = 0;
  while (steady < before.length && before[steady]?.key === after[steady]?.key) steady++;
  const place = before[steady - 1]?.node ?? parent;
  // One paint may move several lists.
  const isRecent = since(moved.at) < MEANT_MS;
  const isBelow = isRecent && follows(place, moved.place);
  const lists = isRecent ? [...moved.lists, parent] : [parent];
  const move = { at: performance.now(), lists, place: isBelow ? moved.place : place };
  moved = move;
  // The time for reading begins when the rows are on screen.
  requestAnimationFrame(() => setTimeout(() => (move.at = performance.now())));
  return after;
}

/** Whether the control's row has moved so recently that nobody can have read it yet. */
export function hasJustMoved(control: Element): boolean {
  const row = control.closest(ROW);
  if (!row || !wasTooSoon(moved.at) || !follows(row, moved.place)) return false;
  // A button that approves or deletes is refused also where a list above it has grown. Others are not: a photographer opens
  // the next check right below the list that the last one has just joined.
  return control.closest(DECIDES) !== null || moved.lists.some((list) => list.contains(row));
}

/** Answers the siblings as they are to be drawn. */
export type Hold = (parent: Element, before: readonly Drawn[], after: readonly Drawn[]) => readonly Drawn[];

/** Paints the host, and once more with all that has waited when the hand has left. */
export function paintStill(host: Element, paint: (hold?: Hold) => void, show: () => void): boolean {
  const held = handIn(host);
  const wasBehind = behind.delete(host);
  if (!held) {
    if (wasBehind) endTellingOfNew(host);
    paint(noteMove);
    return true;
  }
  let hasAnswered = false;
  let news: { parent: Element; waiting: number } | undefined;
  paint((parent, before, after) => {
    if (!moves(before, after)) return after;
    if (isAnswer(parent)) {
      hasAnswered = true;
      return noteMove(parent, before, after);
    }
    behind.set(host, show);
    const shown = holdRows(held, parent, before, after);
    const waiting = after.filter((drawn) => isRow(drawn) && !shown.includes(drawn)).length;
    if (waiting) news = { parent, waiting };
    return shown;
  });
  if (news) tellOfNew(news.parent, news.waiting);
  else if (wasBehind) endTellingOfNew(host);
  if (hasAnswered && since(asked.at) > ASKED_MS) asked = NONE;
  awaitRest();
  return !behind.has(host);
}

const leave = (targetIn: (host: Element) => Element | undefined) => {
  for (const host of behind.keys()) if (!isInList(host, targetIn(host))) release(host);
};
addEventListener(
  "pointerover",
  // A finger's `pointerover` comes before its click. Rows that moved in between would bring another one under that click.
  ({ target, pointerType }) => pointerType === "touch" || leave(() => target as Element),
  true,
);
addEventListener("click", () => hand.touched && setTimeout(() => leave(underHand)), true);
// After each tap the browser reports that the finger has left the page.
document.documentElement.addEventListener("pointerleave", () => hand.touched || releaseAll());
for (const type of PRESSES)
  addEventListener(
    type,
    (event) => {
      const target = event.target instanceof Element ? event.target : document.body;
      const row = target.closest(ROW);
      // A greyed row lets the click through to what lies beneath. That click asks for nothing.
      if (type === "click" && !row && !target.closest(CONTROLS)) return;
      const writes = type === "submit" || type === "drop" || target.closest(CONTROLS)?.matches(DECIDES);
      asked = {
        at: performance.now(),
        limit: writes ? LATE_MS : ASKED_MS,
        row: type === "drop" ? undefined : row,
        // A dropped row was moved, not decided about.
        decided: type !== "drop" && target.closest(DECIDES) ? row : undefined,
      };
    },
    true,
  );
addEventListener("wheel", releaseAll, { capture: true, passive: true });
addEventListener("pointercancel", releaseAll, true);
