export {};

declare global {
  interface Globals {
    startTour(force?: boolean, track?: string): void;
    /** As if this device had never seen it. */
    restartTour(track: string): void;
    maybeStartTour(): void;
    toggleHelpMode(force?: boolean): void;
    bindHelpMode(): void;
  }
}
