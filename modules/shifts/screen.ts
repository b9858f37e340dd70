/*
 * Mounts the shifts board: one week of one city, with its grid, slot editor, templates and rail.
 * `state.shiftWeekStart` and the city decide the address that `read` loads; the parsed week
 * reaches the parts through the shared `board` object, and `repaint` draws them from it. Changes
 * of week go through `show`, which sets the state before it closes what is open, repaints and
 * loads. `stay` holds the current visit, and its absence stops repaints and week changes once the
 * screen is closed.
 */
import type { Visit } from "../../contracts/screen";
import { defineScreen } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { mondayOf } from "../../lib/domain/calendar";
import { addDaysIso } from "../../lib/domain/dates";
import { globals } from "../../lib/globals";
import { withQuery } from "../../lib/net/api";
import { bindActions } from "../../lib/screen/actions";
import { bindLook } from "../../lib/screen/look/keyboard";
import { createPresentation } from "../../lib/screen/look/presentation";
import { createRead } from "../../lib/screen/read";
import type { ReadStatus } from "../../lib/screen/read-notice";
import type { Board } from "./context";
import { createGrid } from "./grid";
import { registerShiftsRail } from "./rail";
import { createSlotEditor } from "./slot-editor";
import { createTemplates } from "./templates";
import { cellsOf, parseWeek, type Week } from "./week";
import { createShiftWrites } from "./writes";

const NOBODY: ReturnType<Board["roster"]> = [];

export default defineScreen({
  routes: ["shifts"],
  firstReads: ["/api/shift-slots?city={city}&week={monday}"],
  mount(host) {
    const { state } = host;
    const elements = findElements({ shiftboardPage: "element", shiftNotice: "element", shiftWeatherStrip: "element" });
    const page = elements.shiftboardPage;
    const queues = [...document.querySelectorAll<HTMLElement>(".shift-queue")];
    const presentation = createPresentation({ screen: "shifts" });
    const thisWeek = () => mondayOf(host.city.today());
    // An empty week start means the running week, taken from the city's own date.
    const monday = () => state.shiftWeekStart || thisWeek();
    const url = () => withQuery("/api/shift-slots", { city: host.city.code(), week: monday() });
    let stay: Visit | undefined;
    let toldFailure: string | undefined;
    /** The week on screen, if it was shown as the running one. */
    let runningWeek: string | undefined;
    // Kept by reference, so `readDirectory` can tell by identity whether the drawing used another
    // list. `NOBODY` is one shared array for the same reason: empty before and empty after needs
    // no repaint.
    let shownPeople: ReturnType<Board["roster"]> = NOBODY;

    const read = createRead<Week>(host, {
      // Without a city there is no address to read.
      url: () => (host.city.code() ? url() : undefined),
      parse: (reply) => parseWeek(reply, { city: host.city.code(), monday: monday(), readPath: url() }),
      paint: repaint,
      notice: () => elements.shiftNotice,
      skeletonLines: 6,
      failure: "Смены не загрузились",
      timeoutText: "Проверь соединение и нажми «Повторить».",
      onStatus: tellFailure,
    });
    const board: Board = {
      host,
      page,
      writes: createShiftWrites(host, repaint),
      week: () => read.data,
      slotById(id) {
        const slot = read.data?.slots.find((each) => each.id === id);
        // Changes made here that the server has not confirmed are laid over the slot, so an editor
        // opens on what the user last chose.
        return slot && board.writes.withOwnChanges(slot);
      },
      // The directory in the state may belong to another city; its people are then not offered
      // here.
      roster: () => (state.empDirCity === host.city.code() ? state.empDir : NOBODY),
      reload: () => read.reload(),
      async showWeek(week) {
        await setShiftWeek(week);
        // Compares the week that was really read, so a load that failed to bring this week answers
        // false.
        return read.data?.monday === week;
      },
      repaint,
    };
    const editor = createSlotEditor(board);
    const templates = createTemplates(board);
    const grid = createGrid(board, presentation, editor.open);

    function repaint(): void {
      // Also covers calls that come after closing, such as a directory that arrives late.
      if (!stay) return;
      shownPeople = board.roster();
      grid.paint(monday());
      editor.paint();
      templates.paint();
      for (const place of queues) board.writes.showQueueIn(place);
    }

    /** The live refresh meets the same failure every few seconds, and says it once. Any other stands above the week. */
    function tellFailure({ failure, hasData }: ReadStatus): void {
      if (failure?.mode === "quiet" && hasData && failure.message !== toldFailure) host.toast(failure.message, "error");
      toldFailure = failure?.message;
    }

    /** Photos, levels and the names to complete follow the first drawing. Mostly they are those that it had. */
    async function readDirectory(): Promise<void> {
      await globals.ensureDirectory();
      if (board.roster() !== shownPeople) repaint();
    }

    // The order matters: `monday()` and the read's address depend on the week start, so it is set
    // first. Open forms and menus belong to the week being left and close before the repaint,
    // which draws the new week without waiting for the load.
    function show(visit: Visit, week: string): Promise<boolean> {
      stay = visit;
      state.shiftWeekStart = week;
      // Remembered only for the running week; any other week clears it, which marks the board as
      // moved.
      runningWeek = week === thisWeek() ? week : undefined;
      closeAll();
      repaint();
      return read.load(visit);
    }

    async function setShiftWeek(week: string): Promise<boolean> {
      return stay ? show(stay, week) : false;
    }

    function enter(visit: Visit): Promise<boolean> {
      templates.belongTo(visit);
      // Not awaited: the week must not wait for the directory.
      void readDirectory();
      return show(visit, hasWeekTurned() ? thisWeek() : monday());
    }

    /** A board that nobody has moved does not stay in last week. */
    const hasWeekTurned = () => runningWeek !== undefined && monday() === runningWeek && runningWeek !== thisWeek();

    function closeAll(): void {
      grid.reset();
      editor.close();
      templates.close();
    }

    registerShiftsRail(() => cellsOf(read.data?.slots ?? []));
    // A write that has ended is followed by a fresh read, so the board shows what the server
    // holds.
    board.writes.onEnded(board.reload);
    bindLook(page, host.signal);
    presentation.bind(page, repaint, host.signal);
    bindActions(host, page, {
      click: {
        week: setShiftWeek,
        "week-step": (days) => setShiftWeek(addDaysIso(monday(), Number(days))),
        "week-now"() {
          // The button goes with the press.
          page.querySelector<HTMLElement>("#shiftNextWeek")?.focus({ preventScroll: true });
          return setShiftWeek(thisWeek());
        },
        templates: templates.open,
      },
    });

    return {
      open(visit) {
        presentation.enter();
        void globals.mountWeatherStrip(elements.shiftWeatherStrip, visit.signal);
        return enter(visit);
      },
      cityChanged: enter,
      reload(context) {
        void readDirectory();
        // A turned week goes through `show`, which also closes open forms; otherwise the refresh
        // leaves them as they are.
        return stay && hasWeekTurned() ? show(stay, thisWeek()) : read.refresh(context);
      },
      reloadsEveryMs: 15_000,
      liveCity: host.city.code,
      selection: monday,
      reveal: grid.reveal,
      edits: ".shiftboard-page",
      close() {
        // Cleared before closing, so that a repaint set off by it does nothing.
        stay = undefined;
        closeAll();
      },
    };
  },
});
