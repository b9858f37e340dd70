import type { Part, Summary } from "../context";
import type { Cells } from "./columns";

export function createTable(_summary: Summary, _cells: Cells): Part {
  return {};
}
