import { describe, expect, test } from "vitest";
import type { Mishap } from "../line.fixture";
import { ANNA, KIRILL, REASON, startEvening, VERA } from "../workday.fixture";

describe("an edit", () => {
  test("goes out once, 800 ms after the last keystroke", async () => {
    const { open, clock, shiftsOf } = startEvening();
    const page = await open();
    await page.addShift(KIRILL, "500");
    await clock.pass(500);
    await page.type(KIRILL, "revenue", "5 000");
    await clock.pass(799);
    expect(page.line.writes()).toEqual([]);
    await clock.pass(1);
    expect(page.line.writes()).toHaveLength(1);
    expect(await shiftsOf(KIRILL)).toMatchObject([{ revenue: 5000, client_key: page.row(KIRILL).id }]);
    expect(page.screen.hasPendingWorkdayWrites()).toBe(false);
    expect(page.state._workdayReadStatus?.financeCurrent?.()).toBe(true);
  });

  test("made as the page wakes goes out without waiting for a stuck read", async () => {
    const { open, clock, shiftsOf } = startEvening();
    const page = await open();
    page.line.mishapOf = ({ method }) => (method === "GET" ? "silence" : undefined);
    await page.type(VERA, "revenue", "900");
    await clock.pass(400);
    page.screen.resumeWorkdayWrites();
    await clock.pass(400);
    expect(await shiftsOf(VERA)).toMatchObject([{ revenue: 900 }]);
  });

  test("made during a save costs exactly one more request", async () => {
    const { open, clock, shiftsOf } = startEvening();
    const page = await open();
    page.line.nextWrite({ lateByMs: 5000 });
    await page.type(VERA, "revenue", "100");
    for (const takings of ["1000", "10000"]) {
      await clock.pass(1500);
      await page.type(VERA, "revenue", takings);
    }
    await clock.pass(60_000);
    expect(page.line.writes().map(({ revenue }) => revenue)).toEqual([100, 10_000]);
    expect(await shiftsOf(VERA)).toMatchObject([{ revenue: 10_000 }]);
  });

  test("goes out whole when it is made while a repeated save reads the day", async () => {
    const { open, clock } = startEvening();
    const page = await open();
    page.line.nextWrite("cut");
    await page.type(VERA, "revenue", "9");
    await clock.pass(1000);
    page.line.latencyMs = 1500;
    await clock.pass(2400);
    for (const takings of ["90", "900", "9000"]) {
      await page.type(VERA, "revenue", takings, ["input"]);
      await clock.pass(500);
    }
    await clock.pass(10_000);
    expect(page.line.writes().map(({ revenue }) => revenue)).toEqual([9, 9000]);
  });

  test("of a camera is not stopped by a check, and does not undo it", async () => {
    const { open, clock, server, shiftsOf } = startEvening();
    const page = await open();
    await page.type(ANNA, "camera", "R6");
    server.switches.deliverCheck({ employee: ANNA, amount: 600 });
    await clock.pass(800);
    expect(await shiftsOf(ANNA)).toMatchObject([{ camera: "R6", revenue: 12_000 }]);
    expect(page.row(ANNA).revenue).toBe("12000");
  });

  test("waits for a name that is still being typed", async () => {
    const { open, clock } = startEvening();
    const page = await open();
    const { id } = page.row(VERA);
    await page.type(id, "employee", "Кир", ["input"]);
    page.startTicking();
    await clock.pass(30_000);
    expect(await page.flush()).toBe(false);
    expect(page.screen.pendingSaveError()).toBe("Кир: дождитесь проверки сотрудника. Черновик сохранён на устройстве.");
    expect(page.line.writes()).toEqual([]);
  });

  test("of a time that is still being typed is no error and holds nothing else back", async () => {
    const { open, clock, shiftsOf } = startEvening();
    const page = await open();
    await page.type(VERA, "revenue", "900");
    await page.type(VERA, "endedAt", "21", ["input"]);
    await clock.pass(1000);
    page.line.nextWrite("reply-lost");
    await page.type(VERA, "endedAt", "2130", ["input"]);
    await clock.pass(10_000);
    expect(page.line.writes().map(({ end_time }) => end_time)).toEqual(["21:00", "21:30"]);
    expect(await shiftsOf(VERA)).toMatchObject([{ revenue: 900, end_time: "21:30" }]);
    expect(page.screen.hasPendingWorkdayWrites()).toBe(false);
  });

  test("of takings that are no number is kept, shown as unsaved and never sent as 0", async () => {
    const { open, clock } = startEvening();
    const page = await open();
    await page.type(VERA, "revenue", "абв");
    page.startTicking();
    await clock.pass(30_000);
    expect([page.line.writes(), page.row(VERA).revenue, page.seen.badge]).toEqual([[], "абв", "error"]);
  });

  test("that fails stays on the badge while another row saves", async () => {
    const { open, clock } = startEvening();
    const page = await open();
    page.line.nextWrite({ status: 422, body: { ok: false, error: "Сотрудник не найден" } });
    await page.type(VERA, "camera", "R6");
    await clock.pass(1000);
    await page.type(ANNA, "camera", "R7");
    await clock.pass(30_000);
    expect(page.line.writes()).toHaveLength(2);
    expect(page.row(VERA)).toMatchObject({ savedId: expect.any(String), _saveError: "Сотрудник не найден" });
    expect(page.seen.badge).toBe("error");
  });

  test("of a shift that a colleague cancelled brings it back under the same key", async () => {
    const { open, clock, shiftsOf } = startEvening();
    const [a, b] = [await open(), await open({ login: "admin" })];
    await clock.until(a.screen.deleteRow(a.row(VERA).id));
    await b.type(VERA, "revenue", "900");
    expect(await b.flush()).toBe(true);
    expect(await shiftsOf(VERA)).toMatchObject([{ revenue: 900, client_key: b.row(VERA).id }]);
  });

  test("by an observer is refused before anything changes", async () => {
    const { open, clock } = startEvening();
    const page = await open({ login: "observer" });
    await expect(page.type(VERA, "revenue", "900")).rejects.toThrow("Режим просмотра");
    await expect(page.screen.deleteRow(page.row(VERA).id)).rejects.toThrow("Режим просмотра");
    expect(() => page.screen.schedulePlanSave()).toThrow("Режим просмотра");
    await clock.pass(5000);
    expect(page.line.writes()).toEqual([]);
  });
});

test("a refused save has both sums to choose from, without a second read", async () => {
  const { open, clock, server } = startEvening();
  const page = await open();
  server.switches.deliverCheck({ employee: VERA, amount: 600 });
  let reads = 0;
  page.line.mishapOf = ({ method }) => (method === "GET" && reads++ > 0 ? "silence" : undefined);
  await page.type(VERA, "revenue", "5000");
  await clock.pass(1000);
  expect(page.row(VERA)).toMatchObject({ revenue: "5000", _serverConflict: { revenue: "600" } });
});

describe("lowering confirmed takings", () => {
  test("asks once, also when the save has to be repeated", async () => {
    const { open, clock, shiftsOf } = startEvening();
    const page = await open();
    page.line.nextWrite("busy");
    await page.type(ANNA, "revenue", "3000");
    await clock.pass(5000);
    expect(page.askDangerAction.mock.calls).toMatchObject([
      [{ detail: "Анна Ветрова: 11\u00a0400\u00a0₽ → 3\u00a0000\u00a0₽. Причина сохранится в истории." }],
    ]);
    expect(page.line.writes()).toMatchObject([REASON, REASON]);
    expect(await shiftsOf(ANNA)).toMatchObject([{ revenue: 3000 }]);
  });

  test("comes after the choice when somebody else has raised them meanwhile", async () => {
    const { open, clock, server, shiftsOf } = startEvening();
    const page = await open();
    await page.type(ANNA, "revenue", "3000");
    server.switches.deliverCheck({ employee: ANNA, amount: 600 });
    await page.merge();
    await clock.pass(5000);
    const { id, _serverConflict: theirs } = page.row(ANNA);
    expect([page.askDangerAction.mock.calls, theirs?.revenue]).toEqual([[], "12000"]);
    page.context.parts.settlement.chooseTakings(id, "own", String(theirs?._revision));
    await clock.pass(5000);
    expect(page.askDangerAction).toHaveBeenCalledOnce();
    expect(await shiftsOf(ANNA)).toMatchObject([{ revenue: 3000 }]);
  });

  test("asks again once the server has refused what was given", async () => {
    const page = await startEvening().open();
    page.line.nextWrite({ status: 400, body: { ok: false, error: "Файл не читается" } });
    await page.type(ANNA, "revenue", "3000");
    expect([await page.flush(), await page.flush()]).toEqual([false, true]);
    expect(page.askDangerAction).toHaveBeenCalledTimes(2);
  });

  test("gives a proof the time to go up a slow line", async () => {
    const { open, clock, shiftsOf } = startEvening();
    const page = await open();
    const proof = { name: "касса.pdf", data: `data:application/pdf;base64,${btoa("%PDF-1.7")}` };
    page.askDangerAction.mockResolvedValue({ ...REASON, proof });
    page.line.allWrites({ stuckForMs: 45_000 });
    await page.type(ANNA, "revenue", "3000");
    await clock.pass(50_000);
    expect([page.line.writes().length, page.seen.errors]).toEqual([1, []]);
    expect(await shiftsOf(ANNA)).toMatchObject([{ revenue: 3000 }]);
  });

  test("when cancelled brings the takings back and saves the row's other edits", async () => {
    const { open, shiftsOf } = startEvening();
    const page = await open();
    page.askDangerAction.mockResolvedValue(null);
    await page.type(ANNA, "revenue", "3000");
    await page.type(ANNA, "camera", "R6");
    expect(await page.flush()).toBe(true);
    expect(page.row(ANNA).revenue).toBe("11400");
    expect(await shiftsOf(ANNA)).toMatchObject([{ revenue: 11_400, camera: "R6" }]);
  });

  test("when cancelled brings the takings back, also if the row has got something else meanwhile", async () => {
    const page = await startEvening().open();
    page.askDangerAction.mockImplementationOnce(() => page.type(ANNA, "phone", "+7 900 111-22-33").then(() => null));
    await page.type(ANNA, "revenue", "3000");
    await page.flush();
    expect(page.row(ANNA).revenue).toBe("11400");
    expect([page.seen.toasts, page.askDangerAction.mock.calls.length]).toEqual([[], 1]);
  });

  test("never sends a reason that was given for another amount", async () => {
    const { open, clock } = startEvening();
    const page = await open();
    page.askDangerAction.mockImplementationOnce(() => page.type(ANNA, "revenue", "300").then(() => REASON));
    await page.type(ANNA, "revenue", "3000");
    await clock.pass(5000);
    expect(page.seen.toasts).toEqual(["Выход изменился во время подтверждения. Проверь новую сумму."]);
    expect(page.askDangerAction).toHaveBeenCalledTimes(2);
    expect(page.line.writes()).toMatchObject([{ revenue: 300 }]);
  });
});

describe("without an answer", () => {
  const appliedUnseen: Mishap[] = ["reply-lost", "reply-never", "reply-garbled", "reply-of-another"];

  test.each(appliedUnseen)("%s: a write that the server holds is not sent again", async (mishap) => {
    const { open, clock, shiftsOf } = startEvening();
    const page = await open();
    page.line.nextWrite(mishap);
    await page.addShift(KIRILL, "5 000");
    await clock.pass(30_000);
    expect(page.line.writes()).toHaveLength(1);
    expect(await shiftsOf(KIRILL)).toMatchObject([{ id: page.row(KIRILL).savedId, revenue: 5000 }]);
    expect([page.screen.hasPendingWorkdayWrites(), page.seen.badge]).toEqual([false, "loaded"]);
  });

  test.each([KIRILL, VERA])("the next edit of %s is no conflict with oneself", async (name) => {
    const { open, clock, shiftsOf } = startEvening();
    const page = await open();
    page.line.nextWrite("reply-lost");
    await (name === KIRILL ? page.addShift(name, "5000") : page.type(name, "revenue", "5000"));
    await clock.pass(900);
    await page.type(name, "revenue", "5500");
    await clock.pass(900);
    expect(await shiftsOf(name)).toMatchObject([{ revenue: 5500 }]);
    expect(page.screen.hasPendingWorkdayWrites()).toBe(false);
  });

  test.each([KIRILL, VERA])("a save of %s that the browser repeats is no conflict with itself", async (name) => {
    const { open, clock, shiftsOf } = startEvening();
    const page = await open();
    page.line.latencyMs = 200;
    page.line.nextWrite("repeated");
    await (name === KIRILL ? page.addShift(name, "5000") : page.type(name, "revenue", "5000"));
    await clock.pass(900);
    await page.type(name, "revenue", "5500");
    await clock.pass(5000);
    expect(await shiftsOf(name)).toMatchObject([{ revenue: 5500 }]);
    expect([page.screen.hasPendingWorkdayWrites(), page.seen.errors]).toEqual([false, []]);
  });

  describe.each([KIRILL, VERA])("a save of %s that was given up and arrives", (name) => {
    // The page gives up at 20.8 s; for the next edit it reads the day at 22.8 s and then saves.
    test.each([
      ["after the next one", 30_000, 0],
      ["between the next one's read and its arrival", 23_000, 3000],
    ])("%s does not win, and is no conflict", async (_when, firstMs, secondMs) => {
      const { open, clock, shiftsOf } = startEvening();
      const page = await open();
      page.line.nextWrite({ stuckForMs: firstMs });
      await (name === KIRILL ? page.addShift(name, "5000") : page.type(name, "revenue", "5000"));
      await page.type(name, "camera", "R");
      await clock.pass(21_000);
      page.line.nextWrite({ stuckForMs: secondMs });
      await clock.pass(1000);
      await page.type(name, "camera", "R6");
      page.startTicking();
      await clock.pass(60_000);
      expect(await shiftsOf(name)).toMatchObject([{ camera: "R6", revenue: 5000 }]);
      expect([page.screen.hasPendingWorkdayWrites(), page.seen.errors]).toEqual([
        false,
        ["Сервер не ответил за 20 секунд"],
      ]);
    });
  });

  test("a new row does not overwrite what a colleague made of it meanwhile", async () => {
    const { open, clock, shiftsOf } = startEvening();
    const [a, b] = [await open(), await open({ login: "admin" })];
    a.line.nextWrite("reply-lost");
    await a.addShift(KIRILL, "5000");
    await clock.pass(800);
    await b.merge();
    await b.type(KIRILL, "camera", "R6");
    await clock.pass(10_000);
    await a.type(KIRILL, "revenue", "5500");
    await clock.pass(10_000);
    expect(await shiftsOf(KIRILL)).toMatchObject([{ camera: "R6", revenue: 5000 }]);
    expect(a.row(KIRILL)).toMatchObject({ revenue: "5500", _serverConflict: { camera: "R6" } });
  });

  test("the retries come after 2, 4 and then every 8 seconds", async () => {
    const { open, clock } = startEvening();
    const page = await open();
    const sentAt: number[] = [];
    page.line.mishapOf = ({ method }) => (method === "POST" && sentAt.push(clock.now()) ? "busy" : undefined);
    await page.type(VERA, "revenue", "900");
    await clock.pass(24_000);
    expect(sentAt.slice(1).map((at, index) => at - (sentAt[index] ?? 0))).toEqual([2000, 4000, 8000, 8000]);
  });

  test("offline the row waits without a request or an alarm, and goes out once afterwards", async () => {
    const { open, clock, shiftsOf } = startEvening();
    const page = await open();
    page.line.isOnline = false;
    await clock.pass(8001);
    await page.type(VERA, "revenue", "900");
    await clock.pass(60_000);
    expect(page.row(VERA)._saveError).toBe("Нет связи с сервером. Черновик выхода сохранён на устройстве.");
    expect([page.line.writes(), page.seen.errors]).toEqual([[], []]);
    page.line.heal();
    await clock.pass(8000);
    expect(page.line.writes()).toHaveLength(1);
    expect(await shiftsOf(VERA)).toMatchObject([{ revenue: 900 }]);
  });

  test("a wake sends what was edited and never a card that was only added", async () => {
    const { open, clock } = startEvening();
    const page = await open();
    page.line.nextWrite({ status: 400, body: { ok: false, error: "Попробуй позже" } });
    await page.type(VERA, "revenue", "900");
    page.screen.addRow();
    await clock.pass(30_000);
    page.screen.resumeWorkdayWrites();
    await clock.pass(30_000);
    expect(page.line.writes()).toMatchObject([{ employee_name: VERA }, { employee_name: VERA }]);
  });
});

describe("a deletion", () => {
  test("leaves the shift alone when a check arrives before the reason is given", async () => {
    const { open, clock, server, shiftsOf } = startEvening();
    const page = await open();
    page.askDangerAction.mockImplementationOnce(async (question) => {
      server.switches.deliverCheck({ employee: VERA, amount: 600 });
      return page.explain(question);
    });
    const remove = () => clock.until(page.screen.deleteRow(page.row(VERA).id));
    expect([await remove(), await shiftsOf(VERA)]).toMatchObject([false, [{ revenue: 600 }]]);
    expect(page.seen.toasts).toEqual([expect.stringContaining("сейчас 600")]);
    await page.merge();
    expect([await remove(), await shiftsOf(VERA)]).toEqual([true, []]);
  });

  test("goes through with takings of one's own that arrive meanwhile, but not over a check", async () => {
    const { open, clock, server, shiftsOf } = startEvening();
    const page = await open();
    const remove = () => clock.until(page.screen.deleteRow(page.row(VERA).id));
    await page.type(VERA, "revenue", "900");
    page.askDangerAction.mockImplementationOnce(async (question) => {
      await clock.sleep(5000);
      server.switches.deliverCheck({ employee: VERA, amount: 600 });
      return page.explain(question);
    });
    expect([await remove(), await shiftsOf(VERA)]).toMatchObject([false, [{ revenue: 1500 }]]);
    await page.merge();
    await page.type(VERA, "revenue", "2000");
    page.askDangerAction.mockImplementationOnce(async (question) => {
      await clock.sleep(5000);
      return page.explain(question);
    });
    expect([await remove(), await shiftsOf(VERA)]).toEqual([true, []]);
    expect(page.line.writes()).toMatchObject([{ revenue: 900 }, REASON, { revenue: 2000 }, REASON]);
  });
});
