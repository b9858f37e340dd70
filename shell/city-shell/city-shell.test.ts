import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { AppState } from "../../contracts/state";
import { cityColor } from "../../lib/domain/city";
import { DEFAULT_CITY } from "../../lib/settings";
import { state as startingState } from "../state";
import { cityShell } from ".";
import { CITY_SHELL_CALLS, type CityShellBridge } from "./bridge";

const cities = (...codes: string[]) => codes.map((code) => ({ code, title: `Город ${code}` }));
const listOf = (...codes: string[]) => Response.json({ ok: true, cities: cities(...codes) });

function setUp(fields: Partial<AppState> = {}, prefs = {}) {
  const state = { ...structuredClone(startingState), profile: { role: "admin" }, route: "summary", ...fields };
  const bridge = {
    ...Object.fromEntries(CITY_SHELL_CALLS.map((name) => [name, vi.fn(async () => true)])),
    getState: () => state,
    getElements: () => ({}),
    loadPrefs: () => prefs,
    readJsonSafe: (response: Response) => response.json(),
    fetch: vi.fn(),
  } as unknown as CityShellBridge;
  return { state, bridge: vi.mocked(bridge), shell: cityShell.bind(bridge) };
}

const inCityA = (fields: Partial<AppState> = {}) =>
  setUp({ cities: cities("a", "b", "c"), summaryCity: "a", ...fields });

function gate<Value>() {
  let open = (_value: Value) => {};
  const promise = new Promise<Value>((resolve) => {
    open = resolve;
  });
  return { promise, open };
}

beforeEach(() => {
  vi.useFakeTimers();
  localStorage.clear();
  document.body.innerHTML = `<div id="citySwitcher" hidden><span id="citySwitcherLabel"></span><div id="citySwitcherMenu"></div></div>`;
});
afterEach(() => vi.useRealTimers());

/** Puts a screen on display, and answers with what hears its city change. */
function openScreen() {
  const cityChanged = vi.fn();
  vi.stubGlobal("TarkelAppRouter", { openScreen: () => ({}), cityChanged });
  return cityChanged;
}

/** The same for a screen that holds edits and is asked before its city changes. */
function openEditor() {
  const [mayLeave, cityChanged] = [vi.fn(async () => true), vi.fn()];
  vi.stubGlobal("TarkelAppRouter", { openScreen: () => ({ mayLeave }), mayLeave, cityChanged });
  return { mayLeave, cityChanged };
}

test("a switch drops the old city's lists, remembers the choice and reloads the open screen", async () => {
  const { state, shell } = inCityA({ route: "leads" });
  const cityChanged = openScreen();
  expect(await shell.setCurrentCity("b")).toBe(true);
  expect(state).toMatchObject({ summaryCity: "b" });
  expect(localStorage.getItem("tkr_city")).toBe("b");
  expect(document.title).toBe("Город b — Tarkel Operations");
  expect(document.querySelector("[aria-selected=true]")?.getAttribute("data-city")).toBe("b");
  expect(cityChanged).toHaveBeenCalledOnce();
});

test("the city stays when the open screen does not let go", async () => {
  const { state, shell } = inCityA({ route: "today" });
  openEditor().mayLeave.mockResolvedValue(false);
  expect([await shell.setCurrentCity("b"), await shell.selectCity("b")]).toEqual([false, false]);
  expect(state.summaryCity).toBe("a");
});

test("choosing the current city again calls off a switch that still waits for the workday", async () => {
  const { state, shell } = inCityA({ route: "today" });
  const flush = gate<boolean>();
  openEditor().mayLeave.mockReturnValue(flush.promise);
  const toB = shell.setCurrentCity("b");
  await shell.setCurrentCity("a");
  flush.open(true);
  expect(await toB).toBe(false);
  expect(state.summaryCity).toBe("a");
});

test("salary rates that never come hold a switch for a second, and only the newest switch finishes", async () => {
  const cityChanged = openScreen();
  const { bridge, shell } = inCityA();
  bridge.hydrateSalaryRates.mockReturnValue(new Promise(() => {}));
  const switches = Promise.all([shell.setCurrentCity("b"), shell.setCurrentCity("c")]);
  await vi.advanceTimersByTimeAsync(1000);
  expect(await switches).toEqual([false, true]);
  expect(localStorage.getItem("tkr_city")).toBe("c");
  expect(cityChanged).toHaveBeenCalledOnce();
});

test("the workday does not wait for the rates, so nothing can be typed into the old city's cards", async () => {
  const { bridge, shell } = inCityA({ route: "today" });
  const { cityChanged } = openEditor();
  bridge.hydrateSalaryRates.mockReturnValue(new Promise(() => {}));
  shell.setCurrentCity("b");
  await vi.advanceTimersByTimeAsync(0);
  expect([bridge.hydrateSalaryRates.mock.calls.length, cityChanged.mock.calls.length]).toEqual([1, 1]);
});

test("a refused second choice does not leave the first one half done", async () => {
  const { state, bridge, shell } = inCityA();
  bridge.hydrateSalaryRates.mockReturnValue(new Promise(() => {}));
  const toB = shell.setCurrentCity("b");
  await vi.advanceTimersByTimeAsync(100);
  state.route = "today";
  const { mayLeave, cityChanged } = openEditor();
  mayLeave.mockResolvedValue(false);
  expect(await shell.setCurrentCity("c")).toBe(false);
  await vi.advanceTimersByTimeAsync(900);
  expect(await toB).toBe(true);
  expect(cityChanged).toHaveBeenCalledOnce();
});

test("a recruiter sees and enters only the cities of their own profile", async () => {
  const { state, bridge, shell } = setUp({ profile: { role: "admin", access_role: "recruiter", cities: ["b", "c"] } });
  bridge.fetchWithTimeout.mockResolvedValue(listOf("a", "b", "c"));
  await shell.ensureCities();
  expect([state.cities.length, shell.currentCity(), await shell.setCurrentCity("a")]).toEqual([2, "b", false]);
});

test.each([
  { preferred: " c ", remembered: "b", list: ["a", "b", "c"], chosen: "c" },
  { preferred: "gone", remembered: "b", list: ["a", "b", DEFAULT_CITY.code], chosen: "b" },
  { preferred: "", remembered: "gone", list: ["a", DEFAULT_CITY.code], chosen: DEFAULT_CITY.code },
  { preferred: "", remembered: "", list: ["a", "b"], chosen: "a" },
])("the first choice is $chosen among $list", async ({ preferred, remembered, list, chosen }) => {
  localStorage.setItem("tkr_city", remembered);
  const { state, bridge, shell } = setUp({}, { defaultCity: preferred });
  bridge.fetchWithTimeout.mockResolvedValue(listOf(...list));
  await shell.ensureCities();
  expect(state.summaryCity).toBe(chosen);
});

test("a city archived meanwhile is left, can be chosen again while it owes somebody, and is never where a page begins", async () => {
  const { state, bridge, shell } = inCityA();
  openScreen();
  const archived = { ...cities("a")[0], is_active: false };
  const list = () => Response.json({ ok: true, cities: [...cities("b", "c"), archived] });
  bridge.fetch.mockImplementation(async () => list());
  await shell.refreshCities();
  await vi.advanceTimersByTimeAsync(1000);
  expect(state.summaryCity).toBe("b");
  await shell.setCurrentCity("a");
  await shell.refreshCities();
  expect([state.summaryCity, document.querySelector('[data-city="a"]')?.textContent]).toEqual(["a", "Город aархив"]);

  const next = setUp();
  next.bridge.fetchWithTimeout.mockResolvedValue(list());
  await next.shell.ensureCities();
  expect(next.state.summaryCity).toBe("b");
});

test("a failed early read is made again, and an answer for an earlier profile is dropped", async () => {
  const early = { controller: new AbortController(), valid: () => true, ownsProfile: () => true };
  const retried = setUp({ _startupCitiesRead: { ...early, promise: Promise.resolve({ error: new Error("cut") }) } });
  retried.bridge.fetchWithTimeout.mockResolvedValue(listOf("a"));
  await retried.shell.ensureCities();
  expect(retried.state).toMatchObject({ summaryCity: "a", _startupCitiesRead: null });

  const overtaken = setUp();
  overtaken.bridge.fetchWithTimeout.mockResolvedValue(listOf("a"));
  const read = overtaken.shell.ensureCities();
  overtaken.state.profile = { role: "admin" };
  await read;
  expect(overtaken.state).toMatchObject({ cities: [], summaryCity: "" });
});

test("a list that comes only after the start-up makes the first choice without a toast", async () => {
  localStorage.setItem("tkr_city", "b");
  const { state, bridge, shell } = setUp();
  bridge.fetchWithTimeout.mockRejectedValue(new Error("cut"));
  await shell.ensureCities();
  expect(state.summaryCity).toBe(DEFAULT_CITY.code);

  const cityChanged = openScreen();
  bridge.fetch.mockResolvedValue(listOf("a", "b"));
  await vi.advanceTimersByTimeAsync(5000);
  await vi.waitFor(() => expect(cityChanged).toHaveBeenCalled());
  expect(state.summaryCity).toBe("b");
  expect(bridge.showToast).not.toHaveBeenCalled();
});

test("without the list a manager works in a city of their own, and stays there when it comes", async () => {
  const { state, bridge, shell } = setUp({ profile: { role: "manager", cities: ["aksai", "b"] } });
  bridge.fetchWithTimeout.mockRejectedValue(new Error("cut"));
  await shell.ensureCities();
  expect([shell.currentCity(), shell.currentCityTz()]).toEqual(["aksai", "Asia/Almaty"]);

  const cityChanged = openScreen();
  bridge.fetch.mockResolvedValue(listOf("b", "aksai"));
  await vi.advanceTimersByTimeAsync(5000);
  await vi.waitFor(() => expect(cityChanged).toHaveBeenCalled());
  expect(state.summaryCity).toBe("aksai");
});

test.each([
  { list: ["a", "b", "c"], toasts: [] },
  { list: ["c", "b", "a"], toasts: [["Список городов обновлён"]] },
  { list: ["a", "b", "c", "d"], toasts: [["Доступ к новому городу выдан"]] },
])("a refresh to $list says $toasts", async ({ list, toasts }) => {
  const { bridge, shell } = inCityA();
  bridge.fetch.mockResolvedValue(listOf(...list));
  await shell.refreshCities();
  expect(bridge.showToast.mock.calls).toEqual(toasts);
});

test("a renamed city has its new name at the next refresh, without a word", async () => {
  const { state, bridge, shell } = inCityA();
  const renamed = state.cities.map((city) => (city.code === "a" ? { ...city, title: "Новое имя" } : city));
  bridge.fetch.mockResolvedValue(Response.json({ ok: true, cities: renamed }));
  await shell.refreshCities();
  expect([state.cities, document.title]).toEqual([renamed, "Новое имя — Tarkel Operations"]);
  expect(bridge.showToast).not.toHaveBeenCalled();
});

test("a withdrawn city that unconfirmed edits kept open is left at the next refresh", async () => {
  const { state, bridge, shell } = inCityA({ route: "today" });
  bridge.fetch.mockImplementation(async () => listOf("b", "c"));
  const { mayLeave } = openEditor();
  mayLeave.mockResolvedValueOnce(false);
  await shell.refreshCities();
  await vi.waitFor(() => expect(mayLeave).toHaveResolvedWith(false));
  expect(state.summaryCity).toBe("a");
  await shell.refreshCities();
  await vi.waitFor(() => expect(state.summaryCity).toBe("b"));
});

test("a list that a refused read overtook is asked for again, and the withdrawn city is left", async () => {
  const { state, bridge, shell } = inCityA();
  let generation = 0;
  vi.stubGlobal("TarkelOfflineReads", { accessGeneration: () => generation });
  bridge.fetch.mockResolvedValueOnce(listOf("b", "c")).mockResolvedValueOnce(listOf("c"));
  const refresh = shell.refreshCities();
  generation++;
  await refresh;
  expect(state).toMatchObject({ cities: cities("c"), summaryCity: "c" });
});

test("a city's colour depends on its code alone, and a title cannot carry markup", () => {
  const { shell } = setUp({ cities: [{ code: '"x', title: "<img src=x>" }] });
  expect([cityColor("ABC "), cityColor("")]).toEqual(["hsl(234 58% 58%)", "hsl(0 58% 58%)"]);
  shell.renderCitySwitcher();
  expect(document.querySelector("img")).toBeNull();
  expect(document.querySelector("button")?.dataset.city).toBe('"x');
});
