import type { Home, Part } from "../context";

export function createBoard(_home: Home, _paceHtml: NonNullable<Part["cityPaceHtml"]>): Part {
  return { presentation: "board" };
}
