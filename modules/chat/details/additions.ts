import type { ChatRoom } from "../../../contracts/chat";
import type { Html } from "../../../contracts/html";
import { createPushSetting } from "../outside/push-setting";
import type { ChatView } from "../view/context";

/**
 * What another part puts among the settings of a room. It is asked at each paint; call `view.repaint()` once its answer
 * has changed, and bind its `data-` marks on `view.root`.
 */
export interface SettingsAddition {
  html(room: ChatRoom): Html | false;
}

/** Made once for each view. */
export function createSettingsAdditions(view: ChatView): readonly SettingsAddition[] {
  return [createPushSetting(view)];
}
