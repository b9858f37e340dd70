// The coming dates of a city's people, by its own calendar.
import type { HrReminder, HrRemindersReply } from "../../contracts/home-notes";
import { cityDateIso } from "../../lib/domain/dates";
import { DAY_MS } from "../../lib/durations";
import type { City, Employee } from "../ground/world";

/** The next return of a date, today included. The 29th of February falls on the 1st of March in other years. */
function nextReturn(date: string, today: string): { daysUntil: number; years: number } {
  const [year = 0, month = 1, day = 1] = date.split("-").map(Number);
  const daysTo = (inYear: number) => (Date.UTC(inYear, month - 1, day) - Date.parse(today)) / DAY_MS;
  const thisYear = Number(today.slice(0, 4));
  const next = daysTo(thisYear) < 0 ? thisYear + 1 : thisYear;
  return { daysUntil: daysTo(next), years: next - year };
}

function remindersOf({ id, fullName, birthDate, hiredAt, docExpiry }: Employee, today: string): HrReminder[] {
  const person = { employeeId: id, fullName };
  const items: HrReminder[] = [];
  if (birthDate) {
    const { daysUntil, years } = nextReturn(birthDate, today);
    items.push({ ...person, kind: "birthday", daysUntil, age: years });
  }
  const anniversary = hiredAt && nextReturn(hiredAt, today);
  if (anniversary && anniversary.years > 0) items.push({ ...person, kind: "anniversary", ...anniversary });
  // One that has run out stays until the card gets a new date.
  if (docExpiry)
    items.push({ ...person, kind: "doc_expiry", daysUntil: (Date.parse(docExpiry) - Date.parse(today)) / DAY_MS });
  return items;
}

export function remindersReply(city: City, days: number): HrRemindersReply {
  const today = cityDateIso(city.timezone, new Date(city.world.now()));
  const items = city.employees
    .filter(({ status }) => status !== "fired" && status !== "candidate")
    .flatMap((employee) => remindersOf(employee, today))
    .filter(({ daysUntil }) => daysUntil <= days)
    .sort((first, second) => first.daysUntil - second.daysUntil);
  return { ok: true, city: city.code, items };
}
