import type { ShootingPoint } from "../../contracts/points";
import { cityRecords } from "../ground/records";
import type { City } from "../ground/world";
import { daysOpened } from "../workday/days";
import type { PointDirectory } from "./cards";
import { seedDirectory } from "./seed";

export const directoryOf = cityRecords("points.directory", seedDirectory);

export function isSameName(one: string, other: string): boolean {
  return one.toLocaleLowerCase("ru") === other.toLocaleLowerCase("ru");
}

/** The card that answers to the name, by its main name or a variant. */
export function cardNamed({ cards }: PointDirectory, name: string): ShootingPoint | undefined {
  return cards.find((card) => !card.mergedInto && [card.name, ...card.aliases].some((own) => isSameName(own, name)));
}

/** Tells the main name of the place that a shift was recorded with; a name without a card is its own. */
export function mainNames(city: City): (name: string) => string {
  const cards = directoryOf(city).cards.filter(({ mergedInto }) => !mergedInto);
  const known = new Map(
    cards.flatMap(({ name, aliases }) => [name, ...aliases].map((own) => [own.toLocaleLowerCase("ru"), name] as const)),
  );
  return (name) => known.get(name.trim().toLocaleLowerCase("ru")) ?? name.trim();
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
