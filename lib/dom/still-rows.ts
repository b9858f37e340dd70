/**
 * Lists that stand still while a hand is in them, so that the next press meets the row that the person has read, whoever has
 * changed the others. `patch` asks here by itself: a row that has left stays greyed at its place, one that is new waits, and
 * none changes places until the hand leaves the list, scrolls it or rests.
 *
 * A manager aims at the pencil of a check of 400 ₽. Until they press, a colleague's check comes in above: without this the pencil
 * under the mouse would be that of the next person, and their sum would be changed. So every list is held whose rows can be
 * pressed. A small line at its edge says how many records wait (`new-rows.ts`).
 *
 * What the person has asked for shows at once: what a press changes in that moment, what it brings while the hand rests where it
 * has pressed, and always the records that this page has made itself (`noteOwnRecords`).
 *
 * A finger is where it last came down, until it scrolls: then the list shows all. Nobody knows where the first one will come
 * down. So where rows have moved under none, a tap is refused for a moment (`hasJustMoved`).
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
/** Within this time all that changes under a resting hand is the answer to its press. */
const ASKED_MS = 2000;
/** So long takes a new record where each request takes 3 s. Whoever does not see theirs enters it again. */
const LATE_MS = 20_000;

/** Whoever rests for so long is away, or has seen what stands there. */
const REST_MS = 10_000;

interface Press {
  at: number;
  /** How long its answer may take. */
  limit: number;
  /** In which it was. */
  row?: Element | null | undefined;
  /** The row that it has decided about. */
  decided?: Element | null | undefined;
}

const NONE: Press = { at: 0, limit: 0 };
let asked = NONE;
/** By host, what shows the list as it is by now. */
const behind = new Map<Element, () => void>();
let rest: ReturnType<typeof setTimeout> | undefined;
let isReleasing = false;
const fingers = matchMedia("(hover: none)");
/** When rows have last moved under no hand, in which lists, and what they follow. */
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
  // Between two rows the hand is on what holds them.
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
  // Another list, or a record that has got its number from the server.
  const isReplaced = rows.length === next.length && rows.every((key, at) => key === next[at] || !next.includes(key));
  return !isReplaced && rows.some((key) => next.includes(key));
}

function isAnswer(parent: Element): boolean {
  const { at, limit, row, decided } = asked;
  if (since(at) >= limit) return false;
  // What is inside the row that was pressed is no other's: it shows what was entered there.
  if (row?.contains(parent)) return true;
  // A hand that has moved since then aims at something else, and one that rests on a row may press it again.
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
  // Only what comes after all others in the hand's own list moves none, and is shown nowhere else.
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
    // Nothing comes before the one that has just been decided.
    const start = isRow(fresh) && last < 0 ? held.length : 0;
    held.splice(neighbour ? held.indexOf(neighbour) + 1 : start, 0, fresh);
  }
  return held;
}

/** What followed the rows that leave stays under the finger. It would pass by unread where several of them close up. */
function keepPlace(paint: () => void): void {
  const rows = [...document.querySelectorAll(ROW)]
    .map((row) => ({ row, box: row.getBoundingClientRect() }))
    .filter(({ box }) => box.bottom > 0);
  paint();
  const gone = rows.findIndex(({ row }) => !row.isConnected);
  const next = gone < 0 ? undefined : rows.slice(gone).find(({ row }) => row.isConnected);
  if (next) scrollBy({ top: next.row.getBoundingClientRect().top - next.box.top, behavior: "instant" });
}

/** For whoever knows that the list may move. */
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
  // Whoever scrolls looks before the next tap.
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
  // Nobody has seen it before it is on screen.
  requestAnimationFrame(() => setTimeout(() => (move.at = performance.now())));
  return after;
}

/** Nobody can have read yet what stands there. */
export function hasJustMoved(control: Element): boolean {
  const row = control.closest(ROW);
  if (!row || !wasTooSoon(moved.at) || !follows(row, moved.place)) return false;
  // What decides may have been pushed down by another list. A photographer's next sum is pressed at once, below the last one.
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
  // What moves up before a finger's tap has counted would be pressed, or refused, in place of what was meant.
  ({ target, pointerType }) => pointerType === "touch" || leave(() => target as Element),
  true,
);
addEventListener("click", () => hand.touched && setTimeout(() => leave(underHand)), true);
// A finger leaves at each tap, and comes back.
document.documentElement.addEventListener("pointerleave", () => hand.touched || releaseAll());
for (const type of PRESSES)
  addEventListener(
    type,
    (event) => {
      const target = event.target instanceof Element ? event.target : document.body;
      const row = target.closest(ROW);
      // What stays greyed lets a press through to the ground beneath, which asks for nothing.
      if (type === "click" && !row && !target.closest(CONTROLS)) return;
      const writes = type === "submit" || type === "drop" || target.closest(CONTROLS)?.matches(DECIDES);
      asked = {
        at: performance.now(),
        limit: writes ? LATE_MS : ASKED_MS,
        row: type === "drop" ? undefined : row,
        // Who drops a row has moved it.
        decided: type !== "drop" && target.closest(DECIDES) ? row : undefined,
      };
    },
    true,
  );
addEventListener("wheel", releaseAll, { capture: true, passive: true });
addEventListener("pointercancel", releaseAll, true);
