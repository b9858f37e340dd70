/*
 * Turns the record behind a draft key into field texts, so that drafts and a colleague's version
 * can be compared name by name. The key picks the comment, the city's form or a roster row, and
 * amounts go from minor units to the text of a field.
 */
import type { DayPlan } from "../../contracts/day-plan";
import { major } from "./values";

/** The fields of a draft's record as they would be typed, by their names. */
export function textsOf(plan: DayPlan, id: string): Record<string, string> {
  const { cityPlan, calculation, header } = plan;
  if (id === "summary") return { summaryNote: header.summaryNote ?? "" };
  if (id === "city")
    return {
      teamPlan: cityPlan.defined ? major(calculation.team.amountMinor) : "",
      pdPlan: calculation.pd.defined ? major(calculation.pd.amountMinor) : "",
      pdCount: String(calculation.pd.count ?? 0),
    };
  const row = plan.roster.find((each) => each.id === id);
  // Somebody still being added has no row in the plan, so there are no texts to compare.
  if (!row) return {};
  const { plannedStartLocal, plannedEndLocal, locationName, note, targets, risk } = row;
  // Zero becomes an empty text here: 0 gives "", 150000 gives "1500".
  const minimumTarget = major(targets.minimumMinor || null);
  const [riskReason, riskLevel] = [risk.reason, risk.level === "none" ? "" : risk.level];
  return { plannedStartLocal, plannedEndLocal, locationName, note, minimumTarget, riskReason, riskLevel };
}
