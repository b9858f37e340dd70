import type { ConfirmOptions, DangerDecision, DangerOptions, PromptOptions } from "../dialogs";
import type { Html } from "../html";

declare global {
  interface Globals {
    /** The text up to the first question mark is the title. */
    askConfirm(message?: string, options?: ConfirmOptions): Promise<boolean>;
    /** Null when cancelled; a submitted empty field is the empty text. */
    askPrompt(options?: PromptOptions): Promise<string | null>;
    /** Asks for the reason of a protected change. Null means: leave everything as it is. */
    askDangerAction(options?: DangerOptions): Promise<DangerDecision | null>;
    bindConfirmDialog(): void;
    skeletonHtml(lines?: number): Html;

    hintIcon(text: string): Html;
    bindUiHints(): void;

    startTour(force?: boolean, track?: string): void;
    /** As if this device had never seen it. */
    restartTour(track: string): void;
    maybeStartTour(): void;
    toggleHelpMode(force?: boolean): void;
    bindHelpMode(): void;
  }
}
