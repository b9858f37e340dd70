/*
 * Builds the parts of one chat view and wires them to each other. The composer of the room comes
 * first, then threads, messages and feed, which refer to each other in a circle. Functions that
 * read their target only when called close that circle, so the order of the lines matters.
 */
import { createLibraryPage } from "../details/library";
import { createDetails } from "../details/panel";
import { createPeoplePage } from "../details/people";
import { createDrops } from "../files/drops";
import { createFeed } from "../reading/feed";
import { createMessages, type MessageTarget } from "../reading/messages";
import { createPins } from "../reading/pins";
import { createRoomList } from "../rooms/list";
import { bindRoomTools } from "../rooms/room-menu";
import { showSearch } from "../search/explorer";
import { createThreads } from "../threads/page";
import { createComposer } from "../writing/composer";
import { bindWaiting } from "../writing/waiting";
import type { ChatView, ViewPart } from "./context";
import { createHeading } from "./heading";
import { createViewport } from "./viewport";

/** In the order in which they are painted. A part that needs another is handed it here. */
export function createParts(view: ChatView): readonly ViewPart[] {
  const composer = createComposer(view, {
    host: view.place("composer"),
    // Only the room id goes on, without a thread. It is read anew at each call, so one composer
    // serves whichever room is open.
    place: () => {
      const stay = view.stay();
      return stay && { roomId: stay.roomId };
    },
  });
  // Uses `threads` and `feed`, both declared further down: a call before those lines have run
  // would throw.
  const jump = ({ id, threadRootId }: MessageTarget) =>
    threadRootId ? threads.open(threadRootId, id) : feed.jump({ id });
  // Handed over as a function because `messages` is made on the next line and itself needs
  // `threads`.
  const threads = createThreads(view, () => messages);
  const messages = createMessages(view, {
    composerFor: ({ threadRootId }) => (threadRootId ? threads.composer : composer),
    jump,
  });
  const feed = createFeed(view, messages, { focusComposer: composer.focus, openThread: threads.open });
  feed.remembers(threads.remember);
  bindWaiting(view);
  bindRoomTools(view, (filter) => showSearch(view, filter, threads.open));
  const details = createDetails(view, [createPeoplePage(view), createLibraryPage(view, jump), threads.page]);
  return [
    createRoomList(view, threads.open),
    createHeading(view),
    createPins(view, jump),
    feed,
    composer,
    threads.part,
    details,
    createDrops(view, composer, threads.composer),
    createViewport(view),
  ];
}
