/*
 * Runs the home screen, where two presentations, board and classic, draw from one shared set of
 * reads. Opening a visit leads to present(), which starts a stay for the chosen presentation,
 * shows its parts and begins the load. Answers come back through callbacks that either raise news
 * flags and ask the painter for a paint, or speak directly to the parts on screen. The date, the
 * picked date and the visit live in the closure of mount, and parts and reads look at them through
 * functions, so they see the current value. settleDate() runs before a load because the reads ask
 * for the date it sets.
 */
import type { Visit } from "../../contracts/screen";
import { defineScreen } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { html } from "../../lib/dom/html";
import { patch } from "../../lib/dom/patch";
import { cityFacts } from "../../lib/domain/city";
import { cityOperationalDateIso, isCalendarDate } from "../../lib/domain/dates";
import { globals } from "../../lib/globals";
import { bindActions } from "../../lib/screen/actions";
import { enterCity } from "../../lib/screen/enter-city";
import { bindLook } from "../../lib/screen/look/keyboard";
import { createPresentation } from "../../lib/screen/look/presentation";
import { mergePaints } from "../../lib/screen/merged-paint";
import { createBoard } from "./board";
import type { Home, Presentation } from "./context";
import { createParts } from "./parts";
import { createHomeReads } from "./reads";
import { dashboardDateLabel, syncBadge } from "./toolbar";

export default defineScreen({
  routes: ["home"],
  ifLoaded: ["homePickedDate"],
  firstReads: ["/api/dashboard?date={date}&ago=0", "/api/my-day?date={date}&ago=0"],
  mount(host) {
    const elements = findElements({
      homePage: "element",
      homeDate: "input",
      homeDateTitle: "element",
      homeSyncState: "element",
      homePresentation: "element",
      homeBlocksEditor: "element",
      homeWeatherHero: "element",
      homeBetaBoard: "element",
      homeClassic: "element",
    });
    const { homePage: page, homeDate } = elements;
    const choice = createPresentation({ screen: "home", labels: { board: "Доска", classic: "Классика" } });
    // Undefined while the screen is closed. shows() is then false for both presentations, so an
    // answer that arrives late reaches no part and leaves the toolbar alone.
    let visit: Visit | undefined;
    /** One presentation's time on screen, within a visit. */
    let stay = new AbortController();
    // Undefined means that the date follows the operational day; a value stays until the person
    // picks again.
    let pickedDate: string | undefined;
    let date = "";
    /** What the next paint has to show. */
    let isNews = { day: false, live: false };

    const shows = (presentation: Presentation) => Boolean(visit) && choice.isBoard() === (presentation === "board");
    const painter = mergePaints(paint);
    // `parts` is assigned further down, so nothing may call this before mount has got that far.
    const shownParts = () => parts.filter(({ presentation }) => shows(presentation));
    const reads = createHomeReads(
      host,
      { date: () => date, isPicked: () => pickedDate !== undefined },
      {
        dayChanged(isQuiet) {
          // A quiet change is news only for the board; in classic it repaints just the toolbar. An
          // earlier loud change stays noted until the next paint.
          isNews.day ||= !isQuiet || shows("board");
          painter.soon();
        },
        liveChanged() {
          isNews.live = true;
          painter.soon();
        },
        dashboardAsked(force) {
          for (const part of shownParts()) part.loadBeside?.(force);
        },
        dashboardLoaded(force) {
          for (const part of shownParts()) part.dashboardLoaded?.(force);
        },
        figuresChanged() {
          for (const part of shownParts()) part.figuresChanged?.();
        },
      },
    );
    const home: Home = {
      host,
      page,
      dashboard: reads.dashboard,
      myDay: reads.myDay,
      liveBoard: reads.liveBoard,
      shows,
      date: () => date,
      isPicked: () => pickedDate !== undefined,
      paintHome: () => void (shows("board") && board.paint?.()),
      async openHomeCityWorkday(city, day) {
        const code = city.trim().toLowerCase();
        const running = cityOperationalDateIso(cityFacts(host.state.cities, code).timezone);
        // A valid day from the caller wins, then the picked date, then the city's own running
        // date. The screen's date is not used when nobody has picked it, since a city further east
        // may already be a day ahead. A blank code opens nothing.
        if (code) await enterCity(host, code, "today", day && isCalendarDate(day) ? day : (pickedDate ?? running));
      },
    };
    // The board is made before the list that holds it, so the pace is looked up at call time; the
    // first part with a non-empty answer supplies it.
    const board = createBoard(home, (city) => parts.map((part) => part.cityPaceHtml?.(city)).find(Boolean));
    const parts = [board, ...createParts(home)];

    function paint(): void {
      // The flags are taken and cleared before drawing, so news raised during a draw is kept for
      // the next paint. The set below draws once when a part uses one function for both kinds of
      // news.
      const { day, live } = isNews;
      isNews = { day: false, live: false };
      paintToolbar();
      for (const { paint, paintLive } of shownParts())
        for (const draw of new Set([day && paint, live && paintLive])) if (draw) draw();
    }

    function paintToolbar(): void {
      if (!visit) return;
      const live = shows("classic") ? reads.liveBoard.data : undefined;
      const { text, tone } = syncBadge(reads.dashboard.status, reads.dashboard.data, live);
      patch(elements.homeDateTitle, html`${live ? "Tarkel Live" : dashboardDateLabel(date, host.city.today())}`);
      patch(elements.homeSyncState, html`${text}`);
      for (const name of ["loading", "error", "warn"]) elements.homeSyncState.classList.toggle(name, name === tone);
      elements.homeBlocksEditor.toggleAttribute("hidden", !live);
    }

    /** A date that the person did not pick follows the operational day. Answers whether it has moved. */
    function settleDate(): boolean {
      const before = date;
      date = pickedDate ?? host.city.businessDate();
      // The field is written only when the date has moved; otherwise what it holds stays as it is.
      if (date !== before) homeDate.value = date;
      return date !== before;
    }

    function present(): Promise<unknown> {
      // Ends whatever the previous presentation tied to its signal. The new controller has to
      // exist before the parts open and the load begins, because both are given it.
      stay.abort();
      stay = new AbortController();
      const isBoard = choice.isBoard();
      settleDate();
      patch(elements.homePresentation, choice.html());
      elements.homeBetaBoard.hidden = !isBoard;
      elements.homeClassic.hidden = isBoard;
      for (const part of shownParts()) part.open?.(stay);
      return load();
    }

    /** The classic Home of an administrator is the live board; its blocks come only when asked for. */
    function load(): Promise<unknown> {
      return shown(reads.load(stay, { withDashboard: choice.isBoard() || !host.state.profile?.is_admin }));
    }

    function reloadByHand(): Promise<unknown> {
      settleDate();
      return shown(reads.load(stay, { force: true }));
    }

    /** The reads have left. No figure of another date stays until they are back. */
    async function shown<Answer>(reading: Promise<Answer>): Promise<Answer> {
      painter.settle();
      // If the reading rejects, the second settle is skipped and the caller gets the rejection.
      const answer = await reading;
      painter.settle();
      return answer;
    }

    function pickDate(value: string): Promise<unknown> {
      // Picking the running business date counts as no pick, so Home goes on following the day.
      // With 10 May running, 9 May is kept and 10 May becomes undefined.
      pickedDate = isCalendarDate(value) && value !== host.city.businessDate() ? value : undefined;
      // A cleared field may leave the date unmoved, and settleDate() would then not fill it again.
      if (!value) homeDate.value = host.city.businessDate();
      return reloadByHand();
    }

    choice.bind(elements.homePresentation, present, host.signal);
    bindLook(page, host.signal);
    bindActions(host, page, {
      click: { "home-refresh": () => Promise.all([reloadByHand(), globals.refreshWeather(true)]) },
    });
    homeDate.addEventListener("change", () => void pickDate(homeDate.value), { signal: host.signal });

    return {
      open(begun) {
        visit = begun;
        // Reads `stay` when the visit ends, so the latest stay is aborted, not the one current at
        // opening.
        begun.signal.addEventListener("abort", () => stay.abort());
        choice.enter();
        void globals.mountWeatherHero(elements.homeWeatherHero, begun.signal);
        return present();
      },
      // A moved date needs a full load, which answers false; otherwise the refresh gives its own
      // answer.
      reload: (context) => (settleDate() ? load().then(() => false) : shown(reads.refresh(context))),
      liveCity: () => "",
      selection: () => [date, choice.isBoard()],
      edits: ":is(#homeBetaBoard, #homeClassic) :is(input, select)",
      close() {
        visit = undefined;
      },
      homePickedDate: () => pickedDate,
    };
  },
});
