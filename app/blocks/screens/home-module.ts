import { linkModule } from "../link";
import { exposeUntyped, forwardTo, forwardWords, withLiveGlobals, words } from "../untyped";

/**
 * The no-op answers are built from this list, so a name added here needs no second entry below.
 */
const OPERATIONS = words(`loadDashboard loadMyDay startLiveBoardPoll stopLiveBoardPoll renderHomeBeta loadLiveBoard
  refreshHomeLiveSnapshot openHomebCityDrill setHomebOnShiftLimit renderHomebOnShift renderHomebAlerts`);

export function startHomeModule(): void {
  const home = linkModule({
    name: "TarkelHome",
    file: "home",
    load: "use",
    bridge: withLiveGlobals("state elements", {
      ...forwardWords(`readJsonSafe showToast escapeHtml formatMoney cityDateIso currentCity selectCity setCurrentCity
        canSeeAnalytics finSmoothPath openEmployeeAnalytics openExpenseDialog openInterviewDialog openLeadDialog betaHue
        betaInitials canApprove cityColor cityDot currentCityCurrency formatCityMoney formatCurrencyBuckets pluralize
        skeletonHtml`),
      fetch: forwardTo("fetchScoped"),
    }),
  });
  // Only the route asks for the script: every other route calls `stopLiveBoardPoll`, and that must fetch nothing.
  exposeUntyped({
    loadHomeModule: home.load,
    ...home.answers(Object.fromEntries(OPERATIONS.map((name) => [name, () => {}]))),
  });
}
