import type { Html } from "../../../contracts/html";
import type { WorkdayRow } from "../../../contracts/workday";
import { html } from "../../../lib/dom/html";
import { endTellingOfNew, tellOfNew } from "../../../lib/dom/new-rows";
import { noteMoved, wasTooSoon } from "../../../lib/dom/not-taken";
import { type ListItem, patch, patchList } from "../../../lib/dom/patch";
import { isControl, showDrawnValue } from "../../../lib/dom/patch-fields";
import { isHandIn } from "../../../lib/dom/still-rows";
import { showsOneDay } from "../../../lib/domain/workday-row";
import { globals } from "../../../lib/globals";
import { readPrefs } from "../../../lib/prefs";
import { checksOfRow } from "../checks";
import { isAskedFor } from "../closing/lacks";
import { elements, state } from "../page";
import { canWriteWorkday } from "../write-right";
import { hydrateAvatars } from "./avatars";
import { cardHtml } from "./card";
import { isYetToStart, minuteOf } from "./figures";
import { type Hands, watchHands } from "./hands";
import { afterNextFrame, keysAreComing, keystrokeAwaitsFrame, repaintIsComing } from "./keystroke";
import { groupHeadingHtml, loadingHtml, noMatchesHtml, noShiftsHtml, noteAwaited, toolsHtml } from "./list-chrome";
import { betaShiftListView, GROUPS, type ShiftListView } from "./list-view";
import { dayIsKnown, mayShow, workdayChecksPresentation } from "./reads";

/** A place in the list: a row's card, or fixed markup such as a heading. */
type Slot = { rowId: string } | ListItem;

interface Arrangement {
  /** The order, filter and grouping that it was made for. */
  choice: string;
  /** Since when each row can have been noticed. */
  rowIds: ReadonlyMap<string, number>;
  slots: Slot[];
  /** Other rows wait until the operator leaves a field. */
  isBehind?: true;
}

const QUESTION = ".workday-note";

/** Whoever leaves a field is on the way to something else, on a phone through a menu, and notices only then which cards have waited. */
const UNNOTICED_MS = 5000;

const FREE_AGAIN_MS = 400;

let watched: { list: HTMLElement; hands: Hands } | undefined;
let arrangement: Arrangement | undefined;
let decoratedCards = "";
let paintIsDue = false;
let wasClosed = false;

// A keystroke repaints the list several times and changes one card. The others' markup is kept until something
// that it was made from changes.
let sharedInputs: unknown[] = [];
let madeCards = new Map<string, { inputs: string; checks: object; content: Html; outdated?: true }>();
let comparedChecks: unknown;

/** The day's first checks or a new minute concern every card. Under the operator's fingers they take turns, so no key waits. */
const OUTDATED_IN_TURN = 8;
/**
 * A long day comes a screenful at a time; an empty place keeps the room of each card that is still to come. The first few
 * come alone, so that a slow phone takes a sum a tenth of a second sooner.
 */
const NEW_IN_TURN = 16;
const NEW_IN_FIRST_TURN = 4;
let shownRowIds = new Set<string>();
let awaitsTurn = false;

/** After the next frame, so that what this turn has made is seen first. */
function askForNextTurn(): void {
  if (awaitsTurn) return;
  awaitsTurn = true;
  afterNextFrame(() => {
    awaitsTurn = false;
    if (!keystrokeAwaitsFrame()) paintCards();
  });
}

function handsOn(list: HTMLElement): Hands {
  if (watched?.list !== list) {
    watched = { list, hands: watchHands(list, () => paintCards()) };
  }
  return watched.hands;
}

function slotsOf(list: ShiftListView, grouped: boolean): Slot[] {
  if (!state.rows.length) return [{ key: "empty", content: dayIsKnown() ? noShiftsHtml() : loadingHtml() }];
  if (!grouped) return list.view.map(({ row }) => ({ rowId: row.id }));
  if (list.filter !== "all" && !list.view.length) return [{ key: "empty", content: noMatchesHtml(list) }];
  const counts = { active: list.activeCount, pending: list.pendingCount, closed: list.closedCount };
  return GROUPS.filter((group) => counts[group] > 0 && ["all", group].includes(list.filter)).flatMap((group) => {
    const cards = list.view.filter((item) => item.group === group).map(({ row }) => ({ rowId: row.id }));
    return [{ key: `group ${group}`, content: groupHeadingHtml(group, counts[group], cards.length > 0) }, ...cards];
  });
}

/** While the operator works in a card, only their own doing rearranges the list: another view, or a row added. */
function mayStay(held: Arrangement, choice: string, full: boolean): boolean {
  const present = state.rows.filter((row) => held.rowIds.has(row.id)).length;
  return (
    held.choice === choice && present > 0 && (!full || (present === state.rows.length && present === held.rowIds.size))
  );
}

function arrange(choice: string, list: ShiftListView, grouped: boolean): Arrangement {
  const since = performance.now() + (arrangement?.isBehind ? UNNOTICED_MS : 0);
  const rowIds = new Map(state.rows.map(({ id }) => [id, arrangement?.rowIds.get(id) ?? since]));
  return { choice, rowIds, slots: slotsOf(list, grouped) };
}

/** Before the last press. */
export function hasBeenSeen({ id }: WorkdayRow): boolean {
  return !wasTooSoon(arrangement?.rowIds.get(id) ?? Number.POSITIVE_INFINITY);
}

/** A new check changes one card of the day, or two. */
function markCardsWithNewChecks(): void {
  if (comparedChecks === state._dayChecksData) return;
  comparedChecks = state._dayChecksData;
  for (const row of state.rows) {
    const made = madeCards.get(row.id);
    if (made && made.checks !== checksOfRow(row)) made.outdated = true;
  }
}

function forgetOutdatedCards(checksShown: boolean, full: boolean, inTurns: boolean): void {
  const inputs = [
    checksShown,
    // A check counts for one row only, so who stands in the other rows matters to each card.
    state.rows.map((row) => [row.savedId, row.employee_id, row.employee, row.startedAt]).join(),
    JSON.stringify(state.addonDay),
    state.salaryRates,
    JSON.stringify(state.dayRates),
    state.empDir,
    state.dayStatus,
    state.dayClosedPersisted,
    canWriteWorkday(),
    minuteOf(),
  ];
  if (full) madeCards = new Map();
  if (inputs.some((input, index) => input !== sharedInputs[index])) {
    for (const made of madeCards.values()) made.outdated = true;
  }
  sharedInputs = inputs;
  markCardsWithNewChecks();

  if (keysAreComing() || (inTurns && awaitsTurn)) return;
  // A card that is made anew goes to the end of the map, so the longest outdated come first.
  const outdated = [...madeCards].filter(([, made]) => made.outdated);
  const due = inTurns ? outdated.slice(0, OUTDATED_IN_TURN) : outdated;
  for (const [rowId] of due) madeCards.delete(rowId);
  if (due.length < outdated.length) askForNextTurn();
}

/** A question that a check brings would push the next person's sum from under the pointer: it waits until the hand has left the cards. */
const unasked = new Set<string>();

function askOnceFree(place: Element): void {
  setTimeout(() => {
    if (isHandIn(place)) return askOnceFree(place);
    for (const rowId of unasked) madeCards.delete(rowId);
    unasked.clear();
    paintCards();
  }, FREE_AGAIN_MS);
}

function mayAsk({ id }: WorkdayRow): boolean {
  const place = elements.betaList;
  const card = place?.querySelector(`[data-row-id="${CSS.escape(id)}"]`);
  if (!place || !card || card.querySelector(QUESTION) || !isHandIn(place)) return true;
  if (!unasked.size) askOnceFree(place);
  unasked.add(id);
  return false;
}

function cardItem(row: WorkdayRow, n: number, checksShown: boolean): ListItem {
  const inputs = JSON.stringify([row, n, state._betaOpen.has(row.id), isAskedFor(row)]);
  const made = madeCards.get(row.id);
  const key = `row ${row.id}`;
  if (made?.inputs === inputs) return { key, content: made.content };
  const content = cardHtml(row, n, checksShown, () => mayAsk(row));
  madeCards.set(row.id, { inputs, checks: checksOfRow(row), content });
  return { key, content };
}

function listItems(slots: readonly Slot[], checksShown: boolean): ListItem[] {
  const places = new Map(state.rows.map((row, index) => [row.id, { row, n: index + 1 }]));
  const shownBefore = shownRowIds;
  shownRowIds = new Set();
  let room = awaitsTurn ? 0 : shownBefore.size ? NEW_IN_TURN : NEW_IN_FIRST_TURN;
  return slots.flatMap((slot) => {
    if (!("rowId" in slot)) return slot;
    const { rowId } = slot;
    const place = places.get(rowId);
    if (!place) return [];
    // An unfolded card never waits: the focus may be about to go there.
    if (!shownBefore.has(rowId) && !state._betaOpen.has(rowId) && room-- <= 0) {
      askForNextTurn();
      return { key: `place ${rowId}`, content: html`<div class="workday-row-place"></div>` };
    }
    shownRowIds.add(rowId);
    return cardItem(place.row, place.n, checksShown);
  });
}

/** The name is typed in the details, and they stay open once it is there. */
function keepNamelessRowsOpen(): void {
  for (const row of state.rows) if (!row.employee.trim()) state._betaOpen.add(row.id);
}

/** Photos and colleagues' marks are put on the cards from outside, so new cards have to ask for them. */
function decorate(items: readonly ListItem[]): void {
  const cards = `${items.map((item) => item.key)} ${state.rows.map((row) => row.employee_id)}`;
  if (cards === decoratedCards) return;
  decoratedCards = cards;
  hydrateAvatars(state);
  globals.renderWorkdayEditingLocks();
}

/**
 * A closed day is the server's. What was typed just before has not been drawn yet, so a card that goes back to the
 * server's sum looks unchanged to the patch, which would leave the typed one in the field.
 */
function showClosedDay(place: Element): void {
  if (state.dayClosedPersisted && !wasClosed) {
    for (const field of place.querySelectorAll("input, select, textarea")) if (isControl(field)) showDrawnValue(field);
  }
  wasClosed = state.dayClosedPersisted;
}

/** A question comes where the next person's sum stood, and one more check changes its answers: a press on its way meant neither. */
function paintQuestions(place: Element, paint: () => void): void {
  const questions = () => [...place.querySelectorAll(QUESTION)];
  const asked = new Map(questions().map((question) => [question, question.textContent]));
  paint();
  for (const question of questions()) if (question.textContent !== asked.get(question)) noteMoved(question);
}

/**
 * Brings the tool row and every card up to date. `full` is for changes that the operator made or asked for, and for the
 * server's: those alone, `isNews`, leave a card as it is whose row and checks they did not change.
 */
export function paintCards(full = false, isNews = false): void {
  paintIsDue = false;
  const place = elements.betaList;
  if (!place || !showsOneDay(state)) return;
  // The view that says why the day did not load stays until there is something better to show.
  if (!state.rows.length && !dayIsKnown() && !full && place.querySelector("[data-workday-load-error]")) return;

  keepNamelessRowsOpen();
  const hands = handsOn(place);
  const grouped = readPrefs().workdayGroupedExits !== false;
  const { _betaSort: sort, _betaShiftFilter: filter, _betaClosedCollapsed: collapsed } = state;
  const list = betaShiftListView(state.rows, sort, filter, grouped, collapsed, isYetToStart);
  const choice = [sort, filter, grouped, collapsed].join();
  const newcomers = state.rows.filter(({ id }) => !arrangement?.rowIds.has(id)).length;
  const stays = hands.busy() && arrangement && mayStay(arrangement, choice, full) ? arrangement : undefined;
  arrangement = stays ?? arrange(choice, list, grouped);
  if (stays && newcomers) {
    stays.isBehind = true;
    tellOfNew(place, newcomers);
  } else endTellingOfNew(place);

  const checksShown = mayShow(workdayChecksPresentation());
  forgetOutdatedCards(checksShown, full && !isNews, hands.busy());
  const items = listItems(arrangement.slots, checksShown);

  patch(elements.workdayTools, toolsHtml(list, grouped));
  elements.workdayTools?.classList.toggle("folds", list.filter === "all");
  paintQuestions(place, () => patchList(place, items));
  noteAwaited(place);
  showClosedDay(place);
  if (full) hands.refreshUntouchedField();
  decorate(items);
}

/** One edit asks for several parts of its card in a row; they are all painted once, before the next frame. */
export function paintCardsSoon(): void {
  if (repaintIsComing()) return;
  paintIsDue = true;
  queueMicrotask(() => paintIsDue && paintCards());
}
