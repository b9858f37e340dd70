// Who else is working right now and where, and what they have just changed in the open day. Managers only.
import { defineEntry } from "../../lib/define-entry";
import { closest } from "../../lib/dom/dom";
import { globals } from "../../lib/globals";
import { pollPresenceChanges, presenceContext } from "./change-feed";
import { clearEditingSoon, renderPresence, reportMove, sendPresencePing, setEditing } from "./heartbeat";
import { state, takePage } from "./page";
import { wireStack } from "./stack";
import { refreshStaleDay, renderEditingLocks } from "./workday-peers";

const PING_EVERY_MS = 9000;
const CHANGES_EVERY_MS = 6000;

function watchFields(): void {
  // On the document: the cards come with the workday, perhaps long after this.
  document.addEventListener("focusin", (event) => {
    if (closest(event, "#betaList")) setEditing(closest(event, "input, select, textarea"));
  });
  document.addEventListener("focusout", (event) => closest(event, "#betaList") && clearEditingSoon());
  // The first frame can be edited, and this comes after it.
  const entered = document.querySelector<HTMLElement>("#betaList :is(input, select, textarea):focus");
  if (entered) setEditing(entered);
}

function lookAround(): void {
  void sendPresencePing();
  void pollPresenceChanges();
}

export default defineEntry({
  startsFor: ["manager"],
  ifLoaded: ["presenceTouch", "renderWorkdayEditingLocks"],
  mount(host) {
    takePage(host);
    return {
      start() {
        wireStack(sendPresencePing);
        globals.elements.workdayPresence?.addEventListener(
          "click",
          (event) => closest(event, "[data-presence-refresh]") && refreshStaleDay(),
        );
        watchFields();
        void sendPresencePing();
        setInterval(sendPresencePing, PING_EVERY_MS);
        setInterval(pollPresenceChanges, CHANGES_EVERY_MS);
        document.addEventListener("visibilitychange", lookAround);
      },
      /** After a navigation or a load of the day. */
      presenceTouch() {
        presenceContext();
        if (state.portalMode) return;
        renderPresence();
        reportMove();
      },
      renderWorkdayEditingLocks: renderEditingLocks,
    };
  },
});
