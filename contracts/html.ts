/** Markup made by the `html` template: safe to put on the page. */
export interface Html {
  readonly markup: string;
  toString(): string;
}
