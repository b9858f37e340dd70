/*
 * Reads the task fields of a request body into typed values, and refuses what does not fit. The
 * table of readers is the single source: the field type and the list of names both derive from it.
 * readFields runs the readers for the names it is given over a body filled up with blanks, and
 * readGiven narrows those names to what was sent.
 */
import type { TaskCheck } from "../../contracts/tasks";
import { asText, isRecord } from "../../lib/parse";
import { isClockTime, readChoice, readDate, readText } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";

const MOST_CHECKS = 20;

function readTitle(value: unknown): string {
  const title = readText(value, "Название").trim();
  if (!title) throw new Refusal(422, "Напишите, что сделать");
  return title;
}

function readDue(value: unknown): string {
  if (!value) throw new Refusal(422, "Укажите срок");
  return readDate(value);
}

/**
 * An empty time passes and stays empty: the task then has a due date alone.
 */
function readTime(value: unknown): string {
  const time = asText(value);
  if (time && !isClockTime(time)) throw new Refusal(422, "Укажи время в виде ЧЧ:ММ");
  return time;
}

/** New items come as bare texts, edited ones with their ticks. Blank ones are dropped. */
function readChecklist(value: unknown): TaskCheck[] {
  if (!Array.isArray(value)) throw new Refusal(400, "Чек-лист: нужен список");
  if (value.length > MOST_CHECKS) throw new Refusal(422, "Максимум 20 пунктов чек-листа");
  return value
    .map((item): TaskCheck => {
      // The bare text "Call" becomes { text: "Call", done: 0 }. The limit above counts blank items
      // too, as they are dropped later.
      const { text, done } = isRecord(item) ? item : { text: item, done: 0 };
      return { text: readText(text, "Пункт чек-листа").trim(), done: done ? 1 : 0 };
    })
    .filter(({ text }) => text);
}

const readers = {
  title: readTitle,
  descr: (value: unknown) => readText(value, "Описание", 4000).trim(),
  due_date: readDue,
  due_time: readTime,
  priority: (value: unknown) => readChoice(value, "Приоритет", ["normal", "important", "urgent"]),
  // Just these three forms mean yes; the text "true" does not.
  need_photo: (value: unknown) => [true, 1, "1"].some((yes) => yes === value),
  checklist: readChecklist,
};

type Fields = { [Name in keyof typeof readers]: ReturnType<(typeof readers)[Name]> };

/**
 * Title and due date are missing on purpose of the demand below: their readers must meet the gap
 * and refuse it.
 */
const BLANK: Body = { descr: "", due_time: "", priority: "normal", need_photo: false, checklist: [] };

const FIELD_NAMES = Object.keys(readers) as (keyof Fields)[];
export const ASSIGNMENT = ["title", "descr", "priority", "need_photo", "checklist"] as const;

/** What the body leaves out is blank; a title and a date are demanded. */
export function readFields<Name extends keyof Fields>(body: Body, names: readonly Name[]): Pick<Fields, Name> {
  // Blanks replace what is absent, not what is null: a null checklist still reaches its reader and
  // is refused.
  const sent = { ...BLANK, ...body };
  return Object.fromEntries(names.map((name) => [name, readers[name](sent[name])])) as Pick<Fields, Name>;
}

/** For a change: only the fields that the body names. */
export function readGiven(body: Body): Partial<Fields> {
  return readFields(
    body,
    FIELD_NAMES.filter((name) => body[name] !== undefined),
  );
}
