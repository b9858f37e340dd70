import { createFeed } from "../reading/feed";
import { createMessages } from "../reading/messages";
import { createRoomList } from "../rooms/list";
import { createComposer } from "../writing/composer";
import { bindWaiting } from "../writing/waiting";
import type { ChatView, ViewPart } from "./context";
import { createHeading } from "./heading";

/** In the order in which they are painted. A part that needs another is handed it here. */
export function createParts(view: ChatView): readonly ViewPart[] {
  const composer = createComposer(view, {
    host: view.place("composer"),
    place: () => {
      const stay = view.stay();
      return stay && { roomId: stay.roomId };
    },
  });
  const messages = createMessages(view, {
    composerFor: ({ threadRootId }) => (threadRootId ? undefined : composer),
    jump: (target) => feed.jump(target),
  });
  const feed = createFeed(view, messages, composer.focus);
  bindWaiting(view);
  return [createRoomList(view), createHeading(view), feed, composer];
}
