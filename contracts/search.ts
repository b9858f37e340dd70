/** One entry of GET `/api/search`. */
export interface SearchResult {
  /** "employee", "shift", "expense", "lead" and "audit" have a group of their own in the palette. */
  type?: string;
  label?: string;
  sublabel?: string;
  /** A city's code. */
  city?: string;
  /** Where to go when `target` names nothing that the palette knows. */
  route?: string;
  /** Of a "task", an "expense" or a "work-day", the screen shows the task, expense or shift with that `id`. */
  target?: { kind?: string; date?: string; id?: number | string };
}

export interface SearchReply {
  ok: true;
  results: SearchResult[];
  /** How many more there are of a `type`. */
  more?: Record<string, number>;
}
