declare module "./state" {
  interface AppState {
    /** The day that the cabinet's duels show. */
    portalDuelsDate?: string;
  }
}

export {};
