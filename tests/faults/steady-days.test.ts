// A world in which every day is like the one before. Whatever compares has nothing to tell there, and whatever foresees
// knows the month: a figure that is set against an unfinished day gives itself away, on whichever screen it stands.
import { expect, test, vi } from "vitest";
import { addDaysIso } from "../../lib/domain/dates";
import { expensesOf } from "../../server/expenses/records";
import type { City } from "../../server/ground/world";
import { startInProcess } from "../../server/in-process";
import { businessDate, dayOf } from "../../server/workday/days";
import { type Day, nextId, type Shift } from "../../server/workday/records";
import { seeEveryTab } from "../support/every-tab";
import { mountScreen } from "../support/mount-screen";
import { startClock } from "../support/running-clock";

/** August is as long as July. */
const MORNING = Date.parse("2026-08-02T10:40:00+03:00");
const MONTH_DAYS = 31;
const HISTORY_DAYS = 70;
/** Of every finished day, and what of it is there in the morning. */
const [TAKINGS, BY_NOW] = [10_000, 1000];

function makeSteady(city: City): void {
  const today = businessDate(city);
  const [model] = dayOf(city, addDaysIso(today, -1)).shifts;
  if (!model) return;
  expensesOf(city).length = 0;
  for (let back = 0; back <= HISTORY_DAYS; back++) {
    const [day, isRunning] = [dayOf(city, addDaysIso(today, -back)), back === 0];
    const level = { level_code: "SH", bonus: 0, trainee_name: "", trainee_employee_id: "", referral_enabled: false };
    const worked = { revenue: isRunning ? BY_NOW : TAKINGS, start_time: "08:30", end_time: isRunning ? "" : "21:00" };
    const fields = { ...model.fields, ...level, ...worked };
    const shift: Shift = { ...model, id: nextId(day), clientKey: "", fields, issued: new Map(), sales: [] };
    const check = (time: string, amount: number): Day["checks"][number] => ({
      id: nextId(day),
      shiftId: shift.id,
      amount,
      time,
      source: "telegram",
      employeeId: fields.employee_id,
      employeeName: fields.employee_name,
    });
    const later = isRunning ? [] : [check("20:00", TAKINGS - BY_NOW)];
    const closedWith = isRunning ? undefined : city.seed.terms;
    Object.assign(day, { shifts: [shift], checks: [check("08:45", BY_NOW), ...later], plan: TAKINGS, closedWith });
  }
}

/** The lines that tell of a change, or of a forecast in money. */
function told(line: string): boolean {
  return /[▲▼]\s*\d|[+−]\d+\s?%\s+к|рогноз[^\d]*[\d\s]+[₽₸]/.test(line);
}

/** None is a change of 0%, or so many whole months of every city's takings. */
function isFault(line: string): boolean {
  const [, change] = /(?:[▲▼]|[+−])\s*(\d+)\s?%/.exec(line) ?? [];
  const [, forecast] = /(?<!ЗП )[Пп]рогноз[^\d]*([\d\s]+)[₽₸]/.exec(line) ?? [];
  return Number(change ?? 0) !== 0 || Number(forecast?.replace(/\s/g, "") ?? 0) % (TAKINGS * MONTH_DAYS) !== 0;
}

test("where every day is like the last, no screen tells of a rise, a fall or another month", async () => {
  startClock(MORNING);
  const server = startInProcess({ now: MORNING });
  for (const city of server.world.cities) makeSteady(city);
  vi.stubGlobal("TarkelEnsureMapAssets", () => new Promise(() => {}));
  const { open } = await mountScreen("home", "owner", { server });
  const lines: string[] = [];
  await seeEveryTab(open, (texts, route, tab) => {
    const where = [route, tab].filter(Boolean).join(", ");
    lines.push(...texts.filter(told).map((line) => `${where}: ${line.trim()}`));
  });
  expect(lines.filter(isFault)).toEqual([]);
  // No change has no arrow, but the forecasts are there.
  expect(new Set(lines.map((line) => line.split(/[,:]/)[0]))).toEqual(new Set(["analysis", "dir"]));
}, 180_000);
