import type { AppState } from "../../contracts/state";
import { asText } from "../parse";
import { isHiringOnly } from "./hiring-only";

type Facts = Pick<AppState, "profile" | "portalAs" | "bootHalted">;

/**
 * Whose chat this page may show; empty when nobody's. Another person, employee card or role is another session.
 * Who looks through somebody else's eyes must not read their messages.
 */
export function chatSessionKey({ profile, portalAs, bootHalted }: Facts): string {
  if (!profile?.role || isHiringOnly(profile) || bootHalted) return "";
  if (portalAs || new URLSearchParams(location.search).get("as")) return "";
  const user = asText(profile.uid || profile.telegram_user_id || profile.telegramUserId || profile.id);
  const employee = asText(profile.employeeId || profile.employee_id);
  return user || employee ? JSON.stringify([user, employee, profile.role]) : "";
}
