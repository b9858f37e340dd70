export type Values = Record<string, string | string[]>;

export interface FormField {
  name: string;
  label: string;
  /** A line of text unless said. "multi" takes several of the choices, "month" is "YYYY-MM", "date" "YYYY-MM-DD". */
  type?: "textarea" | "select" | "multi" | "number" | "month" | "date";
  /** Value and text, in the order shown. */
  choices?: readonly (readonly [value: string, text: string])[];
  /** A beginning that comes from no record. */
  start?: string | readonly string[];
}

export interface FileRule {
  label: string;
  accept?: string;
  isMany?: boolean;
  /** The size that is still taken, and what is said of a larger one. */
  limit?: readonly [bytes: number, problem: string];
  /** What the line under the field calls a chosen file. */
  chosen: "Выбрано фото" | "Выбран файл" | "Выбрано фотографий";
}

export interface Draw {
  fields: Values;
  files: readonly File[];
  /** What the proposal is compared with: that of the draft, which may be older than the newest saved copy. */
  baseline: unknown;
  clientKey: string;
}

export interface FormDesign {
  /** The same at every drawing; names the draft. */
  key: string;
  title: string;
  fields?: readonly FormField[];
  /** The saved record that the fields start from, by their names. */
  initial?: Readonly<Record<string, unknown>>;
  files?: FileRule;
  /** The body, or an error with the person's text. */
  build(draw: Draw): object | Promise<object>;

  operation: string;
  path: string;
  method?: "PATCH" | "DELETE";
  city: string | ((body: Record<string, unknown>) => string);
  entityKey: string | ((body: Record<string, unknown>) => string);
  /** The baseline of a form that has no draft; null for a creation. */
  current: unknown;
  /** The part of the baseline that this proposal stands on. */
  selectCurrent?(draw: Draw, body: Record<string, unknown>): unknown;
  /**
   * For a body that is the whole record or list after the change, and would undo an own one that its baseline does not hold
   * yet: how the names of those operations begin, and what the person reads then.
   */
  waitsForOwn?: readonly [operations: string, words: string];
}

/** A form on screen whose proposal waits. */
export interface OpenForm {
  confirm(text?: string): void;
  /** It waits for a person in the queue. */
  refuse(): void;
  /** It was refused and removed: opens the form again with its values. */
  reopen(): void;
}
