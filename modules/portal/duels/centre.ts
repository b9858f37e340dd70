// The day's duels as the server tells them, and what follows from them for the one whose cabinet it is.
import type { CityDuel, DuelParticipant, PhotographerDuel } from "../../../contracts/arena";
import type { PortalDuelsReply } from "../../../contracts/portal-duels";
import type { Reply } from "../../../contracts/reply";
import { isRecord } from "../../../lib/parse";
import { fmtRub } from "../cabinet";

export const DUELS_PATH = "/api/my/duels";
export const CENTRE_FAILURE = "Не удалось загрузить зарубу";

export type Centre = PortalDuelsReply;

/** What may be pressed. A command that waits on the device is not offered a second time. */
export interface Controls {
  mayChallenge: boolean;
  mayAnswer(duel: PhotographerDuel | CityDuel): boolean;
}

function isCentre(reply: unknown): reply is Centre {
  if (!isRecord(reply) || typeof reply.date !== "string" || !isRecord(reply.preference)) return false;
  return [reply.todayShifts, reply.moderationDuels].every(Array.isArray);
}

export function parseCentre(reply: Reply): Centre {
  if (!isCentre(reply)) throw new Error(CENTRE_FAILURE);
  return reply;
}

export function isLive(duel: PhotographerDuel | null): duel is PhotographerDuel {
  return duel?.status === "pending" || duel?.status === "active";
}

export function approvalsOf({ moderationDuels, duel: own }: Centre): PhotographerDuel[] {
  return moderationDuels.filter(({ id, status, canApprove }) => canApprove && status === "pending" && id !== own?.id);
}

export interface Showdown {
  duel: PhotographerDuel;
  me: DuelParticipant;
  /** In a group, the winner, or else the strongest of the others. */
  other: DuelParticipant;
}

export function showdownOf({ duel, employeeId }: Pick<Centre, "duel" | "employeeId">): Showdown | undefined {
  if (!duel) return undefined;
  const me = duel.participants.find((person) => person.employeeId === employeeId) ?? duel.participants[0];
  const others = duel.participants.filter((person) => person !== me).sort((one, next) => next.revenue - one.revenue);
  const other = others.find((person) => person.employeeId === duel.winnerEmployeeId) ?? others[0];
  return me && other && { duel, me, other };
}

export function hasWon({ duel, me }: Showdown): boolean {
  return duel.winnerEmployeeId === me.employeeId;
}

export function awaitsOwnWord({ duel, me }: Showdown): boolean {
  return duel.status === "pending" && !me.confirmed;
}

/** The average that three more checks need to take the lead; for who leads, the better of the two averages. */
export function targetCheck(me: Pick<DuelParticipant, "revenue" | "averageCheck">, other: typeof me): number {
  const gap = me.revenue - other.revenue;
  if (gap > 0) return Math.max(1, me.averageCheck, other.averageCheck);
  return other.averageCheck + Math.ceil((1 - gap) / 3);
}

export function signedMoney(amount: number): string {
  return amount > 0 ? `+${fmtRub(amount)}` : fmtRub(amount);
}

export function clockWindow(start: string, end: string): string {
  return start && end ? `${start}–${end}` : "";
}
