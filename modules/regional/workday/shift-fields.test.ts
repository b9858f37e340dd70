/*
 * Holds shiftTexts and readShift to a round trip: the texts of a stored shift, read back
 * untouched, must give its stored fields. The other cases overlay single texts on that shift and
 * check which employee or trainee card results.
 */
import { expect, test } from "vitest";
import { CODE_TO_LEVEL } from "../../../lib/domain/levels";
import { parseEmployee } from "../../../lib/domain/roster";
import { readShift, shiftTexts } from "./shift-fields";
import { newShift } from "./shift-list";

const stored = {
  ...newShift(),
  id: "7",
  employee_name: "Анна Ветрова",
  employee_id: "e1",
  category: "зеркалка",
  plan: 0,
  revenue: 1234.5,
  trainee_name: "Ева",
  trainee_employee_id: "",
  telegram: "anna",
};
const read = (texts: object, people = [parseEmployee({ id: "e2", full_name: "Глеб Орлов" })]) =>
  readShift({ ...shiftTexts(stored), ...texts }, stored, people);

test.each(Object.keys(CODE_TO_LEVEL))("an untouched shift of level %s is written as it is stored", (level_code) => {
  const shift = { ...stored, level_code };
  // The stored shift is the received side because it has more keys than readShift returns, and
  // toMatchObject ignores those extras.
  expect(shift).toMatchObject(readShift(shiftTexts(shift), shift, []));
});

test("another name has another card, and a trainee is named with theirs", () => {
  // Trimmed, the name equals the stored one, so no lookup runs and e1 stays although the roster
  // holds just e2.
  expect(read({ employee_name: " Анна Ветрова " }).employee_id).toBe("e1");
  expect(read({ employee_name: "глеб орлов" })).toMatchObject({ employee_id: "e2", employee_name: "Глеб Орлов" });
  expect(() => read({ employee_name: "Анна" })).toThrow("Такого сотрудника нет в списке города");
  expect(read({ trainee_employee_id: "e2" })).toMatchObject({ trainee_name: "Глеб Орлов", trainee_employee_id: "e2" });
  expect(read({ trainee_employee_id: "" })).toMatchObject({ trainee_name: "", trainee_employee_id: "" });
  expect(() => read({ trainee_employee_id: "e2" }, [])).toThrow("Выбери стажёра из списка сотрудников");
});
