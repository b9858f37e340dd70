import type { Html } from "../../contracts/html";
import { html } from "./html";

/** The attributes by which a screen finds a shared component again: `{ "data-date": day.date, disabled: isBusy }`. */
export type Marks = Readonly<Record<string, string | number | boolean | null | undefined>>;

/** Goes inside a tag. `true` is a bare attribute; `false`, `null` and `undefined` leave it out. Names come from code. */
export function marksHtml(marks: Marks = {}): Html {
  return html`${Object.entries(marks).map(([name, value]) => {
    if (value === true) return html` ${name}`;
    return value !== false && value !== null && value !== undefined && html` ${name}="${value}"`;
  })}`;
}

export function classes(...names: readonly (string | false | null | undefined)[]): string {
  return names.filter(Boolean).join(" ");
}
