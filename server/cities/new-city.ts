// A city as it begins: with its clock, its money and nothing else. Nobody has worked in it, so no seed fills it.
import { cityCountryProfile } from "../../lib/domain/countries";
import { cityOperationalDateIso, cityWallClock } from "../../lib/domain/dates";
import { unitsPerRouble } from "../../lib/domain/usual-money";
import type { City, World } from "../ground/world";
import { opsSettingsOf } from "../home/ops-settings";
import { networkRatesOf, ratesInCurrency } from "../rates/rates";
import { effectiveShares } from "./shares";

interface CityFacts {
  code: string;
  title: string;
  timezone: string;
  country_code: string;
}

/**
 * The new city enters the world's list, but its provisioning is not started from here.
 */
export function addCity(world: World, { code, title, timezone, country_code }: CityFacts): City {
  const { currency, locale } = cityCountryProfile(country_code);
  const moneyScale = unitsPerRouble(currency);
  // One instant serves both the operational date and the wall clock below, so the seed's day and
  // time cannot come from different moments.
  const now = new Date(world.now());
  const salaryRates = ratesInCurrency(networkRatesOf(world).rates, moneyScale);
  // Shares are fractions of 1 while the ops setting is a percentage: 5 becomes 0.05. An admin
  // share of 0 means that the network's applies.
  const shares = { admin: 0, regional: opsSettingsOf(world).newCityRegionalPct / 100, regionalDirector: 0 };
  const city: City = {
    world,
    id: String(world.cities.length + 1),
    code,
    title,
    timezone,
    countryCode: country_code,
    currencyCode: currency,
    locale,
    shares,
    regionalTelegram: "",
    regionalDirectorTelegram: "",
    employees: [],
    salaryRates,
    seed: {
      index: world.cities.length,
      today: cityOperationalDateIso(timezone, now),
      time: cityWallClock(timezone, now).time,
      historyDays: 0,
      shiftsPerDay: [0, 0],
      moneyScale,
      team: [],
      points: [],
      terms: { shares: effectiveShares({ shares }), salaryRates },
    },
    cursor: world.cursor,
  };
  // The id and the seed's index were counted before the list grew: with six cities in it, the new
  // one has id "7" and index 6.
  world.cities.push(city);
  return city;
}
