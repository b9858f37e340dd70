/*
 * Checks, profile by profile, where the outbox name and the principal part ways: an employee
 * without a record has no outbox name but still a principal, and a malformed account id does the
 * reverse.
 */
import { expect, test } from "vitest";
import type { SignedInProfile } from "../../contracts/profile";
import { actorRefOf, principalOf } from "./identity";

/**
 * Lower-case hex of exactly the length that isAccountId demands.
 */
const accountId = "a".repeat(32);

test.each<[SignedInProfile, string, string]>([
  [{ role: "manager", id: 7, accountId }, `a:${accountId}`, `a:${accountId}`],
  [{ role: "employee", employee_id: " 12 ", accountId }, "emp:12", `a:${accountId}`],
  [{ role: "employee", id: 7 }, "", "tg:7"],
  [{ role: "manager", id: 7, accountId: "AB" }, "a:AB", ""],
  [{ role: "manager", id: 7, actorRef: `a:${accountId}` }, `a:${accountId}`, "tg:7"],
  [{ role: "manager", id: "012" }, "", ""],
])("%j is %j to the outbox and %j as principal", (profile, actorRef, principal) => {
  expect([actorRefOf(profile), principalOf(profile)]).toEqual([actorRef, principal]);
});
