/*
 * Checks the offline catalogue from both sides: the domain a path falls under, and the paths and
 * methods an operation may use. The middle test ties the two together over the whole route table.
 */
import { expect, test } from "vitest";
import { domain, OPERATIONS, operationDomain, routesOf, transportMatches } from "./offline-catalogue";

// A rule ends at a slash or the path's end, so "/api/postscript" is not under posts.
test.each([
  ["/api/my/profile", "security"],
  ["/api/profile/offline-context?x=1", "profile"],
  ["/api/users/12/password", "security"],
  ["/api/users/012/password", undefined],
  ["/api/work-day/duels/participants", "arena"],
  ["/api/work-day/shift", "workday"],
  ["/api/system/unclosed-penalties", "finance"],
  ["/api/inventory-audit/files/3", "inventory"],
  ["/api/postscript", undefined],
])("%s is of the domain %s", (path, expected) => {
  expect(domain(path)).toBe(expected);
});

test("all routes of an operation lie in its one domain", () => {
  // An operation's domain comes from its first route, so the others are compared with it; a route
  // without a domain is astray too.
  const isAstray = (name: string) =>
    routesOf(name).some(({ pattern }) => !domain(pattern) || domain(pattern) !== operationDomain(name));
  expect([...OPERATIONS].filter(isAstray)).toEqual([]);
});

// Without a method, the path alone decides.
test.each([
  ["/api/checks/5?city=a", "patch", true],
  ["/api/checks/5", undefined, true],
  ["/api/checks/5", "POST", false],
  ["/api/checks/5/6", "PATCH", false],
])("a check's correction on %s by %s: %s", (path, method, fits) => {
  expect(transportMatches(path, { offlineOperation: "check.edit" }, method)).toBe(fits);
});
