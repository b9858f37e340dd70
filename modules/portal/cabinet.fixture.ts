import { onTestFinished, vi } from "vitest";
import { globals } from "../../lib/globals";
import { type MountOptions, mountScreen } from "../../tests/support/mount-screen";

/** People leave it with the page. Here the next test may open one of the office's screens, which it has hidden. */
function leaveCabinet(): void {
  document.body.classList.remove("portal-mode", "portal-preview");
  document.documentElement.removeAttribute("data-cabinet");
  document.querySelector(".app-shell")?.removeAttribute("hidden");
  document.getElementById("portalRoot")?.setAttribute("hidden", "");
}

/** The cabinet, entered and standing on the tab. `as` makes it a manager's preview of that employee. */
export async function mountCabinet(tab: string, login = "photographer", options: MountOptions & { as?: string } = {}) {
  Object.assign(globals.state, {
    portalEmployee: null,
    portalPreviewEmployee: null,
    portalMonth: "",
    portalDecade: "",
    myAddon: undefined,
  });
  const mounted = await mountScreen("portal", login, options);
  onTestFinished(leaveCabinet);
  if (options.as) globals.openEmployeePortalPreview(options.as);
  else globals.enterEmployeePortal();
  await vi.waitUntil(() => globals.state.portalTab, { timeout: 20_000, interval: 5 });
  if (globals.state.portalTab !== tab) await globals.setPortalTab(tab);
  return mounted;
}
