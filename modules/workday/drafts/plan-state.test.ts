/*
 * Drives the pure transition function next through a table of situations, with no timer, request
 * or page involved. A helper builds the starting plan from a stage and a text over fixed server
 * knowledge, and ready-made events stand for the operator, a read, a write's answer or the outbox.
 * Each row is independent: it gives its own starting plan, and nothing carries over to the
 * following row. The rows are grouped under the rule they prove, and that rule becomes the test's
 * name.
 */
import { expect, test } from "vitest";
import { NO_PLAN, next, type Plan, type PlanEvent } from "./plan-state";

/** Of a day that had a plan of 52 000 at revision 5. */
const plan = (stage: Plan["stage"], text: string, rest: Partial<Plan> = {}): Plan => ({
  ...NO_PLAN,
  stage,
  text,
  base: 52_000,
  revision: 5,
  ...rest,
});
/**
 * The starting plans mostly have no typedAt, so 1 shows that the event's time was stored. Only a
 * conflict weighs the time, against SAVE_PAUSE_MS, so those rows spell out their own: 300 ms after
 * the last key keeps the conflict, 3000 ms ends it.
 */
const typed: PlanEvent = { kind: "typed", at: 1 };
/**
 * Revision 7 lies above the starting 5, so a row that expects no change proves that the read was
 * passed over whole. With isWritable false the server's amount replaces even a typed one, except
 * for a recovered plan.
 */
const read = (amount: number, isWritable = true): PlanEvent => ({ kind: "read", amount, revision: 7, isWritable });
/**
 * Counts only while sending. If 60 000 is saved while the field already says 61000, the base moves
 * to 60 000 and the plan goes back to typed.
 */
const saved = (amount: number): PlanEvent => ({ kind: "saved", amount, revision: 7 });
/**
 * The text is compared as a string with what the plan holds now, so a differing text drops the
 * trouble and the failure count stays. A final failure also takes the last matching amount out of
 * sent.
 */
const failed = (text: string, isFinal = false): PlanEvent => ({ kind: "failed", text, trouble: "Нет", isFinal });
/**
 * Starting plans and the delivered event share this key, and the key decides whether a delivery
 * ends the plan's own command.
 */
const command = { key: "k", amount: 60_000 };
/**
 * Under another key, such as "later", it moves only base and revision, and the newer command
 * stays.
 */
const delivered: PlanEvent = { kind: "delivered", ...command, revision: 7 };
/**
 * The outbox's count replaces the plan's own instead of adding to it, and only in the queued
 * stage.
 */
const waits: PlanEvent = { kind: "waits", failures: 2, trouble: "Нет" };

/** The plan, what happens, and all that this changes. */
const CASES: Record<string, [Plan, PlanEvent, Partial<Plan>][]> = {
  "what is typed leaves, unless a write is on its way": [
    [plan("confirmed", "60000"), typed, { stage: "typed", typedAt: 1 }],
    [
      plan("refused", "60000", { trouble: "Нет", failures: 1 }),
      typed,
      { stage: "typed", typedAt: 1, trouble: undefined, failures: 0 },
    ],
    [plan("sending", "61000"), typed, { typedAt: 1 }],
    [plan("queued", "61000", { command }), typed, { stage: "typed", typedAt: 1 }],
    [plan("typed", "60 000", { command }), typed, { stage: "queued", typedAt: 1 }],
  ],
  "what is typed answers only a plan that its person has seen": [
    [plan("conflict", "60", { typedAt: 1000 }), { kind: "typed", at: 1300 }, { typedAt: 1300 }],
    [plan("conflict", "60", { typedAt: 1000 }), { kind: "typed", at: 4000 }, { stage: "typed", typedAt: 4000 }],
    [plan("recovered", "7"), typed, { stage: "typed", typedAt: 1, base: 0, revision: 0 }],
  ],
  "an answer is about what was sent": [
    [plan("sending", "60 000"), saved(60_000), { stage: "confirmed", base: 60_000, revision: 7 }],
    [plan("sending", "61000"), saved(60_000), { stage: "typed", base: 60_000, revision: 7 }],
    [plan("sending", "60000"), { kind: "queued", command }, { stage: "queued", command }],
    [plan("sending", "61000"), { kind: "queued", command }, { stage: "typed", command }],
    [plan("sending", "60000"), failed("60000"), { stage: "typed", trouble: "Нет", failures: 1 }],
    [plan("sending", "60000"), failed("60000", true), { stage: "refused", trouble: "Нет", failures: 1 }],
    [plan("sending", "61000"), failed("60000", true), { stage: "typed" }],
    [plan("conflict", "60000"), failed("60000", true), {}],
  ],
  "a refused amount can't land any more, unless an earlier try was never answered": [
    [
      plan("sending", "60000", { sent: [60_000] }),
      failed("60000", true),
      { stage: "refused", trouble: "Нет", failures: 1, sent: [] },
    ],
    [plan("sending", "52000", { sent: [60_000, 60_000] }), failed("60000", true), { stage: "typed", sent: [60_000] }],
    [plan("sending", "60000", { sent: [60_000] }), failed("60000"), { stage: "typed", trouble: "Нет", failures: 1 }],
    [plan("typed", "52000", { command, sent: [60_000] }), { kind: "removed" }, { command: undefined, sent: [] }],
  ],
  "a read brings the server's plan to whoever has typed none, or may save none": [
    [plan("confirmed", "52000"), read(55_000), { text: "55000", base: 55_000, revision: 7 }],
    [plan("typed", "60000"), read(55_000, false), { stage: "confirmed", text: "55000", base: 55_000, revision: 7 }],
    [plan("typed", "55 000"), read(55_000), { stage: "confirmed", base: 55_000, revision: 7 }],
    [plan("recovered", "7"), read(55_000), { base: 55_000, revision: 7 }],
  ],
  "an amount that this operator neither saw nor sent is a colleague's": [
    [plan("typed", "60000"), read(55_000), { stage: "conflict", base: 55_000, revision: 7 }],
    [plan("typed", "60000"), read(52_000), { revision: 7 }],
    [plan("refused", "60000", { trouble: "Нет" }), read(52_000), { revision: 7 }],
    [plan("typed", "61000", { sent: [60_000] }), read(60_000), { base: 60_000, revision: 7, sent: [] }],
  ],
  "what is on its way may have caused what a read shows": [
    [plan("sending", "60000"), read(55_000), {}],
    [plan("queued", "60000", { command }), read(55_000), {}],
  ],
  "a lost write that lands after the old amount was typed back is told of": [
    [plan("sending", "52000", { sent: [60_000] }), saved(52_000), { stage: "confirmed", revision: 7 }],
    [
      plan("confirmed", "52000", { sent: [60_000] }),
      read(60_000),
      { stage: "conflict", base: 60_000, revision: 7, sent: [] },
    ],
    [
      plan("sending", "61000", { sent: [60_000] }),
      saved(61_000),
      { stage: "confirmed", base: 61_000, revision: 7, sent: [] },
    ],
  ],
  "a command speaks for the amount that it holds": [
    [
      plan("queued", "60000", { command }),
      delivered,
      { stage: "confirmed", base: 60_000, revision: 7, command: undefined },
    ],
    [
      plan("queued", "50000", { command: { key: "k", amount: 50_000 } }),
      delivered,
      { stage: "confirmed", text: "60000", base: 60_000, revision: 7, command: undefined },
    ],
    [plan("typed", "61000", { command }), delivered, { base: 60_000, revision: 7, command: undefined }],
    [plan("sending", "61000", { command }), delivered, { base: 60_000, revision: 7, command: undefined }],
    [plan("queued", "61000", { command: { key: "later", amount: 61_000 } }), delivered, { base: 60_000, revision: 7 }],
    [plan("queued", "60000", { command }), { kind: "removed" }, { stage: "typed", command: undefined }],
    [plan("queued", "60000", { command }), waits, { trouble: "Нет", failures: 2 }],
    [plan("typed", "61000", { command }), waits, {}],
  ],
};

test.each(Object.entries(CASES))("%s", (_rule, cases) => {
  const outcomes = cases.map(([before, event]) => next(before, event));
  // Fields that a row leaves out must come through unchanged. A field that gets cleared has to be
  // listed as undefined, or the spread would keep its old value; toEqual treats such a field and
  // an absent one alike.
  expect(outcomes).toEqual(cases.map(([before, , changes]) => ({ ...before, ...changes })));
});
