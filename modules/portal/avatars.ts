/*
 * Draws a colleague's avatar; a blank employee id yields an empty photo instead of an address.
 */
import type { Html } from "../../contracts/html";
import { avatarHtml } from "../../lib/screen/look/person";
import { myUrl } from "./cabinet";

export function colleagueAvatarHtml(name: string, employeeId: string): Html {
  return avatarHtml({ name, photo: employeeId.trim() && myUrl("/api/my/avatar", { id: employeeId.trim() }) });
}
