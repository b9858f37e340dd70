/*
 * Reads the ratings of one city and month into the state, keyed by employee, and repaints the
 * today route when something visible has changed. The shared read decides whether a call joins a
 * request, reuses fresh data or starts `read`. The meta record carries progress and failure back
 * to it, so it has to be kept in step with the ratings.
 */
import type { EmployeeRating } from "../../../contracts/workday-reads";
import { withQuery } from "../../../lib/net/api";
import { asRecords, asText, errorMessage } from "../../../lib/parse";
import { requestJson } from "../controller/requests";
import { acceptedReply, FRESH_READ, type ReadTools } from "./read-tools";
import { createSharedRead, type ReadTurn } from "./shared-read";

const FAILED = "Рейтинг временно недоступен";

/** What the cards show of the ratings: a quiet refresh that changes none of it must not disturb typing. */
function shown(ratings: Readonly<Record<string, EmployeeRating>>): string {
  // Sorted by id, so a different order of rows in the reply doesn't count as a change.
  const byId = Object.entries(ratings).sort(([a], [b]) => a.localeCompare(b));
  return JSON.stringify(byId.map(([id, row]) => [id, row.score, row.grade, row.gradeLabel, row.confidenceLabel]));
}

/** The employees' ratings in the month of the business date. */
export function createRatingsRead({ context, denied, repaint }: ReadTools) {
  async function read({ current, retained }: ReadTurn): Promise<boolean> {
    const { state } = context;
    const city = context.host.city.code();
    // "2031-05-17" gives "2031-05". An empty or shorter date fails the length check before the
    // state is touched.
    const month = state.date.slice(0, 7);
    if (!city || month.length !== 7) return false;
    const key = `${city}|${month}`;
    // Taken before the ratings are cleared, so clearing them and loading the same values again
    // causes no repaint.
    const shownBefore = shown(state.workdayEmployeeRatings);
    if (!retained) state.workdayEmployeeRatings = {};
    // Must be set before the first await: the shared read notes this very object as the meta of
    // the running request and joins later calls only while it is still in place.
    state.workdayEmployeeRatingMeta = { key, loading: true, error: "" };
    try {
      const url = withQuery("/api/ratings/employees", { city, month, previous: "0" });
      const answer = await requestJson(context, url, FRESH_READ);
      if (!current() || denied(answer)) return false;
      const { rows, ruleVersion } = acceptedReply(answer, FAILED);
      // Rows without an employee id are dropped; of two rows with the same id the later one wins.
      const rated = asRecords(rows).filter((row) => asText(row.employeeId));
      state.workdayEmployeeRatings = Object.fromEntries(rated.map((row) => [asText(row.employeeId), row]));
      state.workdayEmployeeRatingMeta = { key, loading: false, error: "", ruleVersion, loadedAt: context.now() };
    } catch (error) {
      // A failure that has been overtaken must not wipe what a newer read has written.
      if (!current()) return false;
      state.workdayEmployeeRatings = {};
      state.workdayEmployeeRatingMeta = { key, loading: false, error: errorMessage(error, FAILED) };
    }
    if (state.route === "today" && shown(state.workdayEmployeeRatings) !== shownBefore) repaint();
    return !state.workdayEmployeeRatingMeta.error;
  }

  return createSharedRead(context, {
    meta: () => context.state.workdayEmployeeRatingMeta,
    data: () => [context.state.workdayEmployeeRatings],
    read,
  });
}
