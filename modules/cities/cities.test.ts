/*
 * Drives the settings' city list in a browser against an in-process server and compares what the
 * page shows with what the server stores. `openCities` mounts the screen, loads the list and
 * returns `stored`, which asks the server directly and so bypasses the page. The server's switches
 * hold, drop or count requests, which lets a test fix the order of two events that would otherwise
 * race. Most expectations poll, since saving and redrawing end some time after the input. The
 * tests of progress, help and connection parsing call plain functions and need no screen.
 */
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { AdminCitiesReply, AdminCity, ProvisionStage } from "../../contracts/cities";
import { sleep } from "../../lib/async";
import { globals } from "../../lib/globals";
import { startInProcess } from "../../server/in-process";
import { mountScreen } from "../../tests/support/mount-screen";
import { find, textOf } from "../../tests/support/on-page";
import { cityCreateFriendlyError, cityCreateLocalHelp } from "./help";
import { cityCreateIssueHelp, cityCreateProgressStats, cityCreateRetryLabel, stagesHtml } from "./progress";
import { parseConnection } from "./record";

/**
 * Looks the element up anew on each call, since a repaint may have replaced it. Without a selector
 * it gives the row itself.
 */
const row = (id: number, selector = "") => find<HTMLInputElement>(`.city-row[data-id="${id}"] ${selector}`);

/**
 * Each call gets a fresh server unless one is passed in, which a test does to prepare data first
 * or to sign in again as someone else.
 */
async function openCities(login = "owner", server = startInProcess()) {
  const mounted = await mountScreen("settings", login, { server });
  await globals.loadAdminCities();
  // The tab has to be open, because the poll reads only while the list is rendered.
  find("#citiesTabBtn").click();
  // Asks as the owner whatever the login of the screen, so it also works for an observer. The cast
  // hides that an unknown id gives undefined.
  const stored = async (id: number) =>
    (await server.api("owner").get<AdminCitiesReply>("/api/cities?all=1")).body.cities.find(
      (city) => city.id === String(id),
    ) as AdminCity;
  return { ...mounted, server, stored };
}

test("a share whose reply is lost is applied once and shown once confirmed", async () => {
  const { server, stored } = await openCities();
  const lost = server.switches.dropReply({ method: "PATCH", path: "/api/cities/1" });
  // Only the first reply is lost. The switch goes off as soon as it is hit, so that a repeated
  // request gets its answer.
  void lost.hit.then(lost.off);
  await userEvent.fill(row(1, ".city-admin-input"), "12,5");
  // Filling alone does not finish the edit; the change event stands for leaving the field.
  row(1, ".city-admin-input").dispatchEvent(new Event("change", { bubbles: true }));
  // The comma is read as a decimal point and the percent is stored as a fraction: "12,5" becomes
  // 12.5 / 100 = 0.125.
  await expect.poll(async () => (await stored(1)).admin_pct).toBe(0.125);
  const writes = () => server.switches.requests({ method: "PATCH", path: "/api/cities/1" }).length;
  await expect.poll(() => row(1, ".city-admin-input").value).toBe("12,5");
  // The first request and one repeat at most. More would mean that the page keeps sending a share
  // the server already has.
  expect(writes()).toBeLessThanOrEqual(2);
});

test("a city that is being connected is followed over a time without a network", async () => {
  // Only intervals are faked, so the test turns the poll by hand while sleeps and promises run in
  // real time. It must come before mounting, which starts the interval.
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  const server = startInProcess();
  const lesnoy = { code: "lesnoy", title: "Лесной", timezone: "", country_code: "RU", team: [] };
  await server.api("owner").post("/api/cities", lesnoy);
  const { setOnline } = await openCities("owner", server);
  const card = () => find("#cityList .city-row:last-child").textContent;
  await expect.poll(card).toContain("создаём чаты и подключения");
  setOnline(false);
  // Three polls go by offline. Each may lose its read, and none may end the following.
  for (const _look of [1, 2, 3]) {
    vi.advanceTimersByTime(10_000);
    await sleep(50);
  }
  setOnline(true);
  // Ten minutes pass on the server, 600 000 ms, so that the connecting can finish. The page learns
  // of it only from the next tick of its own 10 s poll.
  server.switches.setClock(server.world.now() + 600_000);
  vi.advanceTimersByTime(10_000);
  await expect.poll(card, { timeout: 8000 }).toContain("готово");
});

// The city is named by its code here, not by the id its row carries, and the test does not load
// the list beforehand.
test("a notification of a city's automation opens the passport of that city", async () => {
  const { host } = await mountScreen("settings", "owner");
  expect(await host.reveal("settings", { kind: "city", id: "severogorsk" })).toBe(true);
  expect([find("#cityAutomationDialog").matches("[open]"), find("#cityAutomationTitle").textContent]).toEqual([
    true,
    "Автоматизация · Северогорск",
  ]);
});

test("a regional manager who is named but can't open the city gets access from its card, also before the first sign-in", async () => {
  const server = startInProcess();
  // The world's own object is changed in place below, so the page knows nothing of it until it
  // reads the list.
  const [city] = server.world.cities;
  if (!city) throw new Error("no city");
  const give = () => row(1, '[data-action="give-city-access"]');
  city.regionalTelegram = "manager2";
  await openCities("owner", server);
  await expect.poll(() => row(1).textContent).toContain("@manager2 получает долю, но не может открыть город.");
  give().click();
  await expect.poll(() => find("#accessDialog").matches("[open]")).toBe(true);
  expect(find("#accessPerson").textContent).toContain("@manager2");
  // Closed so that the second press starts from the card again.
  find("#accessDialog [data-dialog-dismiss]").click();

  // This login has no account. The card must still offer access and hand the login on, and the
  // answer then says that there is no account yet.
  city.regionalTelegram = "nobody";
  await globals.loadAdminCities();
  await expect.poll(() => give().dataset.login).toBe("nobody");
  give().click();
  await expect.poll(() => document.body.textContent).toContain("У @nobody ещё нет аккаунта.");
});

test("a refused share goes back to what the server has", async () => {
  const { toasts, stored } = await openCities();
  // Valid by itself, but together with the city's other shares it goes over 100%, so the refusal
  // comes from the server.
  await userEvent.fill(row(1, ".city-admin-input"), "99");
  row(1, ".city-admin-input").dispatchEvent(new Event("change", { bubbles: true }));
  await expect.poll(() => toasts.join()).toContain("не могут быть больше 100%");
  row(1, ".city-admin-input").blur();
  // Back to the stored 0.3, shown as 30.
  await expect.poll(() => row(1, ".city-admin-input").value).toBe("30");
  expect((await stored(1)).admin_pct).toBe(0.3);
  // A refusal must not block the field: the next valid share is saved as usual.
  await userEvent.fill(row(1, ".city-admin-input"), "45");
  row(1, ".city-admin-input").dispatchEvent(new Event("change", { bubbles: true }));
  await expect.poll(async () => (await stored(1)).admin_pct).toBe(0.45);
});

test("a share that is corrected while it is being saved does not go back to the first one meanwhile", async () => {
  const { server, toasts, stored } = await openCities();
  async function type(percent: string): Promise<void> {
    await userEvent.fill(row(1, ".city-admin-input"), percent);
    row(1, ".city-admin-input").blur();
  }
  // Two separate holds, for the first and the second request, so that each can be let go at its
  // own moment.
  const [first, second] = [1, 2].map((nth) => server.switches.hold({ method: "PATCH", path: "/api/cities/1", nth }));
  await type("35");
  // Waits until 35 is on its way. Typed any earlier, 36 could simply take its place and nothing
  // would overlap.
  await first?.hit;
  await type("36");
  first?.off();
  await expect.poll(() => toasts).toEqual(["Админ 35%"]);
  await second?.hit;
  // Something that must not happen can't be polled for. The pause gives a read after the first
  // write time to put 35 back, which `ended` prevents while a field is still being saved.
  await sleep(300);
  expect(row(1, ".city-admin-input").value).toBe("36");
  second?.off();
  await expect.poll(() => toasts.at(-1)).toBe("Админ 36%");
  expect([row(1, ".city-admin-input").value, (await stored(1)).admin_pct]).toEqual(["36", 0.36]);
});

test("a share goes over a colleague's change of another one, and over theirs only when the person says so", async () => {
  const { server, stored, setOnline } = await openCities();
  // The pair is always the admin's share, then the regional manager's.
  const shares = async () => (({ admin_pct, regional_pct }) => [admin_pct, regional_pct])(await stored(1));
  /** Typed without a network, while a colleague changes the city. */
  async function changeBeside(percent: string, theirs: object): Promise<void> {
    setOnline(false);
    await userEvent.fill(row(1, ".city-admin-input"), percent);
    row(1, ".city-admin-input").blur();
    // The write has to be in the queue before the colleague's change, or the order of the two
    // would be left to chance.
    await expect.poll(() => globalThis.TarkelPWA?.queuedEntries()).toHaveLength(1);
    await server.api("admin").send("PATCH", "/api/cities/1", theirs);
    setOnline(true);
  }
  // Different shares don't collide: the typed 25 and the colleague's 10 both end up stored,
  // without a question.
  await changeBeside("25", { regional_pct: 0.1 });
  await expect.poll(shares).toEqual([0.25, 0.1]);
  // The same share collides. The server keeps the colleague's 0.2 until the person confirms their
  // own 22.
  await changeBeside("22", { admin_pct: 0.2 });
  await expect.poll(() => textOf("#confirmDialog[open]")).toContain("Северогорск · Админ 20%");
  expect(await shares()).toEqual([0.2, 0.1]);
  // The list may be read while the question stands.
  await globals.loadAdminCities();
  // While the question is open the field shows the server's 20, not the 22 that waits for an
  // answer.
  expect(row(1, ".city-admin-input").value).toBe("20");
  find("#confirmOkBtn").click();
  await expect.poll(shares).toEqual([0.22, 0.1]);
  await expect.poll(() => row(1, ".city-admin-input").value).toBe("22");
});

test("of two windows that change one rent the second is told and keeps its values", async () => {
  const { server, toasts, stored } = await openCities();
  // The colleague saves with the current revision, which leaves the page holding an older one.
  const { rent_revision: revision } = await stored(2);
  const office_rent = { enabled: true, day: 3, amount: 50_000, address: "", deposit: 0, revision };
  // First, since the field saves itself soon after a key.
  await server.api("admin").send("PATCH", "/api/cities/2", { office_rent });
  await userEvent.fill(row(2, ".city-rent-amount"), "61000");
  await expect.poll(() => toasts.join()).toContain("Данные изменились в другой вкладке");
  await globals.loadAdminCities();
  // The list now brings 50 000, but a row with unsaved rent is kept as drawn, so the typed 61000
  // survives the read.
  expect(row(2, ".city-rent-amount").value).toBe("61000");
  // Having been told once, the person types again and this time goes over the colleague's amount.
  await userEvent.fill(row(2, ".city-rent-amount"), "62000");
  await expect.poll(async () => (await stored(2)).rent_amount).toBe(62_000);
  // The colleague's value beside the field goes with the answer, and the field is found by its label's text.
  await expect.poll(() => row(2, ".city-rent-status").textContent).toBe("Сохранено");
  await userEvent.fill(row(2, ".city-rent-amount"), "30.000");
  await expect.poll(() => row(2, ".city-rent-status").textContent).toBe("Сумма аренды должна быть больше 0");
  // The refused amount is still in its field, yet the status now names the day.
  await userEvent.fill(row(2, ".city-rent-day"), "32");
  await expect.poll(() => row(2, ".city-rent-status").textContent).toBe("Число оплаты — от 1 до 31");
});

// The list is not loaded again between the two amounts, so the second save depends on what the
// first one left in the page's data.
test("rent that was saved can be changed again at once", async () => {
  const { toasts, stored } = await openCities();
  for (const amount of [61_000, 62_000]) {
    await userEvent.fill(row(2, ".city-rent-amount"), String(amount));
    row(2, ".city-rent-amount").blur();
    await expect.poll(async () => (await stored(2)).rent_amount).toBe(amount);
    await expect.poll(() => row(2, ".city-rent-status").textContent).toBe("Сохранено");
  }
  // No toast at all: a second save with an outdated revision would have brought the one about
  // changed data.
  expect(toasts).toEqual([]);
});

test("with a network, a press ends in the words of its own action, and a colleague's share is asked about at once", async () => {
  const { server, toasts, stored } = await openCities();
  row(4, "[data-action=provision]").click();
  // Compared as a whole list, so a second, more general message beside the action's own would fail
  // the test.
  await expect.poll(() => toasts).toEqual(["Автоматизация запущена повторно"]);
  await server.api("admin").send("PATCH", "/api/cities/1", { admin_pct: 0.21 });
  await userEvent.fill(row(1, ".city-admin-input"), "22");
  row(1, ".city-admin-input").blur();
  await expect.poll(() => find("#confirmDialog").textContent).toContain("Северогорск · Админ 21%");
  find("#confirmOkBtn").click();
  await expect.poll(() => toasts.at(-1)).toBe("Админ 22%");
  // Two toasts for two actions: the question about the colleague's 21% is a dialog and adds none.
  expect([toasts.length, (await stored(1)).admin_pct]).toEqual([2, 0.22]);
});

test("the answer to one renaming leaves the field of the next city open", async () => {
  const { server, stored } = await openCities();
  // The reply is held, not the request, so the answer for city 3 comes only when the field of city
  // 2 is already open.
  const answer = server.switches.holdReply({ method: "PATCH", path: "/api/cities/3" });
  row(3, "[data-action=rename]").click();
  await userEvent.fill(row(3, "[data-city-rename] input"), "Заречный");
  row(3, "[data-action=save]").click();
  await answer.hit;
  row(2, "[data-action=rename]").click();
  await userEvent.fill(row(2, "[data-city-rename] input"), "Приморье");
  answer.off();
  await expect.poll(() => row(3).textContent).toContain("Заречный");
  // The late answer belongs to another id than the one being renamed, so neither the field nor its
  // text is touched.
  expect(row(2, "[data-city-rename] input").value).toBe("Приморье");
  row(2, "[data-action=save]").click();
  await expect.poll(async () => (await stored(2)).title).toBe("Приморье");
  // The field closes only with the answer to its own city's title.
  await expect.poll(() => document.querySelector("[data-city-rename]")).toBeNull();
});

test("a rename being typed survives the list's refresh", async () => {
  const { stored } = await openCities();
  row(3, "[data-action=rename]").click();
  await userEvent.fill(row(3, "[data-city-rename] input"), "Заречный");
  // The read repaints every row. The field stays because its city is still the one being renamed,
  // and the typed text must not fall back to the stored title.
  await globals.loadAdminCities();
  expect(row(3, "[data-city-rename] input").value).toBe("Заречный");
  row(3, "[data-action=save]").click();
  await expect.poll(async () => (await stored(3)).title).toBe("Заречный");
});

test("an observer changes nothing, and an administrator archives nothing", async () => {
  const { server } = await openCities("observer");
  // Counts inputs that can be used, since an observer may see the fields as long as they are
  // disabled.
  const enabled = () => document.querySelectorAll("#cityList input:enabled").length;
  expect([enabled(), document.querySelectorAll("[data-action=rename]").length]).toEqual([0, 0]);
  // Mounts again on the same server, so both logins look at the same cities.
  await openCities("admin", server);
  expect([enabled() > 0, document.querySelectorAll("[data-action=archive]").length]).toEqual([true, 0]);
});

/**
 * A stage with only what the statistics need; done and total matter for one that is running.
 */
const stage = (status: ProvisionStage["status"], done = 0, total = 0) =>
  ({ id: "", label: "Этап", detail: "", error: "", status, done, total }) as const;

test("progress, countdown and errors read as people need them", () => {
  const stages = [...Array(3).fill(stage("ready")), stage("running", 5, 10), ...Array(5).fill(stage("waiting"))];
  // A running stage counts by its part: three ready and 5 of 10 make 3.5 of 9 stages, 38.9%,
  // rounded to 39.
  expect(cityCreateProgressStats(stages)).toMatchObject({ percent: 39, ready: 3, total: 9 });
  expect(cityCreateProgressStats([], "ready")).toMatchObject({ percent: 100, current: "Ставим город в очередь" });
  // Now is set to 0, so the date made from N seconds lies exactly N seconds ahead. 3660 s gives 1
  // h 1 min, and 90 000 s gives 1 day 1 h.
  const inSeconds = (seconds: number) => cityCreateRetryLabel(new Date(seconds * 1000).toISOString(), 0);
  expect([45, 120, 3660, 90_000].map(inSeconds)).toEqual([
    "Повтор через 45 сек",
    "Повтор через 2 мин 0 сек",
    "Повтор через 1 ч 1 мин",
    "Повтор через 1 д 1 ч",
  ]);
  expect(cityCreateFriendlyError("FloodWait 35 s")).toContain("через 35 сек.");
  expect(cityCreateLocalHelp("BOT_GROUPS_BLOCKED").kind).toBe("telegram_bot_settings");
});

// The same error reads differently by status: under "retry_wait" the city goes on by itself, under
// "paused" or "error" it does not, and while it is provisioning without an error there is no help
// at all.
test.each([
  ["retry_wait", "", "Telegram включил временную паузу", true],
  ["retry_wait", "urlopen timed out", "Внешний сервис временно недоступен", true],
  ["retry_wait", "session_revoked", "Telegram-сессия отключена", true],
  ["retry_wait", "Диск переполнен", "Этап повторится автоматически", true],
  ["paused", "urlopen timed out", "Внешний сервис временно недоступен", false],
  ["error", "Диск переполнен", "Нужна проверка этапа", false],
  ["provisioning", "", undefined, undefined],
])("a city in %s after «%s» says why, and whether it goes on by itself", (status, lastError, title, autoRetry) => {
  const stages = [{ id: "telegram_bots", status, error: lastError }];
  const { automation, provision } = parseConnection({ provision: { status }, automation: { lastError, stages } });
  const help = cityCreateIssueHelp(automation, provision);
  expect([help?.title, help?.autoRetry]).toEqual([title, autoRetry]);
  const told = `${help?.summary} ${stagesHtml(automation.stages, help)}`;
  // Where nothing is repeated by itself, neither the summary nor the stages may promise it. The
  // row without help passes here too, as its summary is undefined.
  if (!autoRetry) expect(told).not.toContain("автоматически");
});

test("what only the run or only the queue says of a city is known of both, and older names of the VK chat are read", () => {
  // Both sides give a queue position, and each keeps its own in the result: 2 for the run. The
  // size and the blocking city come from the queue, since the run has no size and its blockedBy is
  // null.
  const { automation, provision } = parseConnection({
    provision: { status: "pending", nextAttemptAt: "2026-07-16T12:00:00Z", queuePosition: 2, blockedBy: null },
    automation: { queuePosition: 3, queueSize: 4, blockedBy: "Кедровск", vk: { peerIds: [1, 2], teamReady: true } },
  });
  expect(provision).toMatchObject({ queuePosition: 2, queueSize: 4, blockedBy: "Кедровск" });
  // The other way round, the time of the next attempt is known only to the run. Several peer ids
  // are joined into one text, "1, 2".
  expect(automation).toMatchObject({
    nextAttemptAt: "2026-07-16T12:00:00Z",
    vk: { peerId: "1, 2", teamActualReady: true },
  });
});

test("a share that was typed while the server refuses another one is saved", async () => {
  const { server, stored } = await openCities();
  // Holds only the first request, the one to be refused, so that the second share is typed while
  // the first is still unanswered.
  const slow = server.switches.hold({ method: "PATCH", path: "/api/cities/1", nth: 1 });
  await userEvent.fill(row(1, ".city-admin-input"), "99");
  row(1, ".city-admin-input").blur();
  await slow.hit;
  await userEvent.fill(row(1, ".city-regional-input"), "7");
  row(1, ".city-regional-input").blur();
  // Both writes wait now, the refused one ahead. Its refusal must neither stop the one behind it
  // nor take the 7 out of its field.
  await expect.poll(async () => (await globalThis.TarkelPWA?.queuedEntries())?.length).toBe(2);
  slow.off();
  await expect.poll(async () => (await stored(1)).regional_pct, { timeout: 10_000 }).toBe(0.07);
  await expect.poll(() => row(1, ".city-regional-input").value).toBe("7");
});

test("a share that is typed over a refused one stays when the refusal comes, and only an untouched one goes back", async () => {
  const { server, stored, toasts } = await openCities();
  const field = () => row(1, ".city-admin-input");
  async function typeOverRefused(next: string): Promise<void> {
    const slow = server.switches.hold({ method: "PATCH", path: "/api/cities/1" });
    // Emptied in place, since the screen writes to this same array. Otherwise the second round
    // would find the refusal of the first and go on too early.
    toasts.length = 0;
    await userEvent.fill(field(), "99");
    field().blur();
    await slow.hit;
    await userEvent.fill(field(), next);
    slow.off();
    await expect.poll(() => toasts.join()).toContain("не могут быть больше 100%");
    // Time for the refusal to restore the field, if it wrongly did so.
    await sleep(100);
    expect(field().value).toBe(next);
    field().blur();
  }
  await typeOverRefused("45");
  await expect.poll(async () => (await stored(1)).admin_pct).toBe(0.45);
  // Now the refused 99 is typed again over itself. After leaving the field it shows 45, the share
  // that the first round stored.
  await typeOverRefused("99");
  expect(field().value).toBe("45");
});
