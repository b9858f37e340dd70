/*
 * Drives the mounted cabinet in a real browser against an in-process server, and checks what a
 * person reads on the first tab and the blocks under the checks. A test usually prepares the
 * server, opens the classic dashboard, presses or types, and then compares page text, toasts and
 * recorded requests. Replies that are refused or held must be arranged before the request they
 * concern goes out. Since reads and writes end later, the tests poll for a text first and make
 * their immediate checks after it. The two tables at the end call the markup functions without a
 * page.
 */
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { WorkDayReply } from "../../../contracts/workday-api";
import { findElements } from "../../../lib/dom/elements";
import { globals } from "../../../lib/globals";
import { ANNA, openArena, TIMUR } from "../../../server/arena/arena.fixture";
import { startInProcess, TEST_DATE } from "../../../server/in-process";
import { mountCabinet } from "../cabinet.fixture";
import { press, textOf } from "../checks/checks.fixture";
import { parseMentees, parseWeek } from "../figures";
import { setBoardEnabled } from "../home/preference";
import { menteeTimerInfo } from "./markup";
import { weekHtml } from "./week-markup";

const GOAL = { path: "/api/my/goal" };

/**
 * Reads the text afresh every 5 ms until the matcher holds, so the result must be awaited, or the
 * check proves nothing.
 */
const shown = (selector: string) => expect.poll(() => textOf(selector), { interval: 5 });

/**
 * The two waits matter: the goal and the pay must both be painted before a test presses anything
 * in them or compares their text at once.
 */
async function openDashboard(...mounting: [login?: string, options?: Parameters<typeof mountCabinet>[2]]) {
  const mounted = await mountCabinet("checks", ...mounting);
  await setBoardEnabled({ toast() {} }, false);
  await shown("#todayGoal").toContain("Моя цель");
  await shown("#todayPay").toContain("К выплате за смену");
  return mounted;
}

/**
 * The dialog opens some time after the press, so its input is waited for before it is filled.
 * Enter then sends the answer.
 */
async function typeGoal(text: string): Promise<void> {
  press("[data-mygoal-edit]");
  await userEvent.fill(await vi.waitUntil(() => document.querySelector("dialog[open] input")), text);
  await userEvent.keyboard("{Enter}");
}

test("a goal is read as money, refused when it is none, removed by 0, and celebrated once a month", async () => {
  const { server, toasts } = await openDashboard();
  const said = () => toasts.filter((toast) => /Цель|сумму/.test(toast));
  // Waiting for exactly one more toast after each entry keeps them apart: the third is typed only
  // when the second has been answered. "15о0" has a letter where a zero belongs, and "₽" has no
  // digit at all.
  for (const [place, text] of ["1500,50", "15о0", "₽", "0", "150 000 ₽"].entries()) {
    await typeGoal(text);
    await expect.poll(() => said().length).toBe(place + 1);
    if (text === "1500,50") expect(textOf("#todayGoal")).toMatch(/Цель месяца выполнена!.*из 1 501 ₽$/);
    if (text === "0") expect(textOf("#todayGoal")).toContain("Поставить цель месяца");
  }
  // Five entries lead to three requests, as the two refused ones never leave the page. 1500,50 is
  // rounded to 1501, and 0 travels as null.
  expect(server.switches.requests(GOAL).map(({ body }) => body)).toEqual([
    { monthly: 1501 },
    { monthly: null },
    { monthly: 150_000 },
  ]);
  // Places 1 to 3 are the answers to "15о0", "₽" and "0". The example sum holds a no-break space,
  // which an ordinary one would not match.
  expect(said().slice(1, 4)).toEqual([...Array(2).fill("Введи сумму числом, например 150\u00a0000"), "Цель убрана"]);
  // The mark is the month, not a yes or no, so the next month can be celebrated again.
  expect(localStorage.getItem("tk:goal:done")).toBe("2026-07");
});

test("the day's pay holds the commission of its add-on sales", async () => {
  await openDashboard();
  await shown("#todayPay").toMatch(/Допродажи200 ₽/);
});

test("an approved bonus is part of the day's pay", async () => {
  // A manager opens the cabinet as employee 106, whose bonus has its own line together with its
  // reason.
  await openDashboard("manager", { as: "106" });
  await shown("#todayPay").toMatch(/Бонус1 500 ₽Подмена в выходной/);
});

// The sum that must come out is 5 700 + 200 + 190 − 500 = 5 590 ₽. The duel is finished before the
// dashboard opens, so the first read already knows of it.
test("the parts of the day's pay add up, also where a duel has taken some of it", async () => {
  const arena = openArena();
  arena.check("Тимур Садыков", 9000);
  await arena.act(await arena.pair(TIMUR, ANNA), "finish");
  await openDashboard("photographer", { server: arena.server });
  await shown("#todayPay").toMatch(
    /Обычная ЗП5 700 ₽ Допродажи200 ₽ Стажёры190 ₽.*Тимур Садыков−500 ₽.*за смену5 590 ₽/,
  );
  // The live card names the same four parts as the pay block above, so the two places cannot drift
  // apart unnoticed.
  await shown("#earnLiveRate").toBe("ЗП 5 700 ₽ · допродажи 200 ₽ Стажёры +190 ₽ Зарубы −500 ₽");
});

test("a first day's pay names its rate and leaves out the trainer's share; a preview writes neither goal nor gear", async () => {
  const server = startInProcess();
  // From 6 000 ₽ on, a first day pays more than its least.
  server.switches.deliverCheck({ employee: "105", amount: 4600 });
  const { toasts } = await openDashboard("manager", { as: "105", server });
  // 30% of 6 500 ₽ is 1 950 ₽, while the least, at 6 000 ₽, would be 1 800 ₽. The total equals the
  // usual pay, which shows that the 650 ₽ is named but not counted in.
  await shown("#todayPay").toMatch(/Обычная ЗП1 950 ₽ УровеньПД · 30%.*с твоего сбора · 650 ₽.*за смену1 950 ₽/);
  press("[data-mygoal-edit]");
  press("#gearSaveBtn");
  // Nothing is awaited between the presses and this check: both refusals have to come at once,
  // before a dialog or a request.
  expect(toasts).toEqual(["Просмотр как фотограф — запись недоступна", "Кабинет открыт только для просмотра"]);
  expect(server.switches.requests({ method: "WRITE" })).toEqual([]);
});

test("the gear needs a camera, goes out once for two presses, and a failure says so", async () => {
  const { server } = await openDashboard();
  const { gearCamera } = findElements({ gearCamera: "input" });
  // The saved camera has to arrive first. Otherwise its answer could fill the field again after
  // the test has blanked it.
  await expect.poll(() => gearCamera.value).not.toBe("");
  gearCamera.value = "  ";
  press("#gearSaveBtn");
  // Two spaces count as no camera. The message and the focus are both there as soon as the press
  // returns.
  expect([textOf("#gearStatus"), document.activeElement]).toEqual(["Укажи камеру", gearCamera]);
  gearCamera.value = "Sony A7";
  // Only one POST is refused, so the next attempt succeeds with the same input.
  server.switches.refuse({ method: "POST", path: "/api/my/gear", times: 1 });
  press("#gearSaveBtn");
  await shown("#gearStatus.is-err").toBe("Сервер временно недоступен");
  press("#gearSaveBtn");
  press("#gearSaveBtn");
  await shown("#gearStatus.is-ok").toBe("Сохранено ✓ — менеджер уже видит");
  // Three presses make two requests: the refused one, and a single one for the last two presses.
  expect(server.switches.requests({ method: "POST", path: "/api/my/gear" })).toHaveLength(2);
});

test("the saved camera does not come between the letters of whoever has begun with the empty field", async () => {
  const server = startInProcess();
  // The hold is set before mounting because the dashboard asks for the gear as it opens. `hit`
  // tells that the request has come in, and `off` lets the reply go.
  const held = server.switches.holdReply({ method: "GET", path: "/api/my/gear", times: 1 });
  await openDashboard("photographer", { server });
  await held.hit;
  const { gearCamera } = findElements({ gearCamera: "input" });
  gearCamera.focus();
  held.off();
  // The answer shows in `defaultValue` even when `value` is left alone, so this wait proves that
  // it has arrived while the field has focus. Keys pressed earlier would not test the case.
  await expect.poll(() => gearCamera.defaultValue).not.toBe("");
  await userEvent.keyboard("Sony A7");
  expect(gearCamera.value).toBe("Sony A7");
});

test("a late answer about the gear does not put the old camera back over the saved one", async () => {
  const server = startInProcess();
  const held = server.switches.holdReply({ method: "GET", path: "/api/my/gear", times: 1 });
  await openDashboard("photographer", { server });
  await held.hit;
  const { gearCamera } = findElements({ gearCamera: "input" });
  gearCamera.value = "Sony A7";
  press("#gearSaveBtn");
  await shown("#gearStatus.is-ok").toBe("Сохранено ✓ — менеджер уже видит");
  held.off();
  // The status has to change before the field is looked at. A check straight after the release
  // could pass simply because the late answer was still on its way.
  await shown("#gearStatus").toBe("");
  expect(gearCamera.value).toBe("Sony A7");
});

test("that the gear is not saved stays told when a late answer about it comes", async () => {
  const server = startInProcess();
  const held = server.switches.holdReply({ method: "GET", path: "/api/my/gear", times: 1 });
  await openDashboard("photographer", { server });
  await held.hit;
  const { gearCamera } = findElements({ gearCamera: "input" });
  gearCamera.value = "Sony A7";
  server.switches.refuse({ method: "POST", path: "/api/my/gear", times: 1 });
  press("#gearSaveBtn");
  await shown("#gearStatus.is-err").toBe("Сервер временно недоступен");
  held.off();
  // The status is meant to stay as it is, so it cannot tell when the answer came. The default
  // value can, and only then does the repeated check below mean something.
  await expect.poll(() => gearCamera.defaultValue).not.toBe("");
  await shown("#gearStatus.is-err").toBe("Сервер временно недоступен");
});

test("whoever only ticks the power bank keeps the camera that the manager has just put on the shift", async () => {
  const { server } = await openDashboard();
  const { gearCamera } = findElements({ gearCamera: "input" });
  await expect.poll(() => gearCamera.value).toBe("Sony A65");
  const api = server.api("manager");
  const day = { city: "severogorsk", date: TEST_DATE };
  const { shifts } = (await api.get<WorkDayReply>(`/api/work-day?${new URLSearchParams(day)}`)).body;
  const id = shifts.find(({ employee_name }) => employee_name === "Анна Ветрова")?.id;
  // The manager's change goes straight to the server, so the open page still shows Sony A65 when
  // the box is ticked.
  await api.post("/api/work-day/shift", { ...day, id, camera: "Sony A7" });
  press("#gearPowerbank");
  press("#gearSaveBtn");
  // The untouched field must not send its old camera as a choice. The page takes over Sony A7
  // after saving, and the server holds it together with the power bank.
  await expect.poll(() => gearCamera.value).toBe("Sony A7");
  const held = (await server.api("photographer").get("/api/my/gear")).body;
  expect(held).toEqual({ ok: true, camera: "Sony A7", powerbank: true });
});

test("in a city that counts in tenge no tab shows a rouble", async () => {
  const server = startInProcess();
  const aksai = server.world.cities.find(({ currencyCode }) => currencyCode === "KZT");
  // The account is moved to the tenge city and its first employee before the cabinet is mounted,
  // so no read is ever made for the old city.
  Object.assign(server.account("photographer"), { cities: [aksai?.code], employeeId: aksai?.employees[0]?.id });
  server.switches.deliverCheck({ city: aksai?.code, employee: aksai?.employees[0]?.id ?? "", amount: 5000 });
  await openDashboard("photographer", { server });
  await setBoardEnabled({ toast() {} }, true);
  await shown("#homeTakings").toContain("₸");
  // Each tab is waited for until it shows a tenge sum. Without that, the final search for a rouble
  // could pass on blocks that are still empty.
  for (const [tab, block] of Object.entries({
    checks: "#leaderMeTop3",
    stats: "#portalStatCards",
    top: "#portalTop",
  })) {
    await globals.setPortalTab(tab);
    await shown(block).toContain("₸");
  }
  expect(textOf("#portalViews")).not.toContain("₽");
});

test("a block under the checks hides when its read fails, and comes back, without touching the others", async () => {
  const { server, toasts } = await mountCabinet("checks");
  await shown("#earnLiveAmount").toBe("6 090 ₽");
  expect(textOf("#earnLiveRate")).toBe("ЗП 5 700 ₽ · допродажи 200 ₽ Стажёры +190 ₽");
  const hidden = () =>
    ["earnLiveCard", "leaderMeCard", "challengesWrap", "arenaWrap", "monthEarnChip"].filter(
      (id) => document.getElementById(id)?.hidden,
    );
  server.switches.refuse({ path: "/api/my/leaderboard-live", times: 1 }, 500);
  await globals.loadCheckExtras?.();
  // Only the block whose read failed is hidden, and the next load brings it back without a toast.
  expect(hidden()).toEqual(["leaderMeCard"]);
  await globals.loadCheckExtras?.();
  expect([hidden(), toasts, textOf("#leaderMeCity")]).toEqual([[], [], "В городе#1 🥇 ты лидер!"]);

  const refresh = () => globals.refreshCheckExtras?.({ canContinue: () => true });
  const broken = server.switches.refuse({ path: "/api/my/earnings-live" }, 500);
  // A refresh that fails leaves the last good figures standing, whereas a full load that fails
  // hides the card. A later refresh that succeeds shows it again.
  await refresh();
  expect(hidden()).toEqual([]);
  await globals.loadCheckExtras?.();
  expect(hidden()).toEqual(["earnLiveCard"]);
  broken.off();
  await refresh();
  expect(hidden()).toEqual([]);
});

test("a check that comes through a bot moves the pay and the week too, not only the total above them", async () => {
  const { server } = await openDashboard();
  const comes = (amount: number) => server.switches.deliverCheck({ employee: "Анна Ветрова", amount });
  /** What the live refresh shows in the end. One that comes while another runs is left out. */
  const refreshed = (selector: string) =>
    expect.poll(() => {
      // The event is sent again at each poll, since a single one could fall into a running refresh
      // and be lost.
      dispatchEvent(new Event("online"));
      return textOf(selector);
    });
  // Taken before the first check arrives, as the week is only required to differ from this text.
  const week = textOf("#todayWeek .portal-line b");
  comes(1000);
  await refreshed("#todayWeek .portal-line b").not.toBe(week);
  await globals.setPortalTab("checks");
  await shown("#earnLiveAmount").toBe("7 830 ₽");
  comes(2000);
  await refreshed("#earnLiveAmount").toBe("9 030 ₽");
});

// 7 950 after 10 000 is −20.5%, which `Math.round` takes up to −20. With 0 before there is nothing
// to divide by, so the chip speaks of a new week.
test.each([
  [12_000, 10_000, "+20% к прошлой"],
  [7950, 10_000, "−20% к прошлой"],
  [10_000, 10_000, "на уровне прошлой"],
  [5000, 0, "новая неделя"],
])("a week of %d after one of %d reads «%s»", (weekSum, prevToDate, chip) => {
  expect(weekHtml(parseWeek({ weekSum, prevToDate }), "").markup).toContain(`>${chip}<`);
});

// The clock stands at 11:00 UTC, so 10:00 is 60 minutes ago and 10:30 is 30. A check at 12:00 lies
// ahead of the clock and reads as just now, not as a negative time.
test.each([
  [{ lastCheckAt: "1970-01-01T10:00:00Z" }, "tone-danger", "Последний чек — · 60 мин назад"],
  [{ lastCheckAt: "1970-01-01T10:30:00Z", lastCheckLocal: "13:30" }, "tone-warn", "Последний чек 13:30 · 30 мин назад"],
  [{ lastCheckAt: "1970-01-01T12:00:00Z", lastCheckLocal: "15:00" }, "", "Последний чек 15:00 · только что"],
  [{}, "", "Чеков пока нет"],
  [{ ended: true }, "tone-ended", "Смена завершена"],
])("a trainee's timer at %j", (item, tone, text) => {
  expect(parseMentees({ items: [item] }).map((mentee) => menteeTimerInfo(mentee, 11 * 3_600_000))).toEqual([
    { tone, text },
  ]);
});
