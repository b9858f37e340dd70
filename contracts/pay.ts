/**
 * What somebody's pay is made of, in whole units; what is taken off it is below zero. Total, payout and files follow this list,
 * and `npx tsc` names each place that lacks the words for a new part.
 */
export interface PayParts {
  /** Without the commission on add-on sales. */
  salary: number;
  /** That commission. */
  addonSalary: number;
  /** A shift's, and those that were approved apart from any shift. */
  bonus: number;
  /** The trainer's shares of other people's first days. */
  trainee: number;
  referralBonus: number;
  /** Won and lost in duels. It moves between people and is in no figure of the city. */
  duelAdjustment: number;
}
