/*
 * Answers the read requests for the payroll, a single payslip and the exported files, and passes
 * on the payout routes beside them. Each route built here admits management and finds its city
 * before the reply runs. The reply checks dates or month, then hands the city and period to the
 * report or the sheet. The three exports share one builder and differ in how they read the period
 * and write the response.
 */
import { type Period, payrollRange } from "../../lib/domain/calendar";
import { readDate, readMonth } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { isManagement, namedCity } from "../ground/rights";
import { read } from "../ground/route";
import { pdfResponse } from "../ground/sheet-pdf";
import { csvResponse, type Sheet, workbookResponse } from "../ground/sheets";
import { employeeIn, payoutRoutes } from "./payouts";
import { earlierLeft, payrollOf, payslipOf } from "./report";
import { payrollSheet } from "./sheet";

/**
 * Equal dates pass and mean a single day.
 */
function readPeriod(input: Body): Period {
  const [from, to] = [readDate(input.from), readDate(input.to)];
  if (from > to) throw new Refusal(400, "Начало периода позже его конца");
  return { from, to };
}

const readWholeMonth = ({ month }: Body) => payrollRange(readMonth(month), "month");

/**
 * The name handed to the response is a stem without extension, such as
 * payroll_severogorsk_2026-06-01_2026-06-30.
 */
function exportRoute(
  address: `GET /${string}`,
  periodOf: (input: Body) => Period,
  respond: (name: string, sheet: Sheet) => Response | Promise<Response>,
) {
  return read(address, {
    who: isManagement,
    find: namedCity,
    reply({ input }, { city }) {
      const period = periodOf(input);
      return respond(`payroll_${city.code}_${period.from}_${period.to}`, payrollSheet(city, period));
    },
  });
}

export const routes = [
  read("GET /api/payroll", {
    who: isManagement,
    find: namedCity,
    reply({ input }, { city }) {
      const period = readPeriod(input);
      // The earlier debt is joined here and not inside payrollOf, because earlierLeft itself calls
      // payrollOf for the previous period.
      return { ok: true, city: city.code, ...payrollOf(city, period), earlierLeft: earlierLeft(city, period) };
    },
  }),
  read("GET /api/payroll/payslip/:id", {
    who: isManagement,
    find: namedCity,
    reply: ({ input }, { city }) => ({
      ok: true,
      ...payslipOf(city, employeeIn(city, input.id), readMonth(input.month)),
    }),
  }),
  ...payoutRoutes,
  exportRoute("GET /api/payroll.csv", readPeriod, csvResponse),
  exportRoute("GET /api/export/payroll.xlsx", readWholeMonth, workbookResponse),
  exportRoute("GET /api/export/payroll.pdf", readWholeMonth, pdfResponse),
];
