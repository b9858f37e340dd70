/*
 * Adds the names below to the global `Globals` interface by way of `Planned`; these are types
 * only, and nothing here runs.
 */
import type { Planned } from "../../contracts/planned";

type Names =
  | "hireSwitchKind"
  | "hireToggleKind"
  | "loadInterviews"
  | "loadLeads"
  | "openInterviewDialog"
  | "closeInterviewDialog"
  | "openLeadDialog"
  | "renderInterviewsBeta"
  | "handleInterviewAction"
  | "renderLeads"
  | "renderLeadsBeta"
  | "handleLeadAction"
  | "sendLeadStatus";

declare global {
  interface Globals extends Planned<Names> {}
}
