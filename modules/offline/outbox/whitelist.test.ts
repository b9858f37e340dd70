/*
 * Puts one sound body per path through `isQueueablePath`, then lays each flaw over a copy of it
 * and expects that copy to be refused. The bodies are built from a few shared pieces, so a change
 * to one piece reaches several rows. The last test asks about a path that must be refused with or
 * without a body.
 */
import { expect, test, vi } from "vitest";
import type { WriteBody } from "../../../contracts/outbox";
import { CHECK } from "./device.fixture";
import { isQueueablePath } from "./whitelist";

const stamp = { offlineProtocol: 1, clientKey: "key-00001", expectedActorId: "tg:7" };
/**
 * Weekday 0 is the lowest value that a weekly schedule accepts. The row below tries 7, one past
 * the highest.
 */
const schedule = { text: "Сдать кассу", kind: "weekly", timeHm: "21:00", weekday: 0, tzOffsetMin: 180 };
const reminderState = {
  ...schedule,
  monthDay: null,
  intervalMin: null,
  countLeft: null,
  enabled: true,
  createdAt: "",
  nextFireUtc: "",
};
const slot = { employeeId: "e9", slotDate: "2026-07-19", slotTime: "10:00", status: "requested" };
/**
 * The stamp's actor is replaced because an enrolment must be signed `emp:` plus its
 * `expectedEmployeeId`. The slash in `a/1` shows that the path must carry the slot encoded, as
 * `a%2F1`.
 */
const withdrawal = {
  ...stamp,
  expectedActorId: "emp:e9",
  expectedEmployeeId: "e9",
  city: "kzn",
  slotId: "a/1",
  expectedSlot: slot,
};
const leadEdit = {
  ...stamp,
  offlineProtocol: 2,
  city: "kzn",
  status: "refused",
  callback_at: null,
  expectedCurrent: { callbackAt: null, status: "new" },
};
/**
 * These three are accepted together on an interview's creation, and the same three make a lead's
 * creation unsafe.
 */
const sms = { smsCreateContract: 20, smsEnabledOverride: true, smsConsentConfirmed: true };
const task = { ...stamp, assignee_employee_ids: ["e9"], expectedCities: ["kzn"], attachment_ids: [] };

// Each row: a body that may wait, and changes of which every one makes it unsafe.
test.each<[string, WriteBody, WriteBody[]]>([
  ["/api/my/check", CHECK, [{ amount: "0" }, { source_event_at: "вчера" }, { expected_actor: "emp:e1" }]],
  ["/api/my/addon-sales", { ...CHECK, items: [{}] }, [{ items: [] }]],
  [
    "/api/tasks/5/action",
    { action: "comment", client_key: "comment-1" },
    [{ client_key: "comment.1" }, { action: "done" }],
  ],
  ["/api/expenses/3/files", { file: new Blob(["x"]), clientKey: "file.0001" }, [{ file: "data:," }]],
  ["/api/tasks", task, [{ attachment_ids: [1] }, { expectedCities: [] }, { clientKey: "short" }]],
  [
    "/api/summary-notes",
    { ...stamp, city: "kzn", date: "2026-07-16", note: "", expectedNote: null },
    [{ expectedNote: undefined }],
  ],
  [
    "/api/reminders",
    { ...stamp, ...schedule, count: null },
    [{ count: undefined }, { weekday: 7 }, { timeHm: "24:00" }, { id: 1 }],
  ],
  [
    "/api/reminders/ab12/toggle",
    { ...stamp, enabled: false, expectedCurrent: reminderState },
    [{ expectedCurrent: { ...reminderState, id: 1 } }],
  ],
  ["/api/my/enroll/a%2F1/withdraw", withdrawal, [{ slotId: "a/2" }, { expectedSlot: { ...slot, id: 1 } }]],
  ["/api/leads/4/status", leadEdit, [{ callback_at: undefined }, { status: "hired" }]],
  ["/api/interviews", { ...stamp, city: "kzn", ...sms }, [{ leadId: 4 }, { smsCreateContract: undefined }]],
  ["/api/leads", { ...stamp, city: "kzn" }, [sms]],
])("%s", (path, body, flaws) => {
  for (const name of ["hiringOutboxHooks", "reminderOutboxHooks"]) vi.stubGlobal(name, async () => ({}));
  expect(isQueueablePath(path, body)).toBe(true);
  // Keeps the flaws that were wrongly admitted, so a failure shows which they are. A flaw of
  // `undefined` leaves its name in the body, and the rule sees a value that is neither text nor
  // null.
  expect(flaws.filter((flaw) => isQueueablePath(path, { ...body, ...flaw }))).toEqual([]);
});

// Without a body no kind is looked for. With the stamp, protocol 1 leaves the decision to the
// path, which no listed form matches.
test("the closing of a day never waits", () => {
  expect([isQueueablePath("/api/work-day/commit"), isQueueablePath("/api/work-day/commit", stamp)]).toEqual([
    false,
    false,
  ]);
});
