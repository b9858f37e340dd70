/*
 * Checks the rating tab against the test server: first inside a mounted cabinet, then alone in a
 * box of its own. The second test walks one tab through failure, retry and quiet refresh, so its
 * steps depend on their order.
 */
import { expect, test } from "vitest";
import type { CityRatings } from "../../../contracts/rating";
import { cabinetHost } from "../cabinet";
import { mountCabinet } from "../cabinet.fixture";
import { createRatingTab } from "./tab";

const RATING = { path: "/api/my/rating", times: 1 };

test("the tab shows the score that the managers see", async () => {
  const { host, server } = await mountCabinet("rating");
  const { rows } = (await server.api("manager").get<CityRatings>("/api/ratings/employees?city=severogorsk")).body;
  // The expected score is looked up in the managers' list by the employee's id, so the test holds
  // no number of its own.
  const own = rows.find(({ employeeId }) => employeeId === host.state.profile?.employee_id);
  await expect.poll(() => document.querySelector("#portalRatingV2 .rating-score")?.textContent).toBe(`${own?.score}`);
});

test("a failed rating is retried by its button, and a failed quiet refresh keeps the card", async () => {
  // Another tab is mounted here, and the rating is drawn into a box that is not attached to the
  // document.
  const { host, server } = await mountCabinet("checks");
  const box = document.createElement("div");
  const tab = createRatingTab(cabinetHost(host), box);
  server.switches.refuse(RATING, 500);
  await tab.open(host);
  expect(box.textContent).toContain("Не удалось загрузить рейтинг");

  server.switches.refuse(RATING, 200, { ok: true });
  box.querySelector("button")?.click();
  // Read without waiting: the click must replace the failure with the loading text at once.
  expect(box.textContent).toBe("Собираю твой рейтинг…");
  await expect.poll(() => box.textContent).toContain("Пока мало данных");
  server.switches.refuse(RATING, 500);
  // The refresh reports false, yet the card from the retry still stands.
  expect([await tab.refresh?.({ canContinue: () => true }), box.textContent]).toEqual([
    false,
    expect.stringContaining("Пока мало данных"),
  ]);
});
