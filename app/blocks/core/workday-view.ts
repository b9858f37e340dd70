/*
 * Hands the day's view module the shared state, the page's elements and the helpers it draws with,
 * then publishes its drawing operations. Colours, initials and plan figures come straight from
 * library functions and work from the start. Plan markup is empty until the module is bound, and
 * other drawing calls made before then are run once it is.
 */
import { html } from "../../../lib/dom/html";
import { STATUS_CODES } from "../../../lib/domain/levels";
import { avatarHue } from "../../../lib/domain/people";
import {
  BETA_STATUS_HUE,
  betaInitials,
  planProgress,
  revenueTierClass,
  revTierInfo,
  tintTile,
} from "../../../lib/domain/shift-figures";
import { globals } from "../../../lib/globals";
import { forward, forwardUntyped } from "../bridge";
import { exposeFacades, linkModule } from "../link";

export function startWorkdayView(): void {
  // These are read once, at start, so `globals` must already hold them. Changes inside the objects
  // reach the view, but putting another object in their place later would leave the bridge with
  // the old one.
  const { state, elements, betaStripRail } = globals;
  const bridge = {
    ...{ state, elements, betaStripRail, BETA_STATUS_HUE, STATUS_CODES },
    ...forward("currentCity", "currentCityTitle", "currentCityTz", "cityCurrencySymbol", "formatMoney"),
    ...forward("calculateHours", "calculateSalary", "calculateTraineeSalary", "calculateReferralBonus"),
    ...forward(
      "addonShiftData",
      "addonWorkdaySectionHtml",
      "renderWorkdayEditingLocks",
      "rowIsEmpty",
      "canWriteWorkday",
    ),
    ...forward("_pluralChecks", "betaCheckRowHtml", "checkSinceBadge", "renderDayEventRow"),
    ...forward("dayCheckItemsForRow", "dayChecksInfoForRow", "findEmployeeById", "findEmployeeByName"),
    ...forward("mobileCameraField", "mobileSelectField", "mobileTextField"),
    ...forward("formatBusinessDate", "telHref", "waPhone", "escapeHtml"),
    ...forwardUntyped(["parseMoney", "formatDuration", "pluralize", "statusOptionLabel"]),
    ...forwardUntyped(["loadAuditContext", "renderAuditContextStrip"]),
  };
  // Linking freezes the bridge, so its members cannot be swapped afterwards; the state object
  // inside it stays changeable.
  const view = linkModule({ name: "TarkelWorkdayView", file: "workday-view", load: "start", bridge });
  const nothing = () => html``;

  exposeFacades("workday-view", {
    // Other screens colour their avatars and sums by these rules, which need no module.
    ...{ betaInitials, betaHue: avatarHue, planProgress, revenueTierClass, revTierInfo, _tintTile: tintTile },
    ...view.answers({ planBarHtml: nothing, planColumnHtml: nothing, planUnderRowHtml: nothing }),
    ...view.effects("renderBetaView", "renderTable", "renderMobileCards", "renderComputedCells"),
    ...view.effects("updateMobileCardLabels", "paintPlanBars", "paintRevTiles", "renderDayPlanBar"),
    ...view.effects("renderBetaChecks", "updateBetaRowsChecks", "updateBetaChecksSubs", "_startSinceTicker"),
    ...view.effects("renderMetrics", "updateLabels", "updateHistoryButtons"),
    // The arena is not built yet.
    renderWorkdayDuelsPage: () => {},
  });
}
