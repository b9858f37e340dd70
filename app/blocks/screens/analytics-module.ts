/*
 * Links the analytics screen as two scripts, the points and staff one being handed to the main one
 * as its `companion`. The main script gets a bridge of forwarded app functions plus a few live
 * globals; the companion is given no bridge here. The names in `OPERATIONS` become facades over
 * the main link and are published as one group, so callers address the main link even for points
 * and staff. The link's own `load` is published beside them as `loadAnalyticsModule`.
 */
import { exposeFacades, linkModule } from "../link";
import { exposeUntyped, forwardWords, operationsOf, withLiveGlobals } from "../untyped";

/**
 * These names are plain text, so the type checker cannot tie them to the module's methods: a
 * rename there has to be repeated here, under the same key.
 */
const OPERATIONS = {
  effects: `_aj10Ensure _aj3EnsureShifts _aj3PrevEnsure _aj6Ensure _ajbPrevEnsure _ajHiringEnsure
    ajFlashRow loadCashPaceAnalysis renderCashPacePage destroyPointsBetaMap destroyPointsMap
    ensureMapsConfig ensurePbCoords loadAnalysis loadDgisMapgl loadPoints loadPointsMap loadStaffAnalysis
    loadStaffAnalysisData loadStaffViewPrefs openAjDossier pbGotoPoint pbMountDgis pbMountLeaflet pbMountMap
    pbSaveBind pbStartBind pbToggleMap renderAjDossier renderAnalysisBeta renderAnalysisBetaActive
    renderAnalysisBetaLab renderAnalysisChart renderAnalysisDashboard renderAnalysisInsights
    renderAnalysisTable renderPointsBeta renderPointsMap renderPointsRail renderPointsTable
    renderStaffAnalysis renderStaffBeta savePointsBlockPrefs setupPointsBlocks staffApplyView
    wirePointsToolbar wireStaffSettings`,
  rights: `_pbBadRow aj2HandleClick analysisBetaAnyRouteActive analysisBetaLabRouteActive analysisBetaRouteActive
    pbMapOpenNow`,
  texts: `_aj3Norm _ajbDayLabel _ajbMonth _ajbMonthDat _ajbRaceSvg _ajbShortMoney _ajHirWeekLabel _ajWeekday
    aj10Card aj10InsightsHtml aj11CompareHtml aj12EconomyHtml aj13StabilityHtml aj14ComboWdHtml
    aj15WeeksHtml aj16MomHtml aj16RecordsHtml aj17BucketsHtml aj2DayCardHtml aj2HeroHtml
    aj2LedgerDesktopHtml aj2LedgerMobileHtml aj2ZarorHtml aj2SegHtml aj3DayShiftsHtml aj3FilterBarHtml
    aj3PointsPeopleHtml aj4HourChartHtml aj4PointsBoardHtml aj5WeekdaysHtml aj6CitiesBoardHtml
    aj7SignalsHtml aj8HeatHtml ajAccHeadHtml ajbDayCardHtml ajbLevelsHtml ajErrorCardHtml ajGoalHtml
    ajHiringHtml ajLedgerRowHtml ajNavHtml ajSecHtml ajSyncedLabel analysisLabDelta analysisLabMoney
    analysisLabNavHtml analysisLabPriorityHtml analysisLabTodayHtml analysisRawTableHtml
    cashPaceAnalysisHtml cashPaceAnalysisCtaHtml formatAnalysisCell pbCardHtml pbDgisUrl pbMapSectionHtml
    pbMarkerColor pbPointUrl pbRouteUrl pointsAvgBlock pointsNoteBlock pointsToolbar pointsTopBlock
    pointsTotalsBlock pointsWorstBlock sbCardHtml staffBlockAvg staffBlockHours staffBlockNote staffBlockTop
    staffBlockTotals staffBlockWorst staffSettingsHtml uiHint`,
  values: `_aj3FilterData _aj3Hours _aj3PrevShifts _aj3Shifts _aj3StartHour _aj3State _aj4BestHours _aj4HourAgg
    _aj7Signals _ajbCumTo _ajbDaysIn _ajbDelta _ajDayNum _ajRows _ajStats _pbStats _sbStats analysisHours
    analysisNum pointsBlockPrefs pointsCol pointsNum pointsStats staffColIdx staffFilterSort`,
};

export function startAnalyticsModule(): void {
  // Created first because `companion` below takes the link itself, not its name. It sets its own
  // limit of 8000 ms, while the main link passes none.
  const pointsAndStaff = linkModule({
    name: "TarkelAnalyticsPointsStaff",
    file: "analytics-points-staff",
    load: "use",
    ordered: false,
    timeoutMs: 8000,
    rejectWith: "Не удалось загрузить дополнительный модуль Анализа",
  });
  // The bridge keeps two kinds of names apart. `liveSyncQuiet` and `state` are values that are
  // read as properties, so they go in the live list; a forwarder, which is made to be called,
  // would not fit them.
  const analytics = linkModule({
    name: "TarkelAnalytics",
    file: "analytics",
    load: "use",
    ordered: false,
    publishReady: true,
    companion: pointsAndStaff,
    rejectWith: "Модуль Анализа загрузился без публичного API",
    bridge: withLiveGlobals(
      "state elements liveSyncQuiet _liveSig _mrow",
      forwardWords(`addDaysIso cityDateIso analysisMonth analysisMonthPicker analysisMonthQ finSmoothPath finSparkline
        sweepTableColumns betaHue betaInitials cityMonthIso monthLabelRu shiftMonthIso cityTitleOf escapeHtml
        formatDayShort formatHours formatMoney liveRenderGate liveSig pluralize readJsonSafe render showToast
        currentCity currentCityTitle ensureCities selectCity setCurrentCity ensureDirectory findEmployeeByName
        overviewEmpty ensureRailToggles layoutSweep makeBlockRail makeSplitResizer registerTab hintIcon loadTeam
        skeletonHtml`),
    ),
  });
  exposeFacades("analytics", operationsOf(analytics, OPERATIONS));
  // `load` is passed on uncalled, so publishing the name starts nothing by itself and the caller
  // chooses the moment.
  exposeUntyped({ loadAnalyticsModule: analytics.load });
}
