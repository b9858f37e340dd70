import type { City, Terms } from "../ground/world";
import { opsSettingsOf } from "../home/ops-settings";
import { presentHolders } from "./holders";
import { leaderOf } from "./leaders";

const FACTORY_ADMIN_SHARE = 0.35;

/** Without a world it is that of the start, when nobody had changed the network's settings. */
export function effectiveShares({ shares, world }: Pick<City, "shares"> & Partial<City>): City["shares"] {
  const usual = world ? opsSettingsOf(world).newCityAdminPct / 100 : FACTORY_ADMIN_SHARE;
  return { ...shares, admin: shares.admin || usual };
}

/** As the city has them now. A day may keep them: whoever changes one of them puts another in its place. */
export function presentTerms(city: City): Terms {
  const leader = leaderOf(city);
  return {
    shares: effectiveShares(city),
    salaryRates: city.salaryRates,
    leader: leader && { id: leader.id, fullName: leader.fullName },
    holders: presentHolders(city),
  };
}
