/*
 * Runs the reminder routes, the schedule arithmetic and the firing against a server in the same
 * process. `start` bundles a server with helpers that post commands as a queued client would and
 * that move its clock. The tests lean on the starting moment, 16 July 2026 between 18:00 and 19:00
 * at UTC+3: the 19:00 firing must still lie ahead, and three hours later 21:00 must have passed.
 */
import { expect, test } from "vitest";
import type { NotificationsReply } from "../../contracts/notifications";
import type { ReminderBody, ReminderRecord, RemindersReply, ReminderWriteReply } from "../../contracts/reminders";
import { HOUR_MS } from "../../lib/durations";
import { type ApiClient, startInProcess } from "../in-process";
import { nextAfter, type Schedule, stampOf } from "./schedule";

const DAILY: ReminderBody = { text: "Сверить кассу", kind: "daily", timeHm: "19:00", tzOffsetMin: -180, count: null };

/**
 * Shared by the whole file, so commands without a key of their own are not taken for a resend.
 */
let lastKey = 0;

function start(login = "admin") {
  const server = startInProcess();
  const api = server.api(login);
  const list = async () => (await api.get<RemindersReply>("/api/reminders")).body;
  /** As the outbox sends it. */
  async function command(path: string, body: object, clientKey = `reminder-${++lastKey}`) {
    const envelope = { offlineProtocol: 1, clientKey, expectedActorId: (await list()).actorRef };
    return api.post<ReminderWriteReply & { code: string; current: unknown }>(path, { ...envelope, ...body });
  }
  async function create(fields: Partial<ReminderBody> = {}): Promise<ReminderRecord> {
    const { body } = await command("/api/reminders", { ...DAILY, ...fields });
    if (!body.reminder) throw new Error(JSON.stringify(body));
    return body.reminder;
  }
  // Counts from the world's present time, not from the start.
  const later = (hours: number) => server.switches.setClock(server.world.now() + hours * HOUR_MS);
  return { ...server, me: api, list, command, create, later };
}

async function fired(api: ApiClient): Promise<string[]> {
  const { items } = (await api.get<NotificationsReply>("/api/notifications")).body;
  return items.filter(({ kind }) => kind === "reminder").map(({ body }) => body);
}

const schedule = (fields: Partial<Schedule>): Schedule => ({
  kind: "daily",
  timeHm: "09:00",
  weekday: null,
  monthDay: null,
  intervalMin: null,
  tzOffsetMin: -180,
  ...fields,
});

// Both moments are in UTC. 09:00 at UTC+3 is 06:00, and a firing due exactly now gives way to the
// next day. At UTC+7, 18:30 is already 01:30 of the 17th, so 02:00 is half an hour off. 16 July
// 2026 is a Thursday, so the next Monday is the 20th. Day 31 falls on 28 February and, once that
// has passed, on 31 March.
test.each<[Partial<Schedule>, string, string]>([
  [{}, "2026-07-16T06:00Z", "2026-07-17 06:00"],
  [{ timeHm: "02:00", tzOffsetMin: -420 }, "2026-07-16T18:30Z", "2026-07-16 19:00"],
  [{ kind: "weekly", weekday: 0 }, "2026-07-16T12:00Z", "2026-07-20 06:00"],
  [{ kind: "monthly", monthDay: 31 }, "2026-02-10T12:00Z", "2026-02-28 06:00"],
  [{ kind: "monthly", monthDay: 31 }, "2026-02-28T07:00Z", "2026-03-31 06:00"],
  [{ kind: "interval", intervalMin: 45 }, "2026-07-16T12:00Z", "2026-07-16 12:45"],
])("%o after %s is at %s", (fields, after, next) => {
  expect(stampOf(nextAfter(schedule(fields), Date.parse(after)))).toBe(next);
});

// The same key is sent twice, and the second reply equals the first. In the 72 hours that follow,
// the firings of the 16th, 17th and 18th fall due, yet one notice comes.
test("a queued reminder is proven by its receipt, made once, and fires once however late", async () => {
  const { command, list, later, me, api } = start();
  const first = await command("/api/reminders", DAILY, "made-offline");
  const again = await command("/api/reminders", DAILY, "made-offline");
  const { items, actorRef } = await list();
  expect(items).toHaveLength(1);
  expect(again.body).toEqual(first.body);
  expect(first.body.offlineReceipt).toEqual({
    operation: "reminder.create",
    clientKey: "made-offline",
    actorRef,
    reminderId: items[0]?.id,
  });
  // Breaks when `stateOf` gains or loses a field, which also changes what clients send back as
  // `expectedCurrent`.
  expect(Object.keys(items[0]?.offlineState ?? {})).toHaveLength(11);
  expect(items[0]?.nextLocal).toBe("16.07 19:00");

  expect(await fired(me)).toEqual([]);
  later(72);
  expect([await fired(me), await fired(api("regional"))]).toEqual([["Сверить кассу"], []]);
  expect((await list()).items[0]?.nextLocal).toBe("19.07 19:00");
});

// 10:00 is already past at creation. The state from creation still says enabled, but for one that
// is over the guard leaves that field out, so the toggle reaches its own refusal, 422, and the
// deletion succeeds.
test("a single one whose time passed in the queue fires at once, and cannot be switched on again", async () => {
  const { create, command, list, me } = start();
  const { id, offlineState } = await create({ kind: "once", onceLocal: "2026-07-16 10:00" });
  expect(await fired(me)).toEqual(["Сверить кассу"]);
  expect((await list()).items).toMatchObject([{ enabled: false, nextLocal: "" }]);
  const on = await command(`/api/reminders/${id}/toggle`, { enabled: true, expectedCurrent: offlineState });
  expect(on.status).toBe(422);
  const removed = await command(`/api/reminders/${id}/delete`, { expectedCurrent: offlineState });
  expect(removed.body).toMatchObject({ ok: true, deleted: 1, reminder: null, offlineReceipt: { reminderId: id } });
});

// The 19:00 firing takes the count from 5 to 4 and moves the next time; the guard compares
// neither, so the state from creation still passes. After the deletion the answer is 409 and not
// 404, because an expected state was sent.
test("a firing is no conflict, a colleague device's change and a deletion are", async () => {
  const { create, command, later } = start();
  const { id, offlineState: expectedCurrent } = await create({ count: 5 });
  later(2);
  const edited = await command(`/api/reminders/${id}/edit`, { ...DAILY, text: "Иначе", expectedCurrent });
  expect(edited.body.reminder).toMatchObject({ text: "Иначе", countLeft: null });
  const stale = await command(`/api/reminders/${id}/toggle`, { enabled: false, expectedCurrent });
  expect(stale).toMatchObject({ status: 409, body: { code: "REMINDER_CONFLICT", current: { text: "Иначе" } } });
  await command(`/api/reminders/${id}/delete`, { expectedCurrent: edited.body.reminder?.offlineState });
  const gone = await command(`/api/reminders/${id}/toggle`, { enabled: false, expectedCurrent });
  expect(gone).toMatchObject({ status: 409, body: { code: "REMINDER_CONFLICT", current: null } });
});

// A single one's next time is a setting, so an edit that still expects 20:00 conflicts after the
// move to 21:00.
test("a single one keeps the time that another device gave it, and new words do not make it come again", async () => {
  const { create, command, later, me } = start();
  const once = { ...DAILY, kind: "once", onceLocal: "2026-07-16 20:00" } as const;
  const { id, offlineState: expectedCurrent } = await create(once);
  const edit = (fields: object) => command(`/api/reminders/${id}/edit`, { ...once, expectedCurrent, ...fields });
  const moved = await edit({ onceLocal: "2026-07-16 21:00" });
  expect((await edit({ text: "Старое время" })).body.code).toBe("REMINDER_CONFLICT");
  later(3);
  expect(await fired(me)).toEqual(["Сверить кассу"]);
  const words = { text: "Иначе", onceLocal: "2026-07-16 21:00", expectedCurrent: moved.body.reminder?.offlineState };
  expect((await edit(words)).body.reminder).toMatchObject({ text: "Иначе", enabled: false });
  expect(await fired(me)).toHaveLength(1);
});

// Two hours into a 180-minute interval the next firing is one hour off. New words keep it; an
// interval of 30 minutes counts from the edit and so comes half an hour sooner.
test("new words do not put off an interval's next firing, a new interval begins now", async () => {
  const { create, command, later } = start();
  const every = { ...DAILY, kind: "interval", intervalMin: 180 } as const;
  const { id, nextLocal, offlineState: expectedCurrent } = await create(every);
  later(2);
  const edit = (fields: object) => command(`/api/reminders/${id}/edit`, { ...every, expectedCurrent, ...fields });
  const edited = (await edit({ text: "Иначе" })).body.reminder;
  expect(edited).toMatchObject({ text: "Иначе", nextLocal });
  const sooner = await edit({ intervalMin: 30, expectedCurrent: edited?.offlineState });
  expect(sooner.body.reminder?.nextLocal).not.toBe(nextLocal);
});

test("nobody touches another's reminder, and an observer has none", async () => {
  const { create, api, list } = start();
  const { id } = await create();
  // Sends no expected state, so it passes the guard and gets 404, not a conflict.
  expect((await api("owner").post(`/api/reminders/${id}/delete`)).status).toBe(404);
  expect((await api("observer").post("/api/reminders", DAILY)).status).toBe(403);
  expect((await api("observer").get<RemindersReply>("/api/reminders")).body.items).toEqual([]);
  expect((await list()).items).toHaveLength(1);
});
