/*
 * Builds the parts of the hiring screen around one shared `hiring` context and gathers the
 * functions offered outside it. Leads and interviews are made ahead of the list, because each
 * yields both a part and something to offer.
 */
import { attendancePlace } from "./attendance/place";
import type { Hiring, Part } from "./context";
import { createInterviews } from "./interviews";
import { createLeads } from "./leads";
import { createRecruiting } from "./recruiting/part";
import { createReminders } from "./reminders";
import { createSegment } from "./segment";
import { createStages } from "./stages/part";

/** The parts, and the names that `screen.ts` offers to other areas. */
export function createParts(hiring: Hiring, switchTo: (route: string) => void) {
  const leads = createLeads(hiring);
  const interviews = createInterviews(hiring);
  const parts: Part[] = [
    createSegment(hiring, switchTo),
    attendancePlace,
    leads.part,
    interviews.part,
    createReminders(hiring),
    createRecruiting(hiring),
    createStages(hiring),
  ];
  // The spread comes last, so a name also present in `interviews.offered` would win.
  const offered = { openLeadDialog: leads.openLeadDialog, ...interviews.offered };
  return { parts, offered };
}
