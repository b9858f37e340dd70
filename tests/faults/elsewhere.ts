/*
 * Describes a set of money writes as rows of one table, each naming its route, the login that
 * makes it and the steps around it. A row may first prepare the server through before, then open
 * mounts the screen, make works the page by selectors, and held reads the outcome back from the
 * same in-process server. The value in once is what held gives when the write has taken effect a
 * single time. Rows marked "repeats" also bring again, the press that sends the write once more,
 * while rows marked "waits" have none.
 */
import { vi } from "vitest";
import { ANNA, TIMUR } from "../../server/arena/arena.fixture";
import { expensesOf } from "../../server/expenses/records";
import { cityByCode } from "../../server/ground/rights";
import { type InProcessServer, TEST_DATE } from "../../server/in-process";
import { knownPayouts } from "../../server/payroll/records";
import { dayOf } from "../../server/workday/days";
import { mountScreen } from "../support/mount-screen";
import { agree, choose, PATIENTLY, press, type } from "./hands";
import type { MoneyWrites } from "./money-write";
import { STAKE, staked, statusOf } from "./staked";

const CITY = "severogorsk";
const DAY = { city: CITY, date: TEST_DATE };
const MAGNETS = "Магнит с фото";

/**
 * Looked up at each call rather than kept in a variable, so before and held both start from the
 * world of the server they are given.
 */
const today = ({ world }: InProcessServer) => dayOf(cityByCode(world, CITY), TEST_DATE);

const arena = (login: string) => (server: InProcessServer) => mountScreen("duels", login, { server });
/**
 * The open attribute keeps the press off a closed dialog that has a confirm button of the same
 * value.
 */
const confirm = () => press('dialog[open] [value="confirm"]');

/**
 * Puts the duel in place over the API, so that the row which ends a duel has only the ending left
 * to do on the screen.
 */
const duel = (server: InProcessServer) =>
  server
    .api("manager")
    .post("/api/work-day/duels", { ...DAY, participantAId: ANNA, participantBId: TIMUR, stakeAmount: STAKE });
const cityDuel = (activateDirect: boolean) => (server: InProcessServer) =>
  server.api("owner").post("/api/work-day/city-duels", {
    ...DAY,
    metric: "total_revenue",
    stakeMode: "fixed",
    stakeAmount: STAKE,
    duelMode: "day",
    challengerCity: CITY,
    opponentCity: "primorsk",
    activateDirect,
  });

/** The dialog of saved data, on what the device has just read. */
const proposals = (kind: string) => async (server: InProcessServer) => {
  const mounted = await mountScreen("offline.workspace", "owner", { server });
  // Taken after the mount, and optional: with no engine the three calls below do nothing, and the
  // failure shows later in openForm, which finds no form.
  const engine = globalThis.TarkelOfflineOperations;
  const path = `/api/finance/offline-context?kind=${kind}&city=${CITY}`;
  await engine?.read(path);
  // The same path must be read and waited for. Opening the dialog before the reply is saved could
  // show it without the forms built from that reply.
  await engine?.whenReadSaved(path);
  await engine?.open();
  return mounted;
};

/** Answers a selector for the block with the form of this title. */
async function openForm(title: string): Promise<string> {
  // Compares only the start of the text, so a summary may go on after the title. The page is
  // searched anew at each poll, and the first match wins.
  const titled = () =>
    [...document.querySelectorAll("#offlineWorkspace summary")].find((each) => each.textContent?.startsWith(title));
  // Replaces the bare timeout with an error that quotes what the block did show.
  const summary = await vi.waitUntil(titled, PATIENTLY).catch(() => {
    throw new Error(`No form is «${title}» in: ${document.querySelector("#offlineWorkspace")?.textContent}`);
  });
  // The helpers take selectors, not elements, so the form found by its text is marked and then
  // addressed by the mark. The mark stays on, so call this once for a mounted page.
  summary.parentElement?.setAttribute("data-tried", "");
  (summary as HTMLElement).click();
  return "#offlineWorkspace [data-tried]";
}

export const ELSEWHERE_WRITES: MoneyWrites = {
  "a duel of photographers": {
    route: "POST /api/work-day/duels",
    login: "manager",
    open: arena("manager"),
    async make() {
      await press("[data-duels-new]");
      await choose("[data-duel-first]", ANNA);
      await choose("[data-duel-second]", TIMUR);
      await type("[data-duel-stake]", String(STAKE));
      await press("[data-duel-create]");
      await confirm();
    },
    held: statusOf,
    once: ["active"],
    unanswered: "waits",
  },
  "a duel's end": {
    route: "POST /api/work-day/duels/:id/action",
    login: "manager",
    before: duel,
    open: arena("manager"),
    // The id is known only once the server has made the duel, hence it is read here and not when
    // the table is built.
    async make({ server }) {
      await press(`[data-duel-card-id="${staked(server)[0]?.id}"] [data-duel-action="finish"]`);
      await agree();
    },
    held: statusOf,
    once: ["settled"],
    unanswered: "waits",
  },
  "a duel of cities": {
    route: "POST /api/work-day/city-duels",
    login: "manager",
    open: arena("manager"),
    // The view of cities has to be chosen before its fields are filled. This duel is expected to
    // be "pending", where the photographers' duel is "active" at once.
    async make() {
      await press("[data-duels-new]");
      await press('[data-workday-duel-view="cities"]');
      await choose('[data-city-duel-field="opponentCity"]', "primorsk");
      await press('[data-city-duel-metric="total_revenue"]');
      await type('[data-city-duel-field="stakeAmount"]', String(STAKE));
      await press("[data-city-duel-create]");
      await confirm();
    },
    held: statusOf,
    once: ["pending"],
    unanswered: "waits",
  },
  "the cancellation of a duel of cities": {
    route: "POST /api/work-day/city-duels/:id/action",
    login: "owner",
    before: cityDuel(true),
    open: arena("owner"),
    async make({ server }) {
      await press(`[data-duel-card-id="${staked(server)[0]?.id}"] [data-city-duel-action="cancel"]`);
      await type("dialog[open] :is(input, textarea)", "Дождь");
      await press("dialog[open] .btn-main");
    },
    held: statusOf,
    once: ["cancelled"],
    unanswered: "waits",
  },

  "an undone change of takings": {
    route: "POST /api/audit/undo",
    login: "owner",
    // Gives the owner a change to undo: the manager sets the first shift's revenue to 99 000, the
    // figure held looks for.
    async before(server) {
      const [shift] = today(server).shifts;
      await server.api("manager").post("/api/work-day/shift", { ...DAY, id: shift?.id, revenue: 99_000 });
    },
    open: (server) => mountScreen("history", "owner", { server }),
    async make() {
      await press("[data-history-open]");
      await press("[data-history-undo]");
      await agree();
      await press("#appPromptDialog[open] [type=submit]");
    },
    // True before the write and false after it, so success is false here.
    held: (server) => today(server).shifts[0]?.fields.revenue === 99_000,
    once: false,
    unanswered: "waits",
  },
  "a price in the inventory": {
    route: "POST /api/inventory",
    login: "manager",
    async open(server) {
      const mounted = await mountScreen("inventory", "manager", { server });
      await press("[data-inv-mode=catalog]");
      return mounted;
    },
    async make() {
      await press("[data-inb-add]");
      await type("#inventoryForm [name=name]", MAGNETS);
      await type("#inventoryForm [name=qty]", "2");
      await type("#inventoryForm [name=price]", "1500");
      await press("#inventoryForm [type=submit]");
    },
    again: () => press("#inventoryForm [type=submit]"),
    async held(server) {
      const { items } = (await server.api("owner").get(`/api/inventory?city=${CITY}`)).body;
      // One price for each item of that name: a single write gives [1500], a doubled one [1500,
      // 1500], none an empty list.
      return (items as { name: string; price: number }[]).flatMap(({ name, price }) => (name === MAGNETS ? price : []));
    },
    once: [1500],
    unanswered: "repeats",
    addsUp: true,
  },
  "a payout proposed in «Работа без связи»": {
    route: "POST /api/payroll/payout",
    login: "owner",
    open: proposals("payroll"),
    async make() {
      const form = await openForm("Выплата сотруднику");
      await type(`${form} select`, ANNA);
      // A month field takes only year and month, the first seven characters of an ISO date.
      await type(`${form} [type=month]`, TEST_DATE.slice(0, 7));
      await type(`${form} input:not([type=month])`, "1234");
      await press(`${form} [type=submit]`);
    },
    // The odd amount serves as the payout's mark, and counting it tells one payout from two.
    held: ({ world }) => knownPayouts(cityByCode(world, CITY)).filter(({ amount }) => amount === 1234).length,
    once: 1,
    unanswered: "waits",
  },
  "an approval proposed in «Работа без связи»": {
    route: "POST /api/expenses/:id/approval",
    login: "owner",
    open: proposals("expenses"),
    async make() {
      const form = await openForm("Решение по расходу · Аккумулятор для камеры");
      await choose(`${form} select`, "approved");
      await press(`${form} [type=submit]`);
    },
    // An expense that is not found gives undefined, which cannot pass for "approved".
    held: ({ world }) =>
      expensesOf(cityByCode(world, CITY)).find(({ comment }) => comment.startsWith("Аккумулятор для камеры"))?.approval,
    once: "approved",
    unanswered: "waits",
  },
};
