// The blocks beside the classic list.
import type { Html } from "../../../contracts/html";
import type { RailBlock } from "../../../contracts/layout";
import type { AppState } from "../../../contracts/state";
import type { RosterEmployee } from "../../../contracts/team";
import { typed } from "../../../lib/dom/html";
import { addDaysIso, formatDayShort, isCalendarDate } from "../../../lib/domain/dates";
import { compactPersonName } from "../../../lib/domain/people";
import { EMP_LEVELS, EMP_STATUSES } from "../../../lib/domain/staff-tables";
import { emptyBlock, listBlock, type Row } from "../../../lib/screen/rail-blocks";
import { withLevel, withStatus } from "./selection";

/**
 * Turns the roster into six small blocks of counts and names. The renderers take the same
 * BlockData, shape it into rows of a label and a value, and hand the rows to listBlock; all but
 * the attention block fall back to emptyBlock when they have nothing to tell. TEAM_BLOCKS ties
 * each renderer to its key and title. The renderers keep no state between calls, so a block is as
 * fresh as the data it is given.
 */
export interface BlockData {
  people: readonly RosterEmployee[];
  /**
   * An ISO date, since the code cuts the month and the day out of it by position.
   */
  today: string;
  /** The chosen filter. */
  status: string;
  /**
   * May be missing; the block of the top then treats it as an empty list.
   */
  top: AppState["leaderboardTop"];
}

/**
 * Caps the rows of new people and of birthdays. The heading still gets the full count: nine hires
 * show 9 above six names.
 */
const LISTED = 6;
/**
 * Today is day 0, so the last day looked at is 29 days ahead.
 */
const BIRTHDAY_DAYS = 30;

const nameOf = ({ full_name }: RosterEmployee) => typed(compactPersonName(full_name));
/**
 * A zero count is falsy, which is what drops its row.
 */
const withPeople = (rows: readonly Row[]) => rows.filter(([, count]) => count);

function teamBlockStatus({ people }: BlockData): Html {
  const rows = EMP_STATUSES.map(({ code, label }): Row => [label, withStatus(people, code).length]);
  // Emptiness is judged by the people, not by the rows. The total includes anyone whose status is
  // not in EMP_STATUSES, so the rows may add up to less.
  return people.length ? listBlock("По статусам", people.length, withPeople(rows)) : emptyBlock("По статусам");
}

function teamBlockLevels({ people }: BlockData): Html {
  const rows = withPeople(EMP_LEVELS.map(({ code, label }): Row => [label, withLevel(people, code).length]));
  // Here the rows decide: a team where nobody holds a listed level gets the empty block.
  return rows.length ? listBlock("По уровням", undefined, rows) : emptyBlock("По уровням");
}

function teamBlockNew({ people, today }: BlockData): Html {
  // A calendar month, not a span of days: "2024-05-17" is cut to "2024-05", and the list starts
  // over on the 1st. An empty hire date does not match.
  const rows = people
    .filter(({ hired_at }) => hired_at.startsWith(today.slice(0, 7)))
    .map((person): Row => [nameOf(person), formatDayShort(person.hired_at)]);
  if (!rows.length) return emptyBlock("Новые за месяц", "Нет новых");
  return listBlock("Новые за месяц", rows.length, rows.slice(0, LISTED));
}

function teamBlockAttention({ people }: BlockData): Html {
  // Zero counts stay visible here. The empty code picks the people whose level is blank.
  return listBlock("Требуют внимания", undefined, [
    ["Без уровня", withLevel(people, "").length],
    ["Без контактов", people.filter(({ phone, telegram }) => !phone && !telegram).length],
    ["Всего в команде", people.length],
  ]);
}

function teamBlockTop({ top = [] }: BlockData): Html {
  // Places follow the order in which the list came; the index starts at 0, hence the 1 added.
  const rows = top.map(({ name, takings }, place): Row => [typed(`${place + 1}. ${name || "—"}`), takings]);
  return rows.length ? listBlock("Топ по сбору", undefined, rows) : emptyBlock("Топ по сбору", "Открой Топ фотографов");
}

/** Whoever was born on the 29th of February has it on the 1st of March in other years. */
function isBirthday(birthDate: string, day: string): boolean {
  // For a birth date of 1996-02-29 and the day 2025-03-01, 2025-02-29 does not exist, so "03-01"
  // is compared and matches. In 2024 the date stays "02-29".
  const isMoved = birthDate.endsWith("-02-29") && !isCalendarDate(`${day.slice(0, 4)}-02-29`);
  return (isMoved ? "03-01" : birthDate.slice(5)) === day.slice(5);
}

function teamBlockDates({ people, today }: BlockData): Html {
  // Days are walked from the nearest on, and people within each day, so the rows need no sorting.
  const days = Array.from({ length: BIRTHDAY_DAYS }, (_, ahead) => addDaysIso(today, ahead));
  const rows = days.flatMap((day, ahead) =>
    people
      .filter(({ birth_date }) => isBirthday(birth_date, day))
      .map((person): Row => [nameOf(person), ahead ? `через ${ahead} дн` : "сегодня"]),
  );
  if (!rows.length) return emptyBlock("Дни рождения · 30 дней", "Нет ближайших");
  return listBlock("Дни рождения · 30 дней", rows.length, rows.slice(0, LISTED));
}

export const TEAM_BLOCKS: readonly RailBlock<BlockData>[] = [
  { key: "status", title: "По статусам", render: teamBlockStatus },
  { key: "levels", title: "По уровням", render: teamBlockLevels },
  { key: "new", title: "Новые за месяц", render: teamBlockNew },
  { key: "attention", title: "Требуют внимания", render: teamBlockAttention },
  { key: "top", title: "Топ по сбору", render: teamBlockTop },
  { key: "dates", title: "Дни рождения · 30 дней", render: teamBlockDates },
];
