/** The blocks beside «Сводка». */
import type { DirectorDay, DirectorKpis, DirectorMonth } from "../../../contracts/director";
import type { Html } from "../../../contracts/html";
import type { RailBlock } from "../../../contracts/layout";
import { html } from "../../../lib/dom/html";
import { addMonthsIso, monthLabelRu } from "../../../lib/domain/calendar";
import { unplannedText } from "../../../lib/domain/counts";
import { formatDayShort } from "../../../lib/domain/dates";
import { formatNumber, sumOf } from "../../../lib/domain/money";
import { blockHead, emptyBlock, listBlock, noteBlock, type Row } from "../../../lib/screen/rail-blocks";
import { percent } from "../../../lib/screen/rail-figures";
import { fmtPct, roubles } from "../format";
import { type ComparedMonth, changeOf, partnerName, settlementOf } from "./figures";
import { dirSparkline } from "./hero";

/**
 * Colours a text by the sign of its value and leaves the text alone. Zero gets neither class, so a
 * settled balance stays neutral: 200 is positive, −200 negative.
 */
function signed(value: number, text: string): Html {
  const sign = value > 0 ? "dir-balance-pos" : "dir-balance-neg";
  return html`<span class="${value !== 0 && sign}">${text}</span>`;
}

/** All that «Общий расход» holds, so that the lines add up to it. */
function expenseItems({ kpis }: DirectorMonth, adLabel: string): [string, number][] {
  const items: [string, number][] = [
    [adLabel, kpis.adExpense],
    ["Расход", kpis.expense],
    ["Бонус", kpis.bonus],
    ["Дир-расход", kpis.dirExpense],
  ];
  // A zero bonus is left out, which does not change the sum of the lines. The amounts stay raw
  // numbers, as one block prints them in roubles and another as shares.
  return kpis.referralBonus ? [...items, ["Агронабор", kpis.referralBonus]] : items;
}

/** Before the month's first day has ended there is none. */
const averageDayText = ({ forecast: { avgDay } }: DirectorKpis) => (avgDay > 0 ? roubles(avgDay) : "—");

function dirBlockOborot({ summary: { kpis } }: ComparedMonth): Html {
  return listBlock("Оборот за месяц", roubles(kpis.oborot), [
    ["Дней с выручкой", kpis.daysWithRevenue],
    ["Средний день", averageDayText(kpis)],
  ]);
}

/**
 * The ratios come ready in the KPIs. One that is null shows as a dash, not as 0%.
 */
function dirBlockChistaya({ summary: { kpis } }: ComparedMonth): Html {
  return listBlock("Чистая", roubles(kpis.chistaya), [
    ["Маржа после Дир", fmtPct(kpis.ratios.marginAfterDir)],
    ["Чистая после Дир", roubles(kpis.ratios.chistayaAfterDir)],
  ]);
}

function dirBlockExpenses({ summary }: ComparedMonth): Html {
  // The same items feed `dirBlockStructure`, which only names the advertising line differently.
  const rows = expenseItems(summary, "Расход АД").map(([label, amount]): Row => [label, roubles(amount)]);
  return listBlock("Разбивка расхода", roubles(summary.kpis.totalExpense), rows);
}

function dirBlockRatios({ summary: { kpis } }: ComparedMonth): Html {
  return listBlock("Коэффициенты", undefined, [
    ["Расходы / Оборот", fmtPct(kpis.ratios.expenseToOborot)],
    ["Расход АД / Оборот", fmtPct(kpis.ratios.adToOborot)],
    ["Маржа после Дир", fmtPct(kpis.ratios.marginAfterDir)],
  ]);
}

function dirBlockForecast({ summary: { kpis } }: ComparedMonth): Html {
  const { monthForecast, factOborot, forecastDonePct, unplannedCities } = kpis.forecast;
  const rows: Row[] = [
    ["Факт", roubles(factOborot)],
    ["Средний день", averageDayText(kpis)],
    ["Выполнение", fmtPct(forecastDonePct)],
  ];
  // The foot stays empty when there is no text about cities without a plan.
  return listBlock("Прогноз месяца", roubles(monthForecast), rows, unplannedText(unplannedCities) || "");
}

function dirBlockSplit({ summary }: ComparedMonth): Html {
  const rows = summary.split.partners.map((partner): Row => {
    // A partner without a settlement entry gets zeros from `settlementOf`, so the row is still
    // there, uncoloured.
    const { balance } = settlementOf(summary, partner.key);
    return [partnerName(partner), signed(balance, roubles(balance))];
  });
  if (rows.length === 0) return emptyBlock("Дележ владельцев", "Доли не заданы");
  return listBlock("Дележ владельцев", undefined, rows, "Остаток к выплате");
}

function dirBlockNote({ summary: { month } }: ComparedMonth): Html {
  // The month is part of the storage key, so every month has a note of its own.
  return noteBlock(`tq:dirnote:${month}`, "Памятка по дирекции…", `Заметка дирекции · ${monthLabelRu(month)}`);
}

function dirBlockTrend(shown: ComparedMonth): Html {
  const { month, days, kpis } = shown.summary;
  // With the switch off the earlier month is taken out before drawing. The line for it, the
  // «Пунктир» row and the hint in the foot all depend on this one value, so they cannot disagree.
  const previous = shown.compares ? shown.previous : undefined;
  const sparkline = dirSparkline({ ...shown, previous });
  // `dirSparkline` gives false for fewer than two days up to the cut, for example on the first of
  // the running month.
  if (!sparkline) return emptyBlock("Тренд месяца", "Мало данных");
  return html`${blockHead(`Тренд оборота · ${monthLabelRu(month)}`, roubles(kpis.oborot))}
    <div class="dir-trend-spark tone-info">${sparkline}</div>
    <div class="msum-list">
      <div class="msum-row"><span>Средний день</span><b>${averageDayText(kpis)}</b></div>
      <div class="msum-row"><span>Пик дня</span><b>${roubles(Math.max(0, ...days.map(({ oborot }) => oborot)))}</b></div>
      ${previous && html`<div class="msum-row"><span>Пунктир</span><b>прошлый месяц</b></div>`}
    </div>
    ${!previous && html`<div class="dash-foot">Включи «± прошлый месяц» для сравнения</div>`}`;
}

function dirBlockCompare(shown: ComparedMonth): Html {
  const { summary, previous, compares } = shown;
  // The switch is checked before the data: with it off, a message about loading would promise a
  // comparison that does not come.
  if (!compares) return emptyBlock("Сравнение месяцев", "Включи «± прошлый месяц»");
  if (!previous) return emptyBlock("Сравнение месяцев", "Прошлый месяц загружается…");
  // The two numbers of a row cover different spans. The amount is the month's sum from the KPIs or
  // totals, while the change sets finished days against the same days of the month before.
  const row = (label: string, amount: number, amountOf: (day: DirectorDay) => number): Row => {
    const change = changeOf(shown, amountOf);
    // A rise gets its plus here, so 12 reads as «+12%». No change to compare gives a dash, while a
    // change of zero is printed without a colour.
    const delta = change === null ? "—" : signed(change, `${change > 0 ? "+" : ""}${formatNumber(change)}%`);
    return [label, html`${roubles(amount)} <small>${delta}</small>`];
  };
  const { kpis, totals } = summary;
  // These are the same five parts that `expenseItems` lists for the month. A part added to one has
  // to be added to the other, or the change would no longer describe the amount beside it.
  const spentOn = ({ adExpense, expense, bonus, referralBonus, dirExpense }: DirectorDay) =>
    adExpense + expense + bonus + referralBonus + dirExpense;
  const rows = [
    row("Оборот", kpis.oborot, ({ oborot }) => oborot),
    row("Чистая", kpis.chistaya, ({ net }) => net),
    row("Общий расход", kpis.totalExpense, spentOn),
    row("Отправка", totals.transfer, ({ transfer }) => transfer),
  ];
  return listBlock(
    `Сравнение · ${monthLabelRu(addMonthsIso(summary.month, -1))}`,
    undefined,
    rows,
    "Δ% к прошлому месяцу",
  );
}

function dirBlockTransfer({ summary: { totals, kpis } }: ComparedMonth): Html {
  // The owners divide what was sent less the directors' expense: 100 000 sent and 20 000 spent
  // leave 80 000, which is 20% of a turnover of 400 000. A negative expense is a return and raises
  // the base.
  const base = totals.transfer - kpis.dirExpense;
  const rows: Row[] = [
    ["Отправка всего", roubles(totals.transfer)],
    ["− Дир-расход", roubles(kpis.dirExpense)],
    ["Базис дележа", roubles(base)],
    ["Базис / Оборот", fmtPct(percent(base, kpis.oborot))],
  ];
  return listBlock("Отправка → дележ", roubles(base), rows, "Что делят владельцы = Отправка − Дир-расход");
}

function dirBlockSettle({ summary }: ComparedMonth): Html {
  // Partners without an entry count as zeros, so the number of owners in the foot still includes
  // them.
  const entries = summary.split.partners.map(({ key }) => settlementOf(summary, key));
  if (entries.length === 0) return emptyBlock("Расчёт с владельцами", "Доли не заданы");
  // Sums one field over all the owners. What one owner was overpaid therefore offsets what another
  // is still owed.
  const total = (field: keyof (typeof entries)[number]) => sumOf(entries, (entry) => entry[field]);
  // Kept within 0 and 100, so 1 200 paid out of 1 000 shows 100% and not 120%. The row appears
  // only when the available sum is above zero, and the balance row still tells of the excess.
  const paidPercent = Math.min(100, Math.max(0, percent(total("paid"), total("available"))));
  // A row whose condition fails is false here and is dropped by the filter below, so the rest keep
  // their order.
  const rows: (Row | false)[] = [
    ["Начислено", roubles(total("accrued"))],
    total("carryover") !== 0 && ["Перенос прошлых месяцев", roubles(total("carryover"))],
    ["Доступно", roubles(total("available"))],
    ["Выплачено", roubles(total("paid"))],
    total("available") > 0 && ["Выплачено %", fmtPct(paidPercent)],
    ["Остаток к выплате", signed(total("balance"), roubles(total("balance")))],
  ];
  return listBlock(
    "Расчёт с владельцами",
    roubles(total("balance")),
    rows.filter((row) => row !== false),
    `Доступно = начислено + перенос · остаток = доступно − выплачено · итог по ${entries.length} владельцам`,
  );
}

function dirBlockStructure({ summary }: ComparedMonth): Html {
  const { totalExpense } = summary.kpis;
  // Returns before the shares are worked out, because the total is their divisor. An expense of
  // 300 in a total of 1 200 gives 25%.
  if (totalExpense === 0) return emptyBlock("Структура расхода");
  const rows = expenseItems(summary, "Реклама (АД)").map(
    ([label, amount]): Row => [label, fmtPct(percent(amount, totalExpense))],
  );
  return listBlock("Структура расхода", roubles(totalExpense), rows, "Доля статьи в общем расходе");
}

function dirBlockBestDay({ summary: { days, kpis }, today }: ComparedMonth): Html {
  // Today is left out because its takings may still grow, and it would often pass for the worst
  // day. Days without takings are out too, so the worst is the weakest day that had any. ISO dates
  // compare correctly as strings.
  const worked = days.filter(({ oborot, date }) => oborot > 0 && date < today);
  // `toSorted` gives a copy, so `worked` keeps its order for the second sort. The sort is stable:
  // of equal days the one earlier in the list wins.
  const [best] = worked.toSorted((one, other) => other.oborot - one.oborot);
  const [worst] = worked.toSorted((one, other) => one.oborot - other.oborot);
  // Both are missing together, when no finished day had takings. With a single such day it is both
  // the best and the worst.
  if (!best || !worst) return emptyBlock("Пик и провал дня");
  return listBlock("Пик и провал дня", roubles(best.oborot), [
    ["Лучший день", formatDayShort(best.date)],
    ["Оборот пика", roubles(best.oborot)],
    ["Худший день", formatDayShort(worst.date)],
    ["Оборот провала", roubles(worst.oborot)],
    ["Средний день", roubles(kpis.forecast.avgDay)],
  ]);
}

function dirBlockCoverage({ summary: { cities, dataFlags, kpis } }: ComparedMonth): Html {
  // A set, so a city with several gaps counts once, and gaps that name no city are skipped. One
  // missing day is enough to take a city out of those with data.
  const withGaps = new Set(dataFlags.map(({ city }) => city).filter(Boolean));
  // Gaps for A, A, B and one without a city, among 10 cities, give 8 with data and 80%, while
  // «Пробелов» still says 4. The floor of zero holds if the gaps name more cities than the summary
  // lists.
  const withData = Math.max(0, cities.length - withGaps.size);
  const rows: Row[] = [
    ["Городов учтено", cities.length],
    ["С данными", withData],
    ["Полнота", fmtPct(percent(withData, cities.length))],
    ["Дней с выручкой", kpis.daysWithRevenue],
    ["Пробелов", dataFlags.length],
  ];
  const foot = dataFlags.length > 0 ? "Проверь пробелы в шапке Дир" : "";
  return listBlock("Покрытие данных", `${withData} / ${cities.length}`, rows, foot);
}

/** What the hero cards and the strip say already starts hidden. */
export const DIR_BLOCKS: readonly RailBlock<ComparedMonth | undefined>[] = [
  { key: "forecast", title: "Прогноз месяца", draw: dirBlockForecast },
  { key: "split", title: "Дележ владельцев", draw: dirBlockSplit },
  { key: "ratios", title: "Коэффициенты", draw: dirBlockRatios },
  { key: "note", title: "Заметка дирекции", draw: dirBlockNote },
  { key: "compare", title: "Сравнение месяцев", draw: dirBlockCompare },
  { key: "oborot", title: "Оборот за месяц", draw: dirBlockOborot, off: true },
  { key: "chistaya", title: "Чистая", draw: dirBlockChistaya, off: true },
  { key: "expenses", title: "Разбивка расхода", draw: dirBlockExpenses, off: true },
  { key: "trend", title: "Тренд месяца", draw: dirBlockTrend, off: true },
  { key: "transfer", title: "Отправка → дележ", draw: dirBlockTransfer, off: true },
  { key: "settle", title: "Расчёт с владельцами", draw: dirBlockSettle, off: true },
  { key: "structure", title: "Структура расхода", draw: dirBlockStructure, off: true },
  { key: "bestDay", title: "Пик и провал дня", draw: dirBlockBestDay, off: true },
  { key: "coverage", title: "Покрытие данных", draw: dirBlockCoverage, off: true },
].map(({ draw, ...block }) => ({ ...block, render: (shown) => (shown ? draw(shown) : html``) }));
