// The chat's engine. It runs behind every screen, so that messages are announced, counted and sent wherever one works.
import type { ColdChatCatalog } from "../../contracts/saved-reads";
import { defineEntry } from "../../lib/define-entry";
import { createCourier } from "./service/courier";
import { type ChatSurface, createSurface } from "./service/surface";
import { type OfflineText, queueOfflineText } from "./writing/cold";
import type { QueuedMessage } from "./writing/entries";

declare global {
  interface Globals {
    /** The page's one chat: its engine, and the surface on which it is shown. */
    teamChat(): Promise<ChatSurface | undefined>;
    /** Takes a text over that was written before the sign-in could be checked. Rejects with what the person is to read. */
    queueOfflineText(text: OfflineText): Promise<QueuedMessage>;
    /** Lets those of whoever acts go, once it is certain who is signed in. Rejects with what the person is to read. */
    sendColdTexts(catalogue: ColdChatCatalog): Promise<void>;
    /** Before the page ends or the person's rights are gone. */
    stopTeamChat(): void;
  }
}

export default defineEntry({
  startsFor: ["manager", "photographer"],
  offers: ["teamChat", "queueOfflineText", "sendColdTexts"],
  ifLoaded: ["stopTeamChat"],
  mount(host) {
    const surface = createSurface(host);
    const courier = createCourier(host);
    return {
      start: surface.service.sync,
      teamChat: () => Promise.resolve(surface),
      async queueOfflineText(text) {
        const entry = queueOfflineText(text);
        void surface.service.chat?.queue.flush();
        return entry;
      },
      async sendColdTexts(catalogue) {
        if (!host.state.profile?.role) return courier(catalogue);
        surface.service.retry();
        await surface.service.chat?.queue.flush();
      },
      stopTeamChat: surface.service.stop,
    };
  },
});
