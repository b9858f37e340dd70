// A month with a place for every figure that the panels add up. What a reply leaves out is nothing.
import type {
  DirectorCityRow,
  DirectorFigures,
  DirectorMonth,
  DirectorPartner,
  SettlementEntry,
} from "../../../contracts/director";
import { sumOf } from "../../../lib/domain/money";
import {
  asFigure,
  asNumber,
  asRecord,
  asRecords,
  asText,
  asTexts,
  isRecord,
  mapValues,
  numbersIn,
} from "../../../lib/parse";

type Fields = Record<string, unknown>;

/** Also the owners' shares, whose names are made of their keys. */
function figuresOf(value: unknown): DirectorFigures {
  // The zeros stand before the spread, so that a number from the reply replaces its zero and keys
  // not listed here, such as an owner's share, are kept. The other way round, every known figure
  // would end as 0.
  return {
    oborot: 0,
    adExpense: 0,
    expense: 0,
    bonus: 0,
    referralBonus: 0,
    regionalDirectorShare: 0,
    transfer: 0,
    dirExpense: 0,
    net: 0,
    ...numbersIn(value),
  };
}

/** With the leader's salary, where it is merged in. */
function cityOf(row: Fields): DirectorCityRow {
  const city = asText(row.city);
  // The raw row goes first to carry along fields not named here; the converted ones after it must
  // win. With `||` an empty title also gives way to the city, and an empty currency to the rouble.
  return {
    ...(row as unknown as DirectorCityRow),
    city,
    title: asText(row.title) || city,
    currencyCode: asText(row.currencyCode) || "RUB",
    oborot: asNumber(row.oborot),
    net: asNumber(row.net),
    days: asNumber(row.days),
    avgDay: asNumber(row.avgDay),
    addonSales: asNumber(row.addonSales),
    addonCompany: asNumber(row.addonCompany),
    transfer: asNumber(row.transfer),
    adminShare: asNumber(row.adminShare),
    regionalShare: asNumber(row.regionalShare),
    regionalDirectorShare: asNumber(row.regionalDirectorShare),
    daily: mapValues(row.daily, asNumber),
    dailyTransfer: mapValues(row.dailyTransfer, asNumber),
  };
}

function kpisOf(value: unknown): DirectorMonth["kpis"] {
  const kpis = asRecord(value);
  const [ratios, forecast] = [asRecord(kpis.ratios), asRecord(kpis.forecast)];
  const figure = (name: string) => asNumber(kpis[name]);
  // Summed only when the reply has no usable `totalExpense`: 100, 50, 20, 0 and 30 give 200. A new
  // kind of expense has to be added here as well as to the result.
  const expenses = ["adExpense", "expense", "bonus", "referralBonus", "dirExpense"];
  // The ratios read with `asFigure` can stay without a value, so that an unknown share is not
  // shown as 0. Amounts fall to a number instead, and `plannedOborot` to the month's `oborot`.
  return {
    oborot: figure("oborot"),
    baseOborot: figure("baseOborot"),
    daysWithRevenue: figure("daysWithRevenue"),
    avgChecksPerDay: figure("avgChecksPerDay"),
    addonSales: figure("addonSales"),
    addonSalary: figure("addonSalary"),
    addonCompany: figure("addonCompany"),
    chistaya: figure("chistaya"),
    adExpense: figure("adExpense"),
    expense: figure("expense"),
    bonus: figure("bonus"),
    referralBonus: figure("referralBonus"),
    dirExpense: figure("dirExpense"),
    totalExpense: asNumber(kpis.totalExpense, sumOf(expenses, figure)),
    ratios: {
      expenseToOborot: asFigure(ratios.expenseToOborot),
      adToOborot: asFigure(ratios.adToOborot),
      marginAfterDir: asFigure(ratios.marginAfterDir),
      chistayaAfterDir: asNumber(ratios.chistayaAfterDir),
    },
    forecast: {
      factOborot: asNumber(forecast.factOborot),
      avgDay: asNumber(forecast.avgDay),
      monthForecast: asNumber(forecast.monthForecast),
      monthPlan: asNumber(forecast.monthPlan),
      plannedOborot: asNumber(forecast.plannedOborot, figure("oborot")),
      unplannedCities: asNumber(forecast.unplannedCities),
      neededPerDay: asFigure(forecast.neededPerDay),
      forecastDonePct: asFigure(forecast.forecastDonePct) ?? undefined,
    },
  };
}

/**
 * What the reply leaves out is worked out in order: accrued 1000 and a carryover of 200 make 1200
 * available, and 700 paid leaves a balance of 500. `paidLater` and `paidEver` are passed on beside
 * it and do not change the balance.
 */
function settlementEntry(value: unknown): SettlementEntry {
  const entry = asRecord(value);
  const [accrued, carryover, paid] = [asNumber(entry.accrued), asNumber(entry.carryover), asNumber(entry.paid)];
  const available = asNumber(entry.available, accrued + carryover);
  const balance = asNumber(entry.balance, available - paid);
  const [paidLater, paidEver] = [asNumber(entry.paidLater), asNumber(entry.paidEver)];
  return { accrued, carryover, available, paid, balance, paidLater, paidEver };
}

/**
 * Serves both a month's own split and the configuration reply in `partnersFor`, so that owners
 * have one shape wherever they come from. Other fields of an entry are dropped.
 */
export function partnersIn(list: unknown): DirectorPartner[] {
  return asRecords(list).map(({ key, label, pct }) => ({ key: asText(key), label: asText(label), pct: asNumber(pct) }));
}

/** `partners` are the configured ones, for a month that does not name them. */
export function readMonthFigures(month: Fields, partners: readonly DirectorPartner[] = []): DirectorMonth {
  // Both are nested objects that a reply may lack; as records, their fields can be looked up below
  // without a check each time.
  const [split, capabilities] = [asRecord(month.split), asRecord(month.capabilities)];
  // Converted ahead of the result because `cities` takes its names from these rows when the reply
  // has no list of its own.
  const byCity = asRecords(month.byCity).map(cityOf);
  // The raw month is spread first, so the converted fields must stay below it. Defaults differ on
  // purpose: a missing `sumOk` counts as true, while `mixedCurrency` and both capabilities need an
  // explicit true, so a right that was not sent is not granted. An empty `partners` list is still
  // an answer and is kept; the configured owners step in only when there is no list.
  return {
    ...(month as unknown as DirectorMonth),
    days: asRecords(month.days).map((day) => ({
      ...figuresOf(day),
      date: asText(day.date),
      openCities: asTexts(day.openCities),
    })),
    totals: figuresOf(month.totals),
    averages: figuresOf(month.averages),
    byCity,
    cities: Array.isArray(month.cities) ? month.cities : byCity.map(({ city }) => city),
    kpis: kpisOf(month.kpis),
    settlement: mapValues(month.settlement, settlementEntry),
    split: {
      partners: Array.isArray(split.partners) ? partnersIn(split.partners) : [...partners],
      sumPct: asNumber(split.sumPct),
      sumOk: split.sumOk !== false,
    },
    dataFlags: asRecords(month.dataFlags).map(({ city, date }) => ({ city: asText(city), date: asText(date) })),
    mixedCurrency: month.mixedCurrency === true,
    currencies: asTexts(month.currencies),
    capabilities: {
      canAssignCityLeader: capabilities.canAssignCityLeader === true,
      canMarkLeaderSalary: capabilities.canMarkLeaderSalary === true,
    },
  };
}

/**
 * Has to agree with the `Array.isArray` test on `split.partners` in `readMonthFigures`: when this
 * is true, `partnersFor` skips the configuration and hands over no owners. Were it looser, a month
 * could end up with none.
 */
export const namesItsPartners = (month: unknown) => isRecord(month) && Array.isArray(asRecord(month.split).partners);
