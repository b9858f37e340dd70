import type { Host } from "../../contracts/host";
import type { EquipmentReply, InventoryItem, RevisionReply, StockReply } from "../../contracts/inventory";
import type { LiveReloadContext } from "../../contracts/live";
import type { Reply } from "../../contracts/reply";
import type { RevealTarget, Visit } from "../../contracts/screen";
import type { FollowedWrite } from "../../lib/screen/follow";
import type { ListSearch } from "../../lib/screen/list-search";
import type { Read } from "../../lib/screen/read";
import type { Send } from "./frame/road";

export type Mode = "audit" | "catalog" | "history";
export type Segment = "stock" | "equipment";

/** What the person has chosen. Change it with `choose`. */
export interface View {
  mode: Mode;
  /** Of the catalogue. */
  segment: Segment;
  isBoard: boolean;
  /** A category of the stock, or "all". */
  category: string;
  /** What a row lacks: an `Issue`, or "all". */
  issue: string;
  isSelecting: boolean;
  /** Rows and units by id; serves both segments. */
  selected: ReadonlySet<string>;
}

/** A row of the stock with what still waits on this device laid over it. */
export interface StockRow extends InventoryItem {
  /** What waits, in words; its card is dashed. Empty when nothing does. */
  waiting: string;
  /** A write-off waits. */
  isLeaving: boolean;
  /** Why the server refused the last change. That change counts for nothing. */
  refusal: string;
  /** A write is under way. Its number and condition can be changed further; all else waits. */
  isBusy: boolean;
}

/** What every part of the screen is given. Each member answers for the moment of the call. */
export interface Inventory {
  readonly host: Host;
  /** Bind controls here, with `bindActions`. */
  readonly page: HTMLElement;
  readonly view: Readonly<View>;
  /** One field for both segments. */
  readonly search: ListSearch;
  mayWrite(): boolean;
  /** A closed city takes nothing new. */
  mayAdd(): boolean;

  readonly stock: Read<StockReply>;
  readonly equipment: Read<EquipmentReply>;
  readonly revision: Read<RevisionReply>;
  /** The stock as it is to be shown. Sums and counts go over these rows, so that they always agree with the cards. */
  rows(): readonly StockRow[];
  find(id: string): StockRow | undefined;

  /** Every command of the inventory that this device knows, oldest first: also after a reload and from other tabs. */
  writes(): readonly FollowedWrite[];

  /** The one way of every command with a name in the offline catalogue. */
  send: Send;
  /** Shows fields of a row ahead of the answer, and marks it busy until `end`, or until the queue is known to hold `key`. */
  ahead(id: string, fields: Partial<InventoryItem>): { end(key?: string): void };
  /** The server's newest version of a row, with its new baseline. A reply that brings none has the stock read again. */
  adopt(reply: Reply): Promise<void>;

  /** Makes the controls of rows work in a dialog of their own, as they do in the page: `Part.actions`, `data-inv-status`. */
  bindRows(root: HTMLElement): void;
  choose(change: Partial<View>): void;
  /** Cheap when nothing has changed. */
  repaint(): void;
  /** After a write: reads again what is on screen. Never joins a read that left before the write. */
  reload(): Promise<boolean>;
}

/** What the frame asks of its parts. A part that is not on screen is asked for nothing but `reset`, `open` and `reveal`. */
export interface Part {
  /** Where it shows, in the words of the markup's `data-in`: "catalog board stock", "audit|history". Always if left out. */
  readonly in?: string;
  /** A visit begins, or the city was changed. */
  open?(visit: Visit): unknown;
  /** Another city was chosen: what belongs to the old one goes. */
  reset?(): void;
  paint?(): void;
  /** The live refresh, or something was written. For reads of its own; false says that one failed. */
  refresh?(context?: Partial<LiveReloadContext>): unknown;
  /** Answers whether it shows the target. */
  reveal?(target: RevealTarget): boolean | Promise<boolean>;
  /**
   * By the value of `data-inv-action` inside a `data-inb-id`. A chosen `data-inv-status` is "status", a typed
   * `data-inv-serial` "serial", a pressed `data-inb-files` "files".
   */
  actions?: Readonly<Record<string, (row: StockRow, control: HTMLElement) => unknown>>;
}
