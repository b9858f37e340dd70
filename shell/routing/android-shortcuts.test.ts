/*
 * Runs the shortcut sync against a stubbed native shell and records the links it would follow, so
 * that role, version and repetition can be checked without leaving the page.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { syncAndroidRoleShortcuts } from "./android-shortcuts";

function linksAfterClick(appVersion: number, profile: object): string[] {
  vi.stubGlobal("TarkelNativeShell", { bundled: true, appVersion });
  const followed: string[] = [];
  vi.spyOn(HTMLAnchorElement.prototype, "click").mockImplementation(function (this: HTMLAnchorElement) {
    followed.push(this.href);
  });
  syncAndroidRoleShortcuts(profile);
  // Stands in for the person's gesture, without which no link is followed.
  document.body.click();
  return followed;
}

// A signature left by one case would keep the next one silent.
beforeEach(() => localStorage.clear());

test.each([
  [20, { role: "employee", is_owner: true }, ["revarevuz://shortcuts?role=employee&items=check%2Cshifts%2Cacademy"]],
  [
    20,
    { access_role: "regional", can_approve: true },
    ["revarevuz://shortcuts?role=regional&items=regional%2Ctasks%2Cshifts"],
  ],
  [20, { access_role: "recruiter" }, []],
  [19, { is_owner: true }, []],
])("app version %i and %j", (version, profile, links) => {
  expect(linksAfterClick(version, profile)).toEqual(links);
});

test("the app is told once per version and role", () => {
  // The second 20 finds its signature stored, while 21 makes a new one.
  expect([20, 20, 21].map((version) => linksAfterClick(version, { is_owner: true }).length)).toEqual([1, 0, 1]);
});
