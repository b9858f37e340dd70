/*
 * Checks how the plan field saves itself while replies are late or lost, the device is offline, or
 * somebody else sets another amount. A test types into the field, disturbs the page's `line`,
 * moves the clock and compares the field, the pending state and the server's plan. An amount of
 * the person's own must go through without a false conflict, also when its reply got lost. Another
 * person's amount must be named before it can be replaced, and typing the sum once more is what
 * settles it.
 */
import { expect, test } from "vitest";
import { planAt } from "../../../server/day-plan/plan.fixture";
import { MISHAPS } from "../line.fixture";
import { startEvening, VERA } from "../workday.fixture";

test.each([300, 1000])("an edit during a write is sent once, whole, also after a pause of %i ms", async (pauseMs) => {
  const { open, clock } = startEvening();
  const page = await open();
  page.line.nextWrite({ lateByMs: 3000 });
  // In both runs 61 is typed at 4000 ms and 61 000 at 4300; only the lone 6 moves, from 3700 to
  // 3000. With the reply to 60 000 held back, neither half-typed amount may go out as a plan.
  for (const [text, pause] of [
    ["6", 300],
    ["60 000", 3700 - pauseMs],
    ["6", pauseMs],
    ["61", 300],
    ["61 000", 10_000],
  ] as const) {
    page.typePlan(text);
    await clock.pass(pause);
  }
  expect(page.line.writes().map(({ plan }) => plan)).toEqual([60_000, 61_000]);
  expect([page.state.plan, page.screen.hasPendingWorkdayWrites()]).toEqual(["61 000", false]);
});

test.each(MISHAPS)("after %j the next amount is saved without a conflict", async (mishap) => {
  const { open, clock, serverDay } = startEvening();
  const page = await open();
  page.line.nextWrite(mishap);
  page.typePlan("60000");
  await clock.pass(1000);
  page.typePlan("61000");
  await clock.pass(40_000);
  expect([(await serverDay()).day.plan, page.screen.hasPendingWorkdayWrites()]).toEqual([61_000, false]);
  // A 60000 that the server took without the page hearing of it looks like a stranger's amount on
  // the next attempt. Only the wording of a conflict is forbidden here; an error about the
  // connection may appear.
  expect(page.seen.errors.join()).not.toMatch(/параллельно|другим/);
});

test("a stuck write that lands after the old amount was typed back is told of, and the field keeps that amount", async () => {
  const { open, clock, serverDay } = startEvening();
  const page = await open();
  page.typePlan("50000");
  await page.flush();
  page.startTicking();
  page.line.nextWrite({ stuckForMs: 35_000 });
  page.typePlan("70000");
  await clock.pass(2000);
  // The field is back at the confirmed amount while 70000 is still under way. When that lands, the
  // server differs from the field, so the page has to report it and not call the day saved.
  page.typePlan("50000");
  await clock.pass(60_000);
  expect([page.state.plan, page.seen.badge]).toEqual(["50000", "error"]);
  expect(page.seen.errors.at(-1)).toContain("на сервере 70\u00a0000\u00a0₽");

  // The same sum with a space is a new edit, made with the server's 70 000 in view, and so may
  // replace it.
  page.typePlan("50 000");
  await clock.pass(5000);
  expect([(await serverDay()).day.plan, page.screen.hasPendingWorkdayWrites()]).toEqual([50_000, false]);
});

test.each([
  "the server's refusal",
  "a read",
  "a read between two keys",
  "a reload",
  "the newer revision after a deletion",
])("a colleague's plan, met by %s, is named and never passed over", async (way) => {
  const { open, clock, serverDay } = startEvening();
  const colleague = await open({ login: "admin" });
  let page = await open();
  colleague.typePlan("55000");
  await colleague.flush();
  if (way.endsWith("deletion")) {
    // Reads are slowed so that the deletion's own reply comes first. The page then has a newer
    // revision of the day without having read the colleague's plan, and must not take the one for
    // knowledge of the other.
    page.line.mishapOf = ({ method }) => (method === "GET" ? { lateByMs: 3000 } : undefined);
    await clock.until(page.screen.deleteRow(page.row(VERA).id));
  }
  // The read falls between two keystrokes. The plan has to keep the amount from before the first
  // key as its base; moving on to 55000 here would let 60000 overwrite it silently.
  if (way.endsWith("keys")) {
    page.typePlan("60");
    await page.merge();
  }
  page.typePlan("60000");
  if (way === "a read") await page.merge();
  if (way === "a reload") {
    page.close();
    page = await open({ device: page.device });
  }
  page.startTicking();
  await clock.pass(30_000);
  // `flush` answers false as long as the conflict stands, and the single error in the list shows
  // that 30 seconds of ticking do not repeat it.
  expect([await page.flush(), page.state.plan, page.seen.badge]).toEqual([false, "60000", "error"]);
  expect(page.seen.errors).toEqual([expect.stringContaining("на сервере 55\u00a0000\u00a0₽")]);
  expect((await serverDay()).day.plan).toBe(55_000);

  page.typePlan("60 000");
  await clock.pass(5000);
  expect([(await serverDay()).day.plan, page.screen.hasPendingWorkdayWrites()]).toEqual([60_000, false]);
});

test("a plan typed over the device's old copy of the day passes over no colleague's", async () => {
  const { open, clock, serverDay } = startEvening();
  const body = { ...(await serverDay()), offlineSavedAt: 1 };
  const { device, ...before } = await open();
  before.typePlan("50000");
  await before.flush();
  before.close();
  const colleague = await open({ login: "admin" });
  colleague.typePlan("55000");
  await colleague.flush();

  const page = await open({ device, unloaded: true });
  // Each GET now returns the day as it was before either plan was typed, while writes still reach
  // the server. The 60000 is thus typed without sight of 55000 and must not replace it.
  page.line.mishapOf = ({ method }) => (method === "GET" ? { status: 200, body } : undefined);
  await clock.until(page.screen.loadWorkDay());
  page.typePlan("60000");
  await clock.pass(3000);
  page.line.heal();
  await page.merge();
  expect([(await serverDay()).day.plan, page.state.plan]).toEqual([55_000, "60000"]);
  expect(page.seen.errors.at(-1)).toContain("на сервере 55\u00a0000\u00a0₽");
});

test("a plan whose write outlives the profile that it began with still leaves", async () => {
  const { open, clock, serverDay } = startEvening();
  const page = await open();
  page.startTicking();
  page.line.nextWrite({ lateByMs: 3000 });
  page.typePlan("60000");
  await clock.pass(1500);
  // The clone has the same content but is another object. A write that compared profiles by
  // identity would not count as finished, and 61000 would wait behind it for good.
  page.state.profile = structuredClone(page.state.profile);
  await clock.pass(5000);
  page.typePlan("61000");
  await clock.pass(10_000);
  expect([(await serverDay()).day.plan, page.screen.hasPendingWorkdayWrites()]).toEqual([61_000, false]);
});

test("a tab that only looks on follows the plan that the same person saves in another", async () => {
  const { open, clock } = startEvening();
  const page = await open();
  const other = await open({ device: page.device });
  page.startTicking();
  // The page that looks on shares the draft with this tab, so it can meet 60000 there or on the
  // server. Either way it is the same person's plan and no conflict.
  other.line.nextWrite({ lateByMs: 5000 });
  other.typePlan("60000");
  await clock.pass(20_000);
  expect([page.state.plan, page.seen.errors]).toEqual(["60000", []]);
});

test("offline the plan waits in the draft and goes out after the next read", async () => {
  const { open, clock, serverDay } = startEvening();
  const page = await open();
  page.line.isOnline = false;
  page.startTicking();
  // The page ticks without a connection before anything is typed, so the plan starts out on a day
  // whose reads already fail. After `heal` nobody types or flushes: the ticking alone has to send
  // it.
  await clock.pass(9000);
  page.typePlan("60000");
  await clock.pass(30_000);
  expect(page.screen.pendingSaveError()).toBe("Нет связи с сервером. План сохранён в черновике на устройстве.");
  page.line.heal();
  await clock.pass(5000);
  expect((await serverDay()).day.plan).toBe(60_000);
});

test("a plan that is no number is not saved as 0", async () => {
  const page = await startEvening().open();
  page.typePlan("много");
  // False means that something is still unsaved. True would pass the text off as settled, as it
  // does where there is nothing to send.
  expect([await page.flush(), page.line.writes()]).toEqual([false, []]);
});

test("a plan that was typed while somebody set it in the day plan is told of, with both sums", async () => {
  const { open, clock, server, serverDay } = startEvening();
  const page = await open();
  page.line.isOnline = false;
  page.typePlan("60000");
  await clock.pass(3000);
  // The target is given in hundredths: 5 500 000 is the 55 000 in the notice.
  await planAt({}, server).setTarget(5_500_000);
  page.line.heal();
  await page.merge();
  expect(page.askConfirm).toHaveBeenCalledExactlyOnceWith(
    expect.stringContaining("В плане города — 55\u00a0000\u00a0₽\nТы вписал — 60\u00a0000\u00a0₽"),
    expect.objectContaining({ notice: true }),
  );
  // Unlike a colleague's amount typed in the workday, the city's plan wins at once: the field
  // takes 55000 and the typed 60000 is no longer pending, which is why the notice has to name both
  // sums.
  expect([page.state.plan, page.screen.hasPendingWorkdayWrites(), (await serverDay()).day.plan]).toEqual([
    "55000",
    false,
    55_000,
  ]);
});
