import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { sleep } from "../../../lib/async";
import { globals } from "../../../lib/globals";
import { startInProcess, TEST_DATE } from "../../../server/in-process";
import { PATIENTLY, press, shows } from "../../../tests/faults/hands";
import { mountScreen } from "../../../tests/support/mount-screen";
import { engine, state } from "../page";

/** The card's number and the field in it that has the focus. */
function focused() {
  const field = document.activeElement;
  const rowId = field?.closest<HTMLElement>("[data-row-id]")?.dataset.rowId;
  return [state.rows.findIndex(({ id }) => id === rowId) + 1, field?.getAttribute("data-field"), field?.ariaInvalid];
}

function selected() {
  const field = document.activeElement instanceof HTMLInputElement ? document.activeElement : undefined;
  return [field?.dataset.field, field?.value.slice(field.selectionStart ?? 0)];
}

test("a refused closing leads by Enter through what it lacks, one card at a time, and back to the closing", async () => {
  await mountScreen("today", "manager");
  for (const row of state.rows)
    Object.assign(row, { location: "Набережная", camera: "R6", startedAt: "10:00", endedAt: "20:00" });
  Object.assign(state.rows[0] ?? {}, { location: "", camera: "" });
  Object.assign(state.rows.at(-1) ?? {}, { startedAt: "" });
  await press("#closeShiftButton");
  const unfolded = () => document.querySelectorAll("#betaList [data-row-id].open").length;
  await expect.poll(focused).toEqual([1, "location", "true"]);
  expect(unfolded()).toBe(1);
  const inSight = () => {
    const { top = 0, bottom = 0 } = document.activeElement?.getBoundingClientRect() ?? {};
    return (top + bottom) / 2 / innerHeight;
  };
  await expect.poll(inSight).toBeCloseTo(0.5, 0);

  await userEvent.keyboard("Центр{Enter}");
  await expect.poll(focused).toEqual([1, "camera", "true"]);
  await userEvent.keyboard("{Enter}");
  await expect.poll(focused).toEqual([state.rows.length, "startedAt", "true"]);
  await userEvent.keyboard("1100{Enter}");
  await expect.poll(focused).toEqual([1, "camera", "true"]);
  // A quick hand: both keys come before the page is painted anew.
  document.execCommand("insertText", false, "R6");
  document.activeElement?.dispatchEvent(
    new KeyboardEvent("keydown", { key: "Enter", bubbles: true, cancelable: true }),
  );
  await expect.poll(() => document.activeElement?.id).toBe("closeShiftButton");
});

const PLACE = { city: "severogorsk", date: TEST_DATE, location_name: "Набережная", camera: "R6" };

test("only ends that nobody has planned are asked for, and one is proposed to the next shift if that can have ended then", async () => {
  const server = startInProcess();
  for (const shift of [
    { employee_name: "Ада Новикова", start_time: "10:00", location_name: "" },
    { employee_name: "Ева Новикова", start_time: "11:00" },
    { employee_name: "Ия Новикова", start_time: "18:30" },
  ])
    await server.api("manager").post("/api/work-day/shift", { ...PLACE, ...shift });
  const { toasts } = await mountScreen("today", "manager", { server });
  vi.setSystemTime(`${TEST_DATE}T23:50:00+03:00`);
  await press("#closeShiftButton");
  await expect.poll(selected).toEqual(["endedAt", ""]);
  expect(toasts.at(-1)).toMatch(/не хватает: №10 \(окончание, точка\) · №11 \(окончание\) · №12 \(окончание\)$/);
  await userEvent.keyboard("1800{Enter}Причал{Enter}");
  await expect.poll(selected).toEqual(["endedAt", "18:00"]);
  await userEvent.keyboard("{Enter}");
  await expect.poll(focused).toEqual([12, "endedAt", "true"]);
  expect(selected()).toEqual(["endedAt", ""]);
  await userEvent.keyboard("23{Enter}");
  await expect.poll(() => document.activeElement?.id).toBe("closeShiftButton");
  expect(state.rows.slice(-3).map(({ endedAt }) => endedAt)).toEqual(["18:00", "18:00", "23:00"]);
  // Or the next test would find them among its own drafts.
  await expect.poll(() => engine.hasPendingWorkdayWrites(), PATIENTLY).toBe(false);
});

test.each([
  ["as planned", "23:50", "19:00"],
  ["now where the day is closed early", "18:50", "18:50"],
])("the closing fills in by itself that shifts end %s", async (_case, now, end) => {
  await mountScreen("today", "manager");
  vi.setSystemTime(`${TEST_DATE}T${now}:00+03:00`);
  await press("#closeShiftButton");
  await shows("#confirmDialog[open]", `Конец впишется сам: Анна Ветрова ${end}, `);
  await press("#confirmDialog[open] #confirmCancelBtn");
});

test("whoever has no planned end worked until their takings were last told", async () => {
  const server = startInProcess();
  const save = (body: object) => server.api("manager").post("/api/work-day/shift", { ...PLACE, ...body });
  const ada = { employee_name: "Ада Новикова", start_time: "12:00", level_code: "SSH", level_touched: true };
  await save({ client_key: "told", ...ada });
  server.switches.setClock(`${TEST_DATE}T20:40:00+03:00`);
  await save({ client_key: "told", revenue: 6000 });
  await mountScreen("today", "manager", { server });
  vi.setSystemTime(`${TEST_DATE}T22:50:00+03:00`);
  await press("#closeShiftButton");
  await shows("#confirmDialog[open]", /Конец впишется сам: Анна Ветрова 19:00, .*Ада Новикова 20:40/);
  await press("#confirmDialog[open] #confirmCancelBtn");
});

/** Nine people would have "worked" until the evening, and nobody could enter a check. */
test("whoever closes the new day in the morning learns that nobody has begun, and that yesterday is open", async () => {
  const server = startInProcess();
  await mountScreen("today", "manager", { server });
  const date = "2026-07-17";
  vi.setSystemTime(`${date}T09:00:00+03:00`);
  const planned = { ...PLACE, date, employee_name: "Анна Ветрова", start_time: "12:00" };
  await server.api("manager").post("/api/work-day/shift", planned);
  await globals.openBusinessDate(date);
  await press("#closeShiftButton");
  await shows("#confirmDialog[open]", /17\.07 пт\?.*1 выход ещё не начался\. ?Смена за 16\.07 чт ещё открыта\./);
  // Whoever has read the question: a quicker Enter belongs to the press before.
  await sleep(750);
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => state.date).toBe(TEST_DATE);
  // Nobody is still at work there.
  await shows("#betaList .workday-times", "11:00не закрыт");
});
