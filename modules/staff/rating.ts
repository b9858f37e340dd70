// The month's photographers by their takings. Pure.
import { sumOf } from "../../lib/domain/money";
import { itemsOf, type Ranking, type RankingItem } from "../../lib/screen/ranked-sheet/sheet";

export interface Photographer extends RankingItem {
  rank: number;
}

export interface Rating {
  /** The highest takings first; equals keep the sheet's order. */
  people: readonly Photographer[];
  takings: number;
  exits: number;
  /** Whose counted hour brings the most. Nobody while no time is known. */
  fastest: Photographer | undefined;
}

export function ratingOf(ranking: Pick<Ranking, "headers" | "rows">): Rating {
  const people = itemsOf(ranking)
    .sort((one, other) => other.takings - one.takings)
    .map((item, index) => ({ ...item, rank: index + 1 }));
  const rated = people.filter(({ perHour }) => perHour);
  return {
    people,
    takings: sumOf(people, ({ takings }) => takings),
    exits: sumOf(people, ({ exits }) => exits),
    fastest: rated.toSorted((one, other) => (other.perHour ?? 0) - (one.perHour ?? 0))[0],
  };
}

export const SORTS = [
  ["total", "Сбор"],
  ["ph", "Эффективность"],
  ["ex", "Выходы"],
  ["avg", "За выход"],
] as const;
type SortKey = (typeof SORTS)[number][0];

const FIGURES: Record<SortKey, (person: Photographer) => number> = {
  total: ({ takings }) => takings,
  ph: ({ perHour }) => perHour ?? 0,
  ex: ({ exits }) => exits,
  avg: ({ perExit }) => perExit ?? 0,
};

export interface Choice {
  search: string;
  sort: SortKey;
}

/** Equal figures keep the rating's order. */
export function peopleShown({ people }: Rating, { search, sort }: Choice): Photographer[] {
  const wanted = search.trim().toLowerCase();
  const figure = FIGURES[sort];
  return people
    .filter(({ name }) => name.toLowerCase().includes(wanted))
    .sort((one, other) => figure(other) - figure(one));
}
