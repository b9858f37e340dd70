import type { AppState } from "../../contracts/state";
import { waitAtMost } from "../../lib/async";
import { closest } from "../../lib/dom/dom";
import { endPushes } from "../../lib/net/browser-push";
import { forgetSavedAccess } from "./session-guard";

/** The copies are revoked at once; only their wiping is waited for, and a stuck storage must not keep anybody in. */
const WIPE_PATIENCE_MS = 2000;

/** Whoever takes the device next must not be able to open this person's figures without a network. */
export function forgetOnSignOut(state: Pick<AppState, "bootHalted">): void {
  document.addEventListener("click", async (event) => {
    const link = closest<HTMLAnchorElement>(event, 'a[href="/logout"]');
    if (!link || event.defaultPrevented) return;
    event.preventDefault();
    state.bootHalted = true;
    await waitAtMost(Promise.allSettled([forgetSavedAccess(), endPushes()]), WIPE_PATIENCE_MS);
    location.assign(link.href);
  });
}
