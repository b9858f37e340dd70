import type { EmployeeRosterEntry } from "../../contracts/directory";
import type { Host } from "../../contracts/host";
import { nameKey } from "../../lib/domain/checks";
import { isReadOnlyProfile } from "../../lib/domain/offline-actor";
import type { PayPeriod } from "./period";

/** What the dialogs are given. Each member answers for the moment of the call. */
export interface Payroll {
  readonly host: Host;
  period(): PayPeriod;
  reload(): Promise<boolean>;
}

export function canManagePayouts({ state: { profile } }: Host): boolean {
  return profile ? profile.role !== "employee" && !isReadOnlyProfile(profile) : false;
}

/** A row has only a name. The card of that name, once the open city's directory is there. */
export function payrollEmpByName({ state, city }: Host, name: string): EmployeeRosterEntry | undefined {
  if (!nameKey(name) || state.empDirCity !== city.code()) return undefined;
  return state.empDir.find(({ full_name }) => nameKey(full_name) === nameKey(name));
}
