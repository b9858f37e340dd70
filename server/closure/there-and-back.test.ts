/*
 * Checks that taking something back leaves a colleague's change in between untouched. Five ways
 * there and back are each crossed with six changes, and each of the thirty pairs gets an office of
 * its own. There the deed is done, the colleague acts, the deed is taken back, and the sums are
 * compared with those of an office that saw the colleague's change alone. The order of these steps
 * is what is being tested.
 */
import { expect, test } from "vitest";
import type { AuditFeedReply } from "../../contracts/history";
import type { WorkDayReply } from "../../contracts/workday-api";
import { asRecord, asText } from "../../lib/parse";
import { TEST_DATE } from "../in-process";
import {
  CITY,
  type Deed,
  EARLIER_MONTHS,
  LONG,
  type Office,
  openOffice,
  sumsAfter,
  sumsOf,
  YESTERDAY,
} from "../testing/there-and-back.fixture";

/**
 * The one string that `there` answers is all that `back` learns about the deed: a record's id, a
 * month or the id of an audit event.
 */
type Way = [there: (office: Office) => Promise<string>, back: (office: Office, done: string) => Promise<unknown>];

const photographers = { date: TEST_DATE, participantAId: "103", participantBId: "104", stakeAmount: 500 };
const cities = {
  challengerCity: CITY,
  opponentCity: "primorsk",
  metric: "total_revenue",
  duelMode: "day",
  stakeAmount: 500,
  activateDirect: true,
};

/** A duel that is finished, and is called off by a colleague. */
const final = (path: string, terms: object): Way => [
  async ({ post }) => {
    // The same path serves to create the duel and, with its id, to act on it, so one helper covers
    // both kinds of duel.
    const id = asText((await post(path, terms)).id);
    // Finished before the colleague acts, so that the cancelling has a decided duel to take back
    // and not one that is still running.
    await post(`${path}/${id}/action`, { action: "finish", reason: "пора" });
    return id;
  },
  ({ post }, id) => post(`${path}/${id}/action`, { action: "cancel", reason: "лишний ноль" }),
];

/**
 * Each key fills the %s of the test's title, so it has to read as the beginning of that sentence.
 */
const WAYS: Record<string, Way> = {
  "a duel of photographers is decided, and called off": final("/api/work-day/duels", photographers),
  "a duel of cities is decided, and called off": final("/api/work-day/city-duels", cities),
  "a month is opened again, and closed": [
    async ({ post }) => {
      // Presupposes that the office starts with May 2026 closed. The colleague then acts while May
      // is open, and closing it again must not swallow that change.
      await post("/api/dir/month-closure/reopen", { month: "2026-05" });
      return "2026-05";
    },
    ({ post }, month) => post("/api/dir/month-closure", { month }),
  ],
  "a bonus is approved, and the history takes that back": [
    async ({ post, get, server }) => {
      const { item } = await post("/api/employee-bonuses", { employee: "103", amount: 777, reason: "Рекорд" });
      const path = `/api/employee-bonuses/${asText(asRecord(item).id)}/decide`;
      // The owner asks for the bonus and the director's account decides on it, hence the third
      // argument.
      await post(path, { status: "approved" }, server.api("director"));
      // Relies on the approval being the first event in the feed. Another change posted between
      // the two lines could make the undo hit the wrong event. The id travels as text, as `Way`
      // demands, and is turned back into a number for the undo.
      return String((await get<AuditFeedReply>("/api/audit?limit=1")).events[0]?.id);
    },
    ({ post }, auditId) => post("/api/audit/undo", { auditId: Number(auditId), reason: "" }),
  ],
  "an expense is approved, and returned to the queue": [
    async ({ post }) => {
      const spent = { kind: "expense", date: TEST_DATE, amount: 900, category: "Прочее", comment: "лента" };
      const { item } = await post("/api/expenses", spent);
      const id = asText(asRecord(item).id);
      await post(`/api/expenses/${id}/approval`, { approval: "approved" });
      return id;
    },
    async ({ post, send }, id) => {
      // `before` names the state that this step expects to replace.
      await post(`/api/expenses/${id}/approval`, { approval: "pending", before: "approved" });
      // Returning it to the queue is not enough: the comparison is with an office where this
      // expense was never entered, so it has to go altogether.
      await send("DELETE", `/api/expenses/${id}`, { reason: "ошибка" });
    },
  ],
};

/** What happens meanwhile. */
const COLLEAGUES: Record<string, Deed> = {
  "a check arrives": async ({ server }) =>
    server.switches.deliverCheck({ city: CITY, employee: "Анна Ветрова", amount: 1500 }),
  "takings are corrected": async ({ post, get }) => {
    const { shifts } = await get<WorkDayReply>(`/api/work-day?city=${CITY}&date=${TEST_DATE}`);
    const exit = shifts.find(({ employee_name }) => employee_name === "Тимур Садыков");
    return post("/api/work-day/shift", { date: TEST_DATE, id: exit?.id, revenue: 9900, reason: "пересчитали" });
  },
  "an expense comes late": ({ post }) =>
    post("/api/expenses", { kind: "expense", date: YESTERDAY, amount: 700, category: "Прочее", comment: "такси" }),
  "a photographer is paid": ({ post }) =>
    post("/api/payroll/payout", {
      from: "2026-07-11",
      to: "2026-07-20",
      employee_id: "101",
      amount: 5000,
      client_key: "pay",
      note: "",
    }),
  "the owners share anew": ({ send, get }) =>
    get<{ partners: { pct: number }[] }>("/api/dir-config").then(({ partners: [first, second, ...others] }) =>
      send("PUT", "/api/dir-config", {
        partners: [{ ...first, pct: second?.pct }, { ...second, pct: first?.pct }, ...others],
      }),
    ),
  "the city gets other shares": ({ send }) => send("PATCH", "/api/cities/1", { regional_pct: 0.07 }),
};

test.each(Object.entries(WAYS))(
  "%s: a colleague's change in between is all that is left",
  LONG,
  async (_name, [there, back]) => {
    for (const [name, meanwhile] of Object.entries(COLLEAGUES)) {
      // A new office for each colleague, or the changes would pile up from one round to the next.
      const office = openOffice();
      const done = await there(office);
      await meanwhile(office);
      await back(office, done);
      // The name stands on both sides only so that a failure shows which colleague's change was
      // disturbed. Both calls need the same months, or the two sets of sums would not cover the
      // same reads.
      expect([name, await sumsOf(office, EARLIER_MONTHS)]).toEqual([name, await sumsAfter(meanwhile, EARLIER_MONTHS)]);
    }
  },
);
