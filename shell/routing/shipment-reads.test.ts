/*
 * Checks when a shipment read still counts: a read is begun for city "a", something happens in
 * between, and isCurrent must then say whether its answer may be applied. Only an event for
 * another city leaves it current.
 */
import { expect, test } from "vitest";
import { globals } from "../../lib/globals";
import { state } from "../state";
import "./shipment-reads";

test.each<[string, () => unknown, boolean]>([
  ["another city's read", () => globals.beginShipmentRead("b"), true],
  ["a newer read", () => globals.beginShipmentRead("a"), false],
  ["a mark that is being written", () => globals.invalidateShipmentReads("a"), false],
  ["a new sign-in with an equal profile", () => Object.assign(state, { profile: { ...state.profile } }), false],
])("a read of the shipment marks meets %s", (_name, meanwhile, applies) => {
  Object.assign(state, { profile: { role: "admin", accountId: "ab" } });
  const isCurrent = globals.beginShipmentRead("a");
  meanwhile();
  expect(isCurrent()).toBe(applies);
});
