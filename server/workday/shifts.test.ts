/*
 * Checks how shifts are saved and cancelled, through the replies and through the day as it is read
 * afterwards. Each test opens a workday of its own, so none depends on what another has left. The
 * conflict tests share one pattern: read a revision or a total, let something else change the
 * shift, then send the old value. A refusal has to leave the stored state alone, which is why many
 * tests compare both the status and the data.
 */
import { expect, test } from "vitest";
import { openWorkday } from "./workday.fixture";

/**
 * These names have to match people whose shifts the fixture already has, since shifts are found
 * and checks delivered by them.
 */
const ANNA = "Анна Ветрова";
const GLEB = "Глеб Орлов";

test("a save without id updates the row of its client key and keeps what it leaves out", async () => {
  const { save, read } = openWorkday({ date: "2026-07-17" });
  const first = await save({ client_key: "row", employee_name: "Гость", camera: "Sony A7", phone: "1", revenue: 500 });
  // The empty phone is sent and so clears the stored one; the camera is left out and stays. The
  // match on a list also requires its length, so a second row would fail the test.
  await save({ client_key: "row", revenue: 900, phone: "" });
  expect((await read()).shifts).toMatchObject([
    { id: first.body.shift.id, client_key: "row", camera: "Sony A7", phone: "", revenue: 900 },
  ]);
});

test("a first save that arrives after a later one of its row is refused", async () => {
  const { save, read } = openWorkday({ date: "2026-07-17" });
  // Revision 0 says that the sender believes the row does not exist yet. Once "R6" has created it,
  // the same claim with "R" is a conflict.
  const first = (camera: string) => save({ client_key: "row", expected_revision: 0, camera });
  expect([(await first("R6")).status, (await first("R")).status]).toEqual([200, 409]);
  expect((await read()).shifts).toMatchObject([{ camera: "R6" }]);
});

// A check moves the takings alone, so a camera typed meanwhile still fits. Point and camera share
// the revision of typed fields, and therefore collide.
test.each([
  ["a check", "the camera", 200],
  ["a check", "the takings", 409],
  ["a colleague's point", "the camera", 409],
  ["a colleague's other row", "the takings", 200],
  ["a colleague's save that changed nothing", "the takings", 200],
] as const)("after %s, a save of %s is answered %i", async (meanwhile, edit, status) => {
  const { server, save, shiftOf } = openWorkday();
  const { id, revision, location_name } = await shiftOf(ANNA);
  // The table holds functions, so that just the chosen event runs.
  await {
    "a check": () => server.switches.deliverCheck({ employee: ANNA, amount: 600 }),
    "a colleague's point": () => save({ id, location_name: "Причал" }),
    "a colleague's other row": () => save({ client_key: "other" }),
    "a colleague's save that changed nothing": () => save({ id, location_name }),
  }[meanwhile]();
  // Read after the event, unlike the revision above. An accepted camera save must keep the takings
  // that include the 600 of the new check, and a refused save must leave exactly this state.
  const before = await shiftOf(ANNA);

  const change = edit === "the camera" ? { camera: "Nikon Z" } : { revenue: 20_000 };
  const reply = await save({ id, expected_revision: revision, ...change });

  const conflict = { code: "WORK_SHIFT_REVISION_CONFLICT", revision: before.revision };
  expect(reply).toMatchObject({ status, body: status === 409 ? conflict : { ok: true } });
  expect(await shiftOf(ANNA)).toMatchObject(status === 409 ? before : { revenue: before.revenue, ...change });
});

test.each([
  [{ revenue: 3000 }, 422],
  [{ revenue: 3000, reason: " ок " }, 422],
  [{ revenue: "много" }, 400],
  [{ bonus: -1 }, 400],
  [{ end_time: "24:00" }, 400],
  [{ employee_id: "201" }, 422],
  [{ business_day_id: "d1-2026-07-17" }, 409],
])("%o is refused with %i and changes nothing", async (body, status) => {
  const { save, read, shiftOf } = openWorkday();
  const before = await read();
  // A valid new camera goes along with each bad value, so a save that stored part of the body
  // before refusing would show in the comparison.
  expect((await save({ id: (await shiftOf(ANNA)).id, camera: "Nikon Z", ...body })).status).toBe(status);
  expect(await read()).toEqual(before);
});

test("whoever still sees the question about a check on top of typed takings does not overwrite a colleague's answer", async () => {
  const { server, save, shiftOf } = openWorkday();
  const { id } = await shiftOf(ANNA);
  await save({ id, revenue: 30_000 });
  server.switches.deliverCheck({ employee: ANNA, amount: 600 });
  const { revision, revenue } = await shiftOf(ANNA);
  const answer = async (takings: number) =>
    (await save({ id, revenue: takings, expected_revision: revision, reason: "чек уже был в сборе" })).status;
  // The check makes 30,600 of the typed 30,000. The first answer confirms that total and changes
  // no amount, but still counts as an answer: the second, sent with the same revision, gets 409.
  expect([await answer(revenue), await answer(30_000), (await shiftOf(ANNA)).revenue]).toEqual([200, 409, 30_600]);
});

test("a cancelled shift takes its checks out of the money, stays in the archive and cancels again quietly", async () => {
  const { post, save, read, checks, shiftOf } = openWorkday();
  const { id, revenue, check_total } = await shiftOf(GLEB);
  const [before, checksBefore] = [await read(), await checks()];

  const cancel = () => post(`/api/work-day/shift/${id}/cancel`, { reason: "не тот город" });
  const reply = await cancel();
  // The second cancel has to give the same reply as the first, body included, so a repeated
  // request does no harm.
  expect([reply.status, await cancel()]).toEqual([200, reply]);

  expect(await read()).toMatchObject({
    finance: { sum: before.finance.sum - revenue },
    deletedShifts: [{ id, revenue, deletion_reason: "не тот город", deleted_by: "Ольга Громова" }],
  });
  // The check list falls by the sum of the shift's checks, while the finance above falls by its
  // takings; the two are separate figures.
  expect((await checks()).total).toBe(checksBefore.total - check_total);
  expect(await save({ id })).toMatchObject({ status: 404, body: { error: "Выход не найден" } });
});

test("a check that arrives while the reason is being written is not voided with the shift", async () => {
  const { server, post, shiftOf } = openWorkday();
  const { id, revenue: expected_revenue } = await shiftOf(GLEB);
  server.switches.deliverCheck({ employee: GLEB, amount: 600 });
  const cancel = async (seen: number) =>
    (await post(`/api/work-day/shift/${id}/cancel`, { reason: "не вышел", expected_revenue: seen })).status;
  // The old total no longer matches after the check of 600, so the shift stays, with the check in
  // its takings. Repeating the cancel with the new total succeeds.
  expect([await cancel(expected_revenue), (await shiftOf(GLEB)).revenue]).toEqual([409, expected_revenue + 600]);
  expect(await cancel(expected_revenue + 600)).toBe(200);
});

test("goods hold a shift; an approver may still cancel it as a test while it has no money", async () => {
  const { post, read, shiftOf } = openWorkday({ login: "owner" });
  const [idle, earning] = [await shiftOf("Вера Зимина"), await shiftOf(ANNA)];
  await post("/api/addon-issues", { shift_id: idle.id, product_id: "1", quantity: 2 });
  // The day's revision is read after the goods are issued, so that it is current. The same body
  // serves all three requests, which works because the two refusals leave that revision valid.
  const body = { reason: "проверка", is_test: true, expected_revision: (await read()).revision };

  expect((await post(`/api/work-day/shift/${idle.id}/cancel`, body)).body).toMatchObject({
    code: "linked_addons",
    dependencies: { issuedQty: 2, postedSales: 0, durationMinutes: null },
  });
  // Anna's shift has takings, so even the approver's test cancel is refused; the idle one passes
  // despite its two issued units.
  expect((await post(`/api/work-day/shift/${earning.id}/cancel-test`, body)).status).toBe(409);
  expect((await post(`/api/work-day/shift/${idle.id}/cancel-test`, body)).status).toBe(200);
});
