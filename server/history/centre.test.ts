/*
 * Exercises the integrity centre through API calls to a server held in process: the tests edit
 * shifts, checks, expenses and stock, then read which cases this opens, hides or settles. A shared
 * opener sets up a workday and adds the calls that read the queues and send review decisions, so a
 * typical test saves something, finds its case and decides on it. The steps of a test build on one
 * world, so their order matters. Further tests cover access rights, paging, queued commands and
 * the recorded past of the demo.
 */
import { expect, test } from "vitest";
import type { AuditFeedReply, AuditReviewReply, IntegrityCenterReply } from "../../contracts/history";
import type { StockReply } from "../../contracts/inventory";
import { isTechnicalField } from "../../lib/domain/audit/fields";
import { shownEvents } from "../../lib/domain/audit/merge";
import { auditLog } from "../ground/audit";
import { startInProcess, TEST_DATE } from "../in-process";
import { openWorkday } from "../workday/workday.fixture";
import { OTHER_DATA, rowLabel } from "./fields";
import { recordHistory } from "./seed";

const ANNA = "Анна Ветрова";
const PDF = { name: "акт.pdf", data: `data:application/pdf;base64,${btoa("%PDF-1.7")}` };

/**
 * Adds to a workday the id of Anna's shift and three helpers bound to the same server. Tests that
 * call it separately do not share the keys counter below.
 */
async function openCentre() {
  const workday = openWorkday();
  const { server, shiftOf } = workday;
  const { id } = await shiftOf(ANNA);
  const centre = async (query = "", login = "owner") =>
    (await server.api(login).get<IntegrityCenterReply>(`/api/integrity-center?${query}`)).body;
  // Takes the first case that a search for Anna gives in one queue, and undefined when there is
  // none, which the tests use to prove that a case has left a queue.
  const find = async (status: string, login?: string) =>
    (await centre(`status=${status}&q=${encodeURIComponent(ANNA)}`, login)).issues[0];
  let keys = 0;
  // Each call gets a fresh clientKey, so sending the same decision twice makes two commands and
  // not a repeat of one. The extra fields are spread last and can therefore replace the default
  // reason, even with an empty one.
  const review = (login: string, command: string, targetKey: string | undefined, more: object = {}) => {
    const body = { targetKind: "audit_event", targetKey, city: "severogorsk", meta: {}, reason: "проверено по чекам" };
    return server
      .api(login)
      .post<AuditReviewReply>(`/api/audit-review/${command}`, { ...body, clientKey: `review-${++keys}`, ...more });
  };
  return { ...workday, id, centre, find, review };
}

// The checks of the shift come to 11,400. Revenue of 5,000 leaves 6,400 uncovered, which is
// 640,000 in minor units, and saving 11,400 later closes the gap.
test("takings below the checks are one critical case by their difference, until they are aligned", async () => {
  const { save, id, find, centre } = await openCentre();
  const before = (await centre()).summary;
  await save({ id, revenue: 5000, reason: "опечатка" });
  const issue = await find("critical");
  expect(issue).toMatchObject({
    rule: "checks_above_revenue",
    riskMinor: 640_000,
    subject: ANNA,
    reason: "опечатка",
    target: { route: "today", shiftId: id, businessDate: TEST_DATE },
  });
  expect((await centre()).summary.critical).toBe(before.critical + 1);
  await save({ id, revenue: 11_400 });
  expect(await find("critical")).toBeUndefined();
  // It must be the same case by id, moved to another queue, and not a second one made by the
  // correction.
  expect(await find("auto_hidden")).toMatchObject({ id: issue?.id, status: "auto_hidden" });
  // Comparing the whole summary also proves that critical is back at its first count and that no
  // other counter has moved.
  expect((await centre()).summary).toEqual({ ...before, auto_hidden: before.auto_hidden + 1 });
});

test("a regional manager explains, the owner decides with a proof, and another sum opens the case again", async () => {
  const { server, save, id, find, review, centre } = await openCentre();
  await save({ id, revenue: 5000, reason: "опечатка", proof: PDF });
  // This edit comes after the lowered sum and before the case is read, so the reason and file
  // checked further down must still be those of the sum.
  await save({ id, camera: "Canon R6" });
  const opened = await find("critical");
  const key = opened?.id;
  expect((await review("regional", "submit", key)).status).toBe(200);
  // The second submission has a key of its own, so it is judged as a new command and refused
  // because the case is already submitted.
  expect((await review("regional", "submit", key)).status).toBe(422);
  // The queue is asked for as "review", while the case in it has the status "submitted".
  expect(await find("review")).toMatchObject({ status: "submitted", submission: { actor: { name: "Роман Юрьев" } } });

  // Name and declared type are those of the accepted PDF and only the bytes differ, so the refusal
  // must come from the content. The letters are replaced by "a" because btoa throws on Cyrillic.
  const text = { name: "акт.pdf", data: `data:application/pdf;base64,${btoa("просто текст".replace(/./g, "a"))}` };
  expect(await review("owner", "resolve", key, { file: text })).toMatchObject({
    status: 422,
    body: { error: "Можно прикрепить PNG, JPEG или PDF" },
  });
  const { fileUrl = "" } = (await review("owner", "resolve", key, { file: PDF })).body.review;
  expect(await find("resolved")).toMatchObject({ status: "resolved", review: { fileUrl } });
  const proof = async (login: string) => (await server.connect(login)(fileUrl)).status;
  // A file is served by who may see it, not by knowledge of its address: one manager gets it,
  // while the other is told 404 as if it did not exist.
  expect([await proof("manager"), await proof("manager2")]).toEqual([200, 404]);
  // What was shown for the lowered sum stands beside its reason.
  const { reason, reasonFileUrl = "" } = opened ?? {};
  // The file sent with the lowered sum is a different one from the proof of the decision, so its
  // access is checked separately.
  const shown = await Promise.all(
    ["owner", "manager2"].map(async (login) => (await server.connect(login)(reasonFileUrl)).status),
  );
  expect([reason, ...shown]).toEqual(["опечатка", 200, 404]);

  expect((await review("owner", "reopen", key)).body.review.status).toBe("reopened");
  expect(await find("critical")).toMatchObject({ status: "reopened" });
  await review("owner", "resolve", key);
  // An edit that leaves the sum alone must not undo the decision.
  await save({ id, camera: "Nikon Z" });
  expect(await find("resolved")).toMatchObject({ id: key });
  // With revenue at 4,000 the gap grows to 11,400 - 4,000 = 7,400, or 740,000 in minor units. The
  // earlier decision was about another sum, so the case is open again.
  await save({ id, revenue: 4000, reason: "ещё раз" });
  expect(await find("critical")).toMatchObject({ status: "reopened", riskMinor: 740_000 });
  // Read just before the decision, so that the rise can come from the review alone and not from
  // the saves above.
  const cursor = server.world.cursor;
  await review("owner", "resolve", key);
  expect(server.world.cursor).toBeGreaterThan(cursor);
  // The regional summary has to agree with the centre as the same login sees it, hence both are
  // read as the regional manager.
  const { total, critical } = (await centre("", "regional")).summary;
  const region = await server.api("regional").get<{ regional: object }>("/api/reg-summary?detail=analysis");
  expect(region.body.regional).toMatchObject({ integrity: { total, critical } });
});

test("the strip, the feed and the centre share a review, which covers the burst", async () => {
  const { server, save, id, find, review } = await openCentre();
  const feed = async () => (await server.api("owner").get<AuditFeedReply>("/api/audit?entityGroup=work_shift")).body;
  // Two lowerings in a row make two events in the feed. The decision below names one of them, yet
  // both must then show as resolved.
  await save({ id, revenue: 6000, reason: "опечатка" });
  await save({ id, revenue: 5000, reason: "опечатка" });
  const cursor = server.world.cursor;
  const [last] = (await feed()).events;
  // The feed gives the bare event id, whereas a review addresses it with the audit_event prefix.
  await review("owner", "resolve", `audit_event:${last?.id}`);
  expect((await feed()).events.map((event) => event.review?.resolved)).toEqual([true, true]);
  expect(await find("resolved")).toMatchObject({ status: "resolved" });
  expect(server.world.cursor).toBeGreaterThan(cursor);
});

test("one dialog closes several events with one file and no words", async () => {
  const { save, shiftOf, review } = await openCentre();
  // The keys audit_event:1 and audit_event:2 below rely on these two saves being the first audited
  // events of the fresh world. An audited write placed before them would shift the numbers.
  for (const name of ["Тимур Садыков", "Глеб Орлов"]) await save({ id: (await shiftOf(name)).id, camera: "Nikon Z" });
  // Without words and without a file there is nothing to support a decision. The next call differs
  // by the file alone.
  expect((await review("owner", "resolve", "audit_event:1", { reason: "" })).status).toBe(422);
  const first = await review("owner", "resolve", "audit_event:1", { reason: "", file: PDF });
  // Sends neither words nor a file, and has to end with the file of the first decision.
  const second = await review("owner", "resolve", "audit_event:2", { reason: "" });
  expect(second.body.review.fileUrl).toBe(first.body.review.fileUrl);
});

test("an expense added to a day that was sent leads to the book, and is settled with the expense", async () => {
  const { server, find, centre } = await openCentre();
  const api = server.api("manager");
  const date = "2026-07-10";
  const { body } = await api.post<{ item: { id: string } }>("/api/expenses", {
    city: "severogorsk",
    date,
    amount: 700,
    category: "Прочее",
    comment: "Такси",
  });
  // Narrowed to expenses, so that cases of other kinds in the same world do not disturb the exact
  // lists below.
  const issues = async (status: string) => (await centre(`status=${status}&changeType=expenses`)).issues;
  expect(await issues("critical")).toMatchObject([
    {
      rule: "expense_after_shipment",
      target: { route: "finance", expenseId: body.item.id, businessDate: date, recordLabel: "Такси" },
    },
  ]);
  // Deleting the expense hides the case about adding it, but the deletion is a critical case in
  // its own right.
  await api.send("DELETE", `/api/expenses/${body.item.id}`, { reason: "не наш" });
  expect((await issues("auto_hidden")).map(({ rule }) => rule)).toEqual(["expense_after_shipment"]);
  expect((await issues("critical")).map(({ action }) => action)).toEqual(["expense.delete"]);
  // The search is for Anna, and a case about the city's expense must not turn up under her name.
  expect(await find("critical")).toBeUndefined();
});

test("goods that go to another city, into rows of their own or back from a repair are no loss", async () => {
  const { server, centre } = await openCentre();
  const api = server.api("manager");
  const { items } = (await api.get<StockReply>("/api/inventory?city=severogorsk")).body;
  // More than three pieces are needed so that two can be in repair or moved away and some still
  // remain.
  const [battery] = items.filter(({ qty }) => qty > 3);
  const row = { city: "severogorsk", id: battery?.id, qty: battery?.qty };
  const cases = async () => (await centre("changeType=inventory")).summary.critical;
  const before = await cases();
  // Each body is laid over the battery's row, so a call names just what differs. The undefined id
  // further down takes the battery's id away, and the save then concerns a new item.
  const save = async (body: object) => (await api.post<{ id: string }>("/api/inventory", { ...row, ...body })).body.id;
  await save({ status: "repair", repair_qty: 2, repair_note: "Сервис" });
  server.switches.setClock(new Date(server.world.now() + 60_000).toISOString());
  await save({ status: "working" });
  await api.post("/api/inventory/move", { itemId: battery?.id, toCity: "primorsk", qty: 2 });
  const cameras = await save({ id: undefined, name: "Nord Z5", category: "camera", qty: 3 });
  await api.post(`/api/inventory/${cameras}/split`);
  // Repair, return, transfer, a new item and its split have all happened by now without adding a
  // critical case.
  expect(await cases()).toBe(before);
  // Here the quantity falls to 1 with no other place for the goods to be, and the reason given
  // does not prevent a case.
  await save({ qty: 1, reason: "Утонули" });
  expect(await cases()).toBe(before + 1);
});

test("a check that was forgotten and is put right in a day opened for it is no case; an older one is", async () => {
  const { api, server, post, read, checks } = openWorkday({ date: "2026-07-13" });
  const cases = async () => {
    const { issues } = (await server.api("owner").get<IntegrityCenterReply>("/api/integrity-center?changeType=checks"))
      .body;
    return issues.map(({ rule }) => rule);
  };
  await server.api("owner").post("/api/work-day/reopen", { city: "severogorsk", date: "2026-07-13", reason: "Чек" });
  // Taken before the manual check is added, so this one surely belongs to the time before the day
  // was reopened.
  const [known] = (await checks()).items;
  const { id, employee_id } = (await read()).shifts.find((shift) => shift.id === known?.shiftId) ?? {};
  await post("/api/checks/manual", { shift_id: id, employee_id, amount: 500 });
  // Adds 100 to a check and states the amount it started from in minor units: for 500 it sends 600
  // and an expected 50,000. Without an argument it raises the older check.
  const raise = async (item = known) =>
    (
      await api.send("PATCH", `/api/checks/${item?.id}`, {
        amount: (item?.amount ?? 0) + 100,
        reason: "Сумма с чека",
        expected_amount_minor: (item?.amount ?? 0) * 100,
      })
    ).status;
  // If the manual check were not found, the default would raise the older one instead, and the
  // empty list expected next would fail.
  expect(await raise((await checks()).items.find(({ amount, source }) => amount === 500 && source === "manual"))).toBe(
    200,
  );
  expect(await cases()).toEqual([]);
  // Has to follow the check for an empty list, since this change opens the one case expected
  // below.
  expect(await raise()).toBe(200);
  expect(await cases()).toEqual(["check_changed_after_close"]);
});

test("a deleted shift is one case with all its checks", async () => {
  const { read, post, centre } = await openCentre();
  const { shifts, addonDay } = await read();
  // Revenue equal to the checks and no entry among the day's add-ons make the expected risk simply
  // the revenue times 100. More than one check is needed to show that they do not become cases of
  // their own.
  const shift = shifts.find(
    ({ id, revenue, check_count = 0, check_total }) =>
      check_count > 1 && revenue === check_total && !addonDay.shifts[id],
  );
  const before = (await centre()).summary.critical;
  await post(`/api/work-day/shift/${shift?.id}/cancel`, { reason: "не работала" });
  // The limit cuts the page to one row but not the summary, which must still have grown by exactly
  // one.
  expect(await centre("limit=1")).toMatchObject({
    summary: { critical: before + 1 },
    issues: [{ action: "work_day.shift_delete", riskMinor: (shift?.revenue ?? 0) * 100, shiftId: shift?.id }],
  });
});

test("a queued decision is applied once; after a colleague's it is a conflict", async () => {
  const { server, save, id, find } = await openCentre();
  await save({ id, revenue: 5000, reason: "опечатка" });
  const api = server.api("owner");
  const { offlineCityCapabilities } = (await api.get<IntegrityCenterReply>("/api/integrity-center")).body;
  const lease = offlineCityCapabilities.find(({ city }) => city === "severogorsk");
  const issue = await find("critical");
  // The expected actor and city come from the lease, and the number in entityKey is the part of
  // the case id after the colon. expectedCurrent is the state read before any decision, and it is
  // the same in each command sent.
  const send = (clientKey: string, offlineOperation: string, path: string, more: object) =>
    api.post(path, {
      offlineProtocol: 3,
      offlineOperation,
      clientKey,
      expectedActor: lease?.actor,
      expectedCity: lease?.city,
      entityKey: `audit-event:${issue?.id.split(":")[1]}`,
      expectedCurrent: issue?._offlineCurrent,
      targetKind: "integrity_issue",
      targetKey: issue?.id,
      reason: "сверено",
      ...more,
    });
  const resolve = (key: string) => send(key, "audit.review.resolve", "/api/audit-review/resolve", { file: PDF });
  const first = await resolve("op:resolve-1");
  expect(first).toMatchObject({
    status: 200,
    body: { offlineReceipt: { accepted: true }, offlineAfter: { revision: 1 } },
  });
  // The same key again must give back the first reply unchanged instead of deciding twice.
  expect((await resolve("op:resolve-1")).body).toEqual(first.body);
  // A new key makes it a new command, but it still expects the state from before the first
  // decision, which has since moved to revision 1.
  expect(await resolve("op:resolve-2")).toMatchObject({ status: 409, body: { code: "AUDIT_REVIEW_CONFLICT" } });
});

// Only the rights listed in a row are compared. A refused login has none, so its reply is checked
// by status alone.
test.each([
  ["manager", 403, undefined],
  ["observer", 200, { canEdit: false, canSubmit: false, canResolve: false, canReopen: false }],
  ["regional", 200, { canEdit: true, canSubmit: true, canResolve: false }],
  ["owner", 200, { canEdit: true, canSubmit: false, canResolve: true, canReopen: true }],
])("%s gets %i from the centre", async (login, status, access) => {
  const reply = await startInProcess().api(login).get<IntegrityCenterReply>("/api/integrity-center");
  expect(reply.status).toBe(status);
  if (access) expect(reply.body.access).toMatchObject(access);
});

test("pages of the centre do not skip a row when one was closed meanwhile", async () => {
  const { centre, review } = await openCentre();
  const first = await centre("limit=5&sort=oldest");
  // Closing the second row moves the later ones up by one: what stood at index 5 is now at index
  // 4. A plain offset of 5 would skip it, so the second page must start with index 4 of the fresh
  // list.
  await review("owner", "resolve", first.issues[1]?.id);
  const second = await centre(`limit=5&sort=oldest&offset=5&cursor=${first.pagination.nextCursor}`);
  const all = await centre("limit=20&sort=oldest");
  expect(second.issues[0]?.id).toBe(all.issues[4]?.id);
  expect([first.filters.sort, first.summary.trackingStart]).toEqual(["oldest", "2026-06-16"]);
});

test("the demo's past is whole also where a city had hardly anybody out", async () => {
  // A fixed moment keeps the result independent of the day on which the tests run.
  const now = Date.parse("2026-12-10T08:05:00+03:00");
  expect(await recordHistory(startInProcess({ now }))).toEqual([]);
});

test("the demo's past is told by real writes, and shows every rule and queue", async () => {
  const server = startInProcess();
  expect(await recordHistory(server)).toEqual([]);
  const api = server.api("owner");
  const queues = await Promise.all(
    ["critical", "review", "resolved", "auto_hidden"].map(async (status) => {
      // Two pages are read from each queue, so that a rule found only further down is counted too.
      const pages = [0, 20].map((offset) =>
        api.get<IntegrityCenterReply>(`/api/integrity-center?status=${status}&offset=${offset}`),
      );
      return (await Promise.all(pages)).flatMap(({ body }) => body.issues);
    }),
  );
  expect(queues.every((issues) => issues.length > 0)).toBe(true);
  // Counts distinct rules over all four queues together. A rule added later needs an event in the
  // recorded past and a higher number here.
  expect(new Set(queues.flat().map(({ rule }) => rule)).size).toBe(7);
  expect(queues.flat().some(({ currency }) => currency === "KZT")).toBe(true);
  const { events, total } = (await api.get<AuditFeedReply>("/api/audit?limit=500")).body;
  expect(total).toBeGreaterThan(50);
  // At least one shown row must be merged from exactly three raw events.
  expect(shownEvents(events).some(({ _rawEvents }) => _rawEvents.length === 3)).toBe(true);
  // A new field without a word of its own would be told as «Другие данные».
  const fields = auditLog(server.world).flatMap(({ before, after }) => Object.keys({ ...before, ...after }));
  const wordless = fields.filter((field) => !isTechnicalField(field) && rowLabel(field) === OTHER_DATA.label);
  // Duplicates are removed and names sorted, so just the set matters. It fails both when a new
  // field lacks a label and when one of these four gets one.
  expect([...new Set(wordless)].sort()).toEqual(["avatar_version", "referral_enabled", "route_points", "source"]);
  const unread = async (from: typeof server) =>
    (await from.api("manager").get<{ unread_count: number }>("/api/notifications")).body.unread_count;
  // Recording the past must leave the manager as many unread notifications as a server without it
  // has.
  expect(await unread(server)).toBe(await unread(startInProcess()));
});
