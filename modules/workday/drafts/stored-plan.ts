import { asNumber, asRecord, asText } from "../../../lib/parse";

/** The plan's part of a draft. */
export interface StoredPlan {
  plan: string;
  planUnsynced: boolean;
  /**
   * The amounts that would be no news to this operator: the one that the edit began from and those sent since.
   * Any other amount on the server is a colleague's.
   */
  planKnownAmounts: number[];
  planTypedAt?: number;
  /**
   * What the server was last seen to hold under an unsent edit. The draft keeps that day's revision, and without a network the
   * device's copy may be older: the edit would be sent over a colleague's plan.
   */
  planServerAmount?: number;
  /** The newest of the plan's commands in the outbox. */
  planCommand?: { key: string; amount: number };
}

export function readStoredPlan(draft: Record<string, unknown>): StoredPlan {
  const known = Array.isArray(draft.planKnownAmounts) ? draft.planKnownAmounts : [];
  const { key, amount } = asRecord(draft.planCommand);
  return {
    plan: asText(draft.plan),
    planUnsynced: draft.planUnsynced === true,
    planKnownAmounts: known.filter((each) => typeof each === "number"),
    planTypedAt: asNumber(draft.planTypedAt) || undefined,
    planServerAmount: asNumber(draft.planServerAmount) || undefined,
    planCommand: typeof key === "string" ? { key, amount: asNumber(amount) } : undefined,
  };
}
