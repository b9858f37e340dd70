// The figures of the city's target: what is typed over what is stored.
import type { DayPlan, DayPlanRosterRow } from "../../../contracts/day-plan";
import { isCount } from "../../../lib/parse";
import { componentValues } from "../city-form";
import { type DayPlanEditorState, pdCountValue } from "../state";
import { parseMoneyInput } from "../values";

interface Composition {
  team: number;
  pd: number;
  total: number;
}

export function isFirstDayRow(row: DayPlanRosterRow): boolean {
  return row.roleKind === "pd" || Boolean(row.person.candidateId);
}

/** Null stands for a text that is no amount. */
export function componentAmounts(state: DayPlanEditorState) {
  const texts = componentValues(state);
  const [team, pd] = [parseMoneyInput(texts.team), parseMoneyInput(texts.pd)];
  return { team, pd, sum: team === null || pd === null ? null : team + pd };
}

export function cityTotal(state: DayPlanEditorState): number | null {
  const { plan, drafts } = state;
  const stored = !drafts.has("city") && plan?.cityPlan.defined ? plan.calculation.effectiveMinor : null;
  return componentAmounts(state).sum ?? stored;
}

/** The target as the roster's personal plans make it. Null while the form expects first-day people who have no row. */
export function compositionPreview(state: DayPlanEditorState): Composition | null {
  const calculation = state.plan?.calculation;
  const [team, pd] = [calculation?.team.personalMinor, calculation?.pd.personalMinor];
  if (!isCount(team) || !isCount(pd) || pdCountValue(state) !== (calculation?.pd.namedCount ?? 0)) return null;
  return { team, pd, total: team + pd };
}

export function interviewCount({ interviews }: Pick<DayPlan, "interviews">): number | null {
  const text = String(interviews?.count);
  return interviews?.available !== false && /^\d+$/.test(text) && isCount(Number(text)) ? Number(text) : null;
}
