import { DEFAULT_CITY } from "../../../lib/settings";
import type { BlockPromise } from "../blocks.fixture";

export const CORE_BLOCKS: readonly BlockPromise[] = [
  {
    name: "city-shell",
    names: ` CITY_SHELL_READY currentCityCurrency cityMoneyMeta formatCityMoney
      cityCurrencySymbol`,
    modules: [
      {
        name: "TarkelCityShell",
        file: "city-shell",
        bridge: `getState getElements getDocument storage fetch fetchWithTimeout readJsonSafe escapeHtml showToast
      resetListSearchInputs updateClock refreshNavBadges applyRoute updateSidebarUser
      syncCurrentCityCountryHints hydrateSalaryRates syncBusinessDateToCityTz loadPrefs`,
        operations: `setCurrentCity refreshCities ensureCities selectCity currentCity currentCityTitle
      currentCityTz currentCityLocale renderCitySwitcher closeSidebarCity toggleCitySwitcher closeCitySwitcher`,
        early: { currentCityTitle: DEFAULT_CITY.title, currentCityLocale: "ru-RU" },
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
        bridge: "getState getElements getRoutes escapeHtml showToast tourStorageKey startTour toggleHelpMode",
        operations: `toggleTheme setupPreferences onPrefChange applyLessMotionPref bindLookPane bindPreferenceControls
      loadPrefs applyDensityPref applyThemePref`,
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
        bridge: "getState getElements currentCity",
        operations: "syncTopbarHeight updateClock",
        early: { syncTopbarHeight: undefined },
      },
    ],
  },
  {
    name: "layout-editor",
    names: " LAYOUT_EDITOR_READY TAB_LAYOUTS makeBlockRail makeSplitResizer",
    modules: [
      {
        name: "TarkelLayoutEditor",
        file: "layout-editor",
        bridge: "escapeHtml getTabLayouts",
        operations: "registerTab layoutSweep ensureRailToggles",
      },
    ],
  },
  {
    name: "dom-startup",
    names: " DOM_ELEMENTS_READY",
    modules: [
      {
        name: "TarkelDomElements",
        file: "dom-elements",
        operations: "",
      },
    ],
  },
  { name: "pwa", names: "pwaInit" },
  {
    name: "safety-and-tour",
    names: ` SAFETY_DIALOGS_READY UI_HINTS_READY
      ONBOARDING_TOUR_READY`,
    modules: [
      {
        name: "TarkelSafetyDialogs",
        file: "safety-dialogs",
        bridge: "escapeHtml showToast",
        operations: `skeletonHtml askConfirm bindConfirmDialog askPrompt askDangerAction`,
      },
      {
        name: "TarkelUiHints",
        file: "ui-hints",
        bridge: "escapeHtml",
        operations: "hintIcon bindUiHints",
      },
      {
        name: "TarkelOnboardingTour",
        file: "onboarding-tour",
        bridge: "getState escapeHtml showToast",
        operations: ` toggleHelpMode bindHelpMode tourStorageKey
      startTour maybeStartTour`,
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
        bridge: `getDocument getState getElements getListSearch canApprove canSeeDir canSeeHistory currentCity
      setCurrentCity setRouteHash openLeadDialog openInterviewDialog openExpenseDialog openInventoryDialog
      openEmployeeDialog escapeHtml showToast createIcons requestFrame setTimer clearTimer dispatchChange
      search logError`,
        operations: `setupCommandPalette:setup navigateRoute focusListSearch
      openSearchResult prefillListSearch openWorkDayAt openHotkeysHelp
      closeHotkeysHelp`,
      },
    ],
  },
];
