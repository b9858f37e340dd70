import type { SignedInProfile } from "../profile";
import type { Reply } from "../reply";
import type { AppState } from "../state";

/**
 * "news" tells of somebody else's action: it looks like "info", and waits for a warning or an error to end. "cheer" is
 * good news that has time: it covers no other message, and each can be read before the next comes.
 */
export type ToastKind = "info" | "news" | "cheer" | "success" | "warn" | "error";

/** True while the answer of a read may still be shown. */
export type StillCurrent = () => boolean;

declare global {
  /**
   * The functions and records that scripts share by global name, one file of this folder per owner. A member is
   * optional where its publisher may not be in the page.
   */
  interface Globals {
    state: AppState;
    elements: PageElements;
    __tarkelMe?: SignedInProfile;

    showToast(message: string, kind?: ToastKind): void;
    withdrawToast(message: string): void;
    /** Never rejects: a body that is no JSON record becomes a reply with `receiptUnknown`. */
    readJsonSafe(response: Response): Promise<Reply>;
    /** Rejects with a "TimeoutError" when the limit passes, with an "AbortError" on the caller's signal. */
    fetchWithTimeout(input: RequestInfo | URL, init: RequestInit | undefined, limitMs: number): Promise<Response>;
    formatMoney(value: unknown, currency?: string, locale?: string): string;
    formatDayShort(iso: string | null | undefined): string;
    escapeHtml(value: unknown): string;
    captureShipmentContext(): StillCurrent;
    /** Repaints the switcher, the sidebar's footer and the clock, and on `today` the workday board. */
    render(): void;
    updateClock(): void;
    syncTopbarHeight(): void;
  }
}
