// One person answers for a city's interviews.
import type { DutyAssignment } from "../../contracts/hiring-attendance";
import { auditTrail } from "../ground/audit";
import { actorRefOf } from "../ground/profile";
import { cityRecords } from "../ground/records";
import { isAdministrator, isStaff, type Right, seesCity } from "../ground/rights";
import type { Account, City } from "../ground/world";

interface Duty {
  principal: string | null;
  revision: number;
  /** The first calendar day whose interviews are asked about. Empty until control is switched on. */
  since: string;
}

/** Nobody at first: a question would cover every screen of a demo sign-in. */
export const dutyOf = cityRecords("hiring-attendance.duty", (): Duty => ({ principal: null, revision: 0, since: "" }));

export const dutyTrail = auditTrail<City>({
  entity: "hiring_duty",
  right: isStaff,
  describe(city) {
    const { principal, since } = dutyOf(city);
    return {
      id: city.id,
      city,
      fields: { responsiblePrincipal: principal, responsibleName: holderOf(city)?.fullName ?? "", since },
      target: { route: "interviews", recordLabel: city.title },
    };
  },
});

export const managesDuty: Right = (account) =>
  !account.rights.read_only_admin && (isAdministrator(account) || account.rights.access_role === "regional");

/** Those who could answer a question of this city. */
export function candidatesOf(city: City): Account[] {
  return city.world.accounts.filter(
    (account) => isStaff(account) && !account.rights.read_only_admin && !account.isClosed && seesCity(account, city),
  );
}

function holderOf(city: City): Account | undefined {
  return city.world.accounts.find((account) => actorRefOf(account) === dutyOf(city).principal);
}

/**
 * Somebody who has lost the city or the right to write stays named, and is asked nothing. Nor is anybody about an
 * archived city: it takes no answer, and the question would come again and again.
 */
export function answersFor(account: Account, city: City): boolean {
  return !city.isArchived && holderOf(city) === account && candidatesOf(city).includes(account);
}

export function assignmentOf(city: City): DutyAssignment {
  const { principal, revision, since } = dutyOf(city);
  const holder = holderOf(city);
  const isAble = holder !== undefined && answersFor(holder, city);
  return {
    revision,
    responsiblePrincipal: principal,
    responsibleName: holder?.fullName ?? "",
    status: isAble ? "active" : principal ? "requires_attention" : "unassigned",
    enforcementStatus: since ? "enabled" : "pending_policy",
  };
}
