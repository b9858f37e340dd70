// The money of a city's office: payouts, marks, plans, expenses, penalties, bonuses.

import { globals } from "../../lib/globals";
import { asRecord } from "../../lib/parse";
import { bonusesOf } from "../../server/bonuses/records";
import { expensesOf } from "../../server/expenses/records";
import { cityByCode } from "../../server/ground/rights";
import type { InProcessServer } from "../../server/in-process";
import { knownPayouts } from "../../server/payroll/records";
import { penaltiesOf } from "../../server/penalties/records";
import { expense } from "../../server/summary/summary.fixture";
import { dayOf } from "../../server/workday/days";
import { mountScreen } from "../support/mount-screen";
import { agree, at, explain, press, type } from "./hands";
import type { MoneyWrites } from "./money-write";

/**
 * The helper screen() passes no city to mountScreen, while the checks below read this one, so the
 * two have to coincide.
 */
const CITY = "severogorsk";
/**
 * Typed as the reason and then searched for in the records: it is how the cancelled penalty is
 * recognised.
 */
const NO_LINE = "Не было связи в павильоне";
const YESTERDAY = "2026-07-15";
const cityOf = ({ world }: InProcessServer) => cityByCode(world, CITY);
/**
 * Takes the server last, so that the table below can be built while the module loads, before any
 * server exists.
 */
const screen = (name: string, login: string) => (server: InProcessServer) => mountScreen(name, login, { server });
const paymentsOf = (server: InProcessServer) => dayOf(cityOf(server), YESTERDAY).payments;
/**
 * A cell in the summary's row for YESTERDAY, the same day whose payments are read back through
 * paymentsOf.
 */
const dayCell = (column: string) => `#summaryTable tr[data-date="${YESTERDAY}"] [data-col="${column}"]`;

/** An expense of 700 that waits for its approval, and an approved one of 1500. */
const withExpenses = (server: InProcessServer) =>
  expensesOf(cityOf(server)).push(
    expense("2026-07-16", 700, { id: "waits", approval: "pending" }),
    expense("2026-07-16", 1500, { id: "stands" }),
  );
/**
 * Looks the record up anew at each call, so it shows the state after the write. Undefined means
 * that there is no such expense.
 */
const expenseOf = (id: string) => (server: InProcessServer) =>
  expensesOf(cityOf(server)).find((record) => record.id === id);
/**
 * Fits held as it is: "waits" gives "pending" before the write and "approved" after it.
 */
const approvalOf = (id: string) => (server: InProcessServer) => expenseOf(id)(server)?.approval;

/**
 * Mounts the screen first and only then opens the analytics, for the first employee in the city's
 * list.
 */
async function openAnalytics(server: InProcessServer, login: string) {
  const mounted = await mountScreen("team.analytics", login, { server });
  await globals.openEmployeeAnalytics({ id: cityOf(server).employees[0]?.id });
  return mounted;
}

/**
 * In each entry, open brings up the screen, make performs the write by hand, and held asks the
 * server rather than the screen what came of it. The answer after one write is given as once.
 * Where a write needs something to act upon, before puts it there.
 */
export const OFFICE_WRITES: MoneyWrites = {
  "a payout": {
    route: "POST /api/payroll/payout",
    login: "manager",
    open: screen("payroll", "manager"),
    async make() {
      await press('[data-payout-emp][aria-label="Выплатить Анна Ветрова"]');
      // Typed with a space, as people group thousands; the record must still hold the number 1235.
      await type("#payoutForm [name=amount]", "1 235");
      await press("#payoutForm [type=submit]");
    },
    // Only the submit is pressed, so the form has to be open still, with its amount in place.
    again: () => press("#payoutForm [type=submit]"),
    // Counts by the sum: a payout written twice would give 2 instead of 1.
    held: (server) => knownPayouts(cityOf(server)).filter(({ amount }) => amount === 1235).length,
    once: 1,
    unanswered: "repeats",
    addsUp: true,
  },
  "a day's transfer": {
    route: "POST /api/shipment-marks",
    login: "owner",
    open: screen("summary", "owner"),
    make: () => press(`${dayCell("sent")} .ship-toggle`),
    // Compared with undefined, so that a marked amount of 0 would count as marked too.
    held: (server) => paymentsOf(server).shipment.markedAmount !== undefined,
    once: true,
    unanswered: "asks",
  },
  "a day's pay of the regional manager": {
    route: "POST /api/regional-salary-marks",
    login: "owner",
    open: screen("summary", "owner"),
    make: () => press(`${dayCell("regional")} .ship-toggle`),
    held: (server) => paymentsOf(server).regional.markedAmount !== undefined,
    once: true,
    unanswered: "asks",
  },
  "a month's target": {
    route: "PUT /api/targets",
    login: "admin",
    open: screen("summary", "admin"),
    // Nothing is pressed afterwards: entering the value is the whole action.
    make: () => type("#summaryTargetInput", "150000"),
    // An admin writes the target, and it is read back through the API as the owner.
    held: async (server) => (await server.api("owner").get(`/api/targets?city=${CITY}&month=2026-07`)).body.target,
    once: 150_000,
    unanswered: "reads",
  },
  "a decade's target": {
    route: "POST /api/decade-targets",
    login: "admin",
    open: screen("summary", "admin"),
    make: () => type('#summaryTable [data-decade="3"]', "700000"),
    // The targets come keyed by decade; the 3 here is the same decade as in the selector above.
    held: async (server) =>
      asRecord((await server.api("owner").get(`/api/decade-targets?city=${CITY}&month=2026-07`)).body.targets)[3],
    once: 700_000,
    unanswered: "reads",
  },

  "a new expense": {
    route: "POST /api/expenses",
    login: "manager",
    // The dialog is opened through the global function once the screen is mounted, not by a button
    // on a page.
    async open(server) {
      const mounted = await mountScreen("expenses.dialogs", "manager", { server });
      await globals.openExpenseDialog();
      return mounted;
    },
    async make() {
      await type("#expenseForm [name=amount]", "1234");
      await press("#expenseForm [type=submit]");
    },
    again: () => press("#expenseForm [type=submit]"),
    // The form keeps what was typed, so going on is the same single press as trying again.
    resume: () => press("#expenseForm [type=submit]"),
    held: (server) => expensesOf(cityOf(server)).filter(({ amount }) => amount === 1234).length,
    once: 1,
    unanswered: "repeats",
    addsUp: true,
  },
  "an expense's new sum": {
    route: "PATCH /api/expenses/:id",
    login: "manager",
    before: withExpenses,
    open: screen("finance", "manager"),
    // This sum is saved when the field is left, hence the blur after typing. Were the field not
    // found, nothing would be left and the sum would stay at 700.
    make: async () => {
      const amount = '[data-id="waits"] [data-edit="amount"]';
      await type(amount, "800");
      at(amount)?.blur();
    },
    held: (server) => expenseOf("waits")(server)?.amount,
    once: 800,
    unanswered: "reads",
  },
  "an expense's deletion": {
    route: "DELETE /api/expenses/:id",
    login: "manager",
    before: withExpenses,
    open: screen("finance", "manager"),
    // The deletion asks for a reason before it is sent, and explain gives one.
    async make() {
      await press('[data-id="waits"] [data-action="delete"]');
      await explain();
    },
    // The question stays with its reason.
    again: () => explain(),
    // A deleted expense stays in the list with a mark. Were the record itself gone, this would
    // give false and the check would fail.
    held: (server) => Boolean(expenseOf("waits")(server)?.deleted),
    once: true,
    unanswered: "repeats",
  },
  "an expense's approval": {
    route: "POST /api/expenses/:id/approval",
    login: "owner",
    before: withExpenses,
    open: screen("approvals", "owner"),
    make: () => press('[data-id="waits"] [data-approval-action="approve"]'),
    held: approvalOf("waits"),
    once: "approved",
    unanswered: "reads",
  },
  "the approval of a city's expenses": {
    route: "POST /api/expenses/approve-all",
    login: "owner",
    before: withExpenses,
    open: screen("approvals", "owner"),
    // The city's button brings up a question, and nothing is approved until it is agreed to. The
    // outcome is read from the one expense that was pending.
    async make() {
      await press(`[data-apvb-city="${CITY}"]`);
      await agree();
    },
    held: approvalOf("waits"),
    once: "approved",
    unanswered: "reads",
  },
  "the approval of all cities' expenses": {
    route: "POST /api/expenses/approve-all-cities",
    login: "owner",
    before: withExpenses,
    open: screen("approvals", "owner"),
    async make() {
      await press("[data-apvb-approve-all]");
      await agree();
    },
    held: approvalOf("waits"),
    once: "approved",
    unanswered: "reads",
  },
  "a penalty's cancellation": {
    route: "POST /api/system/unclosed-penalty-cancel",
    login: "owner",
    open: screen("approvals-penalties", "owner"),
    // The order matters: the first press brings up the field for the reason, and the confirmation
    // comes after it is filled.
    async make() {
      await press("[data-approval-penalty-cancel]");
      await type("[data-approval-penalty-reason]", NO_LINE);
      await press("[data-approval-penalty-confirm]");
    },
    again: () => press("[data-approval-penalty-confirm]"),
    // Looks through all cities, because the approvals screen may offer a penalty of any of them.
    // Penalties not cancelled have no reason and drop out.
    held: ({ world }) =>
      world.cities.flatMap((city) => penaltiesOf(city)).filter(({ cancelled }) => cancelled?.reason === NO_LINE).length,
    once: 1,
    unanswered: "repeats",
  },

  "a proposed bonus": {
    route: "POST /api/employee-bonuses",
    login: "admin",
    open: (server) => openAnalytics(server, "admin"),
    async make() {
      await type("#bonusAmount", "1000");
      await press("#bonusProposeForm [type=submit]");
    },
    // Unlike the new expense, the amount is typed again here before the press.
    async resume() {
      await type("#bonusAmount", "1000");
      await press("#bonusProposeForm [type=submit]");
    },
    held: (server) => bonusesOf(cityOf(server)).filter(({ amount }) => amount === 1000).length,
    once: 1,
    unanswered: "reads",
    addsUp: true,
  },
  "a bonus's approval": {
    route: "POST /api/employee-bonuses/:id/decide",
    login: "owner",
    // The admin proposes what the owner then decides. Employee 101 has to be the first in the
    // city's list, since that is whose analytics openAnalytics opens.
    before: (server) =>
      server
        .api("admin")
        .post("/api/employee-bonuses", { city: CITY, employee: "101", amount: 1000, reason: "Рекорд" }),
    open: (server) => openAnalytics(server, "owner"),
    async make() {
      await press('[data-bonus-decide="approved"]');
      await agree();
    },
    // Undefined while the bonus is undecided, "approved" afterwards.
    held: (server) => bonusesOf(cityOf(server)).find(({ amount }) => amount === 1000)?.decision?.status,
    once: "approved",
    unanswered: "repeats",
  },
};
