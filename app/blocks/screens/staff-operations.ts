import { callGlobal, forward } from "../../../lib/bridge";
import { html } from "../../../lib/dom/html";
import * as dates from "../../../lib/domain/dates";
import { EMP_LEVEL_MAP } from "../../../lib/domain/staff-tables";
import { INV_CATEGORY_MAP } from "../../../lib/domain/stock-tables";
import { expose, globals } from "../../../lib/globals";
import { exposeFacades, linkModule } from "../link";

function linkListSearch(): void {
  const repaint = (name: string) => () => void callGlobal(name);
  const search = linkModule({
    name: "TarkelListSearch",
    file: "list-search",
    bridge: {
      ...forward("getDocument", "getState", "escapeHtml"),
      getEmployeeLevelMap: () => EMP_LEVEL_MAP,
      getInventoryCategoryMap: () => INV_CATEGORY_MAP,
      renderLeads: repaint("renderLeads"),
      renderInterviews: repaint("renderInterviews"),
      renderInventory: repaint("renderInventory"),
      renderEquipment: repaint("renderEquipment"),
      renderTeam: repaint("renderTeam"),
    },
  });
  // Without the module no query can be typed, so every record passes.
  const passes = () => true;
  exposeFacades("list-search", {
    ...search.effects("syncSearchClear", "resetListSearchInputs", "wireListSearch"),
    ...search.answers({
      searchMatch: passes,
      employeeMatchesSearch: passes,
      inventoryMatchesSearch: passes,
      interviewMatchesSearch: passes,
      listSearchEmpty: () => html``,
    }),
  });
}

export function startStaffOperations(): void {
  linkListSearch();
  expose({
    cityDateIso: () => dates.cityDateIso(globals.currentCityTz()),
    cityOperationalDateIso: () => dates.cityOperationalDateIso(globals.currentCityTz()),
  });
}
