// The week, the month and the goal. They count the running day too: every check brings the goal nearer.
import type { PortalMonthlyGoal, PortalWeekStats } from "../../../contracts/portal-today";
import { datesOfMonth, mondayOf, payrollRange, WEEKDAYS_SHORT, weekdayIndex } from "../../../lib/domain/calendar";
import { addDaysIso } from "../../../lib/domain/dates";
import { sumOf } from "../../../lib/domain/money";
import { ptopRange } from "../../../lib/domain/top-periods";
import type { City, Employee } from "../../ground/world";
import { totalOf } from "../../pay/payout";
import { daysInEveryCity } from "../../pay/people";
import { businessDate } from "../../workday/days";
import { ownGoals } from "./records";

const WITH_OPEN_DAYS = { withOpenDays: true };

function monthSoFar(city: City, employee: Employee, today: string) {
  const card = { city, employee };
  const soFar = totalOf(daysInEveryCity(card, ptopRange("month", today), WITH_OPEN_DAYS));
  const closed = totalOf(daysInEveryCity(card, ptopRange("month", today)));
  const open = { revenue: soFar.revenue - closed.revenue, earned: soFar.payout - closed.payout };
  // The award for a month's goals is dated its last day, and owed at once.
  const toCome = { from: addDaysIso(today, 1), to: payrollRange(today.slice(0, 7), "month").to };
  const awarded = totalOf(daysInEveryCity(card, toCome)).payout;
  const { revenue, exits } = soFar;
  const payout = soFar.payout + awarded;
  const [dayOfMonth, length] = [Number(today.slice(8)), datesOfMonth(today.slice(0, 7)).length];
  const forecast = Math.round((soFar.payout * length) / dayOfMonth) + awarded;
  const monthly = ownGoals(city, employee.id).get(employee.id) ?? null;
  const perDay = Math.ceil(Math.max(0, (monthly ?? 0) - payout) / (length - dayOfMonth + 1));
  const goal: PortalMonthlyGoal = {
    monthly,
    doneMonth: payout,
    onTrack: monthly && payout > 0 ? forecast >= monthly : undefined,
    perDay,
    perDayRevenue: payout > 0 ? Math.ceil((perDay * revenue) / payout) : 0,
  };
  return {
    month: { revenue, earned: payout, daysWorked: exits, open },
    forecast: payout > 0 ? { earned: forecast } : undefined,
    goal,
  };
}

export function weekStats(city: City, employee: Employee): PortalWeekStats {
  const today = businessDate(city);
  const monday = mondayOf(today);
  const worked = daysInEveryCity({ city, employee }, { from: addDaysIso(monday, -7), to: today }, WITH_OPEN_DAYS);
  const weekFrom = (first: string) =>
    WEEKDAYS_SHORT.map((dow, place) => {
      const date = addDaysIso(first, place);
      return { date, dow, sum: worked.find((row) => row.date === date)?.revenue ?? 0 };
    });
  const [days, prevDays] = [weekFrom(monday), weekFrom(addDaysIso(monday, -7))];
  return {
    days,
    prevDays,
    weekSum: sumOf(days, ({ sum }) => sum),
    prevToDate: sumOf(prevDays.slice(0, weekdayIndex(today) + 1), ({ sum }) => sum),
    ...monthSoFar(city, employee, today),
  };
}
