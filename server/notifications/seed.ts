// What lay in the bell before the server started: every section and filter, a repeat, and alerts about seeded records.

import { addDaysIso } from "../../lib/domain/dates";
import { MINUTE_MS } from "../../lib/durations";
import { WEB_VERSION } from "../../lib/settings";
import { expenseWaits } from "../expenses/notices";
import { listedExpenses } from "../expenses/records";
import { type Notice, storePastNotices } from "../ground/notifications";
import { isStaff } from "../ground/rights";
import type { City, World } from "../ground/world";
import { leadArrived } from "../hiring/notices";
import { leadsOf } from "../hiring/records";
import { registrationArrived, registrationsOf } from "../registrations/records";
import { momentOn, peekDay } from "../workday/days";
import { deliveriesOf } from "../workday/delivery-inbox";
import { checkTaken, dayClosed, deliveryFailed, shiftFinished, shiftStarted } from "../workday/notices";
import { activeChecks, liveShifts } from "../workday/records";

/** Far below the ids that the running server gives. */
const FIRST_ID = 901;

/** The usual end of a manager's day. */
const CLOSED_AT = "22:30";

type Past = [minutesAgo: number, notice: Notice];

/** Each at the hour that it names. */
function ofYesterday(city: City): Past[] {
  const day = peekDay(city, addDaysIso(city.seed.today, -1));
  const [shift] = liveShifts(day);
  const check = activeChecks(day).at(-1);
  const at = (time: string, notice: Notice): Past => [
    (city.world.startedAt - momentOn(city, day.date, time)) / MINUTE_MS,
    notice,
  ];
  return [
    ...(day.closedWith ? [at(CLOSED_AT, dayClosed(day))] : []),
    ...(shift?.fields.end_time ? [at(shift.fields.end_time, shiftFinished(day, shift))] : []),
    ...(check ? [at(check.time, checkTaken(day, check))] : []),
    ...(shift ? [at(shift.fields.start_time, shiftStarted(day, shift))] : []),
  ];
}

/** Two messages of one candidate within a minute: the panel shows them as one. */
function repeatedLead(city: City): Past[] {
  const record = leadsOf(city).find(({ status }) => status === "new");
  if (!record) return [];
  const notice = leadArrived({ city, record });
  return [
    [70, notice],
    [70.5, { ...notice, key: undefined }],
  ];
}

function ofCity(city: City): Past[] {
  const waiting = listedExpenses(city).findLast(({ approval }) => approval === "pending");
  return [
    ...deliveriesOf(city)
      .filter(({ status }) => status === "paused" || status === "quarantine")
      .map((delivery, index): Past => [12 + index * 9, deliveryFailed(city, delivery)]),
    ...registrationsOf(city)
      .filter(({ decision }) => !decision)
      .map(
        (record): Past => [
          (city.world.startedAt - record.createdAt) / MINUTE_MS,
          registrationArrived({ city, record }),
        ],
      ),
    ...(waiting ? [[95, expenseWaits({ city, record: waiting })] as Past] : []),
    ...repeatedLead(city),
    ...ofYesterday(city),
  ];
}

export function seedNotices(world: World): void {
  const update: Notice = {
    kind: "app_update",
    values: { version: WEB_VERSION },
    city: null,
    route: "settings",
    audience: isStaff,
  };
  // Beyond the first cities the bell would only tell the same again.
  const past: Past[] = [...world.cities.slice(0, 2).flatMap(ofCity), [26 * 60, update]];
  storePastNotices(
    world,
    past.map(([minutesAgo, notice], index) => ({
      ...notice,
      id: String(FIRST_ID + index),
      authorId: 0,
      createdAt: world.startedAt - minutesAgo * MINUTE_MS,
    })),
  );
}
