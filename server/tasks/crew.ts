// Who may be given tasks: a few people of each seeded city, and everybody in a city that was founded since.
import type { TaskAssigneeTarget } from "../../contracts/tasks";
import { asText } from "../../lib/parse";
import type { Call } from "../ground/call";
import { Refusal } from "../ground/http";
import { worldRecords } from "../ground/records";
import { visibleCities } from "../ground/rights";
import type { City } from "../ground/world";

const PHOTOGRAPHER = "Фотограф";
/** By their places in the seeded team. */
const SEEDED_ROLES = { 0: "Старший фотограф", 1: "Лидер города", 2: "Наставник", 4: PHOTOGRAPHER };

/** Roles by the employee's id. They stay with a person who moves. */
export const crewRoles = worldRecords("tasks.crewRoles", ({ cities }) => {
  const named = cities.flatMap(({ seed }) =>
    Object.entries(SEEDED_ROLES).map(([place, role]) => [seed.team[Number(place)]?.id ?? "", role] as const),
  );
  return new Map(named);
});

export interface Target {
  city: City;
  employeeId: string;
  name: string;
  role: string;
}

export function crewIn(city: City): Target[] {
  const roles = crewRoles(city.world);
  const isFounded = !city.seed.points.length;
  return city.employees
    .filter(({ id, status }) => status === "active" && (isFounded || roles.has(id)))
    .map(({ id, fullName }) => ({ city, employeeId: id, name: fullName, role: roles.get(id) ?? PHOTOGRAPHER }));
}

export function crewFor({ world, account }: Call): Target[] {
  return visibleCities(world, account).flatMap(crewIn);
}

export function targetRow({ city, employeeId, name, role }: Target): TaskAssigneeTarget {
  return { id: employeeId, name, city: city.code, role };
}

/** A conflict and no missing right: the person was in the catalogue when they were picked. */
export function demandTarget(call: Call, id: unknown): Target {
  const target = crewFor(call).find(({ employeeId }) => employeeId === asText(id));
  if (target) return target;
  throw new Refusal(409, "Исполнители или их города изменились. Проверьте задачу", { code: "DESTINATION_CHANGED" });
}
