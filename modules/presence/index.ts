// Who else is working right now and where, and what they have just changed in the open day. Managers only.
import { closest } from "../../lib/dom/dom";
import { publish, requireBridge } from "../../lib/publish";
import { bridge, keepBridge, type PresenceBridge } from "./bridge";
import { pollPresenceChanges, presenceContext } from "./change-feed";
import { clearEditingSoon, renderPresence, reportMove, sendPresencePing, setEditing } from "./heartbeat";
import { wireStack } from "./stack";
import { refreshStaleDay, renderEditingLocks } from "./workday-peers";

const PRESENCE_PING_MS = 9000;
const PRESENCE_CHANGES_MS = 6000;

let isSetUp = false;
let isStarted = false;

function bind(next: PresenceBridge): void {
  keepBridge(requireBridge("TarkelPresence", next));
}

function setup(): boolean {
  const { workdayPresence } = bridge().getElements();
  if (isSetUp) return true;
  isSetUp = true;
  wireStack(sendPresencePing);
  workdayPresence?.addEventListener("click", (event) => closest(event, "[data-presence-refresh]") && refreshStaleDay());
  // On the document: the cards come with the workday, perhaps long after this.
  document.addEventListener("focusin", (event) => {
    if (closest(event, "#betaList")) setEditing(closest(event, "input, select, textarea"));
  });
  document.addEventListener("focusout", (event) => closest(event, "#betaList") && clearEditingSoon());
  // Or long before: the first frame can be edited, and this comes after it.
  const entered = document.querySelector<HTMLElement>("#betaList :is(input, select, textarea):focus");
  if (entered) setEditing(entered);
  return true;
}

function start(): boolean {
  if (bridge().getState().portalMode) return false;
  setup();
  sendPresencePing();
  if (isStarted) return true;
  isStarted = true;
  bridge().setInterval(sendPresencePing, PRESENCE_PING_MS);
  bridge().setInterval(pollPresenceChanges, PRESENCE_CHANGES_MS);
  document.addEventListener("visibilitychange", () => {
    sendPresencePing();
    pollPresenceChanges();
  });
  return true;
}

/** After a navigation or a load of the day. */
function touch(): void {
  presenceContext();
  if (bridge().getState().portalMode) return;
  renderPresence();
  reportMove();
}

export const presence = publish("TarkelPresence", {
  bind,
  setup,
  start,
  touch,
  setEditing,
  clearEditingSoon,
  renderEditingLocks,
});

declare global {
  var TarkelPresence: typeof presence | undefined;
}
