// What a person sees of the chat. It comes with the first look at it; the engine runs without.
import { defineEntry } from "../../lib/define-entry";
import type { OpenChat } from "./service/service";
import type { ChatView } from "./view/context";
import { createView } from "./view/view";
import "./chat.css";

declare global {
  interface Globals {
    openChatView(chat: OpenChat, root: HTMLElement): Promise<ChatView | undefined>;
  }
}

export default defineEntry({
  offers: ["openChatView"],
  mount: () => ({ openChatView: async (chat, root) => createView(chat, root) }),
});
