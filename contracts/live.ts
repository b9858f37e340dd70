import type { StillCurrent } from "./globals/shell";

/** GET `/api/live-cursor`: the newest recorded change of the whole network (`g`) and of the city asked for (`c`). */
export interface LiveCursorReply {
  g: number;
  c: number;
}

export interface LiveReloadContext {
  /** The cursor changed since the last applied reload. */
  moved: boolean;
  /** The route's fallback period ran out. */
  due: boolean;
  /** The first cursor sample since the route, city, month or tab changed. */
  cursorPrimed: boolean;
  /** A small read that only looks for a change. */
  probe: boolean;
  /**
   * By `performance.now()`. What a request brought that left after this moment holds every change that the cursor tells
   * of, and need not be read again. Nothing where that is not known.
   */
  currentSince?: number;
  /** Ask before painting: false once the person edits, drags, opens a dialog or looks at something else. */
  canContinue: StillCurrent;
}

/** Settles only after the read and the paint, and with `true` only when fresh data of the server is on screen. */
export type LiveReload = (context: LiveReloadContext) => unknown;

/** What the live refresh shares with the router, the toasts and the screens. */
export interface LiveRefresh {
  /** True only while a tick reloads: loaders then show no skeleton and no error. */
  isQuiet: boolean;
  /** It rests until this time, so that it never overlaps a route that is opening. */
  restsUntil: number;
  /** When something was last entered anywhere on the page. */
  editedAt: number;
  /** Raised by every input anywhere on the page. */
  edits: number;
  /** When the page was hidden; 0 once the wake has looked at it. */
  hiddenAt: number;
  /** No tick runs until the server has confirmed the same person with the same rights. */
  awaitsAccess: boolean;
  /** Of the running tick. */
  controller: AbortController | null;
  /** What the timer calls. The benchmark and the tests take it over. */
  tick(): Promise<void>;
}

interface ConnectionHints extends EventTarget {
  saveData?: boolean;
  effectiveType?: string;
}

declare global {
  interface Navigator {
    /** Not every browser has it. */
    readonly connection?: ConnectionHints;
  }
}
