// The blocks beside the table, over the people that its filter leaves.
import type { Html } from "../../contracts/html";
import type { RailBlock } from "../../contracts/layout";
import { html, typed } from "../../lib/dom/html";
import { formatNumber, sumOf } from "../../lib/domain/money";
import { emptyBlock, listBlock, noteBlock, type Row } from "../../lib/screen/rail-blocks";
import { mean, money, percent, ratio } from "../../lib/screen/rail-figures";
import type { RankingItem } from "../../lib/screen/ranked-sheet/sheet";

interface RailData {
  cityCode: string;
  people: readonly RankingItem[];
}

/**
 * The block titles say «Топ-5» in plain text, so a new number here needs new titles too.
 */
const LISTED = 5;

const takingsOf = (people: readonly RankingItem[]) => sumOf(people, ({ takings }) => takings);
const exitsOf = (people: readonly RankingItem[]) => sumOf(people, ({ exits }) => exits);
const payOf = (people: readonly RankingItem[]) => sumOf(people, ({ pay }) => pay);

/** Those who took anything, the most first. */
function activeOf({ people }: RailData): RankingItem[] {
  // filter makes a new array, so sorting it in place leaves the caller's people as they were. Zero
  // takings are dropped here, which keeps the divisor in median above zero.
  return people.filter(({ takings }) => takings > 0).sort((one, other) => other.takings - one.takings);
}

function ratesOf({ people }: RailData): { name: string; perHour: number }[] {
  // A null rate and a rate of 0 are both dropped, so somebody without counted hours takes no place
  // in the list and does not lower the mean.
  return people
    .flatMap(({ name, perHour }) => (perHour ? [{ name, perHour }] : []))
    .sort((one, other) => other.perHour - one.perHour);
}

function totals({ people }: RailData): Html {
  return listBlock("Итого по сотрудникам", money(takingsOf(people)), [
    ["Общий сбор", money(takingsOf(people))],
    ["Выходов", formatNumber(exitsOf(people))],
    ["ЗП всего", money(payOf(people))],
    ["Сотрудников", people.length],
  ]);
}

function top(data: RailData): Html {
  const best = activeOf(data).slice(0, LISTED);
  if (!best.length) return emptyBlock("Топ-5 · по сбору");
  const rows = best.map(({ name, takings }, place): Row => [html`${place + 1}. ${typed(name)}`, money(takings)]);
  return listBlock("Топ-5 · по сбору", undefined, rows);
}

function averages(data: RailData): Html {
  const takings = takingsOf(data.people);
  // The first divisor is the number of people with takings, not the headcount that totals shows:
  // takings of 900, 300 and 0 are 1200 over 2 people.
  return listBlock("Средние", undefined, [
    ["Сбор на сотрудника", money(ratio(takings, activeOf(data).length))],
    ["Сбор на выход", money(ratio(takings, exitsOf(data.people)))],
  ]);
}

function weakest(data: RailData): Html {
  // activeOf returns a fresh array on each call, so it can be sorted again in place. With five
  // active people or fewer, this block names the same ones as top does, the least first.
  const least = activeOf(data)
    .sort((one, other) => one.takings - other.takings)
    .slice(0, LISTED);
  if (!least.length) return emptyBlock("Нужна поддержка");
  const rows = least.map(({ name, takings }): Row => [typed(name), money(takings)]);
  return listBlock("Нужна поддержка · низкий сбор", undefined, rows);
}

function fastest(data: RailData): Html {
  const rates = ratesOf(data).slice(0, LISTED);
  if (!rates.length) return emptyBlock("Сбор в час");
  const rows = rates.map(({ name, perHour }): Row => [typed(name), `${money(perHour)}/ч`]);
  return listBlock("Сбор в час · топ", undefined, rows);
}

/**
 * The key holds the city but no month, so a city keeps one note through all its months.
 */
function note({ cityCode }: RailData): Html {
  return noteBlock(`tq:staffnote:${cityCode}`, "Памятка по сотрудникам…");
}

function median(data: RailData): Html {
  const takings = activeOf(data).map((person) => person.takings);
  // The list runs from most to least, so its two ends are the extremes. With nobody active both
  // are undefined, and the check below returns before the division.
  const [most, least] = [takings[0], takings.at(-1)];
  if (!most || !least) return emptyBlock("Медиана сбора");
  // Takes one value from an odd count and two from an even one: 5 values give slice(2, 3), 4
  // values give slice(1, 3). The mean of that slice is the median, provided the list is sorted.
  const middle = takings.slice((takings.length - 1) >> 1, (takings.length >> 1) + 1);
  const spread = (most / least).toLocaleString("ru-RU", { minimumFractionDigits: 1, maximumFractionDigits: 1 });
  return listBlock("Медиана сбора", undefined, [
    ["Медиана сбора", money(mean(middle))],
    ["Разрыв макс/мин", `${spread}×`],
  ]);
}

function concentration(data: RailData): Html {
  const active = activeOf(data);
  if (!active.length) return emptyBlock("Концентрация");
  // slice stops at the end of the list, so with three active people or fewer the top three are
  // everybody and the share is the whole.
  const share = (count: number) => `${percent(takingsOf(active.slice(0, count)), takingsOf(active))}%`;
  // Rounding up gives the middle person to the strong half: of 5 active people it counts 3.
  return listBlock("Концентрация", undefined, [
    ["Топ-3 от сбора", share(3)],
    ["Сильная половина", share(Math.ceil(active.length / 2))],
  ]);
}

function core({ people }: RailData): Html {
  if (!people.length) return emptyBlock("Ядро и новички");
  // The groups leave a gap: a person with exactly 3 exits is in neither the core nor the
  // newcomers, so the three counts need not add up to the headcount.
  const count = (isCounted: (exits: number) => boolean) => people.filter(({ exits }) => isCounted(exits)).length;
  return listBlock("Ядро и новички", undefined, [
    ["Ядро (≥4 вых.)", count((exits) => exits >= 4)],
    ["Новички (1–2)", count((exits) => exits === 1 || exits === 2)],
    ["Без выходов", count((exits) => exits === 0)],
  ]);
}

function payroll({ people }: RailData): Html {
  const [takings, pay] = [takingsOf(people), payOf(people)];
  // Without takings there is nothing to take a percentage of, so the block stays empty even when
  // pay is known.
  if (!takings) return emptyBlock("ФОТ и маржа");
  return listBlock("ФОТ и маржа", undefined, [
    ["ФОТ от сбора", `${percent(pay, takings)}%`],
    ["Сбор минус ЗП", money(takings - pay)],
  ]);
}

function efficiency(data: RailData): Html {
  const rates = ratesOf(data).map(({ perHour }) => perHour);
  // The rates are sorted, so the first is the best, and its absence means that the whole list is
  // empty.
  if (!rates[0]) return emptyBlock("Сбор в час");
  return listBlock("Сбор в час", undefined, [
    ["Средний/час", `${money(mean(rates))}/ч`],
    ["Лучший/час", `${money(rates[0])}/ч`],
  ]);
}

/**
 * The renderers above expect real data. The map at the end wraps each of them, so that a block
 * draws nothing while the screen has no ranking to give.
 */
export const STAFF_BLOCKS = [
  { key: "totals", title: "Итого", render: totals },
  { key: "top", title: "Топ-5 по сбору", render: top },
  { key: "avg", title: "Средние", render: averages },
  { key: "worst", title: "Нужна поддержка", render: weakest },
  { key: "hours", title: "Сбор в час · топ", render: fastest },
  { key: "note", title: "Заметка", render: note },
  { key: "payroll", title: "ФОТ и маржа", off: true, render: payroll },
  { key: "median", title: "Медиана сбора", off: true, render: median },
  { key: "concentration", title: "Концентрация", off: true, render: concentration },
  { key: "core", title: "Ядро и новички", off: true, render: core },
  { key: "efficiency", title: "Средний сбор в час", off: true, render: efficiency },
].map(
  ({ render, ...block }): RailBlock<RailData | undefined> => ({
    ...block,
    render: (data) => (data ? render(data) : html``),
  }),
);
