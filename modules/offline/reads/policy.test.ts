/*
 * Checks which addresses the read policy accepts and how it spells them. Addresses go through
 * policyFor, whose sorted url is what a saved read is known by; the other cases cover request
 * methods, the published endpoint list, families and the context line.
 */
import { expect, test } from "vitest";
import { coveredEndpoints, family, policyFor, snapshotContext } from "./policy";

// Null means the address is refused. The pair with 500 and 501 letters fixes the longest query
// value, and 012 shows that a numeric id may not start with zero.
test.each<[string, string | null]>([
  ["/api/tasks?status=open&city=c1", "/api/tasks?city=c1&status=open"],
  ["/api/tasks?q=a%20b", "/api/tasks?q=a+b"],
  [`/api/tasks?q=${"x".repeat(500)}`, `/api/tasks?q=${"x".repeat(500)}`],
  [`/api/tasks?q=${"x".repeat(501)}`, null],
  ["/api/tasks?city=c1&city=c2", null],
  ["/api/tasks?page=2", null],
  ["/api/cities?=1", null],
  ["/api/tasks/", null],
  ["/api/tasks#top", null],
  ["https://example.org/api/tasks", null],
  ["/api/me", null],
  ["/api/tasks/12/events", "/api/tasks/12/events"],
  ["/api/tasks/012/events", null],
  ["/api/team-chat/rooms/c1%3Aall/messages?afterId=0", "/api/team-chat/rooms/c1%3Aall/messages?afterId=0"],
  ["/api/team-chat/rooms/c1/messages?afterId=15", null],
  ["/api/team-chat/rooms/%E0%A4/messages", null],
  ["/api/my/home?mode=compact", null],
  ["/api/reg-summary?view_uid=", "/api/reg-summary?view_uid="],
  ["/api/reg-summary?view_uid=u1", null],
  ["/api/regional/network/today?view_uid=all", "/api/regional/network/today?view_uid=all"],
])("%s is kept as %s", (address, url) => {
  // The accepted spelling must also map to itself, or a saved address could not be looked up
  // again.
  expect(policyFor(address)?.url ?? null).toBe(url);
  if (url) expect(policyFor(url)?.url).toBe(url);
});

// An empty string is still a body, while a lower-case method on a Request counts as GET.
test("only a read without a body is kept", () => {
  expect(policyFor("/api/tasks", { method: "POST" })).toBeNull();
  expect(policyFor("/api/tasks", { body: "" })).toBeNull();
  expect(policyFor(new Request("/api/tasks", { method: "get" }))?.title).toBe("Задачи");
});

test("every published endpoint is one that matches", () => {
  // The placeholder becomes 7, which fits the numeric, general and room id patterns alike.
  expect(coveredEndpoints.filter((path) => !policyFor(path.replace(/<.+>/, "7")))).toEqual([]);
});

test("families and the context line", () => {
  const paths = [
    "/api/my/gamification-profile",
    "/api/dir-money",
    "/api/posts/7",
    "/api/work-day",
    "/api/work-day/duels",
  ];
  // Similar names need not share a family: dir-money is not a director path, and work-day joins
  // the arena only through its duels.
  expect(paths.map(family)).toEqual(["arena", "", "posts", "", "arena"]);
  const lines = ["/api/summary?month=2025-01&city=c1", "/api/expenses?snapshot=s1"].map((address) => {
    const policy = policyFor(address);
    return policy && snapshotContext(policy);
  });
  // City precedes month because the query was sorted; an address with no labelled key gets the
  // fallback text.
  expect(lines).toEqual(["Город: c1 · Месяц: 2025-01", "Раздел в сохранённом контексте"]);
});
