/*
 * Drives a working day through its HTTP routes and checks money, goods, plan, closing, reopening,
 * receipts, the live cursor and the change feed. Each test opens its own workday from the fixture,
 * sends requests through the helpers it returns, and uses the server's switches for what does not
 * come from the page. Many tests read the state first and compare it with the state afterwards, so
 * the order of the awaited calls is part of what they check.
 */
import { expect, test } from "vitest";
import type { AuditFeedReply } from "../../contracts/history";
import type { WorkdayChange } from "../../contracts/workday-api";
import { openWorkday } from "./workday.fixture";

const TOMORROW = "2026-07-17";
const PDF = { name: "чек.pdf", dataBase64: btoa("%PDF-1.7") };

test("finance follows levels, brackets, referrals and bonuses, and its parts add up to the net", async () => {
  const { save, read } = openWorkday({ city: "primorsk", date: TOMORROW, login: "admin" });
  // 5999 and 6000 lie on two sides of a bracket: the first earns 35 %, rounded to 2100, the second
  // 40 %, which is 2400.
  await save({ level_code: "SH", revenue: 5999 });
  await save({ level_code: "SH", revenue: 6000, bonus: 300 });
  await save({
    level_code: "P",
    revenue: 3010,
    trainee_name: "Тренер",
    referral_enabled: true,
    referrer_employee_id: "201",
  });
  await save({ level_code: "N", revenue: 1000, referral_enabled: true, referrer_employee_id: "201" });
  // The parts can be added up by hand: 16 009 less photo salaries of 5553, 301 for the trainee,
  // 151 for the referral and the bonus of 300 leaves 9704. Taking 3396, 485 and 485 from that
  // leaves the transfer of 5338.
  expect((await read()).finance).toMatchObject({
    sum: 16_009,
    photoSalary: 2100 + 2400 + 753 + 300,
    traineeSalary: 301,
    referralBonus: 151,
    net: 9704,
    adminShare: 3396,
    regionalShare: 485,
    regionalDirectorShare: 485,
    transfer: 5338,
  });
});

test("a corrected and an annulled add-on sale move the net by the company's part", async () => {
  const { api, post, read, shiftOf } = openWorkday();
  const { id: shiftId } = await shiftOf("Анна Ветрова");
  const before = await read();
  const path = `/api/addon-sales/${before.addonDay.shifts[shiftId]?.sales[0]?.id}`;
  // The commission of 100 in the body is a lure: a correction keeps the terms stored with the
  // sale, so it must not show in the net.
  const correct = (quantity: number) =>
    api.send("PATCH", path, {
      reason: "ошибка в сумме",
      items: [{ product_id: "1", quantity, line_total_minor: 120_000, commission_pct: 100 }],
    });

  // Six pieces are more than the shift was issued, and the refusal has to leave the sale as it was
  // for the next correction.
  expect((await correct(6)).status).toBe(422);
  await correct(3);
  expect((await read()).finance.net).toBe(before.finance.net + 300);
  // Three pieces are sold by now, so the issue cannot be lowered to two.
  expect((await post("/api/addon-issues", { shift_id: shiftId, product_id: "1", quantity: 2 })).status).toBe(422);
  await api.send("DELETE", path, { reason: "возврат" });
  // Both differences are taken from the same first reading. The sale brought 600 at first, 900
  // after the correction and nothing once annulled, hence +300 and then -600.
  expect((await read()).finance.net).toBe(before.finance.net - 600);
});

test("what two managers do to the same goods at once is refused to the slower one", async () => {
  const { api, post, read, shiftOf } = openWorkday();
  const { id: shiftId } = await shiftOf("Анна Ветрова");
  const goods = async () => (await read()).addonDay.shifts[shiftId];
  const { issued, sales } = (await goods()) ?? { issued: [], sales: [] };
  const [stock, sale] = [issued[0], sales[0]];
  const [before = 0, path] = [stock?.qty_issued, `/api/addon-sales/${sale?.id}`];
  // Both calls send the same `before` and the same quantity. The second is stale only because the
  // first has gone through.
  const handOut = () =>
    post("/api/addon-issues", { shift_id: shiftId, product_id: stock?.id, quantity: before + 1, before });
  expect([(await handOut()).status, (await handOut()).status]).toEqual([200, 409]);
  expect((await goods())?.issued[0]?.qty_issued).toBe(before + 1);

  // These items are what the dialog showed at the start. They are deliberately not read again, so
  // after the first correction they no longer match the sale.
  const shown = { reason: "ошибка", expectedItems: sale?.items };
  const correct = (total: number) => {
    const items = sale?.items.map((item) => ({ ...item, line_total_minor: total }));
    return api.send("PATCH", path, { ...shown, items });
  };
  expect([(await correct(70_000)).status, (await correct(60_000)).status]).toEqual([200, 409]);
  expect((await api.send("DELETE", path, shown)).status).toBe(409);
  // The refused correction to 60 000 and the refused void have both left the first correction
  // standing.
  expect((await goods())?.sales[0]).toMatchObject({ status: "posted", total_minor: 70_000 });
});

test("the plan conflicts only with a later change of the plan", async () => {
  const { server, api, read } = openWorkday();
  server.switches.usePlainPlan();
  const { day } = await read();
  // The revision is the one read at the start, for all three saves, so each later call sends an
  // older one than the day has.
  const savePlan = (plan: number) =>
    api.post("/api/work-day/plan", { day_id: day.id, plan, expectedRevision: day.revision });
  server.switches.deliverCheck({ employee: "Анна Ветрова", amount: 500 });

  // The check that arrived in between is a change of the day but not of its plan, so the old
  // revision is still good enough.
  expect((await savePlan(60_000)).status).toBe(200);
  // The same amount again counts as a repeated request, not as a conflict.
  expect((await savePlan(60_000)).status).toBe(200);
  // Another amount with the old revision is a real conflict, and the reply carries the stored plan
  // so that the page can show it.
  expect(await savePlan(70_000)).toMatchObject({ status: 409, body: { plan: 60_000 } });
});

test("a commit is applied whole or not at all", async () => {
  const { server, post, read } = openWorkday();
  server.switches.usePlainPlan();
  const before = await read();
  // Every body that uses this list also moves the end times to 21:00, so a commit that was applied
  // in part would show in the comparison below.
  const shifts = before.shifts.map(({ id }) => ({ id, end_time: "21:00" }));
  const last = shifts.at(-1);
  const close = (body: object) => post("/api/work-day/commit", { status: "closed", shifts, ...body });

  // In turn: a revision the day does not have, a closing without a plan, a list that leaves out a
  // shift with money, and a list that lowers a shift's revenue.
  const refusals = [
    await close({ expectedRevision: before.revision + 1 }),
    await close({ plan: 0 }),
    await close({ shifts: shifts.slice(0, -1) }),
    await close({ shifts: [...shifts.slice(0, -1), { ...last, revenue: 1 }] }),
  ];
  expect(refusals.map(({ status }) => status)).toEqual([409, 422, 422, 422]);
  // One reading after all four refusals is enough: had any of them stored something, the day would
  // differ from `before`.
  expect(await read()).toEqual(before);

  // The revision from the start is still accepted, which also shows that the refusals did not move
  // it.
  expect((await close({ expectedRevision: before.revision })).body).toMatchObject({ count: 9, nextPlanDate: TOMORROW });
  expect(await read()).toMatchObject({
    day: { status: "closed" },
    shifts: before.shifts.map((shift) => ({ ...shift, end_time: "21:00", revision: expect.any(Number) })),
  });
});

test("an old day that was corrected, or forgotten for weeks, sends nobody on to the next shift's plan", async () => {
  const { server, api } = openWorkday({ login: "owner" });
  server.switches.usePlainPlan();
  const close = async (city: string, date: string) =>
    (await api.post("/api/work-day/commit", { city, date, status: "closed" })).body;
  // Reopens the day and closes it again. Reopening a day that is still open does nothing, so the
  // first call for 16 July is a plain first closing and the second a corrected one.
  const next = async (date: string) => {
    await api.post("/api/work-day/reopen", { city: "severogorsk", date, reason: "поздний чек" });
    return (await close("severogorsk", date)).nextPlanDate;
  };
  // This day was not closed before and lies weeks back, so its closing leads to no plan.
  expect(await close("zarechye", "2026-06-24")).toMatchObject({ ok: true, nextPlanDate: null });
  expect([await next("2026-07-10"), await next("2026-07-16"), await next("2026-07-16")]).toEqual([
    null,
    TOMORROW,
    TOMORROW,
  ]);
});

test("no day is saved without a shift that has nothing but a bonus", async () => {
  const { post, read } = openWorkday();
  // Taken before the bonus shift exists, so the commit below sends a list without it.
  const shifts = (await read()).shifts.map(({ id }) => ({ id }));
  await post("/api/work-day/shift", { client_key: "bonus", employee_name: "Новичок", bonus: 500 });
  expect((await post("/api/work-day/commit", { shifts })).status).toBe(422);
  // The shift that was left out is still there: the commit was refused before it cancelled
  // anything.
  expect((await read()).shifts).toHaveLength(shifts.length + 1);
});

test("a closed day keeps its money until an approver reopens it, and still takes receipts and the report", async () => {
  const { server, api, post, read, shiftOf } = openWorkday();
  const { id, employee_id } = await shiftOf("Анна Ветрова");
  await post("/api/work-day/commit", { status: "closed" });
  const closed = await read();
  const sale = `/api/addon-sales/${closed.addonDay.shifts[id]?.sales[0]?.id}`;
  const reason = "забыли чек";

  // The correction of the sale has no items at all, and its refusal must still name the closed
  // day. So the check for an open day has to come before the body is read.
  const refused = [
    await post("/api/work-day/shift", { id, revenue: 99_000 }),
    await post(`/api/work-day/shift/${id}/cancel`, { reason }),
    await post("/api/work-day/plan", { day_id: closed.day.id, plan: 1 }),
    await post("/api/work-day/commit", { plan: 1 }),
    await post("/api/checks/manual", { shift_id: id, employee_id, amount: 500 }),
    await post("/api/photographer/check", { amount: 500 }),
    await post("/api/addon-issues", { shift_id: id, product_id: "1", quantity: 9 }),
    await api.send("PATCH", sale, { reason }),
    await api.send("DELETE", sale, { reason }),
  ];
  // The set folds nine equal answers into one entry, so a single different status or code makes
  // the test fail.
  expect(new Set(refused.map(({ status, body }) => `${status} ${body.code}`))).toEqual(new Set(["409 DAY_CLOSED"]));
  expect((await post("/api/work-day/report", { business_day_id: closed.day.id, cash: 1 })).status).toBe(200);
  expect((await post("/api/shipment-receipt", PDF)).body).toMatchObject({ count: 1 });

  const owner = server.api("owner");
  await owner.send("PATCH", "/api/cities/1", { admin_pct: 0.5 });
  // The city's share was changed after the closing, yet the day still counts with the terms it was
  // closed with.
  expect((await read()).finance).toEqual(closed.finance);
  expect((await post("/api/work-day/reopen", { reason })).status).toBe(403);
  // "ask" is refused and changes nothing, "present" opens the day, the same choice again is
  // accepted quietly, and "agreed" contradicts what was already decided.
  const reopen = async (terms: string) =>
    (await owner.post("/api/work-day/reopen", { city: closed.city, date: closed.date, reason, terms })).status;
  // The last one comes from a colleague, who was asked at the same time.
  expect([await reopen("ask"), await reopen("present"), await reopen("present"), await reopen("agreed")]).toEqual([
    409, 200, 200, 409,
  ]);
  expect(await read()).toMatchObject({ day: { status: "open" }, finance: { adminPct: 0.5 } });
  const { events } = (await owner.get<AuditFeedReply>("/api/audit?limit=1")).body;
  const paidBy = { label: "Условия оплаты", afterText: "новые" };
  // The choice of the new terms has to be readable in the latest audit entry, not only in the
  // finance.
  expect(events[0]?.presentation?.diff).toContainEqual(expect.objectContaining(paidBy));
});

test("a receipt is served as what its bytes are, and markup is not accepted as one", async () => {
  const { server, post, query } = openWorkday();
  // Name and type both claim an image. The refusal can only come from the bytes.
  const page = { name: "чек.png", type: "image/png", dataBase64: btoa("<script>") };
  expect((await post("/api/shipment-receipt", page)).status).toBe(422);
  const { body } = await server.api("manager").post<{ items: { id: string }[] }>("/api/shipment-receipt", {
    city: "severogorsk",
    date: "2026-07-16",
    type: "text/html",
    ...PDF,
  });
  // The upload declared text/html, but the file has to come back with the type that its first
  // bytes show.
  const file = await server.connect("observer")(`/api/shipment-receipt?${query}&fileId=${body.items[0]?.id}`);
  expect([file.headers.get("Content-Type"), await file.text()]).toEqual(["application/pdf", "%PDF-1.7"]);
});

test("a payment takes ten receipts, and the repeat of one of them is no eleventh", async () => {
  const { post } = openWorkday();
  const attach = async (key: number) => (await post("/api/shipment-receipt", { ...PDF, clientKey: `k${key}` })).status;
  for (let key = 1; key <= 10; key++) await attach(key);
  // The eleventh key is over the limit, while the tenth is known already, so its repeat succeeds
  // although the payment is full.
  expect([await attach(11), await attach(10)]).toEqual([422, 200]);
});

test("the cursor moves with business data only, and a city's with its own only", async () => {
  const { server, api, save } = openWorkday({ login: "owner" });
  const cursor = async (city: string) =>
    (await api.get<{ g: number; c: number }>(`/api/live-cursor?city=${city}`)).body;
  const start = await cursor("severogorsk");

  // None of these four may move the cursor: a ping, preferences, the reading of a day without
  // data, and a save with a negative revenue.
  await api.post("/api/presence/ping", { city: "severogorsk" });
  await api.post("/api/user-prefs", { prefs: {} });
  await api.get("/api/work-day?city=severogorsk&date=2026-08-01");
  await save({ revenue: -5 });
  expect(await cursor("severogorsk")).toEqual(start);

  server.switches.deliverCheck({ city: "primorsk", employee: "201", amount: 500 });
  // A change in another city raises the common number `g` and leaves this city's `c` alone.
  expect(await cursor("severogorsk")).toMatchObject({ g: start.g + 1, c: start.c });
  await api.send("PATCH", "/api/cities/1", { regional_pct: 0.1 });
  // `c` is no counter of its own: it takes the value that `g` has at the city's change, here
  // start.g + 2.
  expect(await cursor("severogorsk")).toMatchObject({ g: start.g + 2, c: start.g + 2 });
});

test("the feed announces an empty day's first change, in order and once", async () => {
  const { api, save, query } = openWorkday({ date: TOMORROW });
  const feed = async (since: number) =>
    (await api.get<{ changes: WorkdayChange[]; lastId: number }>(`/api/presence/changes?${query}&since=${since}`)).body;
  const { lastId } = await feed(0);
  expect(lastId).toBeGreaterThan(0);

  await save({ client_key: "row", employee_name: "Егор Лапин", revenue: 500 });
  // The same client key leads to the row that was just added, so this is an edit of it and not a
  // second shift.
  await save({ client_key: "row", revenue: 300, camera: "Sony A7", reason: "опечатка" });
  const next = await feed(lastId);
  // Formatted sums can contain no-break spaces, so all white space is made plain before the texts
  // are compared.
  expect(next.changes.map(({ actorName, summary }) => `${actorName}: ${summary}`.replace(/\s/g, " "))).toEqual([
    "Ольга Громова: добавлен выход «Егор Лапин»",
    "Ольга Громова: выход «Егор Лапин» — сбор 500 ₽ → 300 ₽ (опечатка), камера",
  ]);
  // Asking again from the last id brings nothing, so a page that polls does not announce a change
  // twice.
  expect((await feed(next.lastId)).changes).toEqual([]);
});
