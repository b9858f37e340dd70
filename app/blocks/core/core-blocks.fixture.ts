import type { BlockPromise } from "../blocks.fixture";

export const CORE_BLOCKS: readonly BlockPromise[] = [
  {
    name: "city-shell",
    names: `TarkelCityShellReady CITY_SHELL_READY currentCityCurrency cityMoneyMeta formatCityMoney
      formatCurrencyBuckets cityCurrencySymbol`,
    modules: [
      {
        name: "TarkelCityShell",
        file: "city-shell",
        requested: "start",
        bridge: `getState getElements getDocument storage fetch fetchWithTimeout readJsonSafe escapeHtml showToast
      resetListSearchInputs flushWorkdayPending saveDraft loadWorkDay updateClock renderSummaryCities
      renderSummary loadSummary renderShiftCities loadShiftBoard refreshNavBadges applyRoute updateSidebarUser
      syncCurrentCityCountryHints hydrateSalaryRates syncBusinessDateToCityTz loadPrefs loadFinance
      loadPayroll loadLeads loadInterviews loadInventory loadEquipment loadTeam loadAnalysis loadPoints
      loadStaffAnalysis`,
        waits: "ensureCities",
        operations: `setCurrentCity refreshCities ensureCities selectCity currentCity listScopeCity currentCityTitle
      currentCityTz currentCityLocale cityColor cityDot resetCityScopedCaches reloadCityScopedScreen
      renderCitySwitcher closeSidebarCity toggleCitySwitcher closeCitySwitcher`,
        early: { currentCityTitle: "Город", currentCityLocale: "ru-RU", cityColor: "#d13f37" },
      },
    ],
  },
  {
    name: "appearance",
    names: "APPEARANCE_PREFERENCES_READY",
    modules: [
      {
        name: "TarkelAppearancePreferences",
        file: "appearance-preferences",
        requested: "start",
        bridge: "getState getElements getRoutes escapeHtml showToast tourStorageKey startTour toggleHelpMode",
        waits: "toggleTheme",
        operations: `toggleTheme setupPreferences onPrefChange applyLessMotionPref bindLookPane bindPreferenceControls
      loadPrefs savePrefs applyDensityPref applyThemePref`,
        early: { loadPrefs: {} },
      },
    ],
  },
  {
    name: "shell-clock",
    names: "SHELL_CLOCK_READY",
    modules: [
      {
        name: "TarkelShellClock",
        file: "shell-clock",
        requested: "start",
        bridge: "getState getElements currentCity",
        asks: "updateClock",
        operations: "syncTopbarHeight updateClock",
        early: { syncTopbarHeight: undefined },
      },
    ],
  },
  {
    name: "workday-checks",
    names: "TarkelWorkdayChecksReady WORKDAY_CHECKS_READY WORKDAY_CHECKS_API",
    modules: [
      {
        name: "TarkelWorkdayChecks",
        file: "workday-checks",
        requested: "start",
        bridge: `getState getElements escapeHtml formatMoney latestCheckTimeIndex loadCheckDeliveryInbox renderBetaChecks
      renderChecksMismatch refreshRevenueChecksBadges bindChecksBoardOnce addDaysIso cityWallClockToMs
      currentCityTz startSinceTicker`,
        waits: "renderChecksBoard",
        operations: `_pluralChecks checkSourceMeta checkSourceBadgeHtml _nameToks dayChecksInfoForRow dayCheckItemsForRow
      checkSinceMinutes checkSinceBadge renderDayEventRow betaCheckRowHtml renderChecksBoard`,
        early: { dayChecksInfoForRow: null, dayCheckItemsForRow: [] },
      },
    ],
  },
  {
    name: "check-editor",
    names: "TarkelCheckEditorReady",
    modules: [
      {
        name: "TarkelCheckEditor",
        file: "check-editor",
        requested: "start",
        bridge: `getState formatMoney fmtRub readJsonSafe showToast askDangerAction loadWorkDay loadCityChecks
      renderChecks loadCheckExtras withPortalAs loadMyChecksHistory`,
        waits: "submitCheckEdit",
        operations: `handleAdminCheckEdit setCheckDialogMode openEditCheck scheduleCheckEditExpiry stampCheckEditability
      submitCheckEdit`,
      },
    ],
  },
  {
    name: "director-finance",
    names: "TarkelDirectorFinanceReady TarkelEnsureDirectorFinance",
    modules: [
      {
        name: "TarkelDirectorFinance",
        file: "director-finance",
        requested: "use",
        bridge: `getState dirFinanceReadOnly getElements captureReadContext cityMonthIso monthLabelRu fetchRetry
      readJsonSafe escapeHtml formatMoney showToast selectCity askConfirm`,
        waits: "mclLoad",
        operations: `mclPrevMonthIso mclMonthOptions mclState mclLoad renderDirbMonthClosure mclOpenDialog
      mclRenderDialogBody mclConfirmClose mclReopen`,
        early: { mclPrevMonthIso: "", mclState: undefined },
      },
    ],
  },
  {
    name: "bug-reports",
    names: "TarkelBugReportsReady",
    modules: [
      {
        name: "TarkelBugReports",
        file: "bug-reports",
        requested: "start",
        bridge: "getState escapeHtml readJsonSafe showToast currentCity",
        binder: "bindBugReport",
        waits: "openBugReport",
        operations: `bugReportAppVersion bugReportRoute _bugShotFromFile renderBugShots bugReportAddFiles openBugReport
      submitBugReport`,
        early: { bugReportRoute: "" },
      },
    ],
  },
  {
    name: "layout-editor",
    names: "TarkelLayoutEditorReady LAYOUT_EDITOR_READY TAB_LAYOUTS makeBlockRail makeSplitResizer",
    modules: [
      {
        name: "TarkelLayoutEditor",
        file: "layout-editor",
        requested: "start",
        bridge: "escapeHtml getTabLayouts",
        asks: "layoutSweep",
        operations: "registerTab layoutSweep ensureRailToggles",
      },
    ],
  },
  {
    name: "documents",
    names: "TarkelDocumentsReady ensureDocumentsModule docsState",
    modules: [
      {
        name: "TarkelDocuments",
        file: "documents",
        requested: "use",
        bridge: `getState readJsonSafe escapeHtml skeletonHtml showToast askConfirm askPrompt currentCity cityColor
      fetchRetry layoutSweep liveRenderGate liveSig isLiveSyncQuiet makeBlockRail pluralRu
      syncQuickLinksForDocuments`,
        binder: "bindDocumentsEvents",
        waits: "loadDocuments",
        toast: "Documents: раздел не загрузился. Проверь соединение и открой его ещё раз",
        operations: "docsFormatBytes docsFormatDate docsCityTitle renderDocumentsBeta loadDocuments docsUploadFiles",
        early: { docsCityTitle: "" },
      },
    ],
  },
  { name: "module-glue" },
  {
    name: "dom-startup",
    names: "TarkelDomElementsReady DOM_ELEMENTS_READY",
    modules: [
      {
        name: "TarkelDomElements",
        file: "dom-elements",
        requested: "start",
        operations: "",
      },
    ],
  },
  {
    name: "settings-runtime",
    names: `SETTINGS_RUNTIME_API SETTINGS_RUNTIME_EMPTY_READY ACCOUNT_SECURITY_READY SETTINGS_TABS_READY
      APP_UPDATES_READY APK_DEEP_LINKS_READY REMINDERS_READY ACCESS_ADMIN_READY`,
    records: {
      TarkelSettingsRuntimeBridge: `getState getElements getLiveSyncQuiet openProfileDialog readJsonSafe escapeHtml skeletonHtml showToast
      askConfirm frontendApiFunction installedAppVersion runningInApk pwaIosInstallHint openExpenseDialog
      openInterviewDialog tryOpenWorkdayExit openHomebCityDrill openInterviewEditDialog setPortalTab
      loadMyAddonSales openCheckDialogForToday openAddonSaleDialog fetchRetry ensureCities cityDot
      roleLabelTone pluralRu errorStateHtml formatShortDate findEmployeeByName cityDateIso addDaysIso
      ensureLateModuleBound callReadyModuleApi getTeamAccessContext currentTeamAccessCity selectTeamAccessCity
      loadTeamAccessStyle settleTeamAccessSettingsRoute prepareTeamAccessAttendance teamAccessAttendanceHost
      beforeTeamAccessWorkdayLeave`,
    },
    rootRequests: "account-security settings-tabs app-updates apk-deep-links reminders access-admin",
  },
  {
    name: "gamification-live",
    names: `TarkelGamificationLiveReady gamificationLiveCall WORKDAY_EXACT_EGGS GAMIF_BADGE_TIERS GAMIF_MEDAL
      GAMIF_PERIOD_LABEL LBB_PERIODS LBB_METRICS LBB_POD_CLS`,
    modules: [
      {
        name: "TarkelGamificationLive",
        file: "gamification-live",
        requested: "start",
        bridge: `getState getElements getEmpLevelMap getLiveSyncQuiet applyLeaderboardAccess canSeeAnalytics currentCity
      ensureCities betaHue betaInitials initialsOf cityTitleOf escapeHtml fmtRub formatHours formatMoney
      liveRenderGate liveSig pluralDays pluralize readJsonSafe showToast layoutSweep renderErrorState
      skeletonHtml withPortalAs`,
        waits: "celebrateCheck",
        operations: `celebrateWorkdayGame gamifReduceMotion lbCityTitle lbRankClass fillLeaderboardCities
      syncLeaderboardPeriodTabs loadLeaderboard renderLeaderboard animateCountUp staggerReveal confettiBurst
      gamifBadgeChip gamifBadgeStrip gamifLevelMini gamifPodiumCard gamifOpenAttrs gamifRow gamifCardRow
      handleLeaderboardOpen openGamifDrawer gamifDrawerEsc closeGamifDrawer lbbMetricKey lbbFmtVal lbbRowKey
      lbbDayLabel lbbAvatarHtml lbbBarHtml lbbKpisHtml lbbPodMeta lbbDeltaHtml lbbPodiumCard lbbDetailHtml
      lbbRowHtml lbbBodyHtml lbbSkeletonHtml renderLeaderboardBeta lbbToggleRow lbbBoardClick lbbBoardKeydown
      lbbBoardChange renderGamifCard syncPortalGamifPeriod loadMyGamif _fmtXp loadGamifProfile
      renderGamifProfile _gmRub _gmShortName _gmUnitWord _gmQuestCard renderGamifQuests renderGamifLeague
      renderGamifBattle renderGamifFame gamifCelebrations gamifLevelUpPop celebrateCheck spawnEasterEgg
      spawnFlyNumber spawnEmotionPop spawnRankUp spawnXpGain spawnLevelUp spawnBadgeUnlock spawnRecordBeat
      gamifSoundEnabled setGamifSound syncGamifSoundToggle playGamifSound celebrateMilestone`,
        early: { gamifSoundEnabled: false, _gmRub: "" },
      },
    ],
  },
  {
    name: "pwa",
    names: `pwaOpenDB pwaTx pwaReq pwaQueueAll pwaQueuePut pwaQueueDelete pwaIsQueueable pwaEnqueue pwaFlushQueue
      pwaRetryFailed pwaRequestBackgroundSync pwaRefreshChip pwaShowChip isIosDevice isStandaloneApp
      pwaIosInstallHint pwaInitInstall pwaShowInstallBanner pwaInit PWA PWA_INSTALL_DISMISS_KEY PWA_MODULE
      PWA_FALLBACK PWA_REQUIRED_API pwaCandidate pwaUnavailable`,
    records: {
      TarkelPWABridge: `getElements getState readJsonSafe showToast refreshDayStatus rowIsEmpty scheduleRowSave schedulePlanSave
      flushWorkdayPending`,
    },
  },
  {
    name: "presence",
    names: "TarkelPresenceReady",
    modules: [
      {
        name: "TarkelPresence",
        file: "presence",
        requested: "start",
        bridge: `getDocument getWindow getState getElements getRoutes currentCity selectCity escapeHtml readJsonSafe
      showToast avatarColor initials currentUserId refreshDayStatus mergeServerShifts request setTimer
      clearTimer setInterval setRouteHash createIcons`,
        waits: "presenceTouch:touch",
        operations: `setupPresence:setup startPresence:start presenceTouch:touch renderWorkdayEditingLocks:renderEditingLocks`,
      },
    ],
  },
  {
    name: "quick-links",
    names: "TarkelQuickLinksReady",
    modules: [
      {
        name: "TarkelQuickLinks",
        file: "quick-links",
        requested: "start",
        bridge: "getState ensureCities readJsonSafe escapeHtml showToast askPrompt",
        waits: "syncQuickLinksForDocuments",
        operations: `canManageQuickLinks loadQuickLinks syncQuickLinksForDocuments quickLinkSlot renderQuickLinks
      onQuickLinkClick saveCustomLinks addCustomLink editCustomLink shareQuickLinks quickLinkCurrentValue
      editQuickLink`,
        early: { canManageQuickLinks: false, quickLinkSlot: "" },
      },
    ],
  },
  {
    name: "safety-and-tour",
    names: `TarkelSafetyDialogsReady SAFETY_DIALOGS_READY UI_HINTS_READY TarkelOnboardingTourReady
      ONBOARDING_TOUR_READY`,
    modules: [
      {
        name: "TarkelSafetyDialogs",
        file: "safety-dialogs",
        requested: "start",
        bridge: "escapeHtml showToast",
        operations: `skeletonHtml errorStateHtml renderErrorState askConfirm bindConfirmDialog askPrompt askDangerAction`,
      },
      {
        name: "TarkelUiHints",
        file: "ui-hints",
        requested: "start",
        bridge: "escapeHtml",
        waits: "bindUiHints",
        operations: "hintIcon bindUiHints",
      },
      {
        name: "TarkelOnboardingTour",
        file: "onboarding-tour",
        requested: "start",
        bridge: "getState escapeHtml showToast",
        waits: "startTour",
        operations: `_applyHelpMode toggleHelpMode bindHelpMode tourStorageKey tourStepsFor _tourTarget _tourStepAvailable
      _tourEnd _tourKey _tourReflow _tourSetStep _tourGo _tourChoose _tourRender startTour maybeStartTour`,
        early: { tourStorageKey: "" },
      },
    ],
  },
  {
    name: "posts",
    names: "TarkelPostsReady loadPostsModule",
    modules: [
      {
        name: "TarkelPosts",
        file: "posts",
        requested: "use",
        bridge: `getState canApproveBonus docsCityTitle currentCity skeletonHtml readJsonSafe escapeHtml showToast
      askPrompt askConfirm isLiveSyncQuiet`,
        waits: "loadPosts",
        operations: `postsCanApprove postStatusChip _postPhotoFromFile renderPostShots postAddFiles loadPosts
      postsUpdatePendingBadge renderPostsBoard postsPopulateCity openPostDialog savePost postSubmitById
      postDecide postDeleteById openPostById postsSetup`,
        early: { postsCanApprove: false, postStatusChip: "" },
      },
    ],
  },
  {
    name: "command-palette",
    names: "COMMAND_PALETTE_READY",
    modules: [
      {
        name: "TarkelCommandPalette",
        file: "command-palette",
        requested: "start",
        bridge: `getDocument getState getElements getListSearch canApprove canSeeDir canSeeHistory currentCity
      setCurrentCity setRouteHash openLeadDialog openInterviewDialog openExpenseDialog openInventoryDialog
      openEmployeeDialog escapeHtml showToast createIcons requestFrame setTimer clearTimer dispatchChange
      search logError`,
        waits: "openCmdk:open",
        operations: `setupCommandPalette:setup navigateRoute focusListSearch toggleCmdk:toggle openCmdk:open closeCmdk:close
      renderCmdkResults:renderResults openSearchResult prefillListSearch openWorkDayAt openHotkeysHelp
      closeHotkeysHelp`,
      },
    ],
  },
  {
    name: "portal-shell",
    names: "TarkelPortalShellReady ensurePortalShellReady withPortalAs",
    modules: [
      {
        name: "TarkelPortalShell",
        file: "portal-shell",
        requested: "use",
        bridge: `getState getPortalMonthsGen addDaysIso mondayOf bindShiftSelfServiceEvents loadMySlots bindAcademy
      loadAcademy bindPortalChecks loadMyChecks loadMyToday loadMyAddonSales loadMyWeekStats
      updateMenteeTimers loadMyGalleries loadMyStats loadMyTop bindPortalGalleries loadMyGamif
      loadGamifProfile loadMyTasksBlock startTour loadMyProfile cameraOptions escapeHtml readJsonSafe
      showToast betaInitials createIcons skeletonHtml loadArena loadEarningsLive loadLeaderMe`,
        waits: "enterEmployeePortal",
        operations: `portalTz portalTodayIso openEmployeePortalPreview enterEmployeePortal portalCurrentDecade portalRange
      portalMonthLabel portalShiftMonth portalDayLabel portalWeekLabel renderPortalHeader portalCityName
      bindPortalEvents setPortalTab loadMyGear saveMyGear normalizeTelegramHandle loadMyProfile saveMyProfile`,
        early: { portalTodayIso: "", portalRange: undefined },
      },
    ],
  },
  {
    name: "workday-view",
    names: `planProgress revenueTierClass revTierInfo _tintTile betaInitials betaHue renderWorkdayDuelsPage`,
    modules: [
      {
        name: "TarkelWorkdayView",
        file: "workday-view",
        requested: "start",
        bridge: `BETA_STATUS_HUE STATUS_CODES state elements betaStripRail _pluralChecks betaCheckRowHtml checkSinceBadge
      dayCheckItemsForRow dayChecksInfoForRow renderDayEventRow currentCity currentCityTitle currentCityTz
      cityCurrencySymbol formatMoney parseMoney calculateHours calculateSalary calculateTraineeSalary
      calculateReferralBonus addonWorkdaySectionHtml findEmployeeById findEmployeeByName mobileCameraField
      mobileSelectField mobileTextField formatBusinessDate telHref waPhone formatDuration escapeHtml pluralize
      statusOptionLabel loadAuditContext renderAuditContextStrip renderWorkdayEditingLocks rowIsEmpty`,
        waits: "renderBetaView",
        operations: `planBarHtml paintPlanBars planColumnHtml planUnderRowHtml renderDayPlanBar paintRevTiles
      updateBetaChecksSubs _startSinceTicker renderBetaChecks updateBetaRowsChecks renderBetaView renderTable
      renderMobileCards renderComputedCells updateMobileCardLabels renderMetrics updateLabels
      updateHistoryButtons`,
      },
    ],
  },
  {
    name: "workday-screen",
    names: "TarkelWorkdayScreenReady WORKDAY_SCREEN_READY loadWorkdayScreenModule rowIsEmpty",
    modules: [
      {
        name: "TarkelWorkdayScreen",
        file: "workday-screen",
        requested: "start",
        bridge: `askDangerAction cameraOptions captureWorkdayChecksReadContext createId escapeHtml fetch findEmployeeById
      findEmployeeByIdentity formatMoney normalizeCamera readJsonSafe rememberCamera renderChecksBoard
      renderWorkdayDuelsPage renderWorkdayMetrics updateWorkdayHistoryButtons updateWorkdayLabels
      cityOperationalDateIso clearWorkdayChecks currentCityTitle ensureDirectory focusLastWorkdayRow
      getDocument loadWorkdayReceipts notifyWorkdayClosed paintRevenueTiles presenceTouch
      refreshRevenueChecksBadges renderBetaView renderCheckDeliveryAttention renderChecksMismatch
      renderWorkdayComputedCells renderWorkdayOverview reportWorkdayReadError setRouteTitle setTodayHasChecks
      setWorkdaySaveState showToast updateWorkdayMobileCardLabels workdayCheckEditing canWriteWorkday isOnline
      withPreservedFocus`,
        waits: "loadWorkDay",
        operations: `loadWorkDay saveDraft persistDraft flushWorkdayPending mergeServerShifts loadCityChecks
      loadCheckDeliveryInbox refreshDayStatus deleteRow renderBeta addRow ensureBusinessDayId newRow`,
        early: { addRow: undefined, saveDraft: undefined },
      },
    ],
  },
  {
    name: "portal-day-checks",
    names: "PORTAL_DAY_CHECKS_READY",
    modules: [
      {
        name: "TarkelPortalDayChecks",
        file: "portal-day-checks",
        requested: "start",
        bridge: `getState getDocument getStorage getNavigator getPerformance getCss getEmployeeLevelMap request
      requestAnimationFrame setCheckDialogMode openEditCheck stampCheckEditability scheduleCheckEditExpiry
      submitCheckEdit _pluralChecks checkSourceMeta setGamifSound gamifSoundEnabled syncGamifSoundToggle
      loadGamifProfile _gmRub gamifReduceMotion confettiBurst celebrateMilestone celebrateCheck setPortalTab
      saveMyGear loadMyGear withPortalAs portalTodayIso portalRange portalDayLabel addonProductMoney
      renderAddonDialogTotal addonDialogItems renderErrorState skeletonHtml askPrompt readJsonSafe escapeHtml
      showToast _pluralDays pwaIsQueueable pwaEnqueue`,
        binder: "bindPortalChecks",
        waits: "loadMyToday",
        operations: `loadMyToday loadMyAddonSales loadMyWeekStats updateMenteeTimers loadMyChecks loadCheckExtras
      renderChecks loadMyChecksHistory openCheckDialogForToday openAddonSaleDialog loadArena loadEarningsLive
      loadLeaderMe`,
      },
    ],
  },
  {
    name: "portal-galleries-stats",
    names: `TarkelPortalGalleriesReady TarkelPortalStatsReady ensurePortalGalleriesModule ensurePortalStatsModule`,
    modules: [
      {
        name: "TarkelPortalGalleries",
        file: "portal-galleries",
        requested: "use",
        bridge: `getDocument getState showToast readJsonSafe escapeHtml pluralize cssAttrEscape formatRub skeletonHtml
      askConfirm request withPortalAs reduceMotion renderQrToCanvas setTimer writeClipboard createIcons
      createFileReader createImage createCanvas sleep locationOrigin`,
        binder: "bindPortalGalleries:setup",
        waits: "loadMyGalleries",
        toast: "Галереи: раздел не загрузился. Проверь соединение и открой его ещё раз",
        operations: `loadMyGalleries renderGalleries submitCreateGallery deleteGallery compressImageFile uploadGalleryPhotos
      retryGalleryPhotos openGalleryShare`,
      },
      {
        name: "TarkelPortalStats",
        file: "portal-stats",
        requested: "use",
        bridge: `getDocument getState portalMonthLabel portalTodayIso portalRange portalDayLabel withPortalAs
      skeletonHtml readJsonSafe escapeHtml formatMoney betaHue betaInitials request createIcons`,
        waits: "loadMyStats",
        toast: "Статистика: раздел не загрузился. Проверь соединение и открой его ещё раз",
        operations: "renderPortalPeriodBar ptopRange loadMyTop renderMyTop loadMyStats renderMyStats",
        early: { ptopRange: undefined },
      },
    ],
  },
];
