declare global {
  interface Globals {
    applyHireNav(): void;
    /** Anything but "interviews" means leads. */
    hireSwitchKind(kind?: string): void;
    /** There are only two kinds, so the swipe's direction does not matter. */
    hireToggleKind(direction?: unknown): true;
    renderHireSeg(): void;
  }
}

export {};
