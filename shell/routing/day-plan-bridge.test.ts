/*
 * Checks when the bridge lets a plan open and what comes of asking for an employee's card. The
 * shell's functions are stubbed on the global object, while the shared state and a real dialog are
 * set afresh before each test. The code learns which card is in sight from the dialog's open state
 * and its `empId`, so each stub that opens a card has to set both.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { wholeReply } from "../../lib/net/reply-text";
import { state } from "../state";
import { dayPlanBridge } from "./day-plan-bridge";

const DAY = { city: "a", date: "2026-07-16" };

beforeEach(() => {
  Object.assign(state, { profile: { role: "admin", id: 1 }, date: DAY.date, summaryCity: DAY.city });
  document.body.innerHTML = `<dialog id="employeeDialog"></dialog>`;
});

// Another day opens although `settles` is false, because `beforeOpen` returns before it sends
// anything. In the last row the date moves to the 15th during the module load, so the second check
// of the day refuses.
test.each([
  { name: "the open day, settled", day: DAY, settles: true, opens: true },
  { name: "the open day, with unconfirmed edits", day: DAY, settles: false, opens: false },
  { name: "another day", day: { ...DAY, date: "2026-07-17" }, settles: false, opens: true },
  { name: "a day that was left during the wait", day: DAY, settles: true, leftFor: "2026-07-15", opens: false },
])("the plan of $name opens: $opens", async ({ day, settles, leftFor = DAY.date, opens }) => {
  vi.stubGlobal("loadWorkdayScreenModule", async () => Object.assign(state, { date: leftFor }));
  vi.stubGlobal("sendWorkdayPending", async () => settles);
  expect(await dayPlanBridge.beforeOpen(day)).toBe(opens);
});

// Ids are compared as text, so 7 and "7" both match the trimmed " 7 ". Two entries with one id
// count as not found.
test.each([
  { reply: { employees: [{ id: 7 }, { id: 8 }] }, outcome: "b" },
  { reply: [{ id: "7" }], outcome: "b" },
  { reply: [{ id: 7 }, { id: 7 }], outcome: "Сотрудник не найден в выбранном городе" },
  { reply: { error: "Нет доступа к городу" }, status: 403, outcome: "Нет доступа к городу" },
  { reply: [{ id: 7 }], nextActor: 2, outcome: "Аккаунт изменился. Откройте план заново" },
])("a card asked of the list $reply ends with $outcome", async ({ reply, status, nextActor = 1, outcome }) => {
  const dialog = document.querySelector("dialog");
  vi.stubGlobal("fetch", async () => {
    // The account changes after the actor was noted and before the comparison that follows the
    // lookup.
    state.profile = { role: "admin", id: nextActor };
    return Response.json(reply, { status });
  });
  vi.stubGlobal("openEmployeeDialog", ({ id, city }: Record<string, string>) => {
    Object.assign(dialog?.dataset ?? {}, { empId: id, city });
    dialog?.show();
  });
  const shown = dayPlanBridge.openEmployeeById({ employeeId: " 7 ", city: "b" }).then(() => dialog?.dataset.city);
  expect(await shown.catch(({ message }) => message)).toBe(outcome);
});

test("a card that is pressed twice opens, although both presses are given the very same reply", async () => {
  const reply = await wholeReply(Response.json([{ id: 7 }]));
  vi.stubGlobal("fetch", async () => reply);
  vi.stubGlobal("openEmployeeDialog", ({ id }: Record<string, string>) => {
    const dialog = document.querySelector("dialog");
    Object.assign(dialog?.dataset ?? {}, { empId: id });
    dialog?.show();
  });
  const press = () => dayPlanBridge.openEmployeeById({ employeeId: 7, city: "b" });
  // Neither press sees a card at its start. The one that finds the other's card after its lookup
  // returns true without opening it again.
  expect(await Promise.all([press(), press()])).toEqual([true, true]);
});
