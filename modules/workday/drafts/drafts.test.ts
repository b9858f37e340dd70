/*
 * Checks that what a person typed, and the server has not confirmed, outlives reloads, a sign-out,
 * other tabs, a full storage and older draft formats. `startEvening()` supplies the pages, the
 * clock and the reads of the server's state. Passing one page's `device` to a later `open` makes
 * it a reload or a second tab, since both then share one storage. The clock has to be moved by
 * hand, past the 250 ms draft pause and the write after it, before a result can be expected.
 * Results are read from the screen, the server or the raw stored text, wherever the edit could go
 * missing.
 */
import { describe, expect, test, vi } from "vitest";
import type { WorkdayRow } from "../../../contracts/workday";
import { keepUnsentOnly } from "../../../lib/domain/workday-drafts";
import { TEST_DATE, TEST_NOW } from "../../../server/in-process";
import { createLeaving } from "../leaving";
import { ANNA, createDevice, DARYA, KIRILL, type Page, startEvening, VERA } from "../workday.fixture";
import { readStoredPlan } from "./stored-plan";

describe("after a reload", () => {
  test("unsent rows and the plan are on screen before any answer, and then go out", async () => {
    const { open, clock, shiftsOf, serverDay } = startEvening();
    const first = await open();
    await first.addShift(KIRILL, "5000");
    first.typePlan("60000");
    first.close();

    const page = await open({ device: first.device, unloaded: true });
    // Not awaited on purpose: the next expectation runs before any reply can arrive, so the draft
    // has to reach `state` in the synchronous part of the load.
    void page.screen.loadWorkDay();
    expect([page.row(KIRILL).revenue, page.state.plan]).toEqual(["5000", "60000"]);
    await clock.pass(3000);
    expect(await shiftsOf(KIRILL)).toMatchObject([{ revenue: 5000 }]);
    expect((await serverDay()).day.plan).toBe(60_000);
  });

  test("a card that was only added is still there, also when a tab that was hidden before is closed last", async () => {
    const { open } = startEvening();
    const older = await open();
    const newer = await open({ device: older.device });
    // Both pages live in one window and hear the same `pagehide`. Each gets a signal of its own,
    // aborted after the event, so that shutting the second page does not run the first one's
    // handlers again.
    function shut({ state, screen, close }: Page, isHidden: boolean): void {
      const life = new AbortController();
      createLeaving({ state, toast: () => {}, signal: life.signal }, screen);
      vi.spyOn(document, "hidden", "get").mockReturnValue(isHidden);
      dispatchEvent(new Event("pagehide"));
      life.abort();
      close();
    }
    newer.screen.addRow();
    shut(newer, false);
    // A new empty card counts as spent in `withEditsOfOtherTabs`, so a draft write by this older
    // tab, which has never seen the card, would drop it. Closing last must not be enough to write.
    shut(older, true);
    const page = await open({ device: older.device });
    expect(page.state.rows.map(({ id }) => id)).toEqual(newer.state.rows.map(({ id }) => id));
  });

  test("a name that was still being typed is bound to the directory before it is saved", async () => {
    const { open, clock, shiftsOf } = startEvening();
    const first = await open();
    first.screen.addRow();
    // The card is looked up by an empty name because nobody is entered yet. Only `input` is sent,
    // so the page closes before the field is left. The saved shift must still carry an
    // `employee_id`, not just the typed text.
    await first.type("", "employee", KIRILL, ["input"]);
    first.close();
    await open({ device: first.device });
    await clock.pass(3000);
    expect(await shiftsOf(KIRILL)).toMatchObject([{ employee_id: expect.stringMatching(/\d/) }]);
  });

  test("a write that was on its way is no conflict with the edit made after it", async () => {
    const { open, clock, shiftsOf } = startEvening();
    const first = await open();
    // The page never learns what became of 5000. If the server took it, the reloaded page meets a
    // revenue that is neither the one it began with nor its own 5500, and must still send 5500
    // without calling it a conflict.
    first.line.nextWrite("reply-never");
    await first.type(VERA, "revenue", "5000");
    await clock.pass(1000);
    await first.type(VERA, "revenue", "5500");
    first.close();
    await open({ device: first.device });
    await clock.pass(3000);
    expect(await shiftsOf(VERA)).toMatchObject([{ revenue: 5500 }]);
  });

  test("a signed-out device keeps what was not sent, and none of the colleagues", async () => {
    const { open, clock, shiftsOf, serverDay } = startEvening();
    const first = await open();
    await first.addShift(KIRILL, "5000");
    first.close();
    // Counted while `KIRILL`'s shift is still only in the draft. The reloaded page must therefore
    // show one row more: the colleagues come back from the server, his shift from the device.
    const people = (await serverDay()).shifts.length;
    keepUnsentOnly(first.device.storage);
    expect([...first.device.items.values()].join()).not.toContain(VERA);
    const again = await open({ device: first.device });
    await clock.pass(3000);
    expect(await shiftsOf(KIRILL)).toMatchObject([{ revenue: 5000 }]);
    expect(again.state.rows).toHaveLength(people + 1);
  });

  test("somebody else on the same device sees and sends none of it", async () => {
    const { open, clock } = startEvening();
    const first = await open();
    await first.addShift(KIRILL, "5000");
    first.close();
    // The draft's key contains the person's id, and `parseDraft` ignores a draft with another
    // `actorKey`. The ten seconds give a wrongly adopted shift time to turn up.
    const other = await open({ login: "admin", device: first.device });
    await clock.pass(10_000);
    expect(() => other.row(KIRILL)).toThrow();
  });
});

describe("two tabs of one person", () => {
  test("keep each other's unsent edits in their common draft", async () => {
    const { open, clock, serverDay } = startEvening();
    const one = await open();
    const two = await open({ device: one.device });
    await one.addShift(KIRILL, "5000");
    await one.type(VERA, "revenue", "900");
    one.typePlan("60000");
    one.close();
    // `two` was opened before the edits of `one` and holds none of them, so its own draft write
    // has to carry them along. `persistDraft` reads the stored text back: the new shift is
    // appended, and the edit of `VERA` replaces the confirmed row that `two` has for her.
    await two.addShift(DARYA, "700");
    two.startTicking();
    await clock.pass(10_000);
    two.close();

    await open({ device: one.device });
    await clock.pass(10_000);
    const { shifts, day } = await serverDay();
    const takings = Object.fromEntries(shifts.map((shift) => [shift.employee_name, shift.revenue]));
    expect([takings, day.plan]).toMatchObject([{ [KIRILL]: 5000, [VERA]: 900, [DARYA]: 700 }, 60_000]);
  });

  test("that edited other fields of the same row both get through", async () => {
    const { open, clock, shiftsOf } = startEvening();
    const one = await open();
    const two = await open({ device: one.device });
    await one.type(VERA, "revenue", "900");
    one.close();
    await two.type(VERA, "camera", "R6");
    // The flush confirms this tab's version, so the waiting edit with 900 takes the row's place in
    // the draft. That edit knows nothing of R6, and sending it must not put the former camera
    // back.
    await two.flush();
    two.close();

    await open({ device: one.device });
    await clock.pass(10_000);
    expect(await shiftsOf(VERA)).toMatchObject([{ revenue: 900, camera: "R6" }]);
  });

  test("that both leave an unsent edit of one row lose neither", async () => {
    const { open, clock, shiftsOf } = startEvening();
    const one = await open();
    const two = await open({ device: one.device });
    await one.type(VERA, "revenue", "900");
    one.close();
    // Two steps, so that the draft already holds R when R6 is typed. `ownEdits` has to recognise R
    // as this tab's own, or it would stay behind as a third version of the row.
    for (const camera of ["R", "R6"]) await two.type(VERA, "camera", camera);
    two.close();

    // `splitVersions` shows the first stored version, here R6 from the tab that wrote last. The
    // 900 waits at the end of the list: it adds no row to the screen and is only named in a toast.
    const page = await open({ device: one.device });
    await clock.pass(10_000);
    expect(await shiftsOf(VERA)).toMatchObject([{ camera: "R6" }]);
    expect(page.state.rows).toHaveLength(two.state.rows.length);
    page.close();

    // With R6 confirmed, the 900 has moved into the row's place. This load finds a single version,
    // sends it and has nothing to warn of.
    const reloaded = await open({ device: one.device });
    await clock.pass(10_000);
    expect(await shiftsOf(VERA)).toMatchObject([{ revenue: 900, camera: "R6" }]);
    expect([page.seen.toasts, reloaded.seen.toasts]).toEqual([[expect.stringContaining(VERA)], []]);
  });

  test("that type in one row by turns leave only the last version of each", async () => {
    const { open } = startEvening();
    const one = await open();
    const two = await open({ device: one.device });
    // At each turn the typing tab stores its row first and the other tab's behind it, while its
    // own former version is left out because `ownEdits` names it. After 123 and then 9123 the
    // draft holds 9123, 123 and none of the shorter ones.
    for (const digits of ["1", "12", "123"]) {
      await one.type(VERA, "revenue", digits);
      await two.type(VERA, "revenue", `9${digits}`);
    }
    // The joined text parses only if the device holds a single item, so a second stored key would
    // fail the test here.
    const { rows } = JSON.parse([...one.device.items.values()].join());
    expect(rows.filter((row: WorkdayRow) => row._unsynced)).toMatchObject([{ revenue: "9123" }, { revenue: "123" }]);
  });

  test("do not bring back a row that the other one has deleted", async () => {
    const { open, clock } = startEvening();
    const one = await open();
    const two = await open({ device: one.device });
    await one.addShift(KIRILL, "5000");
    // This merge lets `two` take note of the shift before it is deleted. The second merge must see
    // that the stored text has changed and read it anew; rows remembered in `lastWrite.foreign`
    // would bring the shift back.
    await two.merge();
    await one.screen.deleteRow(one.row(KIRILL).id);
    await two.merge();
    const reloaded = await open({ device: one.device });
    await clock.pass(10_000);
    expect(() => reloaded.row(KIRILL)).toThrow();
  });
});

describe("the next morning", () => {
  const MORNING = "2026-07-17";

  test.each<[string, (page: Page) => unknown]>([
    ["a shift", (page) => page.addShift(KIRILL, "5000")],
    ["a plan", (page) => page.typePlan("60000")],
  ])("the day with %s left unsent is named until it has been opened", async (_what, edit) => {
    const { open, clock } = startEvening();
    const evening = await open();
    const { device } = evening;
    evening.line.isOnline = false;
    await edit(evening);
    await clock.pass(10_000);
    evening.close();

    const page = await open({ device, date: MORNING });
    // The day was already loaded by `open`, so this is a second load. The single expected call
    // shows that `told` keeps the notice from being repeated on the same page.
    await clock.until(page.screen.loadWorkDay());
    expect(page.askConfirm.mock.calls).toMatchObject([
      [expect.stringContaining("severogorsk · 16 июля 2026"), { notice: true }],
    ]);
    // Opened while the edit is still unsent, so the silence here is due to the other login.
    // `thatDay` then opens the evening itself, which is not named while active and sends the edit,
    // leaving `later` nothing to tell.
    const colleague = await open({ device, date: MORNING, login: "admin" });
    const thatDay = await open({ device });
    await clock.pass(10_000);
    const later = await open({ device, date: MORNING });
    for (const { askConfirm } of [colleague, thatDay, later]) expect(askConfirm).not.toHaveBeenCalled();
  });
});

test("a full storage warns once and stops no save", async () => {
  const { open, clock, shiftsOf } = startEvening();
  const page = await open();
  page.device.refuses = () => true;
  await page.addShift(KIRILL, "5000");
  await clock.pass(300);
  // The draft was tried after 250 ms and refused. `saveDraft` then returns early, so the badge
  // must not claim a stored draft.
  expect(page.seen.badge).toBe("saving");
  await clock.pass(1000);
  expect(page.seen.toasts).toEqual([expect.stringContaining("Память устройства заполнена")]);
  expect(await shiftsOf(KIRILL)).toMatchObject([{ revenue: 5000 }]);
});

test("a draft that the device's database has taken is not called lost", async () => {
  const { open, clock } = startEvening();
  const page = await open();
  page.device.refuses = () => true;
  // The storage still refuses the text; only this answer says that the draft is kept elsewhere.
  // The warning has to heed it.
  Object.assign(page.context, { draftsKept: async () => true });
  await page.addShift(KIRILL, "5000");
  await clock.pass(300);
  expect(page.seen.toasts).toEqual([]);
});

test("only wholly confirmed drafts older than 14 days are pruned", async () => {
  const device = createDevice();
  const daysAgo = (days: number) => TEST_NOW - days * 24 * 60 * 60 * 1000;
  const old = { rows: [{ employee: ANNA }], savedAt: daysAgo(15) };
  // The first three differ from a prunable draft in one point each: age, an unsent row, an unsent
  // plan. The draft of 06-05 is as old and confirmed as the pruned one, but has a legacy draft
  // beside it, which `loadDraft` would migrate again if the person's own key were gone. The
  // conflict copy stays although the draft of its day goes.
  const kept = {
    "tarkel-operations:9:north:2026-06-02": { ...old, savedAt: daysAgo(13) },
    "tarkel-operations:9:north:2026-06-03": { ...old, rows: [{ _unsynced: true }] },
    "tarkel-operations:9:north:2026-06-04": { ...old, planUnsynced: true },
    "tarkel-operations:9:north:2026-06-05": old,
    "tarkel-operations:north:2026-06-05": old,
    "tarkel-operations:9:north:2026-06-01:conflict:4:copy": old,
  };
  for (const [key, draft] of Object.entries({ ...kept, "tarkel-operations:9:north:2026-06-01": old })) {
    device.items.set(key, JSON.stringify(draft));
  }
  await startEvening().open({ device });
  expect([...device.items.keys()].filter((key) => key.includes("north"))).toEqual(Object.keys(kept));
});

test("confirmed drafts leave room for the rest of the app, and all of it for what is typed", async () => {
  const device = createDevice();
  const keysOfNorth = () => [...device.items.keys()].filter((key) => key.includes("north"));
  const busyDay = { rows: [{ employee: "я".repeat(60_000) }] };
  // `hour` doubles as the day in the key, from 10 to 29, and as the milliseconds that make each
  // draft newer than the last. All are fresh, so age cannot explain the four that go. The sixteen
  // left hold 16 × 60 000 = 960 000 letters; one more would make 1 020 000.
  for (let hour = 10; hour < 30; hour++) {
    const draft = { ...busyDay, savedAt: TEST_NOW + hour };
    device.items.set(`tarkel-operations:9:north:2026-06-${hour}`, JSON.stringify(draft));
  }
  const newest = keysOfNorth().slice(-16);
  const { open, clock } = startEvening();
  const page = await open({ device });
  expect(keysOfNorth()).toEqual(newest);

  // Writes are refused until the last of these drafts is gone, so the store has to give up all
  // sixteen for one unsent shift. It succeeds in the end, hence no toast.
  device.refuses = () => keysOfNorth().length > 0;
  await page.addShift(KIRILL, "5000");
  await clock.pass(300);
  expect([keysOfNorth(), page.seen.toasts]).toEqual([[], []]);
  const stored = device.items.get(`tarkel-operations:${page.state.profile.id}:severogorsk:${TEST_DATE}`);
  expect(stored).toContain('"revenue":"5000"');
});

test("a draft of an older version is shown, left as it was, and sent only once it is edited", async () => {
  const { open, clock, shiftsOf } = startEvening();
  const device = createDevice();
  const legacyKey = `tarkel-operations:severogorsk:${TEST_DATE}`;
  const legacy = JSON.stringify({
    rows: [{ id: "old", employee: KIRILL, revenue: "400", _unsynced: true }],
    plan: "7",
  });
  device.items.set(legacyKey, legacy);
  const page = await open({ device });
  // Even with writes resumed and 30 seconds gone, the recovered rows and plan count as nothing to
  // send: `flush` answers true with no write made. The 7 in the field must not become the amount
  // to close with either.
  page.screen.resumeWorkdayWrites();
  await clock.pass(30_000);
  expect([await page.flush(), page.line.writes(), page.state.plan]).toEqual([true, [], "7"]);
  expect(page.screen.planToClose()).toBe(52_000);
  expect(page.seen.toasts).toEqual([expect.stringContaining("черновик прошлой версии")]);

  page.typePlan("60000");
  await page.flush();
  page.close();
  const colleague = await open({ login: "admin" });
  colleague.typePlan("55000");
  await colleague.flush();
  // Once typed and flushed, the plan is an ordinary confirmed one. The reload has to follow the
  // colleague's 55000 and fall back neither to 60000 nor to the recovered 7.
  const reloaded = await open({ device });
  expect(reloaded.state.plan).toBe("55000");

  // Editing one field adopts the whole recovered row, so the revenue of 400 goes out along with
  // the camera. The legacy text stays untouched, since migration writes to the person's own key.
  await reloaded.type(KIRILL, "camera", "R6");
  await clock.pass(800);
  expect(await shiftsOf(KIRILL)).toMatchObject([{ revenue: 400 }]);
  expect(device.items.get(legacyKey)).toBe(legacy);
});

test("a colleague's plan that an older version noted beside a command is still news", () => {
  const command = { key: "k", amount: 60_000 };
  const known = { planKnownAmounts: [52_000, 60_000], planServerAmount: 55_000 };
  const plan = readStoredPlan({ plan: "60000", planUnsynced: true, planCommand: command, ...known });
  // 55 000 is noted as the server's amount but is not among the known ones, so it came from
  // somebody else. Were it taken as `base`, the queued 60 000 would overwrite it unnoticed; with
  // 52 000 as `base` the difference still shows.
  expect(plan).toMatchObject({ stage: "queued", base: 52_000, sent: [60_000] });
});
