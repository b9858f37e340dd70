// Whom the filters leave, and in which order.
import type { RosterEmployee } from "../../../contracts/team";
import { matchesSearch } from "../../../lib/screen/list-search";
import { EMP_LEVEL_SCALE, levelLabel, tmbTenureDays } from "../format";

/**
 * Narrows the roster by status, level and search, and puts people in order. withStatus and
 * withLevel hand back the same array for "all" and otherwise keep exact matches of the code;
 * narrowed runs both and then the search, while withPhones runs both without it. sorted is a
 * separate step for the caller. None of them changes the array it is given.
 */
const TMB_STATUS_ORDER: readonly string[] = ["active", "intern", "candidate", "paused", "fired"];

export interface Filters {
  /** A code, or "all". */
  status: string;
  /**
   * A level code, or "all". An empty string is not "all": it picks people without a level.
   */
  level: string;
  query: string;
}

type People = readonly RosterEmployee[];

export function withStatus(people: People, status: string): People {
  return status === "all" ? people : people.filter((person) => person.status === status);
}

export function withLevel(people: People, level: string): People {
  return level === "all" ? people : people.filter((person) => person.level_code === level);
}

export function narrowed(people: People, { status, level, query }: Filters): People {
  // Both the code and its label are searched, so a level is found by either.
  return withLevel(withStatus(people, status), level).filter(({ full_name, phone, telegram, level_code }) =>
    matchesSearch(query, [full_name, phone, telegram, level_code, levelLabel(level_code)]),
  );
}

/** The call list of one level; the search does not narrow it. */
export function withPhones(people: People, { status, level }: Filters): People {
  // With no level chosen the list is empty, even when a status is.
  return level === "all" ? [] : withLevel(withStatus(people, status), level).filter(({ phone }) => phone);
}

/** By status first, whatever the sort. */
export function sorted(people: People, sort: string, today: string): People {
  // "active" gives 1 and "fired" 5. An unknown status gives 0, which becomes 99 and goes last.
  const statusPlace = ({ status }: RosterEmployee) => TMB_STATUS_ORDER.indexOf(status) + 1 || 99;
  function sortPlace({ level_code, hired_at }: RosterEmployee): number {
    // Negated, so the end of the scale comes first; a level outside the scale gives 1 and follows
    // them all.
    if (sort === "level") return -EMP_LEVEL_SCALE.indexOf(level_code);
    // The shortest tenure comes first, and people whose tenure is unknown come last. Other sorts
    // give 0 and leave the order to the name.
    return sort === "new" ? (tmbTenureDays(hired_at, today) ?? Number.MAX_SAFE_INTEGER) : 0;
  }
  // A difference of 0 is falsy, so a tie passes on to the next key.
  return people.toSorted(
    (one, other) =>
      statusPlace(one) - statusPlace(other) ||
      sortPlace(one) - sortPlace(other) ||
      one.full_name.localeCompare(other.full_name, "ru"),
  );
}
