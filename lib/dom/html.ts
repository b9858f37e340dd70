import type { Html } from "../../contracts/html";

const ESCAPES: Readonly<Record<string, string>> = {
  "&": "&amp;",
  "<": "&lt;",
  ">": "&gt;",
  '"': "&quot;",
  "'": "&#039;",
};

/** `false`, `null` and `undefined` print nothing, so `${open && html`…`}` works. For "false" write `String(flag)`. */
export type HtmlValue = Html | string | number | false | null | undefined | readonly HtmlValue[];

// A registered symbol: markup crosses between scripts, and no JSON from the server can carry one.
const TRUSTED = Symbol.for("tarkel.html");

export function escapeHtml(value: unknown): string {
  return String(value ?? "").replace(/[&<>"']/g, (character) => ESCAPES[character] ?? character);
}

/** Vouches for a text as markup. Never for anything that a person typed or the server sent. */
export function raw(markup: string): Html {
  const trusted = { [TRUSTED]: true, markup, toString: () => markup };
  return trusted;
}

function print(value: HtmlValue): string {
  if (value === false) return "";
  if (Array.isArray(value)) return value.map(print).join("");
  return typeof value === "object" && value && TRUSTED in value ? String(value) : escapeHtml(value);
}

/** Markup in which every value is escaped, unless it is markup itself. Always quote attribute values. */
export function html(parts: TemplateStringsArray, ...values: HtmlValue[]): Html {
  return raw(parts.reduce((markup, part, index) => markup + print(values[index - 1]) + part));
}

/** What a person typed, such as a name or a comment: it is never translated. */
export function typed(text: string): Html {
  return html`<span data-i18n-skip>${text}</span>`;
}
