/*
 * Draws the month as a bar chart with one bar a calendar day, and its takings by decade as ranked
 * bars. The calendar, not the filtered list of days, drives the chart, so days without a row still
 * keep their place on the axis. `dayTone` decides the colour of the bars and also whether the
 * legend needs an entry for idle days, which keeps the two in step.
 */
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { dayWithWeekday } from "../../../lib/domain/calendar";
import { formatDayShort } from "../../../lib/domain/dates";
import { barChartHtml } from "../../../lib/screen/charts/bars";
import { legendHtml } from "../../../lib/screen/charts/frame";
import { rankedBarsHtml } from "../../../lib/screen/charts/ranked";
import { panelHtml } from "../../../lib/screen/look/panels";
import type { Tone } from "../../../lib/screen/look/tone";
import type { CalendarDay } from "../month/stats";
import type { DaysView } from "./view";
import { exitsText, moneyText } from "./words";

/**
 * Has no entry for "worked", because `titleOf` shows the number of exits for that state.
 */
const STATE_WORDS = { excluded: "вне фильтра", ahead: "ещё впереди", unknown: "нет данных", idle: "без выходов" };

function titleOf({ date, day, state }: CalendarDay, best: string | undefined): string {
  const words = state === "worked" ? exitsText(day?.exits ?? 0) : STATE_WORDS[state];
  return `${date === best ? "★ " : ""}${dayWithWeekday(date)} · ${words}`;
}

/** A good day, a weaker one, one without takings and one without anybody are told apart before anything is read. */
export function dayTone({ state, day }: CalendarDay, mean: number | null, today: string): Tone | undefined {
  if (state === "unknown") return "muted";
  // An idle day is bad only once it is over; today stays without a tone, as it may still get
  // exits.
  if (state === "idle") return day && day.date < today ? "bad" : undefined;
  if (state !== "worked" || !day) return undefined;
  // The check for no takings comes first, so such a day is a warning even with a mean of 0.
  // Without a mean, a day with takings is "info". With a mean of 500, takings of 500 are good and
  // 499 are not.
  return day.takings <= 0 ? "warn" : mean !== null && day.takings >= mean ? "good" : "info";
}

/** One bar a day. A press opens the day under the chart. */
export function pulseHtml(view: DaysView): Html {
  const { calendar, sheet, stats, openDay } = view;
  const points = calendar.map((each) => {
    // Excluded, unknown and coming days get no data-day, and so nothing to open. The spread below
    // then leaves the marks out entirely.
    const isOpenable = each.state === "worked" || each.state === "idle";
    const marks = isOpenable && { "data-day": each.date, "aria-current": each.date === openDay && "true" };
    const title = titleOf(each, stats.best?.date);
    return { label: String(Number(each.date.slice(8))), title, ...(marks && { marks }) };
  });
  // The open day is the current one, or today when none is open; if the calendar lacks it, the
  // index is -1. A day without data gives null rather than 0, so it isn't passed off as a day
  // without takings. The dashed plan line is the same mean that `dayTone` compares with.
  const body = html`<div class="analysis-pulse">${barChartHtml({
    label: "Пульс месяца",
    points,
    series: [{ label: "сбор", tone: "info", values: calendar.map(({ day }) => day?.takings ?? null) }],
    current: calendar.findIndex(({ date }) => date === (openDay ?? sheet.todayDate)),
    toneOf: (index) => {
      const day = calendar[index];
      return day && dayTone(day, stats.mean, sheet.todayDate);
    },
    best: calendar.findIndex(({ date }) => date === stats.best?.date),
    plan: stats.mean ?? undefined,
    format: moneyText,
    empty: "Сбора в этом срезе нет",
  })}</div>`;
  return panelHtml({
    title: "Пульс месяца",
    icon: "activity",
    note: legendHtml([
      { label: "от среднего", tone: "good" },
      { label: "ниже", tone: "info" },
      ...(calendar.some((day) => dayTone(day, stats.mean, sheet.todayDate) === "bad")
        ? [{ label: "без выходов", tone: "bad" } as const]
        : []),
      { label: "средний активный день", shape: "dashed" },
    ]),
    body,
    isWide: true,
  });
}

export function decadesHtml({ stats }: DaysView): Html | false {
  const rows = ["1–10", "11–20", "21–конец"].map((label, place) => ({ label, value: stats.decades[place] ?? 0 }));
  // A month without takings gets no panel, rather than three empty bars.
  if (stats.takings <= 0) return false;
  const { best } = stats;
  return panelHtml({
    title: "Декады месяца",
    icon: "calendar-range",
    body: rankedBarsHtml({ rows, tone: "info", format: moneyText }),
    foot: best && html`<span>Лучший день · ${formatDayShort(best.date)}</span><b>${moneyText(best.takings)}</b>`,
  });
}
