// The day's duels as the server tells them, and what follows from them for the one whose cabinet it is.
import type { CityDuel, DuelParticipant, PhotographerDuel } from "../../../contracts/arena";
import type { DuelShift, PortalDuelsReply } from "../../../contracts/portal-duels";
import type { Reply } from "../../../contracts/reply";
import { readCityDuel, readPhotographerDuel, stakeIn } from "../../../lib/domain/duel-records";
import { asNumber, asRecords, asText, firstText, isRecord } from "../../../lib/parse";

export const DUELS_PATH = "/api/my/duels";
export const CENTRE_FAILURE = "Не удалось загрузить зарубу";

export type Centre = PortalDuelsReply & Required<Pick<PortalDuelsReply, "otherChallenges">>;

/** What may be pressed. A command that waits on the device is not offered a second time. */
export interface Controls {
  mayChallenge: boolean;
  mayAnswer(duel: PhotographerDuel | CityDuel): boolean;
}

function parseShift(row: Record<string, unknown>): DuelShift {
  const status = asText(row.status).toLowerCase();
  const available = Boolean(row.available ?? row.eligible ?? status === "available");
  return {
    employeeId: firstText(row.employeeId, row.employee_id, row.id),
    name: firstText(row.name, row.full_name, row.employee) || "Фотограф",
    avatarUrl: firstText(row.avatarUrl, row.avatar_url, row.avatar),
    level: firstText(row.level, row.levelCode, row.level_code),
    location: firstText(row.location, row.locationName, row.location_name),
    startedAt: firstText(row.startedAt, row.started_at, row.start_time).slice(0, 5),
    revenue: asNumber(row.revenue),
    checkCount: asNumber(row.checkCount ?? row.check_count),
    avgCheck: asNumber(row.avgCheck ?? row.avg_check),
    available,
    busy: Boolean(row.busy ?? (!available && status === "busy")),
  };
}

/** Whose cabinet it is the server need not repeat. */
export function parseCentre(reply: Reply, self: { employeeId: string; city: string }): Centre {
  const { duel, todayShifts } = reply;
  const cityDuel = reply.cityDuel ?? reply.teamCityDuel ?? reply.city_duel;
  const own = isRecord(duel) ? readPhotographerDuel(duel) : null;
  const ofCities = isRecord(cityDuel) ? readCityDuel(cityDuel) : null;
  const employeeId = asText(reply.employeeId) || self.employeeId;
  // Whoever played in a duel that was called off is free again, also where the list does not say so yet.
  const freed = own?.status === "cancelled" && { available: true, busy: false };
  const shifts = asRecords(isRecord(todayShifts) ? todayShifts.items : (todayShifts ?? reply.items));
  const colleagues = shifts.map((row) => ({ ...parseShift(row), ...freed }));
  const free = colleagues.filter((shift) => shift.available && shift.employeeId !== employeeId);
  const stakeAmount = stakeIn(reply.preference) ?? stakeIn(reply) ?? own?.stakeAmount ?? 0;
  return {
    ...(reply as unknown as Centre),
    employeeId,
    city: asText(reply.city) || self.city,
    date: asText(reply.date),
    preference: { stakeAmount, stakeMinor: stakeAmount * 100 },
    duel: own?.status === "cancelled" ? null : own,
    cityDuel: ofCities?.status === "cancelled" ? null : ofCities,
    otherChallenges: asRecords(reply.otherChallenges).map(readPhotographerDuel),
    moderationDuels: asRecords(reply.moderationDuels).map(readPhotographerDuel),
    todayShifts: colleagues,
    eligibleOpponents: free.length ? free : asRecords(reply.eligibleOpponents).map(parseShift),
    offlineArenaDays: asRecords(reply.offlineArenaDays) as unknown as Centre["offlineArenaDays"],
  };
}

export function isLive(duel: PhotographerDuel | null): duel is PhotographerDuel {
  return duel?.status === "pending" || duel?.status === "active";
}

/** The own duel, or all challenges that wait for an answer. */
export function ownDuelsOf({ duel, otherChallenges }: Centre): PhotographerDuel[] {
  return duel ? [duel, ...otherChallenges] : [];
}

/** A challenge between them waits for its answer, and the server takes no second one. */
export function isAsked(centre: Centre, employeeId: string): boolean {
  return ownDuelsOf(centre).some(
    ({ status, participants }) =>
      status === "pending" && participants.some((person) => person.employeeId === employeeId),
  );
}

/** Until both have agreed a challenge binds nobody. */
export function isBound({ duel }: Centre): boolean {
  return duel !== null && duel.status !== "pending";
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

export function clockWindow(start: string, end: string): string {
  return start && end ? `${start}–${end}` : "";
}
