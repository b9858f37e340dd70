/*
 * Checks on a simulated evening what the workday does with a save that it gave up on and the
 * operator has since undone. takeBack plays the shared beginning and returns with nothing pending.
 * Time then runs on, and the save either lands late or is lost for good. The first group expects a
 * conflict on the row and no silent overwrite; the second expects no false alarm over a check or a
 * colleague's different sum; the last test follows a deleted row.
 */
import { describe, expect, test } from "vitest";
import { hasConflict } from "../../lib/domain/workday-row";
import type { Mishap } from "./line.fixture";
import { ANNA, KIRILL, startEvening, VERA } from "./workday.fixture";

const ARRIVES_AFTER_A_MINUTE: Mishap = { stuckForMs: 60_000 };

/** The page gives the save up after 20 s, and the operator types the old text back. Returns 30 s after the save. */
async function takeBack(name: string, field: "revenue" | "bonus" | "camera", text: string, mishap: Mishap) {
  const evening = startEvening();
  const page = await evening.open();
  const old = page.row(name)[field];
  // Set before the typing, because it befalls the next POST, whichever that is. The second that
  // passes below lets that write leave before the old text follows it.
  page.line.nextWrite(mishap);
  await page.type(name, field, text);
  await evening.clock.pass(1000);
  await page.type(name, field, old);
  await evening.clock.pass(29_800);
  expect(page.screen.hasPendingWorkdayWrites()).toBe(false);
  return { ...evening, page, old };
}

describe("a save that was taken back and arrives after all", () => {
  test.each([
    [VERA, "revenue", "5000"],
    [ANNA, "revenue", "3000"],
    [VERA, "bonus", "300"],
    [VERA, "camera", "R6"],
  ] as const)("(%s, %s %s) does not replace the operator's last word", async (name, field, text) => {
    const { page, clock, old, shiftsOf } = await takeBack(name, field, text, ARRIVES_AFTER_A_MINUTE);
    page.startTicking();
    await clock.pass(60_000);
    expect(page.row(name)).toMatchObject({ [field]: old, _serverConflict: { [field]: text } });
    expect([page.seen.badge, await page.flush()]).toEqual(["error", false]);

    await clock.until(page.screen.resolveConflicts());
    await page.type(name, field, old);
    expect(await page.flush()).toBe(true);
    expect(String((await shiftsOf(name))[0]?.[field] || "")).toBe(old);
  });

  test("is known after a reload, and under a check that came on top of it", async () => {
    const { page, clock, open, server } = await takeBack(VERA, "revenue", "5000", ARRIVES_AFTER_A_MINUTE);
    page.close();
    await clock.pass(60_000);
    // The late 5000 is in by now, and the check makes it 5600. findTakenBackSave takes the new
    // checks off again, so 5600 - 600 = 5000 still matches the save that the device remembers.
    server.switches.deliverCheck({ employee: VERA, amount: 600 });
    const reloaded = await open({ device: page.device });
    expect(reloaded.row(VERA)).toMatchObject({ revenue: "", _serverConflict: { revenue: "5600" } });
  });

  test("is known after a save of the takings, which does not stop it", async () => {
    const { page, clock, old } = await takeBack(VERA, "camera", "R6", ARRIVES_AFTER_A_MINUTE);
    // The server's takings become 900, which differs from those in the stuck save. That save
    // claims no takings, so savesThatMayStillArrive goes on remembering it.
    await page.type(VERA, "revenue", "900");
    page.startTicking();
    await clock.pass(60_000);
    expect(page.row(VERA)).toMatchObject({ camera: old, _serverConflict: { camera: "R6", revenue: "900" } });
  });

  test.each([
    ["before the next edit is sent", 29_500, 0],
    ["while the next edit is on its way", 28_000, 3000],
  ])("%s does not slip its sum into the row", async (_when, editAfterMs, stuckForMs) => {
    const { page, clock } = await takeBack(VERA, "revenue", "5000", ARRIVES_AFTER_A_MINUTE);
    // takeBack ends 30 s after the save, which therefore lands 30 s later. An edit typed at 29.5 s
    // leaves after that; one typed at 28 s leaves earlier but is held for 3 s and lands after it.
    await clock.pass(editAfterMs);
    page.line.nextWrite({ stuckForMs });
    await page.type(VERA, "camera", "R6");
    await clock.pass(30_000);
    expect(page.row(VERA)).toMatchObject({ revenue: "", camera: "R6", _serverConflict: { revenue: "5000" } });
  });
});

describe("a save that was taken back and never arrives", () => {
  test("is not mistaken for a check of the same amount", async () => {
    const { page, server } = await takeBack(VERA, "revenue", "600", "silence");
    // The server shows 600 here too, but all of it is new checks: 600 - 600 = 0 does not match the
    // lost save.
    server.switches.deliverCheck({ employee: VERA, amount: 600 });
    await page.merge();
    expect([page.row(VERA).revenue, hasConflict(page.row(VERA))]).toEqual(["600", false]);
  });

  test.each([
    ["7000", false],
    ["5000", true],
  ])("never undoes a colleague's %s", async (takings, isAsked) => {
    const { page, clock, open, shiftsOf } = await takeBack(VERA, "revenue", "5000", "silence");
    const colleague = await open({ login: "admin" });
    await colleague.type(VERA, "revenue", takings);
    page.startTicking();
    await clock.pass(30_000);
    expect(await shiftsOf(VERA)).toMatchObject([{ revenue: Number(takings) }]);
    // 7000 matches nothing that was taken back. 5000 looks just like the lost save arriving, so
    // the page asks, yet the colleague's sum stays on the server.
    expect(hasConflict(page.row(VERA))).toBe(isAsked);
  });
});

test.each([
  ["before any save got through", 1000],
  ["after the next save made the shift", 30_000],
])("a row deleted %s that its first save brings back is named, once", async (_when, deleteAfterMs) => {
  const { open, clock, shiftsOf } = startEvening();
  const page = await open();
  page.line.nextWrite(ARRIVES_AFTER_A_MINUTE);
  await page.addShift(KIRILL, "500");
  await clock.pass(deleteAfterMs);
  expect(await clock.until(page.screen.deleteRow(page.row(KIRILL).id))).toBe(true);
  page.startTicking();
  await clock.pass(10_000);
  expect([await shiftsOf(KIRILL), page.askConfirm.mock.calls]).toEqual([[], []]);
  await clock.pass(60_000);
  expect(await shiftsOf(KIRILL)).toHaveLength(1);
  expect(page.askConfirm.mock.calls).toMatchObject([
    [expect.stringContaining(`${KIRILL} — 500\u00a0₽`), { notice: true }],
  ]);
});
