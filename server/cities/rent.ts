// The office's rent: what is owed and when, and the reminders until somebody has entered it.
import type { OfficeRent } from "../../contracts/cities";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { addDaysIso, cityWallClock } from "../../lib/domain/dates";
import { formatAmount, sumOf } from "../../lib/domain/money";
import { asRecord } from "../../lib/parse";
import { categoryIdOf, RENT_CATEGORY } from "../expense-categories/records";
import { listedExpenses } from "../expenses/records";
import { conflict } from "../ground/conflict";
import type { DueWork } from "../ground/due-work";
import { readText, readWhole } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { notify } from "../ground/notifications";
import { cityRecords } from "../ground/records";
import { isManagement } from "../ground/rights";
import type { City } from "../ground/world";
import { businessDate } from "../workday/days";

const DAYS_OF_REMINDING = 5;
const HALF_A_MONTH = 15;
const REMINDED_AT = "10:00";
const MOST = 10_000_000;

const NO_RENT: OfficeRent = { enabled: false, day: null, amount: null, address: "", deposit: 0, revision: 0 };

export const rentOf = cityRecords("cities.rent", ({ seed }): OfficeRent => {
  if (!seed.points.length) return { ...NO_RENT };
  const amount = (25_000 + seed.index * 5000) * seed.moneyScale;
  return { enabled: true, day: 10 + seed.index, amount, address: "ТЦ «Маяк», 2 этаж", deposit: amount, revision: 1 };
});

/** Refuses what was typed over an older state, unless it is what is stored already. */
export function readRent(value: unknown, city: City, lastChange: Body): OfficeRent {
  const sent: Body = asRecord(value);
  const stored = rentOf(city);
  const wanted = {
    enabled: sent.enabled === true,
    day: sent.day == null ? null : readWhole(sent.day, "Число оплаты", 1, 31),
    amount: sent.amount == null ? null : readWhole(sent.amount, "Сумма аренды", 1, MOST),
    address: readText(sent.address, "Адрес офиса", 300).trim(),
    deposit: readWhole(sent.deposit ?? 0, "Залог", 0, MOST),
  };
  if (wanted.enabled && !(wanted.day && wanted.amount)) throw new Refusal(422, "Для напоминаний укажи число и сумму");
  const { revision, ...present } = stored;
  if (isCanonicallyEqual(wanted, present)) return stored;
  if (Number(sent.revision) !== revision) {
    throw conflict("Данные изменились в другой вкладке. Проверь поля и сохрани снова.", {
      current: stored,
      ...lastChange,
    });
  }
  return { ...wanted, revision: revision + 1 };
}

/** The next date on which rent is due. A month that is too short pays on its last day. */
function dueDate(today: string, day: number): string {
  for (let month = today.slice(0, 7), further = 0; ; further += 1) {
    const [year = 0, number = 0] = month.split("-").map(Number);
    const lastDay = new Date(Date.UTC(year, number, 0)).getUTCDate();
    const date = `${month}-${String(Math.min(day, lastDay)).padStart(2, "0")}`;
    if (date >= today || further) return date;
    month = addDaysIso(`${month}-${lastDay}`, 1).slice(0, 7);
  }
}

function remind(city: City): { date: string; amount: number } | undefined {
  const { enabled, day, amount } = rentOf(city);
  if (city.isArchived || !enabled || !day || !amount) return undefined;
  const today = businessDate(city);
  const date = dueDate(today, day);
  if (today < addDaysIso(date, -DAYS_OF_REMINDING)) return undefined;
  // Rent due on the 1st is paid in the last days of the month before, and the former month's may be late.
  const paidFrom = addDaysIso(date, -HALF_A_MONTH);
  // A rejected expense is not in the books, and a refund, such as a deposit's, pays for nothing. A day's place at a shooting point is
  // rent, too, but not the office's: so the reminders end with the whole sum.
  const payments = listedExpenses(city).filter(
    ({ category, approval, amount: paid, date: paidOn }) =>
      categoryIdOf(city.world, category) === RENT_CATEGORY && approval !== "rejected" && paid > 0 && paidOn >= paidFrom,
  );
  return sumOf(payments, (payment) => payment.amount) < amount ? { date, amount } : undefined;
}

export const rentReminders: DueWork = {
  name: "office rent",
  everyMs: 10 * 60_000,
  run(author) {
    for (const city of author.world.cities) {
      const due = cityWallClock(city.timezone, new Date(author.world.now())).time >= REMINDED_AT && remind(city);
      if (!due) continue;
      notify(author, {
        kind: "office_rent",
        values: {
          sum: formatAmount(due.amount, city.currencyCode, city.locale),
          date: due.date.split("-").reverse().slice(0, 2).join("."),
        },
        city,
        route: "finance",
        audience: isManagement,
        key: `rent:${city.code}:${businessDate(city)}`,
      });
    }
  },
};
