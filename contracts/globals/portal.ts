declare global {
  interface Globals {
    enterEmployeePortal(): void;
    setPortalTab(tab: string): Promise<void>;
    /** Adds the previewed employee to an address while a manager looks at somebody's cabinet. */
    withPortalAs(url: string): string;
  }

  /** The cabinet's home board. Not built yet. */
  var TarkelPortalHomeBeta: { isEnabled(): boolean } | undefined;
}

export {};
