import type { GamifConfig } from "../../contracts/gamif-config";
import type { SignedInProfile } from "../../contracts/profile";
import type { SalaryRates } from "../../contracts/salary";
import type { Passkey } from "../passkeys";
import type { Heartbeat } from "../presence/routes";
import type { GuardedCheck } from "../workday/check-guard";
import type { Delivery } from "../workday/delivery-inbox";
import type { Day, Product } from "../workday/records";
import type { StoredReply } from "./idempotency";
import type { PasswordHash } from "./passwords";
import type { Session } from "./sessions";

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
  /** City codes. An account with `can_view_all` sees every city, whatever stands here. */
  cities: string[];
  /** Raised by every change of the role or the cities. */
  accessRevision?: number;
  employeeId?: string;
  prefs: Record<string, string>;
  avatar?: { dataUrl: string; version: string };
  heartbeat?: Heartbeat;
}

export interface Employee {
  id: string;
  fullName: string;
  /** The level's Latin code. */
  level: string;
  phone: string;
  telegram: string;
  camera: string;
  status: "active" | "fired";
}

export interface Task {
  title: string;
  assignee: string;
  dueDate: string;
}

/** What a city's days are made from when they are first opened. */
export interface CitySeed {
  /** The business date and the city's time at the server's start. */
  today: string;
  time: string;
  historyDays: number;
  shiftsPerDay: readonly [least: number, most: number];
  /** Units of the city's currency for one rouble. */
  moneyScale: number;
}

export interface City {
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
  points: string[];
  salaryRates: SalaryRates;
  /** Add-on sales are off where there are none. */
  products: Product[];
  seed: CitySeed;
  /** Only those opened so far: ask `dayOf`. */
  days: Map<string, Day>;
  deliveries: Delivery[];
  guardedChecks: GuardedCheck[];
  tasks: Task[];
  hiring: { newLeads: number; interviewDates: string[] };
  /** The network's cursor at this city's last change. */
  cursor: number;
}

/** Everything the server knows. It lives in memory and ends with the process. */
export interface World {
  /** Milliseconds; the only clock that the server reads. */
  now(): number;
  cities: City[];
  accounts: Account[];
  /** Ended ones stay: the list is the history of sign-ins too. */
  sessions: Session[];
  passkeys: Passkey[];
  gamification: GamifConfig;
  storedReplies: Map<string, StoredReply>;
  /** Raised by every change of business data in any city. */
  cursor: number;
}

export function timestamp(ms: number): string {
  return new Date(ms).toISOString();
}
