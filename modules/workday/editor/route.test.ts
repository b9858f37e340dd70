import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { cityByCode } from "../../../server/ground/rights";
import { startInProcess, TEST_DATE } from "../../../server/in-process";
import { dayOf } from "../../../server/workday/days";
import { press, ready } from "../../../tests/faults/hands";
import { mountScreen } from "../../../tests/support/mount-screen";
import { state } from "../page";

test("a double click on a point's ✕ does not remove the next one", async () => {
  const server = startInProcess();
  const { shifts } = dayOf(cityByCode(server.world, "severogorsk"), TEST_DATE);
  const [shift = expect.unreachable()] = shifts;
  const [pier, park] = ["Причал", "Парк"].map((location_name) => ({ location_name, starts_at: "17:30" }));
  const body = { city: "severogorsk", date: TEST_DATE, id: shift.id, route_points: [pier, park] };
  expect((await server.api("admin").post("/api/work-day/shift", body)).status).toBe(200);
  await mountScreen("today", "manager", { server });
  await press(`.beta-row[data-saved-id="${shift.id}"] [data-beta-toggle]`);
  await userEvent.dblClick(await ready(".beta-row.open [data-route-remove]"));
  expect(state.rows.find(({ savedId }) => savedId === shift.id)?.routePoints).toEqual([park]);
});
