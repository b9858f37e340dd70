import { readDate } from "../ground/fields";
import { cityRecords } from "../ground/records";
import { isStaff, namedCity } from "../ground/rights";
import { read } from "../ground/route";
import { seedHiring, seedSources } from "./seed";

const hiringOf = cityRecords(seedHiring);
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
      const { newLeads, interviewDates } = hiringOf(city);
      const interviewsToday = interviewDates.filter((planned) => planned === date).length;
      return { ok: true, city: city.code, date, leadsNew: newLeads, interviewsToday };
    },
  }),
];
