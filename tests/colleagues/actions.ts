// What each colleague may do next. An action goes by clicks and keys alone, and says what it means before its last press.
import type { Action } from "./actions/hands";
import { OFFICE, REGIONAL } from "./actions/office";
import { OWNER } from "./actions/owner";
import { PHOTOGRAPHER } from "./actions/photographer";
import { RECRUITER } from "./actions/recruiter";
import { openClosedDay, WORKDAY } from "./actions/workday";

export const ACTIONS: Record<string, Record<string, Action>> = {
  manager: { ...WORKDAY, ...OFFICE },
  regional: { ...WORKDAY, ...OFFICE, ...REGIONAL },
  recruiter: RECRUITER,
  photographer: PHOTOGRAPHER,
  photographer2: PHOTOGRAPHER,
  owner: { ...OWNER, "opens the closed day": openClosedDay },
};
