/*
 * Mounts the home screen in a real browser page against an in-process server and checks what the
 * board paints and where its buttons lead. Most tests follow one path: change the server or the
 * clock, reload, then read the text back from the page. Expected sums are usually taken from the
 * server's own replies, so that screen and server are held to each other. What arrives by a read
 * of its own is polled for, while what a finished reload must already have painted is asserted at
 * once. The last table needs no screen: it calls the ranking function directly.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import type { MyDayReply, MyDayTeamRow } from "../../../contracts/home";
import type { WorkDayReply } from "../../../contracts/workday-api";
import { globals } from "../../../lib/globals";
import { startInProcess, TEST_DATE } from "../../../server/in-process";
import { dayOf } from "../../../server/workday/days";
import { mountScreen } from "../../../tests/support/mount-screen";
import { startClock } from "../../../tests/support/running-clock";
import { DASHBOARD_READ, find, findAll, MY_DAY_READ, pickDate, textOf, written } from "../home.fixture";
import { standingsOf } from "./on-shift";

const YESTERDAY = "2026-07-15";
/**
 * City codes in document order, so that two readings compared with each other show whether a card
 * has moved.
 */
const cardCities = () => findAll(".homeb-card").map(({ dataset }) => dataset.homebCity);

test("the hero shows the workday's figures and follows a check; an unchanged tick touches nothing", async () => {
  const { server, reload } = await mountScreen("home", "manager");
  // The check comes before the reload and the work-day read after it, so both the board and the
  // expected figures include the 700.
  server.switches.deliverCheck({ employee: "Анна Ветрова", amount: 700 });
  expect(await reload()).toBe(true);
  const { finance } = (
    await server.api("manager").get<WorkDayReply>(`/api/work-day?city=severogorsk&date=${TEST_DATE}`)
  ).body;
  expect(textOf(".homeb-takings")).toBe(written(finance.oborot));
  expect(textOf(".homeb-tiles")).toContain(
    `Чистыми ${written(finance.net)} Выходов 9 К отправке ${written(finance.transfer)}`,
  );
  expect(textOf(".homeb-card")).toContain(`9 вых · отправка ${written(finance.transfer)}`);
  expect(server.switches.requests({ path: "/api/live-board" })).toEqual([]);

  // The memes and the pace arrive by reads of their own.
  await expect.poll(() => findAll(".meme").length).toBe(2);
  await expect.poll(() => textOf("#homebCashPace")).toContain(written(finance.oborot));
  // A frame is let through so that a measurement of the on-shift panel, which the board puts off
  // to the next frame, is not recorded as a touch.
  await new Promise(requestAnimationFrame);
  const touches: MutationRecord[] = [];
  const observer = new MutationObserver((records) => touches.push(...records));
  // The observers are set on the containers of the board's parts and on the bar, with attributes
  // and text included: even rewriting an attribute with the same value would leave a record.
  for (const part of findAll(".home-bar, #homebHero, .homeb-panels, #homebCitiesCards"))
    observer.observe(part, { subtree: true, childList: true, attributes: true, characterData: true });
  // Nothing has changed on the server since the last reload, so every record from here on is a
  // needless write to the page.
  await reload();
  // The frame gives late painting its chance and lets the records be delivered. Disconnecting at
  // once would throw away those still queued.
  await new Promise(requestAnimationFrame);
  observer.disconnect();
  // A photo marks itself when it has loaded or failed, and a meme when it starts to play.
  const isPicture = (target: Node) => target instanceof HTMLImageElement || target instanceof HTMLVideoElement;
  expect(touches.filter(({ target }) => !isPicture(target))).toEqual([]);
});

test("the hero's percentage leaves out a city that has no plan", async () => {
  const server = startInProcess();
  // Only the first city keeps its plan. The others still have their takings, which must not be set
  // against a plan they have no part in.
  const [first, ...others] = server.world.cities.map((city) => dayOf(city, TEST_DATE));
  for (const day of others) day.plan = 0;
  await mountScreen("home", "owner", { server });
  const { finance, day } = (
    await server.api("owner").get<WorkDayReply>(`/api/work-day?city=${first?.city.code}&date=${TEST_DATE}`)
  ).body;
  // The expected share uses the first city's takings and plan alone. Adding the takings of the
  // cities without a plan would raise it.
  expect(textOf(".homeb-percent")).toBe(`${Math.round((finance.oborot / day.plan) * 100)}%`);
});

test("every sum wears its own currency whichever city is current, and live figures move no card", async () => {
  const { server, reload } = await mountScreen("home", "owner", { city: "aksai" });
  const order = cardCities();
  // Joins the last character of each matched text, so that "₽₸" means two sums, the first ending
  // in roubles and the second in tenge.
  const signs = (selector: string) =>
    findAll(selector)
      .map(({ textContent }) => textContent.at(-1))
      .join("");
  expect([signs(".homeb-takings, .homeb-other"), signs(".homeb-card .figure"), signs("#homebRace .amount")]).toEqual([
    "₽₸",
    "₽₽₽₽₸",
    "₽₽₽₽₸",
  ]);
  // Places are counted within a currency: four cities take 1 to 4, and the fifth, in the other
  // currency, starts again at 1.
  expect(
    findAll("#homebRace .homeb-place")
      .map(({ textContent }) => textContent)
      .join(""),
  ).toBe("12341");

  // A precondition: were this city's card first already, the check below could not tell a card
  // that stays from one that follows the race.
  expect(order[0]).not.toBe("severogorsk");
  server.switches.deliverCheck({ employee: "Анна Ветрова", amount: 30_000 });
  await reload();
  // The same check moves the city to the top of the race and leaves the cards in the order read
  // before it.
  expect([find(".homeb-race-row").dataset.homebCity, cardCities()]).toEqual(["severogorsk", order]);
});

test("a picked date waits for its own replies, is not called live, and is the day that a card opens", async () => {
  const { server, host } = await mountScreen("home", "owner");
  // Both reads are held before the date is picked. Otherwise their replies could arrive before the
  // waiting state is looked at.
  const slow = [DASHBOARD_READ, MY_DAY_READ].map(server.switches.hold);
  pickDate(YESTERDAY);
  expect(textOf("#homebHero")).toBe("Загружаю данные дня…");
  // While the replies are out, no card, race row or alert of the former day may be left to press,
  // since it would open a city under the wrong date.
  expect(findAll("[data-homeb-city], [data-homeb-alerts-toggle]")).toEqual([]);
  for (const held of slow) held.off();

  await expect.poll(() => findAll(".homeb-takings").length).toBe(1);
  // The marks hold the bare date and nothing else, which also proves that the live mark is absent.
  expect([textOf("#homeDateTitle"), textOf(".homeb-marks")]).toEqual(["Ср, 15 июля", "15 июля"]);
  find('.homeb-card[data-homeb-city="aksai"]').click();
  await expect.poll(() => host.state).toMatchObject({ route: "today", summaryCity: "aksai", date: YESTERDAY });
});

// Both rows use one instant, 06:30 at +03:00. In the city further east the working day has already
// turned, so its card opens 1 January; in the western one it is still the night of 31 December.
// The current city is the other one each time, so its date cannot be borrowed unnoticed.
test.each([
  ["the new year's first morning further east", "2027-01-01T06:30:00+03:00", "severogorsk", "kedrovsk", "2027-01-01"],
  ["the old year's last night further west", "2027-01-01T06:30:00+03:00", "kedrovsk", "severogorsk", "2026-12-31"],
])("a card opens %s", async (_day, moment, city, next, date) => {
  // The clock is set first, because the server takes its own moment from Date.now() on the next
  // line.
  startClock(Date.parse(moment));
  const { host } = await mountScreen("home", "owner", { server: startInProcess({ now: Date.now() }), city });
  find(`.homeb-card[data-homeb-city="${next}"]`).click();
  await expect.poll(() => host.state).toMatchObject({ route: "today", summaryCity: next, date });
});

/**
 * Opens the home screen and adds a reload at a given moment. The page's clock and the server's are
 * moved together before the reload; with only one moved, the two could disagree about which day is
 * running.
 */
async function openHomeIn(login: string) {
  const { server, reload } = await mountScreen("home", login);
  async function reloadAt(moment: string): Promise<void> {
    vi.setSystemTime(moment);
    server.switches.setClock(moment);
    await reload();
  }
  return { server, reload, reloadAt };
}

test("in the morning a city further east is already a day ahead, and its card says so", async () => {
  const { reloadAt } = await openHomeIn("owner");
  // At 07:30 one city is still in the working day of the 16th and the other is in the 17th. The
  // closing anchors matter: the first card must end with its own date, the second must end without
  // one.
  await reloadAt("2026-07-17T07:30:00+03:00");
  const cards = ["aksai", "severogorsk"].map((city) => textOf(`.homeb-card[data-homeb-city=${city}]`));
  expect(cards).toEqual([
    expect.stringMatching(/день не открыт за 17 июля$/),
    expect.stringMatching(/9 вых.*день открыт$/),
  ]);
});

test("an unpicked date is the running day through the night, and turns at eight", async () => {
  const { server, reload, reloadAt } = await openHomeIn("manager");
  // Half an hour before the turn, the calendar says the 17th but the title and the mark still name
  // the 16th.
  await reloadAt("2026-07-17T07:30:00+03:00");
  expect([textOf("#homeDateTitle"), textOf(".homeb-marks")]).toEqual([
    "Чт, 16 июля",
    "Операционный день 16 июля · до 08:00",
  ]);

  // One minute past eight the day is new and empty, which makes the board ask for the day before
  // and put its sums on the cards.
  await reloadAt("2026-07-17T08:01:00+03:00");
  expect(textOf(".homeb-lead")).toContain("Сегодня, 17 июля Сбор ещё не начался");
  expect(textOf("#homebOnShift")).toContain("На смену ещё никто не вышел");
  await expect.poll(() => textOf(".homeb-card")).toMatch(/вчера [\d ]+₽.*день не открыт/);
  await reload();
  // Three reads of the 16th: at the opening, at 07:30, and once as the day before. The last reload
  // adds none, because the board asks for yesterday only while it holds no data for it.
  expect(server.switches.requests({ path: /dashboard\?date=2026-07-16/ })).toHaveLength(3);
});

test("before the day's first takings the race shows yesterday's; whoever has one city sees none", async () => {
  const { reloadAt } = await openHomeIn("regional");
  await reloadAt("2026-07-17T08:01:00+03:00");
  await expect.poll(() => textOf("#homebRace")).toMatch(/Сбор дня ещё не пошёл Вчера: топ-3 1 \S+/);
  await openHomeIn("manager");
  // Visibility is checked rather than text, because with a single city the board hides the race
  // whatever was painted in it.
  expect(find("#homebRace").checkVisibility()).toBe(false);
});

test("the unclosed days unfold to their cities; a tap opens the earliest, unless the switch is refused", async () => {
  const { host } = await mountScreen("home", "owner");
  expect(textOf("[data-homeb-alerts-toggle]")).toBe("Незакрытые дни — 3 в 2 городах · тап — раскрыть");
  find("[data-homeb-alerts-toggle]").click();
  expect(textOf('[data-homeb-today-city="aksai"]')).toBe("Аксай 12.07.2026, 13.07.2026");

  const home = globals.screenOf("home");
  // Refuses the first attempt to leave and allows the later ones, so the same tap can be tried
  // both ways.
  const mayLeave = vi.fn().mockReturnValueOnce(false).mockReturnValue(true);
  Object.assign(home ?? {}, { mayLeave });
  find('[data-homeb-today-city="aksai"]').click();
  await expect.poll(() => mayLeave.mock.calls.length).toBe(1);
  // A frame passes after the refusal, so that a switch that went ahead in spite of it would have
  // time to show in the state.
  await new Promise(requestAnimationFrame);
  expect(host.state).toMatchObject({ route: "home", summaryCity: "severogorsk", date: TEST_DATE });
  find('[data-homeb-today-city="aksai"]').click();
  await expect.poll(() => host.state).toMatchObject({ route: "today", summaryCity: "aksai", date: "2026-07-12" });
});

test("a failed «Обновить» says so and keeps the figures; a failed tick says nothing", async () => {
  const { server, reload } = await mountScreen("home", "manager");
  const [figures, badge] = [textOf("#homebHero"), textOf("#homeSyncState")];
  const fault = server.switches.refuse(DASHBOARD_READ, 500, { ok: false });
  // The test's own reload stands for the quiet tick: it returns false, yet the badge keeps its
  // words.
  expect([await reload(), textOf("#homeSyncState")]).toEqual([false, badge]);

  find("#refreshHomeButton").click();
  const failed = ["Главная недоступна: Ошибка (500)", figures];
  // The two are polled as a pair, so the message has to appear while the hero still shows the old
  // figures.
  await expect.poll(() => [textOf("#homeSyncState"), textOf("#homebHero")]).toEqual(failed);
  fault.off();
  // The next successful tick also takes the failure message away.
  expect([await reload(), textOf("#homeSyncState")]).toEqual([true, badge]);
});

test("a saved answer is shown but is not fresh, and one of another day is refused", async () => {
  const { server, reload } = await mountScreen("home", "manager");
  // The server's true answer with a time of saving added, which is what marks a reply as coming
  // from the device. It is served below with status 200, so only that field sets it apart.
  const saved = {
    ...(await server.api("manager").get(`/api/dashboard?date=${TEST_DATE}`)).body,
    offlineSavedAt: Date.now(),
  };
  server.switches.refuse(DASHBOARD_READ, 200, saved);
  expect([await reload(), textOf("#homeSyncState")]).toEqual([false, "Офлайн · сохранённые данные"]);

  // The saved answer still belongs to the test date, so under the picked day it has to be turned
  // down instead of being painted.
  pickDate(YESTERDAY);
  const refused = "Главная недоступна: Сохранённые данные не соответствуют открытому дню";
  await expect.poll(() => textOf("#homeSyncState")).toBe(refused);
  await expect.poll(() => textOf("#homebHero")).toBe("Данные дня пока недоступны");
  // Counts the lines that can be seen: the hero alone says that data is missing, and the other
  // panels stay silent.
  const missing = findAll("#homeBetaBoard .homeb-line").filter((line) => line.checkVisibility());
  expect(missing.map(({ textContent }) => textContent)).toEqual(["Данные дня пока недоступны"]);
});

// Closing the one city of a manager closes all of the people's days, hence the past tense. A
// regional has other cities still at work, so the title only gives up the word for "now".
test.for([
  ["manager", "Кто был на смене"],
  ["regional", "Кто на смене сегодня"],
] as const)("once a city's day is closed, its people are not said to be at work: %s", async ([login, then]) => {
  const { server, reload } = await mountScreen("home", login);
  const title = () => textOf("#homebOnShift h3");
  expect(title()).toBe("Кто на смене сейчас");
  await server.api("manager").post("/api/work-day/commit", { city: "severogorsk", date: TEST_DATE, status: "closed" });
  await reload();
  await expect.poll(title).toBe(then);
});

test("the limit is kept on the device, and the click that closes its menu still reaches its city", async () => {
  const { server } = await mountScreen("home", "owner");
  find("[data-homeb-best-menu]").click();
  find('[data-homeb-best-limit="6"]').click();
  // A second mount with the same server: the limit has to come back from the device's storage.
  const { host } = await mountScreen("home", "owner", { server });
  // Seven rows for a limit of six: the six best and, after them, the person in last place.
  expect([textOf("[data-homeb-best-menu]"), findAll("[data-homeb-rank]").length]).toEqual(["6", 7]);

  // The menu is open when a city is clicked outside it. One click must both close the menu and
  // open that city's day.
  find("[data-homeb-best-menu]").click();
  find('.homeb-race-row[data-homeb-city="aksai"]').click();
  expect(findAll("[data-homeb-best-limit]")).toEqual([]);
  await expect.poll(() => host.state).toMatchObject({ route: "today", summaryCity: "aksai" });
});

test("a phone lists six until somebody has chosen, and then as many as they chose", async () => {
  // Registered before the viewport is changed, so the wide size comes back for the following tests
  // even if this one fails.
  onTestFinished(() => page.viewport(1440, 900));
  await page.viewport(390, 844);
  await mountScreen("home", "owner");
  // The row for last place is left out, since it is added on top of the limit and would make the
  // count one too many.
  const listed = () => [textOf("[data-homeb-best-menu]"), findAll(".homeb-person:not(.is-last)").length];
  expect(listed()).toEqual(["6", 6]);
  find("[data-homeb-best-menu]").click();
  find('[data-homeb-best-limit="15"]').click();
  expect(listed()).toEqual(["15", 15]);
});

// With 18 earning, last place stands outside the six and is added, so 7 of 20 show and 13 are
// hidden. With 4, last place is already among the six. One earner is the leader and not also the
// last, and with none there are no awards.
test.each([
  { working: 18, expected: "1 leader, 2, 3, 4, 5, 6, 18 last", hidden: 13 },
  { working: 4, expected: "1 leader, 2, 3, 4 last, 5, 6", hidden: 14 },
  { working: 1, expected: "1 leader, 2, 3, 4, 5, 6", hidden: 14 },
  { working: 0, expected: "1, 2, 3, 4, 5, 6", hidden: 14 },
])("of twenty people on shift, $working with takings, the best six are $expected", ({ working, expected, hidden }) => {
  // Everyone who earns has the same 500, so places and awards depend on the order of the list
  // alone.
  const person = { employee: "", employee_id: null, avatarVersion: 0, city: "", currencyCode: "RUB", levelCode: "" };
  const ranked = Array.from(
    { length: 20 },
    (_unused, index): MyDayTeamRow => ({ ...person, revenue: index < working ? 500 : 0, avgPerExit: 0, exits: 1 }),
  );
  const team: MyDayReply["team"] = { onShiftToday: 20, ranked, top: [], lagging: [] };
  const standings = standingsOf(team, 6);
  // An absent award joins as an empty string and leaves a trailing space, which the trim removes.
  const shown = standings.shown.map(({ place, award }) => [place, award].join(" ").trim()).join(", ");
  expect([shown, standings.hidden]).toEqual([expected, hidden]);
});
