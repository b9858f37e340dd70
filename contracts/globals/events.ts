declare global {
  interface Globals {
    /** Binds the app-wide listeners once. It runs before the profile is known. */
    bindEvents(): void;
  }
}

export {};
