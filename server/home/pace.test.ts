/*
 * Checks the cash pace reply and the network target through whole requests to an in-process
 * server. A test starts its own server, so a target set in one is not seen by another. Targets are
 * written through the settings route and read back through the pace route, mostly as several
 * people, because the split must not depend on who asks. Amounts named `Minor` are hundredths,
 * while the dashboard's revenue is in whole units.
 */
import { expect, test } from "vitest";
import type { CashPaceReply } from "../../contracts/cash-pace";
import type { HomeDashboardReply } from "../../contracts/home";
import { sumOf } from "../../lib/domain/money";
import { startInProcess, TEST_DATE } from "../in-process";

type Server = ReturnType<typeof startInProcess>;

/**
 * A given query replaces the default one entirely. Without `mode` and `period` the server falls
 * back to the same weekdays and 60 days.
 */
const paceOf = async (server: Server, login: string, query = "mode=weekday&period=60") =>
  (await server.api(login).get<CashPaceReply>(`/api/dashboard/cash-pace?${query}`)).body;
/**
 * The whole reply is returned, not only its body, so that a refusal can be told by its status.
 */
const setTarget = (server: Server, body: object, login = "owner") => server.api(login).post("/api/ops-settings", body);

test("the pace is of the running day, each city's in its own currency; the total is of the first one's", async () => {
  const server = startInProcess();
  const { cities, totals } = (await server.api("owner").get<HomeDashboardReply>("/api/dashboard")).body;
  // The date in the query has no effect: the reply is still expected to carry TEST_DATE.
  const pace = await paceOf(server, "owner", "date=2026-07-01");
  expect(pace.cities.map(({ city, actualMinor }) => [city, actualMinor / 100])).toEqual(
    cities.map(({ city, revenue }) => [city, revenue]),
  );
  // The tenge city has a benchmark of its own, yet no part of a target, and its row is the same
  // for the regional manager who asks next.
  const inTenge = pace.cities.filter(({ currencyCode }) => currencyCode === "KZT");
  expect(inTenge).toMatchObject([{ city: "aksai", included: true, targetAllocatedMinor: null }]);
  expect(inTenge).toEqual((await paceOf(server, "regional2")).cities.filter(({ city }) => city === "aksai"));
  expect(pace).toMatchObject({ date: TEST_DATE, total: { actualAllMinor: totals.revenue * 100, targetMinor: null } });
});

// Two samples are enough for `included`, which needs one, and too few for `sufficient`, which
// needs three.
test("two Thursdays of this month are a benchmark, but not a sufficient one", async () => {
  const { cities } = await paceOf(startInProcess(), "manager", "mode=weekday&period=month");
  expect(cities).toMatchObject([{ sampleDays: 2, included: true, sufficient: false }]);
});

test("the target is split without a rouble lost, and a city's part is the same whoever asks", async () => {
  const server = startInProcess();
  await setTarget(server, { cashPaceTargetMinor: 30_000_100 });
  const [all, own] = [await paceOf(server, "owner"), await paceOf(server, "manager")];
  // 30 000 100 minor units are 300 001 roubles, a sum chosen not to divide evenly. Cities without
  // a part count as 0.
  expect(sumOf(all.cities, (city) => city.targetAllocatedMinor ?? 0)).toBe(30_000_100);
  expect(all.total.targetRemainingMinor).toBe(30_000_100 - all.total.actualAllMinor);
  // The manager gets one city, with the part it has in the owner's split; that part is then the
  // manager's whole target.
  expect(own).toMatchObject({ canSetTarget: false, cities: [all.cities[0]] });
  expect(own.total.targetMinor).toBe(all.cities[0]?.targetAllocatedMinor);
});

test("the owner's partner sets the target, too", async () => {
  const server = startInProcess();
  expect((await setTarget(server, { cashPaceTargetMinor: 700_000 }, "director")).status).toBe(200);
  expect(await paceOf(server, "director")).toMatchObject({ canSetTarget: true, sharedTargetMinor: 700_000 });
});

test("a target can be tried out by a read, and is not set by it", async () => {
  const server = startInProcess();
  await setTarget(server, { cashPaceTargetMinor: 500_000 });
  // The tried target shows in the total, while `sharedTargetMinor` stays at what was stored. The
  // second read proves that nothing was kept.
  const { total, sharedTargetMinor } = await paceOf(server, "owner", "targetMinor=15000000");
  expect([total.targetMinor, sharedTargetMinor]).toEqual([15_000_000, 500_000]);
  expect((await paceOf(server, "owner")).total.targetMinor).toBe(500_000);
});

// The director may set the target alone, but one further setting in the body gets all of it
// refused. The text amount has a letter among its digits. An empty body is accepted and changes
// nothing.
test.each([
  ["regional", { cashPaceTargetMinor: 100 }, 403],
  ["director", { cashPaceTargetMinor: 100, traineeBonus: 100 }, 403],
  ["owner", { cashPaceTargetMinor: -100 }, 400],
  ["owner", { cashPaceTargetMinor: "30о000" }, 400],
  ["owner", {}, 200],
])("%s sends %j: %i, and the target stays", async (login, body, status) => {
  const server = startInProcess();
  await setTarget(server, { cashPaceTargetMinor: 500_000 });
  expect((await setTarget(server, body, login)).status).toBe(status);
  // Read as the owner whoever has sent the body, so the stored target is what is compared.
  expect((await paceOf(server, "owner")).sharedTargetMinor).toBe(500_000);
});
