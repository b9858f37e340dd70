import type { City } from "../ground/world";
import { NEW_POINT } from "../workday/seed/traces";
import { newCard, type PointDirectory } from "./cards";

/** By its place among the cities: this one still writes its points by hand. */
const CITY_WITHOUT_DIRECTORY = 3;

const SEEDED_ALIASES: Readonly<Record<string, readonly string[]>> = {
  Набережная: ["Наба"],
  "Сквер у фонтана": ["Фонтан"],
  "Парк «Сосны»": ["Сосны", "Сосновый парк"],
};

export function seedDirectory(city: City): PointDirectory {
  // A new city's points are those that its shifts were recorded with, until somebody makes cards of them.
  const hasNoCards = city.seed.index === CITY_WITHOUT_DIRECTORY || !city.seed.points.length;
  if (hasNoCards) return { revision: 0, initialized: false, cards: [] };
  const active = city.seed.points.map((name, index) => ({
    ...newCard(`${city.id}-${index + 1}`, name),
    aliases: [...(SEEDED_ALIASES[name] ?? [])],
  }));
  if (city.seed.index === 0) active.push({ ...newCard(`${city.id}-${active.length + 1}`, NEW_POINT), aliases: [] });
  const closed = { ...newCard(`${city.id}-0`, "Старый рынок"), archived: true };
  return { revision: 1, initialized: true, cards: [...active, closed] };
}
