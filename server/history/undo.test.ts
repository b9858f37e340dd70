/*
 * Changes records through the API, takes the changes back by the ids of their audit events, and
 * checks both the reply and what the records then hold. The shared setup opens a workday and gives
 * helpers that read the newest event, undo an event and read one shift's takings. The newest event
 * has to be read before anything else is logged, since its id is what the undo is given. A refusal
 * for the state of a record is expected as 422 and one for missing rights as 403. The target kept
 * by the day plan has a setup of its own.
 */
import { expect, test } from "vitest";
import type { AuditFeedReply } from "../../contracts/history";
import { grantsOf } from "../access/grants";
import { lockMonth } from "../closure/closure.fixture";
import { planAt } from "../day-plan/plan.fixture";
import type { ApiClient } from "../in-process";
import { TEST_DATE } from "../in-process";
import { openWorkday } from "../workday/workday.fixture";

const city = "severogorsk";

async function openLog() {
  const workday = openWorkday();
  const { server, shiftOf } = workday;
  server.switches.usePlainPlan();
  const owner = server.api("owner");
  const { id } = await shiftOf("Анна Ветрова");
  // Fails loudly on an empty log, so that a change which wrote no event cannot pass for one with
  // an undefined id.
  const newest = async () => {
    const [event] = (await owner.get<AuditFeedReply>("/api/audit?limit=1")).body.events;
    if (!event) throw new Error("the log is empty");
    return event;
  };
  // The reason is left empty on purpose of the cases below: the undo then writes its own default,
  // which the first test looks for.
  const undo = (auditId: number) => owner.post("/api/audit/undo", { auditId, reason: "" });
  // The takings are a function and not a value, so each call reads the shift anew. The id can be
  // kept, as it does not change with the sum.
  return { ...workday, owner, id, newest, undo, takings: async () => (await shiftOf("Анна Ветрова")).revenue };
}

test("an undo brings the sum back once, needs no reason and leaves an event of its own", async () => {
  const { save, id, newest, undo, takings, owner } = await openLog();
  await save({ id, revenue: 9000, reason: "опечатка" });
  const { id: event, undo: first } = await newest();
  const reply = await undo(event);
  // The entries run in order: the second undo is sent first and the takings are read after it. The
  // repeated request gets the earlier reply and does not write the sum again.
  expect([first, await undo(event), await takings()]).toEqual([{ available: true }, reply, 11_400]);
  // Two events in total, the save and one undo, show that the repeated request has logged nothing.
  // The undone event is no longer offered.
  expect((await owner.get<AuditFeedReply>("/api/audit")).body).toMatchObject({
    total: 2,
    events: [{ detail: { undoes: event, reason: "Отмена изменения" } }, { id: event, undo: { available: false } }],
  });
});

test("quick saves are undone newest first; a colleague's later sum stays", async () => {
  const { save, id, newest, undo, takings } = await openLog();
  await save({ id, revenue: 12_000 });
  await save({ id, revenue: 13_000 });
  const last = (await newest()).id;
  // The earlier save left 12 000 but the shift now holds 13 000, so its undo is refused until the
  // later one has been taken back.
  expect((await undo(last - 1)).status).toBe(422);
  // The first undo goes from 13 000 to 12 000, which is what the earlier event left. That makes
  // the second possible, from 12 000 to the initial 11 400.
  expect([(await undo(last)).status, (await undo(last - 1)).status, await takings()]).toEqual([200, 200, 11_400]);
  await save({ id, revenue: 15_000 });
  const raised = (await newest()).id;
  // This later sum stands in the way: undoing the rise to 15 000 would overwrite 16 000 with a
  // value that nobody compared it to.
  await save({ id, revenue: 16_000 });
  expect([(await undo(raised)).status, await takings()]).toEqual([422, 16_000]);
});

test("nothing is undone on a closed day, and the feed does not offer it", async () => {
  const { save, id, post, newest, undo, server } = await openLog();
  await save({ id, revenue: 12_000 });
  const event = (await newest()).id;
  const closed = await post("/api/work-day/commit", { status: "closed", plan: 50_000 });
  // Makes sure that the day did close; otherwise the refusals below would have another cause.
  expect(closed.body.error).toBeUndefined();
  const { events } = (await server.api("owner").get<AuditFeedReply>("/api/audit")).body;
  expect(events.find((each) => each.id === event)?.undo.available).toBe(false);
  // The request is refused on its own account too, not just hidden in the feed, as a client may
  // still hold an event it read before the closing.
  expect((await undo(event)).status).toBe(422);
});

/**
 * The part of the opened log that the cases below need: some changes are made by the owner, others
 * through the workday's own client.
 */
interface Changed {
  owner: ApiClient;
  api: ApiClient;
}
/**
 * Gives whole rows, so the comparison covers every field that the list shows, the approval
 * included, and not the sum alone.
 */
const bookOf = async ({ owner }: Changed) =>
  (await owner.get<{ items: { id: string }[] }>(`/api/expenses?city=${city}&kind=expense`)).body.items;
const stockOf = async ({ owner }: Changed) =>
  (await owner.get<{ items: { id: string; name: string }[] }>(`/api/inventory?city=${city}`)).body.items;
const unitsOf = async ({ owner }: Changed) =>
  (await owner.get<{ items: { id: string }[] }>(`/api/equipment?city=${city}`)).body.items;

/** What is changed, how, and where the change would show. */
test.each<[string, (log: Changed) => Promise<unknown>, (log: Changed) => Promise<unknown>]>([
  [
    "an expense's sum",
    async (log) => log.api.send("PATCH", `/api/expenses/${(await bookOf(log))[0]?.id}`, { amount: 99_000 }),
    bookOf,
  ],
  [
    "a decision on an expense",
    async (log) => log.owner.post(`/api/expenses/${(await bookOf(log))[0]?.id}/approval`, { approval: "rejected" }),
    bookOf,
  ],
  [
    "a deleted expense",
    async (log) => log.api.send("DELETE", `/api/expenses/${(await bookOf(log))[0]?.id}`, { reason: "дубль" }),
    bookOf,
  ],
  [
    "a stock item's quantity",
    async (log) => log.api.post("/api/inventory", { city, id: (await stockOf(log))[0]?.id, qty: 40 }),
    async (log) => (await stockOf(log)).map(({ id, name, ...item }) => [id, name, "qty" in item && item.qty]),
  ],
  [
    "a piece of equipment",
    async (log) => log.api.post("/api/equipment", { city, id: (await unitsOf(log))[0]?.id, note: "царапина" }),
    async (log) => (await unitsOf(log)).map(({ id, ...unit }) => [id, "note" in unit && unit.note]),
  ],
  [
    "the day's plan",
    async ({ api }) => api.post("/api/work-day/plan", { day_id: `d1-${TEST_DATE}`, plan: 77_000 }),
    async ({ api }) =>
      (await api.get<{ day: { plan: number } }>(`/api/work-day?city=${city}&date=${TEST_DATE}`)).body.day.plan,
  ],
  [
    "the month's plan",
    async ({ owner }) => owner.send("PUT", "/api/targets", { city, month: "2026-07", target: 5 }),
    async ({ api }) => (await api.get(`/api/targets?city=${city}&month=2026-07`)).body.target,
  ],
])("%s is brought back by the record's own write", async (_name, change, look) => {
  // The same look is taken before the change, after it and after the undo, so each case needs to
  // name just one place where the change shows.
  const log = await openLog();
  const before = await look(log);
  expect(await change(log)).toMatchObject({ status: 200 });
  // Without this, a change that shows nowhere would pass the last comparison as if it had been
  // brought back.
  expect(await look(log)).not.toEqual(before);
  const event = await log.newest();
  expect(event.undo.available).toBe(true);
  expect((await log.undo(event.id)).body.error).toBeUndefined();
  expect(await look(log)).toEqual(before);
});

test("an account gets its cities back, from somebody who may give them", async () => {
  const { owner, newest, undo, server } = await openLog();
  // The account is the server's live object: its cities are read again below without asking for it
  // anew.
  const account = server.account("regional");
  await owner.post("/api/admin/account-access", {
    action: "revoke_city",
    city: "primorsk",
    expectedActorId: 1,
    targetRef: `a:${account.accountId}`,
    expectedRevision: 0,
  });
  expect(account.cities).toEqual(["severogorsk", "zarechye"]);
  const event = await newest();
  // The change was made by the owner and concerns an account; the director's feed shows none of
  // it, while the owner can undo it.
  expect((await server.api("director").get<AuditFeedReply>("/api/audit")).body.events).toEqual([]);
  await undo(event.id);
  // The city returns to its old place in the middle, and toEqual would notice another order.
  expect(account.cities).toEqual(["severogorsk", "primorsk", "zarechye"]);
});

test("a city that somebody had only for a while does not come back for good", async () => {
  const { owner, newest, undo, server } = await openLog();
  const { accountId, cities, accessRevision: expectedRevision } = server.account("manager2");
  // The city that the account has by a grant is looked up before it is revoked, when the grant
  // still exists.
  const lent = grantsOf(server.world).all.find(({ account }) => account.accountId === accountId)?.city.code;
  const asked = { action: "revoke_city", city: lent, expectedActorId: 1, expectedRevision };
  const answer = await owner.post("/api/admin/account-access", { ...asked, targetRef: `a:${accountId}` });
  const left = cities.filter((code) => code !== lent);
  expect([answer.status, server.account("manager2").cities]).toEqual([200, left]);
  const event = await newest();
  // The undo would write the city as a lasting one, so it is neither offered nor accepted.
  expect([event.undo.available, (await undo(event.id)).status]).toEqual([false, 422]);
  expect(server.account("manager2").cities).toEqual(left);
});

test("an expense that was approved since waits again when its sum is brought back", async () => {
  const log = await openLog();
  const expense = { city, kind: "expense", date: TEST_DATE, amount: 3000, category: "Прочее", comment: "бумага" };
  const { id } = (await log.api.post<{ item: { id: string } }>("/api/expenses", expense)).body.item;
  await log.api.send("PATCH", `/api/expenses/${id}`, { amount: 300, reason: "лишний ноль" });
  const { id: correction } = await log.newest();
  await log.owner.post(`/api/expenses/${id}/approval`, { approval: "approved" });
  // The approval was given to 300. The undo brings 3000 back, a sum that nobody has decided on, so
  // the expense waits again instead of keeping the approval.
  expect((await log.undo(correction)).status).toBe(200);
  const found = (await bookOf(log)).find((each) => each.id === id);
  expect(found).toMatchObject({ amount: 3000, approval: "pending" });
});

test("in a closed month an approval can be undone, which changes no sum, and a correction cannot", async () => {
  const { server, owner, newest, undo } = await openLog();
  const expense = { city, kind: "expense", date: TEST_DATE, amount: 3000, category: "Прочее", comment: "бумага" };
  const { id } = (await owner.post<{ item: { id: string } }>("/api/expenses", expense)).body.item;
  await owner.send("PATCH", `/api/expenses/${id}`, { amount: 300, reason: "лишний ноль" });
  const correction = await newest();
  await owner.post(`/api/expenses/${id}/approval`, { approval: "approved" });
  // The month is locked after both changes, so their events exist and only the undo meets the
  // lock.
  lockMonth(server.world, TEST_DATE);
  const approval = await newest();
  expect(approval.undo).toEqual({ available: true });
  // Taking back the correction would move the sum from 300 to 3000 in a locked month, hence 422.
  // Taking back the approval leaves amount and date alone, hence 200.
  expect([(await undo(correction.id)).status, (await undo(approval.id)).status]).toEqual([422, 200]);
});

test.each(["manager", "regional", "observer"])("%s may undo nothing", async (login) => {
  const { save, id, newest, server } = await openLog();
  await save({ id, revenue: 12_000 });
  // The event is real and could be undone by the owner, so the 403 speaks of the login's rights
  // and not of the record.
  const { id: auditId } = await newest();
  expect((await server.api(login).post("/api/audit/undo", { auditId, reason: "" })).status).toBe(403);
});

test("an undo that waited on a device is applied once, also when its reply was lost", async () => {
  const { save, id, newest, takings, owner } = await openLog();
  await save({ id, revenue: 9000, reason: "опечатка" });
  const { offlineCityCapabilities } = (await owner.get<AuditFeedReply>("/api/audit")).body;
  const lease = offlineCityCapabilities.find((each) => each.city === city);
  const event = await newest();
  // What a device would keep while offline: the actor comes from the city's lease and the expected
  // state from the event in the feed, both read before the command is sent.
  const command = {
    offlineProtocol: 3,
    offlineOperation: "audit.undo",
    clientKey: "op:undo-1",
    auditId: event.id,
    reason: "",
    expectedActor: lease?.actor,
    expectedCity: city,
    entityKey: `audit-event:${event.id}`,
    expectedCurrent: event._offlineCurrent,
  };
  const first = await owner.post("/api/audit/undo", command);
  expect(first).toMatchObject({ status: 200, body: { offlineReceipt: { accepted: true } } });
  // A newer sum is saved between the two sendings. If the repeated command were applied, the
  // takings would fall back to 11 400.
  await save({ id, revenue: 12_000 });
  expect((await owner.post("/api/audit/undo", command)).body).toEqual(first.body);
  expect(await takings()).toBe(12_000);
});

test("a target that the day plan keeps is brought back there", async () => {
  const { server, read, setTarget } = planAt();
  const before = (await read()).cityPlan.amountMinor;
  // The amounts are in minor units, so the target rises by 3000 whole ones.
  await setTarget(before + 300_000);
  const owner = server.api("owner");
  const { events } = (await owner.get<AuditFeedReply>("/api/audit")).body;
  // Found by its action and not by its place, so other events of the same write would not matter.
  const event = events.find(({ action }) => action === "work_day.plan_edit");
  expect((await owner.post("/api/audit/undo", { auditId: event?.id, reason: "" })).body.error).toBeUndefined();
  expect((await read()).cityPlan.amountMinor).toBe(before);
});
