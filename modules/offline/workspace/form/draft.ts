import { isCanonicallyEqual } from "../../../../lib/canonical-json";
import { isRecord, mapValues } from "../../../../lib/parse";
import type { FormDesign, FormField, Values } from "./design";

/** A form as the device keeps it. */
export interface FormDraft {
  fields: Values;
  /** What the fields held before anybody typed. */
  start: Values;
  files: readonly File[];
  /** The baseline that the form was begun with: it is compared with the server's even when a newer copy has been saved since. */
  current?: unknown;
  /** From the first attempt to send until the next edit: a repeat must be the same proposal. */
  clientKey?: string;
  preparedBody?: Record<string, unknown>;
  preparedCurrent?: unknown;
  /** It went into the outbox. */
  isPending?: boolean;
  /** What a colleague has put into fields that were typed in here, while the proposal waited. Never stored. */
  theirs?: Values;
}

/** What a proposal became: it waits or was refused, the server has proven it, or a person removed it. */
export type Fate = "queued" | "confirmed" | "removed";

const asValue = (value: unknown) => (Array.isArray(value) ? value.map(String) : String(value ?? ""));

const asValues = (stored: unknown): Values => mapValues(stored, asValue);

export function readDraft(stored: unknown): FormDraft | undefined {
  if (!isRecord(stored)) return undefined;
  const files = Array.isArray(stored.files) ? stored.files.filter((file) => file instanceof File) : [];
  return { ...stored, fields: asValues(stored.fields), start: asValues(stored.start), files };
}

/** A list of one choice shows its first as chosen, so that is what it holds. */
const startOf = ({ type, choices, start }: FormField) => start ?? (type === "select" ? choices?.[0]?.[0] : undefined);

function recordValues({ fields = [], initial = {} }: FormDesign): Values {
  return asValues(Object.fromEntries(fields.map((field) => [field.name, initial[field.name] ?? startOf(field)])));
}

/** A form as it opens: the record's values, each overridden by the draft's. */
export function beginWith(design: FormDesign, draft?: FormDraft): FormDraft {
  const start = recordValues(design);
  return { start, files: [], current: design.current, ...draft, fields: { ...start, ...draft?.fields } };
}

/**
 * A proposal that was refused and removed, as a new one on the newest baseline. A field that nobody had touched takes
 * the record's value of today, or it would overwrite what a colleague has changed since.
 */
export function begunAgain(design: FormDesign, { fields, start, files }: FormDraft): FormDraft {
  const newest = recordValues(design);
  const typed = Object.entries(fields).filter(([name, value]) => !isCanonicallyEqual(value, start[name]));
  const theirs = typed.flatMap(([name, value]) => {
    const now = newest[name] ?? "";
    return isCanonicallyEqual(now, start[name]) || isCanonicallyEqual(now, value) ? [] : [[name, now]];
  });
  return {
    fields: { ...newest, ...Object.fromEntries(typed) },
    start: newest,
    files,
    current: design.current,
    theirs: Object.fromEntries(theirs),
  };
}
