// A plan that the device answered in the server's place stays editable for as long as its lease runs.

import type { DayPlan } from "../../contracts/day-plan";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { serverNow } from "../../lib/net/server-clock";
import { asRecord } from "../../lib/parse";

const readiness = new WeakMap<DayPlan, () => boolean>();

export function isSavedPlan(plan: DayPlan | null | undefined): boolean {
  return plan?.offlineSavedAt !== undefined;
}

export function planWriteReady(plan: DayPlan): boolean {
  return !isSavedPlan(plan) || readiness.get(plan)?.() === true;
}

/** Only a copy that the offline engine itself keeps can be the source of commands. */
export async function judgeSavedPlan(plan: DayPlan): Promise<void> {
  const engine = globalThis.TarkelOfflineOperations;
  const lease = plan.offlineOperations;
  if (!engine || lease?.protocol !== 3 || lease.readOnly) return;
  const hasAccess = globalThis.TarkelOfflineAccess?.capture() ?? (() => true);
  const isSamePerson = engine.guard();
  const kept = await engine.snapshots().catch(() => []);
  const isKept = kept.some(
    ({ value }) =>
      value.city === plan.city &&
      value.businessDate === plan.businessDate &&
      asRecord(value.header).revision === plan.header.revision &&
      isCanonicallyEqual(value.offlineOperations, lease),
  );
  if (isKept) readiness.set(plan, () => hasAccess() && isSamePerson() && lease.expiresAt > serverNow());
}
