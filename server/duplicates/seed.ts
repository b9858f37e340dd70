// The second city's duplicates: a pair that can be merged, one that cannot, and a twin of another city's card.
import { BLANK_CARD, type City, type CitySeed, type Employee } from "../ground/world";
import { daysBack } from "../seed/history";
import type { Day } from "../workday/records";

/** Before the arena's seeded seasons, whose duels name the first card. */
const ON_SECOND_CARD = { fromDaysBack: 80, toDaysBack: 62 };
const TWIN_PLACE = 10;

/** Somebody typed the surname first. */
export function secondCardOf(cityId: string, [first]: readonly Employee[]): Employee | undefined {
  return (
    first && { ...first, ...BLANK_CARD, id: `${cityId}91`, fullName: first.fullName.split(" ").reverse().join(" ") }
  );
}

export function withDuplicates({ secondCard }: CitySeed, cards: Employee[], home: City | undefined): Employee[] {
  const [sharer, twin] = [cards[1], home?.employees[TWIN_PLACE]];
  if (!secondCard || !sharer || !twin) return cards;
  const further = (step: number, { fullName, phone }: Pick<Employee, "fullName" | "phone">): Employee => {
    return { ...BLANK_CARD, id: String(Number(secondCard.id) + step), fullName, phone, level: "N", status: "paused" };
  };
  // One phone, but each has confirmed a VK account of their own.
  sharer.vkUserId = 550_000_001;
  const relative = { ...further(1, { fullName: "Лев Корнеев", phone: sharer.phone }), vkUserId: 550_000_002 };
  return [...cards, { ...secondCard }, relative, further(2, twin)];
}

export function recordOnSecondCard({ city, date, shifts, checks }: Day): void {
  const { secondCard, team } = city.seed;
  const back = daysBack(city, date);
  if (!secondCard || back > ON_SECOND_CARD.fromDaysBack || back < ON_SECOND_CARD.toDaysBack) return;
  const { id, fullName } = secondCard;
  for (const { fields } of shifts) {
    if (fields.employee_id === team[0]?.id) Object.assign(fields, { employee_id: id, employee_name: fullName });
  }
  for (const check of checks) {
    if (check.employeeId === team[0]?.id) Object.assign(check, { employeeId: id, employeeName: fullName });
  }
}
