import type { Host } from "../../../contracts/host";
import { globals } from "../../../lib/globals";

/**
 * When the network fails: the last whole reply, and for a list at last the part that was prepared by hand. Where the app
 * has started without the server, only these: nothing is asked for.
 */
export function hiringTransport({ transport }: Pick<Host, "transport">): Host["transport"] {
  async function request(input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
    const path = String(input);
    const offline = await globals.hiringOffline?.();
    try {
      if (!globals.state.profile?.role) {
        const saved = await offline?.savedHiring(path);
        if (saved) return saved;
        throw new TypeError("Нет сети — проверь подключение и повтори");
      }
      return await (offline ? offline.readHiring(path, init) : transport.request(path, init));
    } catch (error) {
      const isLineDown = error instanceof TypeError && !init?.signal?.aborted;
      const prepared = isLineDown && (await globalThis.TarkelOfflineWorkset?.hiringSaved(path));
      if (prepared) return prepared;
      throw error;
    }
  }
  return { ...transport, request };
}
