// Who has taken how much on a day.
import type { MyDayTeam, MyDayTeamRow } from "../../contracts/home";
import { sumOf } from "../../lib/domain/money";
import { personKey, personNamed } from "../pay/day-people";
import { hasStarted } from "../portal/today/shift";
import { businessDate } from "../workday/days";
import { liveShifts, type Shift } from "../workday/records";
import type { CityDay, NetworkDay } from "./city-day";

const SHORT_LIST = 3;

/** Whoever is only expected today is not at work yet, and so not the last of the list either. */
function startedShifts({ city, day, date }: CityDay): Shift[] {
  return liveShifts(day).filter((shift) => date < businessDate(city) || hasStarted(day, shift));
}

/** A person with two shifts is one row, at the level of the first. A row without a name is nobody yet. */
function peopleOf(cityDay: CityDay): MyDayTeamRow[] {
  const { city } = cityDay;
  const people = new Map<string, { employeeId: string; name: string; shifts: Shift[] }>();
  for (const shift of startedShifts(cityDay)) {
    const person = personNamed(city, shift.fields.employee_id, shift.fields.employee_name);
    if (!person.name) continue;
    const known = people.get(personKey(person)) ?? { ...person, shifts: [] };
    known.shifts.push(shift);
    people.set(personKey(person), known);
  }
  return [...people.values()].map(({ employeeId, name, shifts }) => {
    const revenue = sumOf(shifts, ({ fields }) => fields.revenue);
    return {
      employee: name,
      employee_id: employeeId || null,
      avatarVersion: city.employees.find(({ id }) => id === employeeId)?.photo?.version ?? 0,
      city: city.code,
      currencyCode: city.currencyCode,
      revenue,
      exits: shifts.length,
      avgPerExit: Math.round(revenue / shifts.length),
      levelCode: shifts[0]?.fields.level_code ?? "",
    };
  });
}

export function teamOf({ days, currencyCode }: NetworkDay): MyDayTeam {
  const people = days
    .flatMap(peopleOf)
    .sort((a, b) => b.revenue - a.revenue || a.employee.localeCompare(b.employee, "ru"));
  const inCurrency = (code: string) => people.filter((row) => row.currencyCode === code);
  const currencies = new Set(days.map(({ city }) => city.currencyCode));
  const counted = inCurrency(currencyCode);
  const mean = sumOf(counted, (row) => row.avgPerExit) / counted.length;
  const top = counted.slice(0, SHORT_LIST).filter(({ revenue }) => revenue > 0);
  const belowMean = counted.filter((row) => row.avgPerExit < mean && !top.includes(row));
  return {
    onShiftToday: people.length,
    ranked: [...currencies].flatMap(inCurrency),
    top,
    lagging: belowMean.slice(-SHORT_LIST).reverse(),
  };
}
