/*
 * Checks the owner's health report against what the rest of the server shows, and how it behaves
 * when a part cannot be read. Each test starts its own server and spoils or changes its state
 * before asking for the report.
 */
import { expect, test, vi } from "vitest";
import type { SystemHealth } from "../../contracts/system-health";
import { checkIncidentGroup } from "../../lib/domain/check-delivery";
import { cityByCode } from "../ground/rights";
import { startInProcess } from "../in-process";
import { deliveriesOf } from "../workday/delivery-inbox";

const HEALTH = "/api/system/health";

test("the stuck checks are those of the cities' own attention boards", async () => {
  const server = startInProcess();
  const owner = server.api("owner");
  const health = async () => (await owner.get<SystemHealth>(HEALTH)).body;
  // Counts the same checks by the other way, from the two lists that each city serves, so the
  // report is not compared with itself.
  const listed = async () => {
    const lists = server.world.cities.flatMap(({ code }) => [
      owner.get<{ items: Parameters<typeof checkIncidentGroup>[0][] }>(`/api/check-delivery-inbox?city=${code}`),
      owner.get<{ items: Parameters<typeof checkIncidentGroup>[0][] }>(`/api/check-guard/events?city=${code}`),
    ]);
    const groups = (await Promise.all(lists)).flatMap(({ body }) => body.items.map(checkIncidentGroup));
    return groups.filter((group) => group === "attention").length;
  };
  const before = await listed();
  expect((await health()).deliveryQueue).toEqual({ attention: before, retrying: 1, total: before + 1 });

  // Resolving one delivery must lower both counts by one, which shows that the report is worked
  // out anew at each request.
  await owner.post("/api/check-delivery-inbox/resolve", { id: 1, note: "Разобрано" });
  expect([await listed(), (await health()).deliveryQueue.attention]).toEqual([before - 1, before - 1]);
});

test("the latest check comes first, with its day and its zone", async () => {
  const server = startInProcess();
  const { id } = server.switches.deliverCheck({ employee: "Вера Зимина", amount: 777 });
  const { recentChecks, generatedAt } = (await server.api("owner").get<SystemHealth>(HEALTH)).body;
  expect(recentChecks[0]).toMatchObject({ id, city: "severogorsk", amount: 777, businessDate: "2026-07-16" });
  // The times are compared as text when checks are sorted, so they must share one zone.
  for (const time of [generatedAt, ...recentChecks.map(({ at }) => at)]) expect(time).toMatch(/Z$/);
});

test("what cannot be read is an error of its own, and nothing that does not exist has a row", async () => {
  // The failing probe logs its error, and the mock keeps that out of the test's output.
  vi.spyOn(console, "error").mockReturnValue();
  const server = startInProcess();
  // A null among the deliveries makes reading them throw. Only the delivery row may turn red for
  // it.
  deliveriesOf(cityByCode(server.world, "primorsk")).push(null as never);
  const { overall, components, restorePolicy } = (await server.api("owner").get<SystemHealth>(HEALTH)).body;
  expect(overall).toBe("error");
  expect(components.map(({ id, state }) => [id, state])).toEqual([
    ["crm", "ok"],
    ["delivery", "error"],
    ["cities", "degraded"],
  ]);
  expect(restorePolicy).toMatchObject({
    archiveVerified: false,
    coldStartNote: expect.stringContaining("ничего не хранит"),
  });
  // The same server is asked again, so the flag alone accounts for the other note.
  server.world.isKept = true;
  const kept = (await server.api("owner").get<SystemHealth>(HEALTH)).body;
  expect(kept.restorePolicy.coldStartNote).toContain("после перезапуска на месте");
});
