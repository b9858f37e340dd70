/*
 * Drives the appearance settings through clicks, changes and window events, then checks mainly the
 * attributes on the root element, the stored preferences and the money unit, which is kept apart
 * from them. The topbar and the look pane are built anew and bound before each test, on top of an
 * empty record. The tour and the toasts are mocked, so only the calls to them are seen.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { globals } from "../../lib/globals";
import { readPrefs, writePrefs } from "../../lib/prefs";
import { find, showPartials } from "../../page/page.fixture.ts";
import { currencyMode, setCurrencyMode } from "../kit/currency-display";
import { restartTour, toggleHelpMode } from "../onboarding-tour";
import { elements, state } from "../state";
import { showToast } from "../toast/toast";
import "./index";

const root = document.documentElement;
const browserColour = document.head.appendChild(Object.assign(document.createElement("meta"), { name: "theme-color" }));

vi.mock("../onboarding-tour");
vi.mock("../toast/toast");

function choose(selector: string, value: string): void {
  const select = Object.assign(find<HTMLSelectElement>(selector), { value });
  // Setting a value from a script fires no event, so the change is sent by hand; it bubbles to
  // reach a listener placed higher up.
  select.dispatchEvent(new Event("change", { bubbles: true }));
}

/**
 * The record must be written before the event, since the event itself carries no preferences.
 */
function hydrateWith(prefs: Record<string, unknown>): void {
  writePrefs(prefs);
  dispatchEvent(new Event("tarkel-user-prefs-hydrated"));
}

beforeEach(async () => {
  vi.clearAllMocks();
  writePrefs({});
  setCurrencyMode("rub");
  await showPartials("topbar", "modules/settings/look.html");
  document.body.innerHTML = `<div data-settings-pane="look">${document.body.innerHTML}</div>`;
  document.body.dataset.monoRoute = "home";
  state.cities = [{ code: "primorsk", title: "Приморск" }];
  Object.assign(elements, { themeToggle: find("#themeToggle"), prefDefaultCity: find("#prefDefaultCity") });
  // Binding again must add no second listener: a toggle that heard one click twice would end where
  // it began.
  for (const _ of ["once", "and again"]) {
    globals.bindLookPane();
    globals.bindPreferenceControls();
  }
});

test("the account's record is applied and shown; values outside a field's set count as its default", () => {
  hydrateWith({
    theme: "blue",
    monoTheme: "classic",
    fontScale: "large",
    contrast: 1,
    lessMotion: true,
    startRoute: "team",
  });
  // Neither blue nor a contrast of 1 is a known value, so dark and normal take their place, while
  // large is kept.
  expect({ ...root.dataset }).toMatchObject({ theme: "dark", uiScale: "large", uiContrast: "normal" });
  expect([root.dataset.monoTheme, root.matches(".less-motion")]).toEqual([undefined, true]);
  expect(find('#lookFontScale [aria-checked="true"]').textContent).toBe("Крупнее");
  expect(find<HTMLSelectElement>("#lookStartRoute").selectedOptions[0]?.text).toBe("Сотрудники");
});

test("the toggle flips the monochrome look on its routes and the theme elsewhere", async () => {
  hydrateWith({ monoTheme: "light" });
  document.body.dataset.monoRoute = "today";
  // Only an attribute on the body tells of the new route, so the colour and the label are polled
  // until they follow. The label names the look that a click would bring.
  await expect.poll(() => [browserColour.content, find("#themeToggle").ariaLabel]).toEqual(["#fafafa", "Тёмная тема"]);
  find("#themeToggle").click();
  expect([readPrefs(), browserColour.content]).toEqual([{ monoTheme: "dark" }, "#0c0c0c"]);
  document.body.dataset.monoRoute = "home";
  find("#themeToggle").click();
  // Off the monochrome route the click stores the theme alone: dark, the default, becomes light,
  // and monoTheme keeps its earlier dark.
  expect([readPrefs(), browserColour.content]).toEqual([{ monoTheme: "dark", theme: "light" }, "#f4f5f7"]);
});

test("controls store their own fields; the money unit stays out of the record", () => {
  const grouping = vi.fn((event: Event) => event instanceof CustomEvent && event.detail);
  addEventListener("tarkel-workday-grouping-change", grouping, { once: true });
  for (const control of ["[data-look-density=compact]", "[data-look-currency=pix]", "#lookWorkdayGroupedExits"]) {
    find(control).click();
  }
  choose("#prefDefaultCity", "primorsk");
  choose("#lookStartRoute", "today");

  // An extra key fails toEqual, so the chosen pix must not turn up in the record.
  expect(readPrefs()).toEqual({
    density: "compact",
    workdayGroupedExits: false,
    defaultCity: "primorsk",
    startRoute: "today",
  });
  expect([root.dataset.density, currencyMode()]).toEqual(["compact", "pix"]);
  expect(grouping).toHaveReturnedWith({ enabled: false });
  expect(vi.mocked(showToast).mock.calls.map(([text]) => text)).toEqual([
    "Общий список выходов включён",
    "Стартовый экран сохранён",
  ]);
});

test("the reset keeps language, city and the phone's tab bar", () => {
  const kept = { language: "ru", defaultCity: "primorsk", mobileNavPins: { manager: ["today", "team"] } };
  // currencyDisplay is put into the record too, and the reset must drop it along with the look's
  // fields.
  hydrateWith({ ...kept, theme: "light", contrast: "high", lessMotion: true, currencyDisplay: "pix" });
  setCurrencyMode("pix");
  find("#lookResetBtn").click();
  expect([readPrefs(), root.dataset.theme, currencyMode()]).toEqual([kept, "dark", "rub"]);
  expect(toggleHelpMode).toHaveBeenCalledWith(false);
});

test("a dark look is printed in a light one's ink, and comes back", () => {
  hydrateWith({ monoTheme: "dark" });
  // The attributes are read right after each event, so the handlers must switch the look at once
  // and not in a later task.
  const themes = ["beforeprint", "afterprint"].map((moment) => {
    dispatchEvent(new Event(moment));
    return [root.dataset.theme, root.dataset.monoTheme];
  });
  expect(themes).toEqual([
    ["light", "light"],
    ["dark", "dark"],
  ]);
});

test("a device that refuses to store still changes its look until the page is left", () => {
  vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
    throw new DOMException("full", "QuotaExceededError");
  });
  find("#themeToggle").click();
  find("[data-look-contrast=high]").click();
  // After the second click the theme must still be light, which the empty stored record cannot
  // supply: the choice has to be held in memory.
  expect([root.dataset.theme, root.dataset.uiContrast, readPrefs()]).toEqual(["light", "high", {}]);
});

test("the tour starts anew from the beginning", () => {
  find("#lookTourBtn").click();
  expect(restartTour).toHaveBeenCalledExactlyOnceWith("");
});
