/*
 * Binds the city shell to the app's globals and exposes its operations together with helpers for
 * city money. The helpers look up the state at each call, so they follow a switch of the city.
 */
import { forward } from "../../lib/bridge";
import { cityFacts } from "../../lib/domain/city";
import { formatAmount } from "../../lib/domain/money";
import { expose, globals } from "../../lib/globals";
import { currencySign } from "../../lib/screen/money-field";
import { CITY_SHELL_CALLS } from "./bridge";
import { cityShell } from "./index";
import { bindSavedReads } from "./saved-reads";

const currentFacts = () => cityFacts(globals.state.cities, globals.currentCity());

/**
 * " Aksai " and "aksai" give the same currency and locale.
 */
function cityMoneyMeta(code: string | undefined): { currency: string; locale: string } {
  const { currency, locale } = cityFacts(globals.state.cities, (code ?? "").trim().toLowerCase());
  return { currency, locale };
}

function formatCityMoney(value: unknown, code: string | undefined): string {
  const { currency, locale } = cityMoneyMeta(code);
  return formatAmount(value, currency, locale);
}

function cityCurrencySymbol(currency = currentFacts().currency, locale = currentFacts().locale): string {
  return currencySign(currency, locale);
}

export function startCityShell(): void {
  const operations = cityShell.bind({
    ...forward(...CITY_SHELL_CALLS),
    // Looked up at each request, so `fetchScoped` need not exist yet when the shell is bound.
    fetch: (url, init) => globals.fetchScoped(url, init),
    citiesChanged: bindSavedReads,
    recheckAccess() {
      // Set before the resume starts, so that this very run can see it.
      globals.liveResumeAuthRequired = true;
      void globals.resumeLiveSync();
    },
  });
  // The spread comes first, so the helpers below win if a name occurs twice.
  expose({
    ...operations,
    currentCityCurrency: () => currentFacts().currency,
    cityMoneyMeta,
    formatCityMoney,
    cityCurrencySymbol,
  });
}
