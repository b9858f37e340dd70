/*
 * Connects the list search to the app and publishes its functions, along with the current city's
 * date. The search gets state and tables through getters and asks for redraws through callbacks.
 */
import { callGlobal, forward } from "../../../lib/bridge";
import { cityDateIso } from "../../../lib/domain/dates";
import { EMP_LEVEL_MAP } from "../../../lib/domain/staff-tables";
import { INV_CATEGORY_MAP } from "../../../lib/domain/stock-tables";
import { expose, globals } from "../../../lib/globals";
import { listSearch } from "../../../modules/kit/list-search";

export function startStaffOperations(): void {
  // The renderer's name is resolved when the repaint runs, so the screen that owns it may be
  // published after this bind.
  const repaint = (name: string) => () => void callGlobal(name);
  listSearch.bind({
    ...forward("getDocument", "getState"),
    getEmployeeLevelMap: () => EMP_LEVEL_MAP,
    getInventoryCategoryMap: () => INV_CATEGORY_MAP,
    renderLeads: repaint("renderLeads"),
    renderInterviews: repaint("renderInterviews"),
    renderInventory: repaint("renderInventory"),
    renderTeam: repaint("renderTeam"),
  });
  const { searchMatch, employeeMatchesSearch, inventoryMatchesSearch, interviewMatchesSearch } = listSearch;
  const { listSearchEmpty, syncSearchClear, resetListSearchInputs, wireListSearch } = listSearch;
  expose({ searchMatch, employeeMatchesSearch, inventoryMatchesSearch, interviewMatchesSearch });
  expose({ listSearchEmpty, syncSearchClear, resetListSearchInputs, wireListSearch });
  // The time zone is asked for on each call, so a change of city needs no new bind.
  expose({ cityDateIso: () => cityDateIso(globals.currentCityTz()) });
}
