import { forward } from "../../../lib/bridge";
import { cityFacts } from "../../../lib/domain/city";
import { formatAmount } from "../../../lib/domain/money";
import { globals } from "../../../lib/globals";
import { currencySign } from "../../../lib/screen/money-field";
import { DEFAULT_CITY } from "../../../lib/settings";
import { CITY_SHELL_CALLS } from "../../../modules/shell/city-shell/bridge";
import { bindSavedReads } from "../../startup/saved-reads";
import { exposeFacades, linkModule } from "../link";

const currentFacts = () => cityFacts(globals.state.cities, globals.currentCity());
const nothing = () => {};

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
  const shell = linkModule({
    name: "TarkelCityShell",
    file: "city-shell",
    bridge: {
      ...forward(...CITY_SHELL_CALLS),
      fetch: (url, init) => globals.fetchScoped(url, init),
      citiesChanged: bindSavedReads,
      recheckAccess() {
        globals.liveResumeAuthRequired = true;
        void globals.resumeLiveSync();
      },
    },
  });
  exposeFacades("city-shell", {
    ...shell.answers({
      currentCity: () => globals.state.summaryCity || globals.state.cities[0]?.code || DEFAULT_CITY.code,
      currentCityTitle: () => currentFacts().title,
      currentCityTz: () => currentFacts().timezone,
      currentCityLocale: () => currentFacts().locale,
      renderCitySwitcher: nothing,
      toggleCitySwitcher: nothing,
      closeCitySwitcher: nothing,
      closeSidebarCity: nothing,
    }),
    ...shell.effects("setCurrentCity", "selectCity", "ensureCities", "refreshCities"),
    currentCityCurrency: () => currentFacts().currency,
    cityMoneyMeta,
    formatCityMoney,
    cityCurrencySymbol,
  });
}
