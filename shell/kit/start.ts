import { callGlobal, forward } from "../../lib/bridge";
import { EMP_LEVEL_MAP } from "../../lib/domain/staff-tables";
import { INV_CATEGORY_MAP } from "../../lib/domain/stock-tables";
import { expose, globals } from "../../lib/globals";
import { latePage } from "../../lib/net/late-page";
import { later } from "../../lib/net/later";
import { bindDuelEntry } from "./duel-entry";
import { listSearch } from "./list-search";
import { startMotion } from "./motion/start";

const images = () => import("./image-utils");
const viewer = () => import("./shared-media-viewer");
const startFloatingButtons = later(() => import("./floating-buttons"), "startFloatingButtons");

/** What needs the page's elements and that no screen starts for itself. */
export function startInterfaceKit(): void {
  globals.wireListSearch();
  globals.bindPreferenceControls();
}

function startListSearch(): void {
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
}

/** What runs from the controller's first moment, before anybody is known to be signed in. */
export function startKit(): void {
  startListSearch();
  void startMotion();
  void latePage.then(() => startFloatingButtons());
  bindDuelEntry();
}

expose({
  openMediaLightbox: later(viewer, "openMediaLightbox"),
  showReceiptGallery: later(viewer, "showReceiptGallery"),
  resizeImage: later(images, "resizeImage"),
  renderQrToCanvas: later(images, "renderQrToCanvas"),
});
