import { expect, test } from "vitest";
import type { WorkdayRow } from "../../../contracts/workday";
import { blankRow } from "../../../lib/domain/workday-row";
import {
  buildShiftsPayload,
  findIncompleteShiftRows,
  hasColleagueChanged,
  incompleteRowsMessage,
  namedAtOnce,
  typedPerShift,
} from "./commit-rules";

const FILLED = { employee: "Анна", location: "Причал", camera: "A65", startedAt: "10:00", endedAt: "18:00" };
const EMPTY = { ...blankRow("empty", ""), category: "" };

function row(changes: Partial<WorkdayRow> = {}): WorkdayRow {
  return { ...blankRow("row", ""), ...FILLED, ...changes };
}

function onTheWire(rows: WorkdayRow[]): Record<string, unknown>[] {
  return JSON.parse(JSON.stringify(buildShiftsPayload(rows)));
}

test("the commit carries typed money as numbers, leaves empty rows out, and gives a new shift no id", () => {
  const shifts = onTheWire([EMPTY, row({ revenue: "3 000", status: " Ш " }), row({ savedId: 7, status: "?" })]);
  expect(shifts).toMatchObject([
    { revenue: 3000, bonus: 0, plan: 5000, level_code: "SH" },
    { id: 7, level_code: null },
  ]);
  expect(shifts[0]).not.toHaveProperty("id");
});

test("the commit repeats nothing of a shift that an older version's draft shows", () => {
  expect(onTheWire([row({ savedId: 7, revenue: "100", _legacyRecovery: true })])).toEqual([{ id: 7 }]);
});

test.each<[string, Partial<WorkdayRow>, unknown[]]>([
  ["a chosen referrer", { referrer_employee_id: " 12 " }, [true, "12"]],
  ["a level that pays no referral", { status: "Н", referrer_employee_id: "12" }, [false, null]],
  ["a pick that is not finished", { _referralSelectionPending: true }, [undefined, undefined]],
])("a ticked referral with %s", (_case, changes, sent) => {
  const [shift] = onTheWire([row({ referral_enabled: true, ...changes })]);
  expect([shift?.referral_enabled, shift?.referrer_employee_id]).toEqual(sent);
});

test.each<[string, Partial<WorkdayRow>, boolean]>([
  ["a check", { revenue: "1250", _checkTotal: 250 }, false],
  ["a check that typed takings hold already", { _checkTotal: 250 }, false],
  ["a colleague's word that a check was in the takings", { revenue: "750", _checkTotal: 250 }, true],
  ["one's own sum that is saved", { revenue: "3000", _savedAt: 200 }, false],
  ["one's own sum that is still to be sent", { revenue: "3000", _unsynced: true }, false],
  ["a colleague's sum", { revenue: "3000", _savedAt: 50 }, true],
  ["a colleague's camera and a check", { revenue: "1250", _checkTotal: 250, camera: "R6" }, true],
])("while a day is being closed, %s is a colleague's change: %s", (_case, changes, expected) => {
  const before = row({ savedId: 7, revenue: "1000" });
  const typed = typedPerShift([before]);
  expect(hasColleagueChanged(typed, [{ ...before, ...changes }], 100)).toBe(expected);
  expect(hasColleagueChanged(typed, [], 100)).toBe(true);
});

test.each<[string, Partial<WorkdayRow>, boolean]>([
  ["began while the first one ran", { startedAt: "17:30", endedAt: "21:00" }, true],
  ["ran when the first one began", { startedAt: "09:00", endedAt: "10:30" }, true],
  ["began when the first one ended", { startedAt: "18:00", endedAt: "02:00" }, false],
  ["began later, and goes on", { startedAt: "19:00", endedAt: "" }, false],
  ["began earlier, and goes on", { startedAt: "09:00", endedAt: "" }, true],
  ["is a photo session", { startedAt: "15:00", endedAt: "16:00", status: "ИФ" }, false],
])("the closing names a person's second shift that %s: %s", (_case, second, isNamed) => {
  const rows = [row({ revenue: "1300" }), row({ employee: "Вера" }), row({ revenue: "4500", ...second })];
  expect(namedAtOnce(rows, String)).toEqual(isNamed ? ["Анна, 1300 + 4500"] : []);
});

test("incomplete rows are numbered without the empty ones, and four of them are named", () => {
  const running = row({ endedAt: "" });
  const rows = [EMPTY, row(), row({ location: " ", camera: "" }), running, running, running, running];
  expect(incompleteRowsMessage(findIncompleteShiftRows(rows))).toBe(
    "Заполни выходы перед закрытием — не хватает: №2 (точка, камера) · №3 (окончание) · №4 (окончание) · №5 (окончание) и ещё 1",
  );
});
