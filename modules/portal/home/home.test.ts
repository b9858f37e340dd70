/*
 * Runs the board in a mounted cabinet against an in-process server, and its model functions on
 * bare data. A board test opens the cabinet, changes something on the server or spoils a reply,
 * moves the clock with tick and reads the text of the page. HOME selects the board's requests,
 * both for counting them and for holding, garbling or replacing them. Spoiling must be set up
 * before the tick or mount whose read it should hit, and a times of 1 leaves the reads after it
 * untouched.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { TaskListReply } from "../../../contracts/tasks";
import { HOUR_MS } from "../../../lib/durations";
import { globals } from "../../../lib/globals";
import { asRecord } from "../../../lib/parse";
import { ANNA, openArena, TIMUR } from "../../../server/arena/arena.fixture";
import { type InProcessServer, startInProcess, TEST_DATE } from "../../../server/in-process";
import { mountCabinet } from "../cabinet.fixture";
import { dialog, press, submit, textOf } from "../checks/checks.fixture";
import { buildAttention, parseHome, statusMeta } from "./model";
import { isBoardEnabled, mountHomeSwitch } from "./preference";

const HOME = { path: "/api/my/home" };

/**
 * Polls until the text fits, because a board is drawn some time after the action that caused its
 * read.
 */
const shown = (selector: string) => expect.poll(() => textOf(selector), { interval: 5 });
/**
 * Gives the modes in the order in which the requests reached the server.
 */
const modesRead = (server: InProcessServer) =>
  server.switches.requests(HOME).map(({ query }) => query.replace("?mode=", ""));

// The tests tick themselves. On a slow machine the cabinet's own tick, every 15 s, would come between theirs.
beforeEach(() => void vi.stubGlobal("setInterval", vi.fn()));

/**
 * Waiting for the takings ensures that the first full read has been drawn, so later ticks count
 * from a filled board.
 */
async function openBoard(server?: InProcessServer) {
  const mounted = await mountCabinet("today", "photographer", { server });
  await shown("#homeTakings").toBe("11 400 ₽");
  return mounted;
}

/**
 * The clock is moved before the refresh, which compares it with the times of the last reads. The
 * refresh is not forced, so a tick that comes too early sends nothing.
 */
async function tick(afterSeconds: number): Promise<void> {
  vi.setSystemTime(Date.now() + afterSeconds * 1000);
  await (await globals.portalTodayTab?.())?.refresh?.({ canContinue: () => true });
}

// Counted from the opening: at 10 s nothing is due, at 15 s a live read finds the new money, at 30
// s that forces a full one, at 45 s a live one follows, and at 91 s, 61 s after the last full
// read, the next full one.
test("a running shift is read live every 15 s and fully every minute, or as soon as its money has moved", async () => {
  const { server } = await openBoard();
  server.switches.deliverCheck({ employee: "Анна Ветрова", amount: 300 });
  await tick(10);
  await tick(5);
  // The live read moves the takings from 11 400 to 11 700 but keeps the month's block from the
  // full read before it.
  expect([textOf("#homeTakings"), textOf(".home-month")]).toEqual(["11 700 ₽", expect.stringContaining("Цель месяца")]);
  const month = textOf(".home-month");
  // Only 30 s have passed since the first full read; the changed takings alone make this one full.
  await tick(15);
  expect(textOf(".home-month")).not.toBe(month);
  await tick(15);
  await tick(46);
  expect(modesRead(server)).toEqual(["full", "live", "full", "live", "full"]);
});

test("a device's clock that is set back does not stop the board until the old time has come", async () => {
  const { server } = await openBoard();
  server.switches.deliverCheck({ employee: "Анна Ветрова", amount: 300 });
  // An hour back puts the last reads in the future. A bare comparison of times would then send
  // nothing for an hour.
  await tick(-3600);
  expect(textOf("#homeTakings")).toBe("11 700 ₽");
});

test("whoever was staked by their manager reads it on the board, and what it has cost them", async () => {
  const arena = openArena();
  const id = await arena.pair(TIMUR, ANNA);
  await openBoard(arena.server);
  expect(textOf("[data-day-duel]")).toMatch(/^Заруба · Тимур .*на кону 500 ₽$/);
  arena.server.switches.deliverCheck({ employee: "Тимур Садыков", amount: 9000 });
  await arena.act(id, "finish");
  // A minute is enough for a full read, whatever the board has read before.
  await tick(60);
  await shown("[data-day-duel]").toMatch(/−500 ₽$/);
});

test("whoever is challenged reads it on the board, and a tap leads to the challenge", async () => {
  const arena = openArena();
  const terms = { date: TEST_DATE, opponentEmployeeId: ANNA, stakeAmount: 700 };
  // The challenge is sent before the board is opened, so the very first read already carries it.
  await arena.post("photographer2", "/api/my/duels", terms);
  await openBoard(arena.server);
  expect(textOf("[data-day-duel]")).toMatch(/^Вызов на зарубу ?Тимур .*ставка 700 ₽$/);
  press("[data-day-duel]");
  await shown("[data-own-duel]").toContain("Подтвердить зарубу");
});

test("a check shows at once, also while an older read is still on its way", async () => {
  const { server } = await openBoard();
  const held = server.switches.holdReply({ ...HOME, times: 1 });
  const older = tick(15);
  // Without this wait the check could be entered before the older read has left, and nothing would
  // be overtaken.
  await held.hit;
  press('.home [data-check-add="500"]');
  await vi.waitUntil(() => dialog().checkDialog.open);
  submit();
  // 11 400 and the check of 500 give 11 900, shown while the older reply is still held.
  await shown("#homeTakings").toBe("11 900 ₽");
  // The older reply is let go only now, and its refresh awaited, so that it has had its chance to
  // put the old sum back.
  held.off();
  await older;
  expect([textOf("#homeTakings"), textOf("#homeEarned")]).toEqual(["11 900 ₽", "6 340 ₽"]);
});

test("a body that is no JSON is a failed read: never a day off, and mended by the next good one", async () => {
  const server = startInProcess();
  server.switches.garble({ ...HOME, times: 1 });
  await mountCabinet("today", "photographer", { server });
  await shown(".home").toContain("Пульт не загрузился");
  // Nothing is shown yet, so this tick reads in full without waiting for a live interval.
  await tick(15);
  server.switches.garble({ ...HOME, times: 1 });
  await tick(15);
  // The figures of the last good read stay, with their time, and the failure is only marked beside
  // them.
  expect(textOf(".home")).toMatch(
    /Последние данные · 18:42 · обновление задерживается.*11 400 ₽.*Часть данных не обновилась/,
  );
  await tick(15);
  expect([textOf(".home-sync"), textOf(".home-focus")]).toEqual([
    "Данные актуальны",
    expect.not.stringContaining("Часть данных"),
  ]);
});

test("the device's copy is shown with its own time, and takes back nothing newer", async () => {
  const server = startInProcess();
  const { body } = await server.api("photographer").get("/api/my/home");
  // The device's copy is imitated by a normal reply with offlineSavedAt set a day back.
  const copy = { ...body, offlineSavedAt: server.world.now() - 24 * HOUR_MS };
  server.switches.refuse({ ...HOME, times: 1 }, 200, copy);
  const { setOnline } = await openBoard(server);
  expect(textOf(".home-sync")).toContain("Последние данные · 15.07 18:42");

  // A copy does not count as a read of the server, so the tick after it asks in full and gets the
  // new check.
  server.switches.deliverCheck({ employee: "Анна Ветрова", amount: 300 });
  await tick(15);
  expect(textOf(".home-sync")).toBe("Данные актуальны");
  // The same old copy comes again, now against a newer screen: 11 700 must stay, and only the mark
  // of a saved state may change.
  server.switches.refuse({ ...HOME, times: 1 }, 200, copy);
  await tick(15);
  // Going offline redraws the board without a read, which changes the reason in the head to the
  // missing network.
  setOnline(false);
  expect(textOf(".home")).toMatch(/Последние данные · 18:42 · нет сети.*11 700 ₽.*Нет сети/);
});

test("a closed day leads to its checks, and yesterday's copy of any day takes today's", async () => {
  const server = startInProcess();
  const { post } = server.api("owner");
  await post("/api/work-day/commit", { city: "severogorsk", date: TEST_DATE, status: "closed", plan: 52_000 });
  // Read after the day was closed, so the copies below are made from a closed day.
  const { body } = await server.api("photographer").get("/api/my/home");
  // The number of quick sums and the label of the main button: together they tell what the dock
  // offers.
  const offered = () => [
    document.querySelectorAll(".home .portal-quick [data-check-add]").length,
    textOf(".home .portal-dock > .btn-main"),
  ];
  await openBoard(server);
  expect([textOf(".home-kicker"), offered()]).toEqual([expect.stringContaining("День закрыт"), [0, "История чеков"]]);

  const offlineSavedAt = server.world.now() - 24 * HOUR_MS;
  // The first copy keeps the closed state, the others replace it. All of them are a day old, so
  // the dock must ignore their state and offer three sums and a new check.
  for (const change of [{}, { state: "completed" }, { state: "none", exists: false }]) {
    const shift = { ...asRecord(body.shift), ...change };
    server.switches.refuse({ ...HOME, times: 1 }, 200, { ...body, offlineSavedAt, shift });
    await mountCabinet("today", "photographer", { server });
    await shown(".home-sync").toContain("Последние данные · 15.07");
    expect(offered()).toEqual([3, "Пробить чек"]);
  }
});

test("everybody is moved to the board once; after that the switch holds", async () => {
  const { host, toasts } = await openBoard();
  // Without the newer key the old "0" is not obeyed, and the board is on.
  localStorage.removeItem("tarkel.portal.homeBeta.v2");
  localStorage.setItem("tarkel.portal.homeBeta", "0");
  expect(isBoardEnabled()).toBe(true);
  // This tab exists only while the board is on, so switching off from here must also lead away
  // from it.
  await globals.setPortalTab("more");
  // The profile's own, whose files may have come by now.
  document.getElementById("portalHomeBetaToggle")?.remove();
  const place = document.body.appendChild(document.createElement("div"));
  mountHomeSwitch(host, place);
  press("#portalHomeBetaToggle");
  place.remove();
  await shown("[data-portal-view]:not([hidden])").toContain("Твоя зарплата");
  expect([isBoardEnabled(), toasts[0], document.getElementById("portalMoreTab")?.hidden]).toEqual([
    false,
    "Вернулась обычная главная",
    true,
  ]);
});

// A planned exit makes a day without a shift ready and names its place, but does not reopen a
// closed one. The name "constructor" is one that plain objects inherit, and must read as an
// unknown state.
test.each([
  ["none", "planned", "Смена готова", "Причал"],
  ["none", "cancelled", "Сегодня без выхода", "Выбери следующую смену"],
  ["closed", "planned", "День закрыт", "Итоги сохранены"],
  ["constructor", "replaced", "Смена не найдена", "Проверь расписание"],
])("the state %s with a %s exit reads «%s»", (state, status, label, title) => {
  const personalPlan = { available: true, rows: [{ status, locationName: "Причал" }] };
  expect(statusMeta(parseHome({ shift: { state }, earnings: { personalPlan } }))).toMatchObject({ label, title });
});

// A sum is shown only when both the earnings and the trainee's rate are known; otherwise it stays
// undefined and not zero. The rate is taken off: 665 less 190 gives 475.
test.each([
  [{ earnedToday: 1500 }, undefined],
  [{ earnedToday: " ", rate: { trainee: 0 } }, undefined],
  [{ earnedToday: 1500, rate: { trainee: "0" } }, 1500],
  [{ earnedToday: 665, rate: { trainee: 190 } }, 475],
])("earnings of %j are shown as %s", (earnings, earned) => {
  expect(parseHome({ earnings }).earned).toBe(earned);
});

test("what a manager has sent back is named on the board, and a tap opens the task", async () => {
  const server = startInProcess();
  const [manager, photographer] = [server.api("manager"), server.api("photographer")];
  const { tasks } = (await photographer.get<TaskListReply>("/api/my/tasks")).body;
  const task = tasks.find(({ title }) => title === "Оформить стенд у фонтана");
  const act = (api: typeof manager, action: string) =>
    api.post(`/api/tasks/${task?.id}/action`, { action, comment: "Переснять вход" });
  // The task is taken and submitted first, so that there is something for the manager to return.
  // Until then the board names another task.
  for (const action of ["take", "submit"]) await act(photographer, action);
  await mountCabinet("today", "photographer", { server });
  await shown(".home-focus").toMatch(/кадра.*Семья на набережной/);
  expect(textOf(".home-focus")).not.toContain("Оформить стенд");
  await act(manager, "return");
  await tick(60);
  await shown(".home-focus").toMatch(/Вернули на доработку: .*Оформить стенд у фонтана/);
});

test("the signals come in their order, four at most", () => {
  // Each list holds items that must not count: a finished task, a trainee at 29 minutes and one
  // who has ended, a gallery with 7 hours left and one already expired.
  const home = parseHome({
    shift: { exists: true },
    tasks: { tasks: [{ status: "open", is_overdue: true }, { status: "DONE" }] },
    mentees: { items: [{ sinceMin: 30 }, { sinceMin: 29 }, { sinceMin: 90, ended: true }] },
    galleries: { galleries: [7, 5, -1].map((hours) => ({ expiresAt: new Date(hours * HOUR_MS).toISOString() })) },
  });
  const titles = (isOnline: boolean) => buildAttention(home, { isOnline, now: 0 }).map(({ title }) => title);
  expect(titles(true)).toEqual(["Не указана камера", "1 задача", "ПД без чека: 1", "1 галерея истекает"]);
  // The missing network comes first and pushes the gallery, the last of the four, off the list.
  expect(titles(false)).toEqual(["Нет сети", "Не указана камера", "1 задача", "ПД без чека: 1"]);
});
