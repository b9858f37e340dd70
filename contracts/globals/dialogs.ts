/**
 * Types the tour's starter; this export makes `declare global` legal.
 */
export {};

declare global {
  interface Globals {
    startTour(force?: boolean, track?: string): void;
  }
}
