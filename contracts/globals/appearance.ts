declare global {
  interface Globals {
    /** Before the account changes. */
    sendWaitingPrefs(): void;
    setupPreferences(): void;
    bindLookPane(): void;
    bindPreferenceControls(): void;
  }
}

export {};
