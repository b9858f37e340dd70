import type { UnclosedPenaltyConfig } from "../../contracts/approvals";

/** Nothing accrues by itself: the cases are seeded by this rule. */
export const PENALTY_RULE: UnclosedPenaltyConfig = {
  enabled: false,
  amountRub: 500,
  incrementRub: 250,
  maxRub: 1000,
  time: "09:00",
};

/** In roubles, for a day that is so many days overdue. */
export function penaltyAt(stage: number, { amountRub, incrementRub, maxRub } = PENALTY_RULE): number {
  return Math.min(maxRub, amountRub + (stage - 1) * incrementRub);
}
