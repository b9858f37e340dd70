/** A figure day by day: the list under a pressed tile, and the bars above the table. */
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { classes } from "../../../lib/dom/marks";
import { formatDayShort } from "../../../lib/domain/dates";
import { formatNumber, sumOf } from "../../../lib/domain/money";
import { rankedBarsHtml } from "../../../lib/screen/charts/ranked";
import { iconButtonHtml } from "../../../lib/screen/look/controls";
import { money, percent } from "../../../lib/screen/rail-figures";
import type { Month } from "../month/model";
import { wholePercent } from "../percent";
import { formatOf, type SummedKpi } from "./tiles";

/**
 * A floor in per cent, so that a weak day still has a bar to see and press.
 */
const LOWEST_BAR_PERCENT = 6;

/**
 * Days at zero are left out and the rest are ranked by size without regard to sign: −500 stands
 * above 300. The bar takes the absolute value, while the text beside it keeps the minus.
 */
export function drillHtml(kpi: SummedKpi, { days, todayDate }: Month): Html {
  const format = formatOf(kpi);
  // Added up from the same days with the same `pick` as the tile's figure in `figureOf`, so the
  // heading agrees with the tile.
  const total = sumOf(days, kpi.pick);
  const rows = days
    .filter((day) => kpi.pick(day) !== 0)
    .map((day) => ({
      label: formatDayShort(day.date),
      value: Math.abs(kpi.pick(day)),
      text: format(kpi.pick(day)),
      after: `${formatNumber(percent(kpi.pick(day), total))}%`,
      isCurrent: day.date === todayDate,
    }))
    .sort((one, other) => other.value - one.value);
  const close = iconButtonHtml({
    label: "Закрыть",
    icon: "x",
    kind: "quiet",
    isSmall: true,
    marks: { "data-drill-close": true },
  });
  return html`<header class="drill-head">
      <div><p class="caption">Разбивка по дням</p><b>${kpi.label} · ${format(total)}</b></div>${close}
    </header>
    ${
      rows.length > 0
        ? rankedBarsHtml({ rows, tone: kpi.tone, size: "thin" })
        : html`<p class="dash-empty">За месяц нет значений по этому показателю.</p>`
    }`;
}

/**
 * Days without takings get no bar, so neighbouring bars need not be neighbouring dates.
 */
export function trendHtml({ days, todayDate }: Month): Html {
  const worked = days.filter(({ sum }) => sum > 0);
  // A single bar is compared with nothing.
  if (worked.length < 2) return html``;
  // At least two sums above zero are left here, so the divisions by `best` have a whole to divide
  // by.
  const best = Math.max(...worked.map(({ sum }) => sum));
  // With a best day of 1000, a day of 500 is 50% high at opacity 0.70, and a day of 20 is lifted
  // from 2% to 6% at opacity 0.41. Days that tie for the best are each marked as the record.
  const bars = worked.map(({ date, sum }) => {
    const day = formatDayShort(date);
    const hint = sum === best ? `${day} · ${money(sum)} · рекорд месяца` : `${day} · ${money(sum)}`;
    const height = Math.max(LOWEST_BAR_PERCENT, wholePercent(sum, best));
    return html`<button class="${classes("trend-bar", date === todayDate && "today", sum === best && "best")}" type="button"
        data-trend-day="${date}" style="--height:${height}%;--op:${(0.4 + (0.6 * sum) / best).toFixed(2)}"
        title="${hint}" aria-label="${day}, сбор ${money(sum)} — перейти к строке дня"></button>`;
  });
  return html`${bars}`;
}
