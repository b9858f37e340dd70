/*
 * Holds the one mutable record that parts of the app share, together with the page elements they
 * write to, both also exposed beyond imports. Its starting values describe a page that has loaded
 * nothing yet. `accessFacts` reads the record at the moment of the call and boils the profile and
 * the reach of the cities down to numbers, so that keys built from them stay short.
 */
import type { AppState } from "../contracts/state";
import { reachOf } from "../lib/domain/cities-in-use";
import { expose } from "../lib/globals";
import { oncePerRecord } from "../lib/once";
import { rememberedViews } from "../lib/screen/remembered-views";

export const state: AppState = {
  profile: null,
  portalMode: false,
  portalAs: "",
  portalTab: "",
  bootHalted: false,
  offlineStartup: null,
  authenticatedProfileAt: 0,
  _startupCitiesRead: null,

  cities: [],
  summaryCity: "",
  route: "",
  rangeMode: false,
  date: "",

  payrollMonth: "",
  analysisMonth: null,

  ...rememberedViews(),

  rows: [],
  plan: "",
  deletedShifts: [],
  dayId: null,
  _workdayDayScope: "",
  dayStatus: "open",
  dayClosedPersisted: false,
  dayFinance: null,
  _workdayFinanceState: "",
  _workdayStructureRefreshPending: false,

  _betaSort: "",
  _betaShiftFilter: "all",
  _betaClosedCollapsed: false,
  _betaOpen: new Set(),
  _betaChecksOpen: true,

  empDir: [],
  empDirCity: "",
  pointDir: [],
  pointDirCity: "",

  workdayDuels: [],
  workdayCityDuels: [],
  approvedBonuses: [],

  addonDay: { enabled: false, products: [], shifts: {}, totals: {} },
  rangeFrom: "",
  rangeTo: "",
  summaryMarksMonthByCity: {},
  summaryMarksByCity: {},
  summaryShipmentReviewsByCity: {},
  summaryReceiptsByCity: {},
  regionalSalaryLoadByCity: {},
  receiptUploadByKey: {},

  presenceActive: [],
  presenceEditing: null,
  presenceChangesSeenId: 0,
  workdayStale: false,
};

const numbers = new Map<string, number>();

/** A short name for what a record says: a renewed one that says the same keeps it. */
const numberOf = oncePerRecord((facts: object): number => {
  const text = JSON.stringify(facts);
  // The first text gets 0 + 1 = 1, the next new one 2, and the first again 1. Nothing may be
  // deleted from the map, or the size would hand out a number already in use.
  const number = numbers.get(text) ?? numbers.size + 1;
  numbers.set(text, number);
  return number;
});

/** Who is looking, and with what reach. Part of every key that tells whether a late answer may still be shown. */
export function accessFacts(): unknown[] {
  const { profile, cities, portalMode, portalAs, bootHalted } = state;
  // Without a profile the first fact is null, which no numbered profile can equal.
  return [profile && numberOf(profile), numberOf(reachOf(cities)), portalMode, portalAs, bootHalted];
}

export const elements: PageElements = {};

expose({ state, elements });
