// The interviews' page: the board or the classic list over one read, with the dialogs that book and edit.
import type { RevealTarget } from "../../../contracts/screen";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { noteMoved } from "../../../lib/dom/not-taken";
import { paintText } from "../../../lib/dom/paint";
import { patch, patchList } from "../../../lib/dom/patch";
import { isHiringOnly } from "../../../lib/domain/hiring-only";
import { globals } from "../../../lib/globals";
import { bindActions } from "../../../lib/screen/actions";
import { bindListSearch, matchesSearch } from "../../../lib/screen/list-search";
import { bindFoldMenus } from "../../../lib/screen/look/fold-menu";
import { registerRail } from "../../../lib/screen/rail-blocks";
import { revealRow } from "../../../lib/screen/reveal";
import type { Hiring, Part } from "../context";
import { interviewSyncState } from "../reads/lists";
import { canWriteIn } from "../rights";
import { bindInterviewActions } from "./actions";
import { boardItems, ivbHeroHtml, ivbScopeHtml } from "./board";
import { classicItems, periodTabsHtml } from "./classic";
import { createBookingDialog } from "./create-dialog";
import { createEditDialog } from "./edit-dialog";
import type { ListView } from "./pieces";
import { INTERVIEW_BLOCKS } from "./rail";
import { SCOPES, type Scope, scopeOfDate, setsOf, upcomingOf } from "./sets";
import { classicTilesHtml, IVB_STRIP_BLOCKS, type StripData } from "./tiles";
import "../../../lib/screen/look/editor.css";
import "./interviews.css";

/**
 * Runs the interviews' page: it keeps the chosen period and the unfolded rows, and repaints either
 * the board or the classic list from the interviews already read. Each paint derives the period
 * sets, search result and source filter anew, so changing a choice only needs another repaint.
 * Clicks, search and requests to reveal a row all end there, and a timer repeats it while the page
 * is open. The dialogs are created once and offered to other screens as well.
 */
const COUNTDOWN_STEP_MS = 30_000;
const LOW_WINDOW = matchMedia("(min-width: 1101px) and (max-height: 919px)");

export function createInterviews(hiring: Hiring) {
  const { host, presentation, interviewSources: sources } = hiring;
  const elements = findElements({
    interviewsPage: "element",
    interviewsBody: "element",
    interviewsSwitch: "element",
    interviewSyncState: "element",
    addInterviewButton: "button",
    interviewSearch: "input",
    interviewSources: "element",
    ivbStrip: "element",
    interviewTiles: "element",
    interviewList: "element",
    ivbHero: "element",
    ivbScope: "element",
    ivbList: "element",
  });
  const { interviewsPage: page } = elements;
  const search = bindListSearch(host, elements.interviewSearch, hiring.repaint);
  // The id of the meeting in the hero at the last paint, kept to notice when another takes its
  // place.
  let shownNext: string | undefined;
  let scope: Scope = "today";
  // Ids of unfolded rows. They live outside the DOM so that a repaint does not fold them, and are
  // forgotten on reset.
  const unfolded = new Set<string>();

  const held = () => hiring.interviews.data?.interviews ?? [];
  // `held` ignores the source filter while `sets` obeys it. The sets here cover every period and
  // leave the search out.
  const stripData = (): StripData => ({
    held: held(),
    zone: host.city.timezone(),
    sets: setsOf(held().filter(sources.matches), host.city.today()),
  });
  const strip = globals.makeBlockRail({
    railSel: "#ivbStrip",
    btnSel: "#ivbStripBtn",
    popSel: "#ivbStripPop",
    persistKey: "tq:rail:ivbstrip",
    title: "Плитки собеседований",
    blocks: IVB_STRIP_BLOCKS,
    getData: stripData,
  });
  registerRail("interviews", "Блоки собеседований", INTERVIEW_BLOCKS, () => ({
    interviews: held(),
    today: host.city.today(),
    city: host.city.code(),
  }));

  /** In a low window the list comes first: its filters have the tiles' counts. Keys, too, go in the order that is seen. */
  function placeStrip(): void {
    // Moves the existing element rather than making a copy, so its content and listeners survive
    // the change.
    elements.interviewsBody.insertAdjacentElement(LOW_WINDOW.matches ? "beforeend" : "afterbegin", elements.ivbStrip);
  }
  placeStrip();
  LOW_WINDOW.addEventListener("change", placeStrip, { signal: host.signal });

  // Collected afresh at each paint, so that a new day, another city or changed rights show without
  // reopening the page.
  function currentView(): ListView {
    const isRecruiter = isHiringOnly(host.state.profile);
    const viewer = { isRecruiter, isReadOnly: !canWriteIn(host, host.city.code()) };
    return { viewer, scope, today: host.city.today(), query: search.query() };
  }

  function paintFrame(isBoard: boolean): void {
    // One comparison serves both kinds: on the board a list-only part is hidden, in the list a
    // board-only one is.
    for (const part of page.querySelectorAll<HTMLElement>("[data-board-only], [data-list-only]"))
      part.toggleAttribute("hidden", part.hasAttribute("data-board-only") !== isBoard);
    elements.interviewsBody.toggleAttribute("hidden", !hiring.interviews.data);
    page.classList.toggle("has-source-filter", sources.chosen !== "all");
    patch(elements.interviewsSwitch, presentation.html());
    paintText(elements.interviewSyncState, interviewSyncState(hiring.interviews));
  }

  function paint(): void {
    const [isBoard, view, data] = [presentation.isBoard(), currentView(), stripData()];
    const { sets, zone } = data;
    // Period and search are applied first and the source filter after, because the source buttons
    // are given this wider set: otherwise choosing one source would leave the others with nothing
    // to count.
    const found = setsOf(held(), view.today)[scope].filter(({ name, phone, cityName }) =>
      matchesSearch(view.query, [name, phone, cityName]),
    );
    const visible = found.filter(sources.matches);
    // One that has begun stays until its outcome is marked: «Пришёл» is then pressed for whoever has come.
    const [next] = isBoard ? upcomingOf(sets.all, view.today) : [];
    paintFrame(isBoard);
    patch(elements.interviewSources, sources.html(hiring.interviews.data && found));
    patch(elements.ivbScope, isBoard ? ivbScopeHtml(sets, scope) : periodTabsHtml(sets, scope));
    patch(elements.ivbHero, next ? ivbHeroHtml(next, view, zone) : html``);
    // The hero changed under the person's hands, either to another meeting or to none. The first
    // one shown after an empty hero does not count as a move.
    if (shownNext && next?.id !== shownNext) noteMoved(elements.ivbHero);
    shownNext = next?.id;
    // Both lists are patched every time, the inactive one with no items, so a switch leaves no
    // rows behind for the search by id in `reveal` to find.
    patchList(elements.ivbList, isBoard ? boardItems(visible, view, unfolded) : []);
    patchList(elements.interviewList, isBoard ? [] : classicItems(visible, view));
    // One ink button to a view: a meeting that waits for its confirmation comes first.
    elements.addInterviewButton.classList.toggle("btn-main", !elements.ivbHero.querySelector(".btn-main"));
    if (isBoard) {
      strip.render(data);
      strip.setup();
    } else {
      patch(elements.interviewTiles, classicTilesHtml(sets, view.today, zone));
      globals.layoutSweep("interviews");
    }
  }

  // Takes unchecked values from clicks and reveal requests; anything that is not a known period
  // becomes "all".
  function chooseScope(wanted: unknown): void {
    scope = SCOPES.find((known) => known === wanted) ?? "all";
    hiring.repaint();
  }

  // Search and source filter are lifted before the period is chosen, since either could hide the
  // very meeting that is to be seen.
  function showDate(date: string): void {
    search.clear();
    sources.chosen = "all";
    chooseScope(scopeOfDate(date, host.city.today()));
  }

  /** `{ kind: "scope", id: "overdue" }` chooses a period, `{ kind: "interview", id }` shows that one, or edits it. */
  function reveal({ kind, id, isEdited, text }: RevealTarget): boolean {
    if (kind === "search") return search.open(text);
    if (kind === "scope") chooseScope(id);
    // The id may come as a number, so it is compared as text. Only interviews already read can be
    // found.
    const interview = kind === "interview" && held().find((each) => each.id === String(id));
    // Without a matching interview only a request for a period counts as done.
    if (!interview) return kind === "scope";
    // Unfolded before the repaint that `showDate` asks for, so that the row is drawn open.
    unfolded.add(interview.id);
    showDate(interview.scheduledDate);
    // The row is looked up right after `showDate`, so this relies on the repaint having taken
    // place by then. Escaping keeps any id valid inside the selector.
    const row = page.querySelector(`[data-interview-row="${CSS.escape(interview.id)}"]`);
    revealRow(row);
    if (isEdited) void editor.open(interview);
    // A cancelled one is in no period.
    return Boolean(row || isEdited);
  }

  const editor = createEditDialog(hiring);
  const booking = createBookingDialog(hiring, {
    showsTomorrow: () => scope === "tomorrow",
    focusCreatedInterview: showDate,
  });
  bindInterviewActions(hiring, page, editor);
  bindFoldMenus(page, host.signal);
  bindActions(host, page, {
    click: {
      "ivb-scope": chooseScope,
      "interview-scope": chooseScope,
      "ivb-add": () => booking.open(),
      "interviews-refresh": () => hiring.interviews.reload(),
      "ivb-toggle"(id) {
        // `delete` returns false when the id was not there, which makes this a toggle: the first
        // click unfolds, the second folds.
        if (!unfolded.delete(id)) unfolded.add(id);
        paint();
      },
      "interview-tools"(_, button) {
        // `toggle` returns the new state, so the button's announced state cannot drift from the
        // class.
        button.ariaExpanded = String(page.classList.toggle("shows-tools"));
      },
    },
  });

  let countdown = 0;
  const part: Part = {
    routes: ["interviews"],
    // The old timer is cleared first, so opening twice in a row does not leave two of them
    // repainting.
    open() {
      clearInterval(countdown);
      countdown = window.setInterval(paint, COUNTDOWN_STEP_MS);
    },
    reset: () => unfolded.clear(),
    paint,
    reveal,
    // Either dialog counts as editing.
    isEditing: () => booking.isOpen() || editor.isOpen(),
    // Stops the repaints and closes both dialogs, so nothing of this page stays active after it is
    // left.
    close() {
      clearInterval(countdown);
      booking.close();
      editor.close();
    },
  };
  // The offered names match the globals that the two dialog modules declare, so renaming one means
  // renaming both.
  return { part, offered: { openInterviewDialog: booking.open, openInterviewEditDialog: editor.open } };
}
