// What a past day has beside its takings: first days, bonuses, its report, and the marks of its payments.
import { type Booked, bookedOf } from "../../expenses/records";
import { seedExpensesOfDate } from "../../expenses/seed";
import type { City } from "../../ground/world";
import { postingsOf } from "../../penalties/records";
import { seededPenalties } from "../../penalties/seed";
import { seededFile } from "../../seed/files";
import { daysBack, firstDayOf, isLeftOpen } from "../../seed/history";
import { randomFor } from "../../seed/random";
import { financeOf } from "../finance";
import type { Day } from "../records";

const ISSUES = ["", "", "", "", "", "", "Дождь после обеда, мало людей", "На точке закончилась бумага для печати"];
const TRAINER_LEVELS = ["SH", "SSH", "PRO"];

/** The last days' money has not been sent yet. */
export const UNSENT_DAYS = 2;
/** In the default city the takings of this day were raised after its transfer had been marked. */
const CORRECTED = { daysBack: 6, transferGrewBy: 420 };
/** In the second city the same happened to a payout to the regional manager. */
const OUTDATED_PAYOUT = { daysBack: 5, grewBy: 150 };
const DAYS_WITH_RECEIPTS = 45;

export function addPay({ city, date, shifts }: Day): void {
  const random = randomFor(`${city.code} ${date} pay`);
  const trainers = shifts.map(({ fields }) => fields).filter(({ level_code }) => TRAINER_LEVELS.includes(level_code));
  for (const { fields } of shifts) {
    if (fields.revenue > fields.plan * 1.15 && random.chance(0.4)) fields.bonus = 500 * city.seed.moneyScale;
    const person = city.seed.team.find(({ id }) => id === fields.employee_id);
    if (person && firstDayOf(city.seed, person) === date) fields.level_code = "P";
    if (fields.level_code !== "P") continue;
    if (trainers.length && random.chance(0.9)) {
      const trainer = random.pick(trainers);
      fields.trainee_name = trainer.employee_name;
      fields.trainee_employee_id = trainer.employee_id;
    }
    const referrer = random.pick(city.seed.team.filter((each) => each.status === "active" && each !== person));
    fields.referral_enabled = true;
    fields.referrer_employee_id = referrer.id;
  }
}

/** What seeded marks are made by: an expense that is entered later must find them as they were, and outdate them. */
export function bookedBySeed(city: City, date: string): Booked {
  const penalties = postingsOf(seededPenalties(city)).filter((posting) => posting.date === date);
  return bookedOf(seedExpensesOfDate(city, date), penalties);
}

export function closeSeededDay(day: Day): void {
  const { city, date, payments } = day;
  if (isLeftOpen(city, date)) return;
  day.closedWith = city.seed.terms;
  day.wasClosed = true;
  const money = financeOf(day, bookedBySeed(city, date));
  const random = randomFor(`${city.code} ${date} report`);
  const shots_count = Math.round(money.baseSum / city.seed.moneyScale / 750) + random.between(5, 30);
  const photos_count = shots_count * random.between(4, 7);
  day.report = { cash: money.sum, shots_count, photos_count, issues: random.pick(ISSUES) };

  const back = daysBack(city, date);
  if (back <= UNSENT_DAYS) return;
  const isCorrected = city.seed.index === 0 && back === CORRECTED.daysBack;
  if (money.transfer > 0)
    payments.shipment.markedAmount = money.transfer - (isCorrected ? CORRECTED.transferGrewBy : 0);
  const hasGrown = city.seed.index === 1 && back === OUTDATED_PAYOUT.daysBack;
  if (money.regionalShare)
    payments.regional.markedAmount = money.regionalShare - (hasGrown ? OUTDATED_PAYOUT.grewBy : 0);
  if (money.regionalDirectorShare) payments.director.markedAmount = money.regionalDirectorShare;
  if (back > DAYS_WITH_RECEIPTS || money.transfer <= 0) return;
  if (back % 4 === 3) payments.shipment.receipts.push(seededFile("picture", 1, "Перевод", date));
  if (back % 8 === 7) payments.shipment.receipts.push(seededFile("pdf", 2, "Квитанция", date));
  if (back % 6 === 4 && money.regionalShare) payments.regional.receipts.push(seededFile("picture", 3, "Выплата", date));
}
