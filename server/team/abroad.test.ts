/*
 * Walks one photographer through a single server, so each step builds on the one before. The owner
 * closes the sign-in, the manager opens it again, and the owner then moves the card to another
 * city. Once the clock is past the running shift, the payslip must name the old city's debt.
 */
import { expect, test } from "vitest";
import type { RosterEmployee } from "../../contracts/team";
import { startInProcess } from "../in-process";

test("a closed sign-in is opened from the card, and who has moved abroad reads what the old city still owes", async () => {
  const server = startInProcess({});
  const { employeeId = "" } = server.account("photographer");
  const owner = server.api("owner");
  async function card(city = "severogorsk"): Promise<RosterEmployee> {
    const { employees } = (await owner.get<{ employees: RosterEmployee[] }>(`/api/employees?city=${city}`)).body;
    // `expect.unreachable` throws, so a card missing from the roster fails here and not at a later
    // assertion.
    return employees.find(({ id }) => id === employeeId) ?? expect.unreachable();
  }
  await owner.post(`/api/employees/${employeeId}/revoke-access`);
  expect((await card()).sign_in?.state).toBe("closed");
  await server.api("manager").post(`/api/employees/${employeeId}/open-access`);
  const shown = await card();
  expect(shown.sign_in?.state).toBe("open");

  const payslip = async (month = "2026-07") =>
    (await server.api("photographer").get(`/api/my/payslip?month=${month}`)).body;
  // Read before the move, because `left` is the very sum that must later appear as owed abroad.
  const { left, owedAbroad: before } = await payslip();
  // The roster entry goes back whole with another city, so its `_offlineCurrent` baseline travels
  // along.
  expect((await owner.post("/api/employees", { ...shown, city: "aksai" })).status).toBe(200);
  // Until its end the running shift keeps them where it is.
  server.switches.setClock("2026-07-18T12:00:00+03:00");
  expect(before).toEqual([]);
  for (const month of ["2026-07", "2026-08"])
    expect((await payslip(month)).owedAbroad).toEqual([{ city: "Северогорск", currencyCode: "RUB", left }]);
});
