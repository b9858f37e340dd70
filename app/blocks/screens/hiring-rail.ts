/*
 * Feeds the leads rail from `globals.state`, read afresh on each call; `_leadsData` passes
 * `leadCounts` and `stuckLeads` on as `counts` and `stuck`.
 */
import { globals } from "../../../lib/globals";
import { LEADS_BLOCKS, type LeadsData } from "../../rails/leads";
import { registerRail } from "../../rails/markup";
import { exposeUntyped } from "../untyped";

function _leadsData(): LeadsData {
  const { leads, leadCounts, stuckLeads } = globals.state;
  return { leads, counts: leadCounts, stuck: stuckLeads };
}

export function startHiringRail(): void {
  exposeUntyped({ LEADS_BLOCKS, _leadsData, ...registerRail("leads", "Блоки лидов", LEADS_BLOCKS, _leadsData) });
}
