import type { Host } from "../../contracts/host";
import { globals } from "../globals";

/** The city and the date are settled before the route changes, so the workday never opens on those it had before. */
export async function enterCity(host: Host, code: string, route: string, date?: string): Promise<boolean> {
  const city = code.trim().toLowerCase();
  if (city && city !== host.city.code() && !(await host.city.select(city))) return false;
  if (date && !(await globals.openBusinessDate(date))) return false;
  return host.navigate(route);
}
