// The gaps in a period's shifts that make a rating less exact.
import type { QualityItem } from "../../contracts/rating";
import type { Period } from "../../lib/domain/calendar";
import type { City } from "../ground/world";
import { totalsByPerson } from "../pay/people";
import { activeFormula } from "./formula";
import { isPlanned, isTimed, shiftsWhere } from "./photographer";

export function qualityItems(city: City, period: Period): QualityItem[] {
  const { publicShifts } = activeFormula(city.world).minimums;
  return totalsByPerson(city, period).flatMap(({ employeeId, name, shifts, days }) => {
    // Whole days are subtracted, not single shifts: if a day of two shifts has takings without
    // times, both shifts count as untimed.
    const untimed = shifts - shiftsWhere(days, isTimed);
    const unplanned = shifts - shiftsWhere(days, isPlanned);
    const issues = [
      !employeeId && "Смены не привязаны к карточке сотрудника",
      shifts < publicShifts && `Закрытых смен: ${shifts} из ${publicShifts} нужных`,
      unplanned > 0 && `Смен без плана: ${unplanned}`,
      untimed > 0 && `Смен без начала или конца: ${untimed}`,
    ].filter((issue) => issue !== false);
    // An empty array makes flatMap drop the person, so only those who have shifts and at least one
    // issue are listed.
    return shifts > 0 && issues.length > 0 ? { name, city: city.title, issues } : [];
  });
}
