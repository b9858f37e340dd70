import type { WorksetInput } from "../../contracts/workset";
import { cityOperationalDateIso } from "../../lib/domain/dates";
import { isHiringOnly } from "../../lib/domain/hiring-only";
import { currentCity } from "../../shell/city-shell/current-city";
import { ROUTES } from "../../shell/routing/routes";
import { state } from "../../shell/state";

/** A photographer works in the city of their own profile, everybody else in the one that is open. */
function worksetContext(): WorksetInput {
  const { profile, cities, route, portalAs } = state;
  const preview = Boolean(portalAs || profile?.read_only_admin);
  const zoneOf = (code: string) => cities.find((city) => city.code === code)?.timezone ?? "";
  if (profile?.role === "employee") {
    const city = profile.city || profile.emp_city || "";
    return { profile, profileKind: "photographer", city, timeZone: profile.timezone || zoneOf(city), preview };
  }
  const city = currentCity();
  const profileKind = isHiringOnly(profile) || ROUTES[route]?.isHiring ? "hr" : "manager";
  return { profile, profileKind, city, timeZone: zoneOf(city), preview };
}

export function bindOfflineWorkset(): void {
  globalThis.TarkelOfflineWorkset?.bind({
    getContext: worksetContext,
    request: (input, init) => fetch(input, init),
    cityOperationalDateIso,
  });
}
