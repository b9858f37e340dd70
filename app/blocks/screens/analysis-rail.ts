/*
 * Registers the analysis rail with a function that reads `globals.state.analysis` when called, not
 * at start, and publishes its blocks and renderers together.
 */
import { globals } from "../../../lib/globals";
import { ANALYSIS_BLOCKS } from "../../rails/analysis";
import { _anStats, ANALYSIS_RAIL_COL } from "../../rails/analysis-sheet";
import { registerRail } from "../../rails/markup";
import { exposeUntyped } from "../untyped";

export function startAnalysisRail(): void {
  const renderers = registerRail("analysis", "Блоки анализа", ANALYSIS_BLOCKS, () => globals.state.analysis);
  exposeUntyped({ ANALYSIS_BLOCKS, ANALYSIS_RAIL_COL, _anStats, ...renderers });
}
