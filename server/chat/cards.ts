// Cards of CRM records in messages. A reference says only which record; what a reader sees of it is judged anew each time.
import type { ChatCard, ChatCardNavigation } from "../../contracts/chat";
import { datesOfMonth } from "../../lib/domain/calendar";
import { addDaysIso, dottedDate, isCalendarDate } from "../../lib/domain/dates";
import { holderOf } from "../cities/holders";
import { earnerOn } from "../cities/regionals";
import { isManagement, seesCity } from "../ground/rights";
import type { Account, City } from "../ground/world";
import { payeeName, payoutsOf } from "../payroll/records";
import { salaryTransfer } from "../region/month";
import { opensRegionOf } from "../region/scope";
import { workOn } from "../summary/periods";
import { businessDate } from "../workday/days";
import { financeOf } from "../workday/finance";
import type { Reader } from "./people";

/**
 * What a finder returns when the record exists and may be shown; undefined stands for both other
 * cases, and cardFor does not tell them apart.
 */
type Found = Pick<ChatCard, "title" | "note"> & { navigation: ChatCardNavigation };

/**
 * The order in which cardsToPick lists the types, and so also which ones come first under its
 * limit.
 */
const TYPES = ["day_plan", "employee", "payout"] as const;
/**
 * Type, city code and one or two further parts, as in "employee:primorsk:e1" or
 * "payout:primorsk:2024-05:p1".
 */
const REF = /^(day_plan|employee|payout):([a-z0-9_-]{1,32}):([\w-]{1,80})(?::([\w-]{1,80}))?$/;
const PICKED = 100;
const PLANNED_DAYS = 7;

/**
 * Judges the form alone. Whether the record exists and the reader may see it is settled by
 * cardFor.
 */
export function isCardRef(ref: string): boolean {
  return REF.test(ref);
}

/**
 * A real calendar date is enough; whether anything is planned for that day is not checked.
 */
function dayPlan(city: City, date: string): Found | undefined {
  if (!isCalendarDate(date)) return undefined;
  const navigation = { type: "day_plan", city: city.code, date, cityTitle: city.title } as const;
  return { title: "План дня", note: `${city.title} · ${dottedDate(date)}`, navigation };
}

/**
 * Fired people are found too, so a card sent earlier still opens, though refsIn no longer offers
 * them.
 */
function employee(city: City, employeeId: string): Found | undefined {
  const card = city.employees.find(({ id }) => id === employeeId);
  const navigation = { type: "employee", city: city.code, employeeId } as const;
  return card && { title: card.fullName, note: city.title, navigation };
}

/** A manager's payout has no id of its own: it is that of a date. Only who may look at the manager's region opens it. */
function regionalPayout(city: City, date: string, kind: string, reader: Account): Found | undefined {
  // Narrows the text to one of two kinds. Any other word becomes "regional" here and then fails
  // the comparison with kind below.
  const payoutKind = kind === "director" ? kind : "regional";
  const { account: manager } = holderOf(city, payoutKind);
  if (payoutKind !== kind || !manager || !opensRegionOf(reader, manager)) return undefined;
  // A day without a transfer for this kind of manager has no payout to show.
  if (!salaryTransfer(city, financeOf(workOn(city, date)), payoutKind)) return undefined;
  const note = `${city.title} · ${payoutKind === "director" ? "РегДир" : "Регионал"} · ${dottedDate(date)}`;
  // It stands in the region that has the city now, whoever earned it.
  const place = { city: city.code, date, month: date.slice(0, 7), regionalUid: String(manager.id) };
  // The title names who earned it on that date, who may be another person than the manager whose
  // region the link opens.
  const { account, username } = earnerOn(city, date, payoutKind);
  return { title: account?.fullName ?? `@${username}`, note, navigation: { type: "payout", payoutKind, ...place } };
}

/**
 * The third part of the reference decides. A full date such as 2024-05-14 means a manager's
 * payout, and the last part is then its kind; a month such as 2024-05 means an employee's, and the
 * last part is its id.
 */
function payout(city: City, month: string, payoutId: string, reader: Account): Found | undefined {
  if (isCalendarDate(month)) return regionalPayout(city, month, payoutId, reader);
  // Adding a first day lets the date check judge the month: 2024-13 fails before any payouts are
  // looked up.
  const paid = isCalendarDate(`${month}-01`) && payoutsOf(city, month).find(({ id }) => id === payoutId);
  if (!paid) return undefined;
  const navigation = { type: "payout", payoutKind: "employee", city: city.code, month, payoutId } as const;
  // Turns 2024-05 into 05.2024.
  return { title: payeeName(city, paid), note: `${city.title} · ${month.split("-").reverse().join(".")}`, navigation };
}

export function cardFor({ world, me }: Reader, ref: string): ChatCard {
  // A text that does not fit leaves the parts empty and the city unknown, so it ends as an
  // unavailable card and not as an error.
  const [, type = "", code, first = "", second = ""] = REF.exec(ref) ?? [];
  const city = world.cities.find((known) => known.code === code);
  const { account } = me;
  const known = TYPES.find((name) => name === type) ?? "employee";
  const find = { day_plan: dayPlan, employee, payout }[known];
  // Judged for the reader and not for the sender, so one message can show a card to one person and
  // withhold it from another.
  const mayOpen = city && account && isManagement(account) && seesCity(account, city);
  const found = mayOpen ? find(city, first, second, account) : undefined;
  // Title and note are filled only by what was found. An unavailable card keeps them blank and
  // gives away nothing but the reference itself.
  return { ref, type: known, title: "", note: "", ...found, available: Boolean(found) };
}

/**
 * Lists candidates without asking who reads; cardsToPick drops those that cardFor finds
 * unavailable.
 */
function refsIn(city: City, type: string): string[] {
  const date = businessDate(city);
  const month = date.slice(0, 7);
  switch (type) {
    case "day_plan":
      // Seven days beginning with the city's current business day.
      return Array.from(
        { length: PLANNED_DAYS },
        (_unused, place) => `${type}:${city.code}:${addDaysIso(date, place)}`,
      );
    case "employee":
      return city.employees.filter(({ status }) => status !== "fired").map(({ id }) => `${type}:${city.code}:${id}`);
    default:
      // Managers' payouts have no list to read, so both kinds are tried for the dates of the
      // month: 62 references in a month of 31 days.
      return [
        ...payoutsOf(city, month).map(({ id }) => `${type}:${city.code}:${month}:${id}`),
        ...datesOfMonth(month).flatMap((day) => [
          `${type}:${city.code}:${day}:regional`,
          `${type}:${city.code}:${day}:director`,
        ]),
      ];
  }
}

/** What the reader can attach from one city, of one type or of all. */
export function cardsToPick(reader: Reader, city: City, type: string, query: string): ChatCard[] {
  // An empty query is part of any text, so it keeps whatever is available.
  const wanted = query.trim().toLocaleLowerCase("ru");
  // The limit comes after the filters, so the candidates that were dropped do not use up the 100
  // places.
  return TYPES.filter((known) => !type || known === type)
    .flatMap((known) => refsIn(city, known))
    .map((ref) => cardFor(reader, ref))
    .filter(({ available, title, note }) => available && `${title} ${note}`.toLocaleLowerCase("ru").includes(wanted))
    .slice(0, PICKED);
}
