// The team chat without a network. Its own service needs a sign-in that the server has confirmed.
import { defineEntry } from "../../../lib/define-entry";
import { createResume } from "./resume";
import { isChatWorkspaceOpen, openChatWorkspace } from "./workspace";

declare global {
  interface Globals {
    /** Answers whether it opened: only over rooms that the server listed in the last 24 hours. */
    openChatOffline?(): Promise<boolean | undefined>;
    /** Where the app itself has not started: sends the texts that wait, once the network is there. */
    resumeChatQueue?(): Promise<boolean | undefined>;
  }
}

export default defineEntry({
  offersQuietly: ["openChatOffline", "resumeChatQueue"],
  mount(host) {
    const resume = createResume(isChatWorkspaceOpen);
    return { openChatOffline: () => openChatWorkspace(host, resume), resumeChatQueue: resume };
  },
});
