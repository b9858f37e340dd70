import type { Hiring, Part } from "./context";
import { createSegment } from "./segment";

/** The parts, and the names that `screen.ts` offers to other areas. */
export function createParts(hiring: Hiring, switchTo: (route: string) => void) {
  const parts: Part[] = [createSegment(hiring, switchTo)];
  const offered = {};
  return { parts, offered };
}
