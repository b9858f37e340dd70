/*
 * Derives the rights to attach receipts and to mark shipments; marking needs all that attaching
 * needs plus can_approve being exactly true, so a missing profile cannot mark.
 */
import type { AppState } from "../../../contracts/state";
import { mayWriteWorkday } from "../../domain/account-roles";

type Person = Pick<AppState, "profile" | "portalMode">;

export function canAttachReceipt({ profile, portalMode }: Person): boolean {
  return mayWriteWorkday(profile) && !portalMode && !globalThis.TarkelObserverMode?.isReadOnly();
}

/** Also the right to delete a shipment's receipt. */
export function canMarkShipment(person: Person): boolean {
  return canAttachReceipt(person) && person.profile?.can_approve === true;
}
