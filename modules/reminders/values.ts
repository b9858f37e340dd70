// The form's fields as a reminder: for the server, and back from what the server or a draft holds.
import type { ReminderBody, ReminderKind, ReminderRecord, ReminderState } from "../../contracts/reminders";
import { nextFireLocal } from "../../lib/domain/reminder-words";
import { asText, isRecord } from "../../lib/parse";
import type { Fields } from "../../lib/screen/form-fields";

/** The reminder that is being changed, as it stood when its change began. */
export interface Edit {
  /**
   * Together with the id goes the state that the change replaces, which lets a server notice that
   * the reminder has changed since.
   */
  id: string;
  expectedCurrent: ReminderState;
}

/**
 * The Typed type is derived from this list and fromDraft walks it, so a name added here must also
 * be supplied by typedOf and is looked up in drafts under the same name.
 */
export const FIELD_NAMES = [
  "text",
  "kind",
  "timeHm",
  "weekday",
  "monthDay",
  "intervalMin",
  "onceLocal",
  "count",
] as const;
export type Typed = Record<(typeof FIELD_NAMES)[number], string>;

/** Where the server tells neither a limit nor a next time, there is none. */
export function readRecord(item: Record<string, unknown>): ReminderRecord {
  // The default fills in only an absent countLeft, while a null passes through, so "no limit" has
  // the single form null that the row checks for.
  const { countLeft = null, ...record } = item as unknown as ReminderRecord;
  return { ...record, id: asText(item.id), countLeft, nextLocal: asText(item.nextLocal) };
}

const isKind = (kind: string): kind is ReminderKind =>
  ["once", "daily", "weekly", "monthly", "interval"].includes(kind);

/**
 * Digits alone count: "12" gives 12 and "0" gives 0, while "", "-5" and "1.5" give null.
 */
const wholeOrNull = (typed: string) => (/^\d+$/.test(typed) ? Number(typed) : null);
/**
 * Nothing becomes an empty field rather than the word "null"; a zero stays "0".
 */
const asTyped = (value: unknown) => (value === null || value === undefined ? "" : String(value));

/** A reminder keeps the clock of the device that set it; a new one goes by this device's. */
const zoneOffset = (edit?: Edit) => edit?.expectedCurrent.tzOffsetMin ?? new Date().getTimezoneOffset();

/** Every field as it stands: the kind decides which of them count. */
export function readReminder(fields: Fields, edit?: Edit): Required<ReminderBody> {
  // Trimming serves the two checks below only; the text is returned as it was read.
  const text = fields.exact("text");
  if (!text.trim()) fields.refuse("Введи текст напоминания", "text");
  if (text.trim().length < 2) fields.refuse("Слишком коротко: хотя бы 2 символа", "text");
  const kind = fields.text("kind") || "daily";
  // From here on `kind` is taken for a valid one, so refuse must not return.
  if (!isKind(kind)) fields.refuse("Выбери, как часто напоминать", "kind");
  const whole = (name: string) => wholeOrNull(fields.text(name));
  // Read whatever the kind, because the result carries every field; directBody is what narrows
  // them.
  const [timeHm, onceLocal, monthDay, intervalMin] = [
    fields.text("timeHm"),
    fields.text("onceLocal"),
    whole("monthDay"),
    whole("intervalMin"),
  ];
  if (kind === "once" && !onceLocal) fields.refuse("Укажи дату и время", "onceLocal");
  // "0" fails as falsy, "32" by the bound, and "abc" because it became null.
  if (kind === "monthly" && !(monthDay && monthDay <= 31)) fields.refuse("Укажи число от 1 до 31", "monthDay");
  if (kind === "interval" && !intervalMin) fields.refuse("Укажи, через сколько минут напоминать", "intervalMin");
  if (kind !== "once" && kind !== "interval" && !timeHm) fields.refuse("Укажи время", "timeHm");
  const count = whole("count");
  // Null stands for both an empty field and an unreadable one, so the typed text decides: empty
  // means no limit, "3.5" is refused. A typed 0 passes and is returned as null, again no limit.
  if (count === null && fields.text("count")) fields.refuse("Укажи число повторов целым числом", "count");
  return {
    text,
    kind,
    timeHm,
    weekday: whole("weekday"),
    monthDay,
    intervalMin,
    tzOffsetMin: zoneOffset(edit),
    onceLocal: onceLocal.replace("T", " "),
    count: count || null,
  };
}

/** For a server that takes changes directly, with the kind's own fields alone. */
export function directBody(reminder: Required<ReminderBody>): Partial<ReminderBody> {
  const { text, kind, tzOffsetMin, count, timeHm, weekday, monthDay, intervalMin, onceLocal } = reminder;
  // All five sets are built and the kind picks one: a weekly reminder sends its time and weekday
  // but no monthDay, even if that field was filled in.
  const own = {
    once: { onceLocal },
    daily: { timeHm },
    weekly: { timeHm, weekday },
    monthly: { timeHm, monthDay },
    interval: { intervalMin },
  };
  return { text, kind, tzOffsetMin, count, ...own[kind] };
}

/**
 * Turns a stored state back into form fields. The count field receives countLeft, the repeats that
 * remain, and onceLocal is worked out only for a reminder that fires once.
 */
export function typedOf(state: ReminderState): Typed {
  const { text, kind, timeHm, weekday, monthDay, intervalMin, countLeft } = state;
  return {
    text,
    kind,
    timeHm,
    weekday: asTyped(weekday),
    monthDay: asTyped(monthDay),
    intervalMin: asTyped(intervalMin),
    onceLocal: kind === "once" ? nextFireLocal(state) : "",
    count: asTyped(countLeft),
  };
}

/**
 * Numbers are stored parsed, so a field that is not a whole number is kept as null and comes back
 * empty. A new reminder is marked by an empty entityId and a null expectedCurrent, which fromDraft
 * reads back.
 */
export function draftOf(typed: Typed, edit?: Edit): Record<string, unknown> {
  const { text: remText, kind: remKind, timeHm, onceLocal } = typed;
  return {
    remText,
    remKind,
    timeHm,
    onceLocal,
    tzOffsetMin: zoneOffset(edit),
    weekday: wholeOrNull(typed.weekday),
    monthDay: wholeOrNull(typed.monthDay),
    intervalMin: wholeOrNull(typed.intervalMin),
    count: wholeOrNull(typed.count),
    entityId: edit?.id ?? "",
    expectedCurrent: edit?.expectedCurrent ?? null,
  };
}

export function fromDraft(draft: Record<string, unknown>): { typed: Typed; edit: Edit | undefined } {
  const { remText, remKind, entityId, expectedCurrent, ...others } = draft;
  const values: Record<string, unknown> = { ...others, text: remText, kind: remKind };
  // Only the known names are taken, so the draft's tzOffsetMin is left out, and a field missing
  // from the draft becomes an empty string.
  const typed = Object.fromEntries(FIELD_NAMES.map((name) => [name, asTyped(values[name])])) as Typed;
  // Both the id and the state are needed to go on with an edit; with either missing, the draft
  // opens as a new reminder.
  const isEdit = typeof entityId === "string" && entityId !== "" && isRecord(expectedCurrent);
  return {
    typed,
    edit: isEdit ? { id: entityId, expectedCurrent: expectedCurrent as unknown as ReminderState } : undefined,
  };
}
