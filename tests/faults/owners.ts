// The money of the owners: their books, the leaders' pay, closed months, and the rates that everything is counted by.
import { expect } from "vitest";
import { globals } from "../../lib/globals";
import { asRecord, asRecords } from "../../lib/parse";
import { leaderOf } from "../../server/cities/leaders";
import { closuresOf, directorExpensesOf, ownersOf, payInsOf } from "../../server/director/records";
import { cityByCode } from "../../server/ground/rights";
import { opsSettingsOf } from "../../server/home/ops-settings";
import type { InProcessServer } from "../../server/in-process";
import { salaryMarksOf } from "../../server/leaders/salary";
import { debtEntriesOf, debtStartsOf } from "../../server/owners/debt-records";
import { mountScreen } from "../support/mount-screen";
import { agree, at, choose, PATIENTLY, press, pressTab, ready, type } from "./hands";
import type { MoneyWrites, Mounted } from "./money-write";

const MONTH = "2026-07";
/**
 * The month that the closure below is expected to close.
 */
const JUNE = "2026-06";

/**
 * Mounts the director's screen and switches it to one view. The login is the owner unless another
 * is given, as for the leaders' pay.
 */
const board =
  (view: string, login = "owner") =>
  async (server: InProcessServer) => {
    const mounted = await mountScreen("dir", login, { server });
    await press(`[data-ddbt-view="${view}"]`);
    return mounted;
  };

async function openDebts(server: InProcessServer) {
  const mounted = await board("finance")(server);
  // A press on the summary of an open block would fold it, so it is pressed only when the block is
  // closed. The rows are awaited afterwards, as they are what the steps work on.
  if (!at("#dirDebtsBoard[open]")) await press("#dirDebtsBoard > summary");
  await ready(".ddbt-row");
  return mounted;
}

/** A month that is read anew under the question stops the payment, and the person begins again. */
async function payIn({ server, toasts }: Mounted): Promise<void> {
  // Counts the requests sent, not those answered, so a pay-in whose answer is lost still ends the
  // wait below.
  const countSent = () => server.switches.requests({ method: "POST", path: /\/api\/dir-settlement$/ }).length;
  const before = countSent();
  const isStopped = () => toasts.some((text) => text.startsWith("Месяц или доступ изменились"));
  do {
    // Emptied in place, because it is the array that the mounted screen writes to. A notice left
    // from the round before would look like a new stop and start yet another round.
    toasts.length = 0;
    await type("[data-dirb-settle-input=owner]", "1234");
    await press("[data-dirb-settle-save=owner]");
    await agree();
    // One of two things must happen: the request goes out, or the notice says that the month has
    // changed. Only the notice leads to another round; if neither comes in time, the poll fails.
    await expect.poll(() => countSent() > before || isStopped(), PATIENTLY).toBe(true);
  } while (isStopped());
}

/**
 * Serves both as the first attempt and as the resumed one, so it types the sum again each time.
 */
async function addDebt() {
  await type("#ddbtAmount", "1234");
  await press("#ddbtAdd");
}

/**
 * Makes a step for before: it writes through the API as the owner, without a screen, so that there
 * is a record to correct, void or delete.
 */
const post = (path: string, body: object) => (server: InProcessServer) => server.api("owner").post(path, body);
const withExpense = post("/api/dir-expenses", { date: "2026-07-16", amount: 1500, comment: "Стол" });
const withPayIn = post("/api/dir-settlement", { partner: "owner", month: MONTH, paid: 5000, mode: "add" });
const withDebt = post("/api/dir/debts", { ledger: "kardo", date: "2026-07-16", amount: 5000, comment: "Стол" });
/**
 * Right after withExpense the last record is the one just added, provided that new ones go to the
 * end. The corrected and voided expenses depend on that order.
 */
const lastExpense = ({ world }: InProcessServer) => directorExpensesOf(world).at(-1);
const lastPayIn = ({ world }: InProcessServer) => payInsOf(world).at(-1);

/**
 * What prepare does has to come after the mount and before the tab is pressed. Tabs that need
 * nothing of the kind leave it out.
 */
const settings = (tab: string, prepare?: () => unknown) => async (server: InProcessServer) => {
  const mounted = await mountScreen("settings", "owner", { server });
  await prepare?.();
  await pressTab(tab);
  return mounted;
};
/**
 * Reads the first number of tier Н, the one that the field tier-Н-0 edits. An empty query asks for
 * the network's rates, "?city=primorsk" for those of one city.
 */
const rateOf = (query: string) => async (server: InProcessServer) =>
  (asRecord((await server.api("owner").get(`/api/rates${query}`)).body.tiers).Н as number[])[0];
const cityRow = (selector: string) => `.city-row[data-id="1"] ${selector}`;

/**
 * The entries follow the same pattern as the office's: act on the screen, then ask the server what
 * it holds and compare that with once. Writes that change an existing record get it from before or
 * from the server's initial data.
 */
export const OWNERS_WRITES: MoneyWrites = {
  "a director's expense": {
    route: "POST /api/dir-expenses",
    login: "owner",
    open: board("finance"),
    async make() {
      await press("[data-dirb-direxp-add]");
      await type("#dirExpenseAmount", "1234");
      await press("#dirExpenseSubmit");
    },
    // Begins from the add button again, not from a form that is still open.
    async resume() {
      await press("[data-dirb-direxp-add]");
      await type("#dirExpenseAmount", "1234");
      await press("#dirExpenseSubmit");
    },
    // Counts the records of this sum, so one expense stored twice shows as 2.
    held: ({ world }) => directorExpensesOf(world).filter(({ amount }) => amount === 1234).length,
    once: 1,
    unanswered: "reads",
    addsUp: true,
  },
  "a director's corrected expense": {
    route: "PUT /api/dir-expenses/:id",
    login: "owner",
    before: withExpense,
    open: board("finance"),
    // The id is taken from the server's records at the moment of the press, since it is not known
    // before the expense is added. The sum goes from 1500 to 1600, with a reason beside it.
    async make({ server }) {
      await press(`[data-dir-expense-id="${lastExpense(server)?.id}"] [data-dir-expense-edit]`);
      await type("#dirExpenseEditAmount", "1600");
      await type("#dirExpenseEditDialog [name=reason]", "Ошибка в сумме");
      await press("#dirExpenseEditSubmit");
    },
    again: () => press("#dirExpenseEditSubmit"),
    held: (server) => lastExpense(server)?.amount,
    once: 1600,
    unanswered: "repeats",
  },
  "a director's voided expense": {
    route: "DELETE /api/dir-expenses/:id",
    login: "owner",
    before: withExpense,
    open: board("finance"),
    async make({ server }) {
      await press(`[data-dir-expense-id="${lastExpense(server)?.id}"] [data-dir-expense-delete]`);
      await type("#dirFinanceVoidDialog textarea", "Ошибка в сумме");
      await press("#dirFinanceVoidSubmit");
    },
    // Voiding marks the record and leaves it last in the list. Were it removed, this would look at
    // a different record or at none.
    held: (server) => Boolean(lastExpense(server)?.voided),
    once: true,
    unanswered: "reads",
  },
  "a pay-in": {
    route: "POST /api/dir-settlement",
    login: "owner",
    open: board("finance"),
    make: payIn,
    resume: payIn,
    // The sum of 1234 sets this pay-in apart, and a second one would make the count 2.
    held: ({ world }) => payInsOf(world).filter(({ amount }) => amount === 1234).length,
    once: 1,
    unanswered: "reads",
    addsUp: true,
  },
  "a corrected pay-in": {
    route: "POST /api/dir-settlement/edit",
    login: "owner",
    before: withPayIn,
    open: board("finance"),
    // Corrects the 5000 that withPayIn has put there to 4000.
    async make({ server }) {
      await press(`[data-dir-payment-id="${lastPayIn(server)?.id}"] [data-dirb-settle-edit]`);
      await type("#dirbSettleEditAmount", "4000");
      await press("#dirbSettleEditSubmit");
    },
    again: () => press("#dirbSettleEditSubmit"),
    held: (server) => lastPayIn(server)?.amount,
    once: 4000,
    unanswered: "repeats",
  },
  "a voided pay-in": {
    route: "POST /api/dir-settlement/void",
    login: "owner",
    before: withPayIn,
    open: board("finance"),
    // The voiding goes through the same dialog as that of an expense; only the button that opens
    // it differs.
    async make({ server }) {
      await press(`[data-dir-payment-id="${lastPayIn(server)?.id}"] [data-dirb-settle-void]`);
      await type("#dirFinanceVoidDialog textarea", "Не тот месяц");
      await press("#dirFinanceVoidSubmit");
    },
    held: (server) => Boolean(lastPayIn(server)?.voided),
    once: true,
    unanswered: "reads",
  },
  "the owners' shares": {
    route: "PUT /api/dir-config",
    login: "owner",
    open: board("finance"),
    // The 1 in the field's selector is the owner's place in the list, the same as partners[1]
    // below. The screen takes 35 as a percentage and the record holds 0.35.
    async make() {
      await press("[data-dirb-pedit-toggle]");
      await type("[data-dirb-pedit-pct='1']", "35");
      await press("[data-dirb-pedit-save]");
      await agree();
    },
    // Saving brings up the question each time, so a repeated attempt has to agree again as well.
    async again() {
      await press("[data-dirb-pedit-save]");
      await agree();
    },
    held: ({ world }) => ownersOf(world).partners[1]?.pct,
    once: 0.35,
    unanswered: "repeats",
  },
  "a debt's operation": {
    route: "POST /api/dir/debts",
    login: "owner",
    open: openDebts,
    make: addDebt,
    resume: addDebt,
    // The sign is dropped, since an operation may be held as 1234 or as -1234 depending on its
    // direction.
    held: ({ world }) => debtEntriesOf(world).filter(({ amount }) => Math.abs(amount) === 1234).length,
    once: 1,
    unanswered: "reads",
    addsUp: true,
  },
  "a debt's deleted operation": {
    route: "DELETE /api/dir/debts/:id",
    login: "owner",
    before: withDebt,
    open: openDebts,
    // After withDebt the last entry is the one to delete, and its button is found by its id.
    async make({ server: { world } }) {
      await press(`[data-ddbt-del="${debtEntriesOf(world).at(-1)?.id}"]`);
      await agree();
    },
    // Counted by the comment that withDebt gave it. Unlike a voided expense, a deleted operation
    // must be gone from the list, hence 0.
    held: ({ world }) => debtEntriesOf(world).filter(({ comment }) => comment === "Стол").length,
    once: 0,
    unanswered: "reads",
  },
  "a debt's start": {
    route: "PUT /api/dir/debts/start",
    login: "owner",
    open: openDebts,
    // The dialog is found by being open, not by an id, so no other may be open at the same time.
    async make() {
      await press("[data-ddbt-start=kardo]");
      await type("dialog[open] input", "400000");
      await press("dialog[open] [type=submit]");
    },
    held: ({ world }) => debtStartsOf(world).kardo,
    once: 400_000,
    unanswered: "reads",
  },
  "a month's closure": {
    route: "POST /api/dir/month-closure",
    login: "owner",
    before: post("/api/work-day/commit", { city: "zarechye", date: "2026-06-24", status: "closed" }),
    open: board("finance"),
    // The step before has committed zarechye's 24 June as closed. No month is chosen here, so the
    // board itself has to offer June.
    async make() {
      await press("[data-mcl-close]");
      await press("[data-mcl-confirm]");
    },
    held: ({ world }) => closuresOf(world).has(JUNE),
    once: true,
    unanswered: "reads",
  },
  "a month's reopening": {
    route: "POST /api/dir/month-closure/reopen",
    login: "owner",
    open: board("finance"),
    // May has to be closed already in the server's initial data, as no step before closes it. The
    // month is chosen first, because the button acts on what is selected.
    async make() {
      await choose("[data-mcl-month]", "2026-05");
      await press("[data-mcl-reopen]");
      await agree();
    },
    held: ({ world }) => closuresOf(world).has("2026-05"),
    once: false,
    unanswered: "reads",
  },
  "a leader's appointment": {
    route: "POST /api/director/city-leader",
    login: "director",
    open: board("payroll", "director"),
    // The name is chosen before the assignment is pressed, and the question that follows has to be
    // agreed to.
    async make() {
      await choose('[data-leader-city="kedrovsk"] select', "Инна Ракитина");
      await press('[data-leader-city="kedrovsk"] [data-dirb-leader-assign]');
      await agree();
    },
    held: ({ world }) => leaderOf(cityByCode(world, "kedrovsk")) !== undefined,
    once: true,
    unanswered: "reads",
  },
  "a leader's pay": {
    route: "POST /api/director/city-leader-salary/mark",
    login: "director",
    open: board("payroll", "director"),
    async make() {
      await press('[data-leader-city="aksai"] [data-dirb-leader-salary-mark]');
      await agree();
    },
    // The press names no day, yet the mark is looked up under 15 July: that is the day the button
    // has to stand for.
    held: ({ world }) => salaryMarksOf(cityByCode(world, "aksai")).get("2026-07-15") !== undefined,
    once: true,
    unanswered: "reads",
  },

  "the network's rates": {
    route: "POST /api/rates",
    login: "owner",
    open: settings("#ratesTabBtn", () => globals.setupRatesAdmin()),
    async make() {
      // The same place in the tier that rateOf reads back, so 32 typed here must return as 32.
      await type("#ratesForm [name='tier-Н-0']", "32");
      await press("#ratesSaveButton");
    },
    again: () => press("#ratesSaveButton"),
    held: rateOf(""),
    once: 32,
    unanswered: "repeats",
  },
  "a city's rates": {
    route: "POST /api/rates",
    login: "owner",
    // Opens the settings of one city directly through the global function, without going through a
    // tab.
    async open(server) {
      const mounted = await mountScreen("settings", "owner", { server });
      await globals.openCitySettings({ code: "primorsk", title: "Приморск" });
      return mounted;
    },
    async make() {
      await type("#cityRatesForm [name='tier-Н-0']", "31");
      await press("[data-save-city-rates]");
    },
    // The typed rate is still in the form, so saving again is enough.
    again: () => press("[data-save-city-rates]"),
    held: rateOf("?city=primorsk"),
    once: 31,
    unanswered: "repeats",
  },
  "a city's share": {
    route: "PATCH /api/cities/:id",
    login: "owner",
    open: settings("#citiesTabBtn", () => globals.loadAdminCities()),
    // Entering the value is the whole action; there is no button to press.
    make: () => type(cityRow(".city-admin-input"), "40"),
    // The row with data-id 1 and the first city of the world have to be the same city. The 40 on
    // the screen is a percentage, the record holds 0.4.
    held: ({ world }) => world.cities[0]?.shares.admin,
    once: 0.4,
    unanswered: "waits",
  },
  "the network's cash target": {
    route: "POST /api/ops-settings",
    login: "owner",
    open: (server) => mountScreen("home", "owner", { server }),
    make: () => type("[data-cash-pace-target]", "250000"),
    // Held in minor units: 250,000 typed on the screen becomes 25,000,000 here.
    held: ({ world }) => opsSettingsOf(world).cashPaceTargetMinor,
    once: 25_000_000,
    unanswered: "reads",
  },
  "the penalty's rule": {
    route: "PUT /api/system/unclosed-penalty-config",
    login: "owner",
    open: settings("#systemStatusTabBtn"),
    async make() {
      // A press flips the switch, whatever its state was. The check below looks only at the
      // amount, so it says nothing of how the switch was left.
      await press("#systemPenaltyEnabled");
      await type("#systemPenaltyAmount", "600");
      await press("#systemPenaltySave");
    },
    again: () => press("#systemPenaltySave"),
    // Written through the config route, but read back from the answer that lists the penalties,
    // which carries the rule under config.
    held: async (server) =>
      asRecord((await server.api("owner").get("/api/system/unclosed-penalties")).body.config).amountRub,
    once: 600,
    unanswered: "repeats",
  },
  "a product's terms": {
    route: "PATCH /api/addon-products/:id",
    login: "owner",
    open: settings("#addonProductsTabBtn"),
    // No product is named, while the check reads the first of the items. The edit button that gets
    // pressed has to belong to that one.
    async make() {
      await press("[data-addon-edit]");
      await type("#addonProductForm [name=commission_pct]", "33");
      await press("#addonProductForm [type=submit]");
    },
    again: () => press("#addonProductForm [type=submit]"),
    held: async (server) => {
      const { items } = (await server.api("owner").get("/api/addon-products")).body;
      return asRecord((items as unknown[])[0]).commission_pct;
    },
    once: 33,
    unanswered: "repeats",
  },
  "a new product": {
    route: "POST /api/addon-products",
    login: "owner",
    open: settings("#addonProductsTabBtn"),
    async make() {
      await press("[data-addon-new]");
      const values = { name: "Наклейка", cost_minor: "50", recommended_price_minor: "300", alert_price_minor: "200" };
      // One field after another, each awaited, so that the form is complete before the submit.
      for (const [name, value] of Object.entries(values)) await type(`#addonProductForm [name=${name}]`, value);
      await press("#addonProductForm [type=submit]");
    },
    again: () => press("#addonProductForm [type=submit]"),
    // Counted by name, as the new product's id is not known here. Sent twice and stored twice, it
    // would give 2.
    held: async (server) =>
      asRecords((await server.api("owner").get("/api/addon-products")).body.items).filter(
        ({ name }) => name === "Наклейка",
      ).length,
    once: 1,
    unanswered: "repeats",
    addsUp: true,
  },
};
