// The bell: what needs this manager, on whatever screen they are.
import { defineEntry } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { globals } from "../../lib/globals";
import { createCashSound } from "./cash-sound/cash-sound";
import { actionableUnreadCount } from "./classification";
import { createBadge } from "./feed/badge";
import { createFeed } from "./feed/feed";
import { nameIn } from "./feed/markup";
import { createPanel } from "./feed/panel";
import { createDecisions } from "./registrations/decide";
import "./bell.css";

const OUTCOMES = { approve: "Одобрено ✓", reject: "Отклонено", decided: "Уже решено" } as const;

declare global {
  interface Globals {
    openNotifications(): unknown;
    /** After something was decided that the bell has told of. */
    refreshNotifications(): unknown;
  }
}

export default defineEntry({
  startsFor: ["manager"],
  offers: ["openNotifications"],
  ifLoaded: ["refreshNotifications"],
  mount(host) {
    // The order of creation matters: the feed takes the sound's polling hook, and the panel takes
    // the feed, the sound and the map of decisions.
    const {
      notifButton: button,
      notifBadge: badge,
      notifSound,
    } = findElements({ notifButton: "button", notifBadge: "element", notifSound: "button" });
    const sound = createCashSound(host, notifSound);
    const showCount = createBadge({ button, badge });
    const feed = createFeed(host, {
      polling: sound.polling,
      // This reads panel, a const declared further down, so the feed must not call it before
      // createPanel has returned; doing so would throw a ReferenceError.
      changed() {
        showCount(actionableUnreadCount(feed.entries()));
        panel.render();
      },
    });
    const decideRegistration = createDecisions(host);
    // Outcome texts by registration request, shared with the panel: decide writes them here and
    // the panel is rendered again afterwards.
    const decided = new Map<string, string>();
    const panel = createPanel(host, {
      feed,
      button,
      decided,
      sound,
      async decide(request, decision, entryId) {
        const title = feed.find(entryId)?.title ?? "";
        // The confirmation names the person found in the entry's title, or shows the whole title
        // when no name is found there.
        const outcome = await decideRegistration(request, decision, nameIn(title) || title);
        // Without an outcome nothing is recorded, and the entry stays unread.
        if (!outcome) return;
        // The outcome goes into the map before the render below, which would otherwise still draw
        // the request as undecided. Marking as read and refreshing the registrations are not
        // waited for.
        decided.set(request, OUTCOMES[outcome]);
        void feed.markRead(entryId);
        panel.render();
        void globals.refreshRegistrations();
      },
      follow: globals.followNotification,
    });
    return { start: feed.start, openNotifications: panel.open, refreshNotifications: feed.refresh };
  },
});
