import type { City, Terms } from "../ground/world";
import { opsSettingsOf } from "../home/ops-settings";

const FACTORY_ADMIN_SHARE = 0.35;

/** Without a world it is that of the start, when nobody had changed the network's settings. */
export function effectiveShares({ shares, world }: Pick<City, "shares"> & Partial<City>): City["shares"] {
  const usual = world ? opsSettingsOf(world).newCityAdminPct / 100 : FACTORY_ADMIN_SHARE;
  return { ...shares, admin: shares.admin || usual };
}

/** A copy: a closed day keeps it, whatever becomes of the city's settings. */
export function presentTerms(city: Pick<City, "shares" | "salaryRates"> & Partial<City>): Terms {
  return { shares: effectiveShares(city), salaryRates: structuredClone(city.salaryRates) };
}
