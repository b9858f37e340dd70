// One person's month, by the figures that the cabinet and the payroll read.
import type { EmployeeMonthAnalytics } from "../../contracts/rating";
import { addMonthsIso, type Period, payrollRange } from "../../lib/domain/calendar";
import { read } from "../ground/route";
import type { City } from "../ground/world";
import { totalOf } from "../pay/payout";
import { daysOfEmployee, peopleOn, personDays } from "../pay/people";
import { seesAnalytics } from "../team/cards";
import { readPeriod, takingsPerHour } from "../team/figures";
import { businessDate, knownDates } from "../workday/days";
import { levelOn } from "../workday/first-shift";
import { namedInCity } from "./subject";

const RECENT_MONTHS = [-3, -2, -1, 0];
/** Somebody who never worked must not make the server go through the whole history. */
const MONTHS_LOOKED_BACK = 12;

/**
 * Finds the latest month in which the person worked a closed day, or undefined if there is none
 * within reach. With a business date of 2026-07-15 the search covers 2025-07-01 up to that day,
 * whatever period the caller asked for.
 */
function lastActiveMonth(city: City, id: string): string | undefined {
  const to = businessDate(city);
  const from = `${addMonthsIso(to.slice(0, 7), -MONTHS_LOOKED_BACK)}-01`;
  const worked = (date: string) =>
    peopleOn(city, date).some(({ employeeId, shifts, isClosed }) => employeeId === id && shifts > 0 && isClosed);
  // Goes from the newest date backwards and stops at the first hit, so for somebody who works now
  // only a few days are looked at.
  return knownDates(city, { from, to }).findLast(worked)?.slice(0, 7);
}

/**
 * The value follows the requested period, while the months are whole payroll months that end with
 * the month of the period's last day: for a period ending in 2026-07 they run from April to July.
 * The city's figure is the rate of everybody's summed totals, not the mean of personal rates.
 */
function hourlyRates(city: City, id: string, period: Period): EmployeeMonthAnalytics["rubPerHour"] {
  const rateIn = (range: Period) => takingsPerHour(totalOf(daysOfEmployee(city, id, range)));
  const months = RECENT_MONTHS.map((step) => addMonthsIso(period.to.slice(0, 7), step));
  return {
    value: rateIn(period),
    cityAvg: takingsPerHour(totalOf(personDays(city, period))),
    months: months.map((month) => ({ month, value: rateIn(payrollRange(month, "month")) })),
  };
}

export const routes = [
  read("GET /api/analytics/employee/:id", {
    who: seesAnalytics,
    find: namedInCity,
    reply({ input }, { city, employee }): { ok: true } & EmployeeMonthAnalytics {
      const period = readPeriod(input, city);
      const days = daysOfEmployee(city, employee.id, period);
      // The names shift on their way out: the reply's exits are the shifts counted here, and its
      // activeDays are the exits. Salary is sent with the addon salary included.
      const { revenue, payout, shifts, exits, minutes, salary, addonSalary, trainee, bonus } = totalOf(days);
      // Hours with one decimal: 500 minutes give 83 tenths, so 8.3.
      const hours = Math.round(minutes / 6) / 10;
      return {
        ok: true,
        city: city.code,
        ...period,
        profile: {
          full_name: employee.fullName,
          status: employee.status,
          level_code: levelOn(city.world, employee, businessDate(city)),
        },
        totals: { revenue, payout, exits: shifts, hours, salary: salary + addonSalary, trainee, bonus },
        efficiency: { perExit: shifts ? Math.round(revenue / shifts) : 0 },
        rubPerHour: hourlyRates(city, employee.id, period),
        activeDays: exits,
        series: days
          .filter((day) => day.shifts > 0)
          .map((day) => ({ period: day.date, revenue: day.revenue, exits: day.shifts })),
        lastActiveMonth: lastActiveMonth(city, employee.id),
      };
    },
  }),
];
