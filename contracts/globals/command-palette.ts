/**
 * Merges the command palette's setup call into the shared `Globals`.
 */
declare global {
  interface Globals {
    setupCommandPalette(): void;
  }
}

export {};
