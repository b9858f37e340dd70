import type { Html } from "../../contracts/html";
import { avatarHtml } from "../../lib/screen/look/person";
import { myUrl } from "./cabinet";

export function colleagueAvatarHtml(name: string, employeeId: string): Html {
  return avatarHtml({ name, photo: employeeId.trim() && myUrl("/api/my/avatar", { id: employeeId.trim() }) });
}

/** A photo that does not load leaves the initials. Hidden, not removed: it belongs to patched markup. */
export function hideBrokenAvatars(root: HTMLElement, signal: AbortSignal): void {
  function hide({ target }: Event): void {
    if (target instanceof HTMLImageElement && target.matches(".avatar-photo")) target.hidden = true;
  }
  root.addEventListener("error", hide, { capture: true, signal });
}
