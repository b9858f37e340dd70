// What managers and regional managers change beside the workday, as named facts.
import { sumOf } from "../../lib/domain/money";
import type { City, World } from "../../server/ground/world";
import { interviewsOf } from "../../server/hiring/records";
import { inventoryOf, stockOf } from "../../server/inventory/records";
import { everySlot } from "../../server/shifts/records";
import { notesOf } from "../../server/summary/notes";
import { tasksOf } from "../../server/tasks/records";
import { guardedChecksOf } from "../../server/workday/check-guard";
import { employeeIdOf, PHOTOGRAPHERS, placeFact, saidFact } from "./facts-people";
import type { Facts } from "./ledger";

export const bookingFact = (id: string, what: "time" | "status" | "phone", value: string): Facts => ({
  [`${what} of booking ${id}`]: value,
});

/** The cabinet of a photographer counts places by their time. */
export function movedFacts(world: World, id: string, time: string): Facts {
  const slot = world.cities.flatMap(everySlot).find((each) => each.id === id);
  const facts = bookingFact(id, "time", time);
  for (const login of PHOTOGRAPHERS)
    if (slot && slot.employeeId === employeeIdOf(world, login))
      Object.assign(
        facts,
        placeFact(world, login, slot.date, slot.time, false),
        placeFact(world, login, slot.date, time, true),
      );
  return facts;
}

export const metFact = (id: string, status: string): Facts => ({ [`status of interview ${id}`]: status });

export const noteFact = (city: string, date: string, text: string): Facts => ({ [`note of ${city}, ${date}`]: text });

export const countFact = (line: string, found: number): Facts => ({ [`counted in line ${line}`]: found });

const piecesIn = (city: City, name: string) =>
  sumOf(
    stockOf(city).filter((item) => item.name === name),
    ({ qty }) => qty,
  );

/** Of things that leave one city for another, both say so. */
export function piecesFact(world: World, name: string, changes: Record<string, number>): Facts {
  const cities = world.cities.filter(({ title }) => title in changes);
  return Object.fromEntries(
    cities.map((city) => [`${name} in ${city.title}`, piecesIn(city, name) + (changes[city.title] ?? 0)]),
  );
}

/** One that is approved becomes money. */
export function heldFact(world: World, key: string, decision: string): Facts {
  const held = world.cities.flatMap(guardedChecksOf).find(({ eventKey }) => eventKey === key);
  return { [`held check ${key}`]: decision, [`check of ${held?.amount}`]: decision === "approve" ? held?.amount : 0 };
}

export function factsOfOffice(world: World): Facts {
  const facts: Facts = {};
  for (const city of world.cities.slice(0, 3)) {
    for (const { id, time, status, phone } of everySlot(city))
      Object.assign(
        facts,
        bookingFact(id, "time", time),
        bookingFact(id, "status", status),
        bookingFact(id, "phone", phone),
      );
    for (const { id, status } of interviewsOf(city)) Object.assign(facts, metFact(id, status));
    for (const [date, text] of notesOf(city)) Object.assign(facts, noteFact(city.title, date, text));
    for (const { id, actual } of inventoryOf(city).revisions.flatMap(({ lines }) => lines))
      if (actual !== null) Object.assign(facts, countFact(String(id), actual));
    for (const { eventKey, decision } of guardedChecksOf(city))
      if (decision) facts[`held check ${eventKey}`] = decision.action;
  }
  for (const city of world.cities)
    for (const { name } of stockOf(city)) Object.assign(facts, piecesFact(world, name, { [city.title]: 0 }));
  for (const { comment } of tasksOf(world).flatMap(({ events }) => events))
    if (comment) for (const text of Object.keys(saidFact(comment))) facts[text] = Number(facts[text] ?? 0) + 1;
  return facts;
}
