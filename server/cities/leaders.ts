// A city's leader is paid its administrator's share, and answers for it in duels of cities.
import { cityRecords } from "../ground/records";
import { isManagement } from "../ground/rights";
import type { Account, City } from "../ground/world";

/** Sign-ins by the city's place. The fourth city has two administrators, and neither was named. */
const SEEDED_LEADERS = ["manager", "admin", "regional", "", "regional2"];

export const leadershipOf = cityRecords("cities.leadership", ({ world, seed }): { accountId?: number } => ({
  accountId: world.accounts.find(({ login }) => login === SEEDED_LEADERS[seed.index])?.id,
}));

/** Somebody who has lost the city, or only looks on or hires there by now, no longer leads it. */
export function leaderOf(city: City): Account | undefined {
  const { accountId } = leadershipOf(city);
  return administratorsOf(city).find(({ id }) => id === accountId);
}

/** Who may be named its leader: those who run this very city, and not all who may look into it. */
export function administratorsOf(city: City): Account[] {
  return city.world.accounts.filter(
    (account) => isManagement(account) && !account.rights.read_only_admin && account.cities.includes(city.code),
  );
}
