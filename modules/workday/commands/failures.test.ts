// The mounted day on the real outbox, engine and server: whatever fails, each edit arrives once or visibly waits.
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { sleep, waitAtMost } from "../../../lib/async";
import { forgetCopies } from "../../../lib/device-copies";
import { keepUnsentOnly } from "../../../lib/domain/workday-drafts";
import { hasConflict } from "../../../lib/domain/workday-row";
import { planAt } from "../../../server/day-plan/plan.fixture";
import { type InProcessServer, startInProcess, TEST_DATE } from "../../../server/in-process";
import { dayOf } from "../../../server/workday/days";
import { activeChecks, liveShifts } from "../../../server/workday/records";
import { agree, press, ready } from "../../../tests/faults/hands";
import { mountScreen } from "../../../tests/support/mount-screen";
import { find } from "../../../tests/support/on-page";
import { engine, state } from "../page";

const VERA = "Вера Зимина";
const DANIYAR = "Данияр Касымов";
/**
 * Covers reading the day and saving its plan, shifts and checks. Closing or reopening the day does
 * not match, so those requests neither fail nor move the count of turns.
 */
const ANY_REQUEST = { path: /^\/api\/(me|work-day(\?|\/plan|\/shift)|checks\/)/ };
/**
 * Taken before any test spies on the prototype: the spies call these to do the real write, and
 * would call themselves if they looked the method up again.
 */
const { put, delete: remove } = IDBObjectStore.prototype;

/**
 * With nth a failure strikes once, at that request or write; with every it strikes again and
 * again, so { every: 31 } hits the 31st, the 62nd and so on.
 */
type Turn = { nth: number } | { every: number };
/** Arms a failure, and answers how often it has struck. */
type Failure = (server: InProcessServer, turn: Turn) => { readonly hits: number };

function counted(turn: Turn) {
  let seen = 0;
  const count = {
    hits: 0,
    // Asking is what moves the count on, so it has to be asked exactly once for each request or
    // write that could fail.
    isItsTurn(): boolean {
      seen += 1;
      const strikes = "nth" in turn ? seen === turn.nth : seen % turn.every === 0;
      if (strikes) count.hits += 1;
      return strikes;
    },
  };
  return count;
}

/** Strikes the writes to the outbox's own store. */
function onDevice(strike: (request: IDBRequest) => void): Failure {
  // Only one storage failure can be armed in a test. Spying on a method that is already spied on
  // gives back the same spy, and the second implementation would replace the first.
  return (_server, turn) => {
    const count = counted(turn);
    const struck = <Request extends IDBRequest>({ name }: IDBObjectStore, request: Request) => {
      // The store's name is compared first, so that writes to other stores do not use up a turn.
      if (name === outbox().OFFLINE.STORE && count.isItsTurn()) strike(request);
      return request;
    };
    vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(function (this: IDBObjectStore, row) {
      // The real write is issued before the strike. A strike can therefore listen to its request,
      // or stop the tab while the write is already under way.
      return struck(this, put.call(this, row));
    });
    vi.spyOn(IDBObjectStore.prototype, "delete").mockImplementation(function (this: IDBObjectStore, id) {
      return struck(this, remove.call(this, id));
    });
    return count;
  };
}

/**
 * An undone write reports success on its request and is rolled back right after, so code that
 * takes the request's success for a stored row loses the edit. The tab's last write is let
 * through, but the outbox is paused from then on.
 */
const FAILURES = {
  "request is cut": (server, turn) => server.switches.cut({ ...ANY_REQUEST, ...turn }),
  "reply is lost": (server, turn) => server.switches.dropReply({ ...ANY_REQUEST, ...turn }),
  "storage write is undone": onDevice((request) =>
    request.addEventListener("success", () => request.transaction?.abort()),
  ),
  "storage write is the tab's last": onDevice(() => outbox().pauseAccess()),
} satisfies Record<string, Failure>;

/**
 * Looked up on each call and not kept in a variable, because a test may mount the page again and
 * has to reach the outbox that is there now.
 */
function outbox() {
  if (!globalThis.TarkelPWA) throw new Error("The page has no outbox");
  return globalThis.TarkelPWA;
}

/** Raises one check by 1 so many times, sets one shift's takings and two plans, all offline; then the network returns. */
async function editThroughFailure(corrections: number, arm: (server: InProcessServer) => ReturnType<Failure>[]) {
  // Runs in three stages: edits are queued offline with the failures armed, the network returns
  // and the queue is flushed until nothing is left, and then the server's day is compared with
  // what the outbox had accepted.
  const server = startInProcess();
  server.switches.usePlainPlan();
  let page = await mountScreen("today", "manager", { server });
  const [city] = server.world.cities;
  if (!city) throw new Error("The world has no city");
  const day = dayOf(city, TEST_DATE);
  const takings = (name: string) => day.shifts.find(({ fields }) => fields.employee_name === name)?.fields.revenue ?? 0;
  // Every command carries all of the day's checks, and they would only make the test slow.
  day.checks.length = 0;
  // The takings and the events are counted after this check has arrived. With two corrections the
  // check ends at 102, and Vera's takings must have grown by 2, not by 102.
  server.switches.deliverCheck({ employee: VERA, amount: 100 });
  const check = activeChecks(day).at(-1) ?? { id: "", amount: 0 };
  const [before, eventsBefore] = [takings(VERA), day.events.length];
  // The amounts of the events since then, in the order in which the server recorded them; repeats
  // are kept, which is how a correction that arrived twice is noticed.
  const arrived = () => day.events.slice(eventsBefore).map(({ amount }) => amount);
  await page.reload();

  async function reopenIfKilled(isOnline: boolean): Promise<void> {
    // A paused outbox stands for a tab that has died. The page is mounted anew on the same server,
    // and has to be told again whether there is a network.
    if (!outbox().OFFLINE.paused) return;
    page = await mountScreen("today", "manager", { server });
    page.setOnline(isOnline);
  }

  page.setOnline(false);
  // Armed only once the page is loaded and offline, so that the first turn falls on the edits and
  // not on the loading.
  const failures = arm(server);
  const accepted: number[] = [];
  const { id } = check;
  for (let amount = 101; amount <= 100 + corrections; amount++) {
    await reopenIfKilled(false);
    // Each correction names the amount that was seen at the start, 100, as 10_000 in minor units,
    // and not the one queued before it. So 102 still expects 100, although 101 should arrive
    // first.
    const body = { amount, expected_amount_minor: 10_000, expected_actor: outbox().actingRef(), check_id: id };
    const command = { path: `/api/checks/${id}`, method: "PATCH", operation: "check.edit", title: "Правка чека", body };
    // Only a command whose promise resolved counts as accepted. One that was rejected was never
    // promised to anybody, so it may be missing later without failing the test.
    await engine.queueCommand(command).then(
      () => accepted.push(amount),
      () => undefined,
    );
  }
  for (const plan of ["61000", "62000"]) {
    await reopenIfKilled(false);
    // Daniyar's takings and the plan get the same number, 61000 and then 62000, so both must end
    // at 62_000 whichever of the saves was struck.
    engine.setRowTakings(state.rows.find(({ employee }) => employee === DANIYAR)?.id ?? "", Number(plan));
    state.plan = plan;
    engine.schedulePlanSave();
    await engine.flushWorkdayPending();
  }

  page.setOnline(true);
  async function whatIsLeft() {
    await reopenIfKilled(true);
    // Past every pause between tries.
    vi.setSystemTime(Date.now() + 300_000);
    // The server's clock follows the browser's, or the two would be five minutes further apart
    // after each round.
    server.switches.setClock(Date.now());
    await outbox().flushQueue();
    // A pass may still be running when the flush returns; the queue is read only when it has
    // ended, so that an entry on its way is not mistaken for one that is stuck or lost.
    await vi.waitUntil(() => !outbox().OFFLINE.syncing, { timeout: 300_000, interval: 20 });
    const waiting = await outbox().queueRecords();
    // Checked in every round and not just at the end: an accepted correction is either in the
    // server's events or still in the queue. One that is in neither has been lost.
    const isKept = (amount: number) => arrived().includes(amount) || waiting.some(({ body }) => body.amount === amount);
    expect(accepted.filter((amount) => !isKept(amount))).toEqual([]);
    if (waiting.length === 0) await engine.flushWorkdayPending();
    // Counts the queued commands, and one more if the page itself still has something unsaved. The
    // loop below stops at 0, so an edit that can never leave ends in the test's timeout.
    return waiting.length + Number(engine.hasPendingWorkdayWrites());
  }
  while (await whatIsLeft()) await new Promise((resolve) => setTimeout(resolve, 20));

  // A write that was stored as its tab died was never called saved, and may arrive all the same.
  const inOrderOnce = [...new Set([...accepted, ...arrived()])].sort((one, other) => one - other);
  // One comparison covers loss, repeats and order. If 101 and 102 were accepted, then [101, 101,
  // 102], [102, 101] and [102] all fail. If only 102 was accepted, [101, 102] still passes.
  expect(arrived()).toEqual(inOrderOnce);
  expect([takings(VERA) - before, takings(DANIYAR), day.plan]).toEqual([check.amount - 100, 62_000, 62_000]);
  return { accepted: accepted.length, hits: failures.map(({ hits }) => hits) };
}

function typePlan(plan: string): Promise<boolean> {
  state.plan = plan;
  engine.schedulePlanSave();
  return engine.flushWorkdayPending();
}

/** The first has tried to leave, so that the second cannot take its place. */
async function queueTwoPlans(server: InProcessServer, setOnline: (online: boolean) => void): Promise<void> {
  // The order matters: the network goes only after the first plan's request has been cut, and the
  // cut is lifted before the second is typed. Otherwise the first would not have tried to leave,
  // or the cut could strike again when the queue is sent.
  const cut = server.switches.cut({ method: "POST", path: "/api/work-day/plan" });
  const saving = typePlan("61000");
  await cut.hit;
  setOnline(false);
  await saving;
  cut.off();
  await typePlan("62000");
  expect((await outbox().queueRecords()).map(({ body }) => body.plan)).toEqual([61_000, 62_000]);
}

test("what was typed anew without a network leaves once, whole, and also when its screen was left at once", async () => {
  const server = startInProcess();
  server.switches.usePlainPlan();
  const { open, setOnline } = await mountScreen("today", "manager", { server });
  const day = dayOf(server.world.cities[0] ?? expect.unreachable(), TEST_DATE);
  const enter = (amount: number) =>
    engine.setRowTakings(state.rows.find(({ employee }) => employee === DANIYAR)?.id ?? "", amount);
  setOnline(false);
  // The unfinished 9 and 61 are saved offline as well. The full 90_000 and 61000 must take their
  // place in the queue instead of following them.
  enter(9);
  await typePlan("61");
  // Gives back a moment with 300 ms on either side, so that a check dated by it falls clearly
  // before or after the typing next to it.
  const pause = async () => {
    await sleep(300);
    const moment = server.world.now();
    await sleep(300);
    return moment;
  };
  const before90 = await pause();
  enter(90_000);
  await engine.flushWorkdayPending();
  const after90 = await pause();
  const card = `#betaList [data-row-id="${state.rows.find(({ employee }) => employee === DANIYAR)?.id}"]`;
  find(`${card} [data-beta-toggle]`).click();
  await userEvent.fill(find(`${card} [data-field=camera]`), "R6");
  state.plan = "61000";
  engine.schedulePlanSave();
  await open("tasks");

  // The day's revision shows how many writes it took. It may grow by exactly 2, one for the shift
  // and one for the plan; a half-typed value sent on its own would add another.
  const before = day.revision;
  setOnline(true);
  await outbox().flushQueue();
  const takings = () => day.shifts.find(({ fields }) => fields.employee_name === DANIYAR)?.fields.revenue;
  await expect.poll(() => [takings(), day.plan, day.revision - before]).toEqual([90_000, 61_000, 2]);

  // What was taken before the whole sum was typed is in that, and nothing later, though the camera was typed after it.
  server.switches.deliverCheck({ employee: DANIYAR, amount: 500, madeAt: before90 });
  expect(takings()).toBe(90_000);
  // This check was made after 90_000 was typed, so it is added on top: 90_000 + 700 = 90_700. The
  // one before it was already part of the sum and changed nothing.
  server.switches.deliverCheck({ employee: DANIYAR, amount: 700, madeAt: after90 });
  expect(takings()).toBe(90_700);
});

test("takings lowered without a network keep their reason while they are corrected, and a refused question leaves them", async () => {
  const { setOnline, server } = await mountScreen("today", "manager");
  const day = dayOf(server.world.cities[0] ?? expect.unreachable(), TEST_DATE);
  // Needs more than 10_000 on the server, so that 9000, 9500 and 8000 all lower it.
  const shift = day.shifts.find(({ fields }) => fields.revenue > 10_000) ?? expect.unreachable();
  const question = () => document.querySelector("#dangerActionDialog[open]")?.textContent ?? "";
  const enter = (amount: number) => {
    engine.setRowTakings(state.rows.find(({ employee }) => employee === shift.fields.employee_name)?.id ?? "", amount);
    return engine.flushWorkdayPending();
  };
  const waiting = async () => (await outbox().queueRecords()).map(({ body }) => [body.revenue, body.reason]);
  setOnline(false);
  // Not awaited yet: the save waits for the dialog's answer, and awaiting it here would keep the
  // test from ever giving one.
  const lowering = enter(9000);
  await expect.poll(question).toContain("Уменьшить сбор");
  await userEvent.fill(find("#dangerActionDialog textarea"), "ошибка в сумме");
  find("#dangerActionDialog [type=submit]").click();
  await lowering;
  // 9500 is more than the waiting 9000, but still less than the server has. It replaces the queued
  // sum without a new question and has to carry the reason along.
  await enter(9500);
  expect(await waiting()).toEqual([[9500, "ошибка в сумме"]]);

  const again = enter(8000);
  // The question starts from the 9500 that waits on the device, not from the server's sum.
  // Cancelling it must leave both that sum and its reason in the queue.
  await expect.poll(question).toMatch(/9\s500\s₽ → 8\s000/);
  find("#dangerActionDialog [data-dialog-cancel]").click();
  await again;
  expect(await waiting()).toEqual([[9500, "ошибка в сумме"]]);
  setOnline(true);
  await outbox().flushQueue();
  await expect.poll(() => shift.fields.revenue).toBe(9500);
});

test("what is typed while an earlier sum is on its way follows it, when the network has gone before the answer", async () => {
  const server = startInProcess();
  const { setOnline } = await mountScreen("today", "manager", { server });
  const day = dayOf(server.world.cities[0] ?? expect.unreachable(), TEST_DATE);
  const enter = (amount: number) => {
    engine.setRowTakings(state.rows.find(({ employee }) => employee === DANIYAR)?.id ?? "", amount);
    return engine.flushWorkdayPending();
  };
  await expect.poll(() => engine.offlineDayReady()).toBe(true);
  setOnline(false);
  await enter(80_000);
  expect(await outbox().queueRecords()).toHaveLength(1);
  // The server takes the 80_000, but its answer is held back. The page cannot know whether the sum
  // has arrived when the network goes and 90_000 is typed.
  const unanswered = server.switches.holdReply({ method: "POST", path: "/api/work-day/shift", times: 1 });
  setOnline(true);
  // The pass that the network's return has begun may end without it.
  await vi.waitFor(() => {
    void outbox().flushQueue();
    expect(unanswered.hits).toBe(1);
  });
  setOnline(false);
  // It may itself wait for that answer.
  await waitAtMost(enter(90_000), 3000);
  // Only now does the answer to 80_000 come through. The later sum must neither be dropped with
  // the settled command nor be taken for a conflict with it.
  unanswered.off();
  setOnline(true);
  await outbox().flushQueue();
  const takings = () => day.shifts.find(({ fields }) => fields.employee_name === DANIYAR)?.fields.revenue;
  await expect.poll(async () => [takings(), (await outbox().queueRecords()).length]).toEqual([90_000, 0]);
});

test("takings that have arrived are no conflict with a later check, also after a sign-out", async () => {
  const { open, setOnline, reload, server } = await mountScreen("today", "manager");
  const day = dayOf(server.world.cities[0] ?? expect.unreachable(), TEST_DATE);
  const rowOf = () => state.rows.find(({ employee }) => employee === DANIYAR);
  const takings = () => day.shifts.find(({ fields }) => fields.employee_name === DANIYAR)?.fields.revenue;
  await expect.poll(() => engine.offlineDayReady()).toBe(true);
  setOnline(false);
  engine.setRowTakings(rowOf()?.id ?? "", 80_000);
  await engine.flushWorkdayPending();
  // The day is off the screen while the queue is sent, so no open row sees the answer arrive.
  await open("tasks");
  setOnline(true);
  await outbox().flushQueue();
  await expect.poll(async () => [takings(), await outbox().queueRecords()]).toEqual([80_000, []]);
  server.switches.deliverCheck({ employee: DANIYAR, amount: 1500 });

  // Clears the device as a sign-out does, keeping only unsent drafts. The 80_000 has arrived, so
  // nothing of it may come back as a draft; the row shows 80_000 + 1500 = 81500 from the server.
  await forgetCopies();
  keepUnsentOnly(localStorage);
  await reload();
  await open("today");
  await expect
    .poll(() => [rowOf()?.revenue, rowOf()?._unsynced, rowOf()?._serverConflict])
    .toEqual(["81500", undefined, undefined]);
});

test("a plan that the day plan overtakes holds back neither the takings behind it nor the next ones", async () => {
  const server = startInProcess();
  server.switches.usePlainPlan();
  const { setOnline } = await mountScreen("today", "manager", { server });
  const [city] = server.world.cities;
  const day = dayOf(city ?? expect.unreachable(), TEST_DATE);
  const takings = () => day.shifts.find(({ fields }) => fields.employee_name === DANIYAR)?.fields.revenue;
  const enter = (amount: number) =>
    engine.setRowTakings(state.rows.find(({ employee }) => employee === DANIYAR)?.id ?? "", amount);
  await queueTwoPlans(server, setOnline);
  enter(90_000);
  await engine.flushWorkdayPending();
  expect((await outbox().queueRecords()).map(({ body }) => body.offlineOperation)).toEqual([
    "workday.plan",
    "workday.plan",
    "workday.shift",
  ]);

  // The target is in minor units: 5_500_000 is the 55_000 expected below. It is set while 61_000
  // and 62_000 are still queued, so both are out of date before they are sent.
  await planAt({}, server).setTarget(5_500_000);
  setOnline(true);
  await outbox().flushQueue();
  await expect.poll(takings, { timeout: 20_000 }).toBe(90_000);
  enter(91_000);
  async function settled() {
    // Flushed at each poll, since the 91_000 can be saved only after the page has dealt with the
    // overtaken plans.
    await engine.flushWorkdayPending();
    return [takings(), day.plan, await outbox().queueRecords()];
  }
  await expect.poll(settled, { timeout: 20_000 }).toEqual([91_000, 55_000, []]);
  expect(document.querySelector("dialog[open]")?.textContent).toContain("Твой план дня не сохранён");
});

test("a device whose database cannot be read keeps neither the takings nor the plan from the server, nor the day open", async () => {
  const server = startInProcess();
  server.switches.usePlainPlan();
  const day = dayOf(server.world.cities[0] ?? expect.unreachable(), TEST_DATE);
  // Fills in only the shifts that have no end yet; the day is closed further down.
  for (const { fields } of day.shifts) fields.end_time ||= "21:00";
  await mountScreen("today", "manager", { server });
  // Breaks reading only after the page has been mounted with a working database. The network stays
  // up, so both edits have to go straight to the server although the queue cannot be looked at.
  vi.spyOn(IDBObjectStore.prototype, "getAll").mockImplementation(() => {
    throw new DOMException("Internal error", "UnknownError");
  });
  engine.setRowTakings(state.rows.find(({ employee }) => employee === DANIYAR)?.id ?? "", 90_000);
  state.plan = "61000";
  engine.schedulePlanSave();
  expect(await engine.flushWorkdayPending()).toBe(true);
  const { fields } = day.shifts.find((shift) => shift.fields.employee_name === DANIYAR) ?? expect.unreachable();
  expect([fields.revenue, day.plan]).toEqual([90_000, 61_000]);
  await press("#closeShiftButton");
  await agree();
  await expect.poll(() => day.closedWith !== undefined, { timeout: 20_000 }).toBe(true);
  await ready("#dayPlanDialog[open]");
  document.querySelector<HTMLDialogElement>("#dayPlanDialog")?.close();
});

test("a refused correction and a refused shift hold back nothing else, and what is typed later takes the shift's place", async () => {
  const server = startInProcess();
  const { setOnline } = await mountScreen("today", "manager", { server });
  const [city] = server.world.cities;
  const day = dayOf(city ?? expect.unreachable(), TEST_DATE);
  const takings = (name: string) => day.shifts.find(({ fields }) => fields.employee_name === name)?.fields.revenue;
  const enter = (name: string, amount: number) =>
    engine.setRowTakings(state.rows.find(({ employee }) => employee === name)?.id ?? "", amount);
  const check = activeChecks(day).at(-1) ?? expect.unreachable();
  setOnline(false);
  // Kept apart because the check is the server's own record and changes when a correction arrives.
  // Both corrections expect this first amount.
  const seen = check.amount;
  for (const amount of [seen + 1, seen + 2])
    await engine.queueCommand({
      path: `/api/checks/${check.id}`,
      method: "PATCH",
      operation: "check.edit",
      title: "Правка чека",
      body: { amount, expected_amount_minor: seen * 100, check_id: check.id },
    });
  enter(DANIYAR, 90_000);
  await engine.flushWorkdayPending();
  enter(VERA, 95_000);
  await engine.flushWorkdayPending();
  expect(await outbox().queueRecords()).toHaveLength(4);

  // Each refusal strikes once, so it hits the first correction and Daniyar's shift, which lead
  // their kind in the queue. The second correction and Vera's shift must still get through.
  server.switches.refuse({ method: "PATCH", path: /^\/api\/checks/, times: 1 }, 422);
  server.switches.refuse({ method: "POST", path: "/api/work-day/shift", times: 1 }, 422);
  setOnline(true);
  await outbox().flushQueue();
  await expect.poll(() => takings(VERA)).toBe(95_000);
  expect(check.amount).toBe(seen + 2);
  expect(takings(DANIYAR)).not.toBe(90_000);
  enter(DANIYAR, 91_000);
  enter(VERA, 96_000);
  await expect.poll(() => engine.flushWorkdayPending()).toBe(true);
  expect([takings(DANIYAR), takings(VERA)]).toEqual([91_000, 96_000]);
  const left = await outbox().queueRecords();
  // Daniyar's refused shift is gone because his 91_000 took its place. The refused correction
  // stays, since nothing typed later replaces it.
  expect(left.map(({ status, body }) => [status, body.offlineOperation])).toEqual([["failed", "check.edit"]]);
});

test.each([
  [
    "the refused takings are taken back",
    () =>
      outbox()
        .queueRecords()
        .then(([entry]) => entry && outbox().discardRejected(entry)),
  ],
  [
    "its card is deleted as well",
    async () => {
      // The deletion stays unawaited until its dialog has been given a reason, because it ends
      // only after that.
      const deleting = engine.deleteRow(state.rows.find(({ employee }) => employee === DANIYAR)?.id ?? "");
      await expect.poll(() => document.querySelector("#dangerActionDialog[open]")).not.toBeNull();
      await userEvent.fill(find("#dangerActionDialog textarea"), "не вышел");
      find("#dangerActionDialog [type=submit]").click();
      await deleting;
    },
  ],
])("a shift that a colleague has deleted stays so when %s, and nothing of it is left to send", async (_name, act) => {
  const server = startInProcess();
  const { setOnline } = await mountScreen("today", "manager", { server });
  const day = dayOf(server.world.cities[0] ?? expect.unreachable(), TEST_DATE);
  const shifts = () => liveShifts(day).filter(({ fields }) => fields.employee_name === DANIYAR);
  setOnline(false);
  engine.setRowTakings(state.rows.find(({ employee }) => employee === DANIYAR)?.id ?? "", 90_000);
  await engine.flushWorkdayPending();
  // Cancelled on the server while the device is offline, so the queued 90_000 is for a shift that
  // no longer counts and is refused when it is sent.
  await server.api("admin").post(`/api/work-day/shift/${shifts()[0]?.id}/cancel`, { reason: "не вышел" });
  setOnline(true);
  await outbox().flushQueue();
  await expect.poll(async () => (await outbox().queueRecords()).map(({ status }) => status)).toEqual(["failed"]);

  await act();
  await expect.poll(() => engine.flushWorkdayPending()).toBe(true);
  // Looks at both ends: the server has not brought the shift back, and the queue is empty. The row
  // must be gone from the screen, too, or its draft could be saved again.
  expect([shifts(), await outbox().queueRecords()]).toEqual([[], []]);
  expect(state.rows.map(({ employee }) => employee)).not.toContain(DANIYAR);
});

test.each([
  ["are sent once more", 90_000, undefined],
  ["and typed over since are replaced", 91_000, undefined],
  ["give way to a colleague's until the person has chosen", 91_000, 90_500],
])("takings whose save got no answer before the network went %s", async (_name, typed, colleagues) => {
  const server = startInProcess();
  const { setOnline } = await mountScreen("today", "manager", { server });
  const day = dayOf(server.world.cities[0] ?? expect.unreachable(), TEST_DATE);
  const shift = day.shifts.find(({ fields }) => fields.employee_name === DANIYAR) ?? expect.unreachable();
  const row = () => state.rows.find(({ employee }) => employee === DANIYAR) ?? expect.unreachable();
  // The server stores the 90_000 and only the reply is lost. Sending it again must therefore do no
  // harm, and the page's own sum must not look like a colleague's.
  const lost = server.switches.dropReply({ method: "POST", path: "/api/work-day/shift", times: 1 });
  engine.setRowTakings(row().id, 90_000);
  const saving = engine.flushWorkdayPending();
  await lost.hit;
  setOnline(false);
  await saving;
  engine.setRowTakings(row().id, typed);
  await engine.flushWorkdayPending();
  expect(await outbox().queueRecords()).toHaveLength(1);
  // Only the third case has a colleague, who saves 90_500 over the lost 90_000. The server then
  // keeps 90_500, while 91_000 stays in the row as a conflict to be settled by the person.
  if (colleagues) {
    const body = { id: shift.id, business_day_id: day.id, revenue: colleagues };
    await server.api("admin").post("/api/work-day/shift", body);
  }

  setOnline(true);
  void outbox().flushQueue();
  await expect
    .poll(async () => [(await outbox().queueRecords()).length, row()._serverRevenue])
    .toEqual([0, colleagues ?? typed]);
  await expect
    .poll(() => [shift.fields.revenue, hasConflict(row())])
    .toEqual([colleagues ?? typed, Boolean(colleagues)]);
  expect(row().revenue).toBe(String(typed));
});

test.each([
  ["takings that are typed then take their place", "revenue", { revenue: 3050 }],
  ["a camera that is typed then follows them, once they are sent again", "camera", { revenue: 2950, camera: "R6" }],
] as const)("of takings refused by a closed day, which is opened again, %s", async (_name, field, expected) => {
  const server = startInProcess();
  const { setOnline } = await mountScreen("today", "owner", { server });
  const day = dayOf(server.world.cities[0] ?? expect.unreachable(), TEST_DATE);
  const stored = () => day.shifts.find(({ fields }) => fields.employee_name === DANIYAR)?.fields;
  const row = () => state.rows.find(({ employee }) => employee === DANIYAR) ?? expect.unreachable();
  const statuses = async () => (await outbox().queueRecords()).map(({ status }) => status);
  const about = { city: "severogorsk", date: TEST_DATE };
  setOnline(false);
  engine.setRowTakings(row().id, 2950);
  await engine.flushWorkdayPending();
  // Closed on the server while 2950 waits on the device, so that sending it is refused and the
  // entry ends as failed.
  await server.api("owner").post("/api/work-day/commit", { ...about, status: "closed" });
  setOnline(true);
  await outbox().flushQueue();
  await expect.poll(statuses).toEqual(["failed"]);
  await engine.mergeServerShifts(true);
  await server.api("owner").post("/api/work-day/reopen", { ...about, reason: "не вся касса" });
  // Read once while the day is closed and again when it is open, so that the page has seen both
  // states before anything else is typed.
  await engine.mergeServerShifts(true);

  if (field === "revenue") engine.setRowTakings(row().id, 3050);
  else {
    const card = `#betaList [data-row-id="${row().id}"]`;
    // That the takings were not sent has been read.
    find("#confirmOkBtn").click();
    find(`${card} [data-beta-toggle]`).click();
    await userEvent.fill(find(`${card} [data-field=camera]`), "R6");
    await expect.poll(() => row()._saveError).toContain("День закрыт");
    // Opening the day does not send the refused 2950 by itself. The camera waits behind it until
    // the failed entry is tried again, and then both arrive.
    await outbox().retryFailed();
  }
  await expect.poll(async () => [await statuses(), stored()]).toMatchObject([[], expected]);
  expect(hasConflict(row())).toBe(false);
});

test("a plan that a colleague's has overtaken is told of and never sent over it", async () => {
  const server = startInProcess();
  server.switches.usePlainPlan();
  const { setOnline } = await mountScreen("today", "manager", { server });
  const day = dayOf(server.world.cities[0] ?? expect.unreachable(), TEST_DATE);
  // The amount is grouped with a no-break space; an ordinary one would not match.
  const isTold = () => engine.planNote()?.message.includes("на сервере 55\u00a0000");
  const plans = async () => (await outbox().queueRecords()).filter(({ body }) => "plan" in body);
  await queueTwoPlans(server, setOnline);
  await server.api("admin").post("/api/work-day/plan", { day_id: day.id, plan: 55_000 });

  // The device has no room for later copies of the day: what it shows without a network is older than the draft.
  vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(function (this: IDBObjectStore, row) {
    // Refuses only these copies and lets other rows through, so the queue itself still works.
    if (row.ledger || row.type === "operation-read") throw new DOMException("full", "QuotaExceededError");
    return put.call(this, row);
  });
  setOnline(true);
  await outbox().flushQueue();
  // Leaving the screen does it, too, and may come before anybody has read why the server refused.
  await expect.poll(() => engine.flushWorkdayPending().then(isTold)).toBe(true);
  expect([await plans(), state.plan, day.plan]).toEqual([[], "62000", 55_000]);

  setOnline(false);
  // Going to another day and back without a network makes the page build this day from the device.
  // The typed 62000 and its note must survive that, and the plan must not be queued again.
  for (const date of ["2026-07-15", TEST_DATE]) {
    state.date = date;
    await engine.loadWorkDay();
  }
  await engine.flushWorkdayPending();
  expect([await plans(), state.plan, isTold()]).toEqual([[], "62000", true]);
});

test("behind a refused plan only the next plan waits, which says so, and a correction that is made later goes", async () => {
  const server = startInProcess();
  server.switches.usePlainPlan();
  const { setOnline } = await mountScreen("today", "manager", { server });
  const day = dayOf(server.world.cities[0] ?? expect.unreachable(), TEST_DATE);
  await queueTwoPlans(server, setOnline);
  // Without a limit on the times, each attempt to save a plan is refused. The first one stays
  // failed, and the second must not slip past it.
  server.switches.refuse({ method: "POST", path: "/api/work-day/plan" }, 422);
  setOnline(true);
  await outbox().flushQueue();
  const left = async () => (await outbox().queueRecords()).map(({ status, body }) => [status, body.plan]);
  await expect.poll(left).toEqual([
    ["failed", 61_000],
    ["pending", 62_000],
  ]);
  await expect.poll(() => engine.planNote()?.waitsFor).toBe("queue");

  const check = activeChecks(day).at(-1) ?? expect.unreachable();
  const amount = check.amount + 1;
  await engine.queueCommand({
    path: `/api/checks/${check.id}`,
    method: "PATCH",
    operation: "check.edit",
    title: "Правка чека",
    body: { amount, expected_amount_minor: check.amount * 100, check_id: check.id },
  });
  // The correction was queued behind both plans, yet it arrives. The two plans are then still
  // there, in the same order and states.
  await expect.poll(() => check.amount).toBe(amount);
  await expect.poll(left).toEqual([
    ["failed", 61_000],
    ["pending", 62_000],
  ]);
});

const TURNS = [1, 2, 3, 4, 5, 6];

// Runs each of the four failures at each of six turns, 24 tests in all, every one with two
// corrections and two plans.
test.each(Object.entries(FAILURES).flatMap(([name, fail]) => TURNS.map((nth) => ({ name, fail, nth }))))(
  "the N-th $name, N = $nth",
  async ({ fail, nth }) => {
    // Exactly one hit is demanded, so a turn that is never reached fails the test instead of
    // letting it pass without any failure.
    expect((await editThroughFailure(2, (server) => [fail(server, { nth })])).hits).toEqual([1]);
  },
);

test("60 queued edits get through all of these failures together", { timeout: 300_000 }, async () => {
  const { accepted, hits } = await editThroughFailure(60, (server) => [
    FAILURES["request is cut"](server, { every: 47 }),
    FAILURES["reply is lost"](server, { every: 31 }),
    FAILURES["storage write is the tab's last"](server, { nth: 90 }),
  ]);
  // All 60 corrections were accepted, and none of the three failures has 0 hits, so each really
  // struck during the run.
  expect([accepted, hits.includes(0)]).toEqual([60, false]);
});
