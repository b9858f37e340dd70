declare module "./state" {
  interface AppState {
    /** The photographer whose cabinet is open, once their own profile is read. */
    portalEmployee?: { id?: string | number } | null;
    /** The day that the cabinet's duels show. */
    portalDuelsDate?: string;
  }
}

export {};
