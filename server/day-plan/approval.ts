// An approval is for one content: the target, the people who are to go out, and their personal plans.
import type { DayPlanApproval } from "../../contracts/day-plan";
import { digestOf } from "../ground/offline/receipts";
import { timestamp } from "../ground/world";
import { activeRows, cityTargetMinor, type PlannedDay, personKeys } from "./records";

export function contentHash({ city, plan, day }: PlannedDay): string {
  return digestOf({
    city: city.code,
    date: plan.date,
    targetMinor: cityTargetMinor(day),
    firstDay: plan.firstDay ?? { count: 0, amountMinor: 0 },
    people: activeRows(plan).map((row) => [personKeys(row), row.name, row.roleKind, row.targetMinor]),
  });
}

/** A change takes the approval away for good, even if a later one restores the content. */
export function withdrawOutdatedApproval(planned: PlannedDay): void {
  const { approval } = planned.plan;
  if (approval && approval.contentSha256 !== contentHash(planned)) approval.contentSha256 = undefined;
}

export function approvalOf(planned: PlannedDay): DayPlanApproval {
  const { approval } = planned.plan;
  const contentSha256 = contentHash(planned);
  if (approval?.contentSha256 === contentSha256) {
    const { byUid, at } = approval;
    return { state: "approved", approved: true, contentSha256, approvedByUid: byUid, approvedAt: timestamp(at) };
  }
  const unapproved = planned.day.closedWith ? "unrecorded" : "pending";
  const state = approval ? "changed" : unapproved;
  return { state, approved: false, contentSha256, approvedByUid: null, approvedAt: null };
}
