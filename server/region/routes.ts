/*
 * Answers the regional read routes: the network's day, the directory, the summary and the
 * inventory audits. The summary first settles whose region is meant, then the day, and takes the
 * month from that day. It then gathers the sections that `detail` asks for and wraps them in a
 * frame, which names the sections loaded and what the caller may do. The analysis goes out in the
 * same frame, but with no sections named.
 */
import type { RegionAnalysis } from "../../contracts/analysis";
import type { RegionalDirectory } from "../../contracts/network-today";
import type {
  RegionalAuditsOverview,
  RegionalRecord,
  RegionalSection,
  RegionalSectionState,
  RegionalSummary,
} from "../../contracts/regional";
import { holdsCity, ownHeldCities } from "../cities/holders";
import { monthsCarriedInto } from "../director/settlement";
import type { RequestCall } from "../ground/call";
import { readDate, readMonth } from "../ground/fields";
import { readBoundary } from "../ground/read-boundary";
import { noCity, seesCity, visibleCities } from "../ground/rights";
import { read } from "../ground/route";
import { overviewRow, reportRead } from "../inventory/revisions";
import { payoutAccess } from "../summary/payments";
import { businessDate } from "../workday/days";
import { regionAnalysis } from "./analysis";
import {
  earnedElsewhere,
  monthOf,
  monthSummary,
  ownSalaryTransfers,
  regionalCity,
  restOf,
  salaryBuckets,
  salaryTransfers,
  shipmentMarks,
} from "./month";
import { networkToday } from "./network-today";
import { regionPlans } from "./plans";
import { choosesManager, formerManagers, monthRegion, type Region, readsRegion, regionalOptions } from "./scope";
import { cityTeam } from "./team";
import { regionalWorkday } from "./workdays";

/**
 * What is reported as loaded once `moneyOf` has run. `sectionsOf` copies the list when it adds
 * "workday", so the shared array must stay unchanged.
 */
const MONEY_SECTIONS: RegionalSection[] = ["base", "summary", "finance", "transfers", "salaryTransfers"];

/**
 * `cityCodes` has every city of the region, and the two role lists are picked from it, so a city
 * held in both roles stands in both. A former manager, whose region is empty, gets three empty
 * lists.
 */
function identityOf({ subject, cities }: Region) {
  const { id, accountId, login, fullName, avatar } = subject;
  const heldAs = (role: "regional" | "director") =>
    cities.filter((city) => holdsCity(subject, city, role)).map(({ code }) => code);
  return {
    uid: id,
    accountId,
    username: login,
    resolved: true,
    displayName: fullName,
    fullName,
    avatar: avatar?.dataUrl ?? "",
    cityCodes: cities.map(({ code }) => code),
    regionalCityCodes: heldAs("regional"),
    regionalDirectorCityCodes: heldAs("director"),
  };
}

/**
 * Two sets feed the reply: `months` for the region's cities and `elsewhere` for what the subject
 * earned outside them. The summary and the shipment marks come from `months` alone, the currency
 * buckets from both, and the subject's own salary transfers from the part of `elsewhere` that the
 * caller sees.
 */
function moneyOf(call: RequestCall, region: Region, month: string) {
  const months = monthOf(region, month);
  // Kept whole for the buckets and for `includesHistoricalCities`; only `payable` is cut down to
  // the cities that the caller sees.
  const elsewhere = earnedElsewhere(call, region, month);
  // A payout there could not be marked by somebody without the city.
  const payable = elsewhere.filter(({ city }) => seesCity(call.account, city));
  // Two keys in its `currencyBuckets` make the reply say `mixedCurrency`; one or none do not.
  // Currencies met only in `elsewhere` have no say in that.
  const summary = monthSummary(months, month);
  const isTransfers = call.input.detail === "transfers";
  // Cities outside the region are listed for "transfers" alone, after the region's own. Other
  // details leave them out of `cities`, though the buckets still count them.
  const listed = isTransfers ? [...months, ...payable] : months;
  return {
    cities: listed.map((cityMonth) => regionalCity(cityMonth, region.subject)),
    summary,
    currencyBuckets: salaryBuckets([...months, ...elsewhere]),
    mixedCurrency: Object.keys(summary.currencyBuckets).length > 1,
    payrollScope: { includesHistoricalCities: elsewhere.length > 0 },
    plans: regionPlans(call.world, region.subject, month),
    transfers: shipmentMarks(months),
    salaryTransfers: [...salaryTransfers(months, region.subject), ...ownSalaryTransfers(payable, region.subject)],
    ...(isTransfers && {
      earlierRest: monthsCarriedInto(call.world, month).flatMap((before) =>
        restOf(before, monthOf(region, before), earnedElsewhere(call, region, before)),
      ),
    }),
  };
}

/** What the asked `detail` needs. Money is in all but the team's, since a reply of another moment replaces the rest. */
function sectionsOf(call: RequestCall, region: Region, selectedDate: string) {
  // "team-only" gets names and leaders without money, "workday" and "summary-day" get money and
  // each city's day, and a missing or different `detail` gets money alone.
  const { detail } = call.input;
  const { cities } = region;
  if (detail === "team-only") {
    const named = cities.map(({ code, id, title, currencyCode }) => ({
      code,
      id,
      title,
      currencyCode,
      opening: false,
    }));
    return { loaded: ["base", "team"] as RegionalSection[], fields: { cities: named, leaders: cities.map(cityTeam) } };
  }
  // The first seven characters of the day are its month: "2026-07-26" gives "2026-07".
  const money = moneyOf(call, region, selectedDate.slice(0, 7));
  if (detail !== "workday" && detail !== "summary-day") return { loaded: MONEY_SECTIONS, fields: money };
  const workdays = cities.map((city) => regionalWorkday(city, selectedDate));
  const fields = { ...money, workdays, workdaysLoadedDate: selectedDate };
  return { loaded: [...MONEY_SECTIONS, "workday" as const], fields };
}

/**
 * The region has to be found before the day, because the default day comes from its first city.
 */
function regionalSummary(call: RequestCall): RegionalSummary | RegionAnalysis {
  const { input } = call;
  const region = monthRegion(call);
  // An empty region, such as a former manager's, borrows the first city of the whole network for
  // the default day. With no city at all, `readDate` has to deal with the missing date.
  const [first] = [...region.cities, ...call.world.cities];
  // The device's month is not asked: on the first of a month the cities' day may still be the last one's.
  const selectedDate = input.date || !first ? readDate(input.date) : businessDate(first);
  const month = selectedDate.slice(0, 7);
  const identity = identityOf(region);
  // Leaves before `sectionsOf`, so `moneyOf` does not run and `loadedSections` is empty.
  if (input.detail === "analysis")
    return { ...frameOf(call, month, []), regional: { ...identity, ...regionAnalysis(call, region, month) } };
  const { loaded, fields } = sectionsOf(call, region, selectedDate);
  const regional: RegionalRecord = { ...identity, selectedDate, ...fields };
  return { ...frameOf(call, month, loaded), regional };
}

/** Whoever pays them would not find them among those who hold a city now. */
function owedManagers(call: RequestCall, month: string) {
  if (!choosesManager(call.account)) return [];
  // `formerManagers` gives those who may ever have earned something; the filter keeps those with
  // earnings in this very month. The directory route does not add them, so a summary may offer
  // more people than the directory does.
  return formerManagers(call)
    .filter((region) => earnedElsewhere(call, region, month).length > 0)
    .map(({ subject: { id, fullName } }) => ({ uid: id, displayName: fullName }));
}

/**
 * Each name in `loaded` gets the state "ready", so an empty list gives an empty `sectionState`.
 * The rights are those of the caller, not of the region's subject, and one `canMark` answers for
 * both shipments and salaries.
 */
function frameOf(call: RequestCall, month: string, loaded: RegionalSection[]): Omit<RegionalSummary, "regional"> {
  const { canMark, canDelete } = payoutAccess(call.account);
  const ready: RegionalSectionState = { state: "ready" };
  return {
    ok: true,
    month,
    loadedSections: loaded,
    sectionState: Object.fromEntries(loaded.map((section) => [section, ready])),
    readBoundary: readBoundary(call),
    regionalOptions: [...regionalOptions(call), ...owedManagers(call, month)],
    canSelectRegional: choosesManager(call.account),
    canMarkShipment: canMark,
    canMarkRegionalSalary: canMark,
    canDeleteRegionalSalaryReceipt: canDelete,
  };
}

const who = readsRegion;

export const routes = [
  read("GET /api/regional/network/today", { who, find: noCity, reply: networkToday }),
  read("GET /api/reg-directory", {
    who,
    find: noCity,
    reply: (call): RegionalDirectory => ({
      ok: true,
      canSelectRegional: choosesManager(call.account),
      regionalOptions: regionalOptions(call),
    }),
  }),
  read("GET /api/reg-summary", { who, find: noCity, reply: regionalSummary }),
  read("GET /api/regional/inventory/audits-overview", {
    who,
    find: noCity,
    // Works from the caller's own account: `view_uid` plays no part here, while the summary
    // follows it through `monthRegion`.
    reply: ({ world, account, input }): RegionalAuditsOverview => ({
      ok: true,
      month: readMonth(input.month),
      cities: ownHeldCities(visibleCities(world, account), account).map((city) =>
        overviewRow(city, readMonth(input.month)),
      ),
    }),
  }),
  read("GET /api/regional/inventory/audit/history", { who, ...reportRead }),
];
