/*
 * Drives the city list, the switch and the switcher over the one shared `state` object, with the
 * network, the toasts and the salary rates replaced by mocks. A test first puts `state` where it
 * wants it with `setUp` or `inCityA`, then says what the reads answer, then acts and looks at
 * `state`, storage and the page. Start-up and the profile go through `firstRead`, a refresh
 * through `read`, so the two can succeed or fail apart. The clock is fake, so waits pass only when
 * a test advances them.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { AppState } from "../../contracts/state";
import { cityColor } from "../../lib/domain/city";
import { expose } from "../../lib/globals";
import { writePrefs } from "../../lib/prefs";
import { DEFAULT_CITY } from "../../lib/settings";
import { fetchScoped, fetchWithTimeout } from "../network/requests";
import { visits } from "../routing/visits";
import { hydrateSalaryRates } from "../salary-previews";
import { state } from "../state";
import { showToast } from "../toast/toast";
import { selectCity, setCurrentCity } from "./city-change";
import { ensureCities, refreshCities } from "./city-list";
import { currentCity, currentCityTz } from "./current-city";
import { renderCitySwitcher } from "./switcher";

expose({ syncCurrentCityCountryHints() {}, renderProfileCities() {} });

// Vitest hoists these calls above the imports, so the modules under test get the mocks from the
// start. Without a factory a mocked function answers undefined until a test gives it an answer.
vi.mock("../directory/roster");
vi.mock("../network/requests");
vi.mock("../routing/nav-badges");
vi.mock("../salary-previews");
vi.mock("../toast/toast");
vi.mock("../screen-access");
vi.mock("./saved-reads", () => ({ renewOfflineWork() {} }));

/**
 * `read` answers the refreshes and the late retries, `firstRead` the list at start-up and the
 * profile.
 */
const [read, firstRead, rates] = [vi.mocked(fetchScoped), vi.mocked(fetchWithTimeout), vi.mocked(hydrateSalaryRates)];
/**
 * Taken before a test has written to `state`, and cloned again at each `setUp`, so that no test
 * changes the blank copy itself.
 */
const blankState = structuredClone(state);

/**
 * The title follows from the code, "b" gives "Город b", and so the expected page titles and labels
 * can be written out.
 */
const cities = (...codes: string[]) => codes.map((code) => ({ code, title: `Город ${code}` }));
/**
 * A body can be read only once. Tests whose code may read twice build a new answer per call with
 * `mockImplementation` instead of sharing one.
 */
const listOf = (...codes: string[]) => Response.json({ ok: true, cities: cities(...codes) });
const ADMIN = { role: "admin", accountId: "ab" };

/**
 * Writes into the existing object, because the modules under test hold a reference to it. Storage
 * stays as it was, so a second call within a test plays a page that is loaded again.
 */
function setUp(fields: Partial<AppState> = {}): void {
  Object.assign(state, structuredClone(blankState), { profile: ADMIN, route: "summary", ...fields });
  // Reads `state.profile` at the time of the call, so a refresh confirms whoever is signed in by
  // then. It replaces the earlier answer of `firstRead`, so a test sets its own answer after
  // `setUp`.
  firstRead.mockImplementation(async () => Response.json({ ok: true, user: state.profile }));
}

/**
 * Starts past the first read: three cities are known and "a" is chosen.
 */
const inCityA = (fields: Partial<AppState> = {}) =>
  setUp({ cities: cities("a", "b", "c"), summaryCity: "a", ...fields });

/**
 * A promise that the test settles from outside, to hold a step open while something else happens.
 */
function gate<Value>() {
  let open = (_value: Value) => {};
  // The executor runs at once, so `open` is already the real resolver when the function returns.
  const promise = new Promise<Value>((resolve) => {
    open = resolve;
  });
  return { promise, open };
}

beforeEach(() => {
  vi.useFakeTimers();
  // Drops the answers as well as the recorded calls, so whatever a mock should answer is set again
  // in each test.
  vi.resetAllMocks();
  localStorage.clear();
  sessionStorage.clear();
  // Only the top bar's switcher is on the page. The sidebar's elements are absent, and drawing has
  // to cope with that.
  document.body.innerHTML = `<div id="citySwitcher" hidden><span id="citySwitcherLabel"></span><div id="citySwitcherMenu"></div></div>`;
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** Puts a screen on display, and answers with what hears its city change. */
function openScreen() {
  // This screen has no `mayLeave`, so nothing can hold the city back. The spy stands for the
  // reload.
  const cityChanged = vi.fn();
  vi.spyOn(visits, "openScreen").mockReturnValue({ open() {} });
  vi.spyOn(visits, "cityChanged").mockImplementation(cityChanged);
  return cityChanged;
}

/** The same for a screen that holds edits and is asked before its city changes. */
function openEditor() {
  // One and the same `mayLeave` mock serves the screen and `visits`, so a test that changes its
  // answer changes it for both. It lets go unless told otherwise.
  const [mayLeave, cityChanged] = [vi.fn(async () => true), vi.fn()];
  vi.spyOn(visits, "openScreen").mockReturnValue({ open() {}, mayLeave });
  vi.spyOn(visits, "mayLeave").mockImplementation(mayLeave);
  vi.spyOn(visits, "cityChanged").mockImplementation(cityChanged);
  return { mayLeave, cityChanged };
}

test("a switch drops the old city's lists, remembers the choice and reloads the open screen", async () => {
  inCityA({ route: "leads" });
  const cityChanged = openScreen();
  expect(await setCurrentCity("b")).toBe(true);
  expect(state).toMatchObject({ summaryCity: "b" });
  expect(localStorage.getItem("tkr_city")).toBe("b");
  expect(document.title).toBe("Лиды · Город b — Tarkel Operations");
  // The menu is drawn again by the switch itself: its selected option is already "b".
  expect(document.querySelector("[aria-selected=true]")?.getAttribute("data-city")).toBe("b");
  expect(cityChanged).toHaveBeenCalledOnce();
});

test("the city stays when the open screen does not let go", async () => {
  inCityA({ route: "today" });
  openEditor().mayLeave.mockResolvedValue(false);
  // The two calls run one after the other, since the second element is evaluated only after the
  // first has settled. Both ways into a switch answer false.
  expect([await setCurrentCity("b"), await selectCity("b")]).toEqual([false, false]);
  expect(state.summaryCity).toBe("a");
});

test("choosing the current city again calls off a switch that still waits for the workday", async () => {
  inCityA({ route: "today" });
  // The switch to "b" stops at the question whether the screen lets go. Choosing "a" meanwhile
  // makes it outdated, so the yes that comes afterwards no longer moves the city.
  const flush = gate<boolean>();
  openEditor().mayLeave.mockReturnValue(flush.promise);
  const toB = setCurrentCity("b");
  await setCurrentCity("a");
  flush.open(true);
  expect(await toB).toBe(false);
  expect(state.summaryCity).toBe("a");
});

test("salary rates that never come hold a switch for a second, and only the newest switch finishes", async () => {
  const cityChanged = openScreen();
  inCityA();
  // A promise that never settles stands for rates that hang; only the limit of 1000 ms ends the
  // wait.
  rates.mockReturnValue(new Promise(() => {}));
  const switches = Promise.all([setCurrentCity("b"), setCurrentCity("c")]);
  await vi.advanceTimersByTimeAsync(1000);
  // Both switches begin before either is through. The one to "b" finds a newer one and answers
  // false, so storage holds "c" and the screen reloads once, not twice.
  expect(await switches).toEqual([false, true]);
  expect(localStorage.getItem("tkr_city")).toBe("c");
  expect(cityChanged).toHaveBeenCalledOnce();
});

test("the workday does not wait for the rates, so nothing can be typed into the old city's cards", async () => {
  inCityA({ route: "today" });
  const { cityChanged } = openEditor();
  rates.mockReturnValue(new Promise(() => {}));
  setCurrentCity("b");
  // Advancing by 0 ms runs only what is already due. The rates were asked for once and the screen
  // has heard of the city, though the rates are still pending.
  await vi.advanceTimersByTimeAsync(0);
  expect([rates.mock.calls.length, cityChanged.mock.calls.length]).toEqual([1, 1]);
});

test("a refused second choice does not leave the first one half done", async () => {
  inCityA();
  rates.mockReturnValue(new Promise(() => {}));
  // The switch to "b" starts on a screen that asks nothing and waits for the rates. The editor
  // opens only afterwards, so its refusal concerns "c" alone.
  const toB = setCurrentCity("b");
  await vi.advanceTimersByTimeAsync(100);
  state.route = "today";
  const { mayLeave, cityChanged } = openEditor();
  mayLeave.mockResolvedValue(false);
  expect(await setCurrentCity("c")).toBe(false);
  // 100 ms have passed already, so 900 more reach the limit of 1000 ms and "b" goes through.
  await vi.advanceTimersByTimeAsync(900);
  expect(await toB).toBe(true);
  expect(cityChanged).toHaveBeenCalledOnce();
});

test("a recruiter sees and enters only the cities of their own profile", async () => {
  setUp({ profile: { role: "admin", access_role: "recruiter", cities: ["b", "c"] } });
  firstRead.mockResolvedValue(listOf("a", "b", "c"));
  await ensureCities();
  // Of the three cities in the answer the two in the profile remain, the first of them, "b", is
  // current, and "a" is refused.
  expect([state.cities.length, currentCity(), await setCurrentCity("a")]).toEqual([2, "b", false]);
});

// The rows go down the order of precedence: the preferred city, with spaces round its code
// ignored, then the remembered one, then the default, then the first of the list. A code that the
// list lacks is passed over, so "gone" gives way to "b" in the second row.
test.each([
  { preferred: " c ", remembered: "b", list: ["a", "b", "c"], chosen: "c" },
  { preferred: "gone", remembered: "b", list: ["a", "b", DEFAULT_CITY.code], chosen: "b" },
  { preferred: "", remembered: "gone", list: ["a", DEFAULT_CITY.code], chosen: DEFAULT_CITY.code },
  { preferred: "", remembered: "", list: ["a", "b"], chosen: "a" },
])("the first choice is $chosen among $list", async ({ preferred, remembered, list, chosen }) => {
  localStorage.setItem("tkr_city", remembered);
  setUp();
  writePrefs({ defaultCity: preferred });
  firstRead.mockResolvedValue(listOf(...list));
  await ensureCities();
  expect(state.summaryCity).toBe(chosen);
});

/**
 * Two accounts with equal rights and cities, so that only the account id tells them apart.
 */
const [anna, boris] = ["a", "b"].map((letter) => ({ ...ADMIN, accountId: letter.repeat(32), cities: ["a", "b", "c"] }));
const archived = { ...cities("c")[0], is_active: false };

// A row names only what differs from a plain reload: the same person, the same list, the address
// "#finance" and "c" as the city that opens.
test.each<{ now: string; opens?: string; fields?: Partial<AppState>; list?: object[] | null; address?: string }>([
  { now: "with other rights", fields: { profile: { ...anna, can_approve: true } } },
  { now: "as a recruiter", fields: { profile: { ...anna, access_role: "recruiter" } } },
  { now: "without the list", list: null },
  { now: "from the start that another tab has saved", fields: { cities: cities("a", "b", "c"), summaryCity: "b" } },
  { now: "after its city was archived", list: [...cities("a", "b"), archived] },
  { now: "after its city was taken away", list: cities("a", "b"), opens: "b" },
  { now: "by somebody else", fields: { profile: boris }, opens: "b" },
  { now: "after another sign-in", address: "#" },
])("a tab that is loaded again $now stays in its city, if it can, and not in another tab's", async (start) => {
  // A default replaces undefined but not null, so `list: null` stays null and becomes an answer
  // with `ok: false` below.
  const { fields, list = cities("a", "b", "c"), opens = "c", address = "#finance" } = start;
  inCityA({ profile: anna });
  openScreen();
  // The switch makes "c" this tab's city. Overwriting `tkr_city` with "b" afterwards is what
  // another tab would do, since tabs share that storage.
  await setCurrentCity("c");
  localStorage.setItem("tkr_city", "b");

  location.hash = address;
  // The address outlives a test, so it is put back even when an expectation fails.
  onTestFinished(() => history.replaceState(null, "", location.pathname + location.search));
  setUp({ profile: anna, ...fields });
  firstRead.mockImplementation(async () => Response.json({ ok: list !== null, cities: list }));
  await ensureCities();
  expect(state.summaryCity).toBe(opens);
});

// The first refresh moves the page from "a" to "b", the first city that is not archived. Once
// chosen again, "a" survives the next refresh and carries the note "архив".
test("a city archived meanwhile is left, can be chosen again while it owes somebody, and is never where a page begins", async () => {
  inCityA();
  openScreen();
  const archived = { ...cities("a")[0], is_active: false };
  const list = () => Response.json({ ok: true, cities: [...cities("b", "c"), archived] });
  read.mockImplementation(async () => list());
  await refreshCities();
  await vi.advanceTimersByTimeAsync(1000);
  expect(state.summaryCity).toBe("b");
  await setCurrentCity("a");
  await refreshCities();
  expect([state.summaryCity, document.querySelector('[data-city="a"]')?.textContent]).toEqual(["a", "Город a архив"]);
  expect(document.getElementById("citySwitcherLabel")?.textContent).toBe("Город a архив");

  // The state is blank again but storage is not: although "a" was chosen last, the new start lands
  // on "b".
  setUp();
  firstRead.mockResolvedValue(list());
  await ensureCities();
  expect(state.summaryCity).toBe("b");
});

// Only a list that did arrive and is empty proves that there is no city. A 503 proves nothing, and
// neither does an empty list for somebody who may view the region.
test.each([
  [{ role: "manager", cities: ["gone"] }, listOf(), true],
  [{ role: "manager", cities: ["gone"] }, Response.json({}, { status: 503 }), false],
  [{ role: "manager", cities: [], can_view_regional: true }, listOf(), false],
  [{ role: "manager", cities: ["a"] }, listOf("a"), false],
])("%j with this list has no city to work in: %#", async (profile, list, hasNone) => {
  setUp({ profile });
  // Each call gets its own clone, because a body that has been read cannot be read again.
  firstRead.mockImplementation(async () => list.clone());
  expect(await ensureCities()).toBe(hasNone);
});

test("a failed early read is made again, and an answer for an earlier profile is dropped", async () => {
  const early = { controller: new AbortController(), valid: () => true, ownsProfile: () => true };
  // The early read does not reject but resolves to an object with an `error`. `ensureCities` then
  // asks through `firstRead` and clears the field.
  setUp({ _startupCitiesRead: { ...early, promise: Promise.resolve({ error: new Error("cut") }) } });
  firstRead.mockResolvedValue(listOf("a"));
  await ensureCities();
  expect(state).toMatchObject({ summaryCity: "a", _startupCitiesRead: null });

  setUp();
  firstRead.mockResolvedValue(listOf("a"));
  // Not awaited yet: the profile changes while the request is under way, so its answer belongs to
  // somebody else and leaves the cities empty.
  const overtaken = ensureCities();
  state.profile = { role: "admin" };
  await overtaken;
  expect(state).toMatchObject({ cities: [], summaryCity: "" });
});

test("a list that comes only after the start-up makes the first choice without a toast", async () => {
  localStorage.setItem("tkr_city", "b");
  setUp();
  // With no list at hand the page begins in the default city, although storage remembers "b".
  firstRead.mockRejectedValue(new Error("cut"));
  await ensureCities();
  expect(state.summaryCity).toBe(DEFAULT_CITY.code);

  const cityChanged = openScreen();
  read.mockResolvedValue(listOf("a", "b"));
  // The list is asked for again within five seconds, this time through `read`. The remembered "b"
  // now counts, and as this is still the first choice, nobody is told of a change.
  await vi.advanceTimersByTimeAsync(5000);
  await vi.waitFor(() => expect(cityChanged).toHaveBeenCalled());
  expect(state.summaryCity).toBe("b");
  expect(showToast).not.toHaveBeenCalled();
});

test("without the list a manager works in a city of their own, and stays there when it comes", async () => {
  setUp({ profile: { role: "manager", cities: ["aksai", "b"] } });
  firstRead.mockRejectedValue(new Error("cut"));
  await ensureCities();
  // The title and time zone of "aksai" are known without a list, so the local time is right from
  // the start.
  expect([currentCity(), currentCityTz()]).toEqual(["aksai", "Asia/Almaty"]);

  const cityChanged = openScreen();
  // "b" comes first in the list, so staying in "aksai" shows that the order does not override the
  // city in use.
  read.mockResolvedValue(listOf("b", "aksai"));
  await vi.advanceTimersByTimeAsync(5000);
  await vi.waitFor(() => expect(cityChanged).toHaveBeenCalled());
  expect(state.summaryCity).toBe("aksai");
});

// No change is silent, a new order is reported as an update, and a new code as access to a city.
// `toasts` holds whole calls, each with its single argument.
test.each([
  { list: ["a", "b", "c"], toasts: [] },
  { list: ["c", "b", "a"], toasts: [["Список городов обновлён"]] },
  { list: ["a", "b", "c", "d"], toasts: [["Доступ к новому городу выдан"]] },
])("a refresh to $list says $toasts", async ({ list, toasts }) => {
  inCityA();
  read.mockResolvedValue(listOf(...list));
  await refreshCities();
  expect(vi.mocked(showToast).mock.calls).toEqual(toasts);
});

// A longer list is taken only with a profile that confirms it. If that read fails, or returns with
// another role, both keep the single city "a" and do not contradict each other.
test.each([
  { answer: () => Response.json({ ok: true, user: { ...ADMIN, cities: ["a", "b"] } }), both: true },
  { answer: () => Promise.reject(new TypeError("cut")), both: false },
  { answer: () => Response.json({ ok: true, user: { ...ADMIN, role: "viewer", cities: ["a", "b"] } }), both: false },
])("the list and the profile get a new city together or not at all: $both", async ({ answer, both }) => {
  const profile = { ...ADMIN, cities: ["a"] };
  setUp({ profile, cities: cities("a"), summaryCity: "a" });
  read.mockResolvedValue(listOf("a", "b"));
  firstRead.mockImplementation(async () => answer());
  await refreshCities();
  expect([state.cities.length, state.profile?.cities]).toEqual(both ? [2, ["a", "b"]] : [1, ["a"]]);
});

test("a renamed city has its new name at the next refresh, without a word", async () => {
  inCityA();
  // Codes and order stay the same and only a title differs, which is too little for a toast but
  // has to reach the page title.
  const renamed = state.cities.map((city) => (city.code === "a" ? { ...city, title: "Новое имя" } : city));
  read.mockResolvedValue(Response.json({ ok: true, cities: renamed }));
  await refreshCities();
  expect([state.cities, document.title]).toEqual([renamed, "Сводные · Новое имя — Tarkel Operations"]);
  expect(showToast).not.toHaveBeenCalled();
});

test("a withdrawn city that unconfirmed edits kept open is left at the next refresh", async () => {
  inCityA({ route: "today" });
  read.mockImplementation(async () => listOf("b", "c"));
  const { mayLeave } = openEditor();
  // Refuses once and then falls back to yes, so the first refresh leaves the person in "a" and the
  // second asks again and moves them to "b".
  mayLeave.mockResolvedValueOnce(false);
  await refreshCities();
  await vi.waitFor(() => expect(mayLeave).toHaveResolvedWith(false));
  expect(state.summaryCity).toBe("a");
  await refreshCities();
  await vi.waitFor(() => expect(state.summaryCity).toBe("b"));
});

test("a form that is open in a withdrawn city stays until it is closed, and its person reads why", async () => {
  inCityA();
  openScreen();
  read.mockImplementation(async () => listOf("b", "c"));
  const form = document.body.appendChild(document.createElement("dialog"));
  form.showModal();
  // Two refreshes meet the open dialog, yet the explanation is shown once.
  await refreshCities();
  await refreshCities();
  expect(state.summaryCity).toBe("a");
  const told = vi.mocked(showToast).mock.calls.filter(([text]) => text.startsWith("Город a больше не принимает"));
  expect(told).toHaveLength(1);
  // Closing the form is enough: the move to "b" follows without a further refresh.
  form.close();
  await vi.waitFor(() => expect(state.summaryCity).toBe("b"));
});

test("a withdrawn city is left at the next refresh if the dialog that kept it was taken off the page as it closed", async () => {
  inCityA();
  openScreen();
  read.mockImplementation(async () => listOf("b", "c"));
  const form = document.body.appendChild(document.createElement("dialog"));
  form.showModal();
  await refreshCities();
  // `close()` only queues the close event. The dialog is off the page when it fires, so a listener
  // on the document does not hear it, and the next refresh has to notice that the form has gone.
  form.close();
  form.remove();
  await refreshCities();
  await vi.waitFor(() => expect(state.summaryCity).toBe("b"));
});

test("a list that a refused read overtook is asked for again, and the withdrawn city is left", async () => {
  inCityA();
  let generation = 0;
  vi.stubGlobal("TarkelOfflineReads", { accessGeneration: () => generation });
  // The generation rises while the first list is on its way, so "b" and "c" are thrown away and
  // the second answer, "c" alone, is the one that counts.
  read.mockResolvedValueOnce(listOf("b", "c")).mockResolvedValueOnce(listOf("c"));
  const refresh = refreshCities();
  generation++;
  await refresh;
  expect(state).toMatchObject({ cities: cities("c"), summaryCity: "c" });
});

test("a city's colour depends on its code alone, and a title cannot carry markup", () => {
  // Pasted in raw, the quote in the code would end the `data-city` attribute and the title would
  // become an image. Both have to come back as plain text.
  setUp({ cities: [{ code: '"x', title: "<img src=x>" }] });
  expect([cityColor("ABC "), cityColor("")]).toEqual(["hsl(234 58% 58%)", "hsl(0 58% 58%)"]);
  renderCitySwitcher();
  expect(document.querySelector("img")).toBeNull();
  expect(document.querySelector("button")?.dataset.city).toBe('"x');
});

test("whoever has a city only for a while reads until when", () => {
  const [own, lent] = cities("a", "b");
  setUp({
    cities: [
      { ...own, code: "a" },
      { ...lent, code: "b", lent_until: "2026-07-25" },
    ],
  });
  renderCitySwitcher();
  const options = [...document.querySelectorAll("[role=option]")];
  // Only the lent city has a note, and its date 2026-07-25 is read as "25 июля", without the year.
  expect(options.map(({ textContent }) => textContent?.trim())).toEqual(["Город a", "Город b дан до 25 июля"]);
});
