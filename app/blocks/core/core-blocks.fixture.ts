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
      resetListSearchInputs updateClock renderSummaryCities
      renderSummary loadSummary renderShiftCities refreshNavBadges applyRoute updateSidebarUser
      syncCurrentCityCountryHints hydrateSalaryRates syncBusinessDateToCityTz loadPrefs`,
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
  { name: "pwa", names: "pwaInit" },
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
];
