// The cash pace of the active board. It is read beside the dashboard, and a failure shows only in its own box.
import { findElements } from "../../../lib/dom/elements";
import { patch } from "../../../lib/dom/patch";
import { bindActions } from "../../../lib/screen/actions";
import { createPaceControls } from "../../../lib/screen/cash-pace/controls";
import { cashPaceUrl, readCashPacePrefs } from "../../../lib/screen/cash-pace/prefs";
import { normalizeHomeCashPace } from "../../../lib/screen/cash-pace/record";
import { createRead } from "../../../lib/screen/read";
import type { ReadStatus } from "../../../lib/screen/read-notice";
import type { Home, Part } from "../context";
import { cityPaceHtml, paceErrorHtml, paceLoadingHtml, paceSummaryHtml } from "./view";

const UNAVAILABLE = "Обычный темп временно недоступен";

/**
 * One read feeds two places. Its status paints the network's box here, while its data repaints
 * Home, whose city cards then ask `cityPaceHtml` for their strips.
 */
export function createCashPace(home: Home): Part {
  const { host } = home;
  const { homebCashPace: box, homebPaceControls } = findElements({
    homebCashPace: "element",
    homebPaceControls: "element",
  });
  // A function, so that each request and each parse takes the preferences of that moment.
  const prefs = () => readCashPacePrefs(host.state);
  const read = createRead(host, {
    // It is always of this minute, and says nothing about a date that somebody looks up.
    url: () => (home.isPicked() ? undefined : cashPaceUrl(prefs())),
    parse: (reply) => normalizeHomeCashPace(reply, prefs()),
    paint: () => home.paintHome(),
    onStatus: renderHomeCashPace,
    failure: UNAVAILABLE,
    limitMs: 15_000,
    bare: true,
  });
  const controls = createPaceControls(host, homebPaceControls, { scope: "home", reload: () => read.reload() });

  function renderHomeCashPace({ loading, failure }: ReadStatus): void {
    const record = read.data;
    // Only a load by hand shows the waiting text. A quiet one without data and without a failure
    // leaves the box hidden.
    const isLoading = !record && loading === "load";
    const isError = !record && !isLoading && Boolean(failure);
    homebPaceControls.toggleAttribute("hidden", home.isPicked());
    // A record outranks loading and failure: figures once shown stay while a newer read runs or
    // fails.
    box.toggleAttribute("hidden", !record && !isLoading && !isError);
    box.classList.toggle("is-loading", isLoading);
    box.classList.toggle("is-error", isError);
    if (box.ariaBusy !== String(isLoading)) box.ariaBusy = String(isLoading);
    patch(box, record ? paceSummaryHtml(record) : isError ? paceErrorHtml(UNAVAILABLE) : paceLoadingHtml());
    // The controls get a record only once its read has settled well, so a reply under way or a
    // failed one does not touch them.
    if (record && !loading && !failure) controls.show(record);
  }

  bindActions(host, box, { click: { "homeb-pace-retry": () => read.reload() } });

  return {
    presentation: "board",
    open(stay) {
      read.belongTo(stay);
      controls.reset();
      // Painted at once from the status as it stands, since data kept from an earlier visit may
      // bring no new status.
      renderHomeCashPace(read.status);
    },
    // A forced load starts anew; the other goes through `load`.
    loadBeside: (force) => void (force ? read.reload() : read.load()),
    // After a dashboard that came late, what had failed beside it is tried again.
    dashboardLoaded: () => void (read.data ?? read.status.loading ?? read.load()),
    figuresChanged: () => void read.refresh(),
    // Codes are compared without regard to case. The call inside reaches the imported function and
    // not this method, and a city without a record yields nothing for its card.
    cityPaceHtml({ city: code }) {
      const record = read.data;
      const city = record?.cities.find(({ city }) => city.toLowerCase() === code.toLowerCase());
      return record && city && cityPaceHtml(city, record.minimumSamples);
    },
  };
}
