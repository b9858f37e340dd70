/*
 * Binds the arena's commands to its page: receipts are followed first, then duel and management
 * commands are bound, both sending through one shared sender.
 */
import { createSender } from "../../../lib/screen/arena-sender";
import type { Editor } from "../composer/editor";
import type { Arena } from "../context";
import { bindDuelCommands } from "./duels";
import { bindManagementCommands } from "./management";
import { followReceipts } from "./receipts";

export function bindCommands(arena: Arena, editor: Editor): void {
  const sender = createSender(arena.host);
  followReceipts(arena, editor);
  bindDuelCommands(arena, editor, sender);
  bindManagementCommands(arena, editor, sender);
}
