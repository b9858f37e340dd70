/*
 * Runs the optional reads of an opened workday against a simulated line and a clock that the test
 * moves. `openReads` opens an unloaded page, sets the route and the city, and returns a map of
 * answers by path that the line consults for its requests. The tests change this map between
 * calls, then compare three things: what a load resolved to, how many requests its path received,
 * and what stands in the state.
 */
import { describe, expect, test } from "vitest";
import type { Mishap } from "../line.fixture";
import { startEvening } from "../workday.fixture";
import { createOptionalReads } from ".";

const CITY_DUELS = "/api/work-day/city-duels";
const INBOX = "/api/check-delivery-inbox";
const GUARD = "/api/check-guard/events";

const ok = (body: object): Mishap => ({ status: 200, body: { ok: true, ...body } });
const duel = (id: string) => ({ id, kind: "city_pair", participants: [] });

async function openReads() {
  const { open, clock } = startEvening();
  const { state, line, context } = await open({ login: "admin", unloaded: true });
  Object.assign(state, { route: "today", summaryCity: "primorsk" });
  const answers = new Map<string, Mishap>();
  // A path without an entry gets no mishap, so clearing the map brings the ordinary answers back.
  line.mishapOf = ({ path }) => answers.get(path);
  const asked = (path: string) => line.sent.filter((request) => request.path === path).length;
  return { state, clock, answers, asked, reads: createOptionalReads(context) };
}

test("a read is joined while it runs, trusted for 15 s, and repeated at once after a failure", async () => {
  const { reads, clock, asked, answers } = await openReads();
  // The elements are evaluated in order, so the requests are counted after the read has settled.
  const load = async () => [await clock.until(reads.loadCityDuels()), asked(CITY_DUELS)];
  reads.loadCityDuels();
  expect(await load()).toEqual([true, 1]);
  await clock.pass(10_000);
  expect(await load()).toEqual([true, 1]);
  // With the 10 s before, 16 s have passed since the answer, which is over the 15 s of trust. The
  // next call must therefore send request number 2.
  await clock.pass(6000);
  answers.set(CITY_DUELS, "busy");
  expect(await load()).toEqual([false, 2]);
  // The clock isn't moved here: a failed read sets its `goodUntil` to 0, so the next call goes out
  // at once.
  answers.clear();
  expect(await load()).toEqual([true, 3]);
});

// Each case breaks the first read's `isCurrent` differently: a forced read replaces `latest`, a
// reset clears it, and another city ends the captured reader context.
test.each(["a forced read", "a fresh load of the day", "another city"])(
  "an answer overtaken by %s is dropped",
  async (what) => {
    const { reads, clock, state, answers } = await openReads();
    answers.set(CITY_DUELS, ok({ items: [duel("early")] }));
    const first = reads.loadCityDuels();
    answers.set(CITY_DUELS, "silence");
    if (what === "a forced read") reads.loadCityDuels(true);
    else if (what === "a fresh load of the day") reads.resetForDay();
    else state.summaryCity = "severogorsk";
    expect([await clock.until(first), state.workdayCityDuels]).toEqual([false, []]);
  },
);

test("a denial takes all duels off the screen", async () => {
  const { reads, clock, state, answers } = await openReads();
  answers.set(CITY_DUELS, ok({ items: [duel("own")] }));
  await clock.until(reads.loadCityDuels());
  // Set by hand, because a city read writes only the city's duels. The denial has to empty this
  // list too.
  state.workdayDuels = [duel("photographers'")];
  answers.set(CITY_DUELS, { status: 403, body: {} });
  expect(await clock.until(reads.loadCityDuels(true))).toBe(false);
  expect([state.workdayDuels, state.workdayCityDuels]).toEqual([[], []]);
});

test("a day read moves the city duels on, unless it began before their own read", async () => {
  const { reads, clock, state, answers } = await openReads();
  const day = { cityDuels: { items: [duel("embedded")] } };
  const before = reads.duelsGeneration();
  answers.set(CITY_DUELS, ok({ items: [duel("own")] }));
  await clock.until(reads.loadCityDuels());
  // `before` is 0 and the city read raised the generation to 1, so the embedded city duels are
  // passed over. With the present generation they are admitted.
  reads.admitDayDuels(day, before);
  expect(state.workdayCityDuels).toEqual([duel("own")]);
  reads.admitDayDuels(day, reads.duelsGeneration());
  expect(state.workdayCityDuels).toEqual([duel("embedded")]);
});

describe("the delivery inbox", () => {
  test("a complete read is trusted; one whose guard half failed keeps the old events and is repeated", async () => {
    const { reads, clock, state, asked, answers } = await openReads();
    await clock.until(reads.loadCheckDeliveryInbox());
    await clock.until(reads.loadCheckDeliveryInbox());
    const events = state._checkGuardInbox;
    expect([asked(INBOX), events?.length]).toEqual([1, expect.toSatisfy((count) => count > 0)]);

    answers.set(GUARD, "cut");
    // Both this forced call and the plain one after it must reach the server: 1 + 2 = 3 requests.
    // Trusting the half-failed read would leave the count at 2.
    await clock.until(reads.loadCheckDeliveryInbox(true));
    await clock.until(reads.loadCheckDeliveryInbox());
    expect([asked(INBOX), state._checkGuardInbox]).toEqual([3, events]);
  });

  test.each(["a denial", "another city"])("%s empties the lists", async (what) => {
    const { reads, clock, state, answers } = await openReads();
    await clock.until(reads.loadCheckDeliveryInbox());
    expect(state._checkDeliveryInbox).not.toEqual([]);
    // For another city the request itself fails, so the empty lists can't come from a new answer.
    answers.set(INBOX, what === "a denial" ? { status: 401, body: {} } : "cut");
    if (what === "another city") state.summaryCity = "severogorsk";
    await clock.until(reads.loadCheckDeliveryInbox(true));
    expect([state._checkDeliveryInbox, state._checkGuardInbox]).toEqual([[], []]);
  });
});
