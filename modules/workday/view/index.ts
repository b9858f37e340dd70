/*
 * Gathers the drawing functions of the workday board into one object and publishes it under a
 * global name. Binding gives the view its bridge and subscribes the board's refresh to the end of
 * patience, to keystrokes and to a change of grouping. Several operation names lead to the same
 * painter, so callers may use any of them.
 */
import { avatarHue } from "../../../lib/domain/people";
import { betaInitials, planProgress, revenueTierClass, revTierInfo, tintTile } from "../../../lib/domain/shift-figures";
import { publish } from "../../../lib/publish";
import { refreshBoard, renderBetaView } from "./board";
import { setBridge, state, type ViewBridge } from "./bridge";
import { hydrateEmployeeAvatars, paintCardsSoon } from "./card-list";
import { paintChecksFeed } from "./checks-feed";
import { displayHours } from "./figures";
import { repaintAfterKeystrokes } from "./keystroke";
import { betaShiftListView } from "./list-view";
import { renderMetrics, updateHistoryButtons, updateLabels } from "./metrics";
import { planBarHtml, planColumnHtml, planUnderRowHtml, renderDayPlanBar } from "./plan-bars";
import { onPatienceOver } from "./reads";

const MINUTE_MS = 60_000;

let ticking = false;

/** Keeps running durations and the minutes since the last check moving while nothing is read. */
function startSinceTicker(): void {
  // The interval is never cleared, so a second start would refresh the board twice a minute.
  if (ticking) return;
  ticking = true;
  // A hidden page skips its turn and catches up at the next tick after it is shown.
  setInterval(() => document.hidden || refreshBoard(), MINUTE_MS);
}

function renderBoard(): void {
  // Raised before drawing, so that the painter already finds it set.
  state.todayBeta = true;
  renderBetaView();
}

const operations = {
  renderBetaView,
  renderTable: renderBoard,
  renderMobileCards: renderBoard,
  betaShiftListView,
  displayHours,
  hydrateEmployeeAvatars,
  betaInitials,
  betaHue: avatarHue,

  // A card is drawn in one piece and only its differences reach the page, so all its updaters are one.
  updateBetaDurations: paintCardsSoon,
  renderComputedCells: paintCardsSoon,
  updateMobileCardLabels: paintCardsSoon,
  paintPlanBars: paintCardsSoon,
  paintRevTiles: paintCardsSoon,
  updateBetaChecksSubs: paintCardsSoon,

  // Without the flag only the feed is painted; with it the call goes through the board, limited to
  // checks.
  renderBetaChecks: (refreshList?: boolean) => (refreshList ? renderBetaView({ checksOnly: true }) : paintChecksFeed()),
  updateBetaRowsChecks: () => renderBetaView({ checksOnly: true }),
  _startSinceTicker: startSinceTicker,

  planProgress,
  planBarHtml,
  planColumnHtml,
  planUnderRowHtml,
  renderDayPlanBar,
  revenueTierClass,
  revTierInfo,
  _tintTile: tintTile,

  renderMetrics,
  updateLabels,
  updateHistoryButtons,
};

function bind(bridge: ViewBridge): typeof operations {
  // The bridge comes first, because each subscription below can lead to a repaint.
  setBridge(bridge);
  onPatienceOver(refreshBoard);
  repaintAfterKeystrokes(refreshBoard);
  addEventListener("tarkel-workday-grouping-change", refreshBoard);
  return operations;
}

export const workdayView = publish("TarkelWorkdayView", { bind, ...operations });

/**
 * It has to be `var`: a `let` or `const` would not become a property of `globalThis`.
 */
declare global {
  var TarkelWorkdayView: typeof workdayView | undefined;
}
