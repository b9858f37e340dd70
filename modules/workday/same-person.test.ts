// Two people bring the same photographer into the day, and neither has seen the other's shift.
import { expect, test } from "vitest";
import { DARYA, KIRILL, startEvening } from "./workday.fixture";

/**
 * Gives every test its own evening with one page open on it. The evening's helpers are spread into
 * the result, so a test can deliver checks, open a second manager's page and read the stored
 * shifts beside what this page shows.
 */
async function openDay() {
  const evening = startEvening();
  const page = await evening.open();
  /** What the day holds for her, and whether the manager is asked. */
  async function outcome() {
    // Five seconds of the evening's clock pass first, so a test that calls this twice gives
    // delayed writes and their repeats twice as long.
    await evening.clock.pass(5000);
    const takings = (await evening.shiftsOf(DARYA)).map(({ revenue }) => revenue);
    const cards = page.state.rows.filter(({ employee }) => employee === DARYA);
    return { takings, cards: cards.length, asked: cards.some((row) => row._serverConflict !== undefined) };
  }
  function keep(choice: "own" | "server"): void {
    const { id, _serverConflict } = page.row(DARYA);
    // The answer carries the revision of the conflict that the card holds at that moment. Without
    // a conflict this would send the text "undefined", so call it only while the card is asked
    // about.
    page.context.parts.settlement.chooseTakings(id, choice, String(_serverConflict?._revision));
  }
  return { ...evening, page, outcome, keep };
}

test.each([
  ["own", 7000],
  ["server", 3000],
] as const)(
  "takings typed for whom a first check has just opened a shift are not added to it: %s",
  async (choice, due) => {
    // The check is delivered without a merge, so the page types its 7000 unaware of the 3000.
    // Until somebody chooses, the server keeps 3000; afterwards it holds one of the two sums and
    // not 10000.
    const { server, page, outcome, keep } = await openDay();
    server.switches.deliverCheck({ employee: DARYA, amount: 3000 });
    await page.addShift(DARYA, "7000");
    expect(await outcome()).toEqual({ takings: [3000], cards: 1, asked: true });
    keep(choice);
    expect(await outcome()).toEqual({ takings: [due], cards: 1, asked: false });
    expect(page.screen.hasPendingWorkdayWrites()).toBe(false);
  },
);

test("what was typed without takings joins the shift unasked, and keeps what the check has brought", async () => {
  const { server, page, outcome, shiftsOf } = await openDay();
  server.switches.deliverCheck({ employee: DARYA, amount: 3000 });
  // No sum is passed, so there is nothing to weigh against the check's 3000 and no reason to ask.
  await page.addShift(DARYA);
  await page.type(DARYA, "location", "Причал");
  expect(await outcome()).toEqual({ takings: [3000], cards: 1, asked: false });
  expect(await shiftsOf(DARYA)).toMatchObject([{ location_name: "Причал", start_time: expect.stringMatching(/\d/) }]);
});

test("what was typed for them wins over what a first check has filled in by itself, and a colleague's point comes along", async () => {
  const { server, open, page, outcome, shiftsOf } = await openDay();
  const colleague = await open({ login: "admin" });
  server.switches.deliverCheck({ employee: DARYA, amount: 3000 });
  // The colleague reads the check's shift before typing and flushes at once, so the point is on
  // the server before this page adds the same person.
  await colleague.merge();
  await colleague.type(DARYA, "location", "Вокзальная");
  await colleague.flush();
  await page.addShift(DARYA);
  await page.type(DARYA, "startedAt", "17:30");
  await page.type(DARYA, "status", "СШ");
  expect(await outcome()).toEqual({ takings: [3000], cards: 1, asked: false });
  // Time and level come from this page, where "СШ" is stored as "SSH"; the point comes from the
  // colleague.
  const typed = { start_time: "17:30", level_code: "SSH", location_name: "Вокзальная" };
  expect(await shiftsOf(DARYA)).toMatchObject([typed]);
});

// Equal sums settle themselves. With 5000 against 7000 the colleague's sum stays stored and the
// later manager is asked.
test.each([
  ["7000", { takings: [7000], cards: 1, asked: false }],
  ["5000", { takings: [7000], cards: 1, asked: true }],
])("of two managers who add the same person, the later one with %s", async (typed, expected) => {
  const { open, page, outcome } = await openDay();
  const colleague = await open({ login: "admin" });
  await colleague.addShift(DARYA, "7000");
  await page.addShift(DARYA, typed);
  await colleague.flush();
  expect(await outcome()).toEqual(expected);
});

test("whoever sees the morning's shift adds one for the evening", async () => {
  const { server, page, outcome } = await openDay();
  server.switches.deliverCheck({ employee: DARYA, amount: 3000 });
  // This merge is the difference from the tests above: the page knows the first shift, so the same
  // name again means a second one.
  await page.merge();
  await page.addShift(DARYA);
  await page.type(page.state.rows.at(-1)?.id ?? "", "revenue", "7000");
  expect(await outcome()).toEqual({ takings: [3000, 7000], cards: 2, asked: false });
});

test("a check that comes while the name is being typed has not been seen", async () => {
  const { server, page, outcome } = await openDay();
  page.screen.addRow();
  const id = page.state.rows.at(-1)?.id ?? "";
  // Only the input event is fired, so the name is not finished yet. The check is merged between
  // this and the finished name, and still the 7000 must be asked about.
  await page.type(id, "employee", "Дарья Сок", ["input"]);
  server.switches.deliverCheck({ employee: DARYA, amount: 3000 });
  await page.merge();
  await page.type(id, "employee", DARYA);
  await page.type(id, "revenue", "7000");
  expect(await outcome()).toEqual({ takings: [3000], cards: 1, asked: true });
});

test.each(["busy", { stuckForMs: 4000 }] as const)(
  "two shifts of one manager stay two when the first is late: %o",
  async (mishap) => {
    const { clock, page, outcome } = await openDay();
    // Only the request with 5000 meets the mishap; the one with 7000 gets through.
    page.line.mishapOf = ({ body }) => (body.revenue === 5000 ? mishap : undefined);
    await page.addShift(DARYA, "5000");
    await clock.pass(1000);
    page.screen.addRow();
    const id = page.state.rows.at(-1)?.id ?? "";
    await page.type(id, "employee", DARYA);
    await page.type(id, "revenue", "7000");
    await clock.pass(1000);
    page.line.heal();
    await outcome();
    // The first outcome() gives the late shift time to be repeated. It then stands behind the
    // 7000, as a shift of its own.
    expect(await outcome()).toEqual({ takings: [7000, 5000], cards: 2, asked: false });
  },
);

// Each row holds the name typed next, with "" for deleting the card, then her stored takings and
// his.
test.each([
  ["is named so again by whoever has read of the other", DARYA, [7000, 3000], []],
  ["gets its name back", KIRILL, [3000], [7000]],
  ["is deleted", "", [3000], []],
])("a saved shift renamed to whom a first check has just opened one waits, then %s", async (_, name, hers, his) => {
  const { clock, server, page, outcome, shiftsOf } = await openDay();
  await page.addShift(KIRILL, "7000");
  await outcome();
  const { id } = page.row(KIRILL);
  server.switches.deliverCheck({ employee: DARYA, amount: 3000 });
  // Only the refusal tells of it.
  page.context.view.hasBeenSeen = () => false;
  await page.type(id, "employee", DARYA);
  await page.type(id, "location", "Причал");
  // Both cards bear her name on the page, while the server still has the 7000 under the old name.
  // The refused card keeps its typed point, and its error says whose shift it still is.
  expect(await outcome()).toEqual({ takings: [3000], cards: 2, asked: false });
  expect(await shiftsOf(KIRILL)).toMatchObject([{ revenue: 7000 }]);
  expect(page.row(id)).toMatchObject({ location: "Причал", _saveError: expect.stringContaining(KIRILL) });

  if (name) await page.type(id, "employee", name);
  else await clock.until(page.screen.deleteRow(id));
  expect((await outcome()).takings).toEqual(hers);
  expect((await shiftsOf(KIRILL)).map(({ revenue }) => revenue)).toEqual(his);
  expect(page.screen.hasPendingWorkdayWrites()).toBe(false);
});
