// Readiness is never remembered: it is proven each time from what the device really holds.
import type { SectionProof, WorksetStep } from "../../../contracts/workset";
import { ownUrl, sortedPath } from "../../../lib/net/request";
import { asRecord, asText, isRecord } from "../../../lib/parse";
import { type Fields, has, isText } from "../reads/shapes";
import type { WorksetContext } from "./context";
import { hiringPages } from "./hiring-pages";
import { keptTaskView } from "./keepers";
import { endOf, identityEnd, isAlive, type Lifetime, snapshotOf } from "./kept-rows";

/**
 * An array this long may have been cut when it was stored, so mayBeCut treats it as unproven.
 */
const PROJECTION_ROWS = 300;

interface Copy extends Lifetime {
  value: unknown;
  selectedForOfflineUI?: boolean;
}

/**
 * Checks by step id that a reply really belongs to the step. Ids without an entry, such as sources
 * or shifts, pass, because only an explicit false rejects.
 */
const SHAPES: Readonly<Record<string, (value: Fields, context: WorksetContext) => boolean>> = {
  day: (value) => Array.isArray(value.days),
  checks: (value, { date }) => value.date === date && Array.isArray(value.checks),
  workday: (value, { city, date }) => value.city === city && value.date === date && Array.isArray(value.shifts),
  plan: (value, { city, date }) => value.city === city && value.businessDate === date,
  team: (value) => Array.isArray(value.employees),
  points: (value, { city }) => value.city === city && Array.isArray(value.points),
  tasks: (value) => Array.isArray(value.tasks),
  slots: (value, { city, week, profile }) =>
    value.offlineWriteProtocol === 1 &&
    value.city === city &&
    value.weekStart === week &&
    asText(value.employeeId) === asText(profile.employee_id) &&
    has(value, "openSlots mine", Array.isArray),
};

/**
 * Finds the copy through whichever store serves the step's kind. The hiring and shift kinds fall
 * through to the snapshot rows at the end.
 */
async function keptCopy({ kind, path }: WorksetStep, context: WorksetContext): Promise<Copy | null | undefined> {
  if (kind === "tasks") return keptTaskView(path);
  if (kind === "scoped") {
    const entry = await globalThis.TarkelOfflineReads?.getSavedEntry(path);
    return entry && { savedAt: entry.savedAt, value: entry.data };
  }
  if (kind === "operation") {
    const url = ownUrl(path);
    const rows = await globalThis.TarkelOfflineOperations?.snapshots();
    // Rows are matched by the sorted form of the path, so the order of the step's query parameters
    // does not matter.
    return rows?.find((row) => url && row.path === sortedPath(url) && row.personalScope === context.scope);
  }
  const leaseEnd = await identityEnd(context);
  const row = await snapshotOf(path, context);
  if (!leaseEnd || !row || (kind === "hiring" && row.personalScope !== context.scope)) return null;
  // The copy may not outlive the proof of the person: an identity ending in one hour limits a
  // reply that has ten left.
  return { savedAt: row.savedAt, expiresAt: Math.min(leaseEnd, endOf(row)), value: row.payload };
}

/**
 * Searches nested arrays and objects too. Exactly 300 rows already count as possibly cut, since a
 * full list of 300 looks the same; 299 do not.
 */
function mayBeCut(value: unknown): boolean {
  if (Array.isArray(value)) return value.length >= PROJECTION_ROWS || value.some(mayBeCut);
  return Object.values(asRecord(value)).some(mayBeCut);
}

function completeness(step: WorksetStep, value: Fields, copy: Copy): Pick<SectionProof, "count" | "partial"> {
  if (step.kind === "tasks" && Array.isArray(value.tasks)) {
    const count = value.tasks.length;
    // Only an explicit false says that the offline screen shows another snapshot; a missing flag
    // changes nothing.
    if (copy.selectedForOfflineUI === false) {
      return {
        count,
        partial:
          "Список сохранён, но офлайн-экран выбрал другой снимок. Откройте задачи выбранного города с интернетом",
      };
    }
    // Reaching the cap is enough: with a cap of 500, 500 tasks are partial and 499 are not.
    const isCapped = step.cap !== undefined && count >= step.cap;
    return {
      count,
      partial: isCapped ? `Сохранены последние ${step.cap} задач; сервер не подтверждает полноту списка` : "",
    };
  }
  // Points carry their own truncation flag, so they return before the row guess below, and a city
  // with 450 points can still be ready.
  if (step.id === "points" && Array.isArray(value.points)) {
    const count = value.points.length;
    return { count, partial: value.offlineTruncated ? `Сохранено ${count} из ${value.totalCount} точек` : "" };
  }
  const isCut = step.kind === "scoped" && mayBeCut(value);
  return { count: null, partial: isCut ? "Сохранённый просмотр ограничен 300 строками; полнота не подтверждена" : "" };
}

/** Null when no fresh copy is kept. A copy that was itself answered from the device proves nothing. */
export async function saved(step: WorksetStep, context: WorksetContext): Promise<SectionProof | null> {
  // Paged lists have their own proof, which checks age, owner and completeness across all their
  // pages.
  if (step.kind === "hrprep") return hiringPages(step, context);
  const copy = await keptCopy(step, context);
  const value = copy?.value;
  if (!copy || !isAlive(copy) || !context.isCurrent() || !isRecord(value)) return null;
  if (value.ok === false || "offlineSavedAt" in value) return null;
  // The city is compared only when the reply names one as text, so replies without a city are left
  // to the shape check.
  if ((isText(value.city) && value.city.toLowerCase() !== context.city) || SHAPES[step.id]?.(value, context) === false)
    return null;
  return { savedAt: copy.savedAt, expiresAt: endOf(copy), ...completeness(step, value, copy) };
}
