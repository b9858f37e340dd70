// What photographers, the recruiter and the owner change, as named facts.
import { bonusesOf } from "../../server/bonuses/records";
import { chatOf } from "../../server/chat/chat";
import { galleriesOf } from "../../server/galleries/store";
import { auditLog } from "../../server/ground/audit";
import type { City, World } from "../../server/ground/world";
import { interviewsOf, leadsOf } from "../../server/hiring/records";
import { TEST_NOW } from "../../server/in-process";
import { awardsOf } from "../../server/pay/awards";
import { powerbanksOf } from "../../server/portal/today/records";
import { everySlot } from "../../server/shifts/records";
import { tasksOf } from "../../server/tasks/records";
import { ANYTHING, type Facts } from "./ledger";

export const PHOTOGRAPHERS = ["photographer", "photographer2"];

export const employeeIdOf = ({ accounts }: World, login: string) =>
  accounts.find((account) => account.login === login)?.employeeId ?? "";

/** Nobody means the state in which a record begins. */
const changedFrom = (first: string, value: string) => (value === first ? 0 : value);

/** Of a power bank that nobody has pressed, whatever was read last stands. */
export const gearFact = (login: string, gear: { camera: string; powerbank?: boolean }): Facts => ({
  [`camera of ${login}`]: gear.camera,
  [`power bank of ${login}`]: gear.powerbank === undefined ? ANYTHING : Number(gear.powerbank),
});

export const markFact = (world: World, login: string, day: string, mark: string): Facts => ({
  [`mark of ${employeeIdOf(world, login)} on ${day}`]: changedFrom("", mark),
});

export const placeFact = (world: World, login: string, date: string, time: string, isAsked: boolean): Facts => ({
  [`place of ${employeeIdOf(world, login)} on ${date} at ${time}`]: Number(isAsked),
});

export const taskFact = (id: string, status: string): Facts => ({
  [`status of task ${id}`]: changedFrom("new", status),
});

export const saidFact = (text: string): Facts => ({ [`«${text}»`]: 1 });

export const leadFact = (id: string, what: "status" | "comment", value: string): Facts => ({
  [`${what} of lead ${id}`]: changedFrom(what === "status" ? "new" : "", value),
});

/** One that was booked on this day goes by its lead. */
const meetingOf = ({ id, leadId }: { id: string; leadId: string }) => `interview of ${leadId || id}`;

export const meetingFact = (world: World, id: string, time: string): Facts => {
  const meeting = world.cities.flatMap(interviewsOf).find((each) => each.id === id);
  // Nobody has confirmed the new time yet.
  return { [`time of the ${meetingOf(meeting ?? { id, leadId: "" })}`]: time, [`status of interview ${id}`]: ANYTHING };
};

export const bookingFacts = (leadId: string, time: string): Facts => ({
  [meetingOf({ id: "", leadId })]: 1,
  [`time of the ${meetingOf({ id: "", leadId })}`]: time,
  ...leadFact(leadId, "status", "scheduled"),
});

/** The sum belongs to it: with another one, an expense waits anew. */
export const decisionFact = (id: string, sum: number, decision: string): Facts => ({
  [`decision on expense ${id} of ${sum}`]: decision,
});

export const bonusFact = (id: string, decision: string): Facts => ({
  [`bonus ${id}`]: changedFrom("", decision),
  [`awards for bonus ${id}`]: Number(decision === "approved"),
});

function factsOfHiring(city: City, facts: Facts, count: (name: string) => void): void {
  for (const { id, status, comment } of leadsOf(city))
    Object.assign(facts, leadFact(id, "status", status), leadFact(id, "comment", comment));
  for (const meeting of interviewsOf(city)) {
    count(meetingOf(meeting));
    facts[`time of the ${meetingOf(meeting)}`] = meeting.time;
  }
}

export function factsOfPeople(world: World): Facts {
  const facts: Facts = {};
  const count = (name: string) => {
    facts[name] = Number(facts[name] ?? 0) + 1;
  };
  for (const login of PHOTOGRAPHERS) {
    const id = employeeIdOf(world, login);
    const camera = world.cities.flatMap(({ employees }) => employees).find((each) => each.id === id)?.camera ?? "";
    Object.assign(facts, gearFact(login, { camera, powerbank: powerbanksOf(world).has(id) }));
    for (const slot of world.cities.slice(0, 3).flatMap(everySlot))
      if (slot.employeeId === id) count(`place of ${id} on ${slot.date} at ${slot.time}`);
  }
  for (const { id, status } of tasksOf(world)) Object.assign(facts, taskFact(String(id), status));
  for (const { messages } of chatOf(world).rooms.values())
    for (const { body, createdAt, deletedAt } of messages) if (createdAt >= TEST_NOW && !deletedAt) count(`«${body}»`);
  for (const city of world.cities) {
    for (const { messages } of galleriesOf(city).flatMap(({ photos }) => photos))
      for (const { body } of messages) count(`«${body}»`);
    for (const { id, decision } of bonusesOf(city)) if (decision) facts[`bonus ${id}`] = decision.status;
    for (const { source } of awardsOf(city))
      if (source.startsWith("bonus:")) count(`awards for ${source.replace(":", " ")}`);
  }
  for (const city of world.cities.slice(0, 3)) factsOfHiring(city, facts, count);
  for (const { entity, entityId, action, target, after } of auditLog(world)) {
    if (entity === "availability") facts[`mark of ${target.employeeId} on ${target.businessDate}`] = after?.status || 0;
    if (action === "expense.approval")
      Object.assign(facts, decisionFact(entityId, Number(after?.amountMinor) / 100, String(after?.approval)));
  }
  return facts;
}
