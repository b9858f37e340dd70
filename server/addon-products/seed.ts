/*
 * Turns a fixed price list into the product cards that a new world starts with. Each row gives a
 * card with its default terms, a setting for each city of the world unless it is a keychain, and
 * one creation entry in its history. Amounts are held in minor units, and a city whose money scale
 * is not 1 gets its own scaled amounts as overrides.
 */
import { termsBy } from "../../lib/domain/addon-catalogue";
import { DAY_MS } from "../../lib/durations";
import { DEFAULT_CITY } from "../../lib/settings";
import { type City, utcTime, type World } from "../ground/world";
import type { CitySetting, ProductCard } from "./records";

const CITY_WITHOUT_ADDONS = 2;
const AGE_MS = 200 * DAY_MS;

/** Name, kind, recommended price, the price below which a sale is flagged, cost. */
const PRODUCTS = [
  ["Магнит с фото", "instant_photo", 400, 300, 90],
  ["Фоторамка", "instant_photo", 500, 400, 140],
  ["Брелок", "keychain", 300, 200, 60],
  ["Мини-фото", "instant_photo", 300, 200, 60],
] as const;

export function seedCatalogue(world: World): ProductCard[] {
  return PRODUCTS.map(([name, category, price, alertPrice, cost], place) => {
    // Whole units become minor ones: a price of 400 gives 40 000 at scale 1 and 200 000 at scale
    // 5.
    const moneyAt = (scale: number) => ({
      cost_minor: cost * scale * 100,
      recommended_price_minor: price * scale * 100,
      alert_price_minor: alertPrice * scale * 100,
    });
    // The last product stands in for the keychains, which only the default city has.
    const settingOf = ({ code, seed: { index, moneyScale } }: City): CitySetting => ({
      enabled: index !== CITY_WITHOUT_ADDONS && !(place === PRODUCTS.length - 1 && code === DEFAULT_CITY.code),
      overrides: { ...termsBy(() => null), ...(moneyScale !== 1 && moneyAt(moneyScale)) },
    });
    // The card and the "after" of its first history entry share these values, so they agree at
    // revision 1.
    const values = { name, category, ...moneyAt(1), commission_pct: 25 };
    const cities = category === "keychain" ? [] : world.cities.map((city) => [city.code, settingOf(city)]);
    const created = { created_at: utcTime(world.startedAt - AGE_MS), actor_name: "Виктор Лерант" };
    return {
      id: String(place + 1),
      ...values,
      active: true,
      revision: 1,
      cities: Object.fromEntries(cities),
      history: [{ action: "create", before: null, after: values, ...created }],
      earlier: [],
    };
  });
}
