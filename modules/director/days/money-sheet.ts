import type { DirectorMoneyGrid } from "../../../contracts/director";

export interface CityTakings {
  title: string;
  val: number;
}

function cellText(cell: string | number | undefined): string {
  return String(cell ?? "").trim();
}

/** A day's cities by the shared money sheet, largest first. A date's row belongs to the nearest head row above it. */
export function dirbDayCities(grid: DirectorMoneyGrid["grid"], date: string): CityTakings[] {
  const written = date.split("-").reverse().join(".");
  let head: (typeof grid)[number] | undefined;
  for (const row of grid) {
    if (cellText(row[0]).toLowerCase() === "дата") head = row;
    if (!head || cellText(row[0]) !== written) continue;
    // The last column is the day's total.
    return head
      .map((title, column) => ({ title: cellText(title), val: Number(row[column]) }))
      .slice(1, -1)
      .filter(({ val }) => val > 0)
      .sort((one, other) => other.val - one.val);
  }
  return [];
}
