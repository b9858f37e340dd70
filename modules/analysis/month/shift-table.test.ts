/*
 * Reads one month twice from an in-process server, once at the address `sheetUrl` builds and once
 * at an address written out here, and demands equal parsed results. One live shift is changed
 * beforehand, so the month holds a route and a revenue that does not split evenly. Both reads go
 * through the same helper, which parses the body and evens out the time counters before comparing.
 */
import { expect, it } from "vitest";
import type { Reply } from "../../../contracts/reply";
import { sumCoverage } from "../../../lib/domain/analysis";
import { cityByCode } from "../../../server/ground/rights";
import { startInProcess, TEST_DATE } from "../../../server/in-process";
import { dayOf } from "../../../server/workday/days";
import { liveShifts } from "../../../server/workday/records";
import { parseSheet, sheetUrl } from "./sheet";

const [CITY, MONTH] = ["severogorsk", TEST_DATE.slice(0, 7)];
const ASKED = { city: CITY, cityTitle: "", month: MONTH, businessDate: TEST_DATE };

it("a month in the compact form says exactly what the long one says", async () => {
  const server = startInProcess();
  const [shift] = liveShifts(dayOf(cityByCode(server.world, CITY), TEST_DATE));
  const route = [{ location_name: "Причал", starts_at: "13:00" }];
  const times = { start_time: "10:00", end_time: "20:00" };
  // Must come before the first read, since both replies are to show the changed shift.
  Object.assign(shift?.fields ?? {}, { ...times, location_name: "Набережная", route_points: route, revenue: 10_001 });

  const read = async (url: string) => {
    const reply = (await server.api("owner").get<Reply>(url)).body;
    const { shifts = [], pointShifts = [], ...sheet } = parseSheet(reply, ASKED);
    // A counter that is left out is 0.
    const [own, byPoint] = [shifts, pointShifts].map((list) =>
      list.map((each) => ({ ...each, timeCoverage: sumCoverage([each]) })),
    );
    return { sheet, own, byPoint };
  };
  const compact = await read(sheetUrl(CITY, MONTH));
  expect(compact).toEqual(await read(`/api/analysis?city=${CITY}&month=${MONTH}`));
  // Without this the equality could pass on two empty lists; the route has to give more point
  // segments than there are exits.
  expect(compact.byPoint?.length).toBeGreaterThan(compact.own?.length ?? 0);
});
