// One day's money by city, for the drawer under its row.
import type { CityRecord } from "../../../contracts/city";
import { cityFacts } from "../../../lib/domain/city";
import { isInNetworkCurrency } from "../../../lib/domain/director";
import { errorMessage, numbersIn } from "../../../lib/parse";
import type { DayFinanceCity, DirectorDayFinanceEntry } from "./data";
import { AUX_READS, isDashboard, NEEDS_REREAD, requireDisplayRead } from "./replies";
import { createJoiner, type ReadScope } from "./scope";

function entryOf(reply: unknown, known: readonly CityRecord[]): DirectorDayFinanceEntry {
  requireDisplayRead(reply);
  if (!isDashboard(reply)) throw new Error(NEEDS_REREAD);
  const { offlineSavedAt } = reply;
  const currencyOf = (code = "") => cityFacts(known, code.toLowerCase()).currency;
  const cities = reply.cities
    .filter((row) => row && isInNetworkCurrency({ currencyCode: row.currencyCode || currencyOf(row.city) }))
    .map(({ city = "", title, fin }): DayFinanceCity => {
      const named = { title: title || city, code: city.toLowerCase() };
      if (!fin) return { ...named, fin: null, finStatus: "unavailable" };
      // Amounts that come as texts would be strung together.
      return { ...named, fin: { ...fin, ...numbersIn(fin) }, finStatus: "ok" };
    });
  return { status: "ok", cities, ...(offlineSavedAt !== undefined && { offlineSavedAt }) };
}

export function createDayFinance(scope: ReadScope) {
  const { data, host } = scope;
  const joined = createJoiner<void>();

  async function readDay(date: string, canContinue: () => boolean): Promise<void> {
    const loading = { status: "loading" } as const;
    data._dirbDayFin[date] = loading;
    const entry = await scope
      .get(AUX_READS.dayFinance(date), { canContinue })
      .then((reply) => entryOf(reply, host.state.cities))
      .catch((error) => ({ status: "error", error: errorMessage(error, NEEDS_REREAD) }) as const);
    if (canContinue()) data._dirbDayFin[date] = entry;
    else if (data._dirbDayFin[date] === loading) delete data._dirbDayFin[date];
    // Also without an entry: a drawer that is still open then asks again.
    if (host.state.route === "dir" && scope.view() === "summary") scope.tell("drawer", date);
  }

  /** Fills the date's entry of `_dirbDayFin`; a "loading" one stands there as soon as this returns. */
  function dirbFetchDayFin(date: string): Promise<void> {
    const isCurrent = scope.captureDirectorRead();
    if (!isCurrent() || !scope.summary()) return Promise.resolve();
    return joined(date, isCurrent, () => readDay(date, isCurrent));
  }

  return { dirbFetchDayFin };
}
