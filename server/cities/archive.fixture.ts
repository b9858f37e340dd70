import { cityByCode } from "../ground/rights";
import { openDaysUntil } from "../home/alerts";
import type { InProcessServer } from "../in-process";
import { businessDate } from "../workday/days";

/** As the owner does it: the days that are still open, and the expenses that wait for a decision. */
export async function settleCity(server: InProcessServer, code: string): Promise<void> {
  const city = cityByCode(server.world, code);
  for (const { date, plan } of openDaysUntil(city, businessDate(city)))
    await server
      .api("owner")
      .post("/api/work-day/commit", { city: code, date, plan: plan || 50_000, status: "closed" });
  await server.api("owner").post("/api/expenses/approve-all", { city: code });
}

export async function archiveCity(server: InProcessServer, code: string) {
  await settleCity(server, code);
  const { id } = cityByCode(server.world, code);
  return server.api("owner").post<{ error?: string }>(`/api/cities/${id}/archive`);
}
