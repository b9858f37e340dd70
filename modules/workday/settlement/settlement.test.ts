import { describe, expect, test } from "vitest";
import { questionOf } from "../typed-takings";
import { ANNA, REASON, startEvening, VERA } from "../workday.fixture";

const ILYA = "Илья Громов";

/** A saves 6000; B, who has not seen that, types 7000. */
async function conflict() {
  const evening = startEvening();
  const [a, b] = [await evening.open(), await evening.open({ login: "admin" })];
  await a.type(VERA, "revenue", "6000");
  await a.type(VERA, "camera", "R6");
  await a.flush();
  await b.type(VERA, "revenue", "7000");
  await evening.clock.pass(1000);
  return { ...evening, a, b, resolve: () => evening.clock.until(b.screen.resolveConflicts()) };
}

describe("a conflict", () => {
  test("holds the row: no retry, wake or flush sends it, but other rows go on", async () => {
    const { b, clock, shiftsOf } = await conflict();
    b.startTicking();
    b.screen.resumeWorkdayWrites();
    await clock.pass(60_000);
    await b.type(ANNA, "camera", "R7");
    expect(await b.flush()).toBe(false);
    expect(b.line.writes()).toMatchObject([{ revenue: 7000 }, { camera: "R7" }]);
    expect([b.row(VERA).revenue, b.seen.badge]).toEqual(["7000", "error"]);
    expect(await shiftsOf(VERA)).toMatchObject([{ revenue: 6000 }]);
  });

  test("shows both versions; accepting loads the server's and keeps one copy of the own", async () => {
    const { b, resolve } = await conflict();
    await b.type(VERA, "camera", "R7");
    expect(await Promise.all([b.screen.resolveConflicts(), resolve()])).toEqual([true, true]);
    expect(b.askConfirm.mock.calls.map(([, options]) => options?.versions)).toMatchObject([
      [
        { label: "На сервере", value: "6\u00a0000\u00a0₽", details: [expect.any(String), "Камера: R6"] },
        { label: "На устройстве", value: "7\u00a0000\u00a0₽", details: [expect.any(String), "Камера: R7"] },
      ],
    ]);
    expect(b.row(VERA)).toMatchObject({ revenue: "6000", camera: "R6" });
    expect(b.device.recoveryCopies()).toMatchObject([{ revenue: "7000" }]);
    expect([b.screen.hasPendingWorkdayWrites(), b.seen.badge]).toEqual([false, "loaded"]);
  });

  test("that is declined stays, also over a reload, and offers the choice again", async () => {
    const { b, resolve, open, clock } = await conflict();
    b.askConfirm.mockResolvedValue(false);
    expect(await resolve()).toBe(false);
    b.close();
    const reloaded = await open({ login: "admin", device: b.device });
    await clock.pass(30_000);
    expect([reloaded.row(VERA).revenue, reloaded.seen.badge, reloaded.line.writes()]).toEqual(["7000", "error", []]);
    expect(await clock.until(reloaded.screen.resolveConflicts())).toBe(true);
  });

  test.each([
    ["on the version shown", false],
    ["asking again when that has changed since", true],
  ])("whose own version is kept sends it %s, and what is typed next", async (_how, changesOnce) => {
    const { a, b, resolve, clock, shiftsOf } = await conflict();
    b.askConfirm.mockImplementation(async (_question, options) => {
      if (changesOnce && b.askConfirm.mock.calls.length === 1) {
        await a.type(VERA, "revenue", "6500");
        await a.flush();
      }
      options?.declined?.();
      return false;
    });
    expect(await resolve()).toBe(true);
    await clock.pass(3000);
    // The colleague's camera was never touched here.
    const expected = changesOnce ? { revenue: 6500, camera: "R6" } : { revenue: 7000, camera: "R6" };
    expect(await shiftsOf(VERA)).toMatchObject([expected]);
    if (changesOnce) await resolve();
    await b.type(VERA, "revenue", "7100");
    await clock.pass(3000);
    expect([await shiftsOf(VERA), b.screen.hasPendingWorkdayWrites()]).toMatchObject([[{ revenue: 7100 }], false]);
  });

  test("is not resolved over an edit made while the question was open", async () => {
    const { b, resolve } = await conflict();
    b.askConfirm.mockImplementation(() => b.type(VERA, "revenue", "7100").then(() => true));
    expect([await resolve(), b.row(VERA).revenue]).toEqual([false, "7100"]);
  });

  test("replaces nothing when the copy cannot be stored", async () => {
    const { b, resolve } = await conflict();
    b.device.refuses = () => true;
    await expect(resolve()).rejects.toThrow("Память устройства заполнена");
    expect(b.row(VERA).revenue).toBe("7000");
  });

  test("over a shift that is gone creates nothing", async () => {
    const { a, resolve, clock, shiftsOf } = await conflict();
    await clock.until(a.screen.deleteRow(a.row(VERA).id));
    await expect(resolve()).rejects.toThrow("Выход не найден на сервере");
    await clock.pass(30_000);
    expect(await shiftsOf(VERA)).toEqual([]);
  });

  test("over a shift that is gone does not stand before another one", async () => {
    const { a, b, resolve, clock } = await conflict();
    await a.type(ILYA, "camera", "R6");
    await a.flush();
    b.line.mishapOf = ({ method }) => (method === "GET" ? "cut" : undefined);
    await b.type(ILYA, "camera", "R7");
    await clock.pass(5000);
    b.line.heal();
    await clock.until(a.screen.deleteRow(a.row(VERA).id));
    await expect(resolve()).rejects.toThrow("Выход не найден на сервере");
    expect([b.row(ILYA).camera, b.row(ILYA)._unsynced]).toEqual(["R6", undefined]);
  });

  test("ends by itself when the server comes to hold the same", async () => {
    const { a, b } = await conflict();
    await a.type(VERA, "revenue", "7000");
    await a.type(VERA, "camera", b.row(VERA).camera);
    await a.flush();
    expect([await b.flush(), b.line.writes().length]).toEqual([true, 1]);
  });
});

describe("a flush", () => {
  test("sends rows and plan without their pause", async () => {
    const { open, clock, serverDay } = startEvening();
    const page = await open();
    await page.type(VERA, "revenue", "900");
    page.typePlan("60 000");
    const started = clock.now();
    expect([await page.flush(), clock.now() - started]).toEqual([true, 0]);
    expect((await serverDay()).day.plan).toBe(60_000);
  });

  test("gives up after one pass when saves are refused", async () => {
    const page = await startEvening().open();
    page.line.allWrites("busy");
    await page.type(VERA, "revenue", "900");
    await page.type(ANNA, "camera", "R6");
    expect([await page.flush(), page.line.writes().length]).toEqual([false, 2]);
  });

  test("does not count the time that a person takes for the reason of a lowered sum", async () => {
    const { open, clock, shiftsOf } = startEvening();
    const page = await open();
    page.askDangerAction.mockImplementation(() => clock.sleep(45_000).then(() => REASON));
    await page.type(ANNA, "revenue", "3000");
    expect([await page.flush(), await shiftsOf(ANNA)]).toMatchObject([true, [{ revenue: 3000 }]]);
  });

  test("answers no after 20 seconds, and the save goes on", async () => {
    const { open, clock, shiftsOf } = startEvening();
    const page = await open();
    page.line.nextWrite("silence");
    await page.type(VERA, "revenue", "900");
    const started = clock.now();
    expect([await page.flush(), clock.now() - started]).toEqual([false, 20_000]);
    await clock.pass(5000);
    expect(await shiftsOf(VERA)).toMatchObject([{ revenue: 900 }]);
  });
});

test("an edit made before the day is known opens the day first, and is retried when that fails", async () => {
  const { open, clock, shiftsOf } = startEvening();
  const page = await open({ unloaded: true, date: "2026-07-17" });
  page.line.mishapOf = () => ({ status: 200, body: { ok: true, shifts: [] } });
  await clock.until(page.screen.loadWorkDay());
  await page.addShift(VERA, "900");
  await clock.pass(10_000);
  expect(page.seen.errors).toEqual(["Не удалось открыть смену"]);
  page.line.heal();
  await clock.pass(8000);
  expect(await shiftsOf(VERA, "2026-07-17")).toMatchObject([{ revenue: 900 }]);
});

test.each([
  ["checks", "own", 3500],
  ["checks", "both", 5000],
  ["a typed sum", "own", 3500],
  ["a typed sum", "both", 5000],
])(
  "checks that bring the server from %s to what is being typed are asked about, and the answer «%s» makes %i",
  async (before, choice, takings) => {
    const { open, clock, server, shiftsOf } = startEvening();
    if (before === "checks") server.switches.deliverCheck({ employee: VERA, amount: 2000 });
    const page = await open();
    page.startTicking();
    if (before === "a typed sum") await page.type(VERA, "revenue", "2000");
    await page.flush();
    await page.type(VERA, "revenue", "3500", ["input"]);
    for (const amount of [700, 800]) server.switches.deliverCheck({ employee: VERA, amount });
    await clock.pass(20_000);
    const { id, _serverConflict } = page.row(VERA);
    page.context.parts.settlement.chooseTakings(id, choice, String(_serverConflict?._revision));
    await clock.pass(5000);
    expect(await shiftsOf(VERA)).toMatchObject([{ revenue: takings }]);
    expect([page.row(VERA).revenue, page.screen.hasPendingWorkdayWrites()]).toEqual([String(takings), false]);
  },
);

test.each([
  ["own", 4200],
  ["both", 5000],
])(
  "one more check while earlier ones are agreed to: «%s» makes %i, and nobody is asked again",
  async (choice, takings) => {
    const { open, clock, server, shiftsOf } = startEvening();
    const page = await open();
    page.startTicking();
    await page.type(VERA, "revenue", "3500");
    await page.flush();
    server.switches.deliverCheck({ employee: VERA, amount: 700 });
    await clock.pass(20_000);
    const { id } = page.row(VERA);
    page.screen.setRowTakings(id, 4200);
    server.switches.deliverCheck({ employee: VERA, amount: 800 });
    await clock.pass(20_000);
    page.context.parts.settlement.chooseTakings(id, choice, String(page.row(VERA)._serverConflict?._revision));
    await clock.pass(20_000);
    expect(await shiftsOf(VERA)).toMatchObject([{ revenue: takings }]);
    expect([page.askDangerAction.mock.calls, questionOf(page.row(VERA))]).toEqual([[], undefined]);
  },
);
