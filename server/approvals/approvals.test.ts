/*
 * Drives the approval routes through the in-process server and checks statuses, lists, the day's
 * net and the audit log. Expenses are pushed straight into a city's records, so a test starts from
 * the exact state it needs and only the reads and decisions pass through the API.
 */
import { expect, test } from "vitest";
import type { ApprovalQueueReply, ApprovedExpensesReply } from "../../contracts/approvals";
import { expensesOf } from "../expenses/records";
import { auditLog } from "../ground/audit";
import { TEST_DATE } from "../in-process";
import { expense, openCity } from "../summary/summary.fixture";

const QUEUE = "/api/expenses/pending-all";
const JOURNAL = "/api/expenses/approved-all";

test("a rejected expense leaves its day's net, comes back with the undo, and a repeat changes nothing", async () => {
  const { server, owner, city, day } = openCity();
  expensesOf(city).push(expense(TEST_DATE, 1000, { id: "x", approval: "pending" }));
  // A day without a net gives NaN, which equals none of the expected differences, so the test
  // fails instead of comparing with 0.
  const net = (await day(TEST_DATE))?.net ?? Number.NaN;

  async function decide(approval: string) {
    const { status } = await owner.post("/api/expenses/x/approval", { approval });
    const waits = (await owner.get<ApprovalQueueReply>(QUEUE)).body.items.some(({ id }) => id === "x");
    const events = auditLog(server.world).filter(({ entityId }) => entityId === "x").length;
    return [status, waits, ((await day(TEST_DATE))?.net ?? 0) - net, events];
  }

  // Each row is status, still in the queue, change of the net, audit events. A pending expense
  // already counts in the net, so rejecting 1000 raises it by 1000; the repeat and the unknown
  // decision add no event.
  expect(await decide("rejected")).toEqual([200, false, 1000, 1]);
  expect(await decide("rejected")).toEqual([200, false, 1000, 1]);
  expect(await decide("pending")).toEqual([200, true, 0, 2]);
  expect(await decide("none")).toEqual([400, true, 0, 2]);
  expect(await decide("approved")).toEqual([200, false, 0, 3]);
});

test.each([
  ["manager", 403, 403],
  ["admin", 403, 403],
  ["observer", 200, 403],
  ["owner", 200, 200],
])("%s reads with %i and decides with %i", async (login, reads, decides) => {
  const { server, city } = openCity();
  expensesOf(city).push(expense(TEST_DATE, 1000, { id: "x", approval: "pending" }));
  const api = server.api(login);
  const replies = [api.get(QUEUE), api.get(JOURNAL), api.post("/api/expenses/x/approval", { approval: "approved" })];
  expect((await Promise.all(replies)).map(({ status }) => status)).toEqual([reads, reads, decides]);
});

test("an approver of one city gets nothing of the others", async () => {
  const { server } = openCity();
  server.account("manager").rights.can_approve = true;
  const api = server.api("manager");
  for (const path of [QUEUE, JOURNAL]) {
    const { items } = (await api.get<ApprovalQueueReply>(path)).body;
    expect(new Set(items.map(({ city }) => city))).toEqual(new Set(["severogorsk"]));
  }
  // A foreign city that is asked for by name is refused, not answered with an empty list.
  expect((await api.get(`${JOURNAL}?city=aksai`)).status).toBe(403);
});

// Words are searched across fields, with ё read as е, and an author may be given in part. A
// category must match whole, so «арен» finds nothing.
test.each([
  ["", "c b a"],
  ["&kind=ad", "c"],
  ["&q=северогорск 02.01", "b"],
  ["&q=ВЕДРО", "a"],
  ["&category=аренда", "b"],
  ["&category=арен", ""],
  ["&author=вера", "a"],
  ["&office=1", "b a"],
])("the journal under «%s» holds «%s»", async (query, ids) => {
  const { owner, city } = openCity();
  expensesOf(city).push(
    expense("2020-01-01", 1, { id: "a", comment: "Вёдро в офис", createdBy: "Вера Зимина" }),
    expense("2020-01-02", 2, { id: "b", category: "Аренда", comment: "Офис" }),
    expense("2020-01-03", 3, { id: "c", kind: "ad" }),
    expense("2020-01-03", 4, { id: "rejected", approval: "rejected" }),
    expense("2020-01-03", 5, { id: "deleted", deleted: { by: "", reason: "", at: 0 } }),
  );
  // The end date keeps out whatever the city holds after 2020.
  const { items } = (await owner.get<ApprovedExpensesReply>(`${JOURNAL}?to=2020-12-31${query}`)).body;
  expect(items.map(({ id }) => id).join(" ")).toBe(ids);
});

test("what is approved between two pages repeats no record and skips none", async () => {
  const { owner, city } = openCity();
  const page = async (query: string) => (await owner.get<ApprovedExpensesReply>(`${JOURNAL}?${query}`)).body;
  const whole = await page("limit=20");
  const first = await page("limit=10");
  // This one must sort ahead of the cursor. Pages counted by offset would show the tenth record
  // twice.
  expensesOf(city).push(expense(TEST_DATE, 1000, { id: "new" }));
  const second = await page(`limit=10&cursor=${first.nextCursor}`);
  expect([...first.items, ...second.items]).toEqual(whole.items);
});
