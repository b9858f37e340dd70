/*
 * Drives the mounted cabinet in a browser against an in-process server, so a press on the page
 * runs through the terms, the outbox and the server, and back to the screen. Most cases prepare
 * duels through the server's own calls, open the cabinet as one of the photographers and then poll
 * the page's text or the toasts. Where two people take part, the cabinet is mounted again for the
 * second login on the same server, which carries the state between them. Server switches refuse,
 * hold or drop replies to bring about faults and unusual answers. The last cases call the parsing
 * and target helpers directly, without a page.
 */
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { DuelCandidatesReply } from "../../../contracts/arena";
import type { ArenaPracticeReply } from "../../../contracts/portal-duels";
import { sleep } from "../../../lib/async";
import { globals } from "../../../lib/globals";
import { ANNA, MARYA, openArena, TIMUR } from "../../../server/arena/arena.fixture";
import { type InProcessServer, startInProcess, TEST_DATE } from "../../../server/in-process";
import { mountCabinet } from "../cabinet.fixture";
import { drainOutbox, press, textOf } from "../checks/checks.fixture";
import { type Centre, parseCentre, targetCheck } from "./centre";

const CHALLENGE = { method: "POST", path: "/api/my/duels" };
const CALL_TIMUR = `[data-my-duel-create="${TIMUR}"]`;

/**
 * Polls, because paints follow replies. A one-off textOf with a plain expect is used only where
 * the page has already settled.
 */
const shown = (selector: string) => expect.poll(() => textOf(selector), { interval: 5, timeout: 20_000 });
/**
 * Fails the test with the selector's name rather than handing back null. The input type is only a
 * cast, and it is also used for selects and plain blocks.
 */
const field = (selector: string) => document.querySelector<HTMLInputElement>(selector) ?? expect.unreachable(selector);
const reread = () => globals.loadMyDuelCenter?.({ quiet: true });

/**
 * Waits for the person's own row in the list, which shows that the day has been read and painted.
 * The disclosure is then opened by attribute, so its contents are on show whether or not a live
 * match opened it.
 */
async function openDuels(login = "photographer", options: Parameters<typeof mountCabinet>[2] = {}) {
  const mounted = await mountCabinet("duels", login, options);
  await shown("#portalDuelsList").toContain("Это ты");
  document.querySelector("#portalDuelsPaid")?.setAttribute("open", "");
  return mounted;
}

/**
 * Waits for an enabled button, as controls are disabled while a command is open. It returns the
 * text of the terms as read before the answer is pressed, so a test can check what was agreed to.
 */
async function review(button: string, answer: "confirm" | "back" = "confirm"): Promise<string | undefined> {
  await vi.waitUntil(() => document.querySelector(`${button}:enabled`), { interval: 5 });
  press(button);
  const terms = await vi.waitUntil(() => textOf(".arena-review"), { interval: 5 });
  press(`.arena-review [value="${answer}"]`);
  return terms;
}

/**
 * Reads the server's view and not the page's. ofDay comes from the first saved day, and is 0 if
 * there is none.
 */
async function duelsOfAnna(server: InProcessServer) {
  const { duel, offlineArenaDays } = (await server.api("photographer").get<Centre>("/api/my/duels")).body;
  return { duel, ofDay: offlineArenaDays[0]?.duelCount ?? 0 };
}

test("a challenge is sent as reviewed, with the length and stake that outlived a refresh, and the rival starts it", async () => {
  const { server, toasts } = await openDuels();
  await userEvent.selectOptions(field("#portalDuelDuration"), "120");
  await userEvent.fill(field("#portalDuelStake"), "1 200");
  // The failed read takes the length selector off the page, so the later "120 минут" can only come
  // from the value kept outside the markup.
  const refusal = server.switches.refuse({ method: "GET", path: "/api/my/duels" }, 500);
  await reread();
  expect(textOf("#portalDuelsArena")).toContain("Зарубы не загрузились");
  refusal.off();
  press("[data-my-duel-retry]");

  // Going back must leave no request behind. The reread gives a wrongly sent one time to show up
  // before the count.
  await review(CALL_TIMUR, "back");
  await reread();
  expect(server.switches.requests(CHALLENGE)).toEqual([]);
  expect(await review(CALL_TIMUR)).toMatch(/Проверь денежный вызов.*Ты и Тимур.*120 минут.*1 200 ₽ с каждого/);
  await shown("[data-own-duel]").toContain("Твоё подтверждение принято");
  await expect.poll(() => toasts.at(-1)).toBe("Вызов отправлен");
  // The next colleague is not challenged for the same by mistake.
  expect(field("#portalDuelStake").value).toBe("500");

  // The second login is the challenged rival, on the same server, so the challenge just sent is
  // waiting there.
  await openDuels("photographer2", { server });
  expect(textOf("#portalDuelsSummary")).toContain("Ждут твоего ответа: 1");
  expect(await review("[data-my-duel-confirm]")).toMatch(/120 минут.*1 200 ₽ с каждого/);
  // Two stakes of 1 200 make the bank of 2 400.
  await shown("[data-own-duel]").toMatch(/Заруба идёт.*В банке зарубы ?2 400 ₽/);
  expect((await duelsOfAnna(server)).duel).toMatchObject({ status: "active", durationMinutes: 120, stakeAmount: 1200 });
});

test("whoever agrees to a challenge that has lapsed meanwhile reads so, and has nothing left to send", async () => {
  const { server, post } = openArena();
  const call = async (opponentEmployeeId: string) =>
    (await post("photographer", "/api/my/duels", { date: TEST_DATE, opponentEmployeeId, stakeAmount: 700 })).body;
  // One person calls two rivals. The approval further down concerns the second duel, which is what
  // makes this first challenge lapse.
  await call(TIMUR);
  const { id } = await call(MARYA);
  const { toasts } = await openDuels("photographer2", { server });
  // Happens after the rival's page was painted, so the button is still there and the answer is
  // built on a state the server has left behind.
  expect((await post("manager", `/api/work-day/duels/${id}/action`, { action: "approve" })).status).toBe(200);
  await review("[data-my-duel-confirm]");
  await expect.poll(() => toasts.at(-1)).toBe("Вызов уже не действует");
  // The refused answer must be discarded from the outbox too, or it would stay there with nothing
  // for the person to do about it.
  await expect.poll(() => globalThis.TarkelPWA?.queuedEntries()).toEqual([]);
});

test.each(["no network", "a lost reply"])(
  "with %s a challenge is offered no second time and arrives once",
  async (fault) => {
    const { server, setOnline } = await openDuels();
    const before = await duelsOfAnna(server);
    // The two faults differ in what the server knows: offline, the request never reaches it; with
    // a dropped reply it has acted, but the page cannot tell.
    if (fault === "no network") setOnline(false);
    else server.switches.dropReply(CHALLENGE);
    await review(CALL_TIMUR);
    await expect.poll(() => field("#portalDuelsWaiting").hidden).toBe(false);
    // No challenge button may be enabled for any colleague while one challenge is still undecided.
    expect(document.querySelector("[data-my-duel-create]:enabled")).toBeNull();

    server.switches.heal();
    // Mounting again stands for the page being opened anew: the command has to survive in the
    // outbox and not in the page's memory.
    const reopened = await mountCabinet("duels", "photographer", { server });
    reopened.setOnline(true);
    await drainOutbox();
    await shown("[data-own-duel]").toContain("Ожидает подтверждения");
    // Compared with the count taken beforehand, exactly one more. A resend after the lost reply
    // must not create a second duel.
    expect((await duelsOfAnna(server)).ofDay).toBe(before.ofDay + 1);
  },
);

test("a challenge that the server refuses says why, and another colleague can be called", async () => {
  const { server, pair } = openArena();
  const { toasts } = await openDuels("photographer", { server });
  // The rival is paired only after the page is open, so the screen still offers a challenge that
  // the server will refuse.
  await pair(TIMUR, "104");
  await review(CALL_TIMUR);
  await shown(`#portalDuelsList [data-key="${TIMUR}"]`).toContain("Уже в зарубе");
  expect(toasts.at(-1)).toContain("Тимур");
  // Passes only if the refused command no longer holds the buttons shut.
  await review(`[data-my-duel-create="${MARYA}"]`);
  await shown("[data-own-duel]").toContain("Марья");
});

test("a stake that is no whole sum within the limit opens no review; a saved one is the next challenge's", async () => {
  const { toasts } = await openDuels();
  // Empty, zero, a fraction, one above the limit, and a letter among digits.
  for (const text of ["", "0", "12,5", "1000001", "5о0"]) {
    await userEvent.fill(field("#portalDuelStake"), text);
    press(CALL_TIMUR);
    // splice empties the list on each poll, so every round must produce its own toast and cannot
    // pass on the previous one.
    await expect.poll(() => toasts.splice(0)).toEqual(["Укажи целую сумму ставки от 1 до 1 000 000 ₽"]);
  }
  press("#portalDuelStakeSave");
  await shown("#portalDuelStatus").toBe("Укажи целую сумму ставки в рублях");
  // The leading zero goes in to show that the number is saved and not the typed text: the field
  // reads "900" after the reread.
  await userEvent.fill(field("#portalDuelStake"), "0900");
  press("#portalDuelStakeSave");
  await shown("#portalDuelStatus").toBe("Ставка сохранена ✓");
  await reread();
  expect(field("#portalDuelStake").value).toBe("900");
});

test("a stake that is typed while another is being saved is the next challenge's", async () => {
  const { server, toasts } = await openDuels();
  // The save is stopped on its way. Waiting for held.hit makes sure that it left with 900 before
  // 500 is typed.
  const held = server.switches.hold({ method: "POST", path: "/api/my/duel-preference" });
  await userEvent.fill(field("#portalDuelStake"), "900");
  press("#portalDuelStakeSave");
  await held.hit;
  await userEvent.fill(field("#portalDuelStake"), "500");
  server.switches.heal();
  await expect.poll(() => toasts.at(-1)).toMatch(/^Ставка для следующих заруб: 900/);
  // The finished save must neither overwrite the newer text nor mark it as saved, hence the empty
  // status.
  expect([field("#portalDuelStake").value, textOf("#portalDuelStatus")]).toEqual(["500", ""]);
});

test("a colleague's challenge that the server lets somebody approve is approved after its review", async () => {
  const { server, post } = openArena();
  await post("photographer2", "/api/my/duels", { date: TEST_DATE, opponentEmployeeId: MARYA, stakeAmount: 700 });
  const { body } = await server.api("photographer2").get<Centre>("/api/my/duels");
  const moderationDuels = [{ ...body.duel, canApprove: true }];
  const own = (await server.api("photographer").get("/api/my/duels")).body;
  // Given status 200 and a body, the switch serves a made-up answer. The own centre is kept whole
  // and only moderationDuels is replaced, with canApprove set.
  server.switches.refuse({ method: "GET", path: "/api/my/duels" }, 200, { ...own, moderationDuels });
  const { toasts } = await openDuels("photographer", { server });
  expect(await review("[data-my-duel-approve]")).toContain("Одобрение руководителя может сразу запустить матч");
  await expect.poll(() => toasts.at(-1)).toContain("когда согласятся оба участника");
});

test("a lost duel shows the own pay less the stake, and its result is counted as seen once", async () => {
  const { server, pair, act } = openArena();
  await act(await pair(ANNA, TIMUR), "finish", { reason: "конец смены" });
  await openDuels("photographer2", { server });
  const { duel } = (await server.api("photographer2").get<Centre>("/api/my/duels")).body;
  // The second participant is the one logged in, and 500 is the stake of the pair. A salary of 3
  // 000, for example, has to show as 2 500.
  const pay = (duel?.participants[1]?.salary ?? 0) - 500;
  // Everything but digits is stripped, so spacing and the currency sign do not matter.
  expect(textOf('[data-key="payoff"] dd')?.replace(/\D/g, "")).toBe(String(pay));
  expect(textOf("[data-own-duel]")).toMatch(/ТВОЯ СТОРОНА.*ПОБЕДИТЕЛЬ.*ПОРАЖЕНИЕ/);
  field("[data-arena-result-view]").scrollIntoView();
  // Practice, the opened disclosure, the result.
  await expect.poll(() => server.switches.requests({ path: "/api/my/arena-events" })).toHaveLength(3);
});

test("a tie asks for no further checks: a manager decides it", async () => {
  const { server, check, pair, wait } = openArena();
  await pair(ANNA, TIMUR, { stakeAmount: 500, durationMinutes: 30 });
  // Equal sums on both sides, and then 31 minutes pass on a 30-minute duel: the window is over and
  // the takings are level.
  for (const employee of [ANNA, TIMUR]) check(employee, 300);
  wait(31);
  await openDuels("photographer", { server });
  expect(textOf("[data-own-duel]")).toMatch(/Ничья.*победителя выберет руководитель/);
  expect(textOf("[data-own-duel]")).not.toMatch(/Заруба идёт|Ориентир/);
});

test("a practice is offered, accepted and fixed, each after its review", async () => {
  const { server, check, wait } = openArena();
  await openDuels("photographer", { server });
  expect(await review(`[data-practice-create="${TIMUR}"]`)).toContain("0 ₽ · без резерва и удержаний");
  await shown("#portalArenaPractice").toContain("Отменить приглашение");

  await openDuels("photographer2", { server });
  await review('[data-practice-action="accept"]');
  await shown("#portalArenaPractice").toMatch(/Матч идёт.*\d\d:\d\d–\d\d:\d\d · время города/);
  // Falls inside the match window, before the clock moves 31 minutes on, so it counts as the one
  // check in the result.
  check(TIMUR, 300);
  wait(31);
  press("[data-practice-refresh]");
  await review('[data-practice-action="finish"]');
  await shown("#portalArenaPractice").toMatch(/Победа в тренировке У тебя 1 чек за 30 минут.*Ещё 30 минут/);
});

// With one lost reply the person is told of success; with two, of a connection failure. The
// invitation is on the server in both cases, so the block shows it and only one may be pending.
test.each([
  [1, "Приглашение отправлено"],
  [2, "Нет сети — проверь подключение и повтори"],
])("an invitation whose answer was lost %i times stands once, and the block shows it", async (times, told) => {
  const { server, toasts } = await openDuels();
  server.switches.dropReply({ method: "POST", path: "/api/my/arena-practice", times });
  await review(`[data-practice-create="${TIMUR}"]`);
  await shown("#portalArenaPractice").toContain("Отменить приглашение");
  expect(toasts.at(-1)).toBe(told);
  const { pending } = (await server.api("photographer2").get<ArenaPracticeReply>("/api/my/arena-practice")).body;
  expect(pending).toHaveLength(1);
});

test("a preview offers no challenge, saves no stake and tells the funnel nothing", async () => {
  const { server, toasts } = await openDuels("manager", { as: ANNA });
  press("#portalDuelStakeSave");
  expect(toasts).toEqual(["Просмотр как фотограф — запись недоступна"]);
  expect(textOf("#portalArenaPractice")).toBe("Личная тренировка доступна фотографу в своём кабинете.");
  // On the duels tab no challenge button may exist at all; elsewhere on the page one may exist,
  // but not enabled.
  expect(document.querySelector("#portalDuelsView [data-my-duel-create], [data-my-duel-create]:enabled")).toBeNull();
  await reread();
  // The filter names the POST, so the assertion concerns recorded views and nothing that is merely
  // read.
  expect(server.switches.requests({ method: "POST", path: "/api/my/arena-events" })).toEqual([]);
});

test("the city's duel is shown to its photographers, who cannot confirm it", async () => {
  const { server, post } = openArena();
  const terms = { metric: "revenue_per_exit", stakeMode: "fixed", stakeAmount: 1000, duelMode: "day" };
  const cities = { challengerCity: "severogorsk", opponentCity: "zarechye", activateDirect: true };
  // The setup is checked for an error first. Otherwise a refused city duel would fail later, as a
  // puzzling text mismatch.
  expect((await post("owner", "/api/work-day/city-duels", { ...terms, ...cities })).body.error).toBeUndefined();
  await openDuels("photographer", { server });
  expect(textOf('[aria-label="Командная заруба городов"]')).toMatch(/Сбор на выход.*Северогорск.*Заречье.*впереди на/);
  expect(document.querySelector("[data-my-city-duel-confirm]")).toBeNull();
});

test("a city that counts in tenge shows no roubles", async () => {
  const { server } = openArena();
  const { items } = (
    await server.api("regional2").get<DuelCandidatesReply>("/api/work-day/duels/participants?scope=network")
  ).body;
  const code = "aksai";
  await openDuels("regional2", { server, city: code, as: items.find((person) => person.city === code)?.employee_id });
  // Anchored at both ends and built from classes that exclude the rouble sign, so a single rouble
  // anywhere in the view fails it.
  expect(textOf("#portalDuelsView")).toMatch(/^[^₽]*Ставка, ₸[^₽]*\d ₸[^₽]*$/);
});

test("the profile challenges with its own stake and chosen rival, and then tells how the duel stands", async () => {
  const { toasts } = await mountCabinet("profile");
  await shown("#profileDuelActions").toContain("Тимур");
  // No rival is chosen yet, so the button must answer with the refusal and open no terms.
  press("#profileDuelActions button");
  await expect.poll(() => toasts).toEqual(["Выбери соперника"]);
  await userEvent.selectOptions(field("#profileDuelOpponent"), TIMUR);
  await userEvent.fill(field("#profileDuelStake"), "350");
  expect(await review("#profileDuelActions button")).toMatch(/Ты и Тимур.*30 минут.*350 ₽ с каждого/);
  await shown("#profileDuelState").toMatch(/Против Тимур.*ждёт подтверждения/);
  // The others can still be challenged.
  await shown("#profileDuelActions").toMatch(/^Соперник(?!.*Тимур).+Вызвать$/);
});

test("the tower is read once a minute, keeps its own scope, and falls back to the city's where the network has none", async () => {
  const TOWER = { path: "/api/my/duels/tower" };
  const { server } = await mountCabinet("top");
  const chosen = () => shown('[data-duel-tower-scope][aria-pressed="true"]');
  // On the podium nobody is named once more above it.
  await shown("#portalDuelTower .tower-podium").toContain("Анна Ветрова");
  expect(document.querySelector(".tower-pinned")).toBeNull();
  press('[data-duel-tower-scope="network"]');
  await shown("#portalDuelTower").toContain("Приморск");
  // Asks for the city quietly while the network is chosen: the person's choice has to win over the
  // scope in the call.
  await globals.loadMyDuelTower?.({ scope: "city", quiet: true });
  await chosen().toBe("Вся сеть");
  // The first read and the switch to the network make two. The quiet call inside the same minute
  // must add none.
  expect(server.switches.requests(TOWER)).toHaveLength(2);

  // Limited to one refusal, so the network's read gets the 404 and the city's read that follows is
  // answered.
  server.switches.refuse({ ...TOWER, times: 1 }, 404);
  // At once it would be the second half of a double click.
  await sleep(400);
  press('[data-duel-tower-scope="network"]');
  await chosen().toBe("Город");
  expect(field('[data-duel-tower-scope="network"]').disabled).toBe(true);
});

// Each row gives a title, extra cities, what the card must show and what it must not. With two
// cities the unknown takings become a dash and nobody leads. With a third at 700, the known one is
// set against 900 and the unknown one is left out.
test.each([
  ["leads", [], /900 ₽.*Аксай.*—/, /впереди|равный/],
  ["is the strongest of several", [{ name: "Кедровск", revenue: 700 }], /900 ₽.*Кедровск.*Глинка впереди/, /Аксай/],
])("no city %s whose takings are not known", async (_, others, shows, hides) => {
  const server = startInProcess();
  const { body } = await server.api("photographer").get("/api/my/duels");
  const participants = [{ name: "Глинка", city: "severogorsk", revenue: 900 }, { name: "Аксай" }, ...others];
  const cityDuel = { id: 1, status: "active", participants };
  server.switches.refuse({ method: "GET", path: "/api/my/duels" }, 200, { ...body, cityDuel });
  await openDuels("photographer", { server });
  const card = textOf('[aria-label="Командная заруба городов"]');
  expect(card).toMatch(shows);
  expect(card).not.toMatch(hides);
});

// Compares the goal with three more checks on each side. Behind, 3 × 834 lifts 2000 to 4502, just
// past the 4500 the rival reaches with three at 500; 833 would give 4499. Level, 3 × 501 gives
// 4503 against 4500. Ahead, the expected figure equals the own average of 700.
test.each([
  ["behind", 2000, 834],
  ["level", 3000, 501],
  ["ahead", 4000, 700],
])("the check to aim for when %s", (_standing, revenue, target) => {
  expect(targetCheck({ revenue, averageCheck: 700 }, { revenue: 3000, averageCheck: 500 })).toBe(target);
});

test("after a duel that was called off everybody can be challenged again, whatever the lists still say", () => {
  const todayShifts = { items: [{ employee_id: 1 }, { employee_id: 2, full_name: "Ия", status: "BUSY" }] };
  const reply = { ok: true, date: "2026-07-16", todayShifts };
  const self = { employeeId: "1", city: "a" };
  // One "l", a capital and a trailing space are deliberate here: the status has to be recognised
  // despite spelling, case and padding.
  const called = { id: 9, status: "Canceled " };
  expect(parseCentre(reply, self)).toMatchObject({ todayShifts: [{}, { busy: true }], eligibleOpponents: [] });
  const { duel, eligibleOpponents } = parseCentre({ ...reply, duel: called }, self);
  // Once the duel is called off it is dropped, and the shift marked BUSY becomes an eligible
  // rival. The person's own shift, id 1, is not offered.
  expect([duel, eligibleOpponents]).toMatchObject([null, [{ employeeId: "2", name: "Ия", busy: false }]]);
});
