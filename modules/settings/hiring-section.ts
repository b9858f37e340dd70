// The place in «Команда и доступы» where a city's responsible person is chosen. Hiring draws the panel into it.
import { administersAccess } from "../../lib/domain/account-roles";
import { globals } from "../../lib/globals";

const section = () => document.getElementById("teamAccessRegionalSection");

function isHiringSectionShown(): boolean {
  return section()?.hidden === false;
}

/** While the duty is being read again the section stays as it is, or the tab would vanish every minute. */
export function syncTeamAccessHiring(): void {
  const duty = globals.getCityDutyState();
  const isDenied = !duty || (duty.actorPrincipal && !duty.city) || (duty.ready && !duty.canManageDuty);
  const isShown = !isDenied && (isHiringSectionShown() || (duty.canManageDuty && !duty.pendingResponsible));
  const hasTab = isShown || administersAccess(globals.state.profile);
  section()?.toggleAttribute("hidden", !isShown);
  document.getElementById("usersTabBtn")?.toggleAttribute("hidden", !hasTab);
}

export async function prepareHiringSection(code: string): Promise<boolean> {
  const isReady = (await globals.prepareCityDuty(code)) === true;
  syncTeamAccessHiring();
  return isReady && isHiringSectionShown();
}

export function releaseHiringSection(): boolean {
  const duty = globals.getCityDutyState();
  if (!isHiringSectionShown() || !(duty?.writeBusy || duty?.pendingResponsible)) return true;
  globals.showToast("Сначала завершите или проверьте текущий запрос найма.", "warn");
  return false;
}
