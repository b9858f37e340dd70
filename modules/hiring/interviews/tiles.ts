// The figures over the list. They follow the source filter and ignore the search.
import type { InterviewRecord } from "../../../contracts/hiring";
import type { Html } from "../../../contracts/html";
import type { RailBlock } from "../../../contracts/layout";
import { stripHtml, type Tile, tileHtml } from "../../../lib/screen/look/figures";
import { percent } from "../../../lib/screen/rail-figures";
import { fmtPct } from "../../../lib/text";
import { nextInterviewLabel } from "../next-interview";
import { countOf, type InterviewSets, type Scope, upcomingOf } from "./sets";

export interface StripData {
  sets: InterviewSets;
  /** The city's whole list. */
  held: readonly InterviewRecord[];
}

const TODAY = { caption: "Сегодня", icon: "calendar-clock" };
const TOMORROW = { caption: "Завтра", icon: "calendar" };
const WAITING = { caption: "Ожидают", icon: "hourglass", tone: "warn", note: "нужно подтвердить" } as const;

function scopeTile(scope: Scope, tile: Tile, { sets }: StripData): Html {
  const press = { "data-ivb-scope": scope };
  return tileHtml({ figure: sets[scope].length, note: nextInterviewLabel(sets[scope]), press, ...tile });
}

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
  { key: "today", title: "Сегодня", render: (data) => scopeTile("today", TODAY, data) },
  { key: "tomorrow", title: "Завтра", render: (data) => scopeTile("tomorrow", TOMORROW, data) },
  {
    key: "waiting",
    title: "Ожидают",
    render: ({ sets }) => tileHtml({ ...WAITING, figure: countOf(sets.all, "planned") }),
  },
  { key: "conv", title: "Явка", render: attendanceTile },
  { key: "overdue", title: "Просроченные", render: overdueTile },
];

/** Unlike the board's, these leave out what is past. */
export function classicTilesHtml(sets: InterviewSets, today: string, zone: string): Html {
  const upcoming = upcomingOf(sets.all, today);
  const confirmed = countOf(upcoming, "confirmed");
  return stripHtml([
    { ...TODAY, figure: sets.today.length, note: nextInterviewLabel(sets.today, zone) },
    { ...TOMORROW, figure: sets.tomorrow.length, note: nextInterviewLabel(sets.tomorrow) },
    { ...WAITING, figure: countOf(upcoming, "planned") },
    { caption: "Подтверждены", icon: "circle-check", tone: "info", figure: confirmed, note: "встреча согласована" },
  ]);
}
