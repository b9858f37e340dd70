import type { AccountRole } from "../../contracts/account-access";
import type { SignedInProfile } from "../../contracts/profile";
import { isHiringOnly } from "./hiring-only";

/** From the most rights to the fewest. */
export const ROLE_LABELS: Readonly<Record<AccountRole, string>> = {
  owner: "Главадмин",
  regional: "Регионал",
  admin: "Админ",
  manager: "Руководитель",
  recruiter: "Рекрутер",
  observer: "Наблюдатель",
  photographer: "Фотограф",
};

export function isAccountRole(value: unknown): value is AccountRole {
  return typeof value === "string" && Object.hasOwn(ROLE_LABELS, value);
}

export function accountRoleOf(profile: SignedInProfile): AccountRole {
  if (profile.role === "employee") return "photographer";
  if (profile.is_owner) return "owner";
  if (isHiringOnly(profile)) return "recruiter";
  if (profile.read_only_admin) return "observer";
  if (profile.access_role === "regional") return "regional";
  return profile.is_admin ? "admin" : "manager";
}

/** Who gives and takes cities: whoever manages users, and an administrator within their own cities. */
export function administersAccess(profile: SignedInProfile | null): boolean {
  if (!profile || profile.role === "employee" || profile.read_only_admin || isHiringOnly(profile)) return false;
  return profile.can_manage_users === true || profile.is_admin === true;
}

const ROLES_THAT_ONLY_LOOK = ["employee", "recruiter", "viewer", "observer"];

/** One right covers every write of a city's day. The server checks it again. */
export function mayWriteWorkday(profile: SignedInProfile | null): boolean {
  if (!profile?.role) return false;
  const onlyLooks = [profile.role, profile.access_role ?? ""].some((role) => ROLES_THAT_ONLY_LOOK.includes(role));
  const { hiring_only, read_only, read_only_admin, ro, mustChangePassword } = profile;
  return !(onlyLooks || hiring_only || read_only || read_only_admin || ro || mustChangePassword);
}
