/** The page's elements that `elements` holds, by id, each with its kind. The build checks that the page has them. */
export const ELEMENT_KINDS = {
  // Shell
  toast: "element",
  routeTitle: "element",
  routeEyebrow: "element",
  cityTime: "element",
  businessDate: "input",
  saveState: "element",
  themeToggle: "button",
  prefLanguage: "select",
  prefDefaultCity: "select",

  // Workday
  betaBoard: "element",
  betaTools: "element",
  betaList: "element",
  betaDeleted: "element",
  betaChecks: "element",
  workdayWeekday: "element",
  workdaySaveNote: "element",
  planProgress: "element",
  planCurrency: "element",
  dayPlanBar: "element",
  dayPlanCur: "element",
  dayPlanTarget: "element",
  dayPlanPct: "element",
  dayPlanFill: "element",
  mobileActionSummary: "element",
  metricPlan: "element",
  metricRevenue: "element",
  metricChecks: "element",
  metricExits: "element",
  metricLevels: "element",
  metricHours: "element",
  metricRate: "element",
  metricAverage: "element",
  metricNet: "element",
  metricPayroll: "element",
  rowCountLabel: "element",
  footerSummary: "element",
  todayPage: "element",
  planInput: "input",
  undoButton: "button",
  redoButton: "button",

  // Workday checks
  checksBoard: "element",
  checksSummary: "element",
  checksByPhotog: "element",
  checksEmpty: "element",
  checksBody: "element",
  checksEvents: "element",
  employeeNamesList: "datalist",
  traineeNamesList: "datalist",
  pointNamesList: "datalist",
  cameraOptionsList: "datalist",

  // Closing the day, reports and presence

  // Settings

  // Picture viewer
  mediaLightbox: "element",
  mediaLightboxImg: "img",
  mediaLightboxClose: "button",
  mediaLightboxPrev: "button",
  mediaLightboxNext: "button",
  mediaLightboxCount: "element",
  mediaLightboxError: "element",
  mediaLightboxDownload: "a",

  // Other screens
} as const satisfies Record<string, keyof ElementOfKind>;

interface ElementOfKind extends HTMLElementTagNameMap {
  element: HTMLElement;
}

type RegisteredElements = { -readonly [Id in keyof typeof ELEMENT_KINDS]?: ElementOfKind[(typeof ELEMENT_KINDS)[Id]] };

declare global {
  /** Empty until the start-up fills it; modules may be handed it earlier. */
  interface PageElements extends RegisteredElements {}
}
