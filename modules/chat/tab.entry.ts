// The photographer's chats, in the cabinet.
import type { PortalTab } from "../../contracts/portal";
import { defineEntry } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { paint } from "../../lib/dom/paint";
import { globals } from "../../lib/globals";
import { emptyHtml } from "../../lib/screen/look/panels";

export default defineEntry({
  offers: ["portalChatsTab"],
  mount(host) {
    const { portalTeamChatRoot: place } = findElements({ portalTeamChatRoot: "div" });
    const tab: PortalTab = {
      async open({ signal }) {
        // The chat is the one of who is signed in: a manager's own letters do not belong into a photographer's cabinet.
        if (host.state.portalAs) {
          const title = "Личная переписка недоступна в режиме просмотра чужого кабинета.";
          return void paint(
            place,
            emptyHtml({ icon: "messages-square", title, text: "Открой «Чаты» в своём аккаунте." }),
          );
        }
        const surface = await globals.teamChat();
        if (signal.aborted) return;
        surface?.show(place);
        signal.addEventListener("abort", () => surface?.hide(place));
      },
    };
    return { portalChatsTab: async () => tab };
  },
});
