/*
 * Lets a colleague change one employee several times around the moment when a manager reads the
 * record, then saves the manager's outdated copy. The refusal must name the colleague and only the
 * fields that moved after that reading.
 */
import { expect, test } from "vitest";
import type { RosterEmployee } from "../../contracts/team";
import { startInProcess } from "../in-process";

const ANNA = "101";

test("a conflict names what has moved since the person saw the record, and nothing that they knew", async () => {
  const server = startInProcess();
  const colleague = server.api("admin");
  const card = async () => {
    const { body } = await colleague.get<{ employees: RosterEmployee[] }>("/api/employees?city=severogorsk");
    return body.employees.find(({ id }) => id === ANNA) ?? expect.unreachable();
  };
  const change = async (fields: object) => colleague.post("/api/employees", { ...(await card()), ...fields });
  // Made before `seen` is read, so the telegram must not appear among the moved fields.
  await change({ telegram: "known" });
  const seen = await card();
  await change({ phone: "9002220002" });
  // The latest change, so the level is told before the phone.
  await change({ level_code: "N" });
  const save = { ...seen, level_code: "SSH", expectedCurrent: seen._offlineCurrent };
  const { status, body } = await server.api("manager").post("/api/employees", save);
  expect([status, body]).toMatchObject([
    409,
    {
      conflict: true,
      error:
        "Запись изменена на сервере. Сверь данные и повтори · Уровень — Н · Телефон — 9002220002 · Оксана Селезнёва",
      changedBy: "Оксана Селезнёва",
      moved: [{ field: "level_code" }, { field: "phone" }],
    },
  ]);
});
