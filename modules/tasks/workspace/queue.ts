/*
 * Sorts task records into what the board shows. inScope narrows them by city and search, inQueue
 * by the chosen filter, rowsOf folds them into single and group rows, and sectionsOf orders those
 * rows and deals them out to sections; loadsOf instead gathers tasks by person. Nothing here keeps
 * state or reads the clock: today is passed in as an ISO date, so one drawing should use the same
 * value throughout. Dates are compared as text, which works because ISO dates sort in calendar
 * order.
 */
import type { TaskPerson, TaskPriority, TaskRecord } from "../../../contracts/tasks";
import { addDaysIso, isIsoDate } from "../../../lib/domain/dates";
import type { Tone } from "../../../lib/screen/look/tone";
import { isClosed, needsAttention } from "../core/rules";

/** Which tasks a view shows, and in which order. Records in, records out. */

const QUEUES = ["my_day", "attention", "all"] as const;
export type Queue = (typeof QUEUES)[number];

/** Also for a name from a saved view. */
export const asQueue = (name: unknown): Queue => QUEUES.find((queue) => queue === name) ?? "all";

/**
 * The figures overlap: one open task may count as active, overdue and in review at once.
 */
interface Counts {
  all: number;
  active: number;
  my_day: number;
  attention: number;
  overdue: number;
  review: number;
}

const isToday = ({ due_date }: TaskRecord, today: string) => due_date === today;
const isInReview = ({ status }: TaskRecord) => status === "review";
/**
 * Lateness is a flag on the record, not worked out from the date, and it stops counting once the
 * task is closed.
 */
const isOverdue = (task: TaskRecord) => !isClosed(task) && task.overdue;

export function inQueue(queue: Queue, task: TaskRecord, today: string): boolean {
  if (queue === "attention") return needsAttention(task);
  // What remains is "my_day": open tasks that are due today or in review. One in review belongs
  // here even if its date is next month or missing.
  return queue === "all" || (!isClosed(task) && (isToday(task, today) || isInReview(task)));
}

export function countsOf(tasks: readonly TaskRecord[], today: string): Counts {
  const count = (fits: (task: TaskRecord) => boolean) => tasks.filter(fits).length;
  return {
    all: tasks.length,
    active: count((task) => !isClosed(task)),
    my_day: count((task) => inQueue("my_day", task, today)),
    attention: count(needsAttention),
    overdue: count(isOverdue),
    review: count(isInReview),
  };
}

interface Scope {
  /** A code; empty for all cities. */
  city: string;
  /** As typed. */
  q: string;
}

export function inScope(tasks: readonly TaskRecord[], { city, q }: Scope, cityTitle: (code: string) => string) {
  // An empty search needs no case of its own, since every text includes the empty string. Both
  // sides are lowered by Russian rules, so case does not matter.
  const wanted = q.trim().toLocaleLowerCase("ru");
  return tasks.filter((task) => {
    if (city && task.city !== city) return false;
    // The city is searched by its title, as people see it, and not by its code.
    const texts = [task.title, task.descr, task.assignee?.name ?? "", task.author_name, cityTitle(task.city)];
    return texts.some((text) => text.toLocaleLowerCase("ru").includes(wanted));
  });
}

export const groupKeyOf = ({ group_key }: TaskRecord) => `g:${group_key ?? ""}`;
/**
 * Falls back from id to name, so two people without an id but with the same name share a row. The
 * prefix keeps these keys apart from task ids and group keys.
 */
export const personKeyOf = ({ assignee }: TaskRecord) => `p:${assignee?.id || assignee?.name || "none"}`;

/** One task, or one that was given to several people: a member for each. */
export interface Row {
  key: string;
  isGroup: boolean;
  tasks: readonly [TaskRecord, ...TaskRecord[]];
  /** Its place is elsewhere by now, or nowhere: it stays in sight while somebody is at work in the list. */
  isGone?: boolean;
}

/** A group is whole as soon as one member is in the queue, so its progress counts those who have finished. */
export function rowsOf(queued: readonly TaskRecord[], scoped: readonly TaskRecord[]): Row[] {
  // A group that has only one member is shown as a plain task.
  const isMember = ({ group_key, group_total }: TaskRecord) => Boolean(group_key) && group_total > 1;
  const single = queued
    .filter((task) => !isMember(task))
    .map(
      (task): Row => ({
        key: String(task.id),
        isGroup: false,
        tasks: [task],
      }),
    );
  // The Set gives one row per group however many members are queued, in the order in which the
  // groups first appear.
  const groups = [...new Set(queued.filter(isMember).map(groupKeyOf))].flatMap((key): Row[] => {
    // Members are taken from the scope rather than the queue: if 1 of 4 is queued, the row still
    // holds all 4. A group with nobody in scope gives no row, which also keeps the promise that a
    // row has at least one task.
    const [first, ...others] = scoped.filter((task) => isMember(task) && groupKeyOf(task) === key);
    return first ? [{ key, isGroup: true, tasks: [first, ...others] }] : [];
  });
  return [...single, ...groups];
}

/**
 * The list runs from the highest down, so one urgent member makes the whole group urgent. Closed
 * members count as well.
 */
export const priorityOf = ({ tasks }: Row): TaskPriority =>
  (["urgent", "important"] as const).find((priority) => tasks.some((task) => task.priority === priority)) ?? "normal";

/**
 * The order here is the order on the screen.
 */
const SECTIONS = [
  { code: "review", title: "На проверке", icon: "eye", tone: "info" },
  { code: "overdue", title: "Просрочены", icon: "alarm-clock", tone: "bad" },
  { code: "today", title: "Сегодня", icon: "calendar-clock", tone: "warn" },
  { code: "soon", title: "Ближайшие 7 дней", icon: "calendar-range", tone: "muted" },
  { code: "later", title: "Позже", icon: "calendar", tone: "muted" },
  { code: "closed", title: "Завершённые", icon: "archive", tone: "good" },
] as const satisfies readonly { code: string; title: string; icon: string; tone: Tone }[];

type SectionCode = (typeof SECTIONS)[number]["code"];
export type Section = (typeof SECTIONS)[number] & { rows: readonly Row[] };

/**
 * The first test that fits wins, so a group with one member in review and another overdue stands
 * under review. Closed members are set aside first, and a group is closed only when nobody is
 * left. A date exactly 7 days ahead is still "soon"; 8 days ahead, or no date, is "later".
 */
function sectionOf({ tasks }: Row, today: string): SectionCode {
  const active = tasks.filter((task) => !isClosed(task));
  const weekLater = addDaysIso(today, 7);
  if (!active.length) return "closed";
  if (active.some(isInReview)) return "review";
  if (active.some(isOverdue)) return "overdue";
  if (active.some((task) => isToday(task, today))) return "today";
  return active.some(({ due_date }) => due_date && due_date <= weekLater) ? "soon" : "later";
}

/** What has no date ends its section, and what has no time follows the others of its day. */
function dueKey({ tasks }: Row): string {
  // Takes the earliest date in the row. The filler is greater than any real date as text, so
  // undated rows sort last.
  const [date = "9999-99-99"] = tasks.flatMap(({ due_date }) => due_date || []).sort();
  return `${date} ${tasks[0].due_time || "99:99"}`;
}

export interface Placed {
  code: SectionCode;
  row: Row;
}

/** `hold` may keep rows at the places where the person has seen them. */
export function sectionsOf(
  rows: readonly Row[],
  today: string,
  hold = (placed: readonly Placed[]): readonly Placed[] => placed,
): Section[] {
  // toSorted leaves the caller's array alone and is stable: rows with equal keys keep their order
  // from rowsOf, single tasks before groups.
  const inOrder = rows.toSorted((one, other) => {
    const [before, after] = [dueKey(one), dueKey(other)];
    return before === after ? 0 : before < after ? -1 : 1;
  });
  const bySection = SECTIONS.flatMap(({ code }) =>
    inOrder.flatMap((row) => (sectionOf(row, today) === code ? { code, row } : [])),
  );
  // `hold` gets the rows already sorted and may return another order or another code for a row.
  // What it returns decides the place; nothing is sorted after it.
  const placed = hold(bySection);
  // Sections left without rows are dropped, so an empty result means there is nothing to show.
  return SECTIONS.map((section) => ({
    ...section,
    rows: placed.flatMap(({ code, row }) => (code === section.code ? row : [])),
  })).filter(({ rows: own }) => own.length > 0);
}

export interface PersonLoad {
  key: string;
  person: TaskPerson | null;
  tasks: readonly [TaskRecord, ...TaskRecord[]];
  counts: Counts;
}

/** Whoever needs a look comes first. */
export function loadsOf(tasks: readonly TaskRecord[], today: string): PersonLoad[] {
  // One overdue task weighs as much as two in review or ten active. Someone with 1 overdue and 3
  // active scores 13 and stands above someone with 2 in review and 2 active, who scores 12. Equal
  // scores go by name.
  const risk = ({ counts }: PersonLoad) => counts.overdue * 10 + counts.review * 5 + counts.active;
  const nameOf = ({ person }: PersonLoad) => person?.name ?? "Не назначен";
  return [...new Set(tasks.map(personKeyOf))]
    .flatMap((key): PersonLoad[] => {
      const [first, ...others] = tasks.filter((task) => personKeyOf(task) === key);
      if (!first) return [];
      const own = [first, ...others] as const;
      return [{ key, person: first.assignee, tasks: own, counts: countsOf(own, today) }];
    })
    .sort((one, other) => risk(other) - risk(one) || nameOf(one).localeCompare(nameOf(other), "ru"));
}

/** «17 июл»; the year only where it is another one. */
function dateShort(date: string, today: string): string {
  if (!date) return "Без срока";
  // Noon UTC together with formatting in UTC keeps the calendar day, whatever the time zone of the
  // device.
  const moment = new Date(`${date}T12:00:00Z`);
  // A text that is no real date is shown as it came, instead of as "Invalid Date".
  if (!isIsoDate(date) || Number.isNaN(moment.getTime())) return date;
  const year = date.slice(0, 4) === today.slice(0, 4) ? undefined : "numeric";
  // Russian short months may end in a dot. Only the one after the month is cut: "17 июл." becomes
  // "17 июл", and a month written without a dot stays as it is.
  return moment
    .toLocaleDateString("ru-RU", { day: "numeric", month: "short", year, timeZone: "UTC" })
    .replace(/^(\d+\s\p{L}+)\./u, "$1");
}

/**
 * The checks go from strongest to weakest. A late task shows its date without the time, and a
 * closed one due today gets the plain date, with no tone.
 */
export function dueLabel(task: TaskRecord, today: string): { text: string; tone?: Tone } {
  const { due_date, due_time } = task;
  const withTime = (text: string) => (due_time ? `${text} · ${due_time}` : text);
  if (!due_date) return { text: "Без срока" };
  if (isOverdue(task)) return { text: `Просрочено · ${dateShort(due_date, today)}`, tone: "bad" };
  if (!isClosed(task) && isToday(task, today)) return { text: withTime("Сегодня"), tone: "warn" };
  return { text: withTime(dateShort(due_date, today)) };
}
