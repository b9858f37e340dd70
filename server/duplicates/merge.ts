// What a merge would do, and doing it.
import type { MergeConflict, MergePreview } from "../../contracts/duplicates";
import { nameKey } from "../../lib/domain/checks";
import { sumOf } from "../../lib/domain/money";
import { everyFieldOf } from "../../lib/every-field";
import { sha256Of } from "../ground/bytes";
import type { Call } from "../ground/call";
import { removeWhere } from "../ground/records";
import type { Employee } from "../ground/world";
import { divideSharedPayouts } from "../payroll/namesakes";
import { followPerson } from "../shifts/bookings";
import { setAccess } from "../team/access";
import { aliasesOf } from "../team/aliases";
import { BELONGINGS, type Handover, handoverOf } from "../team/belongings";
import { baselineOf, type Card, employeeTrail } from "../team/cards";
import { bindTypedName } from "../team/names";
import { distinct, haveSeveralOwners, phoneOf, shareContacts } from "./groups";
import { gamificationPlan } from "./progress";

/** What the main card takes from a duplicate where it has none of its own, and what is decided otherwise. */
const [FILLED] = everyFieldOf<Employee>()([
  ["level", "phone", "telegram", "camera", "hiredAt", "birthDate", "docExpiry", "vkUserId", "photo"],
  ["id", "fullName", "status", "finishesIn"],
]);

function personConflicts(cards: readonly Card[], isOnePerson: boolean): MergeConflict[] {
  const conflicts = {
    verified_identity_conflict: haveSeveralOwners(cards),
    // Namesakes, until somebody says that they are one person.
    person_conflict: !isOnePerson && distinct(cards, phoneOf) > 1 && !shareContacts(cards),
    // Until one of them is moved to the other's city.
    global_person_conflict: distinct(cards, ({ city }) => city.code) > 1,
  };
  return Object.entries(conflicts).flatMap(([code, holds]) => (holds ? { code, table: "", rows: 0 } : []));
}

function rowsByTable(handovers: readonly Handover[], measure: "count" | "clashes") {
  return BELONGINGS.map((belonging) => ({
    table: belonging.table,
    rows: sumOf(handovers, (handover) => belonging[measure]?.(handover) ?? 0),
  })).filter(({ rows }) => rows > 0);
}

export function previewMerge(keep: Card, drops: readonly Card[], isOnePerson = false): MergePreview {
  const cards = [keep, ...drops];
  const handovers = drops.map(({ employee }) => handoverOf(keep.city.world, employee, keep.employee));
  // The duplicates meet each other on the main card too.
  const meetings = handovers.flatMap((one, place) =>
    cards.slice(0, place + 1).map(({ employee }) => ({ ...one, to: employee })),
  );
  const clashes = rowsByTable(meetings, "clashes").map((clash) => ({ code: "reference_unique_conflict", ...clash }));
  const conflicts = [...personConflicts(cards, isOnePerson), ...clashes];
  const references = rowsByTable(handovers, "count");
  const plan = gamificationPlan(keep.city, cards);
  const seen = {
    counts: { cards: cards.length, drops: drops.length, references: sumOf(references, ({ rows }) => rows) },
    references,
    conflicts,
    canMerge: !conflicts.length,
    requiresResolution: Boolean(plan),
    gamificationPlan: plan,
  };
  return { ...seen, previewToken: sha256Of(JSON.stringify([cards.map(baselineOf), seen])) };
}

export function mergeCards(call: Call, keep: Card, drops: readonly Card[]): void {
  const { world } = call;
  const main = keep.employee;
  for (const drop of drops) {
    const { city, employee } = drop;
    bindTypedName(city, employee.fullName);
    // A third person of the duplicate's name keeps the row that they shared.
    if (nameKey(employee.fullName) !== nameKey(main.fullName))
      for (const anywhere of world.cities) divideSharedPayouts(anywhere, employee.fullName);
    const handover = handoverOf(world, employee, main);
    const hadLeft = [main, employee].some(({ status }) => status === "fired");
    employeeTrail.changed(call, keep, { action: "employee.update" }, () => {
      for (const belonging of BELONGINGS) belonging.move?.(handover);
      for (const field of FILLED)
        if (!main[field] && employee[field]) Object.assign(main, { [field]: employee[field] });
      // Whoever was hired anew on a second card works here, if only as an intern. An access that their first leave has
      // closed stays closed.
      if (employee.status === "active" || (employee.status === "intern" && main.status !== "active"))
        main.status = employee.status;
      if (main.status !== "active" && main.status !== "intern") setAccess(keep, "closed");
    });
    // Whoever left on one card and works on the other is booked as before.
    if (hadLeft) followPerson(call, main.id, main.status === "fired" ? undefined : keep.city);
    employeeTrail.removed(call, drop, { action: "employee.merge", reason: `→ ${main.fullName} (${main.id})` });
    removeWhere(city.employees, (card) => card === employee);
    aliasesOf(world).set(employee.id, { card: employee, mainId: main.id });
  }
}
