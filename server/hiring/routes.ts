import { readDate } from "../ground/fields";
import { cityRecords } from "../ground/records";
import { isStaff, namedCity } from "../ground/rights";
import { read } from "../ground/route";
import { seedHiring } from "./seed";

const hiringOf = cityRecords(seedHiring);

export const routes = [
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
