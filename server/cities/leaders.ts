// A city's leader is paid its administrator's share, and answers for it in duels of cities.
import { cityRecords } from "../ground/records";
import { seesCity } from "../ground/rights";
import type { Account, City } from "../ground/world";

/** Sign-ins by the city's place. The fourth city has nobody. */
const SEEDED_LEADERS = ["manager", "admin", "regional", "", "regional2"];

export const leadershipOf = cityRecords(({ world, seed }): { accountId?: number } => ({
  accountId: world.accounts.find(({ login }) => login === SEEDED_LEADERS[seed.index])?.id,
}));

/** Somebody who has lost the city no longer leads it. */
export function leaderOf(city: City): Account | undefined {
  const { accountId } = leadershipOf(city);
  return city.world.accounts.find((account) => account.id === accountId && seesCity(account, city));
}
