/*
 * Serves a photographer's own work history, as pages of days and as one day in detail. Both take
 * the employee from the cabinet, not from the input, and put the same proof of whose data it is
 * before the figures.
 */
import type { HistoryPageReply, HistoryProof } from "../../contracts/work-history";
import { addDaysIso } from "../../lib/domain/dates";
import type { RequestCall } from "../ground/call";
import { readDate, readWhole } from "../ground/fields";
import { Refusal } from "../ground/http";
import { readBoundary } from "../ground/read-boundary";
import { read } from "../ground/route";
import { type Cabinet, cabinetRead } from "../portal/photographer";
import { readPeriod } from "../team/figures";
import { datesOf, historyDay, historyDetail } from "./day";

const PAGE_DAYS = 30;

function proofOf(call: RequestCall, { city, employee }: Cabinet): HistoryProof {
  const { code, currencyCode, timezone } = city;
  const whose = { employeeId: employee.id, city: code, currencyCode, timezone };
  return { ok: true, version: 1, ...whose, readBoundary: readBoundary(call) };
}

export const routes = [
  read("GET /api/my/work-history", {
    ...cabinetRead,
    reply(call, cabinet): HistoryPageReply {
      const { city, employee } = cabinet;
      const { cursor, limit = PAGE_DAYS } = call.input;
      const period = readPeriod(call.input, city);
      const size = readWhole(limit, "Лимит", 1, PAGE_DAYS);
      const before = cursor ? readDate(cursor) : undefined;
      // The cursor is the last date already given: 2026-07-10 continues from 2026-07-09 backwards.
      // Taking the earlier of the two ends keeps a cursor beyond the period from widening it.
      const earlier = before ? { ...period, to: [period.to, addDaysIso(before, -1)].sort()[0] ?? "" } : period;
      const dates = datesOf(city, employee.id, earlier).reverse();
      // Cut before the days are built, so figures are assembled only for this page.
      const days = dates.slice(0, size).map((date) => historyDay(city, date, employee.id));
      // With 31 dates and a size of 30 the cursor is the 30th; with exactly 30 it is null.
      const nextCursor = dates.length > size ? (dates[size - 1] ?? null) : null;
      return { ...proofOf(call, cabinet), ...period, days, hasMore: nextCursor !== null, nextCursor };
    },
  }),
  read("GET /api/my/work-history/day", {
    ...cabinetRead,
    reply(call, cabinet) {
      const detail = historyDetail(cabinet.city, readDate(call.input.date), cabinet.employee.id);
      if (call.input.dayId && call.input.dayId !== detail.dayId) throw new Refusal(404, "Рабочий день не найден");
      return { ...proofOf(call, cabinet), ...detail };
    },
  }),
];
