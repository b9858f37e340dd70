// Who is in the day's plan and is added by hand gets the point and the plan that stand there.
import { expect, test } from "vitest";
import { planAt } from "../../server/day-plan/plan.fixture";
import { planOf } from "../../server/day-plan/plans";
import { takeOffers } from "../../server/day-plan/sources";
import { cityByCode } from "../../server/ground/rights";
import { TEST_DATE } from "../../server/in-process";
import { DARYA, startEvening } from "./workday.fixture";

/**
 * The plan as a shift holds it. `openDay` sends the same amount in minor units: 1 000 000 / 100 =
 * 10 000.
 */
const PLANNED = { plan: 10_000, location_name: "Причал" };

/**
 * Opens the page twice: first to find the employee's id in the directory, then again once the plan
 * stands on the server, so that the returned page starts with it.
 */
async function openDay() {
  const evening = startEvening();
  const plan = planAt({}, evening.server);
  const id = (await evening.open()).state.empDir.find(({ full_name }) => full_name === DARYA)?.id;
  const { status } = await plan.send("upsert_row", {
    employeeId: id,
    minimumTargetMinor: 1_000_000,
    locationName: "Причал",
  });
  expect(status).toBe(200);
  return { ...evening, page: await evening.open() };
}

test("a newcomer who has no card yet is known from there", async () => {
  const { server, open, clock, shiftsOf } = startEvening();
  const offer = { candidateId: "7", name: "Лев Карпов", start: "10:00", end: "15:00", locationName: "Причал" };
  takeOffers(planOf(cityByCode(server.world, "severogorsk"), TEST_DATE), [{ kind: "hiring", ...offer }]);
  const page = await open();
  // Only the first name has an offer in the plan. Both are added by hand, and exactly one toast is
  // expected for the two.
  for (const name of ["Лев Карпов", "Некто"]) await page.addShift(name);
  await clock.pass(2000);
  expect(await shiftsOf("Лев Карпов")).toMatchObject([{ location_name: "Причал" }]);
  expect(page.seen.toasts).toHaveLength(1);
});

test("takings that are typed while the first save is on its way leave them alone", async () => {
  const { page, clock, shiftsOf } = await openDay();
  // The slow line keeps the first save under way while the takings are typed.
  page.line.latencyMs = 500;
  await page.addShift(DARYA);
  await clock.pass(1000);
  await page.type(DARYA, "revenue", "7000");
  await clock.pass(5000);
  // The array must match in length as well, so a second shift for the same person would fail here.
  // The later save has to bring the revenue without emptying the plan or the location.
  expect(await shiftsOf(DARYA)).toMatchObject([{ ...PLANNED, revenue: 7000 }]);
  expect(page.row(DARYA)).toMatchObject({ plan: "10000", location: "Причал" });
});

test.each(["reply-lost", "reply-never"] as const)("%s: they are no conflict", async (mishap) => {
  const { page, clock, shiftsOf } = await openDay();
  // Applies to the write that adding the person causes. The page is then left without its reply
  // and edits the row further.
  page.line.nextWrite(mishap);
  await page.addShift(DARYA, "7000");
  await clock.pass(900);
  await page.type(DARYA, "camera", "R6");
  // Long enough for the page to settle the unanswered write and send the camera after it.
  await clock.pass(40_000);
  expect(await shiftsOf(DARYA)).toMatchObject([{ ...PLANNED, revenue: 7000, camera: "R6" }]);
  // Matching values on the server aren't enough: a write still in the queue would mean that the
  // page hasn't settled the matter.
  expect(page.screen.hasPendingWorkdayWrites()).toBe(false);
});
