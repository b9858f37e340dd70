import type { Hiring, Part } from "./context";
import { createLeads } from "./leads";
import { createSegment } from "./segment";

/** The parts, and the names that `screen.ts` offers to other areas. */
export function createParts(hiring: Hiring, switchTo: (route: string) => void) {
  const leads = createLeads(hiring);
  const parts: Part[] = [createSegment(hiring, switchTo), leads.part];
  const offered = { openLeadDialog: leads.openLeadDialog };
  return { parts, offered };
}
