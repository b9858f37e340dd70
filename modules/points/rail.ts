// The blocks beside the table.
import type { Html } from "../../contracts/html";
import type { RailBlock } from "../../contracts/layout";
import { html, typed } from "../../lib/dom/html";
import { tidyDecimal } from "../../lib/domain/analysis";
import { formatNumber, sumOf } from "../../lib/domain/money";
import { emptyBlock, listBlock, noteBlock, type Row } from "../../lib/screen/rail-blocks";
import { money, ratio } from "../../lib/screen/rail-figures";
import type { RankingItem } from "../../lib/screen/ranked-sheet/sheet";

interface RailData {
  cityTitle: string;
  points: readonly RankingItem[];
}

/**
 * The headings that say «Топ-5» are written out below, so they have to change along with this
 * number.
 */
const LISTED = 5;

/**
 * Gives a new array, which lets `top` and `weakest` sort it in place without disturbing the
 * caller's points.
 */
const activeOf = ({ points }: RailData) => points.filter(({ takings }) => takings > 0);
const takingsOf = ({ points }: RailData) => sumOf(points, ({ takings }) => takings);
const exitsOf = ({ points }: RailData) => tidyDecimal(sumOf(points, ({ exits }) => exits));

/**
 * Sums run over all points; only the last row tells the active ones apart, such as "7 / 9" when
 * two took nothing.
 */
function totals(data: RailData): Html {
  return listBlock("Итого по точкам", money(takingsOf(data)), [
    ["Общий сбор", money(takingsOf(data))],
    ["Выходов", formatNumber(exitsOf(data))],
    ["ЗП общая", money(sumOf(data.points, ({ pay }) => pay))],
    ["Точек активно", `${activeOf(data).length} / ${data.points.length}`],
  ]);
}

function top(data: RailData): Html {
  const best = activeOf(data).sort((one, other) => other.takings - one.takings);
  if (!best.length) return emptyBlock("Топ-5 точек");
  const rows = best
    .slice(0, LISTED)
    .map(({ name, takings }, place): Row => [html`${place + 1}. ${typed(name)}`, money(takings)]);
  return listBlock("Топ-5 точек · по сбору", undefined, rows);
}

/**
 * Divides by the points that took something, not by all: 90 000 from 3 active points out of 5
 * gives 30 000 each. Exits of the other points still count in the total of exits.
 */
function averages(data: RailData): Html {
  const active = activeOf(data).length;
  return listBlock("Средние", undefined, [
    ["Сбор на точку", money(ratio(takingsOf(data), active))],
    ["Выходов на точку", ratio(exitsOf(data), active)],
    ["Сбор на выход", money(ratio(takingsOf(data), exitsOf(data)))],
  ]);
}

/**
 * Points without takings are left out, so this lists the lowest earners. With few points it
 * overlaps the top list: of 6 active ones, 4 stand in both.
 */
function weakest(data: RailData): Html {
  const worst = activeOf(data).sort((one, other) => one.takings - other.takings);
  if (!worst.length) return emptyBlock("Слабые точки");
  const rows = worst.slice(0, LISTED).map(({ name, takings }): Row => [typed(name), money(takings)]);
  return listBlock("Слабые точки · по сбору", undefined, rows);
}

/** Stays on the device. */
function note({ cityTitle }: RailData): Html {
  // The key contains the city's title, so each title has its own note, and a renamed city would
  // read under another key.
  return noteBlock(`tk:pointsnote:${cityTitle}`, "Памятка по точкам…", `Заметка · ${cityTitle}`);
}

export const POINTS_BLOCKS = [
  { key: "totals", title: "Итого по точкам", render: totals },
  { key: "top", title: "Топ-5 точек", render: top },
  { key: "avg", title: "Средние", render: averages },
  { key: "worst", title: "Слабые точки", render: weakest },
  { key: "note", title: "Заметка", render: note },
].map(
  ({ render, ...block }): RailBlock<RailData | undefined> => ({
    ...block,
    // Until a month is loaded there is no data and the block is empty; thanks to this check the
    // renderers above can count on having it.
    render: (data) => (data ? render(data) : html``),
  }),
);
