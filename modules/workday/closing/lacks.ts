// What a refused closing still waits for: these fields are marked until they are filled.
import type { WorkdayRow } from "../../../contracts/workday";
import { REQUIRED_SHIFT_FIELDS } from "./commit-rules";

type RequiredField = (typeof REQUIRED_SHIFT_FIELDS)[number][0];

let askedRows: ReadonlySet<string> = new Set();

export function askForRows(rows: readonly { id: string }[]): void {
  askedRows = new Set(rows.map(({ id }) => id));
}

export function isAskedFor({ id }: Pick<WorkdayRow, "id">): boolean {
  return askedRows.has(id);
}

export function isLacking(row: WorkdayRow, field: string): boolean {
  return (
    isAskedFor(row) && REQUIRED_SHIFT_FIELDS.some(([name]) => name === field && !row[name as RequiredField].trim())
  );
}

/** The next other row that waits for something, after the given one and round again. */
export function nextAskedRow(rows: readonly WorkdayRow[], after: string): WorkdayRow | undefined {
  const place = rows.findIndex(({ id }) => id === after);
  const others = [...rows.slice(place + 1), ...rows.slice(0, Math.max(place, 0))];
  return others.find((row) => REQUIRED_SHIFT_FIELDS.some(([name]) => isLacking(row, name)));
}
