import type { BlockPromise } from "../blocks.fixture";

export const SCREEN_BLOCKS: readonly BlockPromise[] = [
  {
    name: "inventory-employee-config",
    names: `INV_CATEGORIES INV_CATEGORY_MAP INV_STATUSES INV_STATUS_MAP INV_LOW_THRESHOLDS INV_LOW_DEFAULT
      invThreshold lowStock EMP_LEVELS EMP_LEVEL_MAP EMP_STATUSES EMP_STATUS_MAP`,
  },
  {
    name: "hiring-equipment-config",
    names: `LEAD_STATUSES LEAD_STATUS_MAP LEAD_SOURCES LEAD_SOURCE_MAP EQUIP_KINDS EQUIP_KIND_MAP EQUIP_STATUSES
      EQUIP_STATUS_MAP`,
  },
  {
    name: "shift-self-service",
    names: "TarkelShiftSelfServiceReady",
    modules: [
      {
        name: "TarkelShiftSelfService",
        file: "shift-self-service",
        requested: "use",
        bridge: `getState getShiftDays addDaysIso mondayOf portalTodayIso portalWeekLabel portalDayLabel withPortalAs
      skeletonHtml readJsonSafe escapeHtml showToast`,
        binder: "bindShiftSelfServiceEvents",
        waits: "loadMySlots",
        operations: `loadMySlots renderMySlots enrollSlot withdrawEnroll loadMyAvailability renderAvailability
      cycleAvailability`,
      },
    ],
  },
  {
    name: "academy",
    names: "TarkelAcademyReady",
    modules: [
      {
        name: "TarkelAcademy",
        file: "academy",
        requested: "use",
        bridge: `getState readJsonSafe escapeHtml skeletonHtml showToast askConfirm currentCity _pluralDays pluralize
      portalTodayIso withPortalAs loadGamifProfile openChatLightbox gamifReduceMotion confettiBurst
      playGamifSound spawnXpGain spawnLevelUp spawnBadgeUnlock`,
        binder: "bindAcademy",
        waits: "loadAcademy",
        operations: "loadAcademy setupAcademyAdmin",
      },
    ],
  },
  {
    name: "employee-access-profile",
    names: `TarkelScreenAccessReady SCREEN_ACCESS_READY IMAGE_UTILS_READY PROFILE_EDITOR_READY initialsOf shortFio
      roleLabelTone switchSettingsTab loadRoleAchievements renderRoleAchievements`,
    modules: [
      {
        name: "TarkelScreenAccess",
        file: "screen-access",
        requested: "start",
        bridge: "getState getElements queryAll getById navigate",
        waits: "applyDirAccess",
        operations: `canSeeDir applyDirAccess canSeeRegional applyRegionalAccess applyLeaderboardAccess canSeeHistory
      canSeeIntegrity applyHistoryAccess applyIntegrityAccess canSeeGoals isAdminUser applyGoalsAccess
      canApprove canSeeAnalytics applyApprovalsAccess`,
        early: { canSeeDir: false, canSeeGoals: false, isAdminUser: false },
      },
      {
        name: "TarkelImageUtils",
        file: "image-utils",
        requested: "start",
        operations: "resizeImage renderQrToCanvas",
      },
      {
        name: "TarkelProfileEditor",
        file: "profile-editor",
        requested: "start",
        bridge: `getElements getState roleLabelTone initialsOf currentCityTitle cityTitleOf escapeHtml switchSettingsTab
      resizeImage readJsonSafe showToast`,
        waits: "openProfileDialog",
        operations: `bindProfileEditorEvents renderProfileChip updateSidebarUser openProfileDialog renderProfileCities
      renderAvatarPreview handleAvatarFile submitProfile`,
        early: { renderProfileCities: undefined },
      },
    ],
  },
  {
    name: "staff-operations",
    names: `STAFF_OPERATIONS_API STAFF_OPERATIONS_EMPTY_READY HIRING_READY ONBOARDING_READY TEAM_READY
      EMPLOYEE_ANALYTICS_GOALS_READY LIST_SEARCH_READY LIST_SEARCH_API nextInterviewLabel MAX_BTN_ICON
      cityDateIso cityHour cityOperationalDateIso addDaysIso formatShortDate fmtLeadDate formatBusinessDate
      phoneHref validatePhone telHref maxHref`,
    records: {
      TarkelStaffOperationsBridge: `getState getElements getInterviewStatuses getLeadStatuses getLeadStatusMap getLeadSources
      getLeadSourceMap getMaxButtonIcon getEmployeeLevels getEmployeeLevelMap getEmployeeStatuses
      getEmployeeStatusMap getEquipmentKindMap getInventoryCategoryMap getPendingEmployeeAvatar
      setPendingEmployeeAvatar currentCity currentCityTitle currentCityTz cityDateIso cityMonthIso addDaysIso
      nextInterviewLabel formatShortDate fmtLeadDate formatDayShort formatHours formatMoney
      formatCityAutomationDateTime monthLabelRu shiftMonthIso lbCityTitle readJsonSafe escapeHtml skeletonHtml
      showToast askConfirm askDangerAction canSeeAnalytics canSeeGoals isAdminUser ensureCities
      ensureDirectory fetchRetry liveRenderGate liveSig layoutSweep getLiveSignature getLiveSyncQuiet
      getRouteRenderEpoch clearLiveSignature renderHireSeg makeBlockRail errorStateHtml renderErrorState
      pluralize openTaskDialogWith openEmployeePortalPreview betaHue betaInitials initialsOf withPortalAs
      validatePhone phoneHref maxHref storage fetch applyGoalsAccess tskCanCreate listSearchEmpty
      ensureLateModuleBound callReadyModuleApi`,
    },
    rootRequests: "team employee-analytics-goals list-search",
  },
  {
    name: "analytics-module",
    names: "TarkelAnalyticsReady loadAnalyticsModule",
    modules: [
      {
        name: "TarkelAnalytics",
        file: "analytics",
        requested: "use",
        bridge: `liveSyncQuiet _liveSig _mrow state elements addDaysIso cityDateIso analysisMonth analysisMonthPicker
      analysisMonthQ finSmoothPath finSparkline sweepTableColumns betaHue betaInitials cityMonthIso
      monthLabelRu shiftMonthIso cityTitleOf escapeHtml formatDayShort formatHours formatMoney liveRenderGate
      liveSig pluralize readJsonSafe render showToast currentCity currentCityTitle ensureCities selectCity
      setCurrentCity ensureDirectory findEmployeeByName overviewEmpty ensureRailToggles layoutSweep
      makeBlockRail makeSplitResizer registerTab hintIcon loadTeam skeletonHtml`,
        companion: "TarkelAnalyticsPointsStaff:analytics-points-staff",
        waits: "loadAnalysis",
        operations: `_aj10Ensure _aj3EnsureShifts _aj3FilterData _aj3Hours _aj3Norm _aj3PrevEnsure _aj3PrevShifts _aj3Shifts
      _aj3StartHour _aj3State _aj4BestHours _aj4HourAgg _aj6Ensure _aj7Signals _ajbCumTo _ajbDayLabel
      _ajbDaysIn _ajbDelta _ajbMonth _ajbMonthDat _ajbPrevEnsure _ajbRaceSvg _ajbShortMoney _ajDayNum
      _ajHiringEnsure _ajHirWeekLabel _ajRows _ajStats _ajWeekday _pbBadRow _pbStats _sbStats aj10Card
      aj10InsightsHtml aj11CompareHtml aj12EconomyHtml aj13StabilityHtml aj14ComboWdHtml aj15WeeksHtml
      aj16MomHtml aj16RecordsHtml aj17BucketsHtml aj2DayCardHtml aj2HandleClick aj2HeroHtml
      aj2LedgerDesktopHtml aj2LedgerMobileHtml aj2ZarorHtml aj2SegHtml aj3DayShiftsHtml aj3FilterBarHtml
      aj3PointsPeopleHtml aj4HourChartHtml aj4PointsBoardHtml aj5WeekdaysHtml aj6CitiesBoardHtml
      aj7SignalsHtml aj8HeatHtml ajAccHeadHtml ajbDayCardHtml ajbLevelsHtml ajErrorCardHtml ajFlashRow
      ajGoalHtml ajHiringHtml ajLedgerRowHtml ajNavHtml ajSecHtml ajSyncedLabel analysisBetaAnyRouteActive
      analysisBetaLabRouteActive analysisBetaRouteActive analysisHours analysisLabDelta analysisLabMoney
      analysisLabNavHtml analysisLabPriorityHtml analysisLabTodayHtml analysisNum analysisRawTableHtml
      cashPaceAnalysisHtml cashPaceAnalysisCtaHtml loadCashPaceAnalysis renderCashPacePage
      destroyPointsBetaMap destroyPointsMap ensureMapsConfig ensurePbCoords formatAnalysisCell loadAnalysis
      loadDgisMapgl loadPoints loadPointsMap loadStaffAnalysis loadStaffAnalysisData loadStaffViewPrefs
      openAjDossier pbCardHtml pbDgisUrl pbGotoPoint pbMapOpenNow pbMapSectionHtml pbMarkerColor pbMountDgis
      pbMountLeaflet pbMountMap pbPointUrl pbRouteUrl pbSaveBind pbStartBind pbToggleMap pointsAvgBlock
      pointsBlockPrefs pointsCol pointsNoteBlock pointsNum pointsStats pointsToolbar pointsTopBlock
      pointsTotalsBlock pointsWorstBlock renderAjDossier renderAnalysisBeta renderAnalysisBetaActive
      renderAnalysisBetaLab renderAnalysisChart renderAnalysisDashboard renderAnalysisInsights
      renderAnalysisTable renderPointsBeta renderPointsMap renderPointsRail renderPointsTable
      renderStaffAnalysis renderStaffBeta savePointsBlockPrefs sbCardHtml setupPointsBlocks staffApplyView
      staffBlockAvg staffBlockHours staffBlockNote staffBlockTop staffBlockTotals staffBlockWorst staffColIdx
      staffFilterSort staffSettingsHtml uiHint wirePointsToolbar wireStaffSettings`,
        early: { uiHint: "", aj2HandleClick: false },
      },
    ],
  },
  {
    name: "tasks-module",
    names: "TarkelTasksReady tskState",
    records: {
      TarkelTasksBridge: `items readState counts cities profile toast canCreate load openCreate openCreateWith action actionRaw
      openReassign toggleCheck comment rules loadRules openRecurring toggleRecurring deleteRecurring`,
    },
    modules: [
      {
        name: "TarkelTasks",
        file: "tasks",
        requested: "start",
        bridge: `getState getElements getPortalMonthsGen readJsonSafe escapeHtml skeletonHtml showToast askConfirm
      currentCity cityTitleByCode addDaysIso betaHue betaInitials brWhen fetchRetry withPortalAs
      bugShotFromFile`,
        bridgeName: "TarkelTasksModuleBridge",
        binder: "bindTasks",
        waits: "loadTasks",
        operations: `tskCanCreate tskTodayIso tskDateShort tskDueChip tskAvaHtml tskStatusChip tskIsClosed tskKindBadge
      tskChecklistChip tskChecklistHtml tskGroupChip tskFlowHtml tskTimelineHtml tskLoadEvents tskComposerHtml
      tskSendComment tskActionsHtml tskCardHtml loadTasks renderTskNavBadge tskFindTask tskApplyTask tskAction
      tskHandleAction tskDelete tskActionRaw openTaskEditDialog submitTaskEdit tskLoadTargets openTaskDialog
      renderTaskPrio renderTaskAsgSug renderTaskAsgPicked submitTaskCreate openTaskReturnDialog
      submitTaskReturn openTaskSubmitDialog renderTaskShots tskUploadAttachment renderTaskAttachChips
      tskAttachFromInput tskAddShots submitTaskProof loadMyTasksBlock renderMyTasksBlock openMyTasksDialog
      renderMyTasksDialog tskToggleCheck renderTskClEditor tskClAdd tskRecScheduleText loadTaskRules
      renderRecKind renderRecDays renderRecMode renderRecPrio renderRecCity renderRecAsgSug renderRecAsgPicked
      openTaskRecurDialog submitTaskRecur tskRecToggleEnabled tskRecDelete tskLoadTemplates renderTaskTplRow
      tskApplyTemplate tskSaveTemplate tskDeleteTemplate openTaskReassignDialog renderTaskReasgSug
      tskReassignPick openTaskDialogWith tskDelegatedClick tskAttachFilesToTask tskPickAndAttach`,
        early: { tskCanCreate: false, tskCardHtml: "" },
      },
    ],
  },
  {
    name: "inventory-module",
    names: "TarkelInventoryReady loadInventoryModule",
    modules: [
      {
        name: "TarkelInventory",
        file: "inventory",
        requested: "use",
        bridge: `state elements INV_CATEGORIES INV_CATEGORY_MAP INV_STATUSES INV_STATUS_MAP INV_LOW_THRESHOLDS
      INV_LOW_DEFAULT EQUIP_KINDS EQUIP_KIND_MAP EQUIP_STATUSES EQUIP_STATUS_MAP liveSyncQuiet _liveSig
      openMediaLightbox currentCity currentCityTitle currentCityTz fetchRetry readJsonSafe liveRenderGate
      liveSig escapeHtml formatMoney pluralize showToast ensureCities cityMonthIso
      formatCityAutomationDateTime formatBusinessDate cityDateIso addDaysIso skeletonHtml askConfirm
      askDangerAction renderErrorState errorStateHtml searchMatch inventoryMatchesSearch lowStock loadTeam
      layoutSweep makeBlockRail openTaskDialogWith withPortalAs`,
        waits: "loadInventory",
        operations: `setInventorySection renderInventoryAccessButton inventoryAccessRows renderInventoryAccessSettings
      loadInventoryAccessStatus toggleInventoryAccess handleInventoryAccessSettingsClick loadInventory
      inventoryVisible renderInventoryFilters recomputeInvTotals renderInventory inventoryRow
      inventorySaveBody saveInventoryPatch adjustInventoryQty changeInventoryStatus openInvRepairDialog
      fillInventorySelects openInventoryDialog submitInventory handleInventoryAction loadEquipment
      equipmentVisible renderEquipmentFilters renderEquipment equipmentRow fillEquipmentSelects
      openEquipmentDialog submitEquipment fillEquipEmployeeSelect openEquipmentIssueDialog
      submitEquipmentIssue returnEquipment handleEquipmentAction equipmentMatchesSearch inbStockTile inbEqTile
      renderInventoryBeta inbSearchMeta renderInvBetaStock invIsSingleCamera invGroupNameKey invCategoryRank
      invBetaSortedItems invBetaDisplayCategory invBetaDisplayQty invBetaDisplayName invBetaSortedDisplay
      groupInventoryBetaItems invSerialTitle inbSerialGroupRow inbSerialUnitRow inbStockRow openInvFilesDialog
      invFilesReload _invFileToDataUrl invFilesUpload invaResetUi inbLoadAudit invaReloadAudit invaDateRu
      invaMoneyMinor invaCountsHtml invaRenderCard invaChecklistHtml invaLineHtml invaHistoryHtml invaStart
      invaRecount invaCheck invaVerdictClick invaDiffSave invaCollectDrafts invaFinish
      openInvAuditPhotosDialog invAuditPhotosReload invAuditPhotosUpload bindInvFilesOnce
      renderInvBetaEquipment inbEquipRow handleInvBetaClick handleInvBetaChange saveInventorySerial
      splitInventoryUnits openInventoryMoveDialog invMoveClampQty confirmInventoryMove bindInventoryMoveDialog
      deleteInventoryItemBeta deleteEquipmentItemBeta`,
        early: { invaDateRu: "" },
      },
    ],
  },
  { name: "hiring-navigation", names: "applyHireNav hireSwitchKind hireToggleKind renderHireSeg" },
  {
    name: "home-module",
    names: "loadHomeModule",
    modules: [
      {
        name: "TarkelHome",
        file: "home",
        requested: "route",
        bridge: `state elements fetch readJsonSafe showToast escapeHtml formatMoney cityDateIso currentCity selectCity
      setCurrentCity canSeeAnalytics finSmoothPath openEmployeeAnalytics openExpenseDialog openInterviewDialog
      openLeadDialog betaHue betaInitials canApprove cityColor cityDot currentCityCurrency formatCityMoney
      formatCurrencyBuckets pluralize skeletonHtml`,
        operations: `loadDashboard loadMyDay startLiveBoardPoll renderHomeBeta stopLiveBoardPoll loadLiveBoard
      refreshHomeLiveSnapshot openHomebCityDrill setHomebOnShiftLimit renderHomebOnShift renderHomebAlerts`,
        early: { stopLiveBoardPoll: undefined, loadMyDay: undefined },
      },
    ],
  },
  {
    name: "inventory-rail",
    names: `invBlockStatus invBlockKinds invBlockIssued invBlockRepair invBlockLow invBlockValue INVENTORY_BLOCKS
      _invData _mrow _split fmtPct`,
  },
  {
    name: "analysis-rail",
    names: `ANALYSIS_RAIL_COL ANALYSIS_BLOCKS _anStats anBlockPeriod anBlockPerday anBlockPerhour anBlockBest
      anBlockTrend anBlockIdle anBlockNote anBlockMedian anBlockWeekday anBlockForecast anBlockWeekRhythm
      anBlockCumulative`,
  },
  {
    name: "hiring-rail",
    names: `leadBlockFunnel leadBlockConv leadBlockQueue leadBlockSources leadBlockStuck leadBlockRecent
      leadBlockAttention LEADS_BLOCKS _leadsData leadBlockReach leadBlockOutcome leadBlockDataGaps`,
  },
  {
    name: "shifts-rail",
    names: `SHIFTS_BLOCKS _shiftAll shiftBlockCoverage shiftBlockObzvon shiftBlockLoad shiftBlockGaps shiftBlockRisk
      shiftBlockHours shiftBlockNote shiftBlockToday shiftBlockPeakTimes`,
  },
  {
    name: "shift-planning-admin",
    names: "TarkelShiftPlanningAdminReady mondayOf",
    modules: [
      {
        name: "TarkelShiftPlanningAdmin",
        file: "shift-planning-admin",
        requested: "start",
        bridge: `getDocument getWindow getState getElements getShiftDays getShiftTimes getShiftStatuses getShiftStatusMap
      shiftColor ensureCities ensureDirectory resetCityScopedCaches renderSummaryCities renderCitySwitcher
      updateClock liveRenderGate isLiveSyncQuiet renderErrorState request readJsonSafe showToast escapeHtml
      addDaysIso cityDateIso makeBlockRail openBlockDetail initialsOf shortFio telHref layoutSweep
      skeletonHtml validatePhone askConfirm formatShortDate findEmployeeByName setTimer requestFrame
      createIcons`,
        binder: "setupShiftPlanningAdmin:setup",
        waits: "loadShiftBoard",
        operations: "loadShiftBoard renderShiftCities renderShiftGrid renderShiftsBeta",
      },
    ],
  },
];
