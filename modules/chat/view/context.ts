import type { ChatRoom } from "../../../contracts/chat";
import type { OpenChat } from "../service/service";
import type { ChatDialog } from "./dialog";
import type { ChatMenu } from "./menu";

/** The named places of the frame. Each belongs to one part, which alone paints it. */
export type PlaceName =
  "roomTools" | "rooms" | "heading" | "pins" | "feed" | "navigation" | "status" | "selection" | "composer" | "details";

export type DetailsTab = "people" | "library" | "discussion";

/** A button beside a notice: to undo what it tells of. */
export interface Offer {
  label: string;
  run(): unknown;
}

/** The time in which one room is open. */
export interface RoomStay {
  readonly roomId: string;
  /** Reads, timers and listeners about this room end with it. */
  readonly signal: AbortSignal;
  /** The message that the person came for. */
  readonly messageId?: number;
  /** Back to the other hits, for whoever came from a search. */
  toHits?: () => void;
}

/** The open room was taken from the person. */
export interface LostRoom {
  title: string;
  /** What they had typed and not sent, in the room and in its thread. */
  text: string;
}

/** The chat on the screen, made anew each time it is shown. What must outlive that belongs to the chat's side. */
export interface ChatView {
  readonly chat: OpenChat;
  readonly root: HTMLElement;
  readonly signal: AbortSignal;
  place(name: PlaceName): HTMLElement;
  stay(): RoomStay | undefined;
  /** The open room as it is now. */
  room(): ChatRoom | undefined;
  /** Until they go elsewhere. */
  lostRoom(): LostRoom | undefined;
  /** False when the room is not the person's, or the message is gone. */
  open(roomId: string, messageId?: number): Promise<boolean>;
  /** Back to the list, where the conversation covers it. */
  leaveRoom(): void;
  /** A line above the composer: an error until the next one, anything else for some seconds. */
  notice(text: string, isError?: boolean, offer?: Offer): void;
  readonly dialog: ChatDialog;
  readonly menu: ChatMenu;
  /** Opens the panel beside the conversation at that tab, or closes it. */
  showDetails(tab: DetailsTab | undefined): void;
  /** Whether messages in the feed can be read right now. */
  isInSight(): boolean;
  /** Paints all parts from what they hold. Cheap when nothing has changed. */
  repaint(): void;
  /** The frame is about to stand elsewhere in the page, where it loses its scroll positions. */
  moving(): void;
  moved(): void;
  close(): void;
}

/** What the view asks of its parts. */
export interface ViewPart {
  paint?(): void;
  /** A room was opened. Answers whether the message that was asked for is in sight. */
  enter?(stay: RoomStay): unknown;
  /** The room is being left; its feed is still in the page. */
  leave?(stay: RoomStay): void;
  moving?(): void;
  moved?(): void;
  /** The panel of details opens at that tab, or closes. */
  showDetails?(tab: DetailsTab | undefined): void;
}
