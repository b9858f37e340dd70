// The city's target: the team's part and that of the first days. Their sum is the workday's plan.
import { readWhole } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import type { Author } from "../ground/world";
import { demandMoneyUnlocked } from "../summary/money-guard";
import { money } from "../workday/days";
import { businessDayTrail, type LoggedDay } from "../workday/trails";
import type { Plan, PlannedDay } from "./records";
import { calculationOf } from "./summary";

/**
 * In minor units, so 100 million whole ones.
 */
const MAX_MINOR = 10_000_000_000;

export function readMinor(value: unknown, label: string): number {
  return readWhole(value, label, 0, MAX_MINOR);
}

/**
 * A count without an amount passes, and so do two zeros. An amount of 5000 for 0 people is
 * refused.
 */
function readFirstDay(count: unknown, amount: unknown) {
  const firstDay = { count: readWhole(count, "Количество ПД", 0, 999), amountMinor: readMinor(amount, "План ПД") };
  if (firstDay.count || !firstDay.amountMinor) return firstDay;
  throw new Refusal(422, "Укажите число ПД: для ненулевого плана нужен хотя бы один человек");
}

/**
 * Checks at once and writes only when the returned function is called, so a refusal leaves plan
 * and day as they were.
 */
export function setTarget(
  author: Author,
  { city, plan, day }: PlannedDay,
  totalMinor: number,
  firstDay: Plan["firstDay"],
) {
  // Callers may pass a sum: two parts of 6 billion are each within the limit, but together they
  // are not.
  readMinor(totalMinor, "План города");
  if (totalMinor < (firstDay?.amountMinor ?? 0)) throw new Refusal(422, "План города не может быть меньше плана ПД");
  demandMoneyUnlocked(city, day.date);
  return () => {
    // Holds the split from before the change, so that the trail has the old state to compare with.
    // It is replaced inside the callback below.
    const logged: LoggedDay = { day, firstDay: plan.firstDay };
    plan.firstDay = firstDay;
    // With the same total just the split has changed. It is kept, but the workday's plan is
    // neither written nor logged.
    if (day.managedPlanMinor === totalMinor) return;
    // The workday holds whole units: 150050 becomes 1501, while the exact amount stays in
    // `managedPlanMinor`.
    const whole = Math.round(totalMinor / 100);
    const summary = whole === day.plan ? undefined : `план дня ${money(day, day.plan)} → ${money(day, whole)}`;
    businessDayTrail.changed(author, logged, { action: "work_day.plan_edit", summary }, () => {
      logged.firstDay = firstDay;
      day.managedPlanMinor = totalMinor;
      day.plan = whole;
      day.planRevision = day.revision;
    });
  };
}

function calculateFromRoster(planned: PlannedDay, payload: Body, author: Author) {
  const { autoMinor, pd } = calculationOf(planned);
  // The sums come from people in the roster, so anybody expected but not named would be left
  // without a target. With 3 expected and 2 named it refuses.
  if (payload.pdCount !== pd.namedCount) {
    throw new Refusal(422, "Для ожидаемых ПД задайте суммы вручную или добавьте людей в состав. Пересчёт не выполнен.");
  }
  // `autoMinor` already includes the first-day rows; their part is cut out of it, not added.
  return setTarget(author, planned, autoMinor, { count: pd.namedCount, amountMinor: pd.personalMinor });
}

export function setPlanComponents(planned: PlannedDay, payload: Body, author: Author) {
  if (payload.mode === "calculate") return calculateFromRoster(planned, payload, author);
  const firstDay = readFirstDay(payload.pdCount, payload.pdAmountMinor);
  const teamMinor = readMinor(payload.teamAmountMinor, "План команды");
  return setTarget(author, planned, teamMinor + firstDay.amountMinor, firstDay);
}

/** The whole target; the first days keep their part of it. */
export function setCityPlan(planned: PlannedDay, payload: Body, author: Author) {
  return setTarget(author, planned, readMinor(payload.amountMinor, "План города"), planned.plan.firstDay);
}

/** The first days' part; the team keeps its own. */
export function setFirstDayPlan(planned: PlannedDay, payload: Body, author: Author) {
  const firstDay = readFirstDay(payload.count, payload.amountMinor);
  // The team's part is read before anything is written. With 70000 for the team and a new 50000
  // for first days, the whole becomes 120000.
  return setTarget(author, planned, calculationOf(planned).team.amountMinor + firstDay.amountMinor, firstDay);
}
