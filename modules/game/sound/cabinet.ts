// Who is listening to the till, as the cabinet and the offline layer know it.
import type { AppState } from "../../../contracts/state";
import { cityOperationalDateIso } from "../../../lib/domain/dates";
import { asText } from "../../../lib/parse";
import type { Listener, Surroundings } from "./receipts";

export function cabinetSurroundings(state: AppState): Surroundings {
  // Reads `state` anew at each call, so a scope taken earlier notices when the person, the day or
  // the mode has changed.
  function listener(): Listener | undefined {
    const { profile, portalMode, portalAs, bootHalted } = state;
    const { TarkelPortalShell: cabinet, TarkelPWA: offline } = globalThis;
    // A missing offline layer gets past this line but not past the `actor` comparison below, where
    // `actingRef()` is then undefined.
    if (!cabinet || !profile?.role || !portalMode || portalAs || bootHalted || offline?.OFFLINE.paused)
      return undefined;
    const actor = `emp:${asText(profile.employee_id || profile.emp_id).trim()}`;
    if (actor !== offline?.actingRef()) return undefined;
    const day = cityOperationalDateIso(profile.timezone);
    return { key: cabinet.portalHomeContext().key, profile, day, actor, city: profile.city || state.summaryCity };
  }

  return {
    listener,
    today: () => globalThis.TarkelPortalShell?.portalTodayIso() ?? "",
    // Without the cabinet a scope answers false at once, so nothing that depends on it may sound.
    captureReadScope: (options) => globalThis.TarkelPortalShell?.captureReadScope(options) ?? (() => false),
  };
}
