import type { City, Terms } from "../ground/world";

const USUAL_ADMIN_SHARE = 0.35;

export function effectiveShares({ shares }: Pick<City, "shares">): City["shares"] {
  return { ...shares, admin: shares.admin || USUAL_ADMIN_SHARE };
}

/** A copy: a closed day keeps it, whatever becomes of the city's settings. */
export function presentTerms(city: Pick<City, "shares" | "salaryRates">): Terms {
  return { shares: effectiveShares(city), salaryRates: structuredClone(city.salaryRates) };
}
