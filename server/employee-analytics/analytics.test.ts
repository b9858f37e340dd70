/*
 * Checks that four replies agree on one employee's month: the analytics dialog with its chart, the
 * leaderboard row and the person's own cabinet. It runs for two months, each time in a newly
 * opened city.
 */
import { expect, test } from "vitest";
import type { PortalStatsReply } from "../../contracts/portal-today";
import type { EmployeeMonthAnalytics } from "../../contracts/rating";
import type { StaffFigures } from "../../contracts/team";
import { sumOf } from "../../lib/domain/money";
import { openCity } from "../summary/summary.fixture";

test.each(["2026-06", "2026-07"])(
  "in %s the dialog, its chart, the card and the cabinet show one month",
  async (month) => {
    const { server, city, query } = openCity();
    // The first employee has to be the person behind the photographer sign-in, or the cabinet
    // would be compared with somebody else's month.
    const [admin, id] = [server.api("admin"), city.employees[0]?.id];
    const { totals, series, rubPerHour } = (
      await admin.get<EmployeeMonthAnalytics>(`/api/analytics/employee/${id}?${query(month)}`)
    ).body;
    const { rows } = (await admin.get<{ rows: StaffFigures[] }>(`/api/analytics/leaderboard?${query(month)}`)).body;
    const cabinet = (
      await server.api("photographer").get<PortalStatsReply>(`/api/my/stats?from=${month}-01&to=${month}-30`)
    ).body;

    const { revenue, exits, salary, bonus, payout } = totals;
    // The check for revenue above zero keeps an empty month from passing, where a sum of 0 would
    // equal a total of 0.
    expect([revenue > 0, sumOf(series, (day) => day.revenue)]).toEqual([true, revenue]);
    expect(rows.find((row) => row.employee_id === id)).toMatchObject({ revenue, exits, rubPerHour: rubPerHour.value });
    expect(rubPerHour.months.at(-1)).toEqual({ month, value: rubPerHour.value });
    expect(cabinet.totals).toMatchObject({ revenue, salary, bonus, payout });
  },
);
