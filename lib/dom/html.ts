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

const UNSAFE = /[&<>"']/;
const EACH_UNSAFE = new RegExp(UNSAFE, "g");

export function escapeHtml(value: unknown): string {
  const text = typeof value === "string" ? value : String(value ?? "");
  // Hardly any text needs it, and a screen has ten thousand of them.
  return UNSAFE.test(text) ? text.replace(EACH_UNSAFE, (character) => ESCAPES[character] ?? character) : text;
}

/** A class, because a screen's repaint makes thousands. */
class Trusted implements Html {
  readonly markup: string;

  constructor(markup: string) {
    this.markup = markup;
  }

  toString(): string {
    return this.markup;
  }
}
Reflect.set(Trusted.prototype, TRUSTED, true);

/** Vouches for a text as markup. Never for anything that a person typed or the server sent. */
export function raw(markup: string): Html {
  return new Trusted(markup);
}

function print(value: HtmlValue): string {
  if (typeof value === "string") return escapeHtml(value);
  if (value === false || value === null || value === undefined) return "";
  if (typeof value !== "object") return escapeHtml(value);
  if (TRUSTED in value) return String(value);
  if (!Array.isArray(value)) return escapeHtml(value);
  let markup = "";
  for (const part of value) markup += print(part);
  return markup;
}

/** Markup in which every value is escaped, unless it is markup itself. Always quote attribute values. */
export function html(parts: TemplateStringsArray, ...values: HtmlValue[]): Html {
  let markup = parts[0] ?? "";
  for (const [index, value] of values.entries()) markup += print(value) + parts[index + 1];
  return raw(markup);
}

/** What a person typed, such as a name or a comment: it is never translated. */
export function typed(text: string): Html {
  return html`<span data-i18n-skip>${text}</span>`;
}
