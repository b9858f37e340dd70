// An edit is built on the server's version that the screen showed last. Beside that one can tell what has been typed here
// from what others have changed since, and only where both did so does a person have to choose.
import type { ShiftContent, WorkdayRow } from "../../../contracts/workday";
import { isMoneyText, parseMoney } from "../../../lib/domain/money";
import { everyFieldOf } from "../../../lib/every-field";
import { isMovedByChecks } from "../added-checks";
import { hasLocalRouteDraft, moneyClaims } from "../row-codec/compare";
import { contentOf } from "../row-codec/read-row";
import { clampTime24 } from "../row-codec/time-text";

type Shown = ShiftContent & Pick<WorkdayRow, "_revision" | "_checkCount" | "_checkTotal">;

/** Fields that only make sense together. */
const PARTS = everyFieldOf<ShiftContent>()([
  ["employee_id", "employee"],
  ["phone"],
  ["telegram"],
  ["status"],
  ["location"],
  ["camera"],
  ["category"],
  ["startedAt"],
  ["endedAt"],
  ["trainee_employee_id", "trainee"],
  ["referral_enabled", "referrer_employee_id", "referrer_name"],
  ["routePoints"],
  ["plan"],
  ["bonus"],
  ["revenue"],
]);

type Part = (typeof PARTS)[number];

const shownVersions = new WeakMap<WorkdayRow, Shown>();

export function noteShown(row: WorkdayRow, version: Shown): void {
  const { _revision, _checkCount, _checkTotal } = version;
  shownVersions.set(row, { ...contentOf(version), _revision, _checkCount, _checkTotal });
}

export function forgetShown(row: WorkdayRow): void {
  shownVersions.delete(row);
}

/** Nothing for a new row, or when the version is not known any more. */
export function shownVersion(row: WorkdayRow): Shown | undefined {
  const shown = shownVersions.get(row);
  return row.savedId !== null && shown?._revision === row._revision ? shown : undefined;
}

function storedForm(version: ShiftContent, [first]: Part): unknown {
  const value = version[first];
  if (first === "employee_id") return value || version.employee.trim();
  if (first === "trainee_employee_id") return value || version.trainee.trim();
  if (first === "referral_enabled") return value && version.referrer_employee_id;
  if (first === "routePoints") return JSON.stringify(value);
  if (first === "startedAt" || first === "endedAt") return clampTime24(version[first]);
  if (first === "plan" || first === "bonus" || first === "revenue") {
    return isMoneyText(version[first]) ? parseMoney(version[first]) : value;
  }
  return version[first].trim();
}

/** Also what was typed anew as it had been, or is not finished yet. */
function isTyped(row: WorkdayRow, shown: Shown, part: Part): boolean {
  const marked: Partial<Record<Part[0], boolean>> = {
    ...moneyClaims(row),
    status: row._levelTouched,
    employee_id: row._identityEditPending !== undefined,
    trainee_employee_id: row._traineeEditPending,
    referral_enabled: row._referralSelectionPending,
    routePoints: hasLocalRouteDraft(row),
  };
  return marked[part[0]] === true || storedForm(row, part) !== storedForm(shown, part);
}

/** `news`: what others have changed and nobody has touched here. `collisions`: the parts that both have changed. */
export function compareChanges(row: WorkdayRow, server: WorkdayRow) {
  const shown = shownVersion(row);
  if (!shown) return undefined;
  const differs = (part: Part) => storedForm(row, part) !== storedForm(server, part);
  // An own save whose answer was lost is nobody else's change, and what was typed after it stands.
  const known = [shown, ...(row._unansweredSaves ?? []).map(({ content }) => content)];
  const moved = PARTS.filter((part) => !known.some((one) => storedForm(one, part) === storedForm(server, part)));
  // What was typed for one person must not go to another unasked.
  const isOthersNow = moved.some((part) => part[0] === "employee_id" && differs(part));
  const collisions = moved.filter((part) => isOthersNow || (isTyped(row, shown, part) && differs(part)));
  const followed = moved.filter((part) => !collisions.includes(part)).flat();
  const content = contentOf(server);
  const news: Partial<ShiftContent> = Object.fromEntries(followed.map((field) => [field, content[field]]));
  return { news, collisions: collisions.map(([first]) => first) };
}

export interface TakingsQuestion {
  server: WorkdayRow;
  /** What has come since, when checks alone have moved the server's sum. */
  checks?: { count: number; amount: number };
}

/** For a row in conflict over nothing but its takings. */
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
