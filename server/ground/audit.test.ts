/*
 * Checks that an audit trail on the test server does not let a field change unnoticed when
 * `describe` leaves it out.
 */
import { expect, test } from "vitest";
import { createTestServer } from "../testing/test-server";
import { auditTrail } from "./audit";
import { systemAuthor } from "./due-work";

test("a test fails where a record changes and its trail describes none of it", () => {
  const { world } = createTestServer();
  const item = { id: "1", city: world.cities[0], name: "Штатив", supplier: "", secret: "" };
  const trail = auditTrail<typeof item>({
    entity: "task",
    right: () => true,
    unlogged: ["secret"],
    describe: ({ id, name }) => ({ id, city: null, fields: { name }, target: { route: "home" } }),
  });
  const change = (next: Partial<typeof item>) =>
    trail.changed(systemAuthor(world), item, { action: "task.update" }, () => Object.assign(item, next));
  // The supplier passes here because the name changes with it and makes an event. The secret
  // passes because it is listed as unlogged.
  expect([change({ name: "Свет", supplier: "Луч" }), change({ name: "Свет" }), change({ secret: "1" })]).toEqual([
    true,
    false,
    false,
  ]);
  // Alone, the supplier leaves the described fields equal, so the watcher throws.
  expect(() => change({ supplier: "Заря" })).toThrow("does not describe");
});
