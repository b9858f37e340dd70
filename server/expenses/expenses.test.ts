/*
 * Drives the expense routes through openBook and checks the replies against the stored records,
 * the day's figures and the audit log. Each test opens its own book, in which the manager enters
 * and corrects expenses while the owner mostly decides on them. Steps inside a test build on the
 * state that earlier ones left, so their order matters, also within an array of awaited calls.
 */
import { expect, test } from "vitest";
import type { ExpenseAggregateReply, ExpenseWriteReply, FinanceReportReply } from "../../contracts/expenses";
import type { AuditFeedReply } from "../../contracts/history";
import { lockMonth } from "../closure/closure.fixture";
import { auditLog } from "../ground/audit";
import { citiesInUse } from "../ground/rights";
import { MONTH, openCity } from "../summary/summary.fixture";
import { dayOf } from "../workday/days";
import { bookedOn, expensesOf, listedExpenses } from "./records";

const DATE = "2026-07-10";
const OTHER_DATE = "2026-07-08";
/**
 * A deletion without a reason is answered 422, and so is a correction that lowers the amount, such
 * as 1000 to 999.
 */
const REASON = { reason: "Ошиблись в чеке" };

function openBook() {
  const opened = openCity();
  const manager = opened.server.api("manager");
  const fields = { city: opened.city.code, date: DATE, amount: 1000, category: "Техника", comment: "Штатив" };
  // `more` is spread last, so a test can replace a default or add a field such as `kind` or
  // `clientKey`.
  const create = (more: object = {}) => manager.post<ExpenseWriteReply>("/api/expenses", { ...fields, ...more });
  return {
    ...opened,
    manager,
    create,
    createdId: async (more?: object) => (await create(more)).body.item.id,
    change: (method: string, id: string, body: object) =>
      manager.send<ExpenseWriteReply>(method, `/api/expenses/${id}`, body),
    // compact=1 selects the paged answer, which carries the snapshot and the aggregates; the plain
    // list has neither.
    page: (query: string) => manager.get<ExpenseAggregateReply>(`/api/expenses?city=${fields.city}&compact=1&${query}`),
  };
}

test("an expense lowers its day's net and shares, advertising only the transfer, and a deletion gives it back", async () => {
  const { createdId, change, day } = openBook();
  const before = await day(DATE);
  if (!before) throw new Error("The seed lacks the day");

  // The ad goes first and is checked alone, because the expense that follows lowers the net and
  // would hide an effect of the ad.
  const ad = await createdId({ kind: "ad" });
  expect(await day(DATE)).toMatchObject({
    net: before.net,
    adminShare: before.adminShare,
    transfer: before.transfer - 1000,
  });
  const expense = await createdId();
  expect((await day(DATE))?.net).toBe(before.net - 1000);
  expect((await day(DATE))?.adminShare).toBeLessThan(before.adminShare);

  // The refused deletion must leave the ad in place, or the loop below would have nothing to
  // delete.
  expect((await change("DELETE", ad, {})).status).toBe(422);
  for (const id of [ad, expense]) await change("DELETE", id, REASON);
  // Deleted records stay in the book, but isCounted leaves them out, so the whole day has to match
  // and not just its net.
  expect(await day(DATE)).toEqual(before);
  expect((await change("PATCH", ad, { comment: "Поздно" })).status).toBe(404);
});

test("one key makes one expense, and may still stand in its corrections", async () => {
  const { createdId, change, city } = openBook();
  // Counted in the stored book and not in a reply, so that a second record under the same key
  // could not go unnoticed.
  const count = expensesOf(city).length;
  const id = await createdId({ clientKey: "dialog" });
  expect(await createdId({ clientKey: "dialog" })).toBe(id);
  expect(expensesOf(city)).toHaveLength(count + 1);
  // The key that made the expense must not turn its correction into a mere repeat: 1000 becomes
  // 1200, and the fields that are not named keep their values.
  const { body } = await change("PATCH", id, { clientKey: "dialog", amount: 1200 });
  expect(body.item).toMatchObject({ amount: 1200, comment: "Штатив", category: "Техника", approval: "pending" });
});

// A new amount or date sends an approved expense back to waiting, even from 1000 to 1001, while a
// new comment or category does not. A rejected one waits again after a new comment, but not when
// it is sent the comment it already has.
test.each([
  ["approved", { comment: "Другой", category: "аренда " }, "approved"],
  ["approved", { amount: 1000, date: DATE }, "approved"],
  ["approved", { amount: 1001 }, "pending"],
  ["approved", { amount: 999, ...REASON }, "pending"],
  ["approved", { date: OTHER_DATE }, "pending"],
  ["rejected", { comment: "Другой" }, "pending"],
  ["rejected", { comment: "Штатив" }, "rejected"],
])("%s and corrected by %j, it is %s", async (approval, correction, after) => {
  const { createdId, change, owner } = openBook();
  const id = await createdId();
  await owner.post(`/api/expenses/${id}/approval`, { approval });
  const { body } = await change("PATCH", id, correction);
  // No row starts from "pending", so an outcome of "pending" is by itself a reset.
  expect([body.item.approval, body._prev?.approval_reset]).toEqual([after, after === "pending"]);
});

// Malformed values get 400: zero, a fraction, a letter among digits, a day that February lacks.
// The last row is well formed and gets 422, because it lowers the sum and gives no reason.
test.each([
  [{ amount: 0 }, 400],
  [{ amount: 10.5 }, 400],
  [{ amount: "5о0" }, 400],
  [{ date: "2026-02-30" }, 400],
  [{ amount: 999 }, 422],
])("the correction %j is refused", async (correction, status) => {
  const { createdId, change, city } = openBook();
  expect((await change("PATCH", await createdId(), correction)).status).toBe(status);
  // The book is kept oldest first and a new record is pushed to its end, so the last one is the
  // expense just created.
  expect(expensesOf(city).at(-1)).toMatchObject({ amount: 1000, date: DATE });
});

test("nobody corrects, deletes or decides an expense that a colleague has changed unseen", async () => {
  const { createdId, change, city, owner } = openBook();
  const id = await createdId();
  // `before` holds what the client last saw. It matches the stored 1000, so this change to 1500
  // passes and makes that same `before` stale for the calls below.
  await change("PATCH", id, { amount: 1500, before: { amount: 1000 } });
  const stale = { before: { amount: 1000 } };
  const decide = (approval: string, before: string) => owner.post(`/api/expenses/${id}/approval`, { approval, before });
  // The calls run one after another, each meeting what the last one left. The stored sum is 1500
  // throughout, and the approval becomes "rejected" at the fifth call, so the sixth, which still
  // expects "pending", is refused, while the seventh repeats what already holds.
  const answers = [
    await change("PATCH", id, { amount: 1800, ...stale }),
    await change("DELETE", id, { ...REASON, ...stale }),
    // The first answer was lost, or the correction is of another field.
    await change("PATCH", id, { amount: 1500, ...stale }),
    await change("PATCH", id, { amount: 1000, comment: "Чехол", before: { comment: "Штатив" } }),
    await decide("rejected", "pending"),
    await decide("approved", "pending"),
    await decide("rejected", "pending"),
  ];
  expect(answers.map(({ status }) => status)).toEqual([409, 409, 200, 200, 200, 409, 200]);
  // The fourth call also sent the amount 1000, but its `before` named only the comment: the new
  // comment is taken and 1500 stays.
  expect(expensesOf(city).at(-1)).toMatchObject({ amount: 1500, comment: "Чехол", approval: "rejected" });
});

test("a move is a change of both days, and is logged with both dates", async () => {
  const { createdId, change, city, server } = openBook();
  const id = await createdId();
  const revisions = () => [DATE, OTHER_DATE].map((date) => dayOf(city, date).revision);
  // Worked out before the move, as plain numbers. Each day must rise by exactly one, the day left
  // behind as well as the day reached.
  const raised = revisions().map((revision) => revision + 1);
  await change("PATCH", id, { date: OTHER_DATE });
  expect(revisions()).toEqual(raised);
  expect(auditLog(server.world).at(-1)).toMatchObject({ before: { date: DATE }, after: { date: OTHER_DATE } });
});

test("a locked date takes, loses and changes no money, and what waits there can be approved, as it is counted", async () => {
  const { create, createdId, change, server, owner, city } = openBook();
  const OPEN_DATE = "2026-06-08";
  // Both must exist before the month is locked, since a creation on a locked date is refused.
  // OPEN_DATE lies in June and stays open.
  const [inside, outside] = [await createdId(), await createdId({ date: OPEN_DATE })];
  lockMonth(server.world, DATE);
  // Moving out of the locked month is refused like moving into it, because demandSumUnlocked
  // checks the old date and the new one.
  const attempts = await Promise.all([
    create(),
    change("PATCH", inside, { amount: 2000 }),
    change("PATCH", inside, { date: OPEN_DATE }),
    change("PATCH", outside, { date: DATE }),
    change("DELETE", inside, REASON),
  ]);
  expect(attempts.map(({ status }) => status)).toEqual([409, 409, 409, 409, 409]);
  const sums = () => bookedOn(city, DATE);
  const before = sums();
  const decide = (approval: string) => owner.post(`/api/expenses/${inside}/approval`, { approval });
  // A rejection would take 1000 out of the counted sums, so the lock stops it. Approval and the
  // return to "pending" pass, because isCounted holds for both states and the sums stay equal.
  expect(await decide("rejected")).toMatchObject({ status: 409, body: { code: "MONEY_LOCKED" } });
  await owner.post("/api/expenses/approve-all", { city: city.code });
  const approvalOf = (wanted: string) => listedExpenses(city).find(({ id }) => id === wanted)?.approval;
  expect([inside, outside].map(approvalOf)).toEqual(["approved", "approved"]);
  expect((await decide("pending")).status).toBe(200);
  expect(sums()).toEqual(before);
});

test("approving in all cities reaches the approver's own and no others", async () => {
  const { server, manager } = openBook();
  // Gives one flag per city, in the order of citiesInUse, so the positions in the expected array
  // stand for cities.
  const waiting = () =>
    citiesInUse(server.world).map((city) => listedExpenses(city).some(({ approval }) => approval === "pending"));
  expect((await manager.post("/api/expenses/approve-all-cities")).status).toBe(403);
  // The right is set on the account before the call; the manager, just above, is refused with 403.
  server.account("regional").rights.can_approve = true;
  await server.api("regional").post("/api/expenses/approve-all-cities");
  // The first three cities have nothing left waiting; the last two are not the approver's and keep
  // their queues.
  expect(waiting()).toEqual([false, false, false, true, true]);
});

test("pages walk one snapshot of the whole book; a change of the other kind outdates it", async () => {
  const { page, create } = openBook();
  // An empty `period` sets no month, so the aggregates and the pages cover all dates.
  const first = (await page("kind=expense&period=")).body;
  const next = `kind=expense&period=&offset=100&snapshot=${first.page.snapshot}`;
  const second = (await page(next)).body;
  // Equal numbers mean that no expense is missing or shown twice. Two pages of 100 can prove this
  // only while the book holds at most 200 of the kind.
  expect(new Set([...first.items, ...second.items].map(({ id }) => id)).size).toBe(first.aggregates.all.count);
  // The hash is taken before kind and filters are applied, so another view of the same book shares
  // it, and an added ad outdates the expense pages.
  expect((await page("kind=ad&pending=1")).body.page.snapshot).toBe(first.page.snapshot);
  await create({ kind: "ad" });
  expect((await page(next)).status).toBe(409);
});

test("the report sets the month's approved sums against the summary's turnover", async () => {
  const { page, manager, query, summary } = openBook();
  const approved = async (kind: string) => (await page(`kind=${kind}&period=${MONTH}`)).body.aggregates.period.approved;
  // The two routes reach these sums by different paths, so a disagreement about the month or about
  // what is approved shows here.
  expect((await manager.get<FinanceReportReply>(`/api/finance/report?${query()}`)).body).toMatchObject({
    revenue: (await summary()).totals.total.sum,
    expenseApproved: await approved("expense"),
    adApproved: await approved("ad"),
  });
});

test("the same sum of one day is asked about once somebody else has entered it, in whatever words", async () => {
  const { create, owner, city } = openBook();
  const taxi = { city: city.code, date: DATE, amount: 300, category: "Прочее" };
  // The empty `beside` is what makes the server ask: demandNoTwin skips the question when no list
  // is sent.
  const enter = (more: object) => owner.post<ExpenseWriteReply>("/api/expenses", { ...taxi, beside: [], ...more });
  const { id } = (await create({ amount: 300, comment: "Такси" })).body.item;
  const asked = await enter({ comment: "машина до точки" });
  // isOther is true because the sum and the date agree while the purpose does not.
  expect(asked).toMatchObject({ status: 409, body: { twins: [{ id, about: "Такси", isOther: true }] } });
  expect((await enter({ comment: "машина до точки", beside: [id] })).status).toBe(200);
  // One remembers one's own.
  expect((await enter({ comment: "машина обратно", beside: [id] })).status).toBe(200);
  // Now the owner's own entry has the same words too, and `beside` names only the manager's, so
  // the question comes again.
  expect((await enter({ comment: "машина обратно", beside: [id] })).status).toBe(409);
  // Each differs from the taxi in one thing only, date, kind or amount, and that is enough to be
  // no twin.
  const others = [{ date: OTHER_DATE }, { kind: "ad" }, { amount: 301 }];
  expect((await Promise.all(others.map(enter))).map(({ status }) => status)).toEqual([200, 200, 200]);
});

// Three ways for 8000 to leave the day: deleted, rejected, or corrected down to 80. Undoing any of
// them would bring the full sum back.
test.each<[string, (book: ReturnType<typeof openBook>, id: string) => Promise<unknown>]>([
  ["an undone deletion", ({ change }, id) => change("DELETE", id, REASON)],
  ["an undone rejection", ({ owner }, id) => owner.post(`/api/expenses/${id}/approval`, { approval: "rejected" })],
  ["an undone correction", ({ change }, id) => change("PATCH", id, { amount: 80, ...REASON })],
])("%s brings no expense back beside the one that was entered anew, unless it is meant", async (_how, take) => {
  const book = openBook();
  const { createdId, owner, day, server } = book;
  const id = await createdId({ amount: 8000 });
  const cost = async () => (await day(DATE))?.net;
  await take(book, id);
  // Read before the new entry is made, which would put its own event at the end of the log.
  const auditId = auditLog(server.world).at(-1)?.id;
  const anew = await createdId({ amount: 8000, comment: "Штатив, заново" });
  const before = await cost();
  // Unlike a creation, an undo is refused even when `beside` is missing, as the first of the two
  // 422 answers shows.
  const undo = (beside?: string[]) => owner.post("/api/audit/undo", { auditId, reason: "", beside });
  const { events } = (await owner.get<AuditFeedReply>("/api/audit")).body;
  expect(events.find((event) => event.id === auditId)?.undo).toMatchObject({ available: true, twins: [{ id: anew }] });
  expect([(await undo()).status, (await undo([])).status, await cost()]).toEqual([422, 422, before]);
  expect((await undo([anew])).status).toBe(200);
  // `cost` reads the net, so a lower value means that both expenses of 8000 now count.
  expect(await cost()).toBeLessThan(before ?? 0);
});

test("neither a late decision nor a late receipt brings a rejected expense back beside the one that was entered anew", async () => {
  const { createdId, owner, manager, server, city } = openBook();
  const decide = (id: string, more: object) => owner.post(`/api/expenses/${id}/approval`, { beside: [], ...more });
  const id = await createdId();
  await decide(id, { approval: "rejected" });
  // newTwins takes an entry as made anew only if it is later than the rejection. The minute's step
  // ensures that, which matters for the receipt: the manager sends it, and one's own entry in
  // other words is otherwise no twin.
  server.switches.setClock(server.world.now() + 60_000);
  const anew = await createdId({ comment: "Штатив, чек приложен" });
  const file = { name: "чек.pdf", type: "application/pdf", dataBase64: btoa("%PDF-1.4") };
  const answers = [
    await decide(id, { approval: "pending" }),
    await decide(id, { approval: "approved" }),
    await manager.post(`/api/expenses/${id}/files`, file),
  ];
  // The receipt comes without a `beside` list and gets 422, while the decisions carry an empty one
  // and get 409.
  expect(answers.map(({ status }) => status)).toEqual([409, 409, 422]);
  expect(listedExpenses(city).find((record) => record.id === id)?.approval).toBe("rejected");
  expect((await decide(id, { approval: "approved", beside: [anew] })).status).toBe(200);
});

test("who is overtaken in a field hears who has changed that one, and not who was last at the record", async () => {
  const { createdId, change, server, city } = openBook();
  const id = await createdId();
  const correct = (login: string, body: object) => server.api(login).send("PATCH", `/api/expenses/${id}`, body);
  // The regional account changes the amount and the owner then changes the comment, so the last
  // writer is not the one who overtook the manager's amount.
  await correct("regional", { amount: 1500, before: { amount: 1000 } });
  await correct("owner", { comment: "Штатив и чехол", before: { comment: "Штатив" } });
  const { body } = await change("PATCH", id, { amount: 1800, before: { amount: 1000 } });
  expect(body).toMatchObject({
    changedBy: server.account("regional").fullName,
    moved: [{ field: "amountMinor" }],
  });
  // The refused correction leaves both colleagues' changes standing.
  expect(expensesOf(city).at(-1)).toMatchObject({ amount: 1500, comment: "Штатив и чехол" });
});
