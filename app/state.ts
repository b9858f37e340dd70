/*
 * Holds the mutable state and the map of page elements that other modules import directly.
 * `expose` receives the same two objects, so a change made in place is seen by both routes.
 */
import type { AppState } from "../contracts/state";
import { expose } from "../lib/globals";

export const state: AppState = {
  profile: null,
  portalMode: false,
  portalAs: "",
  portalTab: "",
  bootHalted: false,
  domReady: false,
  offlineStartup: null,
  authenticatedProfileAt: 0,
  _startupCitiesRead: null,

  cities: [],
  summaryCity: "",
  shiftCity: "",
  route: "",
  rangeMode: false,
  date: "",

  summaryMonth: "",
  dirMonth: "",
  payrollMonth: "",
  analysisMonth: null,

  leadsSearch: "",
  inventorySearch: "",
  equipmentSearch: "",
  teamSearch: "",
  interviewsSearch: "",

  todayBeta: true,
  homeBeta: true,
  teamBeta: true,
  documentsBeta: true,
  inventoryBeta: true,
  pointsBeta: true,
  staffBeta: true,

  rows: [],
  plan: "",
  history: [],
  future: [],
  deletedShifts: [],
  dayId: null,
  _workdayDayScope: "",
  dayStatus: "open",
  dayClosedPersisted: false,
  dayFinance: null,
  _workdayFinanceState: "",
  _workdayStructureRefreshPending: false,
};

export const elements: PageElements = {};

// The last three are plain values with no exported variable here: `liveSyncQuiet`, for one, is
// read back as `globals.liveSyncQuiet`.
expose({ state, elements, routeRenderEpoch: 0, liveSyncQuiet: false, liveRouteSettlingUntil: 0 });
