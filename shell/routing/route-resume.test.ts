/*
 * Checks which stored record of a person's last place is taken up again, and how its scroll
 * position is reached. The earlier tests hand a text and a moment straight to `readResumeRecord`;
 * the later ones go through `localStorage` and the address, as a start does. All vary one base
 * record, and the address is put back after each test.
 */
import { afterEach, expect, onTestFinished, test } from "vitest";
import { profileKey } from "../../lib/domain/profile-key";
import { DAY_MS } from "../../lib/durations";
import { hearServerClock } from "../../lib/net/server-clock";
import { PREFS_KEY } from "../../lib/prefs";
import { state } from "../state";
import { RESUME_KEY, readResumeRecord } from "./resume-record";
import { restoreLoadedPosition, restoreUiResume } from "./route-resume";
import { setAddress, startPage } from "./router.fixture.ts";

const profile = { role: "admin", accountId: "anna" };
const cities = [{ code: "east", timezone: "Asia/Novosibirsk" }];
const at = Date.parse("2026-07-16T22:00:00+07:00");
const left = { schema: 1, at, actor: "anna", route: "today", city: "east", date: "2026-07-16", top: 840 };
const ownAddress = location.search;

/**
 * By default the record is read at the very moment it was left, so its age is zero and only the
 * change can spoil it.
 */
const read = (change: object, now = at) =>
  readResumeRecord(JSON.stringify({ ...left, ...change }), { actor: "anna", cities, now });

afterEach(() => setAddress(ownAddress));

// The running day turns at 08:00 in the city: at 07:59 the 16th still opens, a minute later the
// 17th. The 10th was not the running day when the record was left, so it stays.
test.each([
  ["the running day, back at night", "2026-07-16", "2026-07-17T07:59:00+07:00", "2026-07-16"],
  ["the running day, back in the morning", "2026-07-16", "2026-07-17T08:00:00+07:00", "2026-07-17"],
  ["an earlier day that was chosen on purpose", "2026-07-10", "2026-07-17T09:00:00+07:00", "2026-07-10"],
])("%s", (_name, date, now, opens) => {
  expect(read({ date }, Date.parse(now))?.date).toBe(opens);
});

test("also on a device whose clock is a day behind, the running day goes on with the city's", () => {
  hearServerClock(new Response(null, { headers: { Date: new Date(Date.now() + DAY_MS).toUTCString() } }));
  onTestFinished(() => localStorage.clear());
  // The device reads 22:00 on the 15th when the city has the 16th, and twelve hours later the city
  // has 10:00 on the 17th. By the device's clock alone the 16th would not count as the running day
  // and would open again.
  const leftAt = at - DAY_MS;
  expect(read({ at: leftAt }, leftAt + DAY_MS / 2)?.date).toBe("2026-07-17");
});

test("a record lasts 24 hours and no moment longer", () => {
  // An age of -1 is a record from the future, which is refused too.
  expect([-1, 0, DAY_MS, DAY_MS + 1].map((age) => read({}, at + age) !== null)).toEqual([false, true, true, false]);
});

test.each([
  { actor: "boris" },
  { schema: 2 },
  { city: "" },
  { city: "west" },
  { date: "2026-02-30" },
  { top: -1 },
  { top: "840" },
])("a record with %j is not used", (change) => expect(read(change)).toBeNull());

test.each([
  { address: "?appv=21&source=apk", resumes: true },
  { address: "?wopen=1", resumes: false },
  { address: "#tasks", resumes: false },
  { prefs: { startRoute: "team" }, resumes: false },
  { prefs: { defaultCity: "east" }, resumes: false },
  { route: "dir", resumes: false },
])("the start %j", ({ address = "", prefs = {}, route = "today", resumes }) => {
  startPage({ profile, cities, summaryCity: "west", dayId: 7 });
  localStorage.setItem(PREFS_KEY, JSON.stringify(prefs));
  localStorage.setItem(RESUME_KEY, JSON.stringify({ ...left, actor: profileKey(profile), route, at: Date.now() }));
  setAddress(address);
  expect(restoreUiResume()).toBe(resumes);
  // A resumed start takes the record's city and clears `dayId`; a refused one must leave both
  // untouched.
  expect(state).toMatchObject(resumes ? { summaryCity: "east", dayId: null } : { summaryCity: "west", dayId: 7 });
});

test("a place below what is drawn so far is reached as the page grows", async () => {
  startPage({ profile, cities, summaryCity: "east", route: "today" });
  localStorage.setItem(RESUME_KEY, JSON.stringify({ ...left, actor: profileKey(profile), at: Date.now() }));
  setAddress("");
  const list = document.body.appendChild(document.createElement("div"));
  onTestFinished(() => list.remove());
  // The page can scroll only a little at first, far short of 840, so the position has to be sought
  // again once the list grows.
  list.style.height = `${innerHeight + 100}px`;
  expect(restoreUiResume()).toBe(true);
  restoreLoadedPosition("today", []);
  await expect.poll(() => scrollY).toBeGreaterThan(0);
  list.style.height = "4000px";
  await expect.poll(() => scrollY).toBe(left.top);
});
