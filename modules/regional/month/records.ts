// A manager's month as the views expect it. The server may leave out what a row has nothing of, and write amounts as
// texts; a row whose currency it does not name is in its city's. What it leaves out of the region itself stays away,
// since the month is put together from several replies.
import type { CityRecord } from "../../../contracts/city";
import type { RegionalFinance, RegionalRecord } from "../../../contracts/regional";
import { cityFacts } from "../../../lib/domain/city";
import { parseCollection } from "../../../lib/domain/receipts";
import { asNumber, asNumbers, asRecord, asRecords, asText, isRecord, mapValues } from "../../../lib/parse";
import { parseMonthRest } from "../../../lib/screen/payments/month-rest";

type Fields = Record<string, unknown>;

/**
 * baseOborot is left out because it needs a fallback worked out from two of these figures, which
 * financeOf adds.
 */
const FIGURES = [
  ...(["oborot", "addonSales", "exits", "photoSalary", "traineeSalary", "bonus", "expense", "adExpense"] as const),
  ...(["referralBonus", "net", "adminShare", "regionalShare", "regionalDirectorShare", "penalty", "transfer"] as const),
];
const SHIFT_TEXTS = [
  "id",
  "client_key",
  "employee_name",
  "employee_id",
  "trainee_name",
  "trainee_employee_id",
  "category",
  "camera",
  "location_name",
  "level_code",
  "start_time",
  "end_time",
  "phone",
  "telegram",
];

function financeOf(value: unknown): RegionalFinance {
  const figures = asNumbers(value, FIGURES);
  // A reply without a base gets turnover less add-on sales: 900 and 150 give 750.
  return { ...figures, baseOborot: asNumber(asRecord(value).baseOborot, figures.oborot - figures.addonSales) };
}

function shiftOf(row: Fields): Fields {
  const texts = SHIFT_TEXTS.map((name) => [name, asText(row[name])]);
  const amounts = asNumbers(row, ["revenue", "bonus", "obzvon", "plan"]);
  // The row is spread first so that the cleaned texts and amounts win over the raw ones; fields
  // not named here pass through as they came.
  return { ...row, ...Object.fromEntries(texts), ...amounts };
}

function paymentOf(row: Fields): Fields {
  // A receipt that is not a record becomes null, so the ledger's status, which counts marks by
  // whether they have a receipt, does not count it.
  return { ...row, amount: asNumber(row.amount), receipt: isRecord(row.receipt) ? parseCollection(row.receipt) : null };
}

function leadersOf(row: Fields): Fields {
  const items = asRecords(row.items).map((person) => ({ ...person, businessRoles: asRecords(person.businessRoles) }));
  return { ...row, items };
}

function workdayOf(row: Fields): Fields {
  const shares = asNumbers(row.finance, [
    "adminShare",
    "regionalShare",
    "regionalDirectorShare",
    "penalty",
    "addonGross",
  ]);
  // Both shift lists come out as arrays even if the server leaves them out, so views can map them
  // without a check. Deleted shifts are read like the others and keep their time of deletion as
  // text.
  return {
    ...row,
    shifts: asRecords(row.shifts).map(shiftOf),
    deletedShifts: asRecords(row.deletedShifts).map((shift) => ({
      ...shiftOf(shift),
      deleted_at: asText(shift.deleted_at),
    })),
    finance: { ...asRecord(row.finance), ...shares },
    totals: asRecord(row.totals),
  };
}

export function readRegion(region: Fields, known: readonly CityRecord[]): RegionalRecord {
  /** The region's own list calls a city's code `code`, and all others `city`. */
  const inCity = (row: Fields) => {
    // Whichever name the code came under, the row leaves with it under both. An empty currency
    // counts as missing too, hence `||`: a row with only city "prim" gets code "prim" and that
    // city's currency.
    const code = asText(row.code ?? row.city);
    return { ...row, code, city: code, currencyCode: asText(row.currencyCode) || cityFacts(known, code).currency };
  };
  // The city fields are filled in before `parse` runs, so a parser sees them and has to spread the
  // row to keep them.
  const rows = (parse: (row: Fields) => Fields) => (list: unknown) => asRecords(list).map((row) => parse(inCity(row)));
  const readers: Record<string, ((value: unknown) => unknown) | undefined> = {
    cities: rows((city) => city),
    // Unlike the rows, the summary is built anew from these five fields, and anything else the
    // server puts in it is dropped.
    summary(value) {
      const { days, totals, kpis, byCity, currencyBuckets } = asRecord(value);
      return {
        days: asRecords(days).map((day) => ({ ...financeOf(day), date: asText(day.date) })),
        totals: financeOf(totals),
        kpis: asNumbers(kpis, ["oborot", "chistaya", "daysWithRevenue"]),
        byCity: rows((city) => ({ ...city, dailyFinance: mapValues(city.dailyFinance, financeOf) }))(byCity),
        currencyBuckets: mapValues(currencyBuckets, (bucket) => ({
          ...asRecord(bucket),
          ...asNumbers(bucket, ["oborot", "net", "transfer"]),
        })),
      };
    },
    // These buckets belong to a currency and not to a city, so they skip inCity, which would give
    // them a city code and currency.
    currencyBuckets: (list) => asRecords(list).map((bucket) => ({ ...bucket, cities: asNumber(bucket.cities) })),
    transfers: rows(paymentOf),
    salaryTransfers: rows(paymentOf),
    earlierRest: parseMonthRest,
    workdays: rows(workdayOf),
    leaders: rows(leadersOf),
  };
  // Nulls are removed because mergeMonth spreads a reply over the drawn region, where a null would
  // wipe out what an earlier reply brought. A field without a reader, or whose reader gives
  // nothing, keeps its raw value. Fields that are absent stay absent, which is how the ledger
  // knows that transfers were not read.
  const members = Object.entries(region)
    .filter(([, value]) => value !== null)
    .map(([name, value]) => [name, readers[name]?.(value) ?? value]);
  return Object.fromEntries(members);
}
