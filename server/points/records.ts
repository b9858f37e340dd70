import type { ShootingPoint } from "../../contracts/points";
import { cityRecords } from "../ground/records";
import type { City } from "../ground/world";
import { daysOpened } from "../workday/days";

export interface PointDirectory {
  revision: number;
  initialized: boolean;
  cards: ShootingPoint[];
}

/** By its place among the cities: this one still writes its points by hand. */
const CITY_WITHOUT_DIRECTORY = 3;

const SEEDED_ALIASES: Readonly<Record<string, readonly string[]>> = {
  Набережная: ["Наба"],
  "Сквер у фонтана": ["Фонтан"],
  "Парк «Сосны»": ["Сосны", "Сосновый парк"],
};

export function newCard(id: string, name: string): ShootingPoint {
  return { id, name, aliases: [], archived: false, mergedInto: "" };
}

function seedDirectory(city: City): PointDirectory {
  if (city.seed.index === CITY_WITHOUT_DIRECTORY) return { revision: 0, initialized: false, cards: [] };
  const active = city.seed.points.map((name, index) => ({
    ...newCard(`${city.id}-${index + 1}`, name),
    aliases: [...(SEEDED_ALIASES[name] ?? [])],
  }));
  const closed = { ...newCard(`${city.id}-0`, "Старый рынок"), archived: true };
  return { revision: 1, initialized: true, cards: [...active, closed] };
}

export const directoryOf = cityRecords(seedDirectory);

export function isSameName(one: string, other: string): boolean {
  return one.toLocaleLowerCase("ru") === other.toLocaleLowerCase("ru");
}

/** The card that answers to the name, by its main name or a variant. */
export function cardNamed({ cards }: PointDirectory, name: string): ShootingPoint | undefined {
  return cards.find((card) => !card.mergedInto && [card.name, ...card.aliases].some((own) => isSameName(own, name)));
}

/** What the city's shifts were recorded with, each name in its first spelling. */
export function namesInUse(city: City): string[] {
  const typed = daysOpened(city).flatMap(({ shifts }) =>
    shifts.filter(({ cancelled }) => !cancelled).map(({ fields }) => fields.location_name.trim()),
  );
  const names = [...new Set([...city.seed.points, ...typed])].filter(Boolean);
  return names.filter((name, index) => names.findIndex((other) => isSameName(name, other)) === index);
}

export function activePointNames(city: City): string[] {
  const { initialized, cards } = directoryOf(city);
  if (!initialized) return namesInUse(city);
  return cards.filter((card) => !card.archived && !card.mergedInto).map(({ name }) => name);
}
