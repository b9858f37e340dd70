import { bindFileIntake } from "../../../lib/screen/files/intake";
import type { ChatView, ViewPart } from "../view/context";
import type { Composer } from "../writing/composer";
import { KEPT } from "./recordings";

/** Files dropped on a conversation or pasted into it go to its composer, those of a thread to the thread's. */
export function createDrops(view: ChatView, composer: Composer, ofThread: Composer): ViewPart {
  const { chat, root, signal } = view;

  bindFileIntake(
    chat.host,
    root,
    {
      // The draft knows how many more it takes.
      limits: {},
      places: ".tq-conversation, .tq-detail-body[data-details-page=discussion]",
      isAllowed: () => !chat.isReadOnly() && view.room()?.canWrite === true,
      take(files, pane) {
        const place = (pane.matches(".tq-conversation") ? composer : ofThread).place();
        if (place) chat.uploads.add(place, files);
      },
    },
    signal,
  );

  return {
    enter({ roomId }) {
      if (chat.recordings.of({ roomId })) view.notice(KEPT);
    },
  };
}
