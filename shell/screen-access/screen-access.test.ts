/*
 * Checks which navigation each kind of profile ends up with. signIn puts a profile into the state
 * and applies the access, shown reads back the entries that are still visible, and the tests
 * compare them with lists of routes. The last group works the settings card and the phone's tab
 * bar, including stored choices and a storage that refuses to write. State, hash, preferences and
 * page are shared, so they are set anew before each test.
 */
import { beforeEach, describe, expect, test, vi } from "vitest";
import type { SignedInProfile } from "../../contracts/profile";
import { readPrefs, writePrefs } from "../../lib/prefs";
import { find, showPartials } from "../../page/page.fixture.ts";
import { state } from "../state";
import { applyHiringOnlyAccess, applyScreenAccess, rights } from "./index";

/**
 * Other sidebar entries are left out of the comparison. Results come in page order, not in this
 * one.
 */
const GUARDED = ["dir", "regional", "approvals", "recruiting", "leaderboard", "goals", "history", "integrity"];
/**
 * rightsOf grants viewAll only when both are set.
 */
const OBSERVER = { read_only_admin: true, can_view_all: true };

function signIn(profile: SignedInProfile): void {
  // The profile is spread last, so it may bring its own role; without one it is a manager.
  state.profile = { role: "manager", ...profile };
  applyScreenAccess();
}

function shown(selector: string): string[] {
  // closest tests the entry and its ancestors, so an entry inside a hidden parent does not count
  // as shown.
  const entries = [...document.querySelectorAll<HTMLElement>(selector)].filter((entry) => !entry.closest("[hidden]"));
  // An entry without a route, such as «Ещё», is named by its text.
  return entries.map((entry) => entry.dataset.route ?? entry.textContent);
}

const bar = () => shown(".tabbar-item").join(" ");
const note = () => find("[data-mobile-nav-note]").textContent;
/**
 * A click toggles, so it also unpins a section that is pinned.
 */
const tick = (route: string) => find(`[data-mobile-nav-pin][value=${route}]`).click();

beforeEach(async () => {
  writePrefs({});
  location.hash = "";
  state.route = "today";
  await showPartials("sidebar", "topbar", "modules/settings/look.html");
  // The bar starts hidden; applying the access shows it to every mobile role but "employee".
  document.body.insertAdjacentHTML("beforeend", '<nav class="bottom-tabbar" hidden></nav>');
});

// Each row holds a profile, its guarded entries and its tabs. The owner's row shows the fallback:
// of the chief's defaults home, dir and approvals only home is permitted, which is fewer than two
// pins, so the first four offered routes are used: home, today, interviews and hiring.
test.each<[SignedInProfile, string, string]>([
  [{}, "leaderboard history", "today shifts tasks Ещё"],
  [{ is_admin: true }, "leaderboard history integrity", "today tasks summary Ещё"],
  [{ is_admin: true, can_view_audit: null }, "leaderboard history integrity", "today tasks summary Ещё"],
  [{ is_admin: true, can_view_audit: false }, "leaderboard history", "today tasks summary Ещё"],
  [{ can_manage_users: true }, "recruiting leaderboard history", "today tasks summary Ещё"],
  [{ access_role: "regional" }, "leaderboard history", "tasks shifts Ещё"],
  [
    { access_role: "regional", can_view_regional: true, regional_cities: [] },
    "regional leaderboard history",
    "regional tasks shifts Ещё",
  ],
  [
    { can_view_regional: true, regional_cities: ["aksai"] },
    "regional recruiting leaderboard history",
    "today shifts tasks Ещё",
  ],
  [{ can_approve: true }, "dir approvals leaderboard history", "home dir approvals Ещё"],
  [{ can_approve: true, read_only: true }, "dir leaderboard history", "home dir Ещё"],
  [{ is_owner: true }, "leaderboard history", "home today interviews hiring Ещё"],
  [OBSERVER, "dir regional approvals leaderboard history integrity", "home dir approvals Ещё"],
  [{ can_view_all: true }, "leaderboard history", "today shifts tasks Ещё"],
  [{ hiring_only: true, is_admin: true, can_approve: true }, "recruiting", "recruiting interviews leads"],
  [{ role: "employee", can_view_regional: true }, "leaderboard", ""],
  [{ accessState: "revoked", is_admin: true, can_approve: true }, "", ""],
])("%j is shown: %s", (profile, entries, tabs) => {
  signIn(profile);
  const guarded = shown(".nav-item").filter((route) => GUARDED.includes(route));
  expect([guarded.join(" "), bar()]).toEqual([entries, tabs]);
});

test("some flags count only as the boolean true", () => {
  // Parsed from JSON to get values past the type check. The "1" is enough for regional, but
  // recruiting wants the boolean true; a read_only of 1 does not make the profile read-only, so it
  // still approves.
  signIn(JSON.parse('{"can_view_regional":"1","regional_cities":["aksai"],"read_only":1,"can_approve":1}'));
  expect([rights().regional, rights().recruiting, rights().approve]).toEqual([true, false, true]);
});

test("an observer sees approvals and analytics but approves nothing", () => {
  // Being read-only takes approve away, while viewAll grants approvals and analytics by itself.
  signIn({ ...OBSERVER, can_approve: true });
  expect([rights().approvals, rights().analytics, rights().approve]).toEqual([true, true, false]);
});

// Goals are closed to everybody and lead to the team, dir falls back to the summary, and history
// is open to a manager, so the hash stays empty.
test.each([
  ["dir", "#summary"],
  ["goals", "#team"],
  ["history", ""],
])("a manager on %s is led to «%s»", (route, target) => {
  state.route = route;
  signIn({});
  expect(location.hash).toBe(target);
});

test("a recruiter keeps three screens, the password and the way out, however often it is applied", () => {
  signIn({ access_role: "recruiter" });
  // signIn has applied the lockdown already; this second call must not add another leads entry.
  applyHiringOnlyAccess();
  // Opened first, since shown skips whatever lies in a hidden ancestor.
  find("#profileMenu").hidden = false;
  expect(shown(".nav-item")).toEqual(["recruiting", "interviews", "leads"]);
  expect(shown(".profile-menu-item")).toEqual(["Сменить пароль", "Выйти из всех аккаунтов"]);
  expect([find(".brand").getAttribute("href"), find("[data-mobile-nav-card]").hidden]).toEqual(["#recruiting", true]);
});

describe("the phone's tab bar", () => {
  // Repeats, unknown values and forbidden routes fall out, and the stored order stays: the second
  // list leaves team and finance. The third leaves only home, so the defaults return, as they do
  // for a string that is no list.
  test.each<[unknown, string]>([
    [["team", "home", "chats", "today", "duels"], "team home chats today Ещё"],
    [["team", "team", "dir", "nothing", null, "finance"], "team finance Ещё"],
    [["dir", "home"], "today shifts tasks Ещё"],
    ["today,team", "today shifts tasks Ещё"],
  ])("stored pins %j read as %s", (manager, tabs) => {
    // Written before the sign-in, because the bar reads the preferences while it is drawn.
    writePrefs({ mobileNavPins: { manager } });
    signIn({});
    expect(bar()).toBe(tabs);
  });

  test("rights add their sections at fixed places of the list", () => {
    signIn({ can_manage_users: true, can_view_regional: true });
    const pins = document.querySelectorAll<HTMLInputElement>("[data-mobile-nav-pin]");
    // The manager's own row lacks regional, which is put right after home; recruiting comes with
    // the common options, between galleries and chats.
    expect([...pins].map(({ value }) => value).join(" ")).toMatch(/ home regional .* galleries recruiting chats$/);
  });

  test("the card keeps between two and four pins, in the order of its list", () => {
    signIn({});
    // Unpinning tasks leaves two pins; unpinning shifts as well would leave one and is refused.
    tick("tasks");
    tick("shifts");
    expect([note(), bar()]).toEqual(["Оставь минимум 2 раздела", "today shifts Ещё"]);
    // team and interviews fill the four places, so chats would be a fifth. The bar follows the
    // settings list, not the order of the clicks.
    for (const route of ["team", "interviews", "chats"]) tick(route);
    expect([note(), bar()]).toEqual(["Можно закрепить максимум 4 раздела", "today interviews shifts team Ещё"]);
    expect(document.querySelectorAll("[data-mobile-nav-pin]:checked")).toHaveLength(4);
    expect(shown(".tabbar-item.active")).toEqual(["today"]);
  });

  test("the classic bar has no «Ещё», and the reset leaves the rest of the record", () => {
    writePrefs({ theme: "light" });
    signIn({});
    tick("team");
    find("[name=mobileNavMode][value=classic]").click();
    expect(bar()).toBe("today duels shifts summary finance");
    // No other role has a stored choice, so both navigation fields disappear and the theme
    // remains.
    find("[data-mobile-nav-reset]").click();
    expect([bar(), readPrefs()]).toEqual(["today shifts tasks Ещё", { theme: "light" }]);
  });

  test("a choice that the device refuses is taken back", () => {
    signIn({});
    // From here on each write to storage fails, as it does when the quota is used up.
    vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
      throw new DOMException("full", "QuotaExceededError");
    });
    find("[name=mobileNavMode][value=classic]").click();
    const mode = find<HTMLInputElement>("[name=mobileNavMode]:checked").value;
    expect([note(), mode]).toEqual(["Не удалось сохранить на этом устройстве", "custom"]);
  });

  test("it follows another tab's choice and is otherwise left alone", () => {
    signIn({});
    const first = find(".tabbar-item");
    // Role, mode and routes are unchanged, so the bar must not be rebuilt and the same element
    // stays in the page.
    dispatchEvent(new Event("tarkel-user-prefs-hydrated"));
    expect(first.isConnected).toBe(true);
    writePrefs({ mobileNavPins: { manager: ["team", "home"] } });
    // A browser sends this event to the other tabs, not to the one that wrote, so the test sends
    // it itself.
    dispatchEvent(new StorageEvent("storage", { key: "tk:prefs" }));
    expect(bar()).toBe("team home Ещё");
  });
});
