// A server may leave out what this repository's own one sends, and write ids and amounts in another way.
import { expect, test, vi } from "vitest";
import { commands } from "vitest/browser";
import type { ChatSentReply } from "../../contracts/chat";
import type { StockReply } from "../../contracts/inventory";
import type { DayChecksReply } from "../../contracts/workday-api";
import { globals } from "../../lib/globals";
import { asRecord, asRecords, isRecord } from "../../lib/parse";
import { openTeamRoom, TEAM_API } from "../../modules/chat/chat.fixture";
import { mountCabinet } from "../../modules/portal/cabinet.fixture";
import { setBoardEnabled } from "../../modules/portal/home/preference";
import { ANNA, TIMUR } from "../../server/arena/arena.fixture";
import { type Fetch, type InProcessServer, startInProcess, TEST_DATE } from "../../server/in-process";
import { mountScreen } from "../support/mount-screen";
import { agree, choose, press as pressReady, pressUntil, ready, type } from "./hands";

type Fields = Record<string, unknown>;

/**
 * A case is drawn twice over one server: first with whole replies, then with each address in
 * `replies` answered by a changed body. The texts under `look` must be equal both times, so a case
 * says what may be missing and what must not suffer from it.
 */
interface Case {
  what: string;
  screen: string;
  login: string;
  /** What must read the same as with the fuller replies. */
  look: string;
  /** By the address that is answered so. */
  replies: Record<string, (reply: Fields) => void>;
  before?(server: InProcessServer): unknown;
  /** In place of `screen`. */
  mount?(server: InProcessServer): Promise<unknown>;
  /**
   * Runs after each mounting, while `before` runs once ahead of both, so the two drawings stand on
   * the same tab when their texts are read.
   */
  open?(): unknown;
}

/**
 * Clicks at once and does nothing where the element is missing. Nothing waits here; a test that
 * needs the result polls for it afterwards.
 */
const press = (selector: string) => document.querySelector<HTMLElement>(selector)?.click();

/**
 * Takes one record or a list of them, since the value itself and its items are both gone through.
 * It deletes in place, so the reply that a case was handed is the one that changes, and a name
 * that is not there does no harm.
 */
function without(rows: unknown, ...names: string[]): void {
  for (const row of [rows, ...asRecords(rows)].map(asRecord)) for (const name of names) delete row[name];
}

function numbered(rows: unknown): void {
  for (const row of asRecords(rows)) row.id = Number(row.id);
}

/**
 * Copies first and deletes afterwards, row by row: with `{ code: "city" }` the value of `code` is
 * put under `city`, and then `code` goes. A new name must not be one of the old ones, or it is
 * deleted with them.
 */
function renamed(rows: unknown, names: Record<string, string>): void {
  for (const row of asRecords(rows)) {
    for (const [name, other] of Object.entries(names)) row[other] = row[name];
    without(row, ...Object.keys(names));
  }
}

/**
 * Goes through a list alone, so a single record has to be handed over inside one, as `[reply]`. A
 * row that lacked the name gets it as null, too.
 */
function emptied(rows: unknown, ...names: string[]): void {
  for (const row of asRecords(rows)) for (const name of names) row[name] = null;
}

/** Amounts of a database may come as texts. */
function worded(rows: unknown, ...names: string[]): void {
  // A single record and a list both fit, as in `without`. With no names given, every number
  // directly in the row becomes text with two decimals, 1500 as "1500.00". Nested records stay as
  // they are, which is why cases call this again for inner lists.
  for (const row of [rows, ...asRecords(rows)].map(asRecord)) {
    for (const [name, value] of Object.entries(row))
      if (typeof value === "number" && (!names.length || names.includes(name))) row[name] = value.toFixed(2);
  }
}

/**
 * Keys of `replies` are whole addresses with their query, for the test fetches each one itself
 * before it changes the answer. City, month and date in them have to be those the screen asks for
 * under the clock of that case; otherwise the screen would go on reading the full reply.
 */
const CASES: Case[] = [
  {
    what: "the workday, whose money comes as texts",
    screen: "today",
    login: "manager",
    look: "#betaStrip .tile-lines dd",
    replies: { "/api/work-day?city=severogorsk&date=2026-07-16": ({ finance }) => worded(finance) },
  },
  {
    what: "a photographer's practice without matches, and with a gap among the opponents",
    screen: "",
    login: "photographer",
    look: "#portalArenaPractice :is(h2, .person-name)",
    mount: (server) => mountCabinet("duels", "photographer", { server }),
    replies: {
      "/api/my/arena-practice": (reply) => {
        without(reply, "current", "pending", "results");
        // The null comes first, so a list that is read by position is shifted by one. The same
        // names must still be drawn, with no row for the gap.
        reply.opponents = [null, ...asRecords(reply.opponents)];
      },
    },
  },
  {
    what: "the arena's league, where an old season has no status",
    screen: "duels",
    login: "owner",
    look: ".duel-league-table tbody th",
    open: () => press("[data-duels-section=league]"),
    replies: {
      "/api/work-day/duels/seasons?includeArchived=1": ({ items }) => without(asRecords(items).slice(1), "status"),
    },
  },
  {
    what: "the photographer's duels, whose day, rivals and kind of stake are not named",
    screen: "",
    login: "photographer",
    look: "#portalDuelsList .rival-row, #portalDuelsArena h3",
    mount: (server) => mountCabinet("duels", "photographer", { server }),
    replies: {
      "/api/my/duels": (reply) => {
        reply.todayShifts = asRecord(reply.todayShifts).items ?? reply.todayShifts;
        without(reply, "ok", "date", "city", "employeeId", "eligibleOpponents", "offlineArenaDays");
      },
    },
  },
  {
    what: "a conversation whose rooms list no members and whose messages carry null for every empty list",
    screen: "",
    login: "manager",
    look: ".tq-room b, .tq-name, .tq-body, .tq-heading h2",
    mount: (server) => openTeamRoom("manager", { server }),
    replies: {
      "/api/team-chat/rooms?includeMembers=0": (reply) =>
        without(reply.items, "members", "memberCount", "firstUnreadId", "revision"),
      [`${TEAM_API}/messages?limit=50`]: (reply) => {
        without(reply, "hasMore", "hasNewer");
        // Null differs from absence: a default in destructuring steps in for a missing field
        // alone, and null goes through it. Rows that lacked these names get them as null as well.
        emptied(reply.items, "reactions", "mentions", "cards", "readBy", "readByCount", "reply", "acknowledgement");
      },
    },
  },
  {
    what: "the director's month, whose owners stand in the configuration alone and whose debts are not worked out",
    screen: "dir",
    login: "owner",
    look: "#dirbHero [data-dirb-value-key], #dirbStrip .figure",
    before: ({ switches }) => switches.setClock("2026-07-16T18:43:00+03:00"),
    open: () => press("[role=tab][data-ddbt-view=summary]"),
    replies: {
      "/api/dir-summary?month=2026-07": (reply) => {
        without(reply, "averages", "cities", "dataFlags", "currencies", "capabilities");
        without(reply.split, "partners");
        for (const entry of Object.values(asRecord(reply.settlement))) without(entry, "available", "balance");
      },
    },
  },
  {
    what: "the director's expenses as texts, without their total",
    screen: "dir",
    login: "owner",
    look: "#dirbDirExpenseBody .amount",
    before: ({ switches }) => switches.setClock("2026-07-16T18:43:00+03:00"),
    open: () => press("[role=tab][data-ddbt-view=finance]"),
    replies: {
      "/api/dir-expenses?month=2026-07": (reply) => {
        without(reply, "total");
        // Texts added with + are joined, "5000.00" and "3000.00" becoming "5000.003000.00", so
        // each has to be turned into a number before it is summed.
        worded(reply.items, "amount");
        emptied(reply.items, "reversal");
      },
    },
  },
  {
    what: "the owners' pay-ins as texts",
    screen: "dir",
    login: "owner",
    look: ".dirb-settle-history .amount",
    async before({ api, switches }) {
      switches.setClock("2026-07-16T18:43:00+03:00");
      for (const paid of [5000, 3000])
        await api("owner").post("/api/dir-settlement", { partner: "owner", month: "2026-07", paid, mode: "add" });
    },
    open: () => press("[role=tab][data-ddbt-view=finance]"),
    replies: { "/api/dir-settlement/history?month=2026-07": ({ items }) => worded(items, "amount") },
  },
  {
    what: "the debts as texts, without their totals",
    screen: "dir",
    login: "owner",
    look: "#ddbtHero :is(strong, p), #ddbtFeed .amount",
    open: () => press("[role=tab][data-ddbt-view=finance]"),
    replies: {
      "/api/dir/debts": (reply) => {
        without(reply, "grandTotal");
        // The ledgers are keyed, not listed, so their values are gone through. The items' amounts
        // need a call of their own because `worded` does not go down into lists, and with `total`
        // deleted what is left to count from are texts.
        for (const ledger of Object.values(asRecord(reply.ledgers)).map(asRecord)) {
          worded(ledger, "start", "operations");
          worded(ledger.items, "amount");
          without(ledger, "total");
        }
      },
    },
  },
  {
    what: "the region's salaries, whose managers come without their cities, and the leaders' as texts",
    screen: "dir",
    login: "owner",
    look: ".dirb-rp-head .figure, .dirb-rp-salary .figure, .dirb-leader-paid",
    before: ({ switches }) => switches.setClock("2026-07-16T18:43:00+03:00"),
    open: () => press("[role=tab][data-ddbt-view=payroll]"),
    replies: {
      "/api/dir-payroll?month=2026-07&projection=summary": ({ byCity, regionalPayroll }) => {
        const groups = asRecords(asRecord(regionalPayroll).groups);
        without(groups, "cities");
        for (const { currencyBuckets } of groups) worded(currencyBuckets);
        worded(byCity);
        emptied(byCity, "leaders", "leaderCandidates");
        // The rows of `byCity` were turned above at their own level only, so their salary days
        // need a pass of their own.
        for (const { leaderSalaryDays } of asRecords(byCity)) worded(leaderSalaryDays);
      },
    },
  },
  {
    what: "the network's day, whose cities name no currency",
    screen: "dir",
    login: "owner",
    look: ".dirb-day-city",
    before: ({ switches }) => switches.setClock("2026-07-16T18:43:00+03:00"),
    async open() {
      press("[role=tab][data-ddbt-view=summary]");
      await pressReady("[data-dirb-toggle='2026-07-16']");
    },
    replies: { "/api/dashboard?date=2026-07-16&fin=1": ({ cities }) => without(cities, "currencyCode") },
  },
  {
    what: "a closed month, whose figures at its closing are not told",
    screen: "dir",
    login: "owner",
    look: ".mcl-line",
    before: ({ switches }) => switches.setClock("2026-07-16T18:43:00+03:00"),
    async open() {
      press("[role=tab][data-ddbt-view=finance]");
      // Choosing May is what makes the page ask for the closure of 2026-05, the address that the
      // case answers.
      await choose("[data-mcl-month]", "2026-05");
    },
    replies: {
      "/api/dir/month-closure?month=2026-05": (reply) => {
        without(reply, "preconditions", "monthEnded");
        emptied([reply], "laterClosed");
        without(reply.info, "snapshot");
      },
    },
  },
  {
    what: "the payroll without its totals",
    screen: "payroll",
    login: "manager",
    look: "#payrollSummary b, #payrollTable tfoot td",
    replies: { "/api/payroll?city=severogorsk&from=2026-07-11&to=2026-07-20": (reply) => without(reply, "totals") },
  },
  {
    what: "the day plan, which does not count its people",
    screen: "today",
    login: "manager",
    look: ".dp-widget-summary:has(.chip) .dp-widget-people",
    replies: { "/api/operations/day-plan?city=severogorsk&date=today": (reply) => without(reply, "totals") },
  },
  {
    what: "the managers' galleries with numbers for ids and the older names",
    screen: "galleries",
    login: "owner",
    look: ".gm-card h3, .gm-author, .gm-card > .gm-card-body > .note",
    replies: {
      "/api/galleries/active?limit=200": (reply) => {
        numbered(reply.galleries);
        renamed(reply.galleries, { photographer: "employee_name", cityTitle: "city_title", photoCount: "photo_count" });
        without(reply.galleries, "url", "reviewUrl", "selectedCount", "offlineState");
        for (const gallery of asRecords(reply.galleries)) gallery.averageRating &&= String(gallery.averageRating);
      },
    },
  },
  {
    what: "a photographer's galleries with numbers for ids",
    screen: "",
    login: "photographer",
    look: "#galleryList :is(h2, .chip)",
    mount: (server) => mountCabinet("photos", "photographer", { server }),
    replies: {
      "/api/my/galleries": (reply) => {
        numbered(reply.galleries);
        // `&&=` leaves a rating of null or 0 untouched and writes 4.5 as "4.5", so an unrated
        // gallery does not become one rated "null".
        for (const gallery of asRecords(reply.galleries)) gallery.averageRating &&= String(gallery.averageRating);
      },
    },
  },
  {
    what: "the stock, whose reply names no city and writes quantities as text",
    screen: "inventory",
    login: "manager",
    look: "#inbList .inv-stepper b, #invWorkspaceMeta",
    open: () => press("[data-inv-mode=catalog]"),
    replies: {
      "/api/inventory?city=severogorsk": (reply) => {
        without(reply, "city", "totals");
        without(reply.items, "serial", "aliases", "filesCount", "priceSource", "comment");
        for (const item of asRecords(reply.items)) item.qty = String(item.qty);
      },
    },
  },
  {
    what: "Home, whose rows name no currency, whose team comes without its ranking and whose sums are texts",
    screen: "home",
    login: "manager",
    look: "#homeBetaBoard :is(.homeb-takings, .homeb-tiles, .homeb-person .amount, .homeb-card .figure)",
    replies: {
      "/api/dashboard?date=2026-07-16&ago=0": (reply) => {
        without(reply, "currencyCode");
        without(reply.cities, "currencyCode", "dayExists", "dayClosed");
      },
      "/api/my-day?date=2026-07-16&ago=0": (reply) => {
        const team = asRecord(reply.team);
        // `top` and `ranked` are the same list for a moment. It has to be hung under `top` before
        // `ranked` is deleted below, and the last line then thins these same rows.
        Object.assign(team, { top: team.ranked });
        without(reply, "currencyCode", "checklist", "leaderboard", "approvals", "split");
        worded(reply.snapshot);
        worded(reply.cities);
        without(team, "ranked");
        without(team.top, "currencyCode", "levelCode", "avatarVersion");
      },
    },
  },
  {
    what: "the region in two currencies, whose rows name none, whose money comes as texts and its receipts in the older form",
    screen: "regional",
    login: "regional2",
    look: "[data-region-view=summary] :is(.region-amounts, .ledger-total, .ledger-row)",
    open: () => press("[data-reg-view=summary]"),
    replies: {
      "/api/reg-summary?month=2026-07&detail=summary": ({ regional }) => {
        const { cities, currencyBuckets, summary, transfers, salaryTransfers } = asRecord(regional);
        const { days, totals, kpis, byCity } = asRecord(summary);
        for (const rows of [cities, byCity, salaryTransfers]) without(rows, "currencyCode");
        renamed(cities, { code: "city" });
        // `flat` puts the single record of totals and the list of days into one list, so one call
        // serves both.
        without([totals, days].flat(), "baseOborot");
        for (const amounts of [currencyBuckets, days, totals, kpis, transfers]) worded(amounts);
        for (const { dailyFinance } of asRecords(byCity)) worded(Object.values(asRecord(dailyFinance)));
        for (const { receipt } of asRecords(transfers)) without(receipt, "items", "count", "missing");
      },
    },
  },
  {
    what: "the region's working day, whose cities lack what nothing was done with",
    screen: "regional",
    login: "regional",
    look: ".region-day :is(.tile, .region-editor-head, .region-day-head)",
    open: () => press("[data-reg-view=workday]"),
    replies: {
      "/api/reg-summary?month=2026-07&detail=workday": ({ regional }) => {
        const { workdays, salaryTransfers } = asRecord(regional);
        without(workdays, "currencyCode", "totals");
        for (const { shifts, deletedShifts, finance } of asRecords(workdays)) {
          without(shifts, "trainee_name", "trainee_employee_id", "phone", "telegram", "camera");
          without(deletedShifts, "client_key", "deletion_reason");
          worded(finance);
          worded(shifts);
        }
        // Only payouts of the kind "regional" lose it; the others keep theirs, so a payout without
        // a kind can still be told from them.
        for (const payout of asRecords(salaryTransfers)) if (payout.kind === "regional") without(payout, "kind");
      },
    },
  },
  {
    what: "the region's team, whose shares come as texts",
    screen: "regional",
    login: "regional",
    look: ".region-role",
    open: () => press("[data-reg-view=team]"),
    replies: {
      "/api/reg-summary?month=2026-07&detail=team-only": ({ regional }) => {
        for (const { items } of asRecords(asRecord(regional).leaders))
          for (const { businessRoles } of asRecords(items)) worded(businessRoles);
      },
    },
  },
  {
    what: "the region's analysis, which leaves out what it has nothing of",
    screen: "analysis?tab=regional",
    login: "owner",
    look: "#analysisPage :is(.tile, .panel dd)",
    replies: {
      "/api/reg-summary?month=2026-07&date=2026-07-01&detail=analysis": ({ regional }) => {
        const { cities, monthly, currencyBuckets, integrity } = asRecord(regional);
        without(regional, "daily");
        without(cities, "revenue", "currencyCode", "checkConsistency");
        without(monthly, "checkConsistency");
        for (const amounts of [cities, currencyBuckets, integrity]) worded(amounts);
      },
    },
  },
  {
    what: "the summary, whose payouts come as texts",
    screen: "summary",
    login: "owner",
    look: "#summaryTable [data-col=regional], #summaryWarning",
    replies: { "/api/regional-salary-marks?city=severogorsk&month=2026-07": ({ amounts }) => worded(amounts) },
  },
  {
    what: "the month's days, whose exits come with their money as texts",
    screen: "analysis?tab=days",
    login: "manager",
    look: "#analysisPage .panel :is(h3, b)",
    replies: { "/api/analysis?city=severogorsk&month=2026-07": ({ scopeShifts }) => worded(scopeShifts) },
  },
  {
    what: "the league of cities without their currencies",
    screen: "analysis?tab=cities",
    login: "owner",
    look: "#analysisPage .board-row .amount",
    replies: {
      "/api/analysis/cities?month=2026-07": (reply) => {
        without(reply, "month");
        without(reply.cities, "currencyCode", "checkConsistency");
      },
    },
  },
  {
    what: "cities that say nothing about their connection and their people",
    screen: "settings",
    login: "owner",
    look: "#cityList h3",
    open: () => globals.loadAdminCities(),
    replies: {
      "/api/cities?all=1": (reply) =>
        without(reply.cities, "provision", "automation", "managers", "regional_tg", "rent_address"),
    },
  },
  {
    what: "salary rates that do not say who may save them",
    screen: "settings",
    login: "owner",
    look: "#ratesForm label:has(input:enabled) .field-label",
    // `look` takes only labels whose input is enabled. A form that turned read-only for lack of
    // `canEdit` would lose its lines from the comparison, and the test would fail.
    open: () => globals.setupRatesAdmin(),
    replies: { "/api/rates": (reply) => without(reply, "canEdit") },
  },
  {
    what: "the documents, among which nothing marks the notes",
    screen: "documents",
    login: "owner",
    look: "button.docb-title",
    before: (server) => server.api("owner").post("/api/documents/note", { title: "Список на завтра", body: "Плёнка" }),
    replies: { "/api/documents/browse?pageSize=60&sort=date": ({ documents }) => without(documents, "isNote") },
  },
  {
    what: "a post whose author's id is a number",
    screen: "posts",
    login: "manager",
    look: ".post-card:has([data-post-submit]) h3",
    // The post is the manager's own, for `look` counts only cards with a submit button. With
    // `createdBy` as 7 instead of "7", a strict comparison with the reader's id could take that
    // button away.
    before: (server) => server.api("manager").post("/api/posts", { title: "Закат", city: "severogorsk" }),
    replies: {
      "/api/posts?city=severogorsk": (reply) => {
        without(reply.items, "photoCount", "decidedAt", "decisionNote");
        for (const post of asRecords(reply.items)) post.createdBy = Number(post.createdBy);
      },
    },
  },
];

// One server serves both drawings, so they share their records and their clock, and a difference
// points to the changed replies. The first drawing is the measure: its texts are kept, then the
// answers are swapped, the screen is mounted again and has to come to the same texts.
test.each(CASES)("$what", async ({ screen, login, look, replies, before, mount, open }) => {
  const server = startInProcess();
  await before?.(server);
  const seen = () => [...document.querySelectorAll(look)].map(({ textContent }) => textContent.trim());
  // `mount` wins over `screen` where a case has it. Mounting is awaited before `open`, which
  // presses things that the mounted page has drawn.
  async function show(): Promise<void> {
    await (mount?.(server) ?? mountScreen(screen, login, { server }));
    await open?.();
  }

  await show();
  // Waits for the first texts and guards the comparison: a selector that matches nothing would
  // otherwise be equal to itself in both drawings.
  await expect.poll(seen).not.toEqual([]);
  const whole = seen();
  for (const [url, change] of Object.entries(replies)) {
    const { body } = await server.api(login).get<Fields>(url);
    change(body);
    // Refusing with status 200 is a plain answer with a body of our choice. The question mark is
    // escaped, for in a pattern it makes the letter before it optional: "/api/cities?all=1" would
    // match "/api/citiesall=1" and not the address itself. The pattern is bound at the start
    // alone, so a longer address that begins the same way fits it, too.
    server.switches.refuse({ method: "GET", path: new RegExp(`^${url.replace("?", "\\?")}`) }, 200, body);
  }
  await show();
  await expect.poll(seen).toEqual(whole);
});

async function openDashboard(server: InProcessServer): Promise<void> {
  await mountCabinet("checks", "photographer", { server });
  await setBoardEnabled({ toast() {} }, false);
}

/**
 * A duel with a stake on the day under test, so that the replies have something to say about
 * duels. Used as `before`, it is made once and is there for both drawings.
 */
const stakeAnna = ({ api }: InProcessServer) =>
  api("manager").post("/api/work-day/duels", {
    city: "severogorsk",
    date: TEST_DATE,
    participantAId: TIMUR,
    participantBId: ANNA,
    stakeAmount: 500,
  });

/**
 * Sends the amount that is believed to stand beside the new one, in hundredths: a check of 600
 * goes out as `amount` 650 with `expected_amount_minor` 60000. The id and the amount come from the
 * list just read, so the two belong together.
 */
async function correctCheck({ api }: InProcessServer): Promise<void> {
  const { items } = (await api("manager").get<DayChecksReply>(`/api/checks?city=severogorsk&date=${TEST_DATE}`)).body;
  const { id, amount = 0 } = items.find(({ employeeId }) => employeeId === ANNA) ?? {};
  await api("manager").send("PATCH", `/api/checks/${id}`, { amount: amount + 50, expected_amount_minor: amount * 100 });
}

/** The screens on which the fields stand that only this repository's server sends, with what stays the same without them. */
const SCREENS: (Pick<Case, "screen" | "login" | "look" | "open" | "before" | "mount"> & { reads: string })[] = [
  {
    reads: "/api/work-day",
    screen: "today",
    login: "manager",
    look: "#betaCards h3, #betaStrip .tile-lines dd",
    before: async ({ switches }) => switches.deliverCheck({ employee: "Егор Лапин", amount: 600 }),
  },
  { reads: "/api/checks", screen: "today", login: "manager", look: ".workday-checks-people li, #betaList .row-checks" },
  { reads: "/api/interviews", screen: "interviews", login: "manager", look: "[data-interview-row] .iv-chips" },
  { reads: "/api/payroll", screen: "payroll", login: "manager", look: "#payrollTable tbody th" },
  {
    reads: "/api/dir-payroll",
    screen: "dir",
    login: "owner",
    look: "[data-leader-city] .person-name",
    open: () => press("[data-ddbt-view=payroll]"),
  },
  {
    reads: "/api/dir-summary",
    screen: "dir",
    login: "owner",
    look: ".is-today td",
    open: () => press("[data-ddbt-view=summary]"),
  },
  {
    reads: "/api/dir/month-closure",
    screen: "dir",
    login: "owner",
    // Its own line names the month that comes first.
    look: "[data-mcl-month] option:checked",
    before: ({ api }) => api("owner").post("/api/dir/month-closure/reopen", { month: "2026-05" }),
    open: () => press("[data-ddbt-view=finance]"),
  },
  { reads: "/api/my-day", screen: "home", login: "manager", look: "#homeBetaBoard .homeb-person b" },
  {
    reads: "/api/analysis/cities",
    screen: "analysis?tab=cities",
    login: "owner",
    look: "#analysisPage .board-row .amount",
  },
  {
    reads: "/api/analysis/insights",
    screen: "analysis",
    login: "manager",
    look: "#analysisPage .hero-cards .figure-hero",
  },
  {
    reads: "/api/regional/network/today",
    screen: "dir",
    login: "owner",
    look: ".network-toggle b",
    open: () => press("[data-ddbt-view=today]"),
    before: ({ switches }) => switches.setClock("2026-07-16T18:43:00+03:00"),
  },
  {
    reads: "/api/access-delegations",
    screen: "settings",
    login: "owner",
    look: "#accessDelegations b",
    open: () => press("[data-page-tab=users]"),
  },
  {
    reads: "/api/admin/staff-credentials",
    screen: "settings",
    login: "owner",
    look: "#accessList strong",
    open: () => press("[data-page-tab=users]"),
  },
  {
    reads: "/api/registrations",
    screen: "settings",
    login: "owner",
    look: "[data-reg-id] h3",
    open: () => press("[data-page-tab=regs]"),
  },
  {
    reads: "/api/cities",
    screen: "settings",
    login: "admin",
    look: ".city-row h3",
    open: () => press("[data-page-tab=city]"),
  },
  {
    reads: "/api/ops-settings",
    screen: "settings",
    login: "owner",
    look: "#opsSettingsForm legend",
    open: () => press("[data-page-tab=rates]"),
  },
  {
    reads: "/api/security/sessions",
    screen: "settings",
    login: "owner",
    look: "#securitySessionsList .security-row:first-child strong",
    open: () => press("[data-page-tab=security]"),
  },
  {
    reads: "/api/my/earnings-live",
    screen: "checks",
    login: "photographer",
    look: "#todayPay .portal-line:not([data-day-duel]) span",
    mount: openDashboard,
    before: stakeAnna,
  },
  {
    reads: "/api/operations/day-plan",
    screen: "day-plan",
    login: "manager",
    look: "[data-dp-row] .dp-name",
    open: () => globals.openDayPlan({ city: "severogorsk", date: TEST_DATE }),
  },
  {
    reads: "/api/my/duels",
    screen: "duels",
    login: "photographer",
    look: "#portalDuelsList .rival-row",
    mount: (server) => mountCabinet("duels", "photographer", { server }),
  },
  {
    reads: "/api/my/home",
    screen: "today",
    login: "photographer",
    look: "#homeTakings",
    mount: (server) => mountCabinet("today", "photographer", { server }),
    before: stakeAnna,
  },
  {
    reads: "/api/my/week-stats",
    screen: "checks",
    login: "photographer",
    look: "#todayWeek h3",
    mount: openDashboard,
  },
  {
    reads: "/api/my/payslip",
    screen: "checks",
    login: "photographer",
    look: "#monthEarnChip p > b",
    mount: (server) => mountCabinet("checks", "photographer", { server }),
  },
  {
    reads: "/api/my/stats",
    screen: "stats",
    login: "photographer",
    look: "#portalStatCards .portal-card-value",
    mount: (server) => mountCabinet("stats", "photographer", { server }),
  },
  ...["/api/my/checks", "/api/my/checks-log"].map((reads) => ({
    reads,
    screen: "checks",
    login: "photographer",
    look: "#checkList b, #checkHistoryDays b",
    mount: (server: InProcessServer) => mountCabinet("checks", "photographer", { server }),
    before: correctCheck,
  })),
  {
    reads: "/api/reg-summary",
    screen: "regional",
    login: "regional",
    look: "[data-reg-summary-date] [data-col=oborot] b",
    // The transfers come first, and their salary rows are waited for, because the test wants each
    // field the table names to turn up in some reply. Going straight to the summary would leave
    // out what the view of transfers reads. The summary is opened last, for `look` reads there.
    async open() {
      press("[data-reg-view=transfers]");
      await expect.poll(() => document.querySelector("[data-reg-salary-city]")).not.toBeNull();
      press("[data-reg-view=summary]");
    },
  },
  { reads: "/api/shift-slots", screen: "shifts", login: "manager", look: ".shift-chip .card-open" },
  { reads: "/api/galleries/active", screen: "galleries", login: "owner", look: ".gm-card h3" },
  {
    reads: "/api/team-chat/rooms",
    screen: "chats",
    login: "manager",
    look: ".tq-room b",
    // An answer that waits to be read, from somebody who has left since.
    async before({ api, account }) {
      // Each message gets a `clientKey` of its own, so no two share one. The id is handed back
      // because an answer has to name the message it hangs on.
      const say = async (login: string, body: string, more: object = {}) => {
        const message = { clientKey: crypto.randomUUID(), body, ...more };
        const path = "/api/team-chat/rooms/team:severogorsk/messages";
        return (await api(login).post<ChatSentReply>(path, message)).body.message.id;
      };
      // The order matters: the answer needs the id of the question, and the photographer has to
      // write before the account is closed.
      const threadRootId = await say("manager", "Кто завтра на Причале?");
      await say("photographer", "Я буду", { threadRootId });
      account("photographer").isClosed = true;
    },
  },
  { reads: "/api/documents/browse", screen: "documents", login: "owner", look: ".docb-title" },
  {
    reads: "/api/employees",
    screen: "team",
    login: "manager",
    look: "#tmbList h3",
    before({ world }) {
      const [anybody] = world.cities[0]?.employees ?? [];
      Object.assign(anybody ?? {}, { level: "" });
    },
  },
  {
    reads: "/api/inventory/audit",
    screen: "inventory",
    login: "manager",
    look: "#inbAudit b",
    before: ({ api }) => api("manager").post("/api/inventory/audit/start", { city: "severogorsk" }),
  },
  {
    reads: "/api/my/galleries",
    screen: "photos",
    login: "photographer",
    look: ".gallery-title",
    mount: (server) => mountCabinet("photos", "photographer", { server }),
  },
  {
    reads: "/api/my/open-slots",
    screen: "slots",
    login: "photographer",
    look: ".my-entry",
    mount: (server) => mountCabinet("slots", "photographer", { server }),
  },
  {
    reads: "/api/audit",
    screen: "history",
    login: "owner",
    look: "#historyBoard .board-row",
    async before({ api }) {
      const { items } = (await api("manager").get<StockReply>("/api/inventory?city=severogorsk")).body;
      // More than 3 in stock, so that moving 2 leaves some behind: of 4, 2 stay. The move itself
      // is there to give the history a line.
      const itemId = items.find(({ qty }) => qty > 3)?.id;
      await api("manager").post("/api/inventory/move", { itemId, toCity: "primorsk", qty: 2 });
    },
  },
];

/** By address, as the table for whoever has another server names them. */
async function ownFields(): Promise<Map<string, string[]>> {
  // The test runs in the browser, which cannot open a file of the repository, so the runner reads
  // it through `commands`. A row added to the document's table changes both what is stripped and
  // what has to be tried.
  const own = new Map<string, string[]>();
  const quoted = (cell = "") => [...cell.matchAll(/`([^`]+)`/g)].map(([, text = ""]) => text);
  for (const line of (await commands.readFile("docs/real-server.md")).split("\n")) {
    // The first cell is what stands before the first bar, and is dropped. A row such as "| `a`,
    // `b` | `GET /api/x` |" gives `a` and `b` as names and `/api/x` as the address. Headings,
    // prose and rows without a quoted GET are passed over.
    const [, names, where] = line.split("|");
    if (!where?.includes("`GET /")) continue;
    // One row may quote several addresses, and one address may stand in several rows; its names
    // are then added up instead of being overwritten.
    for (const address of quoted(where).map((text) => text.replace(/^\w+ /, "")))
      own.set(address, [...(own.get(address) ?? []), ...quoted(names)]);
  }
  return own;
}

/**
 * Builds a copy, at any depth, and leaves the input alone. With the name "c", `{ a: 1, b: [{ c: 2
 * }] }` becomes `{ a: 1, b: [{}] }`, and `found` holds "c". A named member goes whole, so nothing
 * inside it is looked at or noted.
 */
function stripped(value: unknown, names: readonly string[], found: Set<string>): unknown {
  if (Array.isArray(value)) return value.map((item) => stripped(item, names, found));
  if (!isRecord(value)) return value;
  // `add` returns the Set, which is truthy, so its negation is false: the name is noted and the
  // member dropped in one step. Names that are not listed never reach `add`.
  const members = Object.entries(value).filter(([name]) => !names.includes(name) || !found.add(name));
  return Object.fromEntries(members.map(([name, member]) => [name, stripped(member, names, found)]));
}

/** The same server with other replies to its reads. */
function rewritten(server: InProcessServer, rewrite: (path: string, reply: Fields) => unknown): InProcessServer {
  function connect(login: string): Fetch {
    const fetch = server.connect(login);
    return async (input, init) => {
      const response = await fetch(input, init);
      // The path alone, without its query, for the table of own fields is looked up that way. A
      // relative address needs the page's origin to be parsed.
      const path = new URL(input instanceof Request ? input.url : input, location.origin).pathname;
      const isRead = (init?.method ?? "GET") === "GET" && response.headers.get("Content-Type")?.includes("json");
      // The former response serves as the init of the new one, so status and headers go over and a
      // refusal stays a refusal, only with a rewritten body.
      return isRead ? Response.json(rewrite(path, await response.json()), response) : response;
    };
  }
  // Only `connect` is replaced. The switches and the world are those of the given server, so what
  // a test sets there holds for the rewritten one as well.
  return { ...server, connect };
}

/** The same server without the named fields. What it had of them is told by `found`. */
function thinned(server: InProcessServer, own: Map<string, string[]>, found: Set<string>): InProcessServer {
  return rewritten(server, (path, reply) => stripped(reply, own.get(path) ?? [], found));
}

test("every read of the table is looked at", async () => {
  // The chat's bootstrap is added by hand, as no row of SCREENS names it. Both lists are sorted
  // and compared whole, so a new address in the document without a row here fails, and so does a
  // row whose address has gone from it.
  const looked = [...SCREENS.map(({ reads }) => reads), "/api/team-chat/bootstrap"];
  expect([...(await ownFields()).keys()].toSorted()).toEqual(looked.toSorted());
});

test.each(SCREENS)("$screen without the fields of $reads that only our own server sends", async (shown) => {
  const { reads, screen, login, look, before, open } = shown;
  const mount = shown.mount ?? ((own: InProcessServer) => mountScreen(screen, login, { server: own }));
  const server = startInProcess();
  await before?.(server);
  const seen = () => [...document.querySelectorAll(look)].map(({ textContent }) => textContent.trim());
  await mount(server);
  await open?.();
  await expect.poll(seen).not.toEqual([]);
  const whole = seen();

  const own = await ownFields();
  const found = new Set<string>();
  // `before` is not repeated: the thinned server stands over the same world, where its records
  // already are. A second run could add another duel or check and change the texts.
  await mount(thinned(server, own, found));
  await open?.();
  await expect.poll(seen).toEqual(whole);
  // Proves that the fields were there to be missed. A name that no reply had would make the
  // comparison above worth nothing for it, and fails here; an address absent from the table gives
  // undefined and fails, too. `found` is shared by all reads of the drawing, so a name counts
  // wherever it was met.
  await expect.poll(() => own.get(reads)?.filter((name) => !found.has(name))).toEqual([]);
  expect(document.querySelector<HTMLElement>("main.screens")?.textContent).not.toMatch(/undefined|NaN|null|Invalid/);
});

/** A record without an answer is looked for in its list, which may write it in another way than the request did. */
test("a check without an answer is found in a list that does not name its shift", async () => {
  const server = startInProcess();
  const { toasts } = await mountScreen("today", "manager", { server: thinned(server, await ownFields(), new Set()) });
  await pressUntil("[data-workday-manual-check-open]", "#workdayManualCheck[open]");
  await vi.waitUntil(() => globals.state._workdayChecksReadStatus?.status === "ready");
  const option = [...document.querySelectorAll<HTMLOptionElement>("#workdayManualCheckEmployee option")].at(-1);
  await choose("#workdayManualCheckEmployee", option?.value ?? "");
  await type("#workdayManualCheckAmount", "7321");
  // Set before the press, so that the write arrives and its answer alone is lost. The page then
  // has to find the check in the list, where the fields of the table are left out.
  server.switches.dropReply({ path: "/api/checks/manual" });
  await pressReady("#workdayManualCheckSubmit");
  // The dot stands for whichever space parts the thousands, plain or narrow. All toasts are
  // joined, for this one need not be the last.
  await expect.poll(() => toasts.join()).toMatch(/запись дошла\. Чек 7.321/);
});

test("a pay-in without an answer is found in a history that writes amounts as texts and leaves out empty comments", async () => {
  const server = startInProcess();
  // Addresses besides the history pass as they are. There an amount such as 5000 comes back as
  // "5000.00" and each comment as null, so the search has to match the pay-in by value and not by
  // its writing.
  const told = rewritten(server, (path, reply) => {
    if (path !== "/api/dir-settlement/history") return reply;
    worded(reply.items, "amount");
    emptied(reply.items, "comment");
    return reply;
  });
  const { toasts } = await mountScreen("dir", "owner", { server: told });
  press("[data-ddbt-view=finance]");
  await ready(".dirb-settle-history > :not(h4, [data-key=loading])");
  await type("[data-dirb-settle-input=owner]", "5000");
  // The method is named, so that only the write loses its reply and reads of the same address
  // still get theirs.
  server.switches.dropReply({ method: "POST", path: "/api/dir-settlement" });
  await pressReady("[data-dirb-settle-save=owner]");
  await agree();
  // Given longer than the other polls, as the page has to miss the answer, read the history and
  // find the pay-in there before it speaks.
  await expect.poll(() => toasts.at(-1), { timeout: 20_000 }).toMatch(/запись дошла\. Доплата записана/);
});
