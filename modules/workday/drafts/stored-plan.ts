// The plan's part of a draft.
import { parseMoney } from "../../../lib/domain/money";
import { asNumber, asRecord, asText, isCount } from "../../../lib/parse";
import { isUnconfirmed, NO_PLAN, type Plan, waiting } from "./plan-state";

export function storedPlan(plan: Plan) {
  return {
    plan: plan.text,
    planUnsynced: isUnconfirmed(plan),
    planTypedAt: plan.typedAt,
    planServerAmount: plan.stage === "conflict" ? plan.base : undefined,
    planKnownAmounts: [plan.base, ...plan.sent],
    planRevision: plan.revision,
    planCommand: plan.command,
    planRecovered: plan.stage === "recovered",
  };
}

export function readStoredPlan(draft: Record<string, unknown>): Plan {
  const text = asText(draft.plan);
  // Older drafts have only the day's. A plan without one would pass over a colleague's.
  const known = draft.planRevision ?? draft.dayRevision;
  const revision = isCount(known) ? known : undefined;
  if (draft.planUnsynced !== true) {
    // The mark of the whole draft also stands for its rows.
    const isRecovered = (draft.planRecovered ?? draft.legacyRecovery) === true && text.trim() !== "";
    return { ...NO_PLAN, text, stage: isRecovered ? "recovered" : "confirmed", base: parseMoney(text), revision };
  }
  const [base = 0, ...sent] = [draft.planKnownAmounts].flat().filter((each) => typeof each === "number");
  const theirs = asNumber(draft.planServerAmount);
  const { key, amount } = asRecord(draft.planCommand);
  const command = typeof key === "string" ? { key, amount: asNumber(amount) } : undefined;
  const plan = waiting({
    ...NO_PLAN,
    text,
    typedAt: asNumber(draft.planTypedAt) || undefined,
    // Beside a command an older version's draft has there what nobody has compared with it yet.
    base: (!command && theirs) || base,
    sent,
    command,
    revision,
  });
  return theirs && !command ? { ...plan, stage: "conflict" } : plan;
}
