/*
 * Turns an untyped reply of percents into the fractions that the salary functions multiply by.
 * Levels left out here are filled in later, by the fallbacks in salaryRate.
 */
import type { SalaryRates } from "../../contracts/salary";
import { asNumber, asRecord, isRecord } from "../parse";
import { SALARY_RATES_FALLBACK } from "./salary";

/**
 * A value that is no list drops its level, which then falls back; an empty list stays and pays 0.
 */
function listsIn(record: unknown): [level: string, values: number[]][] {
  return Object.entries(asRecord(record)).flatMap(([level, list]) =>
    Array.isArray(list) ? [[level, list.map((value) => asNumber(value))]] : [],
  );
}

function parseBounds(record: unknown): SalaryRates["bounds"] {
  return Object.fromEntries(
    listsIn(record).flatMap(([level, [lower, upper]]) =>
      lower === undefined || upper === undefined ? [] : [[level, [lower, upper] as const]],
    ),
  );
}

/** The server names them in percents. Nothing for a reply without any. */
export function parseSalaryRates(reply: unknown): SalaryRates | undefined {
  const { tiers, bounds, trainee } = asRecord(reply);
  // Undefined lets the callers' default parameter bring in the whole fallback table.
  if (!isRecord(tiers)) return undefined;
  return {
    tiers: Object.fromEntries(listsIn(tiers).map(([level, percents]) => [level, percents.map((pct) => pct / 100)])),
    bounds: parseBounds(bounds),
    trainee: trainee === null ? 0 : asNumber(trainee, SALARY_RATES_FALLBACK.trainee * 100) / 100,
  };
}
