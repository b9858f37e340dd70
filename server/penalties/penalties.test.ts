/*
 * Checks penalties through the HTTP routes of an in-process server: cancelling, rights, accrual
 * over several days and the refusals of the rule. The accrual tests share one helper, which
 * switches the rule on, moves the clock and then reads both the journal and the day. The
 * cancelling tests use a case from the seed instead. Expected amounts are whole units of the
 * city's currency.
 */
import { expect, test } from "vitest";
import type { UnclosedPenaltyJournal } from "../../contracts/approvals";
import { TEST_DATE } from "../in-process";
import { openCity } from "../summary/summary.fixture";
import { dayOf } from "../workday/days";
import { amountOf, penaltiesOf } from "./records";
import { FIRST_RULE } from "./rule";

const JOURNAL = "/api/system/unclosed-penalties";
const CANCEL = "/api/system/unclosed-penalty-cancel";
const RULE = "/api/system/unclosed-penalty-config";
const SWITCHED_ON = { ...FIRST_RULE, enabled: true };

/**
 * Each call opens a server of its own, so a test that cancels the case leaves the others theirs.
 */
function withActiveCase() {
  const opened = openCity("aksai");
  const penalty = penaltiesOf(opened.city).findLast(({ cancelled }) => !cancelled);
  if (!penalty) throw new Error("The seed has no active penalty");
  return { ...opened, penalty };
}

test("a cancelled penalty stays on its own day and lowers the running day's transfer once", async () => {
  const { owner, day, penalty } = withActiveCase();
  // The first step is enough to find the day on which the case began to cost.
  const [{ date, amount }] = penalty.steps;
  // Reads both days anew at each call, so the same function serves before and after the
  // cancelling.
  const transfers = async () => [(await day(date))?.transfer, (await day(TEST_DATE))?.transfer];
  const [then, today = 0] = await transfers();
  expect((await day(date))?.penalty).toBe(amount);

  const cancel = async (reason: string, clientKey: string) =>
    (await owner.post(CANCEL, { id: penalty.id, reason, clientKey })).status;
  // Two letters between spaces are too short a reason; the refusal must leave the case open for
  // the next call.
  expect(await cancel(" да ", "short-reason")).toBe(422);
  expect(await cancel("Не было связи", "first-intent")).toBe(200);
  // The same key and reason again are answered as a repeat: 200, with no second posting.
  expect(await cancel("Не было связи", "first-intent")).toBe(200);
  // A new key is a new intent, and it meets a case that is already cancelled.
  expect(await cancel("Ещё раз", "second-intent")).toBe(409);
  // The day of the accrual keeps its transfer; the running day gives back the whole case, all
  // steps together, and only once in spite of two accepted calls.
  expect(await transfers()).toEqual([then, today - amountOf(penalty)]);

  const { ledger } = (await owner.get<UnclosedPenaltyJournal>(`${JOURNAL}?city=aksai&status=cancelled`)).body;
  expect(ledger.find(({ id }) => id === penalty.id)).toMatchObject({
    currency: "KZT",
    canCancel: false,
    reversalDate: TEST_DATE,
    cancelReason: "Не было связи",
  });
});

// Reading and cancelling have separate rights: the observer sees the journal but cannot cancel,
// and can_approve alone opens neither.
test.each([
  ["observer", {}, 200],
  ["regional2", {}, 403],
  ["regional2", { can_approve: true }, 403],
])("%s with %j reads with %i and cancels nothing", async (login, rights, reads) => {
  const { server, penalty } = withActiveCase();
  // The rights are changed on the server's own account before the first request is sent.
  Object.assign(server.account(login).rights, rights);
  const api = server.api(login);
  expect((await api.get(JOURNAL)).status).toBe(reads);
  expect((await api.post(CANCEL, { id: penalty.id, reason: "Не было связи" })).status).toBe(403);
});

/** Switches the rule on in the evening of the test's day, which stays open. */
async function chargedFrom(code: string) {
  const opened = openCity(code);
  expect((await opened.owner.send("PUT", RULE, SWITCHED_ON)).status).toBe(200);
  /** What the day has cost so far, and what the transfer of the asked day got of it. */
  const costAt = async (moment: string, date = moment.slice(0, 10)) => {
    // The clock must move before the reads, since what has fallen due by then is what they should
    // show.
    opened.server.switches.setClock(moment);
    // The from bound keeps cases of earlier days out, so the list holds only what this test
    // caused.
    const { ledger } = (await opened.owner.get<UnclosedPenaltyJournal>(`${JOURNAL}?city=${code}&from=${TEST_DATE}`))
      .body;
    // The result lists the total of each case and ends with the posting of the asked day: [750,
    // 250] is one case of 750 that got 250 that day, [0] is no case at all.
    const posted = (await opened.day(date))?.penalty ?? 0;
    return [...ledger.map(({ amountRub }) => amountRub), posted];
  };
  return { ...opened, costAt };
}

test("a day left open costs 500, 750, then 1000 roubles as one case, each step posted to its own day", async () => {
  const { costAt } = await chargedFrom("severogorsk");
  // A minute before 09:00 the day is still free of charge.
  expect(await costAt("2026-07-17T08:59:00+03:00")).toEqual([0]);
  expect(await costAt("2026-07-17T09:01:00+03:00")).toEqual([500, 500]);
  // A later look on the same day adds nothing, because that day's check is already marked as done.
  expect(await costAt("2026-07-17T21:00:00+03:00")).toEqual([500, 500]);
  // 500 + 250 is 750, so the second day is posted only the rise of 250.
  expect(await costAt("2026-07-18T09:01:00+03:00")).toEqual([750, 250]);
  expect(await costAt("2026-07-19T09:01:00+03:00")).toEqual([1000, 250]);
  // After three steps the case stays at 1000, and the fifth day gets no posting.
  expect(await costAt("2026-07-21T09:01:00+03:00")).toEqual([1000, 0]);
});

test("what fell due while nobody asked is posted to the days on which it did", async () => {
  const { costAt } = await chargedFrom("severogorsk");
  // The clock jumps over three checks to the fourth day, yet 18 July still holds its own 250 and
  // the case its full 1000.
  expect(await costAt("2026-07-20T12:00:00+03:00", "2026-07-18")).toEqual([1000, 250]);
});

test("a tenge city is charged by its own clock and in its own currency", async () => {
  const { costAt } = await chargedFrom("aksai");
  // The offset is +05:00: the check waits for 09:00 on the city's clock, not the network's.
  expect(await costAt("2026-07-17T08:59:00+05:00")).toEqual([0]);
  // The rule's 500 roubles times the city's moneyScale give 3000, so the scale here is six.
  expect(await costAt("2026-07-17T09:01:00+05:00")).toEqual([3000, 3000]);
});

// Each row changes something after the first 500 and expects the state one day later: the case
// total, then the posting of 18 July. A total still at 500 means that the case stopped growing but
// was not taken back.
test.each<[string, (opened: Awaited<ReturnType<typeof chargedFrom>>) => unknown, number[]]>([
  ["closing", ({ city }) => Object.assign(dayOf(city, TEST_DATE), { wasClosed: true }), [500, 0]],
  ["switching it off", ({ owner }) => owner.send("PUT", RULE, FIRST_RULE), [500, 0]],
  [
    "switching it off and on again",
    async ({ owner }) => {
      // Switching off forgets the moment of switching on. The second call sets it to 17 July, so
      // the day left open before that is no longer looked at.
      await owner.send("PUT", RULE, FIRST_RULE);
      await owner.send("PUT", RULE, SWITCHED_ON);
    },
    [500, 0],
  ],
  [
    "another rule, which is for later days only",
    ({ owner }) => owner.send("PUT", RULE, { ...SWITCHED_ON, amountRub: 100, incrementRub: 0, time: "08:30" }),
    [750, 250],
  ],
])("%s after the first step", async (_name, change, expected) => {
  const opened = await chargedFrom("severogorsk");
  await opened.costAt("2026-07-17T09:01:00+03:00");
  await change(opened);
  // By the new rule the second stage would be 100; 750 shows that the case still follows the rule
  // it began with.
  expect(await opened.costAt("2026-07-18T09:01:00+03:00")).toEqual(expected);
});

// Each row spoils one field of an otherwise valid rule, so the message can only come from that
// field.
test.each([
  [{ amountRub: 1500 }, "Первый штраф не может быть больше лимита 1 000 ₽"],
  [{ time: "24:00" }, "Укажи время от 00:00 до 23:59"],
])("the rule refuses %j", async (wrong, error) => {
  const { owner } = openCity();
  const { status, body } = await owner.send("PUT", RULE, { ...SWITCHED_ON, ...wrong });
  // The amount is formatted with non-breaking spaces, which are made plain to compare with the
  // text above.
  expect([status, body.error?.replaceAll("\u00a0", " ")]).toEqual([422, error]);
});
