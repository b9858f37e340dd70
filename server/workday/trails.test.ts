/*
 * Checks what the audit log holds after requests to the server: which events, in which order and
 * with which values. Each test opens its own server through the fixture, makes its writes there
 * and then reads the log of that server's world. The expected arrays must agree in length with the
 * log, so an extra event fails a test too.
 */
import { expect, test } from "vitest";
import { auditLog } from "../ground/audit";
import { TEST_DATE } from "../in-process";
import { openWorkday } from "./workday.fixture";

const ANNA = "Анна Ветрова";

test("a shift's edit stands in the audit log with both values, its author and the reason", async () => {
  const { server, save, shiftOf } = openWorkday();
  const { id, camera } = await shiftOf(ANNA);
  await save({ id, revenue: 9000, camera: "Nikon Z", reason: "опечатка" });
  // The entry's money fields are in minor units, so 9000 is logged as 900_000, while sumChecks
  // stays in whole units: 9000 is less than 11_400, hence the suspicion.
  expect(auditLog(server.world)).toMatchObject([
    {
      action: "work_day.shift_edit",
      ts: expect.stringMatching(/^2026-07-16 15:42:\d\d$/),
      actor: { login: "manager" },
      source: "crm",
      city: "severogorsk",
      reason: "опечатка",
      before: { employee_name: ANNA, revenueMinor: 1_140_000, camera },
      after: { employee_name: ANNA, revenueMinor: 900_000, camera: "Nikon Z" },
      target: { route: "today", entityType: "work_shift", shiftId: id, businessDate: TEST_DATE },
      detail: { suspicion: "underpayment", sumChecks: 11_400, dayWasClosed: false, shipmentWasMarked: false },
    },
  ]);
});

test("a change of an old day says that it had been closed and sent, with one event for each record", async () => {
  const date = "2026-07-10";
  const { server, post, read } = openWorkday({ date, login: "owner" });
  const { shifts, addonDay } = await read();
  // A shift without an entry in addonDay.shifts is taken, so that cancelling it is expected to log
  // only the shift and its checks.
  const shift = shifts.find(({ id }) => !addonDay.shifts[id]);
  await post("/api/work-day/reopen", { reason: "лишний выход" });
  await post(`/api/work-day/shift/${shift?.id}/cancel`, { reason: "не работал" });

  const old = { target: { businessDate: date }, detail: { dayWasClosed: true, shipmentWasMarked: true } };
  expect(auditLog(server.world)).toMatchObject([
    { ...old, action: "work_day.reopen", before: { status: "closed" }, after: { status: "open" } },
    { ...old, action: "work_day.shift_delete", before: { revenueMinor: (shift?.revenue ?? 0) * 100 } },
    ...Array(shift?.check_count).fill({ ...old, action: "check.delete" }),
  ]);
});

test("a receipt's event names the file and does not hold it", async () => {
  const { server, post } = openWorkday();
  // The text decodes to eight bytes, hence the size below; toEqual would fail if the content stood
  // beside these facts.
  await post("/api/shipment-receipt", { name: "чек.pdf", dataBase64: btoa("%PDF-1.7") });
  expect(auditLog(server.world).map(({ after }) => after?.receipts)).toEqual([
    [{ id: expect.any(String), name: "чек.pdf", type: "application/pdf", size: 8, sha256: expect.any(String) }],
  ]);
});
