import { expect, test } from "vitest";
import { TEST_IDENTITY } from "../../../lib/settings";
import { ANNA, KIRILL, startEvening, VERA } from "../workday.fixture";
import { describeDependencies } from "./cancel-shift";

test("a row that was never sent goes at once, without a question", async () => {
  const { open, clock } = startEvening();
  const page = await open();
  await page.addShift(KIRILL, "500");
  expect(await page.screen.deleteRow(page.row(KIRILL).id)).toBe(true);
  await clock.pass(10_000);
  expect([page.line.writes(), page.askDangerAction.mock.calls, page.screen.hasPendingWorkdayWrites()]).toEqual([
    [],
    [],
    false,
  ]);
});

test.each([{ lateByMs: 3000 }, "reply-lost"] as const)(
  "a row whose first save is %j leaves no shift behind",
  async (mishap) => {
    const { open, clock, shiftsOf } = startEvening();
    const page = await open();
    page.line.nextWrite(mishap);
    await page.addShift(KIRILL, "500");
    await clock.pass(900);
    expect(await clock.until(page.screen.deleteRow(page.row(KIRILL).id))).toBe(true);
    await page.merge();
    expect(await shiftsOf(KIRILL)).toEqual([]);
    expect(() => page.row(KIRILL)).toThrow();
  },
);

test("an edit that is due while the cancellation is on its way does not bring the shift back", async () => {
  const { open, clock, shiftsOf } = startEvening();
  const page = await open();
  page.line.nextWrite({ lateByMs: 10_000 });
  await page.type(VERA, "camera", "R6");
  page.startTicking();
  expect(await clock.until(page.screen.deleteRow(page.row(VERA).id))).toBe(true);
  await clock.pass(30_000);
  expect(await shiftsOf(VERA)).toEqual([]);
});

test("a read begun before the cancellation does not put the row back", async () => {
  const { open, clock } = startEvening();
  const page = await open();
  page.line.mishapOf = ({ method }) => (method === "GET" ? { lateByMs: 3000 } : undefined);
  const older = page.screen.mergeServerShifts();
  await clock.until(page.screen.deleteRow(page.row(VERA).id));
  expect(await clock.until(older)).toBe(false);
  expect(() => page.row(VERA)).toThrow();
});

test.each([
  ["waits for the network", false],
  ["is about to leave", true],
])("one's own edit that %s in another tab does not bring a deleted shift back", async (_when, isOnline) => {
  const { open, clock, shiftsOf } = startEvening();
  const one = await open();
  const two = await open({ device: one.device });
  one.line.isOnline = isOnline;
  await one.type(VERA, "camera", "R6");
  await clock.until(two.screen.deleteRow(two.row(VERA).id));
  one.line.heal();
  one.startTicking();
  await clock.pass(30_000);
  expect([await shiftsOf(VERA), one.askConfirm.mock.calls, one.screen.hasPendingWorkdayWrites()]).toEqual([
    [],
    [],
    false,
  ]);
  expect(() => one.row(VERA)).toThrow();
  const reloaded = await open({ device: one.device });
  expect(() => reloaded.row(VERA)).toThrow();
});

test("somebody whose edit makes a deleted shift anew is told so, with the takings that come back", async () => {
  const { open, clock, shiftsOf } = startEvening();
  const [page, colleague] = [await open(), await open({ login: "admin" })];
  await clock.until(colleague.screen.deleteRow(colleague.row("Илья Громов").id));
  await page.type("Илья Громов", "camera", "R6");
  await clock.pass(3000);
  expect(await shiftsOf("Илья Громов")).toMatchObject([{ camera: "R6", revenue: 6300 }]);
  expect(page.askConfirm.mock.calls).toEqual([
    [
      expect.stringMatching(/^Выход удалили.*\nИлья Громов — 6\u00a0300\u00a0₽\n/),
      expect.objectContaining({ notice: true }),
    ],
  ]);
});

test("offline a saved shift stays", async () => {
  const page = await startEvening().open();
  page.line.isOnline = false;
  await expect(page.screen.deleteRow(page.row(VERA).id)).rejects.toThrow("нельзя удалить без связи");
});

test.each([
  ["manager", ["Удалить выход «Анна Ветрова»?"], "У выхода есть допродажи"],
  ["owner", ["Удалить выход «Анна Ветрова»?", "Отменить тестовый выход «Анна Ветрова»?"], "У выхода есть деньги"],
])("a shift with add-ons stays, and %s is told what hangs on it", async (login, questions, refusal) => {
  const { open, clock } = startEvening();
  const page = await open({ login });
  expect(await clock.until(page.screen.deleteRow(page.row(ANNA).id))).toBe(false);
  expect(page.askDangerAction.mock.calls.map(([options]) => options?.title)).toEqual(questions);
  expect(page.seen.toasts).toEqual([expect.stringMatching(`^${refusal}.* — выдано товара: \\d+ шт\\. · допродаж`)]);
});

test("an approver cancels the test identity's shift directly", async () => {
  const { open, clock, shiftsOf } = startEvening();
  const page = await open({ login: "owner" });
  await page.type(VERA, "telegram", `@${TEST_IDENTITY.toUpperCase()}`);
  await clock.pass(800);
  expect(await clock.until(page.screen.deleteRow(page.row(VERA).id))).toBe(true);
  expect(page.line.sent.findLast(({ method }) => method === "POST")?.path).toMatch(/cancel-test$/);
  expect(page.seen.toasts).toEqual(["Выход отменён. Исходные записи и история сохранены"]);
  expect(await shiftsOf(VERA)).toEqual([]);
});

test.each([
  [{ issuedQty: 2, checks: 1, sales: "x" }, "выдано товара: 2 шт. · чеков: 1"],
  [{ postedSales: 3, postedTotalMinor: 45_000 }, "проведено продаж: 3 на 450 ₽"],
  [{ postedSales: 3, durationMinutes: 0 }, "проведено продаж: 3 · длительность: 0 мин."],
  [null, ""],
])("linked records %j", (dependencies, text) => {
  expect(describeDependencies({ dependencies }, (amount) => `${amount} ₽`)).toBe(text);
});

test.each([
  ["refused", "Есть чеки"],
  ["reply-lost", "Нет сети — проверь подключение и повтори"],
] as const)("whoever has turned to another day hears of a deletion that was %s", async (mishap, reason) => {
  const { server, open, clock } = startEvening();
  const page = await open();
  if (mishap === "refused") server.switches.refuse({ path: /cancel$/ }, 409, { ok: false, error: reason });
  else page.line.nextWrite(mishap);
  page.line.latencyMs = 1000;
  const ended = page.screen.deleteRow(page.row(VERA).id).catch(({ message }) => message);
  await clock.pass(500);
  page.state.date = "2026-07-15";
  expect(await clock.until(ended)).toBe(`Удаление выхода «${VERA}» за 16.07 чт не подтверждено: ${reason}`);
});
