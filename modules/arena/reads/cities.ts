// The cities that may play, whatever their server leaves out or names in another way.
import type { EligibleCity } from "../../../contracts/arena";
import { captainOf } from "../../../lib/domain/duel-records";
import { asRecord, asRecords, asText, firstText, isRecord } from "../../../lib/parse";
import type { Fields } from "./finals";

function readCity(entry: unknown, captainsByCity: Fields): EligibleCity {
  const city = isRecord(entry) ? entry : { code: entry };
  const code = firstText(city.code, city.city, city.slug);
  const [captain] = asRecords(captainsByCity[code] ?? city.captains ?? [city.captain]);
  // Beside a known leader, the city's own fields may still say that one is awaited.
  const { name, title, avatarUrl } = captain ? captainOf({}, captain) : captainOf(city, {});
  const leader = {
    id: firstText(captain?.id, captain?.employeeId),
    name,
    title: title || "Руководитель города",
    avatarUrl,
  };
  return {
    code,
    name: firstText(city.name, city.title, city.cityName) || code,
    currencyCode: asText(city.currencyCode),
    businessDate: asText(city.businessDate),
    // Without a name there is nobody who could stake, and the city cannot take part.
    captains: name ? [leader] : [],
  };
}

/** `known` are the page's own cities, for a reply that lists none. */
export function readEligibleCities(reply: Fields, known: readonly unknown[]): EligibleCity[] {
  const lists = [reply.eligibleCities, reply.cities, known].map((list) => (Array.isArray(list) ? list : []));
  const listed = lists.find(({ length }) => length > 0) ?? [];
  return listed.map((entry) => readCity(entry, asRecord(reply.captainsByCity))).filter(({ code }) => code);
}
