/*
 * Links the checks module to the page and publishes its operations under one namespace. Calls that
 * need a value at once have a rule for the time before the module is bound: wording, source
 * details and name tokens come from shared domain functions, while the others give null, an empty
 * list or empty markup.
 */
import { html } from "../../../lib/dom/html";
import { checkSourceMeta, nameTokens, pluralChecks } from "../../../lib/domain/checks";
import { globals } from "../../../lib/globals";
import { forward, forwardUntyped } from "../bridge";
import { exposeFacades, linkModule } from "../link";

export function startWorkdayChecks(): void {
  const checks = linkModule({
    name: "TarkelWorkdayChecks",
    file: "workday-checks",
    load: "start",
    publishReady: true,
    bridge: {
      ...forward("getState", "getElements", "formatMoney", "currentCityTz", "loadCheckDeliveryInbox"),
      ...forward("renderBetaChecks", "renderChecksMismatch", "refreshRevenueChecksBadges", "bindChecksBoardOnce"),
      ...forwardUntyped(["escapeHtml", "latestCheckTimeIndex", "addDaysIso", "cityWallClockToMs"]),
      // The global is looked up on each call, so it may be published after this bridge is built.
      startSinceTicker: () => globals._startSinceTicker(),
    },
  });
  const nothing = () => html``;
  exposeFacades("workday-checks", {
    ...checks.effects("renderChecksBoard"),
    ...checks.answers({
      _pluralChecks: pluralChecks,
      _nameToks: nameTokens,
      checkSourceMeta,
      dayChecksInfoForRow: () => null,
      dayCheckItemsForRow: () => [],
      checkSinceMinutes: () => null,
      checkSinceBadge: nothing,
      checkSourceBadgeHtml: nothing,
      betaCheckRowHtml: nothing,
      renderDayEventRow: nothing,
    }),
  });
}
