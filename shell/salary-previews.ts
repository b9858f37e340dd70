/*
 * Loads the salary rates of the current city into the state and calculates a shift's salary from
 * them. An answer is stored, and the workday repainted, if it is ok, no newer read has begun and
 * the city is still the same.
 */
import { shiftSalary } from "../lib/domain/salary";
import { parseSalaryRates } from "../lib/domain/salary-rates";
import { expose, globals } from "../lib/globals";
import { readJsonSafe } from "../lib/net/api";
import { currentCity } from "./city-shell/current-city";
import { state } from "./state";

let newestRead = 0;

/** A failure shows nothing: the rates in use stay, and the server counts what is paid. */
export async function hydrateSalaryRates(): Promise<void> {
  const city = currentCity();
  const read = ++newestRead;
  const query = city && `?city=${encodeURIComponent(city)}`;
  const response = await fetch(`/api/salary-rates${query}`, { cache: "no-store" }).catch(() => undefined);
  const reply = response?.ok ? await readJsonSafe(response) : undefined;
  if (reply?.ok !== true || read !== newestRead || city !== currentCity()) return;
  state.salaryRates = parseSalaryRates(reply) ?? state.salaryRates;
  state.salaryRatesCity = city;
  globals.repaintWorkday();
}

expose({
  hydrateSalaryRates,
  // The rates are looked up at each call, so newly loaded ones take effect at once.
  calculateSalary: (level, takings) => shiftSalary(level, takings, state.salaryRates),
});
