// What a refused closing still waits for: these fields are marked until they are filled.
import type { WorkdayRow } from "../../../contracts/workday";
import { type IncompleteRow, REQUIRED_SHIFT_FIELDS } from "./commit-rules";

/** The labels of the fields, by row. An end that the closing can propose is not among them. */
let asked: ReadonlyMap<string, readonly string[]> = new Map();

export function askForRows(rows: readonly IncompleteRow[]): void {
  asked = new Map(rows.map(({ id, missing }) => [id, missing]));
}

export function isAskedFor({ id }: Pick<WorkdayRow, "id">): boolean {
  return asked.has(id);
}

export function isLacking(row: WorkdayRow, field: string): boolean {
  const labels = asked.get(row.id) ?? [];
  return REQUIRED_SHIFT_FIELDS.some(([name, label]) => name === field && labels.includes(label) && !row[name].trim());
}

/** The next other row that waits for something, after the given one and round again. */
export function nextAskedRow(rows: readonly WorkdayRow[], after: string): WorkdayRow | undefined {
  const place = rows.findIndex(({ id }) => id === after);
  const others = [...rows.slice(place + 1), ...rows.slice(0, Math.max(place, 0))];
  return others.find((row) => REQUIRED_SHIFT_FIELDS.some(([name]) => isLacking(row, name)));
}
