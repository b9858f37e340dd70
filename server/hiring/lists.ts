// Recruiters and observers read all of this: a 403 would erase what their devices have saved.
import type { InterviewsReply, LeadsReply, RecruitersReply, SourcesReply } from "../../contracts/hiring";
import { readDate } from "../ground/fields";
import { isAdministrator, isStaff, namedCity } from "../ground/rights";
import { read } from "../ground/route";
import { listedInterviews, listedLeads } from "./cards";
import { pageAskedFor } from "./prepared-page";
import {
  type Interview,
  interviewCountOn,
  interviewsOf,
  isOpen,
  leadsOf,
  newLeadCount,
  recruitersOf,
  sourcesOf,
} from "./records";

const cityStaff = { who: isStaff, find: namedCity };
const PROTOCOLS = { ok: true, offlineEditProtocol: 2, offlineCommandProtocol: 3 } as const;

/**
 * Compares as text in order of time, because the date runs from year to day: "2030-01-02 09:00"
 * comes before "2030-01-02 10:00". It relies on hours having two digits.
 */
const momentOf = ({ scheduledDate, time }: Interview) => `${scheduledDate} ${time}`;

export const listRoutes = [
  read("GET /api/leads", {
    ...cityStaff,
    reply(call, { city }): LeadsReply {
      // toSorted makes a copy; sorting in place would reorder the city's own array.
      const { records, about } = pageAskedFor(call.input, city, {
        entity: "lead",
        records: leadsOf(city).toSorted((a, b) => b.createdAt - a.createdAt),
        // Refused and scheduled leads need no more calls, so they are left out of a prepared page,
        // though the plain list has them.
        isActive: ({ status }) => status !== "refused" && status !== "scheduled",
        dateOf: ({ leadDate }) => leadDate,
      });
      // Counted over all the city's leads and not over the page. Each status needs its zero here,
      // or adding to it would give NaN.
      const counts = { new: 0, callback: 0, no_answer: 0, refused: 0, scheduled: 0 };
      for (const { status } of leadsOf(city)) counts[status] += 1;
      return { ...PROTOCOLS, ...about, city: city.code, leads: listedLeads(call, city, records), counts };
    },
  }),
  read("GET /api/interviews", {
    ...cityStaff,
    reply(call, { city }): InterviewsReply {
      // A missing or empty date means no filter, so interviews of every day are listed.
      const date = call.input.date && readDate(call.input.date);
      // filter has already made a new array, so the sort in place does not touch the stored order.
      const { records, about } = pageAskedFor(call.input, city, {
        entity: "interview",
        records: interviewsOf(city)
          .filter(({ scheduledDate }) => !date || scheduledDate === date)
          .sort((a, b) => momentOf(a).localeCompare(momentOf(b))),
        isActive: isOpen,
        dateOf: ({ scheduledDate }) => scheduledDate,
      });
      return { ...PROTOCOLS, ...about, city: city.code, interviews: listedInterviews(call, city, records) };
    },
  }),
  read("GET /api/hiring/sources", {
    ...cityStaff,
    reply({ input, account }, { city }): SourcesReply {
      // Switched-off sources are shown only on request, and the flag is taken in two spellings.
      const withDisabled = input.includeDisabled === "1" || input.includeDisabled === "true";
      return {
        ok: true,
        city: city.code,
        canEdit: isAdministrator(account),
        sources: sourcesOf(city)
          .filter(({ enabled }) => enabled || withDisabled)
          .map((source) => ({ ...source, title: source.label })),
        offlineCreateProtocol: 1,
        offlineCreateSmsContract: 20,
        offlineCreateSmsReplayContract: 20,
      };
    },
  }),
  read("GET /api/hiring/recruiters", {
    ...cityStaff,
    // An account without an employee gets an empty id, which stands for nobody in the list.
    reply: ({ account }, { city }): RecruitersReply => ({
      ok: true,
      city: city.code,
      recruiters: recruitersOf(city).map(({ id, fullName }) => ({ employeeId: id, name: fullName, avatar: "" })),
      currentEmployeeId: account.employeeId ?? "",
    }),
  }),
  read("GET /api/nav-counts", {
    ...cityStaff,
    reply({ input }, { city }) {
      // The day limits only the interviews; new leads are counted whatever day they came.
      const date = readDate(input.date);
      return {
        ok: true,
        city: city.code,
        date,
        leadsNew: newLeadCount(city),
        interviewsToday: interviewCountOn(city, date),
      };
    },
  }),
];
