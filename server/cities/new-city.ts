// A city as it begins: with its clock, its money and nothing else. Nobody has worked in it, so no seed fills it.
import { cityCountryProfile } from "../../lib/domain/countries";
import { cityOperationalDateIso, cityWallClock } from "../../lib/domain/dates";
import type { City, World } from "../ground/world";
import { opsSettingsOf } from "../home/ops-settings";
import { networkRatesOf } from "../rates/rates";
import { presentTerms } from "./shares";

/** Whole units of the currency for one rouble, where the network's rates would mean nothing otherwise. */
const MONEY_SCALES: Record<string, number> = { KZT: 6 };

interface CityFacts {
  code: string;
  title: string;
  timezone: string;
  country_code: string;
}

export function addCity(world: World, { code, title, timezone, country_code }: CityFacts): City {
  const { currency, locale } = cityCountryProfile(country_code);
  const moneyScale = MONEY_SCALES[currency] ?? 1;
  const now = new Date(world.now());
  const network = networkRatesOf(world).rates;
  const bounds = Object.entries(network.bounds).map(([level, [lower, upper]]) => [
    level,
    [lower * moneyScale, upper * moneyScale],
  ]);
  const salaryRates = { ...network, bounds: Object.fromEntries(bounds) };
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
      terms: presentTerms({ shares, salaryRates }),
    },
    cursor: world.cursor,
  };
  world.cities.push(city);
  return city;
}
