/*
 * Checks which changes to a profile alter its key, and which actor the key begins with.
 */
import { expect, test } from "vitest";
import { profileKey as keyOf } from "./profile-key";

const manager = {
  role: "admin",
  accountId: "ab",
  cities: ["a", "b"],
  can_approve: false,
  grants: [{ x: 1, y: 2 }],
  full_name: "Анна",
};

// Each change is laid over `manager`. Reordered cities, reordered members of a grant and a new
// name keep the key; a lost city does not.
test.each([
  [{ cities: ["b", "a"], grants: [{ y: 2, x: 1 }], full_name: "Аня" }, true],
  [{ cities: ["a"] }, false],
  [{ can_approve: true }, false],
  [{ staffPasswordEpoch: 2 }, false],
  [{ accountId: "cd" }, false],
])("the key after %j is the same: %s", (change, same) => {
  expect(keyOf({ ...manager, ...change }) === keyOf(manager)).toBe(same);
});

test.each([
  [{ role: "admin", uid: 42 }, "tg:42"],
  [{ role: "admin", uid: "042" }, null],
  [{ role: "employee", employee_id: "e7", actorRef: "emp:e7" }, "emp:e7"],
  [{ role: "employee", employee_id: "e7", actorRef: "emp:e8" }, null],
  [{ role: "employee", accountId: "ab" }, null],
  [{ accountId: "ab" }, null],
])("the actor of %j is %s", (profile, actor) => {
  // A profile without an actor has a null key, so "[null]" stands in to let the same parsing yield
  // null.
  expect(JSON.parse(keyOf(profile) ?? "[null]")[0]).toBe(actor);
});
