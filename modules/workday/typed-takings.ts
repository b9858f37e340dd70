// How typed takings and checks meet on the page. Whether a typed total holds a check, only a person can say. The server knows of which
// nobody has said so yet, and the card asks. For a total that has not left this page, the page compares what its person saw.
import type { WorkdayRow } from "../../contracts/workday";
import type { ChecksInQuestion } from "../../contracts/workday-api";
import { isMovedByChecks } from "../../lib/domain/checks";
import { parseMoney } from "../../lib/domain/money";
import { compareChanges, shownVersion } from "./merge/shown-version";

/** Why takings go down once somebody has said so. */
export const WERE_IN_TYPED = "Чеки уже были во введённом сборе";
const CHECKS_CORRECTED = "Чеки исправили после ввода сбора";

/** What the card asks of takings that the server has. Nothing while an answer, or another total, is on its way. */
export function checksInQuestion(row: WorkdayRow): ChecksInQuestion | undefined {
  return row._dirtyMoney?.revenue ? undefined : row._checksInQuestion;
}

/**
 * Checks that were taken after the total was typed have been added to it. That is right, unless they had been counted before they
 * were punched, so nobody has to answer at once: the closing asks for all cards together.
 */
export function isOnlyAdded({ late, corrected }: ChecksInQuestion): boolean {
  return late.count === 0 && corrected.before === corrected.now;
}

export function whyLower({ _checksInQuestion: question }: WorkdayRow): string {
  return question?.added.count ? WERE_IN_TYPED : CHECKS_CORRECTED;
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
