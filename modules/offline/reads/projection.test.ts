/*
 * Checks the two forms in which a reply can be saved. The first cases pass replies through
 * sanitise, which reduces them to permitted fields for the viewer. The later ones ask
 * ordinaryPayload whether a whole reply is complete and current enough to go back to an ordinary
 * screen. Policies for the whole replies come from policyFor, so an address it refuses also counts
 * as not kept.
 */
import { afterEach, expect, test, vi } from "vitest";
import { ordinaryPayload } from "./complete-reply";
import { policyFor } from "./policy";
import { sanitise } from "./projection";

// One test moves the system clock; without this the moved time would leak into tests that run
// after it.
afterEach(() => void vi.useRealTimers());

const names = (count: number) => Array.from({ length: count }, (_, index) => `Точка ${index}`);
const offlineActor = { aid: null, cities: null, employeeId: null, readOnly: false, role: "admin", uid: "7" };
/**
 * The expiry lies an hour ahead of loading. The case that replaces it with 5, long past, loses all
 * three lease fields and keeps its targets.
 */
const filesLease = { offlineCreateFilesProtocol: 3, offlineActor, offlineExpiresAt: Date.now() + 3_600_000 };

// The columns are path, reply and expected projection, where null means nothing worth keeping was
// left. A list of 450 points is cut to 300, with totalCount still 450 and a mark that it was
// truncated.
test.each<[string, unknown, unknown]>([
  ["/api/tasks", { token: "secret", constructor: "x" }, null],
  ["/api/tasks", { tasks: ["text", { id: 1, title: "А" }] }, { tasks: [{ title: "А" }] }],
  [
    "/api/points",
    { ok: true, city: "c", points: names(450) },
    { ok: true, city: "c", points: names(300), totalCount: 450, offlineTruncated: true },
  ],
  ["/api/points", { city: "c", points: [] }, null],
  ["/api/tasks/assignees", { ...filesLease, targets: [{ id: 4 }] }, { ...filesLease, targets: [{ id: 4 }] }],
  ["/api/tasks/assignees", { ...filesLease, offlineExpiresAt: 5, targets: [] }, { targets: [] }],
  [
    "/api/team-chat/search",
    { items: [{ id: 1, author: { id: 2, name: "Оля" }, body: "да", phone: "1" }] },
    { items: [{ authorName: "Оля", body: "да" }] },
  ],
  [
    "/api/dir-summary",
    { mixedCurrency: true, totals: { net: 5 }, currencyBuckets: { RUB: { net: 1 }, usd: { net: 2 } } },
    { mixedCurrency: true, currencyBuckets: [{ net: 1, currencyCode: "RUB" }] },
  ],
  ["/api/expenses", { amountMinor: 100 }, { amountMinor: 100 }],
  ["/api/summary", { amountMinor: 100 }, null],
  [
    "/api/analysis",
    { headers: ["ФИО", "Паспорт", "ЗП"], rows: [{ cells: ["Оля", "1234", {}] }] },
    { headers: ["ФИО", "ЗП"], rows: [{ cells: ["Оля", ""] }] },
  ],
  ["/api/decade-targets", { targets: { 1: 10, 2: "x" } }, { targets: { decade1: { title: "Декада 1", target: 10 } } }],
  ["/api/summary-notes", { notes: { "2025-01-02": "дождь" } }, { notes: { "2025-01-02": "дождь" } }],
  [
    "/api/academy/lesson",
    { lesson: { media: [{}], externalMedia: [{ url: "javascript:1" }, { url: "https://example.org" }], answer: 2 } },
    {
      lesson: {
        media: [],
        offlineMediaUnavailable: true,
        externalMedia: [{ title: "Внешний видеоплеер", url: "https://example.org/", type: "link" }],
      },
    },
  ],
])("%s is reduced, and reducing it again changes nothing (%#)", (path, reply, projection) => {
  expect(sanitise(reply, { path })).toEqual(projection);
  // Saved copies are reduced again when read, so a second pass must neither lose nor add anything.
  expect(sanitise(projection, { path })).toEqual(projection);
});

test("a test whose answers have an unknown shape is refused whole", () => {
  const reply = { test: { questions: [{ options: [{ text: "а", correct: true }] }] } };
  // An unfamiliar answer format throws instead of dropping the one field, so no half-understood
  // test is saved.
  expect(() => sanitise(reply, { path: "/api/academy/test" })).toThrow("Не подтверждён формат учебных данных");
});

/**
 * Adds ok and a one-city catalogue, so a case spells out only what matters to it. The asker is not
 * an employee.
 */
function isKeptWhole(address: string, reply: object): boolean {
  const policy = policyFor(address);
  const catalogue = [{ code: "c", timezone: "Europe/Moscow" }];
  return Boolean(policy && ordinaryPayload(policy, { ok: true, ...reply }, { employee: false, catalogue }));
}

/**
 * A consistent day: one item of 5, total 5, count 1. Cases below break it by changing the total or
 * asking for all cities.
 */
const checks = {
  date: "2025-01-02",
  items: [{ amount: 5 }],
  total: 5,
  count: 1,
  voidedCount: 0,
  byPhotographer: [],
  events: [],
};

// The reply has to answer the very question asked: shifts dated 2025-01-03 do not serve a request
// for 2025-01-02.
test.each<[string, object, boolean]>([
  ["/api/work-day?city=c&date=2025-01-02", { city: "c", date: "2025-01-02", shifts: [] }, true],
  ["/api/work-day?city=c&date=2025-01-02", { city: "c", date: "2025-01-03", shifts: [] }, false],
  ["/api/checks?city=c&date=2025-01-02", checks, true],
  ["/api/checks?city=all&date=2025-01-02", checks, false],
  ["/api/checks?city=c&date=2025-01-02", { ...checks, total: -1 }, false],
  ["/api/my/home", { mode: "full" }, false],
  ["/api/interviews?city=c&date=2025-01-02", { city: "c", interviews: [] }, false],
  ["/api/summary?city=c&month=2025-01", { days: [] }, true],
  ["/api/summary?city=c&month=2025-01", { month: "2025-02" }, false],
  ["/api/summary?city=c", {}, false],
  ["/api/dir-payroll?projection=full", { rows: [] }, false],
  ["/api/posts/7", { post: {} }, false],
  ["/api/team-chat/rooms", { items: [] }, false],
])("%s %j may go back to a screen: %s", (address, reply, whole) => {
  expect(isKeptWhole(address, reply)).toBe(whole);
});

test("a plan saved for today stops being today's when the city's day turns", () => {
  const board = {
    errors: [],
    cities: [{ city: "c", businessDate: "2025-01-01", header: {}, cityPlan: {}, totals: {} }],
  };
  // At 07:30 Moscow time on 2 January the plan dated the 1st still counts as today's; at 08:01 it
  // does not. The business day therefore turns in the morning, not at midnight.
  vi.setSystemTime("2025-01-02T07:30:00+03:00");
  expect(isKeptWhole("/api/operations/day-plans?date=today", board)).toBe(true);
  vi.setSystemTime("2025-01-02T08:01:00+03:00");
  expect(isKeptWhole("/api/operations/day-plans?date=today", board)).toBe(false);
});

test("a number that would come back as null is not kept", () => {
  // Parsing 1e400 gives Infinity, which JSON would write back as null, so the reply is refused
  // with an error.
  expect(() => isKeptWhole("/api/summary", JSON.parse('{"days":[{"sum":1e400}]}'))).toThrow("Invalid saved number");
});
