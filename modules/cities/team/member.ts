// Somebody in the chats of a city, as the three editors hold them.
import type { CityPerson, CityTeamItem, TelegramRole, VkRole } from "../../../contracts/cities";
import { PROTECTED_PRINCIPAL } from "../../../lib/settings";

/** A new city's team, that of a city, and the one that every city has. */
export type TeamKind = "create" | "passport" | "template";

export interface TeamMember extends CityTeamItem {
  fullName: string;
  avatar: string;
  cities: readonly string[];
  vkConflict: boolean;
  /** In every city, by the template. */
  isPermanent: boolean;
  /** The text in the VK field. */
  vkValue: string;
  isCheckingVk: boolean;
}

export const TELEGRAM_ROLES: Readonly<Record<TelegramRole, string>> = {
  none: "Не добавлять",
  member: "Участник",
  moderator: "Модератор",
  full_admin: "Полный администратор",
};

export const VK_ROLES: Readonly<Record<VkRole, string>> = {
  none: "Не добавлять",
  member: "Участник",
  admin: "Администратор",
};

const withoutAt = (name = "") => name.trim().replace(/^@+/, "");

export const isPrincipal = ({ tgId }: Pick<CityTeamItem, "tgId">) => tgId === PROTECTED_PRINCIPAL.tgId;

/** What the VK field reads once its profile is confirmed. */
export function confirmedVk({ vkUsername, vkId }: Pick<CityTeamItem, "vkUsername" | "vkId">): string {
  return vkUsername ? `@${vkUsername}` : vkId && `id${vkId}`;
}

export function isVkEdited(member: TeamMember): boolean {
  const typed = member.vkValue.trim().toLowerCase();
  return typed !== "" && typed !== confirmedVk(member).toLowerCase();
}

export function memberOf(person: Partial<CityPerson & CityTeamItem>, isPermanent: boolean): TeamMember {
  const tgId = String(person.tgId ?? "").trim();
  const username = withoutAt(person.username);
  const member = {
    tgId,
    username,
    fullName: person.fullName?.trim() || username || tgId,
    avatar: person.avatar ?? "",
    cities: person.cities ?? [],
    adminRole: person.adminRole ?? (isPermanent ? "member" : "none"),
    workRole: person.workRole ?? "member",
    vkRole: person.vkRole ?? "none",
    vkId: person.vkId?.trim() ?? "",
    vkUsername: withoutAt(person.vkUsername),
    vkConflict: person.vkConflict === true,
    expiresOn: person.expiresOn ?? "",
    locked: person.locked === true,
    isPermanent,
    isCheckingVk: false,
  };
  if (isPrincipal(member)) {
    const { vkId, vkUsername } = PROTECTED_PRINCIPAL;
    const full = { adminRole: "full_admin", workRole: "full_admin", vkRole: "admin" } as const;
    Object.assign(member, { ...full, vkId, vkUsername, expiresOn: "", locked: true, isPermanent: true });
  }
  return { ...member, vkValue: confirmedVk(member) };
}

/** Of two records of one person the first counts, so a permanent member hides the same person of the city. */
export function inTeamOrder(members: readonly TeamMember[]): TeamMember[] {
  const single = members.filter(
    ({ tgId }, place) => tgId !== "" && members.findIndex((other) => other.tgId === tgId) === place,
  );
  const rank = (member: TeamMember) => (isPrincipal(member) ? 0 : member.isPermanent ? 1 : 2);
  return single.sort((one, other) => rank(one) - rank(other) || one.fullName.localeCompare(other.fullName, "ru"));
}

export function isFrozen(member: TeamMember, kind: TeamKind): boolean {
  return member.locked || (member.isPermanent && kind !== "template");
}

/** The first thing that keeps the team from being saved. */
export function problemOf(members: readonly TeamMember[]): string {
  for (const member of members) {
    if (isPrincipal(member)) continue;
    const { fullName, adminRole, workRole, vkRole, vkId } = member;
    if ([adminRole, workRole, vkRole].every((role) => role === "none")) {
      return `Выберите хотя бы одну роль: ${fullName}`;
    }
    if (isVkEdited(member)) return `Подтвердите новый профиль VK: ${fullName}`;
    if (vkRole !== "none" && !vkId) return `Подтвердите профиль VK: ${fullName}`;
  }
  return "";
}

/** Permanent members are changed, and therefore sent, by the template alone. */
export function teamPayload(members: readonly TeamMember[], kind: TeamKind): CityTeamItem[] {
  return members
    .filter(({ isPermanent }) => kind === "template" || !isPermanent)
    .map(({ username, tgId, adminRole, workRole, vkRole, vkId, vkUsername, expiresOn, locked }) => ({
      username,
      tgId,
      adminRole,
      workRole,
      vkRole,
      vkId,
      vkUsername,
      expiresOn: kind === "template" ? "" : expiresOn,
      locked,
    }));
}
