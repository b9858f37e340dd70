/*
 * Drives the hiring routes through the in-process server and checks what the replies, the lists
 * and the plan say afterwards. Each test calls desk for a fresh server with one new lead and one
 * interview of the test date, then changes them step by step, so the order of calls within a test
 * matters. Most changes go through the API; a few tests write straight into the stored records to
 * set up a state, or move the clock. Leads, interviews and employees' cards are followed together,
 * because a step on one is expected to show in the others.
 */
import { expect, test } from "vitest";
import type { InterviewRecord, InterviewsReply, LeadsReply } from "../../contracts/hiring";
import type { RecruitingWorkspace } from "../../contracts/recruiting";
import { cityByCode } from "../ground/rights";
import { startInProcess, TEST_DATE } from "../in-process";
import { firstDaysOn } from "./first-day";
import { leadsOf } from "./records";

const city = "severogorsk";

/**
 * Leads and interviews are functions, so each call reads the current state, while lead and
 * interview are copies from the start and keep their first values.
 */
async function desk(login = "manager") {
  const server = startInProcess();
  const api = server.api(login);
  const leads = async () => (await api.get<LeadsReply>(`/api/leads?city=${city}`)).body.leads;
  const interviews = async () => (await api.get<InterviewsReply>(`/api/interviews?city=${city}`)).body.interviews;
  const lead = (await leads()).find(({ status }) => status === "new");
  const interview = (await interviews()).find((each) => each.scheduledDate === TEST_DATE);
  // Stops with a clear message if the seed no longer has what the tests begin with.
  if (!lead || !interview) throw new Error("The seed has no new lead or no interview today");
  // The tail reaches the routes below the interview, such as its attribution.
  const patch = (body: object, tail = "") =>
    api.send<{ interview: InterviewRecord }>("PATCH", `/api/interviews/${interview.id}${tail}`, body);
  return { server, api, leads, interviews, lead, interview, patch };
}

test("a lead is booked in one step, once, and counted wherever the day's interviews are", async () => {
  const { api, lead, leads, interviews } = await desk();
  const counts = async () => (await api.get(`/api/nav-counts?city=${city}&date=${TEST_DATE}`)).body;
  const before = await counts();
  const booking = { city, leadId: lead.id, scheduledDate: TEST_DATE, time: "07:00", clientKey: "booking-1" };
  await api.post("/api/interviews", booking);
  // The same clientKey repeats the answer and books nothing new. Another key for the same lead is
  // a second booking and gets 409.
  expect((await api.post("/api/interviews", booking)).body).toMatchObject({ ok: true, idempotent: true });
  expect(await api.post("/api/interviews", { ...booking, clientKey: "booking-2" })).toMatchObject({
    status: 409,
    body: { duplicate: true },
  });

  // The booking names just the lead, so the phone and the attribution must have come from it.
  expect((await interviews()).filter(({ leadId }) => leadId === lead.id)).toMatchObject([
    { phone: lead.phone, attribution: lead.attribution },
  ]);
  expect((await leads()).find(({ id }) => id === lead.id)?.status).toBe("scheduled");
  // However many attempts there were, the counts move by one: one new lead fewer, one interview
  // more.
  expect(await counts()).toMatchObject({
    leadsNew: Number(before.leadsNew) - 1,
    interviewsToday: Number(before.interviewsToday) + 1,
  });
});

const UNKNOWN = { sourceCode: "", recruiterEmployeeId: "", sourceCampaign: "", sourceDetail: "" };
const TYPED = { sourceCode: "flyers", recruiterEmployeeId: "101", sourceCampaign: "Лето", sourceDetail: "У метро" };

// The booking carries TYPED and no leadId, so the lead is found by its phone. A lead from "avito"
// takes nothing from the typed "flyers", not even the recruiter. A lead from "flyers" keeps its
// own detail and gets the missing recruiter and campaign.
test.each([
  ["another source keeps theirs whole", { sourceCode: "avito" }, { ...UNKNOWN, sourceCode: "avito" }],
  [
    "the same source gets what was missing",
    { sourceCode: "flyers", sourceDetail: "У вокзала" },
    { ...TYPED, sourceDetail: "У вокзала" },
  ],
  ["no source gets the whole one", {}, TYPED],
])("whoever is booked by the number of a lead of %s", async (_what, known, expected) => {
  const { server, api, lead, interviews } = await desk();
  const stored = leadsOf(cityByCode(server.world, city)).find(({ id }) => id === lead.id) ?? expect.unreachable();
  // Writes into the stored lead itself: first all four fields are emptied, then those of the case
  // are set.
  Object.assign(stored.attribution, UNKNOWN, known);
  const { name, phone } = lead;
  await api.post("/api/interviews", { city, ...TYPED, name, phone, scheduledDate: TEST_DATE, time: "07:00" });
  expect((await interviews()).find(({ leadId }) => leadId === lead.id)?.attribution).toMatchObject(expected);
});

// The number alone does not make one person. One name may be part of the other, in any order or
// case, "ё" equals "е", and a lead without a name fits anybody. A shared surname with different
// first names means two people.
test.each([
  ["Петрова Анна", "анна", true],
  ["", "Анна", true],
  ["Алёна", "Алена Котова", true],
  ["Анна Петрова", "Мария Петрова", false],
])("«%s» is among the leads, and «%s» is booked by the same number: one person? %s", async (known, name, isOne) => {
  const { server, api, lead, interviews } = await desk();
  const stored = leadsOf(cityByCode(server.world, city)).find(({ id }) => id === lead.id) ?? expect.unreachable();
  stored.name = known;
  const meeting = { city, ...TYPED, name, phone: lead.phone, scheduledDate: TEST_DATE, time: "07:00" };
  const { body } = await api.post("/api/interviews", meeting);
  // For another person the lead stays new and the reply names whose number it also is. The
  // interview is then booked without a leadId.
  expect([stored.status, body.numberAlsoOf]).toEqual(isOne ? ["scheduled", undefined] : ["new", known]);
  expect((await interviews()).find(({ id }) => id === body.id)).toMatchObject({ name, leadId: isOne ? lead.id : "" });
});

test("a no-show makes one lead, however often it is marked", async () => {
  const { leads, interview, patch } = await desk();
  // One after another, as each status must be stored before the next is sent.
  for (const status of ["no_show", "planned", "no_show"]) await patch({ status });
  const made = (await leads()).filter(
    ({ source, phone }) => source === "собеседование-неявка" && phone === interview.phone,
  );
  expect(made).toMatchObject([{ status: "new", name: interview.name }]);
});

// Follows a single lead through its interview's changes of status. Untouched, it disappears; once
// commented it is kept and moves to scheduled; a status set by hand is left alone.
test("the lead of a no-show goes when its person is expected again, unless somebody has worked on it", async () => {
  const { api, leads, patch, interview } = await desk();
  async function after(status: string) {
    await patch({ status });
    return (await leads()).find(({ source, phone }) => source === "собеседование-неявка" && phone === interview.phone);
  }
  const newToday = async () => {
    const { statsByCity } = (await api.get<RecruitingWorkspace>("/api/recruiting/workspace")).body;
    return statsByCity[city]?.newLeadsToday;
  };
  const before = await newToday();
  expect((await after("no_show"))?.status).toBe("new");
  // The lead made by a no-show is new in status, but does not raise today's number of new leads.
  expect(await newToday()).toBe(before);
  expect(await after("completed")).toBeUndefined();
  expect((await after("no_show"))?.status).toBe("new");
  // A cancelled interview does not bring its person back, so the lead stays.
  const lead = await after("cancelled");
  expect(lead?.status).toBe("new");
  // The comment is the work done on the lead: from here on the interview's return to planned must
  // not remove it.
  await api.send("PATCH", `/api/leads/${lead?.id}`, { comment: "Звонить вечером" });
  expect((await after("planned"))?.status).toBe("scheduled");
  expect((await after("no_show"))?.status).toBe("new");
  // The status is now a person's own choice, and planning the interview again no longer turns it
  // into scheduled.
  await api.post(`/api/leads/${lead?.id}/status`, { status: "no_answer" });
  expect((await after("planned"))?.status).toBe("no_answer");
});

// Each case sends one expectation alone, so each has to be enough for a refusal by itself. The
// confirmation before it makes the version, the revision and the status outdated; the last case
// names another actor.
test.each([
  { expectedVersion: 1 },
  { expectedWorkflowRevision: 0 },
  { expectedStatus: "planned" },
  { expectedActorId: "0" },
])("a write from an outdated card is refused: %j", async (expected) => {
  const { patch } = await desk();
  await patch({ status: "confirmed" });
  expect((await patch({ status: "cancelled", ...expected })).status).toBe(409);
});

test("a correction of the source needs a reason and raises only its own revision", async () => {
  const { server, interview, patch } = await desk();
  // Revision 0 is the default, so the last attempt below is refused for its outdated revision
  // although it gives a reason.
  const correct = (body: object) => patch({ sourceCode: "flyers", revision: 0, ...body }, "/attribution");
  expect((await correct({})).status).toBe(422);
  // The interview's own version stays as it was at the start, while attributionRevision goes from
  // 0 to 1.
  expect((await correct({ reason: "Со слов кандидата" })).body.interview).toMatchObject({
    version: interview.version,
    source: "flyers",
    attribution: { attributionRevision: 1 },
  });
  expect((await correct({ sourceCode: "avito", reason: "Ошибка" })).status).toBe(409);

  // From a recruiter to their namesake: it is paid to somebody else, so the history must have it.
  for (const [place, card] of cityByCode(server.world, city).employees.slice(0, 2).entries()) {
    card.fullName = "Анна Ветрова";
    // The correction above left revision 1 and each success adds one, so the two changes send 1
    // and then 2.
    const change = { recruiterEmployeeId: card.id, revision: 1 + place, reason: "Ошибка" };
    expect((await correct(change)).status).toBe(200);
  }
});

test("a hire links its interview once, and the first day goes to the plan", async () => {
  const { server, api, interview, interviews } = await desk();
  const card = { city, full_name: interview.name, status: "active", hired_at: TEST_DATE, interviewId: interview.id };
  const { body } = await api.post("/api/employees", { ...card, clientKey: "hire-0001" });
  expect(body.hiringLink).toMatchObject({ ok: true });
  // A new clientKey makes this a request of its own, not a repeat. It is refused because the
  // interview already has its employee.
  expect((await api.post("/api/employees", { ...card, clientKey: "hire-0002" })).status).toBe(409);
  expect((await interviews()).find(({ id }) => id === interview.id)?.employeeId).toBe(body.id);
  expect(firstDaysOn(cityByCode(server.world, city), TEST_DATE)).toMatchObject([{ employeeId: body.id }]);
});

test("a newcomer's first day stays planned whatever was marked too soon or put right, and not after they have left", async () => {
  const { server, api, interview, patch } = await desk();
  await patch({ status: "completed" });
  // Marked before there is a card. linkHire clears such a mark if its day is before the hire,
  // otherwise the newcomer would count as having been out.
  await patch({ firstExitAttendance: "attended" });
  const card = { city, full_name: interview.name, status: "active", hired_at: "2026-07-20" };
  const { id } = (await api.post("/api/employees", { ...card, interviewId: interview.id })).body;
  const planned = (date = card.hired_at) => firstDaysOn(cityByCode(server.world, city), date).length;
  expect(planned()).toBe(1);
  // firstDaysOn takes only completed interviews, so the row goes with the status and returns with
  // it.
  await patch({ status: "planned" });
  expect(planned()).toBe(0);
  await patch({ status: "completed" });
  expect(planned()).toBe(1);

  // The same mark is made twice. Here, before the clock is moved, the row stays; on 21 July, after
  // the first day has passed, it goes.
  await patch({ firstExitAttendance: "no_show" });
  expect(planned()).toBe(1);
  await patch({ firstExitAttendance: "" });
  server.switches.setClock("2026-07-21T09:00:00+03:00");
  await patch({ firstExitAttendance: "no_show" });
  expect(planned()).toBe(0);
  // After a missed day firstOuting looks for a booking from the day after it, so this one brings
  // the person back into the plan under the new date.
  const booking = { slot_date: "2026-07-21", slot_time: "11:00", status: "confirmed" };
  await api.post("/api/shift-slots", { city, name: interview.name, ...booking });
  expect(planned(booking.slot_date)).toBe(1);
  // The id makes this a change of the same card. Somebody fired who has not come on that day is no
  // longer expected, even with a booking.
  await api.post("/api/employees", { ...card, id, status: "fired" });
  expect(planned(booking.slot_date)).toBe(0);
});

test("a recruiter deletes nothing and has no say in SMS", async () => {
  const { api, lead, interview, patch } = await desk("recruiter");
  const refused = [
    api.send("DELETE", `/api/leads/${lead.id}`),
    api.send("DELETE", `/api/leads/clear?city=${city}`),
    api.post("/api/hiring/v2/sms-attempt", { attemptId: interview.attemptId }),
  ];
  // Promise.all keeps the order of the requests, whichever is answered first.
  expect((await Promise.all(refused)).map(({ status }) => status)).toEqual([403, 403, 403]);
  // The change is accepted as a whole, but for a recruiter the SMS field is passed over: the
  // comment is stored and the override stays true.
  const { body } = await patch({ comment: "Перезвонит", smsEnabledOverride: false });
  expect(body.interview).toMatchObject({ comment: "Перезвонит", smsEnabledOverride: true });
});

test("a preparation comes in pages of one snapshot", async () => {
  const { api } = await desk();
  const path = `/api/leads?city=${city}&offlinePrepare=1&active=1&from=2026-01-01&to=${TEST_DATE}&limit=20`;
  const first = (await api.get(path)).body;
  // With 30 leads and a limit of 20, the cursor "20" says where the next page starts, and that
  // page holds the other 10.
  expect(first.offlinePreparation).toMatchObject({ total: 30, hasMore: true, complete: false, nextCursor: "20" });
  expect((await api.get<LeadsReply>(`${path}&cursor=20`)).body.leads).toHaveLength(10);
});
