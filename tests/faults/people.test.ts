import { expect, test } from "vitest";
import { ROUTES } from "../../server/domains";
import { CABINET_WRITES } from "./cabinet";
import { DAY_WRITES } from "./day";
import { ELSEWHERE_WRITES } from "./elsewhere";
import { testMoneyWrites } from "./money-write";
import { OFFICE_WRITES } from "./office";
import { OWNERS_WRITES } from "./owners";

/** What lies here carries no money. A route anywhere else is tried above, or named below. */
const WITHOUT_MONEY = [
  // Who somebody is, and what they may see.
  /^\/auth\/|\/api\/(me|profile|user-prefs|my\/(profile|avatar|password|accounts|security|gear|autumn-status))\b/,
  /^\/api\/(admin|access-delegations|security|registrations|widget|push|presence|notifications|quick-links)\b/,
  // What people tell, teach and ask each other.
  /^\/api\/(team-chat|academy|tasks|reminders|posts|broadcasts|documents|document-folders|audit-review|onboarding)\b/,
  /^\/api\/((my\/)?galleries|my\/bug-report|share|summary-notes|payroll\/payout\/note)\b|^\/share-receiver$/,
  // Who comes to work, and where.
  /^\/api\/(leads|interviews|hiring|employees|autumn-status|shift-slots|shift-templates|points|point-coords)\b/,
  /^\/api\/my\/(enroll|availability)\b/,
  // Things, without their prices.
  /^\/api\/(equipment|inventory-access|inventory-audit|inventory\/)/,
  // Files and names beside a sum that has a write of its own.
  /^\/api\/(.*-receipt|expenses\/:id\/files.*|expense-categories.*|addon-products\/:id\/image)$/,
  // Points, counts and rules of the game.
  /^\/api\/(gamif-config|ratings|(my|work-day)\/arena-(events|practice)|work-day\/duels\/(seasons|templates))\b/,
  // A city's founding, chats and teams.
  /^\/api\/(cities(\/preflight|\/:id\/(archive|provision|automation\/verify|team))?|city-provision\/.*)$/,
];

const NOT_TRIED: Readonly<Record<string, string>> = {
  "DELETE /api/cities/:id": "only a city without any record can be deleted",
  "POST /api/check-delivery-inbox/resolve": "closes an event without a check",
  "POST /api/work-day/shift/:id/cancel-test": "takes away a shift without takings",
  "POST /api/work-day/duels/rematch": "the same command as a new duel",
  "POST /api/my/duels/:id/approve": "the same command as its confirmation",
  "POST /api/my/city-duels/:id/confirm": "the same command as the arena's",
  "POST /api/my/duel-preference": "the stake that a form begins with",
  "POST /api/my/goal": "a wish of the photographer's own",
  "PUT /api/goals": "no screen offers it",
  "PUT /api/goals/bonus-rules": "no screen offers it",
  "DELETE /api/goals/bonus-rules/:id": "no screen offers it",
  "PUT /api/goals/apply-bonus": "no screen offers it",
};

testMoneyWrites(ELSEWHERE_WRITES);
// Last, for the cabinet takes the managers' frame out of the page.
testMoneyWrites(CABINET_WRITES);

const tables = [DAY_WRITES, OFFICE_WRITES, OWNERS_WRITES, CABINET_WRITES, ELSEWHERE_WRITES];

test("every write of the server that carries money is tried under faults, or says why not", () => {
  const tried = new Set(tables.flatMap((writes) => Object.values(writes).map(({ route }) => route)));
  const writes = ROUTES.filter(({ method }) => method !== "GET").map(({ method, path }) => ({
    path,
    route: `${method} ${path}`,
  }));
  const forgotten = writes.filter(
    ({ path, route }) => !tried.has(route) && !NOT_TRIED[route] && !WITHOUT_MONEY.some((paths) => paths.test(path)),
  );
  expect(
    forgotten.map(({ route }) => route),
    "give each a row in a table of tests/faults/, or name it in this file as carrying no money",
  ).toEqual([]);

  const known = writes.map(({ route }) => route);
  expect([...tried, ...Object.keys(NOT_TRIED)].filter((route) => !known.includes(route))).toEqual([]);
});
