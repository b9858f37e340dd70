// Who is paid for a day, and by which terms, whatever happened to it and to its city. `termsOn` says the order.
import { expect, test } from "vitest";
import type { DirectorPayrollReply } from "../../contracts/director";
import type { WorkDayReply } from "../../contracts/workday-api";
import { DAY_MS } from "../../lib/durations";
import { earnerOn } from "../cities/regionals";
import { lockMonth } from "../closure/closure.fixture";
import { planOf } from "../day-plan/plans";
import { TEST_DATE } from "../in-process";
import { openCity } from "../summary/summary.fixture";

/**
 * Opens a city with an emptied plan for the day and answers two things bound to it: `acts`, the
 * steps a case can take, and `paid`, which sums up who earns what after them. The steps share one
 * world and one clock, so what a step does depends on those before it.
 */
function openOffice(code: string) {
  const { server, owner, city, post } = openCity(code);
  planOf(city, TEST_DATE).rows.length = 0;

  // Any status but 200 throws with the server's message. A refused step so fails its case on the
  // spot, instead of passing unnoticed and leaving a wrong result to explain at the end.
  async function demand(reply: ReturnType<typeof post>) {
    const { status, body } = await reply;
    if (status !== 200) throw new Error(`${status}: ${body.error}`);
  }
  const name = (login: string) => demand(post("/api/director/city-leader", { tgId: String(server.account(login).id) }));
  /** A manager of this city, who also may approve. */
  function as(login: string, path: "commit" | "reopen", more: object) {
    // The right to approve is given just before the request, so that a login without it is not
    // turned down for that. What a case then shows is how far the new terms reach for this person.
    server.switches.setRights(login, { can_approve: true });
    // `terms: "present"` asks for the rates and shares of now; "agreed", as the plain reopening
    // sends, asks for those the day already had.
    const chosen = { city: code, date: TEST_DATE, terms: "present", ...more };
    return server.api(login).post(`/api/work-day/${path}`, chosen);
  }
  const settings = (body: object) => demand(owner.send("PATCH", `/api/cities/${city.id}`, body));
  const duel = { challengerCity: code, opponentCity: "primorsk", metric: "total_revenue", duelMode: "day" };

  const acts = {
    close: () => demand(post("/api/work-day/commit", { date: TEST_DATE, status: "closed" })),
    "close anew": () => demand(post("/api/work-day/commit", { date: TEST_DATE, status: "closed", terms: "present" })),
    reopen: () => demand(post("/api/work-day/reopen", { date: TEST_DATE, reason: "чек", terms: "agreed" })),
    "reopen anew": () => demand(post("/api/work-day/reopen", { date: TEST_DATE, reason: "чек", terms: "present" })),
    "close anew as its leader": () => demand(as("manager", "commit", { status: "closed" })),
    "close anew as its regional manager": () => demand(as("regional", "commit", { status: "closed" })),
    "reopen anew as its leader": () => demand(as("manager", "reopen", { reason: "чек" })),
    "reopen anew as its next leader": () => demand(as("admin", "reopen", { reason: "чек" })),
    "next day": async () => server.switches.setClock(server.world.now() + DAY_MS),
    // Moves all that `paid` prints: the share from 30 to 50, the regional manager, the
    // photographers' rates, and the leader from `manager` to `admin`. A day that follows all of it
    // reads as PRESENT, one that follows none as FORMER.
    change: async () => {
      await settings({ admin_pct: 0.5, regional_tg: "regional2" });
      await demand(
        post("/api/rates", { tiers: { П: [1, 1, 1], Н: [1, 1, 1], Ш: [1, 1, 1], СШ: [1, 1, 1], ПРО: [1, 1, 1] } }),
      );
      await name("admin");
    },
    "change back": async () => {
      // The rates stay as `change` left them. A day that followed this step too would read "Ольга
      // regional 30 8", which neither FORMER nor PRESENT matches, so the case that uses it can
      // tell.
      await settings({ admin_pct: 0.3, regional_tg: "regional" });
      await name("manager");
    },
    "win a duel": async () => {
      // The duel is created as already active and finished by the id from the first reply, so it
      // is decided when the next step runs. The stake itself does not show in `paid`, which prints
      // only names and percentages.
      const { body } = await post("/api/work-day/city-duels", { ...duel, stakeAmount: 500, activateDirect: true });
      await demand(post(`/api/work-day/city-duels/${body.id}/action`, { action: "finish", reason: "пора" }));
    },
    "close and reopen the month": async () => {
      // The lock is put straight into the world, the reopening goes through the API. Afterwards
      // the month is open again but has been closed once, and that is what the case is about.
      lockMonth(server.world, TEST_DATE);
      await demand(owner.post("/api/dir/month-closure/reopen", { month: TEST_DATE.slice(0, 7) }));
    },
    "pay the leader": async () => {
      // The mark names the sum that the payroll shows at this moment, in hundredths of the unit.
      // The payroll reports an open day as blocked, so a case closes the day before it takes this
      // step.
      const expectedAmountMinor = (await salaryDay())?.salaryMinor;
      await demand(post("/api/director/city-leader-salary/mark", { date: TEST_DATE, paid: true, expectedAmountMinor }));
    },
    "pay the regional manager": () =>
      demand(post("/api/regional-salary-marks", { date: TEST_DATE, kind: "regional", paid: true })),
    "name Инна": () => name("manager2"),
    "name Айгуль": () => name("regional2"),
  };

  // Reads the payroll anew at each call, so it answers the state after the latest step. Undefined
  // if the month has no row for this city or no such day.
  async function salaryDay() {
    const { byCity } = (await owner.get<DirectorPayrollReply>(`/api/dir-payroll?month=${TEST_DATE.slice(0, 7)}`)).body;
    const days = byCity.find((row) => row.city === code)?.leaderSalaryDays;
    return days?.find(({ date }) => date === TEST_DATE);
  }

  /** The leader and the regional manager; the leader's share, and what the photographers get of their takings, in per cent. */
  async function paid() {
    // The leader's name comes from the payroll, the percentages from the day's finance, and the
    // regional manager straight from the world: three places that have to agree on one day.
    const { finance } = (await owner.get<WorkDayReply>(`/api/work-day?city=${code}&date=${TEST_DATE}`)).body;
    // What add-ons bring the photographers is taken out first, so the figure moves with their
    // rates on takings alone.
    const rate = Math.round((100 * (finance.photoSalary - finance.addonSalary)) / finance.sum);
    // The share is a fraction, so 0.3 prints as 30. Where nobody leads, the name is empty and the
    // whole string begins with a space.
    return [
      (await salaryDay())?.leaderName.split(" ")[0],
      earnerOn(city, TEST_DATE, "regional").username,
      finance.adminPct * 100,
      rate,
    ].join(" ");
  }
  return { acts, paid };
}

/**
 * Taken from the keys of `acts`, so a misspelt step in a table is a type error.
 */
type Act = keyof ReturnType<typeof openOffice>["acts"];

/**
 * Leader, regional manager, leader's share, photographers' rate: the day before `change`. PRESENT
 * is the same day after it.
 */
const FORMER = "Ольга regional 30 43";
const PRESENT = "Оксана regional2 50 8";

// The titles read on from row to row. A mixed result shows which parts moved: "Ольга regional 30
// 8" has the new rates but keeps the people and the share, as when the leader closes the day anew
// and may not raise their own part. "Ольга regional2 50 8" keeps only the leader, whose share was
// staked in a duel.
test.each<[string, Act[], string]>([
  ["the running day follows every change", ["change", "close"], PRESENT],
  ["also opened again by its leader", ["close", "reopen anew as its leader", "change", "close"], PRESENT],
  ["a closed day keeps its own", ["close", "change"], FORMER],
  ["so does one that is closed only after it has ended", ["next day", "change", "close"], FORMER],
  ["or by new rates and shares, still for who had it", ["next day", "change", "close anew"], "Ольга regional 50 8"],
  ["but nobody sets their own share", ["next day", "change", "close anew as its leader"], "Ольга regional 30 8"],
  ["whichever it is", ["next day", "change", "close anew as its regional manager"], "Ольга regional 30 8"],
  ["opened again, it goes on as it was", ["close", "next day", "change", "reopen", "close"], FORMER],
  ["or anew", ["close", "next day", "change", "reopen anew", "close"], PRESENT],
  [
    "but not with another share for who opens it",
    ["close", "next day", "change", "reopen anew as its leader", "close"],
    "Ольга regional 30 8",
  ],
  ["nor for who leads by now", ["close", "change", "reopen anew as its next leader", "close"], "Ольга regional 30 8"],
  [
    "and by those, whatever comes later",
    ["close", "next day", "change", "reopen anew", "next day", "change back", "close"],
    PRESENT,
  ],
  [
    "in a month that was closed nobody pays it anew",
    ["close", "next day", "close and reopen the month", "change", "reopen anew", "close"],
    FORMER,
  ],
  [
    "but whoever has been paid for it stays",
    ["close", "next day", "pay the leader", "pay the regional manager", "change", "reopen anew", "close"],
    "Ольга regional 50 8",
  ],
  ["a decided duel keeps who has staked the share", ["win a duel", "change", "close"], "Ольга regional2 50 8"],
  ["also once the day is paid anew", ["win a duel", "close", "change", "reopen anew", "close"], "Ольга regional2 50 8"],
])("%s: %j", async (_case, steps, expected) => {
  const { acts, paid } = openOffice("severogorsk");
  // One after another, since the order is what is tested: "close, change" leaves FORMER, "change,
  // close" gives PRESENT.
  for (const step of steps) await acts[step]();
  expect(await paid()).toBe(expected);
});

// This city starts without a leader. Whoever is named later gets the waiting day; another name
// replaces them on the same day, as a correction, but no longer after the clock has moved on by a
// day.
test.each<[string, Act[], string]>([
  ["a day that nobody led waits for a leader", ["close", "next day"], ""],
  ["who is paid for it", ["close", "next day", "name Инна"], "Инна"],
  ["and stays so when the next one is named", ["close", "next day", "name Инна", "next day", "name Айгуль"], "Инна"],
  ["unless that puts a slip right", ["close", "next day", "name Инна", "name Айгуль"], "Айгуль"],
])("%s: %j", async (_case, steps, expected) => {
  const { acts, paid } = openOffice("kedrovsk");
  for (const step of steps) await acts[step]();
  // Only the leader matters here. The leading space of a day without one makes the first word
  // empty, as the first row expects.
  expect((await paid()).split(" ")[0]).toBe(expected);
});
