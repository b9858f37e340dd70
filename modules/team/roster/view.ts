// The one place that paints the screen. Everything is patched, so a quiet reload rebuilds no card, photo or open menu.
import type { Html } from "../../../contracts/html";
import type { RosterEmployee } from "../../../contracts/team";
import { dotted } from "../../../lib/dom/dotted";
import { findElements } from "../../../lib/dom/elements";
import { html, typed } from "../../../lib/dom/html";
import { paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { mayGiveTasks } from "../../../lib/domain/task-rights";
import { globals } from "../../../lib/globals";
import { type Choice, tabsHtml } from "../../../lib/screen/look/controls";
import { panelGridHtml } from "../../../lib/screen/look/panels";
import type { Presentation } from "../../../lib/screen/look/presentation";
import { currencySign } from "../../../lib/screen/money-field";
import { registerRail } from "../../../lib/screen/rail-blocks";
import { showReadNotice } from "../../../lib/screen/read-notice";
import { mayEditTeam } from "../access";
import { type RankView, type Team, teamPagerHtml } from "../context";
import { atPresentLevel } from "../format";
import type { CardFacts } from "./card-pieces";
import { boardChipsHtml, countText, emptyBoardHtml, emptyListHtml, statusTabsHtml } from "./filters";
import { employeeCard } from "./list-card";
import { tmbCardHtml } from "./pass-card";
import { TEAM_BLOCKS } from "./rail";
import type { TeamReads } from "./reads";
import { type Filters, narrowed, sorted } from "./selection";
import { activeText, TEAM_TILES } from "./tiles";

/**
 * Registers the tiles and the rail blocks once, then returns the function that paints the whole
 * screen. Each paint starts from the present state: the roster read, the filters, the rights and
 * the chosen presentation. It sets the page's classes, tells how the read stands, and stops there
 * if no roster has come. Otherwise the people go to the board, where they are narrowed and shown
 * as passes or as the rating, or to the classic list. Both take one page of people from the team's
 * pager, which lives outside this code.
 */
interface Sources {
  team: Team;
  reads: TeamReads;
  rank: RankView;
  presentation: Presentation;
  filters(): Filters;
}

/**
 * The values are those kept in state.teamViewMode. "as const" keeps them literal, and TeamView is
 * derived from them, so a new tab also demands an entry in boards.
 */
const TABS = [
  { value: "dir", label: "Справочник", icon: "contact" },
  { value: "rank", label: "Рейтинг", icon: "trophy" },
] as const satisfies Choice[];

type TeamView = (typeof TABS)[number]["value"];

/**
 * Meant to be called once per mount, since it adds a listener and registers the rail. The function
 * it returns can be called as often as needed.
 */
export function createRosterView({ team, reads, rank, presentation, filters }: Sources): () => void {
  const { host, page } = team;
  const elements = findElements({
    tmbModeSeg: "element",
    teamNarrowing: "element",
    teamSummary: "element",
    teamSwitch: "element",
    tmbStripBtn: "button",
    tmbStripToggle: "button",
    teamReadStatus: "element",
    tmbFilters: "element",
    teamFilters: "element",
    tmbCount: "element",
    tmbSort: "select",
    teamNotice: "element",
    tmbList: "element",
    teamGrid: "element",
  });
  // People carry the level they have on the business date. Tiles, rail, filters and cards all take
  // them through here, so a count and the cards behind it agree.
  const present = (person: RosterEmployee) => atPresentLevel(person, host.city.businessDate());
  // A function, not a value: the tiles and the rail ask again and get the current people and
  // filter. Before the roster comes the people are an empty list.
  const blockData = () => ({
    people: team.employees().map(present),
    today: host.city.today(),
    status: filters().status,
    top: host.state.leaderboardTop,
  });
  const tiles = globals.makeBlockRail({
    railSel: "#tmbStrip",
    btnSel: "#tmbStripBtn",
    popSel: "#tmbStripPop",
    persistKey: "tq:rail:tmbstrip",
    title: "Плитки команды",
    blocks: TEAM_TILES,
    getData: blockData,
  });
  // In a low window the tiles are folded, and nobody would see what they change.
  elements.tmbStripBtn.addEventListener("click", () => {
    // Unfolds the strip whenever its settings button is pressed.
    elements.tmbStripToggle.ariaExpanded = "true";
  });
  registerRail("team", "Блоки команды", TEAM_BLOCKS, blockData);

  function factsOf(employee: RosterEmployee): CardFacts {
    // Used only while there are no answers at all; a failed read is told apart from one still on
    // its way.
    const awaited = reads.seasonal.status.failure ? "Статус недоступен" : "Статус загружается";
    // A city code missing from the state's list falls back to the title of the city on screen.
    // awaitsFigures is true only while a read is running and no figures have come, so a failed
    // read does not leave the card waiting. Assigning needs both the viewer's right to give tasks
    // and the employee's ability to receive them.
    return {
      employee,
      today: host.city.today(),
      cityTitle: host.state.cities.find(({ code }) => code === employee.city)?.title ?? host.city.title(),
      currencySign: currencySign(host.city.currency()),
      autumn: reads.answerOf(employee.id) ?? { status: "unknown", statusLabel: awaited },
      figures: reads.figures.data?.get(employee.id),
      awaitsFigures: !reads.figures.data && reads.figures.status.loading !== undefined,
      may: {
        analyse: globals.canSeeAnalytics(),
        assign: mayGiveTasks(host.state) && reads.mayReceiveTasks(employee.id),
        onboard: globals.isAdminUser(),
        edit: mayEditTeam(host),
      },
    };
  }

  function cardsHtml(people: readonly RosterEmployee[], cardHtml: (facts: CardFacts) => Html): Html {
    // The page is cut before the facts are gathered, so cards are built only for the people on it.
    // The call also updates the pager's page number.
    const open = team.pageWindow(people);
    return html`${panelGridHtml(open.items.map(factsOf).map(cardHtml), 320)}${teamPagerHtml(open)}`;
  }

  // "name" has no rule of its own in sorted: people go by status and then by full name.
  const sortOrder = () => host.state.teamSort ?? "name";
  /** Of the people whom the filters leave. */
  const boards: Readonly<Record<TeamView, RankView["html"]>> = {
    // Sorting comes before paging, so the order runs across pages and not just within one.
    dir(visible, narrowing) {
      if (!visible.length) return emptyBoardHtml(narrowing, mayEditTeam(host));
      return cardsHtml(sorted(visible, sortOrder(), host.city.today()), tmbCardHtml);
    },
    rank: rank.html,
  };

  function openTab(): TeamView {
    // Without the right to analytics, or with an unknown mode, the directory opens. The stored
    // mode is left as it was.
    const tab = TABS.find(({ value }) => value === host.state.teamViewMode);
    return tab && globals.canSeeAnalytics() ? tab.value : "dir";
  }

  function summaryHtml(people: readonly RosterEmployee[]): Html {
    // Somebody without a known answer counts as undecided only if the parsed default says so.
    // Before the answers come, answerOf gives undefined for everybody and all would be counted,
    // which is why the next line shows a dash instead.
    const answered = people.filter(({ id }) => reads.answerOf(id)?.status !== "undecided").length;
    const season = reads.seasonal.data ? `${answered}/${people.length}` : "—";
    return dotted([typed(host.city.title()), `${people.length} всего`, activeText(people), `пересменка ${season}`]);
  }

  // A failure is told in one of two ways. With no roster it becomes a notice with a retry; with an
  // earlier roster the people stay and a line says that the list is the last confirmed one.
  function paintReadState(): void {
    const { status, reload } = reads.roster;
    const { hasData, failure } = status;
    // A refused request gets wording of its own; other failures keep their message.
    const isDenied = failure?.status === 401 || failure?.status === 403;
    const told = failure && isDenied ? { ...failure, message: "Доступ к команде не подтверждён" } : failure;
    const notice = { title: "Не удалось загрузить команду", lines: 4, retry: () => reload() };
    // The failure is withheld here once there is data, or the notice would repeat the line about
    // the old list.
    showReadNotice(elements.teamNotice, { ...status, failure: hasData ? undefined : told }, notice);
    const isStale = hasData && failure !== undefined;
    paintText(
      elements.teamReadStatus,
      isStale ? "Не удалось обновить команду. Показан последний подтверждённый список." : "",
    );
    elements.teamReadStatus.toggleAttribute("hidden", !isStale);
    if (failure) elements.teamReadStatus.title = failure.message;
    // From here on there is no roster. The summary shows the loading text or nothing, and the
    // filters and both lists are emptied, so nothing painted earlier stays behind.
    if (hasData) return;
    patch(elements.teamSummary, html`${!failure && "Загрузка команды…"}`);
    paintText(elements.tmbCount, failure ? "" : "Загрузка…");
    for (const emptied of [elements.tmbFilters, elements.teamFilters, elements.tmbList, elements.teamGrid])
      patch(emptied, html``);
  }

  function paintBoard(people: readonly RosterEmployee[], tab: TeamView): void {
    const chosen = filters();
    // Only the cards and the first number of the count use the narrowed people. The chips get
    // everybody, and so do the tiles.
    const visible = narrowed(people, chosen);
    const { query, status, level } = chosen;
    const narrowing = { query, hasFilters: query !== "" || status !== "all" || level !== "all" };
    const sort = sortOrder();
    tiles.render(blockData());
    tiles.setup();
    patch(elements.tmbFilters, boardChipsHtml(people, chosen));
    paintText(elements.tmbCount, countText(visible.length, people.length));
    // The select is touched only when it differs from the state.
    if (elements.tmbSort.value !== sort) elements.tmbSort.value = sort;
    patch(elements.tmbList, boards[tab](visible, narrowing));
    // The empty directory does not reach pageWindow, so the pager would miss the change of
    // filters. With this call, going from page 3 to a search without results and back starts at
    // page 1.
    if (!visible.length) team.pageWindow(visible);
  }

  function paintList(people: readonly RosterEmployee[]): void {
    // The classic list has no filter by level, so one chosen on the board must not hide people
    // here.
    const chosen = { ...filters(), level: "all" };
    const visible = narrowed(people, chosen);
    // Built even when nobody is left, because that is what tells the pager about the new filters.
    // The people keep the roster's order; sorted is not applied.
    const cards = cardsHtml(visible, employeeCard);
    patch(elements.teamFilters, statusTabsHtml(people, chosen.status));
    patch(elements.teamGrid, visible.length ? cards : emptyListHtml(chosen.query));
    globals.layoutSweep("team");
  }

  return () => {
    // Undefined until a roster has come, which differs from an empty team: only the former stops
    // the paint early.
    const [people, isBoard] = [reads.roster.data?.map(present), presentation.isBoard()];
    const chosen = openTab();
    page.classList.toggle("is-list", !isBoard);
    page.classList.toggle("is-rankview", isBoard && chosen === "rank");
    page.classList.toggle("is-unread", !people);
    page.classList.toggle("is-read-only", !mayEditTeam(host));
    patch(
      elements.tmbModeSeg,
      html`${globals.canSeeAnalytics() && tabsHtml({ label: "Режим", mark: "data-tmb-mode", chosen, choices: TABS })}`,
    );
    patch(elements.teamSwitch, presentation.html());
    // Must run before the return below, as it is what paints the screen while there is no roster.
    paintReadState();
    const { query, status, level } = filters();
    // A level counts as narrowing only on the board, since the list ignores it.
    const isNarrowed = status !== "all" || (isBoard && level !== "all");
    elements.teamSummary.classList.toggle("folds", globals.canSeeAnalytics());
    // The narrowing controls fold away only over the rating, and only when no search, status or
    // level is at work, so an active filter stays in sight.
    elements.teamNarrowing.classList.toggle("folds", isBoard && chosen === "rank" && !query && !isNarrowed);
    for (const folded of [elements.tmbFilters, elements.teamFilters, elements.tmbCount])
      folded.classList.toggle("folds", !isNarrowed);
    if (!people) return;
    patch(elements.teamSummary, summaryHtml(people));
    if (isBoard) paintBoard(people, chosen);
    else paintList(people);
  };
}
