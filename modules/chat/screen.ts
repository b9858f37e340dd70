/*
 * Puts the page's one chat surface into this screen's root for the "chats" route, hides it there
 * on closing, and passes a wanted room and message on to it.
 */
import { defineScreen } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { globals } from "../../lib/globals";

export default defineScreen({
  routes: ["chats"],
  companions: ["chat.view"],
  mount() {
    const { teamChatRoot: place } = findElements({ teamChatRoot: "div" });

    return {
      async open({ signal }) {
        const surface = await globals.teamChat();
        // Waiting for the surface may outlast this opening; an aborted one must not show it.
        if (!signal.aborted) surface?.show(place);
      },
      close: () => void globals.teamChat().then((surface) => surface?.hide(place)),
      async reveal({ roomId, messageId }) {
        const surface = await globals.teamChat();
        return surface?.open({ roomId: String(roomId), messageId: Number(messageId) || undefined });
      },
    };
  },
});
