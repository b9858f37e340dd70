/*
 * Turns the body of a product request into checked values: readValues gives the name and the four
 * terms of the card, and readCitySettings gives each city's switch and overrides. Both read a term
 * through TERM_READERS, so a city's own price obeys the same limits as the card's.
 */
import type { AddonOverrides, AddonTerms } from "../../contracts/addon-catalogue";
import { termsBy } from "../../lib/domain/addon-catalogue";
import { decimalOf, readRecords, readText, readWhole } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { cityByCode } from "../ground/rights";
import type { World } from "../ground/world";
import { type CitySetting, NETWORK_COUNTRY } from "./records";

function readPercent(value: unknown): number {
  const percent = decimalOf(value);
  // Both ends are allowed. A NaN fails both comparisons and is refused.
  if (percent >= 0 && percent <= 100) return percent;
  throw new Refusal(400, "Процент должен быть от 0 до 100");
}

const TERM_READERS: Record<keyof AddonTerms, (value: unknown) => number> = {
  cost_minor: (value) => readWhole(value, "Себестоимость"),
  recommended_price_minor: (value) => readWhole(value, "Цена", 1),
  alert_price_minor: (value) => readWhole(value, "Порог", 1),
  commission_pct: readPercent,
};

export function readValues(body: Body): AddonTerms & { name: string } {
  const name = readText(body.name, "Название", 80).trim();
  if (!name) throw new Refusal(400, "Укажи название");
  return { name, ...termsBy((term) => TERM_READERS[term](body[term])) };
}

function hasOwnMoney({ cost_minor, recommended_price_minor, alert_price_minor }: AddonOverrides): boolean {
  // Only null counts as missing, so a cost of 0 passes. The percent isn't asked for, as it doesn't
  // depend on the currency.
  return ![cost_minor, recommended_price_minor, alert_price_minor].includes(null);
}

/** A city abroad inherits no price: 400 roubles would be sold there as 400 tenge. */
export function readCitySettings(world: World, list: unknown): Record<string, CitySetting> {
  const settings = readRecords(list, "Города").map((row) => {
    const city = cityByCode(world, row.city_code);
    // A term that is missing or null stays null and is inherited; 0 goes on to its reader.
    const overrides = termsBy((term) => ((row[term] ?? null) === null ? null : TERM_READERS[term](row[term])));
    const enabled = row.enabled === true;
    if (enabled && city.countryCode !== NETWORK_COUNTRY && !hasOwnMoney(overrides)) {
      throw new Refusal(422, `В городе «${city.title}» другая валюта: укажи его себестоимость, цену и алерт`);
    }
    return [city.code, { enabled, overrides }];
  });
  // If a city is listed twice, its later row wins.
  return Object.fromEntries(settings);
}
