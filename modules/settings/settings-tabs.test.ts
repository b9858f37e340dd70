import { beforeEach, expect, test, vi } from "vitest";
import type { AppState } from "../../contracts/state";
import { bindLook } from "../../lib/screen/look/keyboard";
import { find } from "../../page/page.fixture";
import { settingsTabs } from "./settings-tabs";

const TABS = ["profile", "look", "users"];
const loads: string[] = [];
const releaseAccessPane = vi.fn(() => true);

const tab = (name: string) => find(`[data-page-tab="${name}"]`);
const shownPane = () => find("[data-settings-pane]:not([hidden])").dataset.settingsPane;

document.body.innerHTML = `<section id="settingsPage">
  <div role="tablist">${TABS.map((name) => `<button class="settings-tab" role="tab" data-page-tab="${name}"></button>`).join("")}</div>
  ${TABS.map((name) => `<div data-settings-pane="${name}"></div>`).join("")}
</section>`;
settingsTabs.bind({
  getState: () => ({ route: "summary" }) as AppState,
  frontendApiFunction: (_module, name) => () => loads.push(name),
  releaseAccessPane,
  bringPane() {},
});
bindLook(find("#settingsPage"), new AbortController().signal);

beforeEach(() => {
  vi.stubGlobal("loadAccessDelegations", () => {});
  releaseAccessPane.mockReturnValue(true);
  settingsTabs.setupSettingsTabs();
  tab("profile").click();
  tab("users").hidden = true;
  loads.length = 0;
});

function askForUsers(): void {
  settingsTabs.openSettingsSection("users");
  settingsTabs.setupSettingsTabs();
}

test("a tab that is asked for opens once its button is shown, and closes when the right goes", async () => {
  askForUsers();
  tab("users").click();
  expect([shownPane(), loads]).toEqual(["profile", []]);

  tab("users").hidden = false;
  await expect.poll(shownPane).toBe("users");
  expect(loads).toEqual(["loadUserGrants"]);

  tab("users").hidden = true;
  await expect.poll(shownPane).toBe("profile");
});

test("the person's own choice wins over a tab that is shown late", async () => {
  askForUsers();
  tab("look").click();
  tab("users").hidden = false;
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
  releaseAccessPane.mockReturnValue(false);
  tab("look").click();
  expect(shownPane()).toBe("users");
});
