import type { Host } from "../../../contracts/host";
import { sleep } from "../../../lib/async";
import { isRendered } from "../../../lib/dom/dom";
import { globals } from "../../../lib/globals";
import type { ChatSurface } from "../service/surface";

const PATIENCE_MS = 8000;
const LOOK_AGAIN_MS = 80;

/** Opens the chats page, or the cabinet's tab, and answers whether the chat is on it. */
export async function openChatPage(host: Host, surface: ChatSurface): Promise<boolean> {
  const { state } = host;
  if (!surface.service.isWanted()) return false;
  if (state.portalMode) {
    if ((await globals.setPortalTab("chats")) === false) return false;
  } else {
    // Leaving the workday settles its pending writes first, and says so when it cannot.
    if (!(await host.navigate("chats"))) return false;
  }
  const selector = state.portalMode ? "#portalTeamChatRoot" : "#teamChatRoot";
  for (let waited = 0; waited < PATIENCE_MS; waited += LOOK_AGAIN_MS) {
    if (!surface.service.isWanted()) return false;
    if (surface.place?.matches(selector) && isRendered(surface.place) && surface.service.chat) return true;
    await sleep(LOOK_AGAIN_MS);
  }
  return false;
}
