// «Точки»: what the month has brought at each point of the city.
import type { AnalysisShift } from "../../../contracts/analysis";
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { paintAround } from "../../../lib/dom/paint-around";
import { patch } from "../../../lib/dom/patch";
import { tidyDecimal } from "../../../lib/domain/analysis";
import { WEEKDAYS_SHORT, weekdayIndex } from "../../../lib/domain/calendar";
import { sumOf } from "../../../lib/domain/money";
import { bindActions } from "../../../lib/screen/actions";
import { rankedBarsHtml } from "../../../lib/screen/charts/ranked";
import { hintIcon } from "../../../lib/screen/hint-icon";
import { boardHtml, boardRowHtml } from "../../../lib/screen/look/board";
import { buttonHtml, chipHtml } from "../../../lib/screen/look/controls";
import { meterHtml, stripHtml, type Tile } from "../../../lib/screen/look/figures";
import { emptyHtml, panelGridHtml } from "../../../lib/screen/look/panels";
import type { Analysis, Tab } from "../context";
import { exitsText, moneyText } from "../days/words";
import { hourChartHtml, hourHeatHtml, peakHour, sumsByHour } from "../hours";
import { pairsHtml } from "../insights/time";
import type { MonthSheet } from "../month/sheet";
import { type PointMonth, pointsOf, UNNAMED } from "./standing";

const HINT =
  "Точки по сбору за месяц, без допродаж. Выход по маршруту поделён между его точками по времени. Нажатие раскрывает точку, и графики показывают только её.";
/** From here on a point's empty exits are worth a word. */
const MUCH_EMPTY_PERCENT = 15;
const PEOPLE_SHOWN = 6;

const nameHtml = ({ name }: PointMonth): HtmlValue => (name ? typed(name) : "Без точки");

/**
 * Compared with undefined and not by truth, because hour 0 is a real hour and gives "0:00".
 */
function peakOf(shifts: readonly AnalysisShift[]): string | undefined {
  const hour = peakHour(sumsByHour(shifts));
  return hour === undefined ? undefined : `${hour}:00`;
}

/**
 * Always about the whole city, even while one point is chosen: the caller passes all points and
 * the city's shifts.
 */
function tilesOf(points: readonly PointMonth[], shifts: readonly AnalysisShift[]): Tile[] {
  const named = points.filter(({ key }) => key !== UNNAMED);
  // Takes the first named point as the best, so it relies on `pointsOf` giving the highest takings
  // first.
  const [best] = named;
  // Takings without a point stay in the whole: 300 at the best point out of 1000, 200 of them
  // unnamed, is 30%, not 38%.
  const takings = sumOf(points, (point) => point.takings);
  const peak = peakOf(shifts);
  const tiles: (Tile | false | undefined)[] = [
    {
      caption: "Точек в работе",
      icon: "map-pin",
      tone: "info",
      size: "hero",
      figure: named.length,
      note: `${exitsText(tidyDecimal(sumOf(shifts, ({ exits }) => exits)))} за месяц · маршруты распределены`,
    },
    best &&
      takings > 0 && {
        caption: "Лучшая точка",
        icon: "crown",
        tone: "gold",
        figure: nameHtml(best),
        note: `${moneyText(best.takings)} · ${Math.round((best.takings / takings) * 100)}% сбора`,
      },
    peak !== undefined && {
      caption: "Сильный час старта",
      icon: "clock-3",
      figure: peak,
      note: "сбор целых выходов выбранного города",
    },
  ];
  // A tile whose condition failed is false or undefined by now and must not reach the strip.
  return tiles.filter((tile) => tile !== false && tile !== undefined);
}

function weekdaysHtml(shifts: readonly AnalysisShift[]): Html {
  // Each weekday gets a row, with a dash where nothing was taken, so the bars keep their places
  // from point to point. The labels and `weekdayIndex` must count from the same day.
  const rows = WEEKDAYS_SHORT.map((label, weekday) => {
    const own = shifts.filter(({ date }) => weekdayIndex(date) === weekday);
    const value = sumOf(own, ({ revenue }) => revenue);
    return { label, value, text: value > 0 ? moneyText(value) : "—" };
  });
  return rankedBarsHtml({ rows, tone: "info", isInline: true });
}

/**
 * The word about empty segments needs some takings as well: a point that brought nothing at all
 * does not get it.
 */
function detailsHtml({ shifts, people, takings, emptyShifts }: PointMonth): Html {
  // Cuts the list without sorting, so the order of `people` decides who is shown.
  const rows = people.slice(0, PEOPLE_SHOWN).map(({ name, takings: value, exits }) => ({
    label: name ? typed(name) : "Без ФИО",
    value,
    note: exitsText(exits),
  }));
  return html`${
    emptyShifts > 0 &&
    takings > 0 &&
    html`<p>${`Есть сегменты без сбора: ${emptyShifts}.`} <span class="note">Это не доказательство упущенной выручки; проверь исходные выходы.</span></p>`
  }
    <div class="analysis-columns">
      <section><h4 class="caption">Кто снимает здесь</h4>${rankedBarsHtml({ rows, tone: "info", format: moneyText })}</section>
      <section><h4 class="caption">Дни недели</h4>${weekdaysHtml(shifts)}</section>
    </div>
    <div>${buttonHtml({ label: "Сбросить", isSmall: true, marks: { "data-league-reset": true } })}</div>`;
}

/**
 * One row of the league. `most` is the full length of the meter, the same for all rows, so the
 * bars can be compared with each other.
 */
function pointHtml(point: PointMonth, most: number, isChosen: boolean): Html {
  const { key, exits, days, perHour, emptyPercent, shifts, people, takings } = point;
  // A null rate becomes false and is filtered out below, while a rate of 0 is already a text by
  // then and stays.
  const counts = [exitsText(exits), `${days} дн`, perHour !== null && `${moneyText(perHour)}/ч`];
  const peak = peakOf(shifts);
  // The first of `people` is shown as the best one, by the first word of the name; a point without
  // people or a nameless first leaves the cell out.
  const [best] = people;
  return boardRowHtml({
    key,
    title: nameHtml(point),
    note: html`${counts.filter(Boolean).join(" · ")} ${emptyPercent >= MUCH_EMPTY_PERCENT && chipHtml(`пустых ${emptyPercent}%`, "warn")}`,
    opens: { "data-league-point": key },
    details: isChosen && detailsHtml(point),
    cells: [
      html`<span class="analysis-trace">${meterHtml({ value: takings, of: most })}</span>`,
      peak && html`<span title="Пиковый час точки">${icon("clock-3")} ${peak}</span>`,
      best?.name && html`<span title="Лучший на точке">${typed(best.name.split(" ")[0] ?? "")}</span>`,
      html`<b class="amount">${moneyText(takings)}</b>`,
    ],
  });
}

/**
 * Chooses between three screens: no point shifts known, a month without any, and the full page.
 * The chosen key changes the two hour charts and opens a row, while the tiles and the pairs stay
 * with the whole sheet.
 */
function contentHtml(sheet: MonthSheet, chosenKey: string | undefined): Html {
  const { pointShifts, shifts = [] } = sheet;
  // Undefined and an empty list differ: the first means the sheet cannot tell, the second that it
  // tells of none.
  if (!pointShifts) {
    const text = "В сохранённой копии месяца нет выходов по точкам.";
    return html`<div class="panel">${emptyHtml({ icon: "cloud-off", title: "Нужна сеть", text })}</div>`;
  }
  if (pointShifts.length === 0) {
    const title = "За этот месяц выходов нет";
    return html`<div class="panel">${emptyHtml({ icon: "calendar-off", title, text: "Выбери другой месяц." })}</div>`;
  }
  const points = pointsOf(pointShifts);
  // A key that has no point in this month finds nothing, and the page falls back to the whole city
  // without an error.
  const chosen = points.find(({ key }) => key === chosenKey);
  // For the city these are whole exits and not `pointShifts`, where one exit along a route may
  // appear as several segments.
  const shown = chosen?.shifts ?? shifts;
  const scope = chosen ? nameHtml(chosen) : "выбранный город";
  return html`${stripHtml(tilesOf(points, shifts))}
    ${panelGridHtml([
      hourChartHtml(shown, html`<span>${chosen ? "Часы старта" : "Сбор выходов по часу начала"} · ${scope}</span>`),
      hourHeatHtml(shown, html`<span>Дни×часы старта · ${scope}</span>`),
      pairsHtml(sheet),
    ])}
    ${boardHtml({
      label: "Лига точек месяца",
      columns: "clamp(6rem, 18vw, 18rem) 5rem 6rem 7rem",
      filters: html`<h3 class="analysis-heading">Лига точек месяца ${hintIcon(HINT)}</h3><span class="note">нажатие раскрывает точку</span>`,
      rows: points.map((point) => pointHtml(point, points[0]?.takings ?? 0, point === chosen)),
      foot: html`<a class="btn btn-quiet btn-sm" href="#points-map">${icon("map")}Карта точек и привязка координат</a>`,
    })}`;
}

/**
 * Holds the chosen point between paintings. A press changes `chosen` and asks for a repaint, and
 * `paint` then builds the tab anew from the current sheet and that key.
 */
export function createPoints(analysis: Analysis): Tab {
  let chosen: string | undefined;

  /** A second press on the chosen point takes the choice back. */
  function choose(key: string | undefined, control: HTMLElement): void {
    // Set before the repaint, which reads it. The reset button passes undefined, which ends in no
    // choice whatever was chosen.
    chosen = key === chosen ? undefined : key;
    // Centres the painting on the pressed row, or on the control itself when it stands outside a
    // row.
    paintAround(control.closest(".board-row") ?? control, analysis.repaint);
  }

  // Bound once to the page and not to the rows, so repainting needs no new binding. The names
  // answer to the `data-league-point` and `data-league-reset` marks set in the markup above.
  bindActions(analysis.host, analysis.page, {
    click: { "league-point": choose, "league-reset": (_, control) => choose(undefined, control) },
  });

  return {
    id: "points",
    label: "Точки",
    // Only forgets the choice; the change shows with the next painting.
    reset() {
      chosen = undefined;
    },
    paint(place) {
      const sheet = analysis.sheet();
      // With no sheet yet the place is emptied, so nothing of an earlier month remains in it.
      patch(place, sheet ? contentHtml(sheet, chosen) : html``);
    },
  };
}
