/*
 * Answers one day's finances for each city that the asking account may see. The route is for
 * management and looks up no single city; it reads the date, works out each visible city's day and
 * lists the results side by side. Amounts are not added up across cities, since each goes with its
 * own currency code.
 */
import type { CityDayFinance, DashboardReply } from "../../contracts/director";
import { readDate } from "../ground/fields";
import { readBoundary } from "../ground/read-boundary";
import { isManagement, noCity, visibleCities } from "../ground/rights";
import { read } from "../ground/route";
import type { City } from "../ground/world";
import { workOn } from "../summary/periods";
import { financeOf } from "../workday/finance";

/**
 * Fields are picked by name, so whatever else `financeOf` works out stays out of the reply.
 */
function dayFinance(city: City, date: string): CityDayFinance {
  const money = financeOf(workOn(city, date));
  const { sum, adExpense, expense, bonus, referralBonus, regionalDirectorShare, transfer } = money;
  return { sum, adExpense, expense, bonus, referralBonus, regionalDirectorShare, transfer };
}

export const routes = [
  read("GET /api/dashboard", {
    who: isManagement,
    find: noCity,
    reply(call): DashboardReply {
      const date = readDate(call.input.date);
      const cities = visibleCities(call.world, call.account).map((city) => ({
        city: city.code,
        title: city.title,
        currencyCode: city.currencyCode,
        fin: dayFinance(city, date),
      }));
      return { ok: true, date, cities, readBoundary: readBoundary(call) };
    },
  }),
];
