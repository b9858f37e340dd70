/*
 * Picks a shortcut set from the profile and passes it to the Android app as a link, which waits
 * for the next click. A stored signature of version, role and items keeps the same set from being
 * sent twice.
 */
import type { SignedInProfile } from "../../contracts/profile";
import { isHiringOnly } from "../../lib/domain/hiring-only";
import { asNumber } from "../../lib/parse";
import { readStored, writeStored } from "../../lib/storage";

const SENT_KEY = "tarkel-ops:android-shortcuts";
const FIRST_VERSION_WITH_SHORTCUTS = 20;

/**
 * The order decides: an employee who is also an owner gets the employee set, and a regional who
 * can approve gets the regional one.
 */
function shortcutsOf(profile: SignedInProfile): { role: string; items: string } {
  if (profile.role === "employee") return { role: "employee", items: "check,shifts,academy" };
  if (profile.access_role === "regional") return { role: "regional", items: "regional,tasks,shifts" };
  if (profile.is_owner || profile.can_approve) return { role: "chief", items: "dir,approvals,tasks" };
  return { role: "admin", items: "city,tasks,expense" };
}

/**
 * A bundled shell reports its version itself. Otherwise it is read from the "appv" parameter of
 * the address.
 */
function appVersion(): number {
  const shell = globalThis.TarkelNativeShell;
  return asNumber(shell?.bundled === true ? shell.appVersion : new URLSearchParams(location.search).get("appv"));
}

function follow(address: string): void {
  const link = Object.assign(document.createElement("a"), { href: address, hidden: true });
  document.body.append(link);
  link.click();
  // The link stays in the document for a second after the click and is then cleared away.
  setTimeout(() => link.remove(), 1000);
}

/** Tells the Android app which three launcher shortcuts suit the role. False where no app could hear it. */
export function syncAndroidRoleShortcuts(profile: SignedInProfile | null): boolean {
  const version = appVersion();
  if (!profile || isHiringOnly(profile) || version < FIRST_VERSION_WITH_SHORTCUTS) return false;
  const shortcuts = shortcutsOf(profile);
  const signature = `${version}:${shortcuts.role}:${shortcuts.items}`;
  // Already told counts as success, so the result is true without a new link.
  if (readStored(SENT_KEY) === signature) return true;

  const send = () => {
    // Stored at the click and not at the call: if the person leaves without clicking, the next
    // start tries again.
    writeStored(SENT_KEY, signature);
    follow(`revarevuz://shortcuts?${new URLSearchParams(shortcuts)}`);
  };
  // Android follows a link of an app's own scheme only during a gesture.
  document.addEventListener("click", send, { capture: true, once: true });
  return true;
}
