/*
 * Checks how the hiring report turns lead and interview cards into people, stages, rates and
 * costs, and how an interview is linked to an employee. Some tests use the seeded cards as they
 * are. Others empty the server's own arrays and refill them in place, so that each count can be
 * worked out by hand. The report is read before and after a change, and the difference is what is
 * tested.
 */
import { expect, test } from "vitest";
import type { HiringAttributionReport } from "../../contracts/analysis";
import { sumOf } from "../../lib/domain/money";
import { cityByCode } from "../ground/rights";
import { interviewsOf, leadsOf } from "../hiring/records";
import { startInProcess } from "../in-process";

const [FROM, TO] = ["2026-07-01", "2026-07-31"];

/**
 * `city` belongs to the running server's world, so editing its leads and interviews changes the
 * next report.
 */
function open(login = "owner") {
  const server = startInProcess();
  const api = server.api(login);
  const city = cityByCode(server.world, "severogorsk");
  const report = async (query = `from=${FROM}&to=${TO}&city=severogorsk`) =>
    (await api.get<HiringAttributionReport>(`/api/hiring/attribution?${query}`)).body;
  return { server, api, city, report };
}

test("a candidate counts once, under the first source, however many cards they have", async () => {
  const { api, city, report } = open();
  const { summary, sources } = await report();
  const lead = leadsOf(city).find(({ leadDate, status }) => leadDate >= FROM && status === "new");
  const attribution = { sourceCode: "flyers", recruiterEmployeeId: "" };
  // The same number written with 8 in place of +7 has to be recognised as the same person.
  const again = { city: "severogorsk", name: "Она же", phone: lead?.phone.replace("+7", "8"), ...attribution };
  const booking = { ...again, scheduledDate: "2026-07-17", time: "12:00" };
  expect((await api.post("/api/interviews", booking)).status).toBe(200);
  const after = await report();
  // The booking adds no candidate, but the existing one now has an interview.
  expect([after.summary.candidates, after.summary.interviews]).toEqual([summary.candidates, summary.interviews + 1]);
  const flyers = (rows: typeof sources) => rows.find(({ sourceCode }) => sourceCode === "flyers")?.candidates;
  // The new card names flyers, yet the count for flyers stays put, because the earlier lead has
  // already decided the source.
  expect(flyers(after.sources)).toBe(flyers(sources));
});

test("a meeting that is still to come is no no-show: the attendance is of those who came or did not", async () => {
  const { city, report } = open();
  const [model] = interviewsOf(city);
  if (!model) throw new Error("no interview is seeded");
  // Copies a seeded interview with all its links cleared, so that the phone alone tells people
  // apart. The booking time stays the model's, and that time puts everybody in the same period.
  const meeting = (
    place: number,
    status: typeof model.status,
    scheduledDate: string,
    phone = `+7 900 100-00-0${place}`,
  ) => ({
    ...model,
    id: `m${place}`,
    phone,
    status,
    scheduledDate,
    leadId: "",
    noShowLeadId: "",
    employeeId: "",
  });
  // Cleared in place: a new array would not be the one the server reads.
  leadsOf(city).length = 0;
  interviewsOf(city).splice(
    0,
    Number.POSITIVE_INFINITY,
    ...["2026-07-08", "2026-07-09", "2026-07-10", "2026-07-11"].map((date, place) => meeting(place, "completed", date)),
    meeting(4, "no_show", "2026-07-14"),
    meeting(5, "planned", "2026-07-16"),
    meeting(6, "confirmed", "2026-07-20"),
    meeting(7, "planned", "2026-07-15"),
    meeting(8, "cancelled", "2026-07-15"),
    // The first of these was missed, and the same person is booked anew.
    meeting(9, "no_show", "2026-07-15"),
    { ...meeting(9, "planned", "2026-07-18"), id: "again" },
  );
  const { summary, rates, stages, largestDrop } = await report();
  // Eleven meetings belong to ten people, since the ninth phone appears twice. That person was
  // missed on the 15th but is booked for the 18th, so the one counted as missed is meeting 4.
  expect(summary).toMatchObject({ interviews: 10, showed: 4, missed: 1 });
  // Still ahead are the meetings of the 16th, 18th and 20th. The planned one of the 15th has
  // passed without a mark.
  expect(stages[2]).toMatchObject({ ahead: 3, unmarked: 1 });
  // Four came and one did not, so 4 of 5 gives 80, whatever is still to come or cancelled.
  expect([rates.showPct, stages[2]?.conversionFromPreviousPct]).toEqual([80, 80]);
  // Two are lost before the meeting, four after it.
  expect(largestDrop).toEqual({ fromLabel: "Пришли", toLabel: "Наняты", lost: 4 });
});

test("who has only just turned up or been hired is not lost yet; who refused, or had a month's time, is", async () => {
  const { city, report } = open();
  const [lead, hired] = [leadsOf(city)[0], interviewsOf(city).find(({ employeeId }) => employeeId)];
  if (!lead || !hired) throw new Error("nobody is seeded");
  // Distinct ids and phones with no links keep these cards from being merged into one person.
  const person = (id: string) => ({ id, phone: `+7 900 100-00-0${id}`, leadId: "", noShowLeadId: "" });
  const leads = [
    { leadDate: "2026-07-15", status: "new" },
    { leadDate: "2026-07-15", status: "refused" },
    { leadDate: "2026-06-10", status: "callback" },
  ] as const;
  leadsOf(city).splice(
    0,
    Number.POSITIVE_INFINITY,
    ...leads.map((fields, place) => ({ ...lead, ...fields, ...person(String(place)) })),
  );
  // Neither of these employees has ever gone out.
  const hires = ["2026-07-15", "2026-06-10"].map((scheduledDate, place) => {
    // An interview's applicant is dated by its booking, so the creation time is moved along with
    // the meeting to keep both inside the period.
    const createdAt = Date.parse(scheduledDate);
    return { ...hired, ...person(String(place + 5)), scheduledDate, createdAt, employeeId: `new${place}` };
  });
  interviewsOf(city).splice(0, Number.POSITIVE_INFINITY, ...hires);
  const { stages } = await report("from=2026-06-01&to=2026-07-31&city=severogorsk");
  // Of three leads without an interview, the new one of 15 July may still get one, while the
  // refused one and the one of 10 June are lost. Of two hires without a shift, the one of 15 July
  // is still ahead. Nobody has a first shift, so nobody is on the way to five.
  expect(stages.map(({ count, ahead }) => [count, ahead])).toEqual([
    [5, 0],
    [2, 1],
    [2, 0],
    [2, 0],
    [0, 1],
    [0, 0],
  ]);
});

test("hires are followed to their shifts, and approved advertising to its source", async () => {
  const { api, report } = open();
  const { summary, economics } = await report();
  expect(summary).toMatchObject({ hired: 2, firstShift: 2, fiveShifts: 2, eligibleRetained30d: 0 });
  // The row for this source must already exist: a missing one would give undefined and fail the
  // check for null.
  const spent = (rows: typeof economics) => rows.sources.find(({ sourceCode }) => sourceCode === "hh")?.spendMinor;
  expect(spent(economics)).toBeNull();
  const advert = { city: "severogorsk", kind: "ad", date: "2026-07-15", amount: 1200, category: "Реклама" };
  await api.post("/api/expenses", { ...advert, comment: "Вакансия", hiringSourceCode: "hh" });
  // Nothing counts until somebody approves it.
  expect(spent((await report()).economics)).toBeNull();
  await api.post("/api/expenses/approve-all", { city: "severogorsk" });
  // 1200 whole units are reported as 120 000 minor ones.
  expect(spent((await report()).economics)).toBe(120_000);
  // The hires of May have had their thirty days, so retention can be judged for them and not for
  // those of July.
  const older = await report("from=2026-05-01&to=2026-05-31&city=severogorsk");
  expect(older.summary).toMatchObject({ hired: 1, retained30d: 1, eligibleRetained30d: 1 });
});

test("an interview is linked by the phone's only match; a repeat succeeds, and nobody else may follow", async () => {
  const { api, city, report } = open("manager");
  const { needsReview } = await report();
  expect(needsReview.some(({ suggestedEmployee }) => suggestedEmployee === null)).toBe(true);
  const row = needsReview.find(({ suggestedEmployee }) => suggestedEmployee);
  const link = (employeeId = row?.suggestedEmployee?.employeeId) =>
    api.post("/api/hiring/link", { city: "severogorsk", interviewId: row?.interviewId, employeeId });
  const other = city.employees.find(({ id }) => id !== row?.suggestedEmployee?.employeeId)?.id;
  // The four requests run one after another, and the order matters: an unknown employee, the first
  // link, its repeat, then somebody else once the link stands.
  const answers = [await link("9999"), await link(), await link(), await link(other)];
  expect(answers.map(({ status }) => status)).toEqual([404, 200, 200, 409]);
  expect((await report()).needsReview).toHaveLength(needsReview.length - 1);
  // The employee exists, so what refuses this request is the interview that has not been held.
  const planned = interviewsOf(city).find(({ status }) => status === "planned")?.id;
  const early = { city: "severogorsk", interviewId: planned, employeeId: other };
  expect((await api.post("/api/hiring/link", early)).status).toBe(409);
});

// For a manager "all" means the cities they may see, whereas naming a city outside them is
// refused.
test.each([
  ["manager", "all", 200],
  ["manager", "primorsk", 403],
  ["observer", "primorsk", 200],
])("%s asking for %s gets %i", async (login, city, status) => {
  const { api } = open(login);
  expect((await api.get(`/api/hiring/attribution?from=${FROM}&to=${TO}&city=${city}`)).status).toBe(status);
});

test("whoever split the candidates by recruiter, city or week finds all of them again", async () => {
  const { report } = open();
  const all = await report("from=2026-05-01&to=2026-07-31&city=all");
  const { summary, recruiters, cities, weeks, attributionCoverage, sources } = all;
  expect(cities.length).toBeGreaterThan(1);
  expect(sumOf(cities, ({ hired }) => hired)).toBe(summary.hired);
  expect(sumOf(weeks, ({ leads }) => leads)).toBe(summary.fromLeads);
  // A date without a time is parsed as UTC, so the weekday is read in UTC too; 1 is Monday.
  expect(weeks.every(({ week }) => new Date(week).getUTCDay() === 1)).toBe(true);
  const unknown = sources.find(({ sourceCode }) => sourceCode === "unknown")?.candidates ?? 0;
  // Every candidate is either attributed or unknown, and a missing row for the unknown source
  // means zero.
  expect(attributionCoverage).toEqual({ total: summary.candidates, attributed: summary.candidates - unknown, unknown });
  expect(recruiters.length).toBeGreaterThan(1);
  expect(recruiters.map(({ hired }) => hired)).toEqual(recruiters.map(({ hired }) => hired).sort((a, b) => b - a));
  // "Сотрудник" is the name shown when no card is found, so it must not turn up for seeded
  // recruiters.
  expect(recruiters.every(({ name, employeeId }) => employeeId && name !== "Сотрудник")).toBe(true);
});
