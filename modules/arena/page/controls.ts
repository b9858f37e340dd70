// The controls that only change what is shown.
import { showDrawnValue } from "../../../lib/dom/patch-fields";
import { bindActions } from "../../../lib/screen/actions";
import { choiceOf } from "../choices";
import type { Arena } from "../context";
import type { ArenaChoices } from "../model";

/**
 * Turns clicks and typing into choices. The handlers rely on choose repainting before it returns:
 * several of them look at the page straight after calling it without waiting for its promise.
 */
export function bindPageControls(arena: Arena, openDuelCreation: (kind: string) => unknown): void {
  const { host, page, reads, choose } = arena;

  /** The page's own listener for these controls leaves a click alone once its default is prevented. */
  function create(kind: string, _control: HTMLElement, event: Event): unknown {
    event.preventDefault();
    return openDuelCreation(kind);
  }

  // The order matters: the cleared choice is painted first, then the field is made to show the
  // drawn value in place of the typed one, and then it takes the focus back from the clear button.
  function clearSearch(change: Partial<ArenaChoices>, selector: string): void {
    void choose(change);
    const field = page.querySelector<HTMLInputElement>(selector);
    if (field) showDrawnValue(field);
    field?.focus();
  }

  function jump(id: string): void {
    // A function, because the repaint may bring in a card that was not there. The filter and
    // search are reset only when the card is absent; if it is still missing afterwards, nothing
    // scrolls.
    const findCard = () => page.querySelector(`[data-duel-card-id="${CSS.escape(id)}"]`);
    if (!findCard()) void choose({ filter: "all", search: "" });
    findCard()?.scrollIntoView({ block: "center", behavior: "smooth" });
  }

  // The season is remembered before the management read starts, so that read can go by the new
  // choice.
  function chooseSeason(seasonId: string): unknown {
    void choose({ seasonId });
    return reads.reloadOne("management");
  }

  bindActions(host, page, {
    click: {
      "duels-new": create,
      "duels-section": (section, control, event) =>
        section === "create" ? create("", control, event) : choose({ section: choiceOf("section", section) }),
      "workday-duel-view": (kind) => choose({ kind: choiceOf("kind", kind) }),
      "duels-filter": (filter) => choose({ filter: choiceOf("filter", filter) }),
      "duels-league-kind": (kind) => choose({ leagueKind: choiceOf("leagueKind", kind) }),
      "duels-history-filter": (filter) => choose({ historyFilter: choiceOf("historyFilter", filter) }),
      "duel-tower-scope": (scope) => choose({ towerScope: choiceOf("towerScope", scope) }),
      "duels-search-clear": () => clearSearch({ search: "" }, "[data-duels-search]"),
      "duels-history-search-clear": () => clearSearch({ historySearch: "" }, "[data-duels-history-search]"),
      "duels-jump": jump,
      "duels-retry": reads.reloadAll,
      "city-duel-retry": reads.reloadAll,
      "duel-management-retry": reads.reloadAll,
      "duels-history-retry": reads.reloadAll,
    },
    input: {
      "duels-search": (_, field) => choose({ search: field.value }),
      "duels-history-search": (_, field) => choose({ historySearch: field.value }),
    },
    change: { "duel-season-select": (_, select) => chooseSeason(select.value) },
  });
}
