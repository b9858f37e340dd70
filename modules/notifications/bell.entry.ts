// The bell: what needs this manager, on whatever screen they are.
import { defineEntry } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { actionableUnreadCount } from "./classification";
import { createBadge } from "./feed/badge";
import { createFeed } from "./feed/feed";
import { createPanel } from "./feed/panel";
import "./bell.css";

declare global {
  interface Globals {
    openNotifications(): unknown;
  }
}

export default defineEntry({
  startsFor: ["manager"],
  offers: ["openNotifications"],
  mount(host) {
    const { notifButton: button, notifBadge: badge } = findElements({ notifButton: "button", notifBadge: "element" });
    const showCount = createBadge({ button, badge });
    const feed = createFeed(host, {
      changed() {
        showCount(actionableUnreadCount(feed.entries()));
        panel.render();
      },
    });
    const decided = new Map<string, string>();
    const panel = createPanel(host, {
      feed,
      button,
      decided,
      decide: async () => undefined,
      follow: ({ linkRoute }) => linkRoute && host.navigate(linkRoute),
    });
    return { start: feed.start, openNotifications: panel.open };
  },
});
