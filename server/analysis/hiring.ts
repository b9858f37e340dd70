// Where a period's candidates came from, and how far each of them got.

import type {
  HiringAttributionReport,
  HiringCounters,
  HiringLinkReply,
  HiringRates,
  HiringRecruiterRow,
  HiringSourceRow,
  HiringSpend,
  UnlinkedInterview,
} from "../../contracts/analysis";
import { mondayOf, type Period } from "../../lib/domain/calendar";
import { comparedPeriods } from "../../lib/domain/compared";
import { addDaysIso, cityWallClock } from "../../lib/domain/dates";
import { sumOf } from "../../lib/domain/money";
import { waPhone } from "../../lib/domain/phone";
import { groupedBy } from "../../lib/grouped";
import { asText } from "../../lib/parse";
import { listedExpenses } from "../expenses/records";
import type { RequestCall } from "../ground/call";
import { readDate } from "../ground/fields";
import { Refusal } from "../ground/http";
import { isManagement, namedCity, noCity, ownCity, visibleCities } from "../ground/rights";
import { read, write } from "../ground/route";
import { type City, calendarDateOf, type World } from "../ground/world";
import { type Candidate, type Interview, interviewsOf, isOpen, type Lead, leadsOf, sourcesOf } from "../hiring/records";
import { changeInterview } from "../hiring/workflow";
import { personDays } from "../pay/people";
import { cardOf } from "../team/cards";

/**
 * Stands in for an empty source code, so that such candidates still form a group of their own.
 */
const UNKNOWN_SOURCE = "unknown";
const DAYS_TO_RETAIN = 30;
/** Nobody works on exactly the thirtieth day: a shift in the week before it, or any later one, will do. */
const RETAINED_SINCE_DAY = DAYS_TO_RETAIN - 7;
/**
 * Used both for the count of five shifts and for who is still on the way there.
 */
const ENOUGH_SHIFTS = 5;

/** One person, however many cards they have. */
interface Applicant {
  city: City;
  /** When they first turned up; their source is the one of that moment. */
  date: string;
  sourceCode: string;
  /** Whoever was named first; empty where nobody was. */
  recruiterId: string;
  leads: Lead[];
  interviews: Interview[];
  /** The dates on which they have gone out since they were hired. */
  exits: string[];
}

/** A card made of another card is the same person's, and so is one with the same phone. */
function personKeys(city: City): { ofLead(lead: Lead): string; ofInterview(interview: Interview): string } {
  // `leads` leads from an interview back to its lead, and `madeOf` from a lead back to the missed
  // interview it was made from. `keyOf` climbs these links to the earliest card and takes that
  // card's key. For lead A, its missed interview, the lead B made of that and B's interview, all
  // four get the key of A, even if the phone was changed on the way.
  const leads = new Map(leadsOf(city).map((lead) => [lead.id, lead]));
  const madeOf = new Map(interviewsOf(city).flatMap((each) => (each.noShowLeadId ? [[each.noShowLeadId, each]] : [])));
  // Without a usable phone the card's own id serves, so that people with no number are not merged
  // into one.
  const ownKey = ({ id, phone }: Candidate) => waPhone(phone) || id;
  const keyOf = (card: Candidate, seen: readonly string[]): string => {
    const { leadId = "" } = card as Partial<Interview>;
    const origin = leads.get(leadId) ?? madeOf.get(card.id);
    // `seen` stops the climb when the links run in a circle, which would otherwise recurse without
    // end.
    return origin && !seen.includes(origin.id) ? keyOf(origin, [...seen, card.id]) : ownKey(card);
  };
  return { ofLead: (lead) => keyOf(lead, []), ofInterview: (interview) => keyOf(interview, []) };
}

/** By employee, the dates of their shifts since the city's first linked interview. */
function exitDates(city: City): Map<string, string[]> {
  // A city without a linked interview has no hires to follow, so it gets an empty map and its
  // shifts are not read.
  const linked = interviewsOf(city).filter(({ employeeId }) => employeeId);
  // ISO dates sort correctly as text, so the first one is the earliest.
  const from = linked.map(({ scheduledDate }) => scheduledDate).sort()[0];
  const to = addDaysIso(calendarDateOf(city), 1);
  const rows = from ? personDays(city, { from, to }, { withOpenDays: true }).filter(({ exits }) => exits > 0) : [];
  return new Map(
    [...groupedBy(rows, ({ employeeId }) => employeeId)].map(([id, own]) => [id, own.map(({ date }) => date)]),
  );
}

/**
 * Puts leads and interviews into one list, groups them by person and folds each group into an
 * applicant. Everything else in the report is counted from these, so whatever is merged here
 * counts once everywhere.
 */
function applicantsOf(city: City): Applicant[] {
  const keys = personKeys(city);
  const exits = exitDates(city);
  // The creation time is an instant, while a lead has a calendar date. It is turned into the
  // city's own date, or a booking near midnight could land on the wrong day and in the wrong
  // period.
  const bookedOn = ({ createdAt }: Interview) => cityWallClock(city.timezone, new Date(createdAt)).date;
  const cards = [
    ...leadsOf(city).map((lead) => ({ key: keys.ofLead(lead), date: lead.leadDate, lead, card: lead })),
    ...interviewsOf(city).map((interview) => ({
      key: keys.ofInterview(interview),
      date: bookedOn(interview),
      interview,
      card: interview,
    })),
  ];
  return [...groupedBy(cards, ({ key }) => key).values()].map((own): Applicant => {
    // Cards of the same day are ordered by creation time, so the first source does not depend on
    // leads being listed before interviews.
    const byAge = own.toSorted((a, b) => a.date.localeCompare(b.date) || a.card.createdAt - b.card.createdAt);
    // The oldest card alone decides the source: if it has none, the source stays unknown even when
    // a later card names one. The recruiter is searched for through all the cards.
    const [first] = byAge;
    const interviews = own.flatMap((each) => ("interview" in each ? each.interview : []));
    // Shifts count from the day of the linked interview, so what an employee worked before it does
    // not pass for a result of this hiring.
    const hire = interviews.find(({ employeeId }) => employeeId);
    return {
      city,
      date: first?.date ?? "",
      sourceCode: first?.card.attribution.sourceCode || UNKNOWN_SOURCE,
      recruiterId: byAge.map(({ card }) => card.attribution.recruiterEmployeeId).find(Boolean) ?? "",
      leads: own.flatMap((each) => ("lead" in each ? each.lead : [])),
      interviews,
      exits: hire ? (exits.get(hire.employeeId) ?? []).filter((date) => date >= hire.scheduledDate) : [],
    };
  });
}

/**
 * "ahead" and "unmarked" are kept apart from "missed" because neither counts as a loss in the
 * funnel.
 */
type Attendance = "showed" | "ahead" | "unmarked" | "missed" | "cancelled";

/** What has come of a candidate's meetings; nothing without one. Whoever is booked anew has not missed theirs yet. */
function attendanceOf({ city, interviews }: Applicant): Attendance | undefined {
  if (!interviews.length) return undefined;
  // The order of these checks is the rule: one completed meeting outweighs any other, then an open
  // one outweighs a missed one.
  if (interviews.some(({ status }) => status === "completed")) return "showed";
  // An open meeting of today or later is still ahead. One whose day has passed only waits for
  // somebody to mark it.
  const open = interviews.filter(isOpen);
  if (open.length)
    return open.some(({ scheduledDate }) => scheduledDate >= calendarDateOf(city)) ? "ahead" : "unmarked";
  return interviews.some(({ status }) => status === "no_show") ? "missed" : "cancelled";
}

/**
 * A hire is an interview with an employee linked to it; a completed status alone is not enough.
 */
const isHired = ({ interviews }: Applicant) => interviews.some(({ employeeId }) => employeeId !== "");

/** Whoever is not at the next stage a month later has had the time. */
function isRecent(city: City, date: string): boolean {
  // The bound is strict: on 16 July the limit is 16 June, so 17 June is recent and 16 June is not.
  return date > addDaysIso(calendarDateOf(city), -DAYS_TO_RETAIN);
}

function isNewHire({ city, interviews }: Applicant): boolean {
  // The month runs from the meeting that led to the hire, not from the day the person first turned
  // up.
  return interviews.some(({ employeeId, scheduledDate }) => employeeId !== "" && isRecent(city, scheduledDate));
}

/** Empty while there is no first shift. */
function dayAfterFirst({ exits }: Applicant, days: number): string {
  // Takes the first date in the list as the first shift, so `exits` has to be in ascending order.
  return exits[0] ? addDaysIso(exits[0], days) : "";
}

function isMature(applicant: Applicant): boolean {
  // With a first shift on 1 June the thirtieth day is 1 July, and from then on retention can be
  // judged. Without a shift the empty text is ruled out explicitly, since it would sort before any
  // date.
  const day = dayAfterFirst(applicant, DAYS_TO_RETAIN);
  return day !== "" && day <= calendarDateOf(applicant.city);
}

function isRetained(applicant: Applicant): boolean {
  const since = dayAfterFirst(applicant, RETAINED_SINCE_DAY);
  // For a first shift on 1 June, any shift from 24 June on will do. Being mature is required as
  // well, so those retained are a subset of those eligible and the rate cannot pass 100.
  return isMature(applicant) && applicant.exits.some((date) => date >= since);
}

/** Held, and nobody has said yet which employee came of it. */
function isUnlinked({ status, employeeId, firstExitAttendance }: Interview): boolean {
  // Somebody marked as not having come to the first exit needs no employee, so the interview is
  // not put up for linking.
  return status === "completed" && !employeeId && firstExitAttendance !== "no_show";
}

/**
 * Mixes two units. The fields from `candidates` to `eligibleRetained30d` count people, while those
 * by status and by first exit mark count cards. One person with two interviews adds 1 to
 * `interviews` but 2 among the statuses.
 */
function countersOf(applicants: readonly Applicant[]): HiringCounters {
  const count = (fits: (applicant: Applicant) => boolean) => applicants.filter(fits).length;
  const attendances = applicants.map(attendanceOf);
  const thatAre = (wanted: Attendance) => attendances.filter((attendance) => attendance === wanted).length;
  const leads = applicants.flatMap((applicant) => applicant.leads);
  const interviews = applicants.flatMap((applicant) => applicant.interviews);
  const inStatus = (status: Lead["status"]) => leads.filter((lead) => lead.status === status).length;
  const meetings = (status: Interview["status"]) =>
    interviews.filter((interview) => interview.status === status).length;
  // Marks of the first exit are counted on completed interviews alone, so attended, not come and
  // unmarked add up to the number held.
  const held = interviews.filter(({ status }) => status === "completed");
  const marked = (mark: Interview["firstExitAttendance"]) =>
    held.filter(({ firstExitAttendance }) => firstExitAttendance === mark).length;
  return {
    candidates: applicants.length,
    fromLeads: count((applicant) => applicant.leads.length > 0),
    directInterviews: count((applicant) => !applicant.leads.length),
    interviews: count((applicant) => applicant.interviews.length > 0),
    showed: thatAre("showed"),
    missed: thatAre("missed"),
    hired: count(isHired),
    firstShift: count(({ exits }) => exits.length > 0),
    fiveShifts: count(({ exits }) => exits.length >= ENOUGH_SHIFTS),
    retained30d: count(isRetained),
    eligibleRetained30d: count(isMature),
    manualFirstExitMarked: marked("attended") + marked("no_show"),
    manualFirstExitAttended: marked("attended"),
    manualFirstExitNoShow: marked("no_show"),
    manualFirstExitUnknown: marked(""),
    leadNew: inStatus("new"),
    leadCallback: inStatus("callback"),
    leadNoAnswer: inStatus("no_answer"),
    leadRefused: inStatus("refused"),
    leadScheduled: inStatus("scheduled"),
    planned: meetings("planned"),
    confirmed: meetings("confirmed"),
    cancelled: meetings("cancelled"),
    noShow: meetings("no_show"),
    unknownHireLink: interviews.filter(isUnlinked).length,
    // A card has one status here, so none can contradict itself.
    unknownLeadStatus: 0,
    unknownInterviewStatus: 0,
  };
}

/**
 * Keeps one decimal: 1 of 3 gives 333 thousandths and then 33.3. An empty whole gives null, so
 * that "nothing to measure" differs from 0 percent.
 */
function percent(part: number, whole: number): number | null {
  return whole ? Math.round((part * 1000) / whole) / 10 : null;
}

/**
 * Attendance is measured against those who came or missed, and retention against those whose
 * thirty days are over. People still waiting lower neither rate.
 */
function ratesOf(counters: HiringCounters): HiringRates {
  const { candidates, interviews, showed, missed, hired, firstShift, fiveShifts } = counters;
  const { retained30d, eligibleRetained30d } = counters;
  return {
    candidateToInterviewPct: percent(interviews, candidates),
    showPct: percent(showed, showed + missed),
    hirePct: percent(hired, showed),
    fiveShiftsPct: percent(fiveShifts, firstShift),
    retained30dPct: percent(retained30d, eligibleRetained30d),
  };
}

/**
 * The order carries meaning: `funnelOf` compares each stage with the one before it. The codes are
 * keys of the counters.
 */
const STAGES = [
  ["candidates", "Кандидаты"],
  ["interviews", "Собеседования"],
  ["showed", "Пришли"],
  ["hired", "Наняты"],
  ["firstShift", "Первый выход"],
  ["fiveShifts", "5 смен"],
] as const;

/** What may still become of those who have come to the stage before, and not to this one yet. Nobody else is lost. */
const OUTLOOKS: Partial<Record<(typeof STAGES)[number][0], (applicant: Applicant) => Attendance | undefined>> = {
  // Somebody without an interview may still get one if a lead of theirs was not refused and they
  // turned up within the last month.
  interviews: ({ city, date, interviews, leads }) =>
    !interviews.length && leads.some(({ status }) => status !== "refused") && isRecent(city, date)
      ? "ahead"
      : undefined,
  showed: attendanceOf,
  // A recent hire without a shift may still go out. The hiring stage has no entry at all, so
  // whoever came and was not hired counts as lost at once.
  firstShift: (applicant) => (!applicant.exits.length && isNewHire(applicant) ? "ahead" : undefined),
  fiveShifts(applicant) {
    // Somebody with no shift at all belongs to the stage before, and counting them here too would
    // subtract them twice.
    const { length } = applicant.exits;
    return length > 0 && length < ENOUGH_SHIFTS && isNewHire(applicant) ? "ahead" : undefined;
  },
};

function funnelOf(
  applicants: readonly Applicant[],
  counters: HiringCounters,
): Pick<HiringAttributionReport, "stages" | "largestDrop"> {
  // The counts are those already made for the summary; the outlooks add who is still on the way
  // between two stages.
  const stages = STAGES.map(([code, label], place) => {
    const before = STAGES[place - 1]?.[0];
    const outlooks = applicants.map((applicant) => OUTLOOKS[code]?.(applicant));
    const thatAre = (wanted: Attendance) => outlooks.filter((outlook) => outlook === wanted).length;
    const share = before ? percent(counters[code], counters[before]) : null;
    // The plain share would count meetings still to come as failures, so this stage takes the
    // attendance rate instead.
    const conversionFromPreviousPct = code === "showed" ? ratesOf(counters).showPct : share;
    const [ahead, unmarked] = [thatAre("ahead"), thatAre("unmarked")];
    return { code, label, count: counters[code], ahead, unmarked, conversionFromPreviousPct };
  });
  const drops = stages.flatMap((stage, place) => {
    const before = stages[place - 1];
    // Lost is what remains of the stage before once those who got here, are on their way or are
    // unmarked are taken off: 10 - 4 - 3 - 1 leaves 2.
    const lost = before ? before.count - stage.count - stage.ahead - stage.unmarked : 0;
    return before && lost > 0 ? [{ fromLabel: before.label, toLabel: stage.label, lost }] : [];
  });
  // The sort is stable, so of two equal drops the earlier stage is named. Null means that nobody
  // was lost anywhere.
  return { stages, largestDrop: drops.toSorted((a, b) => b.lost - a.lost)[0] ?? null };
}

/** Only what was approved, and booked against a source: comments are not guessed at. */
function spendBySource(cities: readonly City[], { from, to }: Period): Map<string, HiringSpend["spendByCurrency"]> {
  // Each amount takes along its city's currency, since the cities of one report may use different
  // ones.
  const booked = cities.flatMap((city) =>
    listedExpenses(city)
      .filter(({ kind, approval, hiringSourceCode }) => kind === "ad" && approval === "approved" && hiringSourceCode)
      .filter(({ date }) => from <= date && date <= to)
      .map(({ hiringSourceCode, amount }) => ({ hiringSourceCode, amount, currencyCode: city.currencyCode })),
  );
  const bySource = groupedBy(booked, ({ hiringSourceCode }) => hiringSourceCode);
  // Sums are kept per currency within a source and turned into minor units here; adding roubles to
  // tenge would mean nothing.
  return new Map(
    [...bySource].map(([code, own]) => [
      code,
      [...groupedBy(own, ({ currencyCode }) => currencyCode)].map(([currencyCode, spent]) => ({
        currencyCode,
        amountMinor: sumOf(spent, ({ amount }) => amount) * 100,
      })),
    ]),
  );
}

function economicsOf(row: HiringSourceRow, spendByCurrency: HiringSpend["spendByCurrency"]): HiringSpend {
  const [only, second] = spendByCurrency;
  // A single total exists just when the source was paid for in one currency. With two, the totals
  // and costs are null and the list by currency still shows both amounts.
  const spend = only && !second ? only : null;
  // 120 000 spent on 4 hires costs 30 000 each. With no hires the cost is null, which also avoids
  // dividing by zero.
  const costPer = (count: number) => (spend && count ? Math.round(spend.amountMinor / count) : null);
  return {
    sourceCode: row.sourceCode,
    currencyCode: spend?.currencyCode ?? null,
    spendMinor: spend?.amountMinor ?? null,
    costPerHireMinor: costPer(row.hired),
    costPerFiveShiftsMinor: costPer(row.fiveShifts),
    spendByCurrency,
  };
}

function unlinkedIn(city: City, interviews: readonly Interview[]): UnlinkedInterview[] {
  return interviews.filter(isUnlinked).map(({ id, name, phone, scheduledDate, time }) => {
    const wanted = waPhone(phone);
    // A suggestion needs exactly one employee with the phone. Two matches give none, and neither
    // does an unusable number, which could otherwise match employees without a phone.
    const [match, another] = wanted ? city.employees.filter((employee) => waPhone(employee.phone) === wanted) : [];
    return {
      interviewId: id,
      candidateName: name,
      city: city.code,
      cityTitle: city.title,
      scheduledAt: `${scheduledDate}T${time}`,
      suggestedEmployee: match && !another ? { employeeId: match.id, employeeName: match.fullName } : null,
    };
  });
}

/**
 * Applicants without a recruiter are left out, so these rows may add up to less than the summary.
 * Ties on hires are settled by interviews, then by candidates.
 */
function recruitersIn(world: World, applicants: readonly Applicant[]): HiringRecruiterRow[] {
  return [...groupedBy(applicants, ({ recruiterId }) => recruiterId)]
    .filter(([employeeId]) => employeeId)
    .map(([employeeId, own]) => ({
      employeeId,
      name: cardOf(world, employeeId)?.employee.fullName ?? "Сотрудник",
      ...countersOf(own),
    }))
    .sort((a, b) => b.hired - a.hired || b.interviews - a.interviews || b.candidates - a.candidates);
}

function weeksOf(applicants: readonly Applicant[]): HiringAttributionReport["weeks"] {
  // The week is the one in which the person first turned up, so their interview counts there even
  // if the meeting was held later.
  return [...groupedBy(applicants, ({ date }) => mondayOf(date))]
    .map(([week, own]) => {
      // `fromLeads` leaves out those booked without a lead, so the weeks add up to that counter
      // and not to all candidates.
      const { fromLeads, interviews } = countersOf(own);
      return { week, leads: fromLeads, interviews };
    })
    .sort((a, b) => a.week.localeCompare(b.week));
}

/**
 * Builds the applicants of all the visible cities once and then cuts that list by period and by
 * city. The summary, comparison, sources and other tables are thus views of the same people, and
 * their totals agree.
 */
function attributionReport(call: RequestCall): HiringAttributionReport {
  const { world, account, input } = call;
  const period = { from: readDate(input.from), to: readDate(input.to) };
  if (period.from > period.to) throw new Refusal(400, "Начало периода позже конца");
  const visible = visibleCities(world, account);
  // One named city goes through the access check of `ownCity`; no city or "all" means whatever the
  // account may see.
  const cities = input.city && input.city !== "all" ? [ownCity(call, input.city)] : visible;

  // Wider than the chosen cities and not yet limited to the period, because the network average
  // and the comparison need the rest.
  const everybody = visible.flatMap(applicantsOf);
  const inPeriod = ({ from, to }: Period) => everybody.filter(({ date }) => from <= date && date <= to);
  const inCities = (applicants: Applicant[]) => applicants.filter(({ city }) => cities.includes(city));
  // Ignores the chosen city, so that a single city can be held against the average of the visible
  // ones.
  const network = countersOf(inPeriod(period));
  const applicants = inCities(inPeriod(period));
  const summary = countersOf(applicants);
  const [first] = cities;
  // The first city's calendar decides what today is for the whole comparison. With no city there
  // is nothing to compare.
  const compared = first ? comparedPeriods(period, calendarDateOf(first)) : null;
  const countersIn = (days: Period) => countersOf(inCities(inPeriod(days)));

  const spend = spendBySource(cities, period);
  const bySource = groupedBy(applicants, ({ sourceCode }) => sourceCode);
  const titles = new Map(cities.flatMap((city) => sourcesOf(city).map(({ code, label }) => [code, label] as const)));
  // Joins the sources of candidates with those of spending, so money that brought nobody still
  // gets a row, with zero counts.
  const sources = [...new Set([...bySource.keys(), ...spend.keys()])]
    .map((sourceCode): HiringSourceRow => {
      // A code that none of the chosen cities has a title for is shown as it is.
      const sourceTitle = sourceCode === UNKNOWN_SOURCE ? "Источник не указан" : (titles.get(sourceCode) ?? sourceCode);
      return { sourceCode, sourceTitle, ...countersOf(bySource.get(sourceCode) ?? []) };
    })
    .sort((a, b) => b.candidates - a.candidates);
  const unattributed = bySource.get(UNKNOWN_SOURCE)?.length ?? 0;
  // Rounds to one decimal: 7 candidates over 3 cities give 2.3. The fallback to 1 avoids dividing
  // by zero when no city is visible.
  const perCity = (count: number) => Math.round((count * 10) / (visible.length || 1)) / 10;
  // The network's rates come from the pooled counts, so a large city weighs more than it would in
  // an average of the cities' percentages.
  const { showPct, hirePct } = ratesOf(network);
  return {
    ok: true,
    ...period,
    summary,
    rates: ratesOf(summary),
    manualFirstExitAvailable: true,
    comparison: compared && {
      ...compared.previous,
      summary: countersIn(compared.previous),
      current: countersIn(compared.current),
    },
    networkAverage: {
      cityCount: visible.length,
      summary: {
        candidates: perCity(network.candidates),
        interviews: perCity(network.interviews),
        hired: perCity(network.hired),
      },
      rates: { showPct, hirePct },
    },
    ...funnelOf(applicants, summary),
    sources,
    economics: { sources: sources.map((row) => economicsOf(row, spend.get(row.sourceCode) ?? [])) },
    needsReview: applicants.flatMap(({ city, interviews }) => unlinkedIn(city, interviews)),
    recruiters: recruitersIn(world, applicants),
    cities: cities.map((city) => ({
      city: city.code,
      title: city.title,
      ...countersOf(applicants.filter((applicant) => applicant.city === city)),
    })),
    weeks: weeksOf(applicants),
    attributionCoverage: {
      total: summary.candidates,
      attributed: summary.candidates - unattributed,
      unknown: unattributed,
    },
    availableCities: visible.map(({ code: city, title }) => ({ city, title })),
  };
}

/**
 * The report reads the city itself, since its query may ask for all of them; linking needs one
 * city before it starts.
 */
export const hiringRoutes = [
  read("GET /api/hiring/attribution", { who: isManagement, find: noCity, reply: attributionReport }),
  // It names the wanted state, so a repeat is a success.
  write("POST /api/hiring/link", {
    who: isManagement,
    find: namedCity,
    apply(call, { city }): HiringLinkReply {
      const { interviewId, employeeId } = call.input;
      // Both records are looked up within the city that was already checked, so an id from another
      // city is simply not found.
      const record = interviewsOf(city).find(({ id }) => id === asText(interviewId));
      if (!record) throw new Refusal(404, "Собеседование не найдено");
      const employee = city.employees.find(({ id }) => id === asText(employeeId));
      if (!employee) throw new Refusal(404, "Сотрудник не найден");
      // A link to the same employee passes, which lets a repeat through; a link to anybody else is
      // refused and not overwritten.
      if (record.employeeId && record.employeeId !== employee.id)
        throw new Refusal(409, "Собеседование уже связано с другим сотрудником");
      if (record.status !== "completed") throw new Refusal(409, "Собеседование ещё не проведено");
      // Comes after every check, so a refused request leaves the interview as it was.
      changeInterview(call, { city, record }, { employeeId: employee.id }, { action: "interview.hire" });
      return { ok: true, interviewId: record.id, employeeId: employee.id, employeeName: employee.fullName };
    },
  }),
];
