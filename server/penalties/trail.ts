/*
 * Describes a penalty case for the audit trail, which the accrual and the cancelling both write
 * to.
 */
import { auditTrail } from "../ground/audit";
import { isManagement } from "../ground/rights";
import { amountOf, type FoundPenalty } from "./records";

export const penaltyTrail = auditTrail<FoundPenalty>({
  entity: "unclosed_penalty",
  right: isManagement,
  // The amount is the sum of the steps: a second step shows as 50000 to 75000, while cancelling
  // changes only reversalDate.
  describe: ({ city, record }) => ({
    id: record.id,
    city,
    fields: {
      sourceDate: record.sourceDate,
      effectiveDate: record.steps[0].date,
      amountMinor: amountOf(record) * 100,
      reversalDate: record.cancelled?.date ?? "",
    },
    target: { route: "approvals-penalties", businessDate: record.sourceDate },
    detail: { currency: city.currencyCode },
  }),
});
