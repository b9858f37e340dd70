// How typed takings and checks meet on the page. Whether a typed total holds a check, only a person can say. The server knows of which
// nobody has said so yet, and the card asks. For a total that has not left this page, the page compares what its person saw.
import type { WorkdayRow } from "../../contracts/workday";
import { isMovedByChecks } from "../../lib/domain/checks";
import { parseMoney } from "../../lib/domain/money";
import { globals } from "../../lib/globals";
import { type ShiftQuestion, takingsQuestion } from "../../lib/screen/shift-question";
import { compareChanges, shownVersion } from "./merge/shown-version";

/** What the card asks of takings that the server has. Nothing while an answer, or another total, is on its way. */
export function questionOf(row: WorkdayRow): ShiftQuestion | undefined {
  if (row._dirtyMoney?.revenue) return undefined;
  const { _checkTotal: checkTotal, _checksInQuestion: checks } = row;
  return takingsQuestion({ revenue: parseMoney(row.revenue), checkTotal, checks }, globals.formatMoney);
}

/** Whoever sends the takings as they stand says that they are right, and the server has not heard it yet. */
export function hasYetToAgree(row: WorkdayRow, server: WorkdayRow): boolean {
  return row._dirtyMoney?.revenue === true && server._checksInQuestion !== undefined;
}

export interface TakingsQuestion {
  server: WorkdayRow;
  /** What has come since, when checks alone have moved the server's sum. */
  checks?: { count: number; amount: number };
}

/** For a row in conflict over nothing but its takings: they were typed here while checks came, or a colleague typed others. */
export function takingsInQuestion(row: WorkdayRow): TakingsQuestion | undefined {
  const [server, shown] = [row._serverConflict, shownVersion(row)];
  if (!server || !shown || compareChanges(row, server)?.collisions.join() !== "revenue") return undefined;
  const checks = {
    count: server._checkCount - shown._checkCount,
    amount: server._checkTotal - shown._checkTotal,
  };
  // Under the checks may lie an own sum whose answer was lost.
  const known = [shown, ...(row._unansweredSaves ?? []).map(({ content }) => content)];
  const now = { takings: parseMoney(server.revenue), checks: server._checkTotal };
  const isTheirs = known.some(({ revenue }) =>
    isMovedByChecks({ takings: parseMoney(revenue), checks: shown._checkTotal }, now),
  );
  return { server, checks: isTheirs && checks.amount !== 0 ? checks : undefined };
}
