// How the rouble cities share the month, and what their empty days cost.
import type { Html } from "../../../../contracts/html";
import { html } from "../../../../lib/dom/html";
import { icon } from "../../../../lib/dom/icon";
import { comparedMonths } from "../../../../lib/domain/compared";
import { sumOf } from "../../../../lib/domain/money";
import { rankedBarsHtml } from "../../../../lib/screen/charts/ranked";
import { categoriesHtml } from "../../../../lib/screen/charts/shares";
import { pluralize } from "../../../../lib/text";
import { roubles } from "../../format";
import { idleCities } from "../day-figures";
import { type Analytics, earningCities, isRunning, lastFactDay, type MonthFigures, previousOf } from "../model";
import { analyticsPanelHtml, cityNameHtml, NO_TAKINGS, signOf, verdictHtml } from "./frame";

/**
 * A percent, matched against the rounded share of the first city. At 40.4 the share reads 40 and
 * no warning appears; at 40.5 it reads 41 and the warning does.
 */
const RISKY_SHARE = 40;
/** Percentage points from which a share has moved. */
const MOVED = 0.3;
/**
 * The most rows each panel spells out. The concentration limit is handed to the chart, while the
 * other two cut the sorted rows here.
 */
const LISTED = { concentration: 5, shift: 8, idle: 6 };

/** `share` is a percent. */
function citySharesOf(figures: MonthFigures | null | undefined) {
  // A month that is absent or has no earning cities yields an empty list, which the callers take
  // as nothing to show. The division by the total below is then never reached.
  const cities = earningCities(figures);
  const total = sumOf(cities, ({ oborot }) => oborot);
  // The key prefers the city's code, because the shift panel matches a city with its own past by
  // key. The label prefers the title, because that is what people read.
  return cities.map(({ city, title, oborot }) => ({
    key: city || title,
    label: cityNameHtml(title || city),
    value: oborot,
    share: (oborot * 100) / total,
  }));
}

export function concentrationHtml(model: Analytics): Html | undefined {
  const { summary } = model;
  if (!summary) return undefined;
  const parts = citySharesOf(summary);
  // Counts on the cities arriving largest first. The shares are added before rounding, so three
  // shares of 33.3 read as 100% and not as 99%.
  const shareOfFirst = (count: number) => Math.round(sumOf(parts.slice(0, count), ({ share }) => share));
  return analyticsPanelHtml({
    title: "Концентрация сети",
    icon: "chart-pie",
    help: "Насколько месяц держится на одном городе. Больше 40% в одних руках — риск.",
    body: categoriesHtml({ parts, listed: LISTED.concentration, format: roubles, empty: NO_TAKINGS }),
    foot: parts.length > 0 && [
      html`<span><span>Топ-город даёт</span> <b>${shareOfFirst(1)}%</b> · <span>топ-3</span> — <b>${shareOfFirst(3)}%</b></span>`,
      // On the first day a city is ahead by the hours that it has worked.
      comparedMonths(model.month, model.today) &&
        shareOfFirst(1) > RISKY_SHARE &&
        html`<p class="dirb-an-warning tone-warn">${icon("triangle-alert")}Риск концентрации: потеря топ-города обвалит месяц</p>`,
    ],
  });
}

function shiftHtml(shift: number, isNew: boolean): Html {
  // A new city has no earlier share to differ from, so the word stands in for the number. Its tone
  // still follows the shift, which is then its whole share.
  const text = isNew ? "новый" : `${signOf(shift)}${Math.abs(shift).toFixed(1)} пп`;
  return verdictHtml(text, Math.abs(shift) >= MOVED ? shift > 0 : undefined);
}

/** Of the finished days. Shares make them comparable without cutting the month before. */
export function cityShiftHtml(model: Analytics): Html | undefined {
  const { summary, today } = model;
  // The running day is taken out of each city on a copy, so the other panels still see the model's
  // full figures. A city with nothing recorded for today loses nothing.
  const finished = summary && {
    ...summary,
    byCity: summary.byCity.map((city) => ({ ...city, oborot: city.oborot - (city.daily[today] ?? 0) })),
  };
  const [now, before] = [citySharesOf(finished), citySharesOf(previousOf(model))];
  // With either month lacking shares there is no shift to speak of. Without this check every city
  // would pass for a new one while the month before is still unread.
  if (!now.length || !before.length) return undefined;
  const rows = now.map(({ key, label, share }) => {
    // Undefined means that the city did not earn then, which makes it new. A city that earned only
    // in the month before gets no row, since rows come from the present cities.
    const previous = before.find((city) => city.key === key)?.share;
    const shift = share - (previous ?? 0);
    const after = shiftHtml(shift, previous === undefined);
    return { label, value: share, previous, shift, text: `${Math.round(share)}%`, after };
  });
  // Must come before the cut to the listed rows, so that the moves left out are the smallest. The
  // sign is ignored: −12.5 stands above +2.5.
  rows.sort((first, second) => Math.abs(second.shift) - Math.abs(first.shift));
  return analyticsPanelHtml({
    title: "Доли сети · сдвиг за месяц",
    note: `${isRunning(model) ? "завершённые дни · " : ""}доля города в обороте сети, к прошлому месяцу`,
    body: rankedBarsHtml({ rows: rows.slice(0, LISTED.shift), isInline: true }),
  });
}

export function idleCostHtml(model: Analytics): Html | undefined {
  // Today is not an empty day yet.
  const lastDay = lastFactDay(model) - Number(isRunning(model));
  // Without a money grid the list is empty and the panel hides. On 3 June the last day counted is
  // the 2nd, so a city that took 1000 on the 1st and nothing on the 2nd has lost 1000.
  const cities = idleCities(model.money?.grid ?? [], model.month, lastDay);
  if (!cities.length) return undefined;
  const lossOf = (some: typeof cities) => `−${roubles(sumOf(some, ({ lost }) => lost))}`;
  // These are days of cities, not dates: two cities empty on the same date count as two.
  const days = sumOf(cities, ({ emptyDays }) => emptyDays);
  // The cities past the sixth have no bar, but their loss is part of the leading figure. The foot
  // says how much of it is theirs.
  const others = cities.slice(LISTED.idle);
  const rows = cities.slice(0, LISTED.idle).map((city) => ({
    label: cityNameHtml(city.name),
    value: city.lost,
    note: `${city.emptyDays} дн.`,
    text: lossOf([city]),
  }));
  return analyticsPanelHtml({
    title: "Пустые дни · недобор",
    note: "оценка по среднему дню города",
    body: html`<div class="dirb-an-lead">
        <strong class="figure">${lossOf(cities)}</strong>
        <span class="note">${`за ${days} ${pluralize(days, "пустой день", "пустых дня", "пустых дней")} месяца`}</span>
      </div>
      ${rankedBarsHtml({ rows, tone: "bad" })}`,
    foot:
      others.length > 0 &&
      `+${others.length} ${pluralize(others.length, "город", "города", "городов")} · ${lossOf(others)}`,
  });
}
