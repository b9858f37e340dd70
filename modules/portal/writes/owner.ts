import type { PortalWriteOwner } from "../../../contracts/portal-checks";
import { globals } from "../../../lib/globals";
import { asNumber, asText } from "../../../lib/parse";

/** Nothing in a preview, under a paused outbox, or while the cabinet is not the signed-in photographer's own. */
export function presentOwner(): PortalWriteOwner | undefined {
  const { profile, portalEmployee } = globals.state;
  const outbox = globalThis.TarkelPWA;
  const employeeId = asText(profile?.employee_id || profile?.emp_id).trim();
  const shownId = asText(portalEmployee?.id || portalEmployee?.employee_id) || employeeId;
  const actor = `emp:${employeeId}`;
  if (!employeeId || shownId !== employeeId || outbox?.actingRef() !== actor || outbox.OFFLINE.paused) return undefined;
  return {
    expected_actor: actor,
    expected_employee_id: employeeId,
    expected_uid: asNumber(profile?.id ?? profile?.uid),
  };
}

export function portalWriteActor(): PortalWriteOwner {
  const owner = presentOwner();
  if (!owner) throw new Error("Профиль изменился или ещё загружается. Обнови профиль перед записью.");
  return owner;
}

/** Asked after every wait: a write begun by one person never paints into another person's screen. */
export function isStillOwner({ expected_actor }: Pick<PortalWriteOwner, "expected_actor">): boolean {
  return presentOwner()?.expected_actor === expected_actor;
}
