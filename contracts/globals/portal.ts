declare global {
  interface Globals {
    /** Nothing when the cabinet's script did not come; the next call asks for it again. */
    ensurePortalShellReady(): Promise<object | undefined>;
    enterEmployeePortal(): void;
    /** Adds the previewed employee to an address while a manager looks at somebody's cabinet. */
    withPortalAs(url: string): string;
  }

  /** The cabinet's home board. Not built yet. */
  var TarkelPortalHomeBeta: { isEnabled(): boolean } | undefined;
}

export {};
