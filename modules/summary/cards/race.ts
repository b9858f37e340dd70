/** The cities against each other on one figure of the month, from the months that have been read anyway. */
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { monthLabelRu } from "../../../lib/domain/calendar";
import { cityDot } from "../../../lib/domain/city";
import { formatAmount } from "../../../lib/domain/money";
import { type RankedRow, rankedBarsHtml } from "../../../lib/screen/charts/ranked";
import { segmentsHtml } from "../../../lib/screen/look/controls";
import { panelHtml } from "../../../lib/screen/look/panels";

/**
 * `raceHtml` folds the metric switch while the first entry is chosen, so the order matters. Each
 * value is also used as a key into a month's totals.
 */
export const RACE_METRICS = [
  { value: "sum", label: "Сбор" },
  { value: "net", label: "Чистая" },
  { value: "transfer", label: "Отправка" },
] as const;

export type RaceMetric = (typeof RACE_METRICS)[number]["value"];

interface Runner {
  code: string;
  title: string;
  currency: string;
  locale: string;
  /** Nothing while the city's month is not read. */
  value: number | undefined;
}

interface Race {
  runners: readonly Runner[];
  current: Pick<Runner, "code" | "currency">;
  metric: RaceMetric;
  month: string;
  /** The other cities of such a month are read only when they are opened. */
  isHistorical: boolean;
}

/**
 * A share of the longest bar: beside 500,000 no bar that has a value is drawn shorter than 10,000.
 * The text keeps the true sum.
 */
const SHORTEST_BAR = 0.02;

/**
 * Largest first. An unread city counts as -1, which puts it after a city that has 0.
 */
function byValue(one: Runner, other: Runner): number {
  return (other.value ?? -1) - (one.value ?? -1);
}

/**
 * With 900, 700 and 400 in order, the second is told it lacks 200 to the first, and the first that
 * it leads by 200. An unread neighbour gives no text, as there is nothing to measure against.
 */
function gapText(rivals: readonly Runner[], place: number): string {
  const [above, own, below] = [rivals[place - 1], rivals[place], rivals[place + 1]];
  if (own?.value === undefined) return "";
  const { value, currency, locale } = own;
  const gapTo = (rival: number) => formatAmount(Math.abs(rival - value), currency, locale);
  if (above) return above.value === undefined ? "" : `−${gapTo(above.value)} до «${above.title}»`;
  return below?.value === undefined ? "" : `лидер · +${gapTo(below.value)}`;
}

/**
 * Filtering makes a new array, so the sort leaves the caller's list as it was.
 */
export function raceHtml({ runners, current, metric, month, isHistorical }: Race): Html {
  // Sums in different currencies are not compared: those cities follow, without a place and a bar.
  const rivals = runners.filter(({ currency }) => currency === current.currency).sort(byValue);
  // These keep the order in which they came.
  const others = runners.filter((runner) => !rivals.includes(runner));
  // The floor of 1 keeps the scale above zero when all rivals are unread or have nothing.
  const longest = Math.max(1, ...rivals.map(({ value }) => value ?? 0));

  function rowOf(runner: Runner): RankedRow {
    const { code, title, value, currency, locale } = runner;
    // A city in another currency is not among the rivals and gets -1, which below means no place,
    // an empty bar and the unranked mark.
    const place = rivals.indexOf(runner);
    const [isCurrent, isRanked] = [code === current.code, place >= 0];
    // The gap is worked out for the city on screen; other rows get false, which adds nothing to
    // the label.
    const gap = isCurrent && gapText(rivals, place);
    // In the current month an unread rival shows dots and keeps a place; in a past one it gets a
    // dash.
    const unread = isHistorical ? "Не загружено" : "…";
    return {
      place: isRanked && (value !== undefined || !isHistorical) ? place + 1 : "—",
      label: html`${cityDot(code)}<b>${title}</b>${gap && html`<small class="note">${gap}</small>`}`,
      value: isRanked && value !== undefined ? Math.max(value, longest * SHORTEST_BAR) : 0,
      text: value === undefined ? unread : formatAmount(value, currency, locale),
      isCurrent,
      press: { "data-key": code, "data-sumb-race-city": code, "data-unranked": !isRanked, title: `Открыть ${title}` },
    };
  }

  const advice = isHistorical
    ? "Нажми город, чтобы загрузить его сводную. Сравниваются только загруженные города."
    : "Выбери показатель или нажми город, чтобы открыть его сводную.";
  return panelHtml({
    title: "Гонка городов",
    icon: "flag",
    note: html`<div data-key="metric" class="${metric === RACE_METRICS[0].value && "folds"}">${segmentsHtml({ label: "Показатель", mark: "data-sumb-race-metric", chosen: metric, choices: RACE_METRICS })}</div>`,
    body: html`<p class="note folds"><span>Сравнение городов за ${monthLabelRu(month)}.</span> <span>${advice}</span></p>
      ${rankedBarsHtml({ rows: [...rivals, ...others].map(rowOf), of: longest, hasPlaces: true, isInline: true })}`,
  });
}
