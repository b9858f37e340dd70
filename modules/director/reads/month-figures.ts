// A month with a place for every figure that the panels add up. What a reply leaves out is nothing.
import type {
  DirectorCityRow,
  DirectorFigures,
  DirectorMonth,
  DirectorPartner,
  SettlementEntry,
} from "../../../contracts/director";
import { parseByDate } from "../../../lib/domain/receipts";
import { asNumber, asRecord, asRecords, asText, isRecord } from "../../../lib/parse";

type Fields = Record<string, unknown>;

const isNumeric = (value: unknown) => !Number.isNaN(asNumber(value, Number.NaN));

/** Also the owners' shares, whose names are made of their keys. */
function figuresOf(value: unknown): DirectorFigures {
  const known = Object.entries(asRecord(value)).filter(([, amount]) => isNumeric(amount));
  return {
    ...{ oborot: 0, adExpense: 0, expense: 0, bonus: 0, referralBonus: 0, regionalDirectorShare: 0 },
    ...{ transfer: 0, dirExpense: 0, net: 0 },
    ...Object.fromEntries(known.map(([name, amount]) => [name, asNumber(amount)])),
  };
}

/** With the leader's salary, where it is merged in. */
function cityOf(row: Fields): DirectorCityRow {
  const city = asText(row.city);
  return {
    ...(row as unknown as DirectorCityRow),
    city,
    title: asText(row.title) || city,
    currencyCode: asText(row.currencyCode) || "RUB",
    oborot: asNumber(row.oborot),
    net: asNumber(row.net),
    days: asNumber(row.days),
    addonSales: asNumber(row.addonSales),
    addonCompany: asNumber(row.addonCompany),
    transfer: asNumber(row.transfer),
    adminShare: asNumber(row.adminShare),
    regionalShare: asNumber(row.regionalShare),
    regionalDirectorShare: asNumber(row.regionalDirectorShare),
    daily: parseByDate(row.daily, (amount) => asNumber(amount)),
    dailyTransfer: parseByDate(row.dailyTransfer, (amount) => asNumber(amount)),
  };
}

function kpisOf(value: unknown): DirectorMonth["kpis"] {
  const kpis = asRecord(value);
  const [ratios, forecast] = [asRecord(kpis.ratios), asRecord(kpis.forecast)];
  const figure = (name: string) => asNumber(kpis[name]);
  const ratio = (name: string) => (isNumeric(ratios[name]) ? asNumber(ratios[name]) : null);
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
    totalExpense: figure("totalExpense"),
    ratios: {
      expenseToOborot: ratio("expenseToOborot"),
      adToOborot: ratio("adToOborot"),
      marginAfterDir: ratio("marginAfterDir"),
      chistayaAfterDir: asNumber(ratios.chistayaAfterDir),
    },
    forecast: {
      factOborot: asNumber(forecast.factOborot),
      avgDay: asNumber(forecast.avgDay),
      monthForecast: asNumber(forecast.monthForecast),
      monthPlan: asNumber(forecast.monthPlan),
      ...(isNumeric(forecast.forecastDonePct) && { forecastDonePct: asNumber(forecast.forecastDonePct) }),
    },
  };
}

function settlementEntry(value: unknown): SettlementEntry {
  const entry = asRecord(value);
  const [accrued, carryover, paid] = [asNumber(entry.accrued), asNumber(entry.carryover), asNumber(entry.paid)];
  const available = asNumber(entry.available, accrued + carryover);
  return { accrued, carryover, available, paid, balance: asNumber(entry.balance, available - paid) };
}

export function partnersIn(list: unknown): DirectorPartner[] {
  return asRecords(list).map(({ key, label, pct }) => ({ key: asText(key), label: asText(label), pct: asNumber(pct) }));
}

/** `partners` are the configured ones, for a month that does not name them. */
export function readMonthFigures(month: Fields, partners: readonly DirectorPartner[] = []): DirectorMonth {
  const [split, capabilities] = [asRecord(month.split), asRecord(month.capabilities)];
  const byCity = asRecords(month.byCity).map(cityOf);
  return {
    ...(month as unknown as DirectorMonth),
    days: asRecords(month.days).map((day) => ({
      ...figuresOf(day),
      date: asText(day.date),
      openCities: Array.isArray(day.openCities) ? day.openCities.map(asText) : [],
    })),
    totals: figuresOf(month.totals),
    averages: figuresOf(month.averages),
    byCity,
    cities: Array.isArray(month.cities) ? month.cities : byCity.map(({ city }) => city),
    kpis: kpisOf(month.kpis),
    settlement: Object.fromEntries(
      Object.entries(asRecord(month.settlement)).map(([key, entry]) => [key, settlementEntry(entry)]),
    ),
    split: {
      partners: Array.isArray(split.partners) ? partnersIn(split.partners) : [...partners],
      sumPct: asNumber(split.sumPct),
      sumOk: split.sumOk !== false,
    },
    dataFlags: asRecords(month.dataFlags).map(({ city, date }) => ({ city: asText(city), date: asText(date) })),
    mixedCurrency: month.mixedCurrency === true,
    currencies: Array.isArray(month.currencies) ? month.currencies.map(asText) : [],
    capabilities: {
      canAssignCityLeader: capabilities.canAssignCityLeader === true,
      canMarkLeaderSalary: capabilities.canMarkLeaderSalary === true,
    },
  };
}

export const namesItsPartners = (month: unknown) => isRecord(month) && Array.isArray(asRecord(month.split).partners);
