import type { City } from "../ground/world";

const USUAL_ADMIN_SHARE = 0.35;

export function effectiveShares({ shares }: Pick<City, "shares">): City["shares"] {
  return { ...shares, admin: shares.admin || USUAL_ADMIN_SHARE };
}
