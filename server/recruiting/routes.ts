/*
 * Puts together the single reply behind the recruiting page, from the leads and interviews of the
 * cities that the account may see. It only reads: each helper derives its part from the hiring
 * records. Dates and counts are worked out by each city's own calendar and keyed by its code,
 * while leads and interviews of all those cities are joined into one list each. Duplicate phones
 * are sought across the cities together, so one number used in two of them is found.
 */
import type { RecruitingLead, RecruitingStats, RecruitingWorkspace } from "../../contracts/recruiting";
import { inCallOrder } from "../../lib/domain/call-order";
import { addDaysIso, cityWallClock } from "../../lib/domain/dates";
import { waPhone } from "../../lib/domain/phone";
import { isStaff, noCity, visibleCities } from "../ground/rights";
import { read } from "../ground/route";
import { type City, calendarDateOf } from "../ground/world";
import { interviewCard, leadCard } from "../hiring/cards";
import { interviewCountOn, interviewsOf, leadsOf } from "../hiring/records";

/**
 * Two cities in different time zones may have different dates at the same moment, so the page gets
 * a pair for each.
 */
function datesOf(city: City) {
  const today = calendarDateOf(city);
  return { today, tomorrow: addDaysIso(today, 1) };
}

function statsOf(city: City): RecruitingStats {
  const { today, tomorrow } = datesOf(city);
  // The three counts by status look at the meetings set for today, whenever the status itself was
  // given.
  const meetings = interviewsOf(city).filter(({ scheduledDate }) => scheduledDate === today);
  const count = (wanted: string) => meetings.filter(({ status }) => status === wanted).length;
  return {
    newLeadsToday: leadsOf(city).filter(({ leadDate, isFromNoShow }) => leadDate === today && !isFromNoShow).length,
    interviewsToday: interviewCountOn(city, today),
    interviewsTomorrow: interviewCountOn(city, tomorrow),
    completedToday: count("completed"),
    noShowToday: count("no_show"),
    confirmedToday: count("confirmed"),
  };
}

function leadsIn(city: City): RecruitingLead[] {
  // The city's own clock decides whether a call is due. Date and time are compared with
  // `callbackAt` as text, so both must have the same zero-padded form.
  const { date, time } = cityWallClock(city.timezone, new Date(city.world.now()));
  // `toSorted` copies, so the stored leads keep their order.
  const newestFirst = leadsOf(city).toSorted((a, b) => b.createdAt - a.createdAt);
  return newestFirst.map((record) => {
    // A lead that has refused or already has an interview needs no call, even if an hour is still
    // written on it. For the others, at 10:00 a call set for 09:30 today is both due and today's,
    // and one left from yesterday is due only.
    const callAt = record.status === "refused" || record.status === "scheduled" ? null : record.callbackAt;
    return {
      ...leadCard({ city, record }),
      callbackDue: callAt !== null && callAt <= `${date} ${time}`,
      callbackToday: callAt?.startsWith(date) === true,
    };
  });
}

/** A lead, the interviews booked for it and the lead of a no-show are one person's way, and no duplicates. */
function duplicatePhones(cities: readonly City[]): RecruitingWorkspace["duplicatePhones"] {
  const cards = cities.flatMap((city) => {
    const interviews = interviewsOf(city);
    // Leads from the lead of a no-show back to where the person came from: the first lead, or the
    // interview itself if it was booked without one.
    const cameFrom = new Map(interviews.map(({ id, leadId, noShowLeadId }) => [noShowLeadId, leadId || id]));
    // Lead A is booked for an interview, the person stays away and lead B is made. `cameFrom`
    // takes B back to A, and A has no entry, so all three records have the origin A. Repeated
    // no-shows are followed back step by step in the same way.
    const originOf = (id: string): string => {
      const earlier = cameFrom.get(id);
      return earlier ? originOf(earlier) : id;
    };
    const card = (entity: "lead" | "interview", { id, phone }: { id: string; phone: string }, from: string) => ({
      item: { entity, id, cityCode: city.code },
      digits: waPhone(phone),
      origin: originOf(from),
    });
    return [
      ...leadsOf(city).map((lead) => card("lead", lead, lead.id)),
      ...interviews.map((interview) => card("interview", interview, interview.leadId || interview.id)),
    ];
  });
  const byPhone = new Map<string, typeof cards>();
  for (const card of cards) byPhone.set(card.digits, [...(byPhone.get(card.digits) ?? []), card]);
  // A group counts only if its cards have at least two origins, and then it lists all of them. A
  // lead and its interview under one number are no duplicate; an unrelated lead with that number
  // brings all three into the list. Records without digits would otherwise form one large false
  // group.
  return [...byPhone]
    .filter(([digits, group]) => digits && new Set(group.map(({ origin }) => origin)).size > 1)
    .map(([, group]) => ({ items: group.map(({ item }) => item) }));
}

export const routes = [
  read("GET /api/recruiting/workspace", {
    who: isStaff,
    find: noCity,
    reply({ world, account }): RecruitingWorkspace {
      const cities = visibleCities(world, account);
      return {
        ok: true,
        cities: cities.map(({ code, title, timezone }) => ({ code, title, timezone })),
        datesByCity: Object.fromEntries(cities.map((city) => [city.code, datesOf(city)])),
        statsByCity: Object.fromEntries(cities.map((city) => [city.code, statsOf(city)])),
        // The page shows them in this order. An hour that has come in one city may lie ahead in another.
        leads: inCallOrder(
          cities.flatMap(leadsIn),
          ({ callbackAt, callbackDue }) => callbackAt && `${callbackDue ? 0 : 1} ${callbackAt}`,
        ),
        interviews: cities.flatMap((city) => interviewsOf(city).map((record) => interviewCard({ city, record }))),
        duplicatePhones: duplicatePhones(cities),
      };
    },
  }),
];
