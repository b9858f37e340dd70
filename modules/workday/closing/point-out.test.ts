import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { planAt } from "../../../server/day-plan/plan.fixture";
import { startInProcess, TEST_DATE } from "../../../server/in-process";
import { press } from "../../../tests/faults/hands";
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
  Object.assign(state.rows.at(-1) ?? {}, { endedAt: "" });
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
  await expect.poll(focused).toEqual([state.rows.length, "endedAt", "true"]);
  await userEvent.keyboard("2100{Enter}");
  await expect.poll(focused).toEqual([1, "camera", "true"]);
  // A quick hand: both keys come before the page is painted anew.
  document.execCommand("insertText", false, "R6");
  document.activeElement?.dispatchEvent(
    new KeyboardEvent("keydown", { key: "Enter", bubbles: true, cancelable: true }),
  );
  await expect.poll(() => document.activeElement?.id).toBe("closeShiftButton");
});

test("where only ends are missing, each is proposed as planned, and Enter takes it and goes on", async () => {
  const server = startInProcess();
  await mountScreen("today", "manager", { server });
  vi.setSystemTime(`${TEST_DATE}T23:50:00+03:00`);
  const missing = state.rows.filter(({ endedAt }) => !endedAt).map(({ id }) => id);
  await press("#closeShiftButton");
  await expect.poll(selected).toEqual(["endedAt", expect.stringMatching(/^\d\d:\d\d$/)]);
  for (const _end of missing) await userEvent.keyboard("{Enter}");
  await expect.poll(() => document.activeElement?.id).toBe("closeShiftButton");
  await expect.poll(() => engine.hasPendingWorkdayWrites()).toBe(false);
  const { roster } = await planAt({}, server).read();
  const ended = state.rows.filter(({ id }) => missing.includes(id));
  const planned = ended.map(
    ({ savedId }) => roster.find(({ actual }) => actual.workShiftId === savedId)?.plannedEndLocal,
  );
  expect(ended.map(({ endedAt }) => endedAt)).toEqual(planned);
});

test("whoever is still at work when the day is closed early ends now, not as planned", async () => {
  await mountScreen("today", "manager");
  vi.setSystemTime(`${TEST_DATE}T18:50:00+03:00`);
  await press("#closeShiftButton");
  await expect.poll(selected).toEqual(["endedAt", "18:50"]);
});
