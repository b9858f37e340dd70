// A duel as it is stored, and what follows from the record alone.
import type { DuelBaseline, DuelConditions, DuelKind, DuelStatus, PracticeStatus } from "../../contracts/arena";
import type { City } from "../ground/world";

/** What a side has done, in whole units. */
export interface Standing {
  revenue: number;
  checkCount: number;
  voidedCount: number;
  outsideWindowCount: number;
  /** By how much the cards' takings differ from their checks. */
  besideChecks: number;
  addonRevenue: number;
  exits: number;
  /** The day's pay that the stake comes out of. */
  salary: number;
}

/** A photographer, or a city with its leader. */
export interface Side {
  /** The employee's id or the city's code. */
  key: string;
  name: string;
  city: City;
  date: string;
  leader?: { id: number; fullName: string };
  confirmed: boolean;
  /** Absent until it is fixed. */
  stake?: number;
  /** Who was on shift when a city's window began: nobody who is added later counts for it. */
  roster?: readonly string[];
  /** Set at the end and never again: later checks and reopened days leave it alone. */
  final?: Standing;
}

export interface TimeWindow {
  from: number;
  /** The first moment that no longer counts. */
  to: number;
}

export interface Duel {
  id: string;
  kind: DuelKind;
  status: DuelStatus;
  conditions: DuelConditions;
  sides: [Side, ...Side[]];
  crossCity: boolean;
  /** The account; 0 for a photographer without one. */
  createdBy: number;
  /** A photographer's own challenge, not a manager's order. */
  isChallenge: boolean;
  createdAt: number;
  startedAt?: number;
  window?: TimeWindow;
  /** When the score was frozen. An active duel that has it is a tie. */
  endedAt?: number;
  /** When it was settled or called off. */
  decidedAt?: number;
  winnerKey?: string;
  cancelReason?: string;
  rematchOf?: string;
}

/** Thirty minutes for the larger number of checks, without money. */
export interface Practice {
  id: string;
  city: City;
  date: string;
  status: PracticeStatus;
  /** The one who invited comes first. A score is stored at the finish. */
  players: [Player, Player];
  createdAt: number;
  window?: TimeWindow;
  revision: number;
}

export interface Player {
  employeeId: string;
  name: string;
  score?: number;
}

export function isOfCities({ kind }: Duel): boolean {
  return kind.startsWith("city");
}

export function isGroup({ kind }: Duel): boolean {
  return kind.endsWith("group");
}

export function isLive({ status }: Duel): boolean {
  return status === "pending" || status === "active";
}

export function isRunning(duel: Duel): boolean {
  return duel.status === "active" && duel.endedAt === undefined;
}

export function isTied(duel: Duel): boolean {
  return duel.status === "active" && duel.endedAt !== undefined;
}

export function citiesOf({ sides }: Duel): City[] {
  return [...new Set(sides.map(({ city }) => city))];
}

export function currencyOf({ sides }: Duel): string {
  return sides[0].city.currencyCode;
}

export function isPlayedOn({ sides }: Duel, city: City, date: string): boolean {
  return sides.some((side) => side.city === city && side.date === date);
}

export function namesIn({ sides }: Duel): string {
  return sides.map(({ name }) => name).join(" · ");
}

/** Holds neither scores nor confirmations: a check or another side's "yes" must not outdate a waiting command. */
export function duelBaseline(duel: Duel): DuelBaseline {
  const days = new Map(duel.sides.map(({ city, date }) => [city.code, { city: city.code, businessDate: date }]));
  const { kind, id: duelId, status } = duel;
  return { schema: 1, kind, duelId, status, awaitsDecision: isTied(duel), days: [...days.values()] };
}
