// The figures over the list. They follow the source filter and ignore the search.
import type { InterviewRecord } from "../../../contracts/hiring";
import type { Html } from "../../../contracts/html";
import type { RailBlock } from "../../../contracts/layout";
import { stripHtml, type Tile, tileHtml } from "../../../lib/screen/look/figures";
import { percent } from "../../../lib/screen/rail-figures";
import { fmtPct } from "../../../lib/text";
import { nextInterviewLabel } from "../next-interview";
import { countOf, type InterviewSets, type Scope, upcomingOf } from "./sets";

/**
 * Attendance is counted from held, the other figures of the strip from sets.
 */
export interface StripData {
  sets: InterviewSets;
  /** The city's whole list. */
  held: readonly InterviewRecord[];
  /** Of the city. */
  zone: string;
}

/**
 * Shared by both strips without a figure, because each counts the waiting ones over a different
 * list.
 */
const WAITING = { caption: "Ожидают", icon: "hourglass", tone: "warn", note: "нужно подтвердить" } as const;

/**
 * The tile is spread last, so a figure or a press of its own would replace the ones set here.
 */
function scopeTile(scope: Scope, tile: Tile, { sets }: StripData): Html {
  return tileHtml({ figure: sets[scope].length, press: { "data-ivb-scope": scope }, ...tile });
}

/**
 * Carries no figure: scopeTile and classicTilesHtml each put in the length of the set.
 */
function todayTile({ today }: InterviewSets, zone: string): Tile {
  return { caption: "Сегодня", icon: "calendar-clock", note: nextInterviewLabel(today, zone) };
}

function tomorrowTile({ tomorrow }: InterviewSets): Tile {
  return { caption: "Завтра", icon: "calendar", note: nextInterviewLabel(tomorrow) };
}

/**
 * Only marked meetings enter the base: with 3 completed, 1 no_show and 5 planned the share is 3 of
 * 4, not 3 of 9. While nothing is marked a dash stands in place of a percentage.
 */
function attendanceTile({ held }: StripData): Html {
  const came = countOf(held, "completed");
  const marked = came + countOf(held, "no_show");
  const figure = marked ? fmtPct(percent(came, marked)) : "—";
  return tileHtml({ caption: "Явка", icon: "user-check", tone: "good", figure, note: `пришли ${came} из ${marked}` });
}

function overdueTile(data: StripData): Html {
  return scopeTile("overdue", { caption: "Просроченные", icon: "clock-alert", tone: "bad", note: "без исхода" }, data);
}

export const IVB_STRIP_BLOCKS: readonly RailBlock<StripData>[] = [
  { key: "today", title: "Сегодня", render: (data) => scopeTile("today", todayTile(data.sets, data.zone), data) },
  { key: "tomorrow", title: "Завтра", render: (data) => scopeTile("tomorrow", tomorrowTile(data.sets), data) },
  {
    key: "waiting",
    title: "Ожидают",
    // Counts planned meetings of any date, overdue and undated ones included.
    render: ({ sets }) => tileHtml({ ...WAITING, figure: countOf(sets.all, "planned") }),
  },
  { key: "conv", title: "Явка", render: attendanceTile },
  { key: "overdue", title: "Просроченные", render: overdueTile },
];

/** Unlike the board's, these leave out what is past. */
export function classicTilesHtml(sets: InterviewSets, today: string, zone: string): Html {
  // A planned meeting from yesterday is counted by the board's waiting tile but not here. One
  // without a date drops out as well, since an empty string sorts before today.
  const upcoming = upcomingOf(sets.all, today);
  const confirmed = countOf(upcoming, "confirmed");
  return stripHtml([
    { ...todayTile(sets, zone), figure: sets.today.length },
    { ...tomorrowTile(sets), figure: sets.tomorrow.length },
    { ...WAITING, figure: countOf(upcoming, "planned") },
    { caption: "Подтверждены", icon: "circle-check", tone: "info", figure: confirmed, note: "встреча согласована" },
  ]);
}
