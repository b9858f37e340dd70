import type { ChatAttachment, ChatMessage } from "../../../contracts/chat";
import type { Html } from "../../../contracts/html";
import { createSelection } from "../files/selection";
import { createTranscripts } from "../files/transcripts";
import { taskAddition } from "../outside/task-badges";
import { reminderAddition } from "../personal/reminders";
import { threadAddition } from "../threads/addition";
import type { ChatView } from "../view/context";
import type { MenuItem } from "../view/menu";
import type { Messages, MessageTarget } from "./messages";

/** What can be done with a message, in the order of its menu. */
export const MESSAGE_COMMANDS = [
  "reply",
  "thread",
  "readers",
  "copy",
  "forward",
  "pin",
  "select",
  "remind",
  "task",
  "edit",
  "delete",
] as const;

export type MessageMenu = Partial<Record<(typeof MESSAGE_COMMANDS)[number], MenuItem | false>>;

/**
 * What another part puts into every message, in the feed and wherever else `messages.html` is used. It is asked at
 * each paint, so it answers from what it holds and calls `view.repaint()` once that has changed. Controls are found by
 * their `data-` marks: bind them on `view.root`.
 */
export interface MessageAddition {
  /** Also stands in a deleted message: others' answers to it are still there. */
  outlives?: true;
  /** Classes of the whole message: `is-selected`. */
  classes?(message: ChatMessage): string | false;
  /** Before the bubble: the tick of a selection. */
  beside?(message: ChatMessage): Html | false;
  /** In the bubble, under text and files: a thread's chip, the badges of tasks. */
  under?(message: ChatMessage): Html | false;
  /** Under one of its files: the text of a voice note. */
  underFile?(file: ChatAttachment, message: ChatMessage): Html | false;
  /** Its part of the message's menu. Never asked for a deleted message. */
  menu?(message: ChatMessage): MessageMenu;
}

/** Made once for each view. `jump` brings another message into sight. */
export function createMessageAdditions(
  view: ChatView,
  messages: Messages,
  jump: (target: MessageTarget) => unknown,
): readonly MessageAddition[] {
  return [
    threadAddition(jump),
    taskAddition(view, messages),
    reminderAddition(view),
    createTranscripts(view),
    createSelection(view, messages),
  ];
}
