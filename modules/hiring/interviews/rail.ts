// The blocks beside the classic list. They count the city's whole list, whatever is filtered or searched.
import type { InterviewRecord } from "../../../contracts/hiring";
import type { RailBlock } from "../../../contracts/layout";
import { typed } from "../../../lib/dom/html";
import { mondayOf } from "../../../lib/domain/calendar";
import { addDaysIso, formatDayShort } from "../../../lib/domain/dates";
import { countedSource, LEAD_SOURCE_MAP } from "../../../lib/domain/staff-tables";
import { emptyBlock, listBlock, noteBlock, type Row } from "../../../lib/screen/rail-blocks";
import { percent, ranking, sum } from "../../../lib/screen/rail-figures";
import { fmtPct } from "../../../lib/text";
import { countOf, isOpen, upcomingOf } from "./sets";

interface RailData {
  interviews: readonly InterviewRecord[];
  today: string;
  city: string;
}

/**
 * The most meetings that a block lists by name.
 */
const LISTED = 6;
/**
 * A Map, so that a source code which isn't in the table gives undefined and ivBlockSources can
 * fall back to the code itself.
 */
const SOURCE_NAMES = new Map(Object.entries(LEAD_SOURCE_MAP));

function meetingRow({ name, scheduledDate, time }: InterviewRecord): Row {
  return [typed(name || "—"), `${formatDayShort(scheduledDate)} ${time}`];
}

/**
 * Seven days with the first one included: from 16 July they run to 22 July. Days without meetings
 * stay in the rows with 0, and the total covers just these seven days.
 */
function weekFrom(first: string, interviews: readonly InterviewRecord[]) {
  const days = Array.from({ length: 7 }, (_, step) => addDaysIso(first, step));
  const on = (day: string) => interviews.filter(({ scheduledDate }) => scheduledDate === day).length;
  return { total: sum(days.map(on)), rows: days.map((day): Row => [formatDayShort(day), on(day)]) };
}

/**
 * Cancelled meetings are left out of the headline: ten interviews with two cancelled make 8.
 */
function ivBlockFunnel({ interviews }: RailData) {
  return listBlock("Воронка найма", interviews.length - countOf(interviews, "cancelled"), [
    ["Запланировано", countOf(interviews, "planned")],
    ["Подтверждено", countOf(interviews, "confirmed")],
    ["Пришли", countOf(interviews, "completed")],
    ["Не пришли", countOf(interviews, "no_show")],
  ]);
}

/**
 * The share is taken from the meetings with a known outcome: 6 who came and 2 who didn't make 6 of
 * 8, or 75 percent. Cancelled ones are listed but don't enter it.
 */
function ivBlockConv({ interviews }: RailData) {
  const [came, missed] = [countOf(interviews, "completed"), countOf(interviews, "no_show")];
  return listBlock("Конверсия в выход", fmtPct(percent(came, came + missed)), [
    ["Пришли", came],
    ["Не пришли", missed],
    ["Отменено", countOf(interviews, "cancelled")],
  ]);
}

/**
 * The other side of ivBlockConv, on the same base: there 6 of 8 came, here 2 of 8 are missing, or
 * 25 percent. A change to the base has to be made in both.
 */
function ivBlockNoShare({ interviews }: RailData) {
  const [came, missed] = [countOf(interviews, "completed"), countOf(interviews, "no_show")];
  return listBlock("Доля неявок", fmtPct(percent(missed, came + missed)), [
    ["Не пришли", missed],
    ["Пришли", came],
    ["Отменено", countOf(interviews, "cancelled")],
  ]);
}

/**
 * The headline counts the rows after the cut, so it stays at six however many meetings are ahead.
 */
function ivBlockUpcoming({ interviews, today }: RailData) {
  const rows = upcomingOf(interviews, today).slice(0, LISTED).map(meetingRow);
  if (!rows.length) return emptyBlock("Ближайшие встречи", "Нет ближайших");
  return listBlock("Ближайшие встречи", rows.length, rows);
}

function ivBlockSources({ interviews }: RailData) {
  // An interview with a blank source is counted under "crm" instead of forming a nameless row.
  const ranked = ranking(interviews.map((interview) => countedSource(interview).trim() || "crm"));
  const rows = ranked.map(([source, count]): Row => [SOURCE_NAMES.get(source) ?? typed(source), count]);
  return rows.length ? listBlock("Источники", rows.length, rows) : emptyBlock("Источники");
}

function ivBlockUnconf({ interviews, today }: RailData) {
  // Two days ahead, the last one included: on 16 July the limit is 18 July. The dates are compared
  // as ISO text, which sorts as the calendar does.
  const last = addDaysIso(today, 2);
  const found = upcomingOf(interviews, today).filter((each) => each.status === "planned" && each.scheduledDate <= last);
  if (!found.length) return emptyBlock("Неподтверждённые скоро", "Все подтверждены");
  // Here the headline counts everything found, even when the rows stop at six.
  return listBlock("Неподтверждённые · 2 дня", found.length, found.slice(0, LISTED).map(meetingRow));
}

function ivBlockNote({ city }: RailData) {
  // The city is part of the key, so each city has a note of its own.
  return noteBlock(`tq:ivnote:${city}`, "Памятка по собеседованиям…", "Заметка по найму");
}

/**
 * Runs from Monday, so days of this week that are already over count too, with any status but
 * cancelled. Days without meetings are dropped from the rows.
 */
function ivBlockThisWeek({ interviews, today }: RailData) {
  const active = interviews.filter(({ status }) => status !== "cancelled");
  const { total, rows } = weekFrom(mondayOf(today), active);
  const busyDays = rows.filter(([, count]) => count);
  return total ? listBlock("На этой неделе", total, busyDays) : emptyBlock("На этой неделе");
}

/**
 * Looks ahead from today and counts open meetings only. Unlike the block of this week it keeps the
 * empty days, so free ones can be seen.
 */
function ivBlockDayLoad({ interviews, today }: RailData) {
  const { total, rows } = weekFrom(today, interviews.filter(isOpen));
  return total ? listBlock("Загрузка · 7 дней", total, rows) : emptyBlock("Загрузка · 7 дней", "Нет встреч");
}

/**
 * Whatever is upcoming and not confirmed counts as waiting: with 5 upcoming and 3 confirmed, 2
 * wait and the readiness is 3 of 5, or 60 percent.
 */
function ivBlockInWork({ interviews, today }: RailData) {
  const upcoming = upcomingOf(interviews, today);
  const confirmed = countOf(upcoming, "confirmed");
  return listBlock("В работе сейчас", upcoming.length, [
    ["Подтверждено", confirmed],
    ["Ждут подтверждения", upcoming.length - confirmed],
    ["Готовность", fmtPct(percent(confirmed, upcoming.length))],
  ]);
}

/**
 * Each render gets the same RailData and picks what it needs. The title here is fixed, while a
 * block may head itself otherwise: unconf shows «Неподтверждённые · 2 дня» once it has rows.
 */
export const INTERVIEW_BLOCKS: readonly RailBlock<RailData>[] = [
  { key: "funnel", title: "Воронка найма", render: ivBlockFunnel },
  { key: "conv", title: "Конверсия в выход", render: ivBlockConv },
  { key: "upcoming", title: "Ближайшие встречи", render: ivBlockUpcoming },
  { key: "sources", title: "Источники", render: ivBlockSources },
  { key: "unconf", title: "Неподтверждённые скоро", render: ivBlockUnconf },
  { key: "note", title: "Заметка по найму", render: ivBlockNote, off: true },
  { key: "week", title: "На этой неделе", render: ivBlockThisWeek, off: true },
  { key: "dayload", title: "Загрузка · 7 дней", render: ivBlockDayLoad, off: true },
  { key: "noshare", title: "Доля неявок", render: ivBlockNoShare, off: true },
  { key: "inwork", title: "В работе сейчас", render: ivBlockInWork, off: true },
];
