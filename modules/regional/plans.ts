import type { RegionalSummary } from "../../contracts/regional";
import { patch } from "../../lib/dom/patch";
import { globals } from "../../lib/globals";
import { buttonHtml } from "../../lib/screen/look/controls";
import { emptyHtml } from "../../lib/screen/look/panels";
import type { Part, Region } from "./context";
import { loadingHtml } from "./month/view";

/** «Планы» is the network's command center, which reads and draws by itself. */
export function createPlans(region: Region): Part {
  let place: HTMLElement | undefined;
  const isDrawn = () => place?.querySelector(".network") !== null;

  /** Its files may not come, and then nothing but this says so. */
  async function mount(month: RegionalSummary | undefined): Promise<void> {
    if (!place) return;
    if (!isDrawn()) patch(place, loadingHtml("Собираю города региона…"));
    const title = month?.regional.displayName ?? "Регион";
    // Whoever can't choose looks at their own cities.
    const uid = month?.canSelectRegional === false ? "" : region.selected().uid;
    await globals.mountNetworkPlans(place, { surface: "regional", uid, title });
    if (isDrawn()) return;
    const action = buttonHtml({ label: "Повторить", icon: "refresh-cw", marks: { "data-reg-retry": true } });
    const failure = emptyHtml({ icon: "cloud-off", title: "Данные не загрузились", action });
    patch(place, failure);
  }

  let mounted: Promise<void> | undefined;
  return {
    view: "operations",
    paint(host, month) {
      place = host;
      mounted = mount(month);
    },
    async read({ quiet, canContinue, currentSince, visit }) {
      if (quiet) return (await globals.refreshNetworkPlans("regional", { canContinue, currentSince })) === true;
      await mounted;
      // Not an opening, so somebody has pressed «Повторить».
      if (!visit && !isDrawn()) await mount(region.month());
      return false;
    },
  };
}
