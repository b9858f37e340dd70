import type { Part, Summary } from "../context";
import type { Cells } from "../table/columns";

export function createCards(_summary: Summary, _cells: Cells): Part {
  return {};
}
