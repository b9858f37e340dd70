import { readDate } from "../ground/fields";
import { cityRecords } from "../ground/records";
import { isStaff, namedCity } from "../ground/rights";
import { read } from "../ground/route";
import { hiringOf, interviewCountOn } from "./counts";
import { seedSources } from "./seed";

const sourcesOf = cityRecords(seedSources);

export const routes = [
  read("GET /api/hiring/sources", {
    who: isStaff,
    find: namedCity,
    reply({ input }, { city }) {
      const withDisabled = input.includeDisabled === "1" || input.includeDisabled === "true";
      const sources = sourcesOf(city).filter(({ enabled }) => enabled || withDisabled);
      return { ok: true, city: city.code, canEdit: false, sources };
    },
  }),
  read("GET /api/nav-counts", {
    who: isStaff,
    find: namedCity,
    reply({ input }, { city }) {
      const date = readDate(input.date);
      const { newLeads } = hiringOf(city);
      const interviewsToday = interviewCountOn(city, date);
      return { ok: true, city: city.code, date, leadsNew: newLeads, interviewsToday };
    },
  }),
];
