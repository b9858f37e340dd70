/*
 * Checks how people offered by hiring and the shift schedule get into a day's plan and are kept,
 * changed, flagged or left out there. The first two tests hand made-up offers straight to
 * `takeOffers`, on the same plan that the in-process server reads. The tests after them write
 * cards, bookings and checks through the server and let `prepare_workflow` gather the offers.
 * Several plans may stand over one server, so the order of writes and preparations within a test
 * is part of what it checks. The last two compare the plan with what the photographer is shown.
 */
import { expect, test } from "vitest";
import type { PortalEarningsLive } from "../../contracts/portal-today";
import type { OpenSlotsReply } from "../../contracts/shifts";
import { addDaysIso } from "../../lib/domain/dates";
import { SHIFT_STATUSES } from "../../lib/domain/shift-board";
import { cityByCode } from "../ground/rights";
import { interviewsOf } from "../hiring/records";
import { TEST_DATE } from "../in-process";
import { planAt } from "./plan.fixture";
import { planOf } from "./plans";
import { type Offer, takeOffers } from "./sources";

const date = "2026-07-20";
const outing = { start: "10:00", end: "15:00", locationName: "Причал" };
/**
 * The ids and the kind decide what becomes of an offer. This one is matched by `employeeId` and
 * gives an ordinary employee row; the newcomer below has a candidate id and the kind "hiring",
 * which together make a "pd" row.
 */
const anna: Offer = { kind: "schedule", employeeId: "101", ...outing };
const newcomer: Offer = { kind: "hiring", candidateId: "7", name: "Лев Карпов", ...outing };

test("sources fill the plan, keep corrections, flag what they withdraw and bring back nobody who was removed", async () => {
  const { server, read, patch, send, rowOf } = planAt({ date });
  // Goes round the real sources, so the plan hears of exactly the people passed in. To leave
  // somebody out of a call is to withdraw them.
  const take = (...offers: Offer[]) => takeOffers(planOf(cityByCode(server.world, "severogorsk"), date), offers);
  // The first call adds two rows. The second finds both people with nothing moved and must answer
  // false.
  expect([take(anna, newcomer), take(anna, newcomer)]).toEqual([true, false]);

  // The row's start now differs from the 10:00 its source gave, which marks it as corrected. When
  // the offer moves to 12:00–17:00 the start stays 09:00, while the end still equals the source's
  // 15:00 and follows to 17:00.
  await patch("Анна Ветрова", { plannedStartLocal: "09:00" });
  const moved = { ...anna, start: "12:00", end: "17:00" };
  // The newcomer is missing from both calls. The first flags the row as withdrawn; the second
  // finds it flagged already and the moved hours already noted as Anna's source, so nothing
  // changes.
  expect([take(moved), take(moved)]).toEqual([true, false]);
  expect((await read()).roster).toMatchObject([
    { plannedStartLocal: "09:00", plannedEndLocal: "17:00", sourceState: { needsReview: false } },
    { roleKind: "pd", sourceState: { needsReview: true } },
  ]);

  // Anna is offered again right after her removal and must not return. The newcomer was only
  // withdrawn, so the renewed offer clears the question on the row that is still there.
  await send("delete_row", (await rowOf("Анна Ветрова")).target);
  take(moved, newcomer);
  expect((await read()).roster).toMatchObject([{ person: { candidateId: "7" }, sourceState: { needsReview: false } }]);
});

test("a first day shows what the person has learnt, once they have a card", async () => {
  const { server, read } = planAt({ date });
  const plan = planOf(cityByCode(server.world, "severogorsk"), date);
  // The second offer carries both an employee id and a candidate id, as for a first day of
  // somebody who has a card. The newcomer has no card, hence null in the first place.
  takeOffers(plan, [newcomer, { ...anna, kind: "hiring", candidateId: "8" }]);
  const lessonsRead = expect.any(Number);
  expect((await read()).roster.map(({ academyReadiness }) => academyReadiness)).toEqual([
    null,
    expect.objectContaining({ available: true, lessonsRead }),
  ]);
});

test("a newcomer whose card was deleted and made anew stands in the plan once, with the new card", async () => {
  const { server, read, send } = planAt({ date, login: "owner" });
  const owner = server.api("owner");
  // An interview without an employee id is not tied to a card yet. Its id goes into the new card,
  // and the plan then knows the person by both ids.
  const interview = interviewsOf(cityByCode(server.world, "severogorsk")).find(({ employeeId }) => !employeeId);
  const card = { city: "severogorsk", full_name: "Яна Новая", status: "active", hired_at: date };
  // Prepares the plan after making the card, so the row already holds the first card's id when
  // that card is deleted.
  const hire = async () => {
    const { id } = (await owner.post<{ id: string }>("/api/employees", { ...card, interviewId: interview?.id })).body;
    await send("prepare_workflow");
    return id;
  };
  await owner.send("DELETE", `/api/employees/${await hire()}`);
  // The candidate id is the same as before, so the old row is found again. Its former card is
  // gone, and the row takes the new id instead of a second row being added.
  const employeeId = await hire();
  // A booking on the same date, made under the person's name, must not bring a second row either:
  // the match below also fixes the roster's length at one.
  const booking = { slot_date: date, slot_time: "11:00", status: "confirmed" };
  await owner.post("/api/shift-slots", { city: "severogorsk", name: card.full_name, ...booking });
  await send("prepare_workflow");
  expect((await read()).roster).toMatchObject([{ person: { employeeId, candidateId: interview?.id } }]);
});

// The columns are the case, the booked days counted from `TEST_DATE`, and the expected role and
// hour for today and tomorrow. With [1] the first day moves to tomorrow, so today has no row; with
// [0, 1] it stays today and tomorrow is ordinary work.
test.each([
  ["nowhere yet", [], [["pd", ""], undefined]],
  [
    "from today",
    [0, 1],
    [
      ["pd", "11:00"],
      ["employee", "11:00"],
    ],
  ],
  ["from tomorrow", [1], [undefined, ["pd", "11:00"]]],
])("whoever is hired today and booked %s has one first day, at that hour", async (_case, days, expected) => {
  const today = planAt({ login: "owner" });
  const owner = today.server.api("owner");
  const interview = interviewsOf(cityByCode(today.server.world, "severogorsk")).find(({ employeeId }) => !employeeId);
  const card = { city: "severogorsk", full_name: "Яна Новая", status: "active", hired_at: TEST_DATE };
  await owner.post("/api/employees", { ...card, interviewId: interview?.id });
  for (const day of days) {
    const booking = { slot_date: addDaysIso(TEST_DATE, day), slot_time: "11:00", status: "confirmed" };
    await owner.post("/api/shift-slots", { city: "severogorsk", name: card.full_name, ...booking });
  }
  // Both plans stand over one server, so tomorrow's sees the card and the bookings made through
  // today's.
  const plans = [today, planAt({ login: "owner", date: "tomorrow" }, today.server)];
  const rows = plans.map(async ({ send, read }) => {
    await send("prepare_workflow");
    const row = (await read()).roster.find(({ person }) => person.name === card.full_name);
    // Gives undefined when the person is not in that plan, which is how the table writes an absent
    // row.
    return row && [row.roleKind, row.plannedStartLocal];
  });
  expect(await Promise.all(rows)).toEqual(expected);
});

test("whoever comes to work earlier than they are booked, or has hours in that day's plan, has their second day at the place", async () => {
  const today = planAt({ login: "owner" });
  const { server, api, send, patch } = today;
  const tomorrow = planAt({ login: "owner", date: "tomorrow" }, server);
  const held = interviewsOf(cityByCode(server.world, "severogorsk")).filter(({ employeeId }) => !employeeId);
  const [planned, early] = ["Яна Новая", "Ия Новая"];
  for (const [place, full_name] of [planned, early].entries()) {
    const card = { city: "severogorsk", full_name, status: "active", hired_at: TEST_DATE };
    await api.post("/api/employees", { ...card, interviewId: held[place]?.id });
  }
  // The row must exist before hours can be set in it. The bookings come afterwards and are for
  // tomorrow, so for one of the two there is already an hour in today's plan that speaks against
  // moving the first day.
  await send("prepare_workflow");
  await patch(planned, { plannedStartLocal: "12:00" });
  const booking = { city: "severogorsk", slot_date: addDaysIso(TEST_DATE, 1), slot_time: "11:00", status: "confirmed" };
  for (const name of [planned, early]) await api.post("/api/shift-slots", { ...booking, name });

  // Prepares both days anew before reading them, so what is returned reflects the latest booking
  // or check. The pairs come back as today, then tomorrow.
  const standing = async (name: string) => {
    const rows = [today, tomorrow].map(async (plan) => {
      await plan.send("prepare_workflow");
      const { roleKind, sourceState } = (await plan.rowOf(name)).row;
      return [roleKind, sourceState.needsReview];
    });
    return Promise.all(rows);
  };
  const inTurn = [
    ["pd", false],
    ["employee", false],
  ];
  expect(await standing(planned)).toEqual(inTurn);
  // Nobody set hours for this person today, so the booking makes tomorrow the first day. Today's
  // row is left out of this check.
  expect((await standing(early))[1]).toEqual(["pd", false]);
  // A check today shows that they have come already. The first day goes back to today, and
  // tomorrow's row turns from "pd" to "employee" without asking anybody.
  server.switches.deliverCheck({ employee: early, amount: 700 });
  expect(await standing(early)).toEqual(inTurn);
});

test("a newcomer who is dismissed after their first shift stays in the plan without a question", async () => {
  const { server, read, send } = planAt({ login: "owner" });
  const api = server.api("owner");
  const interview = interviewsOf(cityByCode(server.world, "severogorsk")).find(({ employeeId }) => !employeeId);
  const card = { city: "severogorsk", full_name: "Яна Новая", status: "active", hired_at: TEST_DATE };
  const { id } = (await api.post<{ id: string }>("/api/employees", { ...card, interviewId: interview?.id })).body;
  await send("prepare_workflow");
  // The check makes the shift a started one before the dismissal. The order matters, since the
  // test is about somebody who has worked.
  server.switches.deliverCheck({ employee: card.full_name, amount: 700 });
  // Sent with the id of the existing card, so it changes that card's status and makes no second
  // one.
  await api.post("/api/employees", { ...card, id, status: "fired" });
  await send("prepare_workflow");
  expect((await read()).roster.at(-1)).toMatchObject({
    person: { employeeId: id },
    actual: { started: true },
    sourceState: { needsReview: false },
  });
});

test("a newcomer whose card was made in the wrong city is expected in the right one alone", async () => {
  const wrong = planAt({ login: "owner", city: "primorsk" });
  const right = planAt({ login: "owner" }, wrong.server);
  const interview = interviewsOf(cityByCode(wrong.server.world, "primorsk")).find(({ employeeId }) => !employeeId);
  const card = { full_name: "Яна Новая", status: "active", hired_at: TEST_DATE };
  const hired = { ...card, city: "primorsk", interviewId: interview?.id };
  const { id } = (await wrong.api.post<{ id: string }>("/api/employees", hired)).body;
  // The same id with another city moves the card. The interview stays with the first city, and yet
  // the person must be expected in the second alone.
  await wrong.api.post("/api/employees", { ...card, id, city: "severogorsk" });
  const isExpected = async ({ send, read }: typeof wrong) => {
    await send("prepare_workflow");
    return (await read()).roster.some(({ person }) => person.employeeId === id);
  };
  expect([await isExpected(wrong), await isExpected(right)]).toEqual([false, true]);

  // The day is often closed only in the morning after.
  wrong.server.switches.setClock(wrong.server.world.now() + 24 * 3_600_000);
  // The date is given outright, because the clock now stands a day later. Preparing the past day
  // again must not flag the first day that took place on it.
  const yesterday = planAt({ login: "owner", date: TEST_DATE }, wrong.server);
  await yesterday.send("prepare_workflow");
  expect((await yesterday.rowOf(card.full_name)).row.sourceState.needsReview).toBe(false);
});

test("who is booked for today reads so at once, with the hour, before anybody has opened the plan", async () => {
  const { server, read } = planAt({ date });
  // The portal's request names no date, so the clock has to stand on the plan's day for both to
  // speak of the same one.
  server.switches.setClock(Date.parse(`${date}T06:00:00Z`));
  const ownRows = async () => {
    const { body } = await server.api("photographer2").get<{ earnings: PortalEarningsLive }>("/api/my/home");
    return body.earnings.personalPlan?.rows;
  };
  expect(await ownRows()).toMatchObject([{ startTime: "14:00", statusLabel: "менеджер ещё уточнит" }]);
  const booking = { slot_date: date, slot_time: "12:00", status: "confirmed", name: "Тимур Садыков" };
  await server.api("manager").post("/api/shift-slots", { city: "severogorsk", ...booking });
  expect(await ownRows()).toMatchObject([{ startTime: "12:00", status: "not_started" }]);
  // The portal showed the booking without taking it into the plan: reading leaves the stored
  // roster empty.
  expect((await read()).roster).toEqual([]);
});

test("the start screen and «Смены» name the same booking for today, however the call and the plan stand", async () => {
  const { server, send, rowOf } = planAt({ date });
  server.switches.setClock(Date.parse(`${date}T06:00:00Z`));
  const [manager, timur] = [server.api("manager"), server.api("photographer2")];
  const shiftsToday = async () => {
    const { mine } = (await timur.get<OpenSlotsReply>(`/api/my/open-slots?week=${date}`)).body;
    return mine.filter(({ slot_date }) => slot_date === date);
  };
  // Returns two lists of start hours, from the start screen and from «Смены». Rows marked as
  // excluded are dropped, so a booking that does not stand gives an empty list on either side.
  const said = async () => {
    const { earnings } = (await timur.get<{ earnings: PortalEarningsLive }>("/api/my/home")).body;
    const rows = earnings.personalPlan?.rows.filter(({ excluded }) => !excluded) ?? [];
    return [rows.map(({ startTime }) => startTime), (await shiftsToday()).map(({ slot_time }) => slot_time)];
  };
  // Taken before any status changes, because the calls below need the booking's id even while it
  // is not listed.
  const [booking] = await shiftsToday();
  const call = (status: string) => manager.post("/api/shift-slots", { city: "severogorsk", id: booking?.id, status });
  const stands = new Set<string>();
  // Twice: the plan takes up who has confirmed, and does not let go of them by itself.
  for (const { code } of [...SHIFT_STATUSES, ...SHIFT_STATUSES]) {
    await call(code);
    await send("prepare_workflow");
    const [start, shifts] = await said();
    // The code is on both sides just to name the status in a failure.
    expect([code, start]).toEqual([code, shifts]);
    if (start?.length) stands.add(code);
  }
  // A set keeps the order of first insertion, so the second round adds no repeats, and the list
  // checks the order of the statuses as well.
  expect([...stands]).toEqual(["confirmed", "no_answer1", "no_answer", "callback", "early", "prearrange", "promo"]);

  await call("confirmed");
  await send("prepare_workflow");
  // Here the booking itself stays confirmed and the plan alone cancels it; both screens must then
  // show nothing.
  await send("set_outcome", { ...(await rowOf("Тимур Садыков")).target, outcome: "cancelled", reason: "Дождь" });
  expect(await said()).toEqual([[], []]);
});
