/*
 * Offers two ways into a discussion: a link with the number of answers under a message, and a menu
 * entry that also starts one where nobody has answered yet.
 */
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { pluralize } from "../../../lib/text";
import type { MessageAddition } from "../reading/additions";
import type { MessageTarget } from "../reading/messages";

/** The way from a message to its answers. */
export function threadAddition(jump: (target: MessageTarget) => unknown): MessageAddition {
  return {
    outlives: true,
    // An answer carries a threadRootId and gets no link, since threads do not nest.
    under: ({ id, threadRootId, replyCount }) =>
      !threadRootId &&
      replyCount > 0 &&
      html`<button class="tq-thread-link" type="button" data-act="open-thread:${id}">${icon("messages-square")}<span>${replyCount} ${pluralize(replyCount, "ответ", "ответа", "ответов")}</span></button>`,
    menu: ({ id, threadRootId }) => ({
      thread: !threadRootId && {
        label: "Обсуждение",
        icon: "messages-square",
        // The message is the root itself, hence the same id twice.
        run: () => jump({ id, threadRootId: id }),
      },
    }),
  };
}
