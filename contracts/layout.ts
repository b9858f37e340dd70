import type { Html } from "./html";

export interface RailBlock<Data> {
  /** The name under which the block is stored, hidden and ordered. */
  key: string;
  title: string;
  /** Hidden until the person first changes the rail. */
  off?: boolean;
  /** Blank markup means that the block has nothing to show. */
  render(data: Data): Html;
}

export interface BlockRailConfig<Data> {
  railSel: string;
  btnSel: string;
  popSel: string;
  /** In their default order. */
  blocks: readonly RailBlock<Data>[];
  /** "tq:rail:" and a name. */
  persistKey: string;
  title?: string;
  /** What the editor renders with; without it, the data of the last render. */
  getData?(): Data;
}

export interface BlockRail<Data> {
  render(data: Data): void;
  /** May follow every render: each element is wired once. */
  setup(): void;
}

/** What a person chose for one rail. Blocks that `order` does not name follow the named ones. */
export interface BlockRailPrefs {
  hidden: string[];
  order: string[];
}

/** Widths are in pixels. */
export interface SplitResizerConfig {
  handleSel: string;
  hostSel: string;
  /** The style variable on the host that holds the rail's width. */
  cssVar: string;
  /** "tq:railw:" and the route. */
  key: string;
  min: number;
  /** A wide board lets the rail grow past it. */
  max: number;
  /** Up to this viewport width the divider ignores the pointer. */
  mediaMax?: number;
  tableMin?: number;
}

export interface SplitPane {
  apply(): void;
  setup(): void;
}

export interface TabLayout<Data = unknown> {
  getData?(): Data;
  rail?: BlockRail<Data>;
  split?: SplitPane;
}
