// «Безопасность»: the devices that are signed in, the history of sign-ins, and passkeys.
import type { Host } from "../../../contracts/host";
import { findElements } from "../../../lib/dom/elements";
import { bindActions } from "../../../lib/screen/actions";
import { createPasskeys } from "./passkeys";
import { createSessions } from "./sessions";

export function createAccountSecurity(host: Host) {
  const { unifiedSecurityHost: root } = findElements({ unifiedSecurityHost: "element" });
  const sessions = createSessions(host);
  const passkeys = createPasskeys(host);

  function showPart(name: string): void {
    // Tabs and panels are matched by name, so a name that fits no panel hides them all.
    for (const tab of root.querySelectorAll<HTMLElement>("[data-sec-tab]"))
      tab.setAttribute("aria-selected", String(tab.dataset.secTab === name));
    for (const panel of root.querySelectorAll<HTMLElement>("[data-sec-panel]"))
      panel.hidden = panel.dataset.secPanel !== name;
    // Passkeys are asked for whenever their tab is shown, not with the rest of the pane.
    if (name === "passkeys") void passkeys.load();
  }

  // The keys are the values `failureHtml` writes into `data-sec-retry`; a name not found here does
  // nothing.
  const again: Readonly<Record<string, () => unknown>> = {
    sessions: sessions.loadSessions,
    logins: sessions.loadLogins,
    passkeys: passkeys.load,
  };
  bindActions(host, root, {
    click: {
      "sec-tab": showPart,
      "sec-retry": (list) => again[list]?.(),
      revoke: sessions.endOne,
      "passkey-del": passkeys.remove,
    },
  });

  // `load` leaves the passkeys out: they wait for their tab or a retry.
  return { load: sessions.loadBoth, showPart };
}
