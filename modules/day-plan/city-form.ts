// The two sums of the city's target as they stand in the form: the draft over the record.
import type { DayPlanEditorState } from "./state";
import { major, parseMoneyInput } from "./values";

export function componentValues({ plan, drafts }: DayPlanEditorState): { team: string; pd: string } {
  const typed = drafts.get("city")?.values ?? {};
  const firstDay = plan?.calculation.pd;

  function untypedTeam(): string {
    // An older form stored the whole city's sum.
    if (typed.cityPlan !== undefined) {
      const total = parseMoneyInput(typed.cityPlan);
      return total === null ? typed.cityPlan : major(total - (firstDay?.amountMinor ?? 0));
    }
    return plan?.cityPlan.defined ? major(plan.calculation.team.amountMinor) : "";
  }

  return {
    team: typed.teamPlan ?? untypedTeam(),
    pd: typed.pdPlan ?? (firstDay?.defined ? major(firstDay.amountMinor) : ""),
  };
}
