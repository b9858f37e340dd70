// The active board: it only paints what Home's reads hold, and asks for the day before while nobody has takings.

import type { MemeSlots } from "../../../contracts/gamif-config";
import type { Html } from "../../../contracts/html";
import { closest, onAttention } from "../../../lib/dom/dom";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { cityTitleOrCode } from "../../../lib/domain/city";
import { addDaysIso } from "../../../lib/domain/dates";
import { bindActions } from "../../../lib/screen/actions";
import { leaderboardMemes } from "../../../lib/screen/memes/memes";
import { createRead } from "../../../lib/screen/read";
import type { Home, Part } from "../context";
import { moneyOf } from "../format";
import { dashboardUrl, parseDashboard } from "../replies";
import { alertsHtml } from "./alerts";
import { cardOrder, cityCardHtml } from "./city-cards";
import { heroHtml } from "./hero";
import { onShiftHtml } from "./on-shift";
import { homebOnShiftLimit, leastRoomBeside, roomBeside, rowsShown, storeOnShiftLimit } from "./on-shift-limit";
import { raceHtml, racesOf } from "./race";
import { type BoardView, dayKindOf, waitingHtml } from "./view";
import "./board.css";

/**
 * Everything below lives in one closure that outlasts a single opening of the screen. Ticks and
 * full paints run the same paint function, so it has to be cheap and repeatable when nothing has
 * changed.
 */
export function createBoard(home: Home, paceHtml: NonNullable<Part["cityPaceHtml"]>): Part {
  const { host } = home;
  const elements = findElements({
    homeBetaBoard: "element",
    homebHero: "element",
    homebOnShift: "element",
    homebRace: "element",
    homebAlerts: "element",
    homebCitiesCards: "element",
  });
  // A function and not a value, because the open date can change between two requests.
  const dayBefore = () => addDaysIso(home.date(), -1);
  // Holds the day before, for the race and the quiet cards. Once its data arrives Home is painted
  // again, and since the data is then present, that paint does not ask for it a second time.
  const yesterday = createRead(host, {
    url: () => dashboardUrl(dayBefore(), home.isPicked() ? undefined : "1"),
    bare: true,
    parse: (reply) => parseDashboard(reply, dayBefore(), host.state.cities),
    paint: (data) => data && home.paintHome(),
    failure: "Ошибка",
  });
  let isMenuOpen = false;
  // Opening the screen again closes the menu but leaves this as it was.
  let areDaysUnfolded = false;
  let memeSlots: MemeSlots | undefined;
  // How many rows fit beside the race, from the last count or measurement. At 0, before the first
  // one, the list still shows its minimum of six.
  let room = 0;
  let fitFrame = 0;
  // The order in which the cards were last painted. It is the memory that keeps them in place from
  // one tick to the next.
  let placedCities: string[] = [];

  function currentView(): BoardView {
    const { dashboard, myDay, liveBoard } = home;
    return {
      dashboard: dashboard.data,
      myDay: myDay.data,
      // The age of the last reply says nothing about figures that come from the device.
      live: dashboard.status.savedAt === undefined ? liveBoard.data : undefined,
      yesterday: yesterday.data,
      loading: { dashboard: dashboard.status.loading === "load", myDay: myDay.status.loading === "load" },
      dayKind: dayKindOf(home.date(), host.city),
      money: moneyOf(host),
      cityTitle: (code) => cityTitleOrCode(host.state.cities, code),
    };
  }

  // A panel without content is both hidden and emptied. The result tells whether the page changed,
  // which decides about memes and measuring.
  function paintPanel(panel: HTMLElement, content: Html | undefined): boolean {
    panel.toggleAttribute("hidden", !content);
    return patch(panel, content ?? html``);
  }

  function paintOnShift(view = currentView()): boolean {
    const limit = homebOnShiftLimit();
    const content = onShiftHtml(view, { limit, visibleRows: rowsShown(limit, room), isMenuOpen, memeSlots });
    const hasChanged = paintPanel(elements.homebOnShift, content);
    // Memes are started only in rows that have really changed, so an idle tick leaves those that
    // are playing alone.
    if (hasChanged) leaderboardMemes.hydrate(elements.homebOnShift);
    return hasChanged;
  }

  // Each call replaces the frame that is still waiting, so a burst of resize events costs one
  // measurement.
  function scheduleFit(): void {
    cancelAnimationFrame(fitFrame);
    fitFrame = requestAnimationFrame(() => {
      // By the time the frame runs, Home may show something other than the board, whose panels
      // could not be measured then.
      if (!home.shows("board")) return;
      room = roomBeside(elements.homebOnShift, elements.homebRace);
      paintOnShift();
    });
  }

  function paintCards(view: BoardView): void {
    const cities = cardOrder(view.dashboard?.cities ?? [], placedCities);
    // Without a dashboard this empties the memory, so after a wait for another day the cards are
    // ordered by takings afresh.
    placedCities = cities.map(({ city }) => city);
    const waiting = view.loading.dashboard && waitingHtml("Загружаю города…");
    const cards = view.dashboard ? cities.map((city) => cityCardHtml(view, city, paceHtml(city))) : waiting;
    patch(elements.homebCitiesCards, html`${cards}`);
  }

  function paint(): void {
    const view = currentView();
    patch(elements.homebHero, heroHtml(view));
    // The race goes before the list, because the rows counted in it just below decide how long the
    // list may be.
    const hasRaceChanged = paintPanel(elements.homebRace, raceHtml(view));
    // One city races nobody.
    if (host.state.cities.length === 1) elements.homebRace.hidden = true;
    const least = leastRoomBeside(elements.homebRace);
    // Five cities in the race do not settle a limit of six, so the panels must be measured. Six
    // would settle it, and so does a narrow screen, where the room is infinite.
    const isRoomKnown = least >= homebOnShiftLimit();
    if (isRoomKnown) room = least;
    const changes = [
      hasRaceChanged,
      paintOnShift(view),
      paintPanel(elements.homebAlerts, alertsHtml(view, areDaysUnfolded)),
    ];
    paintCards(view);
    // Once the room is known, a waiting measurement is pointless. Otherwise one is scheduled only
    // after a panel has changed, which keeps idle ticks from forcing layout.
    if (isRoomKnown) cancelAnimationFrame(fitFrame);
    else if (changes.includes(true)) scheduleFit();
    // The day before is asked for only once the dashboard is there and no city has anything to
    // race with.
    if (view.dashboard && !view.yesterday && !racesOf(view.dashboard.cities).length) void yesterday.load();
  }

  // Home is painted again because rows painted before the slots were known have no memes in them.
  async function loadMemes(): Promise<void> {
    memeSlots = await leaderboardMemes.loadSlots();
    home.paintHome();
  }

  function showMenu(isOpen: boolean): void {
    if (isMenuOpen === isOpen) return;
    // Looked up before the repaint, since the focused menu item disappears with the menu. Focus
    // then goes to the first button of the control, so keyboard users do not lose their place.
    const hadFocus = document.activeElement?.closest(".homeb-limit-wrap");
    isMenuOpen = isOpen;
    paintOnShift();
    hadFocus?.querySelector("button")?.focus();
  }

  bindActions(host, elements.homeBetaBoard, {
    click: {
      "homeb-city": (city) => home.openHomeCityWorkday(city),
      "homeb-today-city": (city, { dataset }) => home.openHomeCityWorkday(city, dataset.homebDate),
      "homeb-best-menu": () => showMenu(!isMenuOpen),
      "homeb-best-limit"(limit) {
        // Stored before the menu closes, because closing repaints the list and reads the limit
        // back from storage. The measurement that follows finds the room for a longer list.
        storeOnShiftLimit(limit);
        showMenu(false);
        scheduleFit();
      },
      "homeb-alerts-toggle"() {
        areDaysUnfolded = !areDaysUnfolded;
        paint();
      },
    },
  });

  return {
    presentation: "board",
    open({ signal }) {
      // A new opening orders the cards by takings again; only while the screen stays open do they
      // hold their places.
      placedCities = [];
      isMenuOpen = false;
      yesterday.clear();
      // Ties the read and the listeners below to this opening: the signal that ends it removes
      // them all, so reopening does not double them.
      yesterday.belongTo({ signal });
      if (!memeSlots) void loadMemes();
      addEventListener("resize", scheduleFit, { signal, passive: true });
      // The click that closes the menu still does what it was aimed at.
      onAttention((event) => closest(event, ".homeb-limit-wrap") || showMenu(false), { signal, capture: true });
      addEventListener("keydown", ({ key }) => key === "Escape" && showMenu(false), { signal });
      scheduleFit();
    },
    paint,
    paintLive: paint,
  };
}
