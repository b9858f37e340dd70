/*
 * Holds targetOf to a table that pairs a kind and entityId with the exact target the screen should
 * get. One pass proves that the table covers the server's kinds, the other runs its cases. The
 * imported KINDS is the server's list, not the private map of the same name in the target module.
 */
import { expect, test } from "vitest";
import type { RevealTarget } from "../../contracts/screen";
import { KINDS } from "../../server/notifications/kinds";
import { targetOf } from "./target";

/** By kind: what the server names, and what the screen is asked to show. */
const NOTICES: Readonly<Record<string, readonly [entityId: string, target: RevealTarget][]>> = {
  registration: [["reg:15", { kind: "registration", id: "15" }]],
  expense_pending: [["e1-777", { kind: "expense", id: "e1-777" }]],
  expense_decided: [["e1-777", { kind: "expense", id: "e1-777" }]],
  lead: [["7000000", { kind: "lead", id: "7000000" }]],
  interview: [["7000000", { kind: "interview", id: "7000000" }]],
  task: [
    ["task:42", { kind: "task", id: "42" }],
    ["task:42:assign", { kind: "task", id: "42" }],
  ],
  plan_below: [["2026-07-15", { kind: "day", id: "2026-07-15" }]],
  shift_closed: [["2026-07-15", { kind: "day", id: "2026-07-15" }]],
  shift_started: [["d1-2026-07-15-1", { kind: "shift", id: "d1-2026-07-15-1" }]],
  shift_finished: [["d1-2026-07-15-1", { kind: "shift", id: "d1-2026-07-15-1" }]],
  check: [["d1-2026-07-15-1", { kind: "check", id: "d1-2026-07-15-1" }]],
  bonus: [["12", { kind: "bonus", id: "12" }]],
  goal: [["", { kind: "goal" }]],
  hr: [["hr:birthday:12:2026-07-16", { kind: "employee", id: "12" }]],
  hiring_sms_problem: [["", { kind: "hiring_sms_problem" }]],
  digest: [["digest:daily:3:2026-07-16", { kind: "digest", id: "digest:daily:3:2026-07-16" }]],
  reminder: [["reminder:9", { kind: "reminder", id: "9" }]],
  app_update: [["", { kind: "app_update" }]],
  system_observability: [["check-delivery:7", { kind: "delivery", id: "7" }]],
  check_alert: [["", { kind: "check_alert" }]],
  office_rent: [["", { kind: "office_rent" }]],
  inventory_serial: [["", { kind: "inventory_serial" }]],
  inventory_arrival: [["i1-7", { kind: "inventory", id: "i1-7" }]],
  problem_report: [["", { kind: "problem_report" }]],
  post: [
    ["post-pending-17", { kind: "post", id: "17" }],
    ["post-decided-a-17-approved", { kind: "post", id: "a-17" }],
  ],
  // Not sent by the local server.
  info: [
    ["docexp:5:soon", { kind: "document", id: "5" }],
    ["city-provision:north:vk", { kind: "city", id: "north", stage: "vk" }],
  ],
};

test("every kind of notification names its record by type, for ids repeat between types", () => {
  // A server kind without a row in the table lands in this list, so the failure prints its name.
  // Adding a kind there therefore means adding a case here.
  expect(KINDS.map(({ kind }) => kind).filter((kind) => !NOTICES[kind])).toEqual([]);
  // Runs every row, including info, which the check above doesn't ask for. For example,
  // "task:42:assign" has to give id "42", because the id ends at the next colon, and
  // "post-decided-a-17-approved" has to give "a-17", because an id may itself hold a hyphen. The
  // message names the kind and entityId, since one test covers all cases.
  for (const [kind, cases] of Object.entries(NOTICES))
    for (const [entityId, target] of cases) expect(targetOf({ kind, entityId }), `${kind} ${entityId}`).toEqual(target);
});
