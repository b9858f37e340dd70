/*
 * Drives a mounted cabinet through its page, against a server in the same process, and compares
 * what the page shows with what the server holds. The tests find elements by selector, click them
 * and wait for a text or a mark, because writes, reads and repaints finish in their own time. Lost
 * connections, slow answers and refusals are arranged just before the step that has to meet them.
 * The order of the steps is therefore part of what is tested: moving one may let an answer arrive
 * too early and the case is no longer reached.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import type { AvailabilityReply } from "../../../contracts/shifts";
import { sleep } from "../../../lib/async";
import { cityByCode } from "../../../server/ground/rights";
import type { InProcessServer } from "../../../server/in-process";
import { slotsOn } from "../../../server/shifts/records";
import { mountCabinet } from "../cabinet.fixture";
import { drainOutbox } from "../checks/checks.fixture";

/**
 * The body of the rival request below and the date that `sunday` looks up. It names the same place
 * as `ASK`, so the two have to be changed together.
 */
const LAST_PLACE = { slotDate: "2026-07-19", slotTime: "17:00" };
/**
 * Matches while the page offers the place as open. That it finds nothing is how the tests see that
 * the place is taken or that another week is shown.
 */
const ASK = '[data-enroll-date="2026-07-19"][data-enroll-time="17:00"]';

const at = (selector: string) => document.querySelector<HTMLElement>(selector);
const until = (condition: () => unknown) => vi.waitUntil(condition);
/**
 * Looks for a part of the text. An element that is not there yet gives undefined, so the wait goes
 * on instead of throwing.
 */
const shows = (selector: string, text: string) => until(() => at(selector)?.textContent.includes(text));
/**
 * Waits for the element to exist, so it may directly follow a step that repaints. It does not wait
 * for a busy button: such calls add `:not([aria-busy])` to the selector.
 */
const click = async (selector: string) => (await vi.waitUntil(() => at(selector))).click();
/**
 * Reads the server's own records and not a reply, so a page that merely looks right does not pass.
 */
const sunday = ({ world }: InProcessServer) => slotsOn(cityByCode(world, "severogorsk"), LAST_PLACE.slotDate);

test("a request is acknowledged, stands among the own entries, and can be withdrawn", async () => {
  const { server } = await mountCabinet("slots");
  await click(ASK);
  await shows("#portalMine", "на подтверждении");
  await shows("#portalShiftActions", "Заявка принята сервером");
  // The place has left the open list and the server holds exactly one record for that day, still
  // unanswered.
  expect([at(ASK), sunday(server)]).toMatchObject([null, [{ status: "requested", employeeId: "101" }]]);
  await click("[data-withdraw-id]");
  await until(() => at(ASK));
  // A read that was on its way may bring the free place before the withdrawal has its answer.
  await shows("#portalShiftActions", "Отзыв принят сервером");
  // A withdrawal leaves no record at all, not one with another status.
  expect(sunday(server)).toEqual([]);
});

test("a request made offline for a place that is gone meanwhile ends as a conflict that can be removed", async () => {
  const { server, toasts, setOnline } = await mountCabinet("slots");
  await until(() => at(ASK));
  setOnline(false);
  // This week has not been read before the connection went, so its load fails and offers a retry.
  // The way back then has to show the first week from its saved copy.
  await click("#portalWeekNext");
  await until(() => at("#portalSlotsNotice [data-error-retry]"));
  await click("#portalWeekPrev");
  await shows("#portalShiftActions", "Список слотов сохранён ранее.");
  await click(ASK);
  await shows("#portalShiftActions", "Сохранено на устройстве — ждёт отправки");
  // Waits until the first press is done. The second one then meets the stored request and has to
  // be answered with a message instead of a second entry.
  await click(`${ASK}:not([aria-busy])`);
  await until(() => toasts.includes("Эта заявка уже сохранена на устройстве · 19 июля, вс, 17:00"));

  // Someone else takes the place while this cabinet is offline, so the queued request meets a
  // taken place as soon as it is sent.
  await server.api("photographer2").post("/api/my/enroll", LAST_PLACE);
  setOnline(true);
  await shows("#portalShiftActions", "Конфликт — обновите список и проверьте заявку");
  await click("[data-shift-discard]");
  await shows("#portalShiftActions", "Очередь пуста.");
  await until(() => !at(ASK));
  // The one record is the rival's: the request in conflict has added nothing.
  expect(sunday(server)).toHaveLength(1);
});

test("after a refusal the next press on the place asks for it anew", async () => {
  const { server, toasts } = await mountCabinet("slots");
  const refusal = { ok: false, error: "Запись откроется в полдень" };
  // Refuses a single request, so the second press below reaches the real handler.
  server.switches.refuse({ path: "/api/my/enroll", times: 1 }, 409, refusal);
  await click(ASK);
  await shows("#portalShiftActions", refusal.error);
  // The card stands below the list.
  await until(() => toasts.includes("Запись откроется в полдень · 19 июля, вс, 17:00"));
  await click(`${ASK}:not([aria-busy])`);
  await until(() => toasts.includes("Заявка отправлена — ждёт подтверждения · 19 июля, вс, 17:00"));
  expect(sunday(server)).toMatchObject([{ status: "requested", employeeId: "101" }]);
});

test.each([
  ["slots", ASK],
  ["availability", "[data-avail-day]"],
] as const)("a preview of the %s only shows, and sends nothing", async (tab, control) => {
  // The observer looks at the cabinet of employee 101. The controls are there and can be pressed,
  // but a press ends in a message.
  const { server, toasts } = await mountCabinet(tab, "observer", { as: "101" });
  await click(control);
  await until(() => toasts.includes("Просмотр как фотограф — запись недоступна"));
  expect(server.switches.requests({ method: "WRITE" })).toEqual([]);
  if (tab === "slots") expect(at("#portalShiftActions")?.hidden).toBe(true);
});

test("a day goes round its three marks, and a refused mark can be removed or gives way to the next", async () => {
  const { server, toasts, reload } = await mountCabinet("availability");
  const day = '[data-avail-day="2026-07-18"]';
  // The full round from an unmarked day: available, busy, unmarked again.
  for (const mark of ["Доступен", "Занят", "Не отмечено"]) {
    await click(day);
    await shows(day, mark);
    // Lets the mark settle before the next tap, so the three writes go one after another and none
    // replaces a waiting one.
    await until(() => at(`${day}:not(.is-waiting)`));
  }
  // The read that follows the last mark may still be on its way: without it the next one would build on the mark before.
  await reload();
  // Changes the day without the page knowing, so its next write builds on a mark that the server
  // no longer has.
  await server.api("photographer").post("/api/my/availability", { day: "2026-07-18", status: "unavailable" });
  await click(day);
  // The tap asked for «Доступен». It is refused, and the day shows the server's own mark instead.
  await shows(day, "Занят");
  await until(() => at("#portalAvailQueue:not([hidden]) [data-queue-remove]"));
  expect([at(`${day}.is-waiting`), toasts.at(-1)]).toEqual([
    null,
    "Запись изменена на сервере. Сверь данные и повтори",
  ]);
  // The round goes on from the server's «Занят» to «Не отмечено». This new write succeeds and
  // takes the refused one out of the queue.
  await click(day);
  await shows(`${day}:not(.is-waiting)`, "Не отмечено");
  await until(() => at("#portalAvailQueue[hidden]"));
});

// The columns are taps, the last mark, entries left in the queue and days on the server. Two taps
// merge into one entry; three lead back to the unmarked start, so nothing is left to send.
test.each([
  [2, "Занят", 1, [{ status: "unavailable" }]],
  [3, "Не отмечено", 0, []],
])("offline %i quick taps on a day end on «%s», and so does the server", async (taps, mark, sent, days) => {
  const { server, setOnline } = await mountCabinet("availability");
  const day = '[data-avail-day="2026-07-18"]';
  await until(() => at(day));
  setOnline(false);
  // No waiting between the taps: they have to be merged before the first one is stored.
  for (let tap = 0; tap < taps; tap++) at(day)?.click();
  await shows(`${day}.is-waiting`, mark);
  // Either end will do: after three taps the day stops waiting, after two an entry appears in the
  // queue.
  await until(async () => !at(`${day}.is-waiting`) || (await globalThis.TarkelPWA?.queuedEntries())?.length);
  expect(await globalThis.TarkelPWA?.queuedEntries()).toHaveLength(sent);
  setOnline(true);
  await until(() => at(`${day}:not(.is-waiting)`));
  const { body } = await server
    .api("photographer")
    .get<AvailabilityReply>("/api/my/availability?from=2026-07-18&to=2026-07-18");
  expect([body.days, at(day)?.textContent]).toMatchObject([days, expect.stringContaining(mark)]);
});

// The columns are pause, taps, the last mark and writes sent. Without a pause the taps merge into
// one write or none; 900 ms apart, all three are sent.
test.each([
  [0, 2, "Занят", 1],
  [0, 3, "Не отмечено", 0],
  [900, 3, "Не отмечено", 3],
])("taps %i ms apart: %i end on «%s», and so does the server after %i writes", async (pause, taps, mark, sent) => {
  const { server, toasts } = await mountCabinet("availability");
  // An answer takes 200 ms, longer than the quick taps need and shorter than the pause of 900 ms.
  server.switches.delay({ path: /availability/ }, 200);
  const day = '[data-avail-day="2026-07-18"]';
  await until(() => at(day));
  for (let tap = 0; tap < taps; tap++) {
    at(day)?.click();
    await new Promise((resolve) => setTimeout(resolve, pause));
  }
  await shows(`${day}:not(.is-waiting)`, mark);
  const { body } = await server
    .api("photographer")
    .get<AvailabilityReply>("/api/my/availability?from=2026-07-18&to=2026-07-18");
  // «Не отмечено» has no entry here, so the status is undefined and the server has to hold no day.
  const status = { Доступен: "available", Занят: "unavailable" }[mark];
  expect(body.days.map((each) => each.status)).toEqual(status ? [status] : []);
  // A tap that follows the cabinet's own earlier write must not be taken for a change made by
  // somebody else.
  expect(toasts.filter((text) => /Сверь|изменена/.test(text))).toEqual([]);
  expect(server.switches.requests({ method: "WRITE", path: /availability/ })).toHaveLength(sent);
});

test("a mark that has left is still there once the cabinet is opened without a network", async () => {
  const { server } = await mountCabinet("availability");
  const day = '[data-avail-day="2026-07-18"]';
  const arrival = server.switches.holdReply({ method: "POST", path: /availability/ });
  await click(day);
  await arrival.hit;
  // The reads are cut before the held answer is let go. The mark then has to be kept from that
  // answer alone, as no later read can bring it.
  const reads = server.switches.cut({ method: "GET", path: /^\/api\/my\// });
  arrival.off();
  await shows(`${day}:not(.is-waiting)`, "Доступен");
  await mountCabinet("availability", "photographer", { server });
  await shows(day, "Доступен");
  await click(day);
  // One tap leads to «Занят» only from «Доступен». Had the mark been lost, the same tap would have
  // given «Доступен».
  await shows(`${day}.is-waiting`, "Занят");
  // The entry has to be in the queue before the reads come back and the outbox is drained, or
  // there would be nothing to send.
  await until(async () => (await globalThis.TarkelPWA?.queuedEntries())?.length);
  reads.off();
  await drainOutbox();
  const { body } = await server
    .api("photographer")
    .get<AvailabilityReply>("/api/my/availability?from=2026-07-18&to=2026-07-18");
  expect(body.days).toMatchObject([{ status: "unavailable" }]);
});

test("a mark that is taken back while a slow phone still stores it does not stay", async () => {
  const { server } = await mountCabinet("availability");
  const engine = globalThis.TarkelOfflineOperations ?? expect.unreachable();
  // Holds back what is asked of the engine by two seconds. The third tap comes after about 1.8 s,
  // before the first request has got through.
  const request: typeof engine.request = async (...args) => {
    await sleep(2000);
    return engine.request(...args);
  };
  vi.stubGlobal("TarkelOfflineOperations", { ...engine, request });
  // Puts the real engine back even when the test fails, so that later tests do not run with the
  // slow one.
  onTestFinished(() => void vi.stubGlobal("TarkelOfflineOperations", engine));
  const day = '[data-avail-day="2026-07-18"]';
  for (let tap = 0; tap < 3; tap++) {
    await click(day);
    await sleep(900);
  }
  const sent = () => server.switches.requests({ method: "WRITE", path: /availability/ });
  // The delays add up over three writes, hence the long timeout.
  await expect.poll(() => sent().length, { timeout: 20_000 }).toBe(3);
  await shows(`${day}:not(.is-waiting)`, "Не отмечено");
  const { body } = await server
    .api("photographer")
    .get<AvailabilityReply>("/api/my/availability?from=2026-07-18&to=2026-07-18");
  expect(body.days).toEqual([]);
});

test("a cabinet that stays open goes on with the new week", async () => {
  await mountCabinet("slots");
  await until(() => at(ASK));
  vi.setSystemTime(Date.parse("2026-07-20T09:00:00Z"));
  // Moving the clock fires nothing by itself. The event gives the open cabinet an occasion to read
  // again, now in the week from Monday, 20 July.
  dispatchEvent(new Event("online"));
  await shows("#portalWeekLabel", "20 июля");
  await until(() => at("[data-enroll-date]") && !at(ASK));
});
