/*
 * Checks that shownEvents joins quick saves by the record that was changed and not by the shift
 * around it. Three edits, one second apart, go in oldest first and must come out as two items,
 * newest first.
 */
import { expect, test } from "vitest";
import type { AuditEvent } from "../../../contracts/history";
import { shownEvents } from "./merge";

test("two checks of one shift stay two changes, however quickly they were edited", () => {
  const edit = (id: number, checkId: string, from: number, to: number): AuditEvent => ({
    id,
    ts: `2026-07-16 10:00:0${id}`,
    action: "check.edit",
    entity: "photo_check",
    entity_id: checkId,
    city: "severogorsk",
    actor_name: "@manager",
    actor_uid: "3",
    source: "crm",
    undo: { available: true },
    target: { route: "today", city: "severogorsk", entityType: "check", entityId: checkId, checkId, shiftId: "s1" },
    detail: { before: { amountMinor: from }, after: { amountMinor: to } },
  });
  // Edits 2 and 3 share check "b", so they join: `before` comes from the first (90 000), `after`
  // from the last (20 000).
  const shown = shownEvents([edit(1, "a", 50_000, 40_000), edit(2, "b", 90_000, 10_000), edit(3, "b", 10_000, 20_000)]);
  expect(
    shown.map(({ entity_id, detail }) => [entity_id, detail.before?.amountMinor, detail.after?.amountMinor]),
  ).toEqual([
    ["b", 90_000, 20_000],
    ["a", 50_000, 40_000],
  ]);
});
