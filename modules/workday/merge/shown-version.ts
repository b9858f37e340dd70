// An edit is built on the server's version that the screen showed last. Beside that one can tell what has been typed here
// from what others have changed since, and only where both did so does a person have to choose.
import type { ShiftContent, WorkdayRow } from "../../../contracts/workday";
import { isMoneyText, parseMoney } from "../../../lib/domain/money";
import { everyFieldOf } from "../../../lib/every-field";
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

/** Of each sum of its takings the latest, the present one last. */
const shownVersions = new WeakMap<WorkdayRow, Shown[]>();

export function noteShown(row: WorkdayRow, version: Shown): void {
  const { _revision, _checkCount, _checkTotal } = version;
  const shown = { ...contentOf(version), _revision, _checkCount, _checkTotal };
  const others = shownVersions.get(row)?.filter(({ revenue }) => parseMoney(revenue) !== parseMoney(shown.revenue));
  shownVersions.set(row, [...(others ?? []), shown]);
}

/** A shift takes these from the day's plan when it gets its person. */
const PLANNED = ["location", "plan", "trainee", "trainee_employee_id"] as const;

/**
 * Lays them under the row and what it has sent, wherever these are still the same. Otherwise the row's next save would put back
 * what it showed before.
 */
export function takePlanned(row: ShiftContent, sent: readonly ShiftContent[], server: Partial<ShiftContent>): void {
  for (const field of PLANNED) {
    const value = server[field];
    if (value === undefined || sent.some((content) => content[field] !== row[field])) continue;
    for (const version of [row, ...sent]) version[field] = value;
  }
}

export function forgetShown(row: WorkdayRow): void {
  shownVersions.delete(row);
}

/**
 * A field may still show an earlier sum: with the caret it keeps its text, and while somebody types nothing else is painted. What is
 * typed over that sum is built on its version, so that the card asks about the checks that have come since.
 */
export function buildOnSeen(row: WorkdayRow, takings: number): void {
  const seen = shownVersions.get(row)?.find(({ revenue }) => parseMoney(revenue) === takings);
  if (!seen) return;
  row._revision = seen._revision;
  noteShown(row, seen);
}

/** Nothing for a new row, or when the version is not known any more. */
export function shownVersion(row: WorkdayRow): Shown | undefined {
  const shown = shownVersions.get(row)?.at(-1);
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
  const [field] = part;
  // Takings that checks have raised here differ, too, from what a field with the caret still shows.
  if (field === "revenue" || field === "bonus") return moneyClaims(row)[field];
  const marked: Partial<Record<Part[0], boolean>> = {
    status: row._levelTouched,
    employee_id: row._identityEditPending !== undefined,
    trainee_employee_id: row._traineeEditPending,
    referral_enabled: row._referralSelectionPending,
    routePoints: hasLocalRouteDraft(row),
  };
  return marked[field] === true || storedForm(row, part) !== storedForm(shown, part);
}

/**
 * 3 500 ₽ were typed over checks of 2 000 ₽, and before they have arrived, checks of 1 500 ₽ come. Now the server has 3 500 ₽, too,
 * but nobody has said that it is the same money.
 */
export function hasChecksSinceTyped(row: WorkdayRow, server: WorkdayRow): boolean {
  const shown = shownVersion(row);
  return !!shown && row._dirtyMoney?.revenue === true && server._checkTotal > shown._checkTotal;
}

/** `news`: what others have changed and nobody has touched here. `collisions`: the parts that both have changed. */
export function compareChanges(row: WorkdayRow, server: WorkdayRow) {
  const shown = shownVersion(row);
  if (!shown) return undefined;
  const isAsked = (part: Part) => part[0] === "revenue" && hasChecksSinceTyped(row, server);
  const differs = (part: Part) => isAsked(part) || storedForm(row, part) !== storedForm(server, part);
  // An own save whose answer was lost is nobody else's change, and what was typed after it stands.
  const known = [shown, ...(row._unansweredSaves ?? []).map(({ content }) => content)];
  const isKnown = (part: Part) => known.some((one) => storedForm(one, part) === storedForm(server, part));
  // Of a start, a point or a level that a first check has filled in, nobody has decided anything yet.
  const isOnlyFilledIn = (part: Part) => server._filledByCheck?.includes(part[0]) && isTyped(row, shown, part);
  const moved = PARTS.filter((part) => isAsked(part) || !(isKnown(part) || isOnlyFilledIn(part)));
  // What was typed for one person must not go to another unasked.
  const isOthersNow = moved.some((part) => part[0] === "employee_id" && differs(part));
  const collisions = moved.filter((part) => isOthersNow || (isTyped(row, shown, part) && differs(part)));
  const followed = moved.filter((part) => !collisions.includes(part)).flat();
  const content = contentOf(server);
  const news: Partial<ShiftContent> = Object.fromEntries(followed.map((field) => [field, content[field]]));
  return { news, collisions: collisions.map(([first]) => first) };
}
