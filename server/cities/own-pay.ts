// Nobody sets their own pay. Whoever manages users answers for all of it, and somebody has to set theirs.
import type { ShareField } from "../../contracts/cities";
import { Refusal } from "../ground/http";
import { managesUsers } from "../ground/rights";
import type { Account, City } from "../ground/world";
import { HOLDER_SETTINGS, holdsCity, REGIONAL_ROLES } from "./holders";
import { leaderOf } from "./leaders";

const SHARES = { regional: "regional", director: "regionalDirector" } as const;
const FIELDS = { admin: "admin_pct", regional: "regional_pct", regionalDirector: "regional_director_pct" } as const;

function ownShares(account: Account, city: City): (keyof City["shares"])[] {
  if (managesUsers(account)) return [];
  const held = REGIONAL_ROLES.filter((role) => holdsCity(account, city, role)).map((role) => SHARES[role]);
  return leaderOf(city) === account ? ["admin", ...held] : held;
}

export const ownShareFields = (account: Account, city: City): ShareField[] =>
  ownShares(account, city).map((share) => FIELDS[share]);

type Pay = Pick<City, "shares" | (typeof HOLDER_SETTINGS)[keyof typeof HOLDER_SETTINGS]>;

/** Nobody changes their own share of a city's money, nor names themselves for one. */
export function demandOthersPay(account: Account, city: City, wanted: Pay): void {
  const isRaised = ownShares(account, city).some((share) => wanted.shares[share] !== city.shares[share]);
  const takesShare = Object.values(HOLDER_SETTINGS).some(
    (setting) => wanted[setting] !== city[setting] && wanted[setting].toLowerCase() === account.login,
  );
  if (isRaised || (takesShare && !managesUsers(account)))
    throw new Refusal(422, "Свою долю никто не меняет сам: это делает главный администратор");
}
