/*
 * Builds one city's workday for a date as the regional reply carries it: the day's record, its
 * live and deleted shifts, and its finance.
 */
import type { RegionalWorkday } from "../../contracts/regional";
import { cityWallClock } from "../../lib/domain/dates";
import type { City } from "../ground/world";
import { deletedShifts } from "../workday/business-day";
import { dayRecord, openedDay, peekDay } from "../workday/days";
import { workDayFinance } from "../workday/finance";
import { liveShifts } from "../workday/records";
import { shiftRecord } from "../workday/shift-fields";

/**
 * The moment on the city's own clock, with no offset in the text: 21:30 UTC in a zone three hours
 * ahead falls on the next date at 00:30.
 */
function cityMoment({ timezone }: City, moment: string): string {
  const { date, time } = cityWallClock(timezone, new Date(moment));
  return `${date}T${time}`;
}

export function regionalWorkday(city: City, date: string): RegionalWorkday {
  const day = peekDay(city, date);
  const finance = workDayFinance(day);
  // `peekDay` gives something to read even for a day that was not opened, so `day` is sent only if
  // it was opened or has a revision or a plan above 0.
  const wasMade = openedDay(city, date) !== undefined || day.revision > 0 || day.plan > 0;
  return {
    city: city.code,
    cityTitle: city.title,
    currencyCode: city.currencyCode,
    ...(wasMade && { day: dayRecord(day) }),
    shifts: liveShifts(day).map((shift) => shiftRecord(day, shift)),
    deletedShifts: deletedShifts(day).map((shift) => ({ ...shift, deleted_at: cityMoment(city, shift.deleted_at) })),
    finance: { ...finance, sum: finance.oborot },
    totals: { revenue: finance.sum },
  };
}
