/*
 * Paints the day's checks: a head with the total, a toggle and a button for entering a check, and
 * below it the feed. Each call of paintChecksFeed patches the head, but touches the list only when
 * its signature or the checks data has changed. The feed starts with one piece, and an observer on
 * a line near its end enlarges the limit and paints again. That limit, the data last painted and
 * the observer are kept in module variables between calls.
 */
import type { CheckItem, PhotographerChecksTotal } from "../../../contracts/checks";
import type { Html } from "../../../contracts/html";
import type { ChecksReadState } from "../../../contracts/workday-view";
import { closest } from "../../../lib/dom/dom";
import { dotted } from "../../../lib/dom/dotted";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { type ListItem, patch, patchList } from "../../../lib/dom/patch";
import { nameKey, pluralChecks } from "../../../lib/domain/checks";
import { showsOneDay } from "../../../lib/domain/workday-row";
import { globals } from "../../../lib/globals";
import { forTheSame, oncePerRecord } from "../../../lib/once";
import { betaCheckRowHtml, missingChecksText, renderDayEventRow } from "../checks";
import { closedDayWords } from "../closing/closed-day";
import { elements, state } from "../page";
import { canWriteWorkday } from "../write-right";
import { keysAreComing } from "./keystroke";
import {
  dayChecksTotals,
  dayIsKnown,
  mayShow,
  type Presentation,
  textOrDash,
  workdayChecksPresentation,
  workdayChecksStatus,
} from "./reads";

type ChecksRead = Presentation<ChecksReadState>;

/** A busy evening has five hundred checks, and each line on the page makes every frame dearer. */
const LINES_IN_PIECE = 40;

/** From here on the feed is higher than its place in any window. */
const LONG_FEED = 60;

/**
 * The checks data that the list was last painted from, compared by identity: new checks are
 * noticed when the object is replaced, not when it is changed in place.
 */
let listedData: unknown;
/**
 * Outlives a repaint, so a reader who has scrolled far keeps the lines. It falls back to one piece
 * when the day has no checks.
 */
let listedLines = LINES_IN_PIECE;
let endWatch: IntersectionObserver | undefined;

function summaryText(): string {
  const { count, total } = dayChecksTotals();
  const voided = state._dayChecksData?.voidedCount;
  const checks = `${count} ${pluralChecks(count)} · ${globals.formatMoney(total)}`;
  // A count of zero deleted checks is left out, like a missing one.
  return voided ? `${checks} · удалено ${voided}` : checks;
}

/** Why no check can be entered. The button still answers a press, with a toast that says the same. */
function manualCheckObstacle(): string {
  // An empty string means that nothing stands in the way. The closed day is named first, since
  // adding a shift would not help there.
  if (state.dayClosedPersisted) return closedDayWords(state, "Сначала открой смену");
  // One and the same row must be saved and have both an employee id and a name.
  const hasTarget = state.rows.some((row) => row.savedId !== null && row.employee_id.trim() && row.employee.trim());
  // Until the day is known, having no suitable row proves nothing, so no obstacle is named.
  return hasTarget || !dayIsKnown() ? "" : "Сначала добавь и сохрани выход";
}

function frameHtml(read: ChecksRead): Html {
  const obstacle = manualCheckObstacle();
  const label = "Внести чек за сотрудника";
  const status = workdayChecksStatus(read);
  // Goes by all of the day's checks, not by the lines drawn: 59 are not long, 60 are, though only
  // 40 may be listed at first.
  const isLong = mayShow(read) && (state._dayChecksData?.items.length ?? 0) >= LONG_FEED;
  // The list's div is written empty here; paintChecksFeed fills it afterwards with a patch of its
  // own.
  return html`<div class="workday-checks-head">
      <button class="beta-checks-toggle" type="button" data-beta-checks-toggle aria-controls="betaChecksContent"
        aria-expanded="${String(state._betaChecksOpen)}"><b>Чеки за день${icon("chevron-down")}</b
        ><span class="workday-checks-summary">${dotted(textOrDash(summaryText(), read))}</span></button>
      <button class="btn btn-sm beta-checks-add" type="button" data-workday-manual-check-open data-kept-clear title="${obstacle || label}"
        aria-label="${label}" aria-disabled="${String(obstacle !== "")}">${icon("plus")}Внести чек</button>
      <small class="workday-checks-state" data-workday-checks-state role="status" ${!status && "hidden"}>${status}</small>
    </div>
    <div id="betaChecksContent" class="beta-checks-list ${isLong && "is-long"}" tabindex="0" role="group"
      aria-label="Лента чеков" ${!state._betaChecksOpen && "hidden"}></div>`;
}

function emptyNote(read: ChecksRead): string {
  // This text is part of the list's signature, so a change of wording alone repaints the list.
  return read.state && !read.quiet
    ? textOrDash("Последнее чтение: чеков нет", read)
    : "Пока нет чеков за этот день. Блок останется на месте и обновится автоматически.";
}

/** A new check paints the feed, and all lines but its own stay as they were made. */
const linesThatLook = forTheSame((..._look: unknown[]) =>
  oncePerRecord((item: CheckItem) => betaCheckRowHtml(item, true)),
);

function photographersHtml(count: number): Html {
  // The ul stays empty here and is filled after the feed is patched, so one person's new sum does
  // not alter this block.
  return html`<details class="workday-checks-people">
    <summary>По фотографам <span class="muted">${count}</span>${icon("chevron-down", "fold-mark")}</summary>
    <ul></ul>
  </details>`;
}

/** Whoever has checks, also without a shift on this day. A check moves one line of the list. */
function photographerItem({ employeeId, name, amount, count }: PhotographerChecksTotal): ListItem {
  const content = html`<li><b>${typed(name || "—")}</b><span class="amount">${globals.formatMoney(amount)}</span><span class="note">${count} ${pluralChecks(count)}</span></li>`;
  // Someone without an employee id is told apart by name.
  return { key: employeeId || nameKey(name), content };
}

function feedItems(read: ChecksRead): ListItem[] {
  // Checks that may not be shown count as none, which leads to the single note below.
  const data = mayShow(read) ? state._dayChecksData : undefined;
  // These are the things besides the check itself that alter a line. The formatted zero stands for
  // the current money format: when that changes, so does this text.
  const lineOf = linesThatLook(globals.formatMoney(0), state.dayStatus, state.dayClosedPersisted, canWriteWorkday());
  const lines = (data?.items ?? []).slice(0, listedLines).map((item) => ({
    key: `check ${item.id}`,
    content: lineOf(item),
  }));
  const photographers = state._dayChecksFuzzy ?? [];
  const missing = data && missingChecksText();
  // Their sums would be of the listed checks alone.
  if (missing) lines.unshift({ key: "missing", content: html`<p class="workday-checks-empty">${missing}</p>` });
  // Nobody, when each of the day's checks was deleted.
  else if (lines.length && photographers.length)
    lines.unshift({ key: "people", content: photographersHtml(photographers.length) });
  // The line about missing checks counts too, so this note appears only when there is nothing else
  // above the events.
  if (!lines.length) lines.push({ key: "none", content: html`<p class="workday-checks-empty">${emptyNote(read)}</p>` });
  if (!data?.events.length) return lines;
  const events = data.events.map((event) => renderDayEventRow(event));
  return [
    ...lines,
    { key: "events", content: html`<div class="workday-checks-events"><h4>Мониторинг дня</h4>${events}</div>` },
  ];
}

/** The next piece comes before the reader has scrolled to the end of this one. */
function extendNearEnd(list: Element | null): void {
  // The old observer goes first, whatever follows, so that no more than one is ever at work.
  endWatch?.disconnect();
  // A leading line for people or missing checks shifts the count by one: with 40 listed, child 39
  // is then the 39th check and not the 40th. Either way it is near enough to the end.
  const lastLine = list?.children[listedLines - 1];
  if (!lastLine || listedLines >= (state._dayChecksData?.items.length ?? 0)) return;
  endWatch = new IntersectionObserver(
    (entries) => {
      // An observer also reports once when it starts watching, even if the line is out of sight.
      if (!entries.some((entry) => entry.isIntersecting)) return;
      // The limit may overshoot: with 95 checks it goes 40, 80, 120 and then stops. It is part of
      // the signature, which is what lets the repaint through.
      listedLines += LINES_IN_PIECE;
      paintChecksFeed();
    },
    // The wide margin above catches a line that the scroll bar has jumped over.
    { root: list, rootMargin: "100000px 0px 200px" },
  );
  endWatch.observe(lastLine);
}

function wireToggle(place: HTMLElement): void {
  // The listener sits on the place, not on the button, so it outlasts every patch of the head. The
  // mark keeps repeated paints from adding a second one, which would toggle twice per click.
  if (place.dataset.toggleWired) return;
  place.dataset.toggleWired = "1";
  place.addEventListener("click", (event) => {
    if (!closest(event, "[data-beta-checks-toggle]")) return;
    state._betaChecksOpen = !state._betaChecksOpen;
    paintChecksFeed();
  });
}

export function paintChecksFeed(): void {
  const place = elements.betaChecks;
  if (!place || !showsOneDay(state)) return;
  wireToggle(place);
  const read = workdayChecksPresentation();
  const busy = String(read.state === "pending" && !read.quiet);
  if (place.ariaBusy !== busy) place.ariaBusy = busy;
  patch(place, frameHtml(read));

  const list = place.querySelector(".beta-checks-list");
  // While a field in the feed has the focus, the list is left alone so that the typing is not
  // disturbed.
  const editingCheck = mayShow(read) && list?.querySelector("input:focus");
  const checks = state._dayChecksData?.items ?? [];
  // A check that is not found gives -1 + 1 = 0, which changes nothing in the maximum. One at index
  // 57 raises the limit to 58, so its line exists.
  const soughtLine = checks.findIndex(({ id }) => id === state._checkSought) + 1;
  listedLines = Math.max(checks.length ? listedLines : LINES_IN_PIECE, soughtLine);
  const signature = [
    state._betaChecksOpen,
    mayShow(read),
    emptyNote(read),
    state.dayClosedPersisted,
    canWriteWorkday(),
    listedLines,
  ].join();
  // New data waits while keys are coming, but a changed signature does not.
  const mayStay = listedData === state._dayChecksData || keysAreComing();
  if (editingCheck || (signature === state._betaChecksFeedSig && mayStay)) return;
  // Both are recorded only past the early return, so a paint that was put off is still seen as due
  // by the next call.
  state._betaChecksFeedSig = signature;
  listedData = state._dayChecksData;
  // A folded feed holds no lines at all; unfolding changes the signature and brings them back.
  patchList(list, state._betaChecksOpen ? feedItems(read) : []);
  const people = list?.querySelector(".workday-checks-people ul");
  if (people) patchList(people, (state._dayChecksFuzzy ?? []).map(photographerItem));
  // Comes last, because it picks the line to watch from the children just painted.
  extendNearEnd(list);
}
