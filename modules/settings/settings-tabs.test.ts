/*
 * Drives the real tabs and their keyboard handling over a small page with three tabs, where
 * `mayLeave` is a mock and `opened` collects the names of opened tabs. One `tabs` object serves
 * all the tests, so each starts from a reset to the profile tab with `users` hidden. They cover a
 * tab that appears late, the person's own choice meanwhile, the arrow keys and a pane that may not
 * be left.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { AppState } from "../../contracts/state";
import { bindLook } from "../../lib/screen/look/keyboard";
import { find } from "../../page/page.fixture";
import { createSettingsTabs } from "./settings-tabs";

const TABS = ["profile", "look", "users"];
const opened: string[] = [];
const mayLeave = vi.fn((_tab: string) => true);

const tab = (name: string) => find(`[data-page-tab="${name}"]`);
const shownPane = () => find("[data-settings-pane]:not([hidden])").dataset.settingsPane;

document.body.innerHTML = `<section id="settingsPage">
  <div role="tablist">${TABS.map((name) => `<button class="settings-tab" role="tab" data-page-tab="${name}"></button>`).join("")}</div>
  ${TABS.map((name) => `<div data-settings-pane="${name}"></div>`).join("")}
</section>`;
const { signal } = new AbortController();
/**
 * Any route but `settings` makes `tabs.show` only note the name; the next `begin` then opens it.
 */
const state = { route: "summary" } as AppState;
const tabs = createSettingsTabs({ state, signal }, { opened: (name) => opened.push(name), mayLeave });
bindLook(find("#settingsPage"), signal);

beforeEach(() => {
  // Comes first, because a refusal left by an earlier test would block the click below.
  mayLeave.mockReturnValue(true);
  tabs.begin();
  tab("profile").click();
  tab("users").hidden = true;
  // Emptied last, since `begin` and the click add names of their own.
  opened.length = 0;
});

function askForUsers(): void {
  tabs.show("users");
  tabs.begin();
}

test("a tab that is asked for opens once its button is shown, and closes when the right goes", async () => {
  askForUsers();
  tab("users").click();
  expect([shownPane(), opened]).toEqual(["profile", []]);

  tab("users").hidden = false;
  // The button's change reaches the tabs through a `MutationObserver`, which reports only after
  // the running code, hence the polling.
  await expect.poll(shownPane).toBe("users");
  expect(opened).toEqual(["users"]);

  tab("users").hidden = true;
  await expect.poll(shownPane).toBe("profile");
});

test("the person's own choice wins over a tab that is shown late", async () => {
  askForUsers();
  tab("look").click();
  tab("users").hidden = false;
  // Lets the observer's callback run first; without this the check would pass before anything
  // could go wrong.
  await Promise.resolve();
  expect(shownPane()).toBe("look");
});

test("the arrows pass over a hidden tab, and a running access write holds its pane", () => {
  const press = (name: string, key: string) =>
    tab(name).dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true }));
  press("profile", "ArrowLeft");
  expect([shownPane(), document.activeElement]).toEqual(["look", tab("look")]);

  tab("users").hidden = false;
  press("look", "ArrowRight");
  mayLeave.mockReturnValue(false);
  tab("look").click();
  expect(shownPane()).toBe("users");
});
