/*
 * Runs placeOf over a table of logged events and checks which screen, city, day and record each
 * one leads to. The answer is flattened into one string, so a row reads as name, event, expected
 * text. The cases cover a declared target as well as places worked out from the action, the entity
 * and the detail.
 */
import { expect, test } from "vitest";
import { placeOf } from "./place";
import type { ToldEvent } from "./subject";

/**
 * The calendar day case rests on this timezone: 23:30 on the 16th, read as UTC, is 06:30 on the
 * 17th in Krasnoyarsk.
 */
const cities = [{ code: "severogorsk", title: "Североторск", timezone: "Asia/Krasnoyarsk" }] as never;
const city = "severogorsk";

test.each<[string, Partial<ToldEvent> & { action: string }, string]>([
  [
    "a check opens itself, not its shift",
    {
      action: "check.edit",
      target: { route: "#today", city, businessDate: "2026-07-16T10:00", checkId: "c1", shiftId: "s1" } as never,
    },
    "today severogorsk 2026-07-16 check c1",
  ],
  [
    "a deleted shift is known to be gone",
    { action: "work_day.shift_delete", entity: "work_shift", entity_id: "s1", detail: { date: "2026-07-16" } },
    "today severogorsk 2026-07-16 shift s1 gone",
  ],
  [
    "without a date, the city's own calendar day counts",
    { action: "work_day.shift_edit", ts: "2026-07-16 23:30:00", detail: { shift_id: "s1" } },
    "today severogorsk 2026-07-17 shift s1",
  ],
  [
    "an advertising expense has a book of its own",
    { action: "expense.update", entity: "expense", entity_id: "e1", detail: { kind: "ad", date: "2026-06-02" } },
    "finance-ad severogorsk 2026-06-02 expense e1",
  ],
  [
    "a lead opens itself",
    { action: "lead.create", entity: "lead", entity_id: "7000000", ts: "2026-07-16 05:00:00" },
    "leads severogorsk 2026-07-16 lead 7000000",
  ],
  [
    "no screen marks a payout",
    { action: "payroll.payout", entity: "payroll_payout", entity_id: "7", ts: "2026-07-16 05:00:00" },
    "payroll severogorsk 2026-07-16",
  ],
  [
    "rates belong to no city",
    { action: "rate_config.update", entity: "rate_config", entity_id: "1", ts: "2026-07-16 05:00:00" },
    "settings  2026-07-16",
  ],
])("%s", (_name, event, expected) => {
  const { route, city: where, date, record, isDeleted } = placeOf({ city, ...event }, cities);
  // An empty city still takes its place in the list, hence the two spaces after "settings" in the
  // rates case. The record and "gone" add nothing when absent, so the payout line ends at its
  // date.
  const told = [route, where, date, ...(record ? [record.kind, record.id] : []), ...(isDeleted ? ["gone"] : [])];
  expect(told.join(" ")).toBe(expected);
});
