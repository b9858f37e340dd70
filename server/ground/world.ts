// What all domains share. Their own records hang on it through `records.ts`, so this file imports none of them.

import type { AccountRole } from "../../contracts/account-access";
import type { RegionalRole } from "../../contracts/network-today";
import type { SignedInProfile } from "../../contracts/profile";
import type { SalaryRates } from "../../contracts/salary";
import type { EmployeeStatus } from "../../contracts/team";
import { cityDateIso } from "../../lib/domain/dates";
import type { Upload } from "./files";
import type { PasswordHash } from "./passwords";

export type Rights = Pick<
  SignedInProfile,
  | "access_role"
  | "hiring_only"
  | "is_admin"
  | "is_owner"
  | "can_approve"
  | "can_view_all"
  | "can_manage_users"
  | "can_view_regional"
  | "can_view_audit"
  | "read_only_admin"
  | "mustChangePassword"
>;

export interface Account {
  id: number;
  /** 32 hexadecimal digits. */
  accountId: string;
  login: string;
  /** A promise, because the seed cannot wait for the hashing. */
  password: Promise<PasswordHash>;
  fullName: string;
  role: "admin" | "manager" | "employee";
  rights: Rights;
  /** The role in which the person was given the right to approve. Whoever loses that role and gets it back may approve again. */
  approvesAs?: AccountRole;
  /** City codes. An account with `can_view_all` sees every city, whatever stands here. */
  cities: string[];
  /** Raised by every change of the role or the cities. */
  accessRevision?: number;
  /** Raised by every change of the password. */
  passwordRevision?: number;
  employeeId?: string;
  /** Nobody signs in to it, with whatever password or key. */
  isClosed?: boolean;
  prefs: Record<string, string>;
  avatar?: { dataUrl: string; version: string };
  /** How colleagues reach somebody who has no card in a team. */
  contacts?: { phone: string; telegram: string; email: string };
}

export interface Session {
  /** May be shown in a list of devices. */
  id: string;
  /** Of the cookie, which only the device has. */
  tokenDigest: string;
  account: Account;
  /** The sign-ins of one browser share it. It never leaves the server. */
  device: string;
  createdAt: number;
  lastSeenAt: number;
  userAgent: string;
  address: string;
  revoked: boolean;
}

/** An account, or with the id 0 somebody without one: the system, a photographer who only writes to a bot. */
export interface Actor {
  id: number;
  fullName: string;
  login?: string;
}

/** Who changes something, and through what: "crm", "telegram", "system". Every call is one. */
export interface Author {
  world: World;
  account: Actor;
  source: string;
  /** The picture that belongs to the reason of a change. */
  proof?: Upload;
}

export interface Employee {
  id: string;
  fullName: string;
  /** The level's Latin code; empty for none. */
  level: string;
  phone: string;
  telegram: string;
  camera: string;
  status: EmployeeStatus;
  /** "YYYY-MM-DD", or empty. */
  hiredAt: string;
  birthDate: string;
  /** When the person's identity or work document runs out. */
  docExpiry: string;
  vkUserId?: number;
  /** The code of the city where the shift runs in the middle of which they were moved. */
  finishesIn?: string;
  photo?: { type: string; content: Uint8Array<ArrayBuffer>; version: number };
}

/** The fields that a card may leave empty: also those that are younger than a card which the disk has kept. */
export const BLANK_CARD = {
  telegram: "",
  camera: "",
  hiredAt: "",
  birthDate: "",
  docExpiry: "",
} satisfies Omit<Employee, "id" | "fullName" | "level" | "phone" | "status" | "vkUserId" | "finishesIn" | "photo">;

/** What a city's records are made from when they are first asked for. */
export interface CitySeed {
  /** The city's place in the network; the default city has 0. */
  index: number;
  /** The business date and the city's time at the server's start. */
  today: string;
  time: string;
  historyDays: number;
  shiftsPerDay: readonly [least: number, most: number];
  /** How the takings go against the shifts' plans, where a city does better or worse than the default one. */
  fortune?: number;
  /** Units of the city's currency for one rouble. */
  moneyScale: number;
  /** The city as it was at the start. History is made from these, so that it never moves with a later change. */
  team: readonly Employee[];
  /** A duplicate of the team's first person, on which some of their days were recorded. */
  secondCard?: Employee;
  /** None in a city that was founded later: no seed fills it. */
  points: readonly string[];
  terms: Terms;
}

/** What a day is paid by. */
export interface Terms {
  shares: City["shares"];
  salaryRates: SalaryRates;
  /** Who gets the administrator's share. Absent while nobody leads the city. */
  leader?: Actor;
  /** Who gets the regional shares. */
  holders?: Record<RegionalRole, KeptHolder>;
}

/** Whom the city's settings named then. The account is absent when nobody had signed in under that name yet. */
export interface KeptHolder {
  username: string;
  accountId?: number;
}

export interface City {
  world: World;
  id: string;
  code: string;
  title: string;
  timezone: string;
  countryCode: string;
  currencyCode: string;
  locale: string;
  /** Fractions of the net. An administrator's share of 0 means the usual one; the others' 0 means nobody. */
  shares: { admin: number; regional: number; regionalDirector: number };
  regionalTelegram: string;
  regionalDirectorTelegram: string;
  employees: Employee[];
  salaryRates: SalaryRates;
  seed: CitySeed;
  /** The network's cursor at this city's last change. */
  cursor: number;
  /** Takes no writes and is offered nowhere; its past stays in the network's months. */
  isArchived?: boolean;
}

/** Everything the server knows. It lives in memory; `server/node/kept/` stores it on the disk. */
export interface World {
  /** Milliseconds; the only clock that the server reads. */
  now(): number;
  /** The moment around which the seeds are laid. */
  startedAt: number;
  /** Differs from one world to the next, so that their cursors are never compared. */
  epoch: string;
  cities: City[];
  accounts: Account[];
  /** Ended ones stay: the list is the history of sign-ins too. */
  sessions: Session[];
  lastId: number;
  /** Raised by every change of business data in any city. */
  cursor: number;
  /** How many writes people have meant and made, the demo's own included. */
  intents: number;
  /** Its data are on the disk, and there after a restart. */
  isKept?: boolean;
  /** Of the paid city map. It is public, and empty where the deployment has none. */
  mapKey: string;
  /** How a message reaches a browser's push service: `fetch`, or a test's own. Absent where no pushes are sent. */
  push?: (request: Request) => Promise<Response>;
  /** A test's own: takes down a record before a change, and afterwards throws if it was changed all the same. */
  watchRecord?: (record: unknown, unlogged: readonly string[]) => () => void;
  /** A test's own: throws at a logged field that the history has no word for. */
  watchFields?: (fields: readonly string[]) => void;
  /** A file of the built client, by its address. Absent where this server hands out none. */
  siteFile?: (path: string) => Promise<Response | undefined>;
}

/** Also of somebody who has moved to another city: their shifts, plans and checks of before stay in this one. */
export function cardOfPerson({ employees, world }: City, id: string): Employee | undefined {
  const isTheirs = (card: Employee) => card.id === id;
  return id ? (employees.find(isTheirs) ?? world.cities.flatMap((city) => city.employees).find(isTheirs)) : undefined;
}

export function timestamp(ms: number): string {
  return new Date(ms).toISOString();
}

/** "YYYY-MM-DD HH:MM:SS" in UTC, as the books write their times. */
export function utcTime(ms: number): string {
  return timestamp(ms).slice(0, 19).replace("T", " ");
}

/** What the calendar on the city's wall shows. The business date runs until 08:00 of the next morning. */
export function calendarDateOf({ world, timezone }: City): string {
  return cityDateIso(timezone, new Date(world.now()));
}
