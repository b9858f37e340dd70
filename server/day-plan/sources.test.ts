import { expect, test } from "vitest";
import { cityByCode } from "../ground/rights";
import { planAt } from "./plan.fixture";
import { planOf } from "./plans";
import { type Offer, takeOffers } from "./sources";

const date = "2026-07-20";
const outing = { start: "10:00", end: "15:00", locationName: "Причал" };
const anna: Offer = { kind: "schedule", employeeId: "101", ...outing };
const newcomer: Offer = { kind: "hiring", candidateId: "7", name: "Лев Карпов", ...outing };

test("sources fill the plan, keep corrections, flag what they withdraw and bring back nobody who was removed", async () => {
  const { server, read, patch, send, rowOf } = planAt({ date });
  const take = (...offers: Offer[]) => takeOffers(planOf(cityByCode(server.world, "severogorsk"), date), offers);
  expect([take(anna, newcomer), take(anna, newcomer)]).toEqual([true, false]);

  await patch("Анна Ветрова", { plannedStartLocal: "09:00" });
  const moved = { ...anna, start: "12:00", end: "17:00" };
  expect([take(moved), take(moved)]).toEqual([true, false]);
  expect((await read()).roster).toMatchObject([
    { plannedStartLocal: "09:00", plannedEndLocal: "17:00", sourceState: { needsReview: false } },
    { roleKind: "pd", sourceState: { needsReview: true } },
  ]);

  await send("delete_row", (await rowOf("Анна Ветрова")).target);
  take(moved, newcomer);
  expect((await read()).roster).toMatchObject([{ person: { candidateId: "7" }, sourceState: { needsReview: false } }]);
});

test("a first day shows what the person has learnt, once they have a card", async () => {
  const { server, read } = planAt({ date });
  const plan = planOf(cityByCode(server.world, "severogorsk"), date);
  takeOffers(plan, [newcomer, { ...anna, kind: "hiring", candidateId: "8" }]);
  const lessonsRead = expect.any(Number);
  expect((await read()).roster.map(({ academyReadiness }) => academyReadiness)).toEqual([
    null,
    expect.objectContaining({ available: true, lessonsRead }),
  ]);
});
