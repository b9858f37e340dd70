// Scores as they stood on a closed day: one per person, role and day, never computed again.
import type { RatingFormula, RatingSnapshot } from "../../contracts/rating";
import { addDaysIso } from "../../lib/domain/dates";
import type { DueWork } from "../ground/due-work";
import { cityRecords } from "../ground/records";
import type { City, World } from "../ground/world";
import { daysOpened } from "../workday/days";
import { FIRST_FORMULA } from "./formula";
import { type Rating, ratingsOf } from "./ratings";

/**
 * The records of a city lie in one list, so each must say whose it is.
 */
interface Frozen extends RatingSnapshot {
  employeeId: string;
}

/**
 * Weekly steps back from the seed's today. Their order does not matter, as `historyOf` sorts what
 * it returns.
 */
const SEEDED_DAYS_BACK = [42, 35, 28, 21, 14, 7];
const LONGEST_HISTORY = 24;

/**
 * A snapshot of 2024-05-17 covers 2024-05-01 to 2024-05-17, so scores start afresh with each
 * month. A leader who is also rated as a photographer gets two records, told apart by `role_key`.
 */
function frozenOn(city: City, date: string, formula?: RatingFormula): Frozen[] {
  const from = `${date.slice(0, 7)}-01`;
  const ratings = ratingsOf(city, { from, to: date }, formula);
  const shared = { snapshot_date: date, period_from: from, period_to: date, basisLabel: ratings.formula.version };
  const frozen = ({ employeeId, score }: Rating, role_key: string) => ({ ...shared, employeeId, score, role_key });
  const leaders = ratings.leader ? [frozen(ratings.leader, "city_leader")] : [];
  return [...ratings.rows.map((row) => frozen(row, "photographer")), ...leaders];
}

/**
 * The seeded past is scored by the first formula, whichever one is active.
 */
const snapshotsOf = cityRecords("rating.snapshots", (city) =>
  SEEDED_DAYS_BACK.flatMap((days) => frozenOn(city, addDaysIso(city.seed.today, -days), FIRST_FORMULA)),
);

const keyOf = ({ employeeId, role_key, snapshot_date }: Frozen) => `${employeeId} ${role_key} ${snapshot_date}`;

/**
 * What is already stored wins, so a score once frozen is not overwritten. The new records are
 * compared with the stored ones and not with each other: the caller must not pass the same key
 * twice.
 */
function addMissing(city: City, snapshots: readonly Frozen[]): number {
  const known = new Set(snapshotsOf(city).map(keyOf));
  const fresh = snapshots.filter((snapshot) => !known.has(keyOf(snapshot)));
  snapshotsOf(city).push(...fresh);
  return fresh.length;
}

/** Freezes the month up to the date, and answers how many records are new. */
export function takeSnapshot(city: City, date: string): number {
  return addMissing(city, frozenOn(city, date));
}

/** Newest first, up to the date. */
export function historyOf(city: City, id: string, until: string): RatingSnapshot[] {
  // `filter` makes a new array, so the sort leaves the stored order alone. ISO dates compare
  // correctly as text.
  return snapshotsOf(city)
    .filter(({ employeeId, snapshot_date }) => employeeId === id && snapshot_date <= until)
    .sort((one, other) => other.snapshot_date.localeCompare(one.snapshot_date))
    .slice(0, LONGEST_HISTORY);
}

/** For a merge, before the shifts are moved. On a day that both cards have, the main card's score stays. */
export function moveSnapshots(world: World, fromId: string, toId: string): void {
  for (const city of world.cities.filter(({ employees }) => employees.some(({ id }) => id === fromId || id === toId))) {
    // Empties the stored list in place and keeps its content in `all`. The other people's records
    // must go back before `addMissing` runs, because it looks in the stored list for the days that
    // the main card already has.
    const all = snapshotsOf(city).splice(0);
    snapshotsOf(city).push(...all.filter(({ employeeId }) => employeeId !== fromId));
    const moved = all.filter(({ employeeId }) => employeeId === fromId);
    addMissing(
      city,
      moved.map((snapshot) => ({ ...snapshot, employeeId: toId })),
    );
  }
}

/**
 * Days that the job has dealt with. Without it each run would rate every closed day again only to
 * find nothing new.
 */
const frozenDates = cityRecords("rating.frozenDates", () => new Set<string>());

export const closedDaySnapshots: DueWork = {
  name: "rating snapshots",
  everyMs: 10 * 60_000,
  run({ world }) {
    for (const city of world.cities) {
      for (const { date, closedWith } of daysOpened(city)) {
        // Days before the seed's today are left to the seeded records. A day that is reopened and
        // closed again keeps its first snapshot.
        if (!closedWith || date < city.seed.today || frozenDates(city).has(date)) continue;
        frozenDates(city).add(date);
        takeSnapshot(city, date);
      }
    }
  },
};
