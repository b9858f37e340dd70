// The week, the month and the goal. They count the running day too: every check brings the goal nearer.
import type { PortalMonthlyGoal, PortalWeekStats } from "../../../contracts/portal-today";
import { datesOfMonth, mondayOf, payrollRange, WEEKDAYS_SHORT, weekdayIndex } from "../../../lib/domain/calendar";
import { addDaysIso } from "../../../lib/domain/dates";
import { sumOf } from "../../../lib/domain/money";
import { ptopRange } from "../../../lib/domain/top-periods";
import type { City, Employee } from "../../ground/world";
import { minuteReached, partBy } from "../../home/usual";
import type { PersonDay } from "../../pay/day-people";
import { totalOf } from "../../pay/payout";
import { daysInEveryCity } from "../../pay/people";
import { forecastOf, SAMPLED_DAYS } from "../../summary/forecast";
import { businessDate } from "../../workday/days";
import { ownShifts } from "../own-day";
import { ownGoals } from "./records";
import { hasStarted, presentDay } from "./shift";

const WITH_OPEN_DAYS = { withOpenDays: true };

/** Of several shifts the first one makes it a day. */
function isDayToCome(city: City, employee: Employee): boolean {
  const day = presentDay(city);
  const shifts = ownShifts(day, employee);
  return shifts.length > 0 && !shifts.some((shift) => hasStarted(day, shift));
}

/** `worked` reaches back as far as the forecast looks. */
function monthSoFar(city: City, employee: Employee, worked: readonly PersonDay[], today: string) {
  const card = { city, employee };
  const month = payrollRange(today.slice(0, 7), "month");
  const soFar = totalOf(worked.filter(({ date }) => month.from <= date));
  const closed = totalOf(daysInEveryCity(card, ptopRange("month", today)));
  const open = { revenue: soFar.revenue - closed.revenue, earned: soFar.payout - closed.payout };
  // The award for a month's goals is dated its last day, and owed at once.
  const toCome = { from: addDaysIso(today, 1), to: month.to };
  const awarded = totalOf(daysInEveryCity(card, toCome)).payout;
  const { revenue, exits } = soFar;
  const payout = soFar.payout + awarded;
  const [dayOfMonth, length] = [Number(today.slice(8)), datesOfMonth(today.slice(0, 7)).length];
  const earnedOn = new Map(worked.map((day) => [day.date, day.payout]));
  const foreseen = forecastOf(city, month, soFar.payout, (date) => earnedOn.get(date) ?? 0);
  // Nothing is known to go by before their first day has ended.
  const forecast = foreseen ? { earned: foreseen + awarded } : undefined;
  const monthly = ownGoals(city, employee.id).get(employee.id) ?? null;
  const perDay = Math.ceil(Math.max(0, (monthly ?? 0) - payout) / (length - dayOfMonth + 1));
  const goal: PortalMonthlyGoal = {
    monthly,
    doneMonth: payout,
    onTrack: monthly && forecast ? forecast.earned >= monthly : undefined,
    perDay,
    perDayRevenue: payout > 0 ? Math.ceil((perDay * revenue) / payout) : 0,
  };
  return {
    month: { revenue, earned: payout, daysWorked: exits - Number(isDayToCome(city, employee)), open },
    forecast,
    goal,
  };
}

export function weekStats(city: City, employee: Employee): PortalWeekStats {
  const today = businessDate(city);
  const monday = mondayOf(today);
  const sampled = { from: addDaysIso(today, -SAMPLED_DAYS), to: today };
  const worked = daysInEveryCity({ city, employee }, sampled, WITH_OPEN_DAYS);
  const weekFrom = (first: string) =>
    WEEKDAYS_SHORT.map((dow, place) => {
      const date = addDaysIso(first, place);
      return { date, dow, sum: worked.find((row) => row.date === date)?.revenue ?? 0 };
    });
  const [days, prevDays] = [weekFrom(monday), weekFrom(addDaysIso(monday, -7))];
  const place = weekdayIndex(today);
  const sameDay = prevDays[place];
  // Of the same weekday only what had come by this hour: in the morning every week would be behind.
  const byNow = sameDay ? sameDay.sum * partBy(city, sameDay.date, minuteReached(city, today)) : 0;
  return {
    days,
    prevDays,
    weekSum: sumOf(days, ({ sum }) => sum),
    prevToDate: sumOf(prevDays.slice(0, place), ({ sum }) => sum) + Math.round(byNow),
    ...monthSoFar(city, employee, worked, today),
  };
}
