// Who takes part in the chat, and who has which room. Rights are judged at every call, never stored: who loses a city
// loses its rooms at once.
import type { AccountRole } from "../../contracts/account-access";
import type { ChatActor } from "../../contracts/chat";
import { asText } from "../../lib/parse";
import type { Call } from "../ground/call";
import { Refusal } from "../ground/http";
import { chatActorIdOf } from "../ground/profile";
import { isManagement, isPhotographer, type Right, roleOf, seesCity } from "../ground/rights";
import type { Account, City, Employee, World } from "../ground/world";
import type { StoredRoom } from "./records";

/** Recruiters have no chat, nor do managers who have lost their last city. */
export const hasChat: Right = (account) => isPhotographer(account) || isManagement(account);

export interface Person {
  id: string;
  name: string;
  role: AccountRole;
  /** A photographer's, where they work. */
  city?: City;
  account?: Account;
  employee?: Employee;
  /** Still with the company and allowed into the chat. */
  isPresent: boolean;
}

type Directory = ReadonlyMap<string, Person>;

function directoryOf(world: World): Directory {
  const people = new Map<string, Person>();
  for (const city of world.cities) {
    for (const employee of city.employees) {
      const id = `e:${employee.id}`;
      const isPresent = employee.status !== "fired" && employee.status !== "candidate";
      people.set(id, { id, name: employee.fullName, role: "photographer", city, employee, isPresent });
    }
  }
  for (const account of world.accounts) {
    const id = chatActorIdOf(account);
    const card = people.get(id);
    const isPresent = !account.isClosed && hasChat(account) && (card?.isPresent ?? !account.employeeId);
    people.set(id, { id, name: account.fullName, ...card, role: roleOf(account), account, isPresent });
  }
  return people;
}

function worksIn({ account, city: own }: Person, city: City): boolean {
  return own ? own === city && (!account || seesCity(account, city)) : Boolean(account && seesCity(account, city));
}

export function hasRoom(person: Person, room: StoredRoom): boolean {
  if (!person.isPresent) return false;
  const isStaff = person.role !== "photographer";
  if (room.kind === "staff") return isStaff;
  if (room.city) return (isStaff || room.kind === "team") && worksIn(person, room.city);
  // Observers read the system rooms only.
  if (person.role === "observer" || !room.memberIds.includes(person.id)) return false;
  return room.kind === "group" || room.messages.length > 0 || room.openedBy.has(person.id);
}

/** Observers look on from outside, so they are nobody's addressee. */
export function membersOf(people: Directory, room: StoredRoom): Person[] {
  if (room.memberIds.length) return room.memberIds.flatMap((id) => people.get(id) ?? []);
  return [...people.values()].filter((person) => person.role !== "observer" && hasRoom(person, room));
}

/** Whoever shares a system room can be written to. */
export function knows(one: Person, other: Person): boolean {
  if (one.id === other.id || !other.isPresent || other.role === "observer") return false;
  if (one.role !== "photographer" && other.role !== "photographer") return true;
  const city = one.city ?? other.city;
  return Boolean(city && worksIn(one, city) && worksIn(other, city));
}

function photoVersion({ employee, account }: Person): string | number | undefined {
  return employee?.photo?.version ?? account?.avatar?.version;
}

export function actorView(person: Person): ChatActor {
  const { id, name, role, city, isPresent } = person;
  const version = photoVersion(person);
  return {
    id,
    name,
    role,
    ...(city && { cityTitle: city.title }),
    ...(version && { avatarUrl: `/api/team-chat/avatars/${encodeURIComponent(id)}?v=${version}` }),
    ...(!isPresent && { hasLeft: true }),
  };
}

/** Who asks, with everybody they may hear of. */
export interface Reader {
  world: World;
  me: Person;
  people: Directory;
}

export function refuse(status: 400 | 403 | 404 | 409 | 413, code: string, message: string): Refusal {
  return new Refusal(status, message, { code });
}

export function readerFor(world: World, actorId: string): Reader | undefined {
  const people = directoryOf(world);
  const me = people.get(actorId);
  return me && { world, me, people };
}

/** A page that was left open under another account must neither read nor write as this one. */
export function readerOf({ world, account, input }: Call): Reader {
  const reader = readerFor(world, chatActorIdOf(account));
  if (!reader) throw refuse(409, "actor_changed", "Аккаунт изменился");
  if (input.expectedActorId !== undefined && asText(input.expectedActorId) !== reader.me.id) {
    throw refuse(409, "actor_changed", "Аккаунт изменился");
  }
  return reader;
}
