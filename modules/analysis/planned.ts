/*
 * Types alone, with nothing to run: each name in the union is added to the global `Globals`
 * through `Planned`, so a new one must be listed here.
 */
import type { Planned } from "../../contracts/planned";

type Names =
  | "renderOverview"
  | "analysisNum"
  | "analysisHours"
  | "loadAnalysis"
  | "loadCashPaceAnalysis"
  | "loadPoints"
  | "loadStaffAnalysis"
  | "renderAnalysisBetaLab"
  | "renderCashPacePage"
  | "renderPointsBeta"
  | "renderStaffBeta"
  | "ajFlashRow"
  | "aj2HandleClick"
  | "analysisBetaLabRouteActive"
  | "analysisBetaAnyRouteActive"
  | "renderAnalysisBetaActive"
  | "pbToggleMap"
  | "pbStartBind"
  | "pbGotoPoint";

declare global {
  interface Globals extends Planned<Names> {}
}
