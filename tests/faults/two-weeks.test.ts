// The same two weeks as they stand on the screens: where one shows another sum than its neighbour, it says why.
import { expect, test } from "vitest";
import { globals } from "../../lib/globals";
import { mountCabinet } from "../../modules/portal/cabinet.fixture";
import { LAST_EVENING, liveTwoWeeks, payNextDecade } from "../../server/pay/two-weeks.fixture";
import { mountScreen } from "../support/mount-screen";
import { find, textOf } from "../support/on-page";
import { startClock } from "../support/running-clock";

/** The penalty for the day that was closed late is part of this day's transfer. */
const CHARGED = "2026-08-03";

type Mounted = Awaited<ReturnType<typeof mountScreen>>;

/**
 * Waits until the selector matches, then looks it up again to click. A state in the selector is
 * waited for too: with :enabled the click holds off until the button can take it.
 */
async function press(selector: string): Promise<void> {
  await expect.poll(() => find(selector)).toBeDefined();
  find(selector).click();
}

async function pickRegionDate(date: string): Promise<void> {
  await press("[data-reg-view=workday]");
  await expect.poll(() => find(".region-day")).toBeDefined();
  const field = Object.assign(find("input[data-reg-date]"), { value: date });
  // Setting a value from script fires no event, so the change is sent by hand. It bubbles so that
  // a listener higher in the tree hears it as well.
  field.dispatchEvent(new Event("change", { bubbles: true }));
}

/**
 * The business date is chosen first, so that the screen opens on the charged day.
 */
async function openWorkday({ open }: Mounted): Promise<void> {
  await globals.openBusinessDate(CHARGED);
  await open("today");
}

async function openLastSalaries(): Promise<void> {
  await press("[data-ddbt-view=payroll]");
  // The step back is pressed only once a leader's card stands, so it starts from a payroll view
  // that has been drawn.
  await expect.poll(() => find("[data-leader-city]")).toBeDefined();
  await press("[data-dirb-prev]:enabled");
}

/** Months close in order. */
async function openFirstClosing(): Promise<void> {
  // Each press waits for its own control, so the next step is sought only after the one before it
  // was clicked.
  for (const step of ["[data-ddbt-view=finance]", "[data-mcl-first]", "[data-mcl-close]"]) await press(step);
}

/**
 * One row of the table: mount the screen under the login, run the optional steps, then wait until
 * the text at look matches says. A row without a login is seen as the owner, and one without open
 * is read as mounted.
 */
interface Place {
  screen: string;
  login?: string;
  open?(mounted: Mounted): unknown;
  look: string;
  says: RegExp;
}

// biome-ignore format: a table
const PLACES: Place[] = [
  { screen: "summary", look: `#summaryTable [data-date="${CHARGED}"] [data-col=transfer]`, says: /штраф 500/ },
  { screen: "regional", login: "regional", open: () => press("[data-reg-view=summary]"), look: `[data-reg-summary-date="${CHARGED}"] [data-col=transfer]`, says: /штраф 500/ },
  { screen: "regional", login: "regional", open: () => press("[data-reg-view=summary]"), look: `[data-reg-summary-date="2026-08-06"] [data-col=net]`, says: /агронабор 151/ },
  { screen: "summary", open: openWorkday, look: "#betaStrip", says: /Отправка.*штраф 500/s },
  { screen: "regional", login: "regional", open: () => pickRegionDate("2026-07-26"), look: ".region-day", says: /в среднем .* без допродаж/ },
  { screen: "dir", open: () => press("[data-ddbt-view=summary]"), look: "#dirbExpenseSplit", says: /Без агронабора .* он есть в «Общем расходе»/ },
  { screen: "dir", open: () => press("[data-ddbt-view=payroll]"), look: "[data-leader-city=severogorsk]", says: /Начислено .*, вычтена переплата .* за 28\.07/ },
  { screen: "dir", open: openLastSalaries, look: "[data-leader-city=severogorsk]", says: /Переплата .* за 28\.07 .. вычитается из выплаты за 06\.08/ },
  { screen: "payroll", open: () => press("[data-payout-emp='Анна Ветрова']"), look: "#payoutFields", says: /К выплате на .* меньше: переплачено за 21 июл\. — 31 июл\./ },
  { screen: "dir", open: openFirstClosing, look: ".mcl-preview", says: /Чистая — это оборот без расходов и ЗП/ },
];

test("each difference has its word", async () => {
  // The clock is set before the server is filled and the first screen mounted, so both start from
  // the same evening.
  startClock(Date.parse(LAST_EVENING));
  const server = await liveTwoWeeks();
  // Every row mounts its screen anew over the one server, so the sums compared come from the same
  // two weeks.
  for (const { screen, login = "owner", open, look, says } of PLACES) {
    const mounted = await mountScreen(screen, login, { server });
    await open?.(mounted);
    // The rows share one test, so the message names the screen and selector that failed.
    await expect.poll(() => textOf(look), { message: `${screen} ${look}` }).toMatch(says);
  }
  await mountCabinet("today", "photographer", { server });
  await expect.poll(() => textOf(".home-month")).toMatch(/Вместе с незакрытыми днями: в них сбор .*, заработок/);
  await globals.setPortalTab("checks");
  await expect.poll(() => textOf("#monthEarnChip")).toMatch(/За месяц: .* по закрытым дням/);
});

/** Each after the one before it, on one screen. */
const PAID_PERIODS = ["[data-decade='1']", "[data-decade=month]", "[data-month='2026-07']", "[data-decade='3']"];

test("what was overpaid for July has come back with August's first payouts: no screen speaks of a debt", async () => {
  // Noon at +03:00 is 09:00 UTC, so the date is 11 August in either zone.
  startClock(Date.parse("2026-08-11T12:00:00+03:00"));
  const server = await liveTwoWeeks();
  // The payout is made before any screen is mounted, so the first read already includes it.
  await payNextDecade(server);
  // Two stems are needed because the consonant changes: переплат finds «переплата», переплач finds
  // «переплачено». There is no g flag, so the pattern keeps no position between its uses.
  const debt = /переплат|переплач|долг|сверк/i;
  await mountScreen("payroll", "owner", { server });
  // The order carries the month. Places 0 and 1 are read in August; place 2 presses 2026-07, and
  // place 3 then picks its decade within July.
  for (const [place, period] of PAID_PERIODS.entries()) {
    await press(`#payrollPage ${period}`);
    const month = place < 2 ? "авг" : "июл";
    // The month and the paid row are awaited before the debt is looked for. Text left from the
    // previous period could otherwise pass the check too early.
    await expect.poll(() => textOf("#payrollSummary"), { message: period }).toContain(month);
    await expect.poll(() => textOf("#payrollTable")).toMatch(/Анна Ветрова.*Выплачено/);
    // The period is compared with itself only so that a failure shows which one it was. The text
    // is that of the whole page, so a word outside the table counts too.
    expect([period, textOf("#payrollPage")]).toEqual([period, expect.not.stringMatching(debt)]);
  }
  await mountScreen("dir", "owner", { server });
  await press("[data-ddbt-view=payroll]");
  for (const month of ["август", "июль"]) {
    // The view opens on August, so a single step back reaches July.
    if (month === "июль") await press("[data-dirb-prev]:enabled");
    // The heading is lowercased to match the month however it is capitalised. The cards are read
    // only after it has changed.
    await expect.poll(() => textOf("#dirbLeaderPayroll .dirb-rp-head")?.toLowerCase()).toContain(month);
    for (const city of ["severogorsk", "aksai"])
      expect(textOf(`[data-leader-city=${city}]`)).toEqual(expect.not.stringMatching(debt));
  }
  await mountCabinet("checks", "photographer", { server });
  // The payout line is awaited first, so the check for debt below reads a chip that is already
  // filled.
  await expect.poll(() => textOf("#monthEarnChip")).toMatch(/За месяц: .* Выплата 11 авг/);
  expect(textOf("#monthEarnChip")).not.toMatch(debt);
});
