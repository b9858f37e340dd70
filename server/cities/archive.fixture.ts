import { cityByCode } from "../ground/rights";
import { openDaysUntil } from "../home/alerts";
import type { InProcessServer } from "../in-process";
import { businessDate } from "../workday/days";

export async function closeOpenDays(server: InProcessServer, code: string): Promise<void> {
  const city = cityByCode(server.world, code);
  for (const { date, plan } of openDaysUntil(city, businessDate(city)))
    await server
      .api("owner")
      .post("/api/work-day/commit", { city: code, date, plan: plan || 50_000, status: "closed" });
}

/** As the owner does it: first the days that are still open, then the city. */
export async function archiveCity(server: InProcessServer, code: string) {
  await closeOpenDays(server, code);
  const { id } = cityByCode(server.world, code);
  return server.api("owner").post<{ error?: string }>(`/api/cities/${id}/archive`);
}
