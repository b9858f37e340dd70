// The month's order of a city's people by one metric. Pure.
import type { CityRatings, EmployeeRatingV2 } from "../../../contracts/rating";
import type { Reply } from "../../../contracts/reply";
import type { RosterEmployee } from "../../../contracts/team";
import { FORMULA_LIMITS, formulaSettings } from "../../../lib/domain/rating";
import { asNumber, asRecord, asRecords, asText } from "../../../lib/parse";
import { parseGrade, parseRating } from "../../../lib/screen/rating/parse";

/**
 * The order here is the order of the tabs, and the type is derived from the list, so a new metric
 * is added in one place.
 */
export const RANK_METRICS = ["score", "plan", "reliability", "efficiency", "quality", "battle", "growth"] as const;
export type RankMetric = (typeof RANK_METRICS)[number];

export interface Entrant {
  employee: RosterEmployee;
  rating?: EmployeeRatingV2;
  /** Null where the metric has too little data. */
  value: number | null;
  /** 0 for somebody who takes none. */
  place: number;
}

/**
 * Takes names from storage and from page marks, so anything unknown, null included, becomes the
 * total score.
 */
export function metricNamed(name: string | null): RankMetric {
  return RANK_METRICS.find((metric) => metric === name) ?? "score";
}

/**
 * A minimum that comes as 0 counts as not given, because of `||`, and the usual one is used.
 */
export function parseCityRatings({ ruleVersion, minimums, rows, leaders }: Reply): CityRatings {
  return {
    ruleVersion: asText(ruleVersion),
    minimums: formulaSettings((key) => asNumber(asRecord(minimums)[key]) || FORMULA_LIMITS[key].usual).minimums,
    rows: asRecords(rows).map(parseRating),
    leaders: asRecords(leaders).map((leader) => ({
      employeeId: asText(leader.employeeId),
      name: asText(leader.name),
      cityTitle: asText(leader.cityTitle),
      ...parseGrade(leader),
    })),
  };
}

/**
 * An unavailable component gives null even if it carries a score, so too little data is never
 * ranked as a low result.
 */
export function tmbMetricVal(rating: EmployeeRatingV2 | undefined, metric: RankMetric): number | null {
  if (metric === "score") return rating?.score ?? null;
  const component = rating?.components[metric];
  return component?.available ? component.score : null;
}

/** Best first, equals by name. */
export function rankPeople(people: readonly RosterEmployee[], rows: readonly EmployeeRatingV2[], metric: RankMetric) {
  // If two rows name the same person, the later one wins.
  const ratings = new Map(rows.map((row) => [row.employeeId, row]));
  // The list is led by `people`: a rating for somebody not among them is dropped, and a person
  // without one stays. A null value sorts as -1, below a real 0.
  const entrants = people
    .map((employee): Entrant => {
      const rating = ratings.get(employee.id);
      return { employee, rating, value: tmbMetricVal(rating, metric), place: 0 };
    })
    .sort(
      (one, other) =>
        (other.value ?? -1) - (one.value ?? -1) || one.employee.full_name.localeCompare(other.employee.full_name, "ru"),
    );
  // Splits the sorted list into three groups without reordering it. Only eligible people get
  // places, counted without gaps, so equals still take different ones. `best` is taken before the
  // split: with a provisional 90 and eligible 80 and 70, the places are 1 for 80 and 2 for 70, and
  // the bars are measured against 90.
  return {
    ranked: entrants
      .filter(({ rating }) => rating?.eligible)
      .map((entrant, index) => ({ ...entrant, place: index + 1 })),
    provisional: entrants.filter(({ rating }) => rating && !rating.eligible),
    unrated: entrants.filter(({ rating }) => !rating),
    best: entrants[0]?.value ?? 0,
  };
}
