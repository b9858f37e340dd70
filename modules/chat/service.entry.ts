// The chat's engine. It runs behind every screen, so that messages are announced, counted and sent wherever one works.
import { defineEntry } from "../../lib/define-entry";
import { type ChatSurface, createSurface } from "./service/surface";

declare global {
  interface Globals {
    /** The page's one chat: its engine, and the surface on which it is shown. */
    teamChat(): Promise<ChatSurface | undefined>;
    /** Before the page ends or the person's rights are gone. */
    stopTeamChat(): void;
  }
}

export default defineEntry({
  startsFor: ["manager", "photographer"],
  offers: ["teamChat"],
  ifLoaded: ["stopTeamChat"],
  mount(host) {
    const surface = createSurface(host);
    return {
      start: surface.service.sync,
      teamChat: () => Promise.resolve(surface),
      stopTeamChat: surface.service.stop,
    };
  },
});
