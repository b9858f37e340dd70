/*
 * Sends chains of offline commands to a test server and checks which pass, which are refused and
 * which end in a conflict. `offlineDevice` reads the day once; every command it sends carries that
 * first read and the key of the last accepted command before it. The server must therefore tell
 * the chain's own changes from those of others, which the tests make with plain calls or arriving
 * checks. Commands are awaited one by one, because each envelope depends on the answers before it.
 */
import { expect, test } from "vitest";
import { TEST_DATE } from "../in-process";
import { openWorkday } from "./workday.fixture";

const VERA = "Вера Зимина";

/** A device that has read the day and lost the network: all its commands are one chain on that read. */
async function offlineDevice() {
  const workday = openWorkday();
  const { server, api, read, shiftOf } = workday;
  server.switches.usePlainPlan();
  // Delivered before the read, so the device knows this check and its 1500 is already part of
  // `shift.revenue`, from which the tests count.
  const check = server.switches.deliverCheck({ employee: VERA, amount: 1500 });
  const { day, city, offlineCurrent, offlineOperations } = await read();
  const shift = await shiftOf(VERA);
  // Keys of accepted commands only. A refused one leaves no link, and the next command takes the
  // same number again.
  const keys: string[] = [];

  async function send(offlineOperation: string, method: string, path: string, fields: object) {
    const clientKey = `op:command-${keys.length}`;
    const envelope = {
      offlineProtocol: 3,
      offlineOperation,
      clientKey,
      previousClientKey: keys.at(-1),
      entityKey: `workday:${day.id}`,
    };
    // Never renewed: even the last command of a chain states what the device saw before it lost
    // the network.
    const expected = { expectedActor: offlineOperations.actor, expectedCity: city, expectedCurrent: offlineCurrent };
    const answer = await api.send(method, path, { ...fields, ...envelope, ...expected });
    if (answer.body.ok) keys.push(clientKey);
    return answer;
  }
  const saveRow = (fields: object) =>
    send("workday.shift", "POST", "/api/work-day/shift", { city, date: TEST_DATE, ...fields });
  // The 1500 of the first read in minor units. It stays the same after the chain's own
  // corrections.
  const seen = { expected_amount_minor: 150_000 };
  return {
    ...workday,
    day,
    shift,
    check,
    saveRow,
    // Names the row by its id and first revision; `saveRow` alone sends neither, as for a row that
    // the device has made itself.
    saveShift: (fields: object) => saveRow({ id: shift.id, expected_revision: shift.revision, ...fields }),
    plan: (plan: number) =>
      send("workday.plan", "POST", "/api/work-day/plan", { day_id: day.id, plan, expectedRevision: day.revision }),
    edit: (amount: number, reason?: string) =>
      send("check.edit", "PATCH", `/api/checks/${check.id}`, { ...seen, amount, reason }),
    remove: (reason?: string) => send("check.delete", "DELETE", `/api/checks/${check.id}`, { ...seen, reason }),
    // Comes from outside the chain: it adds 700 to the takings and no key.
    checkArrives: () => server.switches.deliverCheck({ employee: VERA, amount: 700 }),
    takings: async () => (await shiftOf(VERA)).revenue,
  };
}

test("a chain of plans passes its own changes and arriving checks, but not a colleague's plan", async () => {
  const { plan, checkArrives, read, api, day } = await offlineDevice();
  await plan(50_000);
  checkArrives();
  await plan(60_000);
  // The answer's `offlineAfter` must equal what a fresh read gives, although a check has arrived
  // meanwhile.
  expect((await plan(50_000)).body).toMatchObject({ plan: 50_000, offlineAfter: (await read()).offlineCurrent });
  // Sent without the envelope, so to the server it is somebody else's change.
  await api.post("/api/work-day/plan", { day_id: day.id, plan: 70_000 });
  expect((await plan(80_000)).body).toMatchObject({
    conflict: true,
    code: "WORK_DAY_PLAN_CONFLICT",
    current: { day: { plan: 70_000 } },
  });
});

test("takings that the chain raised come down without a reason, as far as where they began", async () => {
  const { saveShift, shift, takings } = await offlineDevice();
  await saveShift({ revenue: shift.revenue + 5000 });
  // This lowers the takings by 4500, yet they stay 500 above the first read, so no reason is
  // needed. One unit below that read needs one, and the refused command changes nothing.
  expect((await saveShift({ revenue: shift.revenue + 500 })).status).toBe(200);
  expect((await saveShift({ revenue: shift.revenue - 1 })).body.code).toBe("REASON_REQUIRED");
  expect(await takings()).toBe(shift.revenue + 500);
});

test("the chain's own correction of a check does not hide a check that arrived before it", async () => {
  const { saveShift, edit, shift, checkArrives, takings } = await offlineDevice();
  checkArrives();
  await edit(2000);
  // This save does not touch the takings, so the unseen check is no obstacle. The next one sets
  // them without knowing of the 700 and must conflict.
  expect((await saveShift({ camera: "12" })).status).toBe(200);
  expect((await saveShift({ revenue: shift.revenue + 9000 })).body).toMatchObject({
    conflict: true,
    code: "WORK_SHIFT_REVISION_CONFLICT",
  });
  // 700 from the arrived check and 500 from the correction of 1500 to 2000.
  expect(await takings()).toBe(shift.revenue + 1200);
});

test("a new row is found again by its key, and a colleague's change of it is a conflict", async () => {
  const { saveRow, save, read } = await offlineDevice();
  const row = { client_key: "row-1", employee_name: "Новенький" };
  await saveRow({ ...row, revenue: 5000 });
  // Sent without an id: the same `client_key` must lead to the row already made, not to a second
  // one.
  await saveRow({ ...row, revenue: 4000 });
  expect((await read()).shifts.filter(({ client_key }) => client_key === "row-1")).toMatchObject([{ revenue: 4000 }]);
  // The fixture's plain `save` plays the colleague here.
  await save({ ...row, revenue: 6000 });
  expect((await saveRow({ ...row, revenue: 7000 })).body.conflict).toBe(true);
});

test("corrections move the takings by the difference, and a deleted check stays in the list", async () => {
  const { edit, remove, shift, check, checks, read, takings, checkArrives } = await offlineDevice();
  // In turn: a lower amount without a reason, a zero even with one, a fraction of a unit, and a
  // deletion without a reason.
  const refused = [await edit(1200), await edit(0, "ошибка"), await edit(1600.5), await remove()];
  expect(refused.map(({ status }) => status)).toEqual([422, 400, 400, 422]);
  checkArrives();
  await edit(2000);
  // Lower than 2000 but not than the 1500 first seen, so it needs no reason; the 1200 after it
  // does.
  await edit(1800);
  await edit(1200, "ошибка");
  // The check went from 1500 to 1200, which is the 300 taken off; the 700 is the other check.
  expect(await takings()).toBe(shift.revenue + 700 - 300);

  await remove("двойной");
  // The deletion takes off the remaining 1200, so with the earlier 300 the whole 1500 is gone.
  expect(await takings()).toBe(shift.revenue + 700 - 1500);
  const { items, events } = await checks();
  expect(items.find(({ id }) => id === check.id)).toMatchObject({
    amount: 1200,
    voided: true,
    deletionReason: "двойной",
  });
  // Newest first: the deletion stands before the last correction.
  expect(events.slice(0, 2)).toMatchObject([
    { kind: "check_deleted", prev: 1200 },
    { kind: "check_edited", prev: 1800, amount: 1200 },
  ]);
  expect((await read()).offlineCurrent.checks.map(({ id }) => id)).not.toContain(check.id);
  expect((await edit(1300)).body.conflict).toBe(true);
});

test("a colleague's correction is a conflict; a closed day only refuses, so the command can be tried again", async () => {
  const { edit, api, check, post } = await offlineDevice();
  await api.send("PATCH", `/api/checks/${check.id}`, { amount: 1700, expected_amount_minor: 150_000 });
  expect((await edit(2000)).body).toMatchObject({ conflict: true, code: "CHECK_CONFLICT" });
  await post("/api/work-day/commit", { status: "closed", plan: 1000 });
  // The same command that has just met a conflict. The colleague's 1700 still stands, so the
  // closed day must be noticed before the amounts are compared.
  const { body } = await edit(2000);
  expect([body.code, body.conflict]).toEqual(["DAY_CLOSED", undefined]);
});

test("takings that were put right by hand do not fall again with the check that was wrong", async () => {
  const { remove, save, shift, takings } = await offlineDevice();
  await save({ id: shift.id, revenue: shift.revenue - 1500, reason: "двойной чек" });
  await remove("двойной");
  // The correction by hand had already taken the 1500 off; taking it off again would leave the
  // takings 3000 lower.
  expect(await takings()).toBe(shift.revenue - 1500);
});
