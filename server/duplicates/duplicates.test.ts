/*
 * Follows the joining of two cards of one person from the list of groups to the finished merge.
 * Nearly all the tests go through `start`, which gives a fresh server and two helpers: `preview`
 * returns a token, and `merge` sends it back with the consent. The tests then read the city's
 * stores directly or ask the API, to see that work, money, bookings and sign-ins end up on the
 * card that stayed. Many arrange their case by changing cards in memory before the preview,
 * because a change made after it can outdate the token.
 */
import { expect, test } from "vitest";
import type { DuplicateGroup, MergePreview } from "../../contracts/duplicates";
import type { PayrollReport } from "../../contracts/payroll";
import type { RosterEmployee } from "../../contracts/team";
import { sumOf } from "../../lib/domain/money";
import { careerOf, rulesOf } from "../gamification/career";
import { gameDaysOf, wholeHistory } from "../gamification/days";
import { interviewsOf, leadsOf } from "../hiring/records";
import { startInProcess, TEST_DATE } from "../in-process";
import { awardsOf } from "../pay/awards";
import { totalsByPerson } from "../pay/people";
import { knownPayouts } from "../payroll/records";
import { slotsOn } from "../shifts/records";
import { sumsBetween } from "../summary/periods";
import { dayOf } from "../workday/days";
import { addShift, blankShiftFields } from "../workday/records";

/**
 * Both cards are in the second city, which is why `start` picks that one.
 */
const PAIR = { keepId: "201", dropIds: ["291"] };
/**
 * The preview alone is not enough: without this choice the merge of the pair is answered with 422.
 */
const CONSENT = { conflictResolutions: { photoGamif: "combine" } };

function start() {
  const server = startInProcess();
  const api = server.api("admin");
  const city = server.world.cities[1];
  if (!city) throw new Error("no second city");
  const preview = async (cards: object = PAIR) =>
    (await api.post<MergePreview>("/api/employees/merge/preview", cards)).body;
  // Anything passed as `cards` replaces the pair and the consent together, so a caller with other
  // cards has to add `CONSENT` again.
  const merge = ({ previewToken }: MergePreview, cards: object = { ...PAIR, ...CONSENT }) =>
    api.post("/api/employees/merge", { ...cards, previewToken });
  return { server, api, city, preview, merge };
}

test("the groups are those of the caller's own cities", async () => {
  const { server } = start();
  // Reduces a group to its ids in order, whether it may be merged, and whether it spans several
  // cities. The order matters, since the card to keep comes first.
  const groupsOf = async (login: string) =>
    (await server.api(login).get<{ groups: DuplicateGroup[] }>("/api/employees/duplicates")).body.groups.map(
      ({ members, mergeable, city }) => [members.map(({ id }) => id).join(), mergeable, city === "*"],
    );
  expect(await groupsOf("admin")).toEqual([
    ["201,291", true, false],
    ["202,292", false, false],
    ["111,293", true, true],
  ]);
  // Being refused the list is not the point here: the manager gets an empty one, and a preview
  // asked for directly by ids is still forbidden.
  expect(await groupsOf("manager")).toEqual([]);
  expect(
    (await server.api("manager").post("/api/employees/merge/preview", { keepId: "111", dropIds: ["293"] })).status,
  ).toBe(403);
});

// Both directions are tried, so that the result does not depend on which card is older or stands
// first.
test.each([PAIR, { keepId: "291", dropIds: ["201"] }])(
  "a merge into $keepId leaves one person with all their work and money",
  async (cards) => {
    const { api, city, preview, merge } = start();
    const history = wholeHistory(city);
    const isTheirs = ({ employeeId }: { employeeId: string }) => ["201", "291"].includes(employeeId);
    // Taken before the merge, since afterwards the two people can no longer be told apart. The
    // city's sums must stay equal, and the one remaining person must have the sum of both.
    const before = { sums: sumsBetween(city, history), people: totalsByPerson(city, history).filter(isTheirs) };
    const seen = await preview(cards);
    // The number of payouts is compared as well, because payouts lost or doubled need not show in
    // the totals of work.
    const paid = knownPayouts(city).filter(isTheirs).length;
    const result = await merge(seen, { ...cards, ...CONSENT });

    // The 2 proves that both cards had something to add up; with one of them idle the sums below
    // would prove less.
    expect([before.people.length, result.body.merged]).toEqual([2, 1]);
    expect(sumsBetween(city, history)).toEqual(before.sums);
    expect(totalsByPerson(city, history).filter(isTheirs)).toMatchObject([
      {
        employeeId: cards.keepId,
        shifts: sumOf(before.people, ({ shifts }) => shifts),
        payout: sumOf(before.people, ({ payout }) => payout),
      },
    ]);
    expect(knownPayouts(city).filter(({ employeeId }) => employeeId === cards.keepId)).toHaveLength(paid);
    const career = careerOf(rulesOf(city), gameDaysOf(city, { employeeId: cards.keepId, name: "" }), TEST_DATE);
    // The preview promised a result for the combined career, and the career counted anew from the
    // days has to reach it.
    expect(career.xp).toBe(seen.gamificationPlan?.result.xp);
    const roster = await api.get<{ employees: RosterEmployee[] }>(`/api/employees?city=${city.code}`);
    expect(roster.body.employees.map(({ id }) => id)).not.toContain(cards.dropIds[0]);
    // The same request with the same token gets the same answer, even without the consent, so a
    // client that lost the reply can repeat it.
    expect(await merge(seen, cards)).toEqual(result);
  },
);

test("what a namesake of the duplicate was paid for both is divided, so that the main card is not paid once more", async () => {
  const { api, city, preview, merge } = start();
  // The second card is skipped: the third becomes the namesake of the duplicate.
  const [main, , namesake] = city.employees;
  const name = city.employees.find(({ id }) => id === "291")?.fullName ?? "";
  // With equal names, payroll can find the two people under one name, which is the situation this
  // test needs.
  Object.assign(namesake ?? {}, { fullName: name });
  // Gives the duplicate 900 of its own, so that there is something to pay for it under the shared
  // name.
  awardsOf(city).push({ employeeId: "291", name, date: "2026-07-10", amount: 900, source: "test" });
  // What is still to be paid under a name: the payout less what was paid for this period and for
  // overlapping ones. A name without a row is owed nothing.
  async function owedTo(person = ""): Promise<number> {
    const path = `/api/payroll?city=${city.code}&from=2026-07-01&to=2026-07-31`;
    const row = (await api.get<PayrollReport>(path)).body.rows.find(({ employee }) => employee === person);
    return row ? row.payout - row.paid - row.paidOverlapping : 0;
  }
  // Measured before the payout and the merge, as these are the figures to compare with.
  const [own, both] = [await owedTo(main?.fullName), await owedTo(name)];
  // The whole debt of the shared name is paid to the namesake's card alone, though part of it was
  // earned by the duplicate.
  const payout = { city: city.code, employee_id: namesake?.id, month: "2026-07", amount: both };
  expect((await api.post("/api/payroll/payout", payout)).status).toBe(200);
  await merge(await preview());
  // The main card is owed exactly what it was before. If the duplicate's earnings had moved
  // without their share of the payout, the first figure would have grown.
  expect([await owedTo(main?.fullName), await owedTo(name)]).toEqual([own, 0]);
});

test("the candidates that a duplicate brought count for the main card", async () => {
  const { city, preview, merge } = start();
  // One lead and one interview, since they are kept in separate stores; the two expected ids also
  // show that both were found.
  const brought = [...leadsOf(city).slice(0, 1), ...interviewsOf(city).slice(0, 1)];
  for (const { attribution } of brought) attribution.recruiterEmployeeId = "291";
  await merge(await preview());
  expect(brought.map(({ attribution }) => attribution.recruiterEmployeeId)).toEqual(["201", "201"]);
});

test.each(["active", "intern"] as const)(
  "somebody who had left and was hired anew on a second card goes on working after the merge: %s",
  async (status) => {
    const { city, preview, merge } = start();
    const [main] = city.employees;
    // The card that stays is the dismissed one, so its own status must give way to that of the
    // card that disappears.
    Object.assign(main ?? {}, { status: "fired" });
    Object.assign(city.employees.find(({ id }) => id === "291") ?? {}, { status });
    expect((await merge(await preview())).status).toBe(200);
    // `main` was taken before the merge and still shows the change, so the card is altered in
    // place and not replaced.
    expect(main).toMatchObject({ id: "201", status });
  },
);

test.each(["201", "291"])("the bookings ahead stand again once the dismissed card %s is merged", async (id) => {
  const { api, city, preview, merge } = start();
  // The names are noted at the start because a booking is made by name while a card is changed by
  // id.
  const names = new Map(city.employees.map((card) => [card.id, card.fullName]));
  // The booking has to come before the dismissal: it is the dismissal that turns it to "quit".
  const booking = { city: city.code, name: names.get(id), slot_date: "2026-07-26", slot_time: "17:00" };
  expect((await api.post("/api/shift-slots", booking)).status).toBe(200);
  const card = { city: city.code, id, full_name: names.get(id), status: "fired" };
  expect((await api.post("/api/employees", card)).status).toBe(200);
  // A function and not a value, because the slot is looked up again after each step. Free cells at
  // the same time are passed over for want of an `employeeId`.
  const booked = () => slotsOn(city, "2026-07-26").find(({ time, employeeId }) => time === "17:00" && employeeId);
  expect(booked()).toMatchObject({ employeeId: id, status: "quit" });
  expect((await merge(await preview())).status).toBe(200);
  // Whichever card was dismissed, the booking ends on 201 and is confirmed. For 291 the owner
  // changes too; for 201 only the status does.
  expect(booked()).toMatchObject({ employeeId: "201", status: "confirmed" });
});

test.each(["confirmed", "rescheduled"])("a merge keeps what the new card and another city say: %s", async (status) => {
  const { server, city, preview, merge } = start();
  const [lender] = server.world.cities;
  if (!lender) throw new Error("no first city");
  // The main card is dismissed while the second one works, so its old booking is a candidate for
  // being restored.
  Object.assign(city.employees.find(({ id }) => id === "201") ?? {}, { status: "fired" });
  const cell = { date: "2026-07-26", time: "17:00", name: "", phone: "", revision: 1 };
  // A booking ended by the dismissal that remembers what it was before. Restored, it would stand
  // in the same cell as the next one.
  const given = { ...cell, id: "old", employeeId: "201", status: "quit", statusBefore: "callback" };
  const said = { ...cell, id: "new", employeeId: "291", status };
  // The same person in another city, at another time and not ended, so there is nothing to restore
  // in it.
  const lent = { ...cell, id: "lent", time: "11:00", employeeId: "201", status: "confirmed" };
  slotsOn(city, cell.date).push(given, said);
  slotsOn(lender, cell.date).push(lent);
  expect((await merge(await preview())).status).toBe(200);
  const kept = slotsOn(city, cell.date).filter(({ id }) => ["old", "new"].includes(id));
  // One booking of the two is left: the new card's, with its own status, now under the main id.
  // The remembered "callback" does not override it.
  expect(kept).toMatchObject([{ id: "new", employeeId: "201", status }]);
  expect(lent.status).toBe("confirmed");
});

test("only who leads the city hears whom a merged card belongs to", async () => {
  const { server, preview, merge } = start();
  await merge(await preview());
  // Asks for the avatar of a card that no longer exists. The admin gets a conflict whose text
  // includes a phone number; the others get a plain 404 that does not give it away.
  const told = await Promise.all(
    ["admin", "manager", "photographer"].map(async (login) => {
      const { status, body } = await server.api(login).get<{ error: string }>("/api/employees/291/avatar");
      return [status, body.error.includes("+7 900")];
    }),
  );
  expect(told).toEqual([
    [409, true],
    [404, false],
    [404, false],
  ]);
});

test("an intern's sign-in outlives the merge", async () => {
  const { server, city, preview, merge } = start();
  // Neither card is active here, so the sign-in must not depend on the remaining card being that
  // of a full employee.
  Object.assign(city.employees[0] ?? {}, { status: "intern" });
  Object.assign(city.employees.find(({ id }) => id === "291") ?? {}, { status: "candidate" });
  // The account is tied to the card that stays, and the same object is looked at after the merge.
  const account = Object.assign(server.account("photographer"), { employeeId: "201", cities: [city.code] });
  expect([(await merge(await preview())).status, account.isClosed ?? false]).toEqual([200, false]);
});

test("the card with the sign-in stays, because the checks that wait on its person's phone name it", async () => {
  const { server, api, city, preview } = start();
  const previews = [PAIR, { keepId: "291", dropIds: ["201"] }];
  // The one account is moved from card to card, so at any moment only one of the two has a
  // sign-in.
  for (const employeeId of ["201", "291"]) {
    Object.assign(server.account("photographer"), { employeeId, cities: [city.code] });
    const { groups } = (await api.get<{ groups: DuplicateGroup[] }>("/api/employees/duplicates")).body;
    // The suggestion has to follow the sign-in, whatever the order of the cards in the city.
    expect(groups.find(({ members }) => members.some(({ id }) => id === "291"))?.keepId).toBe(employeeId);
    const allowed = [];
    // Both directions are previewed and only the one that keeps the card with the sign-in may be
    // allowed. Nothing is merged, so the second round starts from the same cards.
    for (const cards of previews) if ((await preview(cards)).canMerge) allowed.push(cards.keepId);
    expect(allowed).toEqual([employeeId]);
  }
});

test("a shift that waited for the duplicate lands on the main card", async () => {
  const { api, city, preview, merge } = start();
  await merge(await preview());
  // Sent after the merge but still with the old id and name, as a device would that had not heard
  // of it.
  const shift = { city: city.code, date: TEST_DATE, client_key: "waited", employee_id: "291", employee_name: "Дубль" };
  expect((await api.post("/api/work-day/shift", shift)).status).toBe(200);
  // The name is replaced together with the id, so the shift does not show a name that the main
  // card does not have.
  expect(dayOf(city, TEST_DATE).shifts.at(-1)?.fields).toMatchObject({
    employee_id: "201",
    employee_name: city.employees[0]?.fullName,
  });
});

test("nothing is merged without consent, on an outdated preview or against a conflict", async () => {
  const { city, preview, merge } = start();
  const cards = city.employees.length;
  // Kept for two attempts: the first fails for lack of consent, the second because the data has
  // changed since.
  const seen = await preview();
  expect((await merge(seen, PAIR)).status).toBe(422);

  // A shift of the duplicate that names the main card as its referrer. After a merge both would be
  // one person. It also makes the first preview outdated.
  const referred = { employee_id: "291", referral_enabled: true, referrer_employee_id: "201", revenue: 4000 };
  addShift(dayOf(city, TEST_DATE), { ...blankShiftFields(), ...referred });
  expect((await merge(seen)).body.code).toBe("merge_preview_stale");

  // Each group stops at a conflict of its own kind: the referral added above, identities that
  // contradict each other, and cards of two cities.
  const blocked = [PAIR, { keepId: "202", dropIds: ["292"] }, { keepId: "111", dropIds: ["293"] }];
  const outcomes = [];
  for (const group of blocked) {
    const checked = await preview(group);
    // A fresh preview and the consent are given here, so that the 409 can come only from the
    // conflict.
    outcomes.push([checked.conflicts[0]?.code, (await merge(checked, { ...group, ...CONSENT })).status]);
  }
  expect(outcomes).toEqual([
    ["reference_unique_conflict", 409],
    ["verified_identity_conflict", 409],
    ["global_person_conflict", 409],
  ]);
  // None of the refused attempts may have removed a card.
  expect(city.employees).toHaveLength(cards);
});
