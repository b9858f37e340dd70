// The photographer's chats, in the cabinet.
import type { PortalTab } from "../../contracts/portal";
import { defineEntry } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { globals } from "../../lib/globals";

export default defineEntry({
  offers: ["portalChatsTab"],
  mount() {
    const { portalTeamChatRoot: place } = findElements({ portalTeamChatRoot: "div" });
    const tab: PortalTab = {
      async open({ signal }) {
        const surface = await globals.teamChat();
        if (signal.aborted) return;
        surface?.show(place);
        signal.addEventListener("abort", () => surface?.hide(place));
      },
    };
    return { portalChatsTab: async () => tab };
  },
});
