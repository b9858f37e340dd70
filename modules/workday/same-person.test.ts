// Two people bring the same photographer into the day, and neither has seen the other's shift.
import { expect, test } from "vitest";
import { DARYA, startEvening } from "./workday.fixture";

async function openDay() {
  const evening = startEvening();
  const page = await evening.open();
  /** What the day holds for her, and whether the manager is asked. */
  async function outcome() {
    await evening.clock.pass(5000);
    const takings = (await evening.shiftsOf(DARYA)).map(({ revenue }) => revenue);
    const cards = page.state.rows.filter(({ employee }) => employee === DARYA);
    return { takings, cards: cards.length, asked: cards.some((row) => row._serverConflict !== undefined) };
  }
  function keep(choice: "own" | "server"): void {
    const { id, _serverConflict } = page.row(DARYA);
    page.context.owners.settlement.chooseTakings(id, choice, String(_serverConflict?._revision));
  }
  return { ...evening, page, outcome, keep };
}

test.each([
  ["own", 7000],
  ["server", 3000],
] as const)(
  "takings typed for whom a first check has just opened a shift are not added to it: %s",
  async (choice, due) => {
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
  await page.addShift(DARYA);
  await page.type(DARYA, "location", "Причал");
  expect(await outcome()).toEqual({ takings: [3000], cards: 1, asked: false });
  expect(await shiftsOf(DARYA)).toMatchObject([{ location_name: "Причал", start_time: expect.stringMatching(/\d/) }]);
});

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
  await page.merge();
  await page.addShift(DARYA);
  await page.type(page.state.rows.at(-1)?.id ?? "", "revenue", "7000");
  expect(await outcome()).toEqual({ takings: [3000, 7000], cards: 2, asked: false });
});
