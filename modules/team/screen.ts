// «Сотрудники»: the city's people, as a board of passes or as the classic list with its rail.
import type { RevealTarget, Visit } from "../../contracts/screen";
import { defineScreen } from "../../lib/define-entry";
import { closest } from "../../lib/dom/dom";
import { findElements } from "../../lib/dom/elements";
import { globals } from "../../lib/globals";
import { bindActions } from "../../lib/screen/actions";
import { followWrites, isJustConfirmed } from "../../lib/screen/follow";
import { bindListSearch } from "../../lib/screen/list-search";
import { bindLook } from "../../lib/screen/look/keyboard";
import { pageOf } from "../../lib/screen/look/pager";
import { createPresentation } from "../../lib/screen/look/presentation";
import { closeViewMore } from "../../lib/screen/look/view-bar";
import { chooseView } from "../../lib/screen/remembered-views";
import { revealRow } from "../../lib/screen/reveal";
import { mayEditTeam } from "./access";
import type { Team } from "./context";
import { canUseDupMerge } from "./duplicates/access";
import { createRankView } from "./rank";
import { createCardActions } from "./roster/card-actions";
import { createReads } from "./roster/reads";
import type { Filters } from "./roster/selection";
import { createTools } from "./roster/tools";
import { createRosterView } from "./roster/view";
import { createWaitingBonuses } from "./waiting-bonuses";

/**
 * Ties the team screen together for as long as it is mounted. It holds the chosen filters, the
 * page number and the current visit, and shares them with the reads, the rating, the cards and the
 * view through one Team object. An action changes this state and then calls paintRoster, which
 * paints everything from it. Opening paints at once and then starts the reads, whose news come
 * back through repaint. Tab and sort order live in the app's state instead.
 */
const TEAM_PAGE_SIZE = 12;

export default defineScreen({
  routes: ["team"],
  ifLoaded: ["loadTeam"],
  firstReads: ["/api/employees?city={city}", "/api/autumn-status?city={city}", "/api/employee-bonuses/{bonuses}"],
  mount(host) {
    const { state } = host;
    const {
      teamPage: page,
      teamSearch,
      dupMergeButton,
    } = findElements({ dupMergeButton: "button", teamPage: "element", teamSearch: "input" });
    const search = bindListSearch(host, teamSearch, () => paintRoster());
    const presentation = createPresentation({ screen: "team" });
    const chosen = { status: "all", level: "all" };
    // "of" is a fingerprint of what the page number belongs to; a number means nothing once that
    // has changed.
    const pager = { of: "", number: 1 };
    // Undefined until the screen is first opened; loadTeam does nothing without it.
    let stay: Visit | undefined;

    // Builds a fresh object on each call, so later changes to the filters do not reach one already
    // handed out.
    const filters = (): Filters => ({ ...chosen, query: search.query() });
    // The reads, the rating and the view need this object, and it needs them. It names them only
    // inside functions, so employees, pageWindow and repaint must not be called before the
    // constants below are set: that would throw.
    const team: Team = {
      host,
      page,
      visit: () => stay,
      employees: () => reads.roster.data ?? [],
      pageWindow(items) {
        const { teamSort, teamViewMode } = state;
        // Everything that decides who is listed and in which order. A different city, search, sort
        // or tab changes the text and sends the pager to page 1; a repaint after a quiet reload
        // does not.
        const of = [host.city.code(), presentation.isBoard(), filters(), teamSort, teamViewMode, rank.selection()];
        if (pager.of !== JSON.stringify(of)) Object.assign(pager, { of: JSON.stringify(of), number: 1 });
        const open = pageOf(items, pager.number, TEAM_PAGE_SIZE);
        // Keeps the number that pageOf settled on, so the next paint starts from the page really
        // shown.
        pager.number = open.number;
        return open;
      },
      repaint: () => paintRoster(),
    };
    const reads = createReads(team);
    const rank = createRankView(team);
    const paintRoster = createRosterView({ team, reads, rank, presentation, filters });
    const actOn = createCardActions(team, reads);
    const tools = createTools(team);
    const bonuses = createWaitingBonuses(team);
    const add = () => globals.openEmployeeDialog();

    function narrow(change: Partial<typeof chosen>): void {
      // The page number needs no reset here: pageWindow notices the new filters during the paint.
      Object.assign(chosen, change);
      paintRoster();
    }

    function resetFilters(): void {
      search.clear();
      narrow({ status: "all", level: "all" });
    }

    function changeTeamPage(number: string, button: HTMLElement): void {
      // Taken before the paint, because a button removed by it no longer has a parent.
      const buttons = button.parentElement;
      pager.number = Number(number);
      paintRoster();
      // If the pressed button is gone or disabled, as a "next" on the last page may be, keyboard
      // focus moves to the current page's button instead of getting lost.
      if (button.isConnected && !button.matches(":disabled")) return;
      buttons?.querySelector<HTMLElement>("[aria-current=page]")?.focus({ preventScroll: true });
    }

    /** In the directory, on whichever page the person stands once nothing hides them. */
    function revealEmployee(id: RevealTarget["id"]): boolean {
      // Somebody outside the roster is refused before the tab and the filters are touched. The id
      // is compared as text, since it may come in another type.
      if (!team.employees().some((known) => known.id === String(id))) return false;
      state.teamViewMode = "dir";
      resetFilters();
      // Looked up anew on each call, as each paint may put other cards on the page.
      const card = () => page.querySelector(`[data-emp-id="${CSS.escape(String(id))}"]`);
      // Tries the pages from the first until the card appears: 30 people at 12 a page make at most
      // 3 tries. The filters and the tab must be reset before this, or the pager would see them
      // change and throw the chosen number away.
      for (let number = 1; !card() && number <= Math.ceil(team.employees().length / TEAM_PAGE_SIZE); number++) {
        pager.number = number;
        paintRoster();
      }
      revealRow(card());
      return card() !== null;
    }

    async function reveal({ kind, id, text }: RevealTarget): Promise<boolean> {
      if (kind === "search") return search.open(text);
      // A bonus is looked for among the waiting ones first; failing that, the same id is tried as
      // an employee. Other kinds end in false.
      if (kind === "bonus" && (await bonuses.reveal(String(id)))) return true;
      return (kind === "employee" || kind === "bonus") && revealEmployee(id);
    }

    function analyse(id: string, _card: HTMLElement, event: Event): void {
      const employee = team.employees().find((known) => known.id === id);
      // The whole card is clickable, so clicks inside its menu or its fold are left to those
      // controls.
      if (employee && !closest(event, ".tmb-more, .card-fold")) globals.openEmployeeAnalytics(employee);
    }

    function loadTeam(): Promise<unknown> {
      // Without a visit, or after it was aborted, this answers false and sends no request.
      return stay && !stay.signal.aborted ? reads.reload(stay) : Promise.resolve(false);
    }

    bindLook(page, host.signal);
    presentation.bind(page, paintRoster, host.signal);
    // Reads the team again only when at least one of the employee writes has just been confirmed.
    followWrites(host, { operation: "employee" }, (writes) => writes.some(isJustConfirmed) && loadTeam());
    // Status and level are narrowed separately, and pressing the chosen level again takes it off.
    // Handlers that depend on filters read them at the click, not when they are bound here.
    bindActions(host, page, {
      click: {
        "team-page": changeTeamPage,
        "tmb-mode"(mode) {
          closeViewMore(page);
          // Paints only when chooseView reports a result, as the sort below does too.
          if (chooseView(state, "teamViewMode", mode)) paintRoster();
        },
        // «Все» is everybody: a level that was chosen before would go on hiding people.
        "tmb-filter": (status) => narrow(status === "all" ? { status, level: "all" } : { status }),
        "team-filter": (status) => narrow({ status }),
        "tmb-lvl": (level) => narrow({ level: level === chosen.level ? "all" : level }),
        "tmb-reset": resetFilters,
        "tmb-add": add,
        "tmb-copyphones": () => tools.copyPhones(filters()),
        "tmb-today": () => host.navigate("today"),
        "team-tiles": (_, button) => button.setAttribute("aria-expanded", String(button.ariaExpanded !== "true")),
        "team-photos": (_, button) => tools.fetchTelegramPhotos(button),
        "team-merge": () => globals.openDupMerge(),
        "team-broadcast": () => globals.openBroadcastDialog(),
        "team-action": actOn,
        "team-analyse": analyse,
      },
      change: { "tmb-sort": (_, select) => chooseView(state, "teamSort", select.value) && paintRoster() },
    });

    return {
      async open(visit) {
        // Comes first, because the code called below asks the team for the current visit.
        stay = visit;
        presentation.enter();
        // Shown only to those who may both merge duplicates and edit the team; worked out again at
        // each opening.
        dupMergeButton.hidden = !canUseDupMerge(state) || !mayEditTeam(host);
        // Shows the loading state, or the roster already held, before any request is answered.
        paintRoster();
        // The dialog comes now, so that it is there when the network is not.
        if (await reads.open(visit, bonuses.load(visit))) void host.load("team.employee");
      },
      reload(context) {
        // Not awaited: the answer of a reload speaks for the roster alone.
        void bonuses.refresh(context);
        return reads.refresh(context);
      },
      edits: "#autumnStatusDialog",
      reveal,
      loadTeam,
    };
  },
});
