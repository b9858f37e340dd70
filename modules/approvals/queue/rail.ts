// The blocks beside the classic list. Sums, means and shares are each currency's own.

import type { Html } from "../../../contracts/html";
import type { RailBlock } from "../../../contracts/layout";
import { html, typed } from "../../../lib/dom/html";
import { formatDayShort } from "../../../lib/domain/dates";
import { EXPENSE_KIND_LABELS } from "../../../lib/domain/expenses";
import { sumOf } from "../../../lib/domain/money";
import { currencySign } from "../../../lib/screen/money-field";
import { emptyBlock, listBlock, type Row } from "../../../lib/screen/rail-blocks";
import { mean, percent } from "../../../lib/screen/rail-figures";
import { fmtPct } from "../../../lib/text";
import { moneyOf, totalOf, totalsOf } from "../wording";
import { byCity, daysSince, oldestFirst, type QueueItem } from "./items";

/**
 * Turns the list of waiting expenses into small blocks of figures. Each renderer in the closing
 * table takes the whole list and returns markup, keeping no state between calls. Amounts are split
 * by currency, then summed, averaged or ranked inside each part, and the parts meet again only as
 * text or rows. Given an empty list, every renderer but the one comparing the two kinds returns an
 * empty block before it computes anything.
 */
type Items = readonly QueueItem[];

const sumIn = (items: Items) => sumOf(items, ({ amount }) => amount);
const ofKind = (items: Items, wanted: QueueItem["kind"]) => items.filter(({ kind }) => kind === wanted);
const ageOf = ({ date }: QueueItem) => Math.round(daysSince(date));
const daysText = (days: number) => `${days} дн`;

function byCurrency(items: Items): { currencyCode: string; own: QueueItem[] }[] {
  // The filter gives each currency a fresh array in the incoming order, so a caller may sort `own`
  // in place without disturbing the shared list.
  return [...totalsOf(items).keys()].map((currencyCode) => ({
    currencyCode,
    own: items.filter((item) => item.currencyCode === currencyCode),
  }));
}

/**
 * Every currency enters `totalOf` as one ready mean, so nothing is left there to add up: 100 ₽,
 * 300 ₽ and 5000 ₸ become 200 ₽ and 5000 ₸.
 */
function meanOf(items: Items): string {
  return totalOf(
    byCurrency(items).map(({ currencyCode, own }) => ({ currencyCode, amount: mean(own.map(({ amount }) => amount)) })),
  );
}

function adShareOf(items: Items): string {
  const currencies = byCurrency(items);
  const shares = currencies.map(({ currencyCode, own }) => {
    // Part and whole both come from `own`: 300 in ads out of 1200 in that currency is a quarter.
    const share = fmtPct(percent(sumIn(ofKind(own, "ad")), sumIn(own)));
    return currencies.length > 1 ? `${share} (${currencySign(currencyCode)})` : share;
  });
  // Without items the join is an empty string and the fallback prints a zero share. The kinds
  // block depends on this, having no empty state of its own.
  return shares.join(" · ") || fmtPct(0);
}

function kindRow(label: string, items: Items, figureOf: (items: Items) => string): Row {
  return [label, `${figureOf(items)} · ${items.length}`];
}

function apvBlockPending(items: Items): Html {
  if (!items.length) return emptyBlock("Ждут одобрения", "Всё одобрено");
  return listBlock("Ждут одобрения", totalOf(items), [
    ["Расходов", items.length],
    ["Средний расход", meanOf(items)],
    ["Городов", byCity(items).length],
  ]);
}

function apvBlockCities(items: Items): Html {
  if (!items.length) return emptyBlock("По городам");
  const rows = byCurrency(items).flatMap(({ own }) =>
    byCity(own)
      .sort((first, second) => sumIn(second.items) - sumIn(first.items))
      .slice(0, 8)
      .map((group): Row => [typed(group.title), totalOf(group.items)]),
  );
  // Cities are counted over the whole list, so the figure can exceed the rows, which stop at eight
  // for each currency.
  return listBlock("По городам", byCity(items).length, rows);
}

function apvBlockKinds(items: Items): Html {
  return listBlock("Расход vs Расход Ад", totalOf(items), [
    kindRow("Расход", ofKind(items, "expense"), totalOf),
    kindRow("Расход Ад", ofKind(items, "ad"), totalOf),
    ["Доля Ад", adShareOf(items)],
  ]);
}

function apvBlockLargest(items: Items): Html {
  if (!items.length) return emptyBlock("Крупнейшие");
  // Amounts in different currencies cannot be ranked against each other, hence up to five for each
  // currency and not five overall.
  const tops = byCurrency(items).map(({ own }) =>
    own.sort((first, second) => second.amount - first.amount).slice(0, 5),
  );
  const rows = tops
    .flat()
    .map(
      (item): Row => [html`${typed(item.cityTitle)} · <span>${EXPENSE_KIND_LABELS[item.kind]}</span>`, moneyOf(item)],
    );
  // Only the first of each sorted top goes into the heading: 900 ₽, 400 ₽ and 5000 ₸ give 900 ₽
  // and 5000 ₸.
  return listBlock("Крупнейшие на одобрении", totalOf(tops.flatMap((top) => top.slice(0, 1))), rows);
}

function apvBlockOldest(items: Items): Html {
  if (!items.length) return emptyBlock("Дольше всего ждут");
  const rows = oldestFirst(items)
    .slice(0, 5)
    .map(
      (item): Row => [
        html`<span>${formatDayShort(item.date)}</span> · ${typed(item.cityTitle)}`,
        daysText(ageOf(item)),
      ],
    );
  return listBlock("Дольше всего ждут", undefined, rows);
}

function apvBlockAvg(items: Items): Html {
  // This also keeps `Math.max` below from running on no ages, which would yield -Infinity.
  if (!items.length) return emptyBlock("Средняя давность");
  // Ages are whole days from here on: 7.4 becomes 7 and is not counted as older than seven, while
  // 7.6 becomes 8 and is.
  const ages = items.map(ageOf);
  return listBlock("Давность ожидания", daysText(mean(ages)), [
    ["Средняя давность", daysText(mean(ages))],
    ["Старше 7 дней", ages.filter((age) => age > 7).length],
    ["Самый старый", daysText(Math.max(...ages))],
  ]);
}

function apvBlockAdShare(items: Items): Html {
  if (!items.length) return emptyBlock("Средний чек по типу");
  return listBlock("Средний чек по типу", adShareOf(items), [
    kindRow("Чек · Расход", ofKind(items, "expense"), meanOf),
    kindRow("Чек · Расход Ад", ofKind(items, "ad"), meanOf),
    ["Доля рекламы в сумме", adShareOf(items)],
  ]);
}

function apvBlockCommented(items: Items): Html {
  if (!items.length) return emptyBlock("Качество заявок");
  const bare = items.filter(({ comment }) => !comment);
  const commented = items.length - bare.length;
  // The share goes by the number of expenses, not by their amounts: three bare ones out of ten
  // leave seven tenths.
  return listBlock("Качество заявок · описание", fmtPct(percent(commented, items.length)), [
    ["С комментарием", commented],
    ["Без описания", bare.length],
    ["Сумма без описания", totalOf(bare)],
  ]);
}

/**
 * A title here is separate from the heading its renderer prints, and the two can differ, as they
 * do for `largest`. Renaming a block means looking at both.
 */
export const APPROVALS_BLOCKS: readonly RailBlock<Items>[] = [
  { key: "pending", title: "Ждут одобрения", render: apvBlockPending },
  { key: "cities", title: "По городам", render: apvBlockCities },
  { key: "kinds", title: "Расход vs Расход Ад", render: apvBlockKinds },
  { key: "largest", title: "Крупнейшие", render: apvBlockLargest },
  { key: "oldest", title: "Дольше всего ждут", render: apvBlockOldest },
  { key: "avg", title: "Давность ожидания", render: apvBlockAvg, off: true },
  { key: "adShare", title: "Средний чек по типу", render: apvBlockAdShare, off: true },
  { key: "commented", title: "Качество заявок", render: apvBlockCommented, off: true },
];
