import type { ChatView, ViewPart } from "./context";
import { createFeed } from "./feed";
import { createHeading } from "./heading";
import { createRoomList } from "./rooms";

/** In the order in which they are painted. A part that needs another is handed it here. */
export function createParts(view: ChatView): readonly ViewPart[] {
  return [createRoomList(view), createHeading(view), createFeed(view)];
}
