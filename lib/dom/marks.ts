import type { Html } from "../../contracts/html";
import { escapeHtml, raw } from "./html";

/** The attributes by which a screen finds a shared component again: `{ "data-date": day.date, disabled: isBusy }`. */
export type Marks = Readonly<Record<string, string | number | boolean | null | undefined>>;

/** Goes inside a tag. `true` is a bare attribute; `false`, `null` and `undefined` leave it out. Names come from code. */
export function marksHtml(marks: Marks = {}): Html {
  let markup = "";
  for (const [name, value] of Object.entries(marks)) {
    if (value === true) markup += ` ${name}`;
    else if (value !== false && value !== null && value !== undefined) markup += ` ${name}="${escapeHtml(value)}"`;
  }
  return raw(markup);
}

export function classes(...names: readonly (string | false | null | undefined)[]): string {
  return names.filter(Boolean).join(" ");
}
