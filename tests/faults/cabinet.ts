// What photographers enter in their cabinet, what is staked in duels, and what is changed from other places.
import { globals } from "../../lib/globals";
import { mountCabinet } from "../../modules/portal/cabinet.fixture";
import { openChecks } from "../../modules/portal/checks/checks.fixture";
import { TIMUR } from "../../server/arena/arena.fixture";
import { cityByCode } from "../../server/ground/rights";
import { type InProcessServer, TEST_DATE } from "../../server/in-process";
import { dayOf } from "../../server/workday/days";
import { activeChecks } from "../../server/workday/records";
import { press, pressUntil, type } from "./hands";
import type { MoneyWrites } from "./money-write";
import { STAKE, statusOf } from "./staked";

/**
 * Must be the city whose day the logins below write to, since `held` reads that day from the
 * server's world and not from the page.
 */
const CITY = "severogorsk";

const today = ({ world }: InProcessServer) => dayOf(cityByCode(world, CITY), TEST_DATE);
/**
 * Lists the amounts of active checks that carry an `entry` and drops the others. A write that took
 * effect twice would show as [650, 650] instead of the expected [650].
 */
const enteredBy = (server: InProcessServer) =>
  activeChecks(today(server)).flatMap(({ entry, amount }) => (entry ? [amount] : []));

/**
 * Called with a tab and a login, it returns the `open` step that later receives the server.
 */
const cabinet =
  (tab: string, login = "photographer") =>
  async (server: InProcessServer) => {
    const mounted = await mountCabinet(tab, login, { server });
    // The selector matches the block only while it is closed, so a repeated press cannot fold it
    // up again once it is open.
    if (tab === "duels") await pressUntil("#portalDuelsPaid:not([open]) > summary", "#portalDuelsPaid[open]");
    return mounted;
  };

/**
 * Sends the duel through the API, with no page involved, so that one is waiting when the second
 * login opens the tab to accept it.
 */
const challenge = (server: InProcessServer) =>
  server
    .api("photographer")
    .post("/api/my/duels", { date: TEST_DATE, opponentEmployeeId: TIMUR, stakeAmount: STAKE, durationMinutes: 60 });

export const CABINET_WRITES: MoneyWrites = {
  "a photographer's check": {
    route: "POST /api/my/check",
    login: "photographer",
    open: openChecks,
    async make() {
      await press("#checkAddBtn");
      await type("#checkAmountInput", "650");
      await press("#checkSubmit");
    },
    held: enteredBy,
    once: [650],
    unanswered: "waits",
    addsUp: true,
  },
  "a photographer's corrected check": {
    route: "PATCH /api/my/checks/:id",
    login: "photographer",
    // A correction needs a check to correct, so this enters one of 500 and leaves its editor open
    // for `make`.
    async open(server) {
      const mounted = await openChecks(server);
      // On a server that already has an entered check, no second one is added. Otherwise the list
      // would hold two amounts and could not end as [900].
      if (enteredBy(server).length) return mounted;
      await press("#checkAddBtn");
      await type("#checkAmountInput", "500");
      await press("#checkSubmit");
      await press("[data-edit-check]");
      return mounted;
    },
    // Replaces the 500 in the open editor. The same field and button serve a new check, so `held`
    // tells the two apart: [900] is a correction, [500, 900] would be an addition.
    async make() {
      await type("#checkAmountInput", "900");
      await press("#checkSubmit");
    },
    held: enteredBy,
    once: [900],
    unanswered: "waits",
  },
  "a photographer's add-on sale": {
    route: "POST /api/my/addon-sales",
    login: "photographer",
    async open(server) {
      const mounted = await openChecks(server);
      await globals.openAddonSaleDialog();
      return mounted;
    },
    async make() {
      await press('[data-product-id="2"] [data-addon-select]');
      await press("#addonSaleSubmit");
    },
    // Counts the sales with a `clientKey` over all shifts of the day; sales without one are left
    // out of the count.
    held: (server) => today(server).shifts.flatMap(({ sales }) => sales.filter(({ clientKey }) => clientKey)).length,
    once: 1,
    unanswered: "waits",
    addsUp: true,
  },
  "a photographer's challenge": {
    route: "POST /api/my/duels",
    login: "photographer",
    open: cabinet("duels"),
    // The stake is typed before the opponent's button is pressed, and the challenge still has to
    // be confirmed in the review that follows.
    async make() {
      await type("#portalDuelStake", String(STAKE));
      await press(`[data-my-duel-create="${TIMUR}"]`);
      await press('.arena-review [value="confirm"]');
    },
    held: statusOf,
    once: ["pending"],
    unanswered: "waits",
  },
  "a challenge that is accepted": {
    route: "POST /api/my/duels/:id/confirm",
    login: "photographer2",
    before: challenge,
    open: cabinet("duels", "photographer2"),
    async make() {
      await press("[data-my-duel-confirm]");
      await press('.arena-review [value="confirm"]');
    },
    held: statusOf,
    once: ["active"],
    unanswered: "waits",
  },
};
