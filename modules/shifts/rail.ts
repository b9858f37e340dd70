/*
 * Turns the week's booked slots into the summary blocks of the shifts rail. The block functions
 * that read slots take them as an unknown value; `cellsOf` and `_shiftAll` flatten that into
 * bookings carrying date, time, name and status. From there the functions count, rank or filter,
 * and return a list block, or an empty block when there is nothing to show. `registerShiftsRail`
 * hands the blocks over together with a getter for the slots.
 */
import type { RailBlock } from "../../contracts/layout";
import { typed } from "../../lib/dom/html";
import {
  COMING_STATUSES,
  datesOfWeek,
  SHIFT_STATUS_MAP,
  SHIFT_STATUSES,
  SHIFT_TIMES,
} from "../../lib/domain/shift-board";
import { globals } from "../../lib/globals";
import { asRecord, asRecords, asText } from "../../lib/parse";
import { emptyBlock, listBlock, noteBlock, type Row, registerRail } from "../../lib/screen/rail-blocks";
import { ranking, tally } from "../../lib/screen/rail-figures";
import { pluralize } from "../../lib/text";

/** The week's cells are keyed "<date>|<time>"; several people can be booked into one. */
function cellsOf(slots: unknown) {
  return Object.entries(asRecord(slots)).map(([key, entries]) => {
    const [date = "", time = ""] = key.split("|");
    // The spread comes first, so the date and time from the key win over fields of the same name
    // in the entry.
    const booking = (entry: Record<string, unknown>) => ({
      ...entry,
      date,
      time,
      name: asText(entry.name),
      status: asText(entry.status),
    });
    return { date, bookings: asRecords(entries).map(booking) };
  });
}

function _shiftAll(slots: unknown) {
  return cellsOf(slots).flatMap((cell) => cell.bookings);
}

/**
 * A booking without a name yields an empty array, which flatMap drops, so nameless bookings count
 * for nobody.
 */
function shiftsPerPerson(slots: unknown) {
  return ranking(_shiftAll(slots).flatMap((booking) => booking.name || []));
}

/**
 * A cell counts once however many people it holds: three people in one cell and one in another
 * give 2 filled slots and 4 records.
 */
function coverage(slots: unknown) {
  const filled = cellsOf(slots).filter((cell) => cell.bookings.length).length;
  if (!filled) return emptyBlock("Покрытие недели", "Неделя пустая");
  return listBlock("Покрытие недели", filled, [
    ["Слотов с людьми", filled],
    ["Записей всего", _shiftAll(slots).length],
    ["Сотрудников", shiftsPerPerson(slots).length],
  ]);
}

function calls(slots: unknown) {
  const statuses = _shiftAll(slots).map((booking) => booking.status);
  const counts: Row[] = [
    ...SHIFT_STATUSES.map(({ code, label }): Row => [label, statuses.filter((status) => status === code).length]),
    ["Заявки (самозапись)", statuses.filter((status) => status && !SHIFT_STATUS_MAP[status]).length],
  ];
  // Rows with a zero count are dropped, so a week without statuses ends in the empty block.
  const rows = counts.filter(([, count]) => count);
  return rows.length ? listBlock("Обзвон · статусы", undefined, rows) : emptyBlock("Обзвон · статусы");
}

function load(slots: unknown) {
  const people = shiftsPerPerson(slots);
  const rows = people
    .slice(0, 6)
    .map(([name, count]): Row => [typed(name), `${count} ${pluralize(count, "смена", "смены", "смен")}`]);
  return rows.length ? listBlock("Нагрузка по людям", people.length, rows) : emptyBlock("Нагрузка по людям");
}

function gaps(slots: unknown) {
  const monday = globals.state.shiftWeekStart;
  const week = monday ? datesOfWeek(monday) : [];
  // The shown week's dates start at 0, so a day without any cell still appears, and sorts first.
  const filled = new Map(week.map((date) => [date, 0]));
  for (const { date, bookings } of cellsOf(slots))
    filled.set(date, (filled.get(date) ?? 0) + Math.sign(bookings.length));
  const rows = [...filled]
    .sort(([, one], [, other]) => one - other)
    .slice(0, 7)
    .map(([date, count]): Row => [globals.formatDayShort(date), `${count}/${SHIFT_TIMES.length}`]);
  return rows.length ? listBlock("Заполнено по дням", undefined, rows) : emptyBlock("Заполнено по дням");
}

function risk(slots: unknown) {
  const atRisk = _shiftAll(slots).filter(({ status }) =>
    ["no_answer", "no_show", "quit", "rescheduled"].includes(status),
  );
  if (!atRisk.length) return emptyBlock("Под риском срыва", "Рисков нет");
  // A status without an entry in the map is shown by its raw code.
  const labels = atRisk.map(({ status }) => SHIFT_STATUS_MAP[status]?.label ?? status);
  return listBlock("Под риском срыва", atRisk.length, tally(labels));
}

function everybody(slots: unknown) {
  const rows = shiftsPerPerson(slots).map(([name, count]): Row => [typed(name), count]);
  return rows.length
    ? listBlock("Смены по людям · все", undefined, rows.slice(0, 10))
    : emptyBlock("Смены по людям · все");
}

function note() {
  return noteBlock(`tq:shiftnote:${globals.state.summaryCity}`, "Памятка по сменам…");
}

function today(slots: unknown) {
  const date = globals.cityDateIso();
  const bookings = _shiftAll(slots).filter((booking) => booking.date === date);
  if (!bookings.length) return emptyBlock("Сегодня");
  // People are counted by distinct name, so one person booked twice today adds 2 to the block's
  // figure and 1 to this row.
  return listBlock("Сегодня", bookings.length, [
    ["Людей", new Set(bookings.map((booking) => booking.name)).size],
    ["Подтверждено", bookings.filter(({ status }) => COMING_STATUSES.includes(status)).length],
  ]);
}

function peakTimes(slots: unknown) {
  const times = ranking(_shiftAll(slots).flatMap((booking) => booking.time || [])).slice(0, 5);
  // The first time of the ranking doubles as the block's figure. With no times there is no first
  // entry, and the empty block is shown.
  return times[0] ? listBlock("Пик", times[0][0], times) : emptyBlock("Пик");
}

/** The board opens as a full-width schedule, so every block starts hidden. */
export const SHIFTS_BLOCKS: readonly RailBlock<unknown>[] = [
  { key: "coverage", title: "Покрытие недели", render: coverage },
  { key: "obzvon", title: "Обзвон · статусы", render: calls },
  { key: "load", title: "Нагрузка по людям", render: load },
  { key: "gaps", title: "Заполнено по дням", render: gaps },
  { key: "risk", title: "Под риском срыва", render: risk },
  { key: "hours", title: "Смены по людям", render: everybody },
  { key: "note", title: "Заметка", render: note },
  { key: "today", title: "Сегодня", render: today },
  { key: "peak", title: "Пик", render: peakTimes },
].map((block) => ({ ...block, off: true }));

/**
 * Takes a function, not the slots themselves, because the week's data is replaced while the rail
 * stays registered.
 */
export function registerShiftsRail(slots: () => unknown): void {
  registerRail("shifts", "Блоки смен", SHIFTS_BLOCKS, slots);
}
