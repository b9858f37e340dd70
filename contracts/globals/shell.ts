import type { SignedInProfile } from "../profile";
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
    formatMoney(value: unknown, currency?: string, locale?: string): string;
    formatDayShort(iso: string | null | undefined): string;
    captureStay(): StillCurrent;
    /** Waits a moment for what is on its way, and asks about what will have to wait for this person's return. */
    mayChangeAccount(): Promise<boolean>;
  }
}
