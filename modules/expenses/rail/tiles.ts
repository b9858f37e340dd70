// The strip above the board.
import type { Html } from "../../../contracts/html";
import type { RailBlock } from "../../../contracts/layout";
import { dotted } from "../../../lib/dom/dotted";
import { html } from "../../../lib/dom/html";
import { NO_CATEGORY } from "../../../lib/domain/expenses";
import { meterHtml, tileHtml } from "../../../lib/screen/look/figures";
import { money, percent } from "../../../lib/screen/rail-figures";
import { fmtPct } from "../../../lib/text";
import { forecastOf, monthSaid, monthTotal, pendingOf, type RailView } from "./figures";

/**
 * A category at 1 percent of the largest is drawn at 4, so that its bar can still be seen. The sum
 * printed beside it is not changed.
 */
const SHORTEST_BAR_PERCENT = 4;

function totalTile(view: RailView): Html {
  const { expense, ad, total, pending } = monthTotal(view);
  // A pending sum of 0 leaves its part of the note out altogether.
  const left = pending ? [`ещё ждёт одобрения ${money(pending)}`] : [];
  const note = dotted([...monthSaid(view), `расход ${money(expense)}`, `реклама ${money(ad)}`, ...left]);
  return tileHtml({ caption: "Итого за месяц", icon: "wallet", tone: "bad", size: "hero", figure: money(total), note });
}

function shareTile(view: RailView): Html {
  const { report } = view;
  const tile = { caption: "Траты к обороту", icon: "percent" };
  // Only null counts as no data, so a share of 0 is still printed as a figure. A missing report
  // and a report without a share look the same.
  if (!report || report.spendPct === null) return tileHtml({ ...tile, figure: "—", note: "Нет данных" });
  // The note is given the report's own month, since the revenue and the share beside it come from
  // that report.
  const note = dotted([...monthSaid(view, report.month), `выручка ${money(report.revenue)}`]);
  return tileHtml({ ...tile, figure: fmtPct(report.spendPct), note });
}

function forecastTile(view: RailView): Html {
  const forecast = forecastOf(view);
  const tile = { caption: "Прогноз на месяц", icon: "trending-up" };
  if (!forecast) return tileHtml({ ...tile, figure: "—", note: "Нет данных" });
  const note = dotted([...monthSaid(view), `${money(forecast.perDay)} в день`]);
  return tileHtml({ ...tile, figure: money(forecast.total), note });
}

function pendingTile(view: RailView): Html {
  // With nothing pending the figure is still drawn from the sum, and only the note changes.
  const { count, sum } = pendingOf(view);
  return tileHtml({
    caption: "Ждут одобрения",
    icon: "clock",
    tone: "warn",
    figure: money(sum),
    note: count ? `${count} шт` : "Всё одобрено",
  });
}

/**
 * Bars are measured against the largest category, not the month's total: sums of 8000 and 2000
 * give bars of 100 and 25.
 */
function topCategoriesTile({ shown, chosenCategory }: RailView): Html {
  const { topCategories, uncategorized } = shown.aggregates;
  // The 1 covers an empty list, for which Math.max alone would give -Infinity, and sums that are
  // all 0, which would otherwise become the divisor.
  const largest = Math.max(1, ...topCategories.map(({ sum }) => sum));
  const rows = topCategories.map(({ name, sum }) => {
    const bar = meterHtml({
      value: Math.max(SHORTEST_BAR_PERCENT, percent(sum, largest)),
      of: 100,
      tone: "bad",
      size: "thin",
    });
    // The pressed state marks the category that is chosen now. String() spells out the word false,
    // which aria-pressed needs for a toggle that is not pressed.
    return html`<button type="button" data-finb-cat="${name}" aria-pressed="${String(name === chosenCategory)}"><span>${name}</span>${bar}<b>${money(sum)}</b></button>`;
  });
  // Stays false when no live record lacks a category. Otherwise the button carries NO_CATEGORY
  // where the rows above carry a category name.
  const unsorted =
    uncategorized.liveCount > 0 &&
    html`<button class="finb-unsorted" type="button" data-finb-cat="${NO_CATEGORY}">${`Без категории · ${uncategorized.liveCount} · ${money(uncategorized.liveSum)} → разобрать`}</button>`;
  return tileHtml({
    caption: html`<span>Топ категорий</span>${unsorted}`,
    icon: "tags",
    body: html`<div class="finb-top">${rows.length ? rows : html`<span class="note">категорий пока нет</span>`}</div>`,
  });
}

/** As high as with its figures, so that what narrows the list stands still below. */
export function awaitedTile({ key, title }: Pick<RailBlock<RailView>, "key" | "title">): Html {
  // The waiting shape is picked by key, so a key renamed in FINANCE_TILES must be renamed here
  // too, or the tile would change its height when the figures arrive.
  if (key === "topCategories") return tileHtml({ caption: title, body: html`<div class="finb-top"></div>` });
  return tileHtml({ caption: title, size: key === "total" ? "hero" : undefined, figure: "—", note: html`` });
}

export const FINANCE_TILES: readonly RailBlock<RailView>[] = [
  { key: "total", title: "Итого за месяц", render: totalTile },
  { key: "pct", title: "Траты к обороту", render: shareTile },
  { key: "forecast", title: "Прогноз на месяц", render: forecastTile },
  { key: "pending", title: "Ждут одобрения", render: pendingTile, off: true },
  { key: "topCategories", title: "Топ категорий", render: topCategoriesTile },
];
