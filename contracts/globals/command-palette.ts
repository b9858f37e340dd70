import type { SearchResult } from "../search";

declare global {
  interface Globals {
    setupCommandPalette(): void;
    /** Does nothing for a screen that this person may not see. */
    navigateRoute(route: string): void;
    focusListSearch(scope: string): void;
    openSearchResult(result: SearchResult): Promise<unknown>;
    prefillListSearch(scope: string, text: string): void;
    openWorkDayAt(date: string): void;
    openHotkeysHelp(): void;
    closeHotkeysHelp(): void;
  }
}
