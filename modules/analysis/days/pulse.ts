import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { dayWithWeekday } from "../../../lib/domain/calendar";
import { formatDayShort } from "../../../lib/domain/dates";
import { formatShortMoney } from "../../../lib/domain/money";
import { barChartHtml } from "../../../lib/screen/charts/bars";
import { legendHtml } from "../../../lib/screen/charts/frame";
import { panelHtml } from "../../../lib/screen/look/panels";
import type { CalendarDay } from "../month/stats";
import { dayCardHtml } from "./day-card";
import type { DaysView } from "./view";
import { exitsText, moneyText } from "./words";

const STATE_WORDS = { excluded: "вне фильтра", ahead: "ещё впереди", unknown: "нет данных", idle: "без выходов" };

function titleOf({ date, day, state }: CalendarDay, best: string | undefined): string {
  const words = state === "worked" ? exitsText(day?.exits ?? 0) : STATE_WORDS[state];
  return `${date === best ? "★ " : ""}${dayWithWeekday(date)} · ${words}`;
}

/** One bar a day. A press opens the day under the chart. */
export function pulseHtml(view: DaysView): Html {
  const { calendar, sheet, stats, openDay } = view;
  const points = calendar.map((each) => {
    const press = (each.state === "worked" || each.state === "idle") && {
      "data-day": each.date,
      "aria-pressed": String(each.date === openDay),
    };
    const title = titleOf(each, stats.best?.date);
    return { label: String(Number(each.date.slice(8))), title, ...(press && { press }) };
  });
  const body = html`<div class="analysis-pulse">${barChartHtml({
    label: "Пульс месяца",
    points,
    series: [{ label: "сбор", tone: "info", values: calendar.map(({ day }) => day?.takings ?? null) }],
    current: calendar.findIndex(({ date }) => date === (openDay ?? sheet.todayDate)),
    plan: stats.mean > 0 ? stats.mean : undefined,
    format: moneyText,
    empty: "Сбора в этом срезе нет",
  })}</div>${openDay && dayCardHtml(view, openDay)}`;
  const decades = ["I", "II", "III"].map(
    (name, place) => html`<span>${name} <b>${formatShortMoney(stats.decades[place] ?? 0)}</b></span>`,
  );
  const best =
    stats.best && html`<span>лучший ${formatDayShort(stats.best.date)} <b>${moneyText(stats.best.takings)}</b></span>`;
  return panelHtml({
    title: "Пульс месяца",
    icon: "activity",
    note: legendHtml([
      { label: "сбор", tone: "info" },
      { label: "средний активный день", shape: "dashed" },
    ]),
    body,
    foot: html`<span class="analysis-decades">${decades}</span>${best}`,
    isWide: true,
  });
}
