import type { Host } from "../../../contracts/host";
import type { ColdChatCatalog } from "../../../contracts/saved-reads";
import { createQueue, type Queue } from "../writing/queue";
import { openChat } from "./chat";

const TICK_MS = 1000;

/**
 * Sends what waits while the app itself has not started, and so nobody's chat runs: the queue alone, without screens and
 * popups, for as long as the saved list of rooms holds.
 */
export function createCourier(host: Host): (catalogue: ColdChatCatalog) => Promise<void> {
  let running: { queue: Queue; life: AbortController } | undefined;

  async function begin({ actorId, valid }: ColdChatCatalog) {
    const life = new AbortController();
    const { signal } = life;
    try {
      const chat = await openChat({ host, life, attention: () => "page", actorId: "" });
      if (chat.actor.id !== actorId) throw new Error("Аккаунт чата изменился. Сообщения сохранены");
      const queue = createQueue(chat);
      const isNeeded = () => valid() && !host.state.profile?.role;
      const timer = setInterval(() => (isNeeded() ? chat.poll.tick() : life.abort()), TICK_MS);
      signal.addEventListener("abort", () => clearInterval(timer));
      return { queue, life };
    } catch (error) {
      life.abort();
      throw error;
    }
  }

  return async (catalogue) => {
    if (!running || running.life.signal.aborted) running = await begin(catalogue);
    else await running.queue.flush();
  };
}
