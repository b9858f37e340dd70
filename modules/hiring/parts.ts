import { attendancePlace } from "./attendance/place";
import type { Hiring, Part } from "./context";
import { createInterviews } from "./interviews";
import { createLeads } from "./leads";
import { createReminders } from "./reminders";
import { createSegment } from "./segment";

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
  ];
  const offered = { openLeadDialog: leads.openLeadDialog, ...interviews.offered };
  return { parts, offered };
}
