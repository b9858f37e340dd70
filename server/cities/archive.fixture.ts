import { cityByCode } from "../ground/rights";
import { openDaysUntil } from "../home/alerts";
import type { InProcessServer } from "../in-process";
import { businessDate } from "../workday/days";

/** As the owner does it: first the days that are still open, then the city. */
export async function archiveCity(server: InProcessServer, code: string) {
  const [city, owner] = [cityByCode(server.world, code), server.api("owner")];
  for (const { date, plan } of openDaysUntil(city, businessDate(city)))
    await owner.post("/api/work-day/commit", { city: code, date, plan: plan || 50_000, status: "closed" });
  return owner.post<{ error?: string }>(`/api/cities/${city.id}/archive`);
}
