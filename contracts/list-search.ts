export type SearchScope = "leads" | "inventory" | "team" | "interviews";

export type SearchField = `${SearchScope}Search`;

export interface SearchConfig {
  inputId: string;
  stateKey: SearchField;
  render(): void;
}

/** A list's record as the search sees it: a field that is missing matches nothing. */
export type Searchable<Field extends string> = { readonly [Name in Field]?: unknown };

declare module "./state" {
  /** Each list's query, trimmed and in lower case; empty means no filter. */
  interface AppState extends Record<SearchField, string> {}
}
