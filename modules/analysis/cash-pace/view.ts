/*
 * Turns a pace record and the person's choices into markup, keeping no state of its own. paceHtml
 * is the way in: it puts the notice of a tried target first, then the network's tiles or, where
 * currencies are mixed, a notice in their place, and then the table of cities. Deviations in the
 * tiles and in the table come from the same homeCashPaceDelta and get their sign and tone from the
 * same helpers. Rows are ranked within one currency at a time, and each row formats money in its
 * city's own currency.
 */
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { cashPaceMoney, homeCashPaceDelta, type PaceDelta } from "../../../lib/screen/cash-pace/delta";
import type { HomeCashPace, PaceCity } from "../../../lib/screen/cash-pace/record";
import { segmentsHtml } from "../../../lib/screen/look/controls";
import { stripHtml, type Tile } from "../../../lib/screen/look/figures";
import { type LedgerColumn, ledgerHtml } from "../../../lib/screen/look/ledger";
import { emptyHtml, noticeHtml } from "../../../lib/screen/look/panels";
import { PACE_SORTS, type PaceSort, sortPace } from "./sort";

interface PaceView {
  sort: PaceSort;
  /** The chosen city's code. */
  city: string;
  /**
   * Zero stands for no trial: paceHtml shows the notice only above it.
   */
  triedTarget: number;
}

/**
 * The sign is written separately from an absolute amount, so that the minus is the typographic
 * one. An amount of -1500 gives "−" and then the money text of 1500; zero gets a plus.
 */
function signed({ amount }: PaceDelta, currency: string): string {
  return `${amount >= 0 ? "+" : "−"}${cashPaceMoney(Math.abs(amount), currency)}`;
}

/**
 * Zero counts as good, matching the plus that signed gives it. Without a delta there is no tone at
 * all.
 */
const toneOf = (delta: PaceDelta | null) => (delta ? (delta.amount >= 0 ? "good" : "bad") : undefined);

function totalTiles({ total, currencyCode }: HomeCashPace): Tile[] {
  const money = (amount: number | null) => cashPaceMoney(amount, currencyCode);
  // The deviation uses comparableActual where the record has it, so it may differ from the plain
  // subtraction of the two tiles before it, which show total.actual and total.expected.
  const delta = homeCashPaceDelta(total.comparableActual ?? total.actual, total.expected);
  const { targetRequiredPerHour: perHour, targetRemaining, lateCities } = total;
  // Late cities take over the tile only when no hourly pace is left for the network. With
  // lateCities 2 and a pace of 5000 the pace is still shown; with 2 and null the tile reads "2
  // гор. поздно".
  const isLate = lateCities > 0 && perHour === null;
  return [
    { caption: "Факт сейчас", icon: "banknote", tone: "info", figure: money(total.actual) },
    { caption: "Обычно", icon: "history", figure: money(total.expected) },
    {
      caption: "Отклонение",
      icon: "activity",
      tone: toneOf(delta),
      figure: delta ? html`<span class="tone-${toneOf(delta)}">${signed(delta, currencyCode)}</span>` : "—",
    },
    { caption: "Нужно сейчас", icon: "target", figure: money(total.targetNeededNow) },
    {
      caption: "Нужный темп",
      icon: "gauge",
      figure: isLate ? `${lateCities} гор. поздно` : perHour === null ? "—" : `${money(perHour)}/ч`,
      note: targetRemaining !== null && `остаток ${money(targetRemaining)}`,
    },
  ];
}

/** A figure, and what explains it. */
function withNote(figure: HtmlValue, note: HtmlValue): Html {
  // Callers pass false or an empty text where there is nothing to explain, and then no small
  // element is made.
  return html`<span class="analysis-pace-cell"><span>${figure}</span>${note && html`<small class="note">${note}</small>`}</span>`;
}

function deltaCell(city: PaceCity): Html {
  const delta = homeCashPaceDelta(city.actual, city.expected);
  // homeCashPaceDelta gives nothing when the two figures cannot be compared, and the cell says so
  // instead of showing a zero deviation.
  if (!delta) return withNote(html`<span class="muted">Мало данных</span>`, "");
  // The amount can be known while the percent is null, and then the note is left out. A percent of
  // 12 gives "+12%", -12 gives "−12%" with the typographic minus, and 0 stays "0%" without a sign.
  const percent = delta.percent !== null && `${delta.percent > 0 ? "+" : ""}${delta.percent}%`.replace("-", "−");
  return withNote(html`<span class="tone-${toneOf(delta)}">${signed(delta, city.currencyCode)}</span>`, percent);
}

function requiredCell({ late, targetRemaining, targetRequiredPerHour, currencyCode }: PaceCity): Html {
  // Being late matters only while something remains to be taken. A late city with 5000 left gets
  // this text; one with 0 or an unknown remainder goes on to the ordinary cell below.
  if (late && (targetRemaining ?? 0) > 0) return withNote("Время вышло", "обычное время сбора уже прошло");
  const money = (amount: number) => cashPaceMoney(amount, currencyCode);
  return withNote(
    targetRequiredPerHour === null ? "—" : `${money(targetRequiredPerHour)}/ч`,
    targetRemaining !== null && `остаток ${money(targetRemaining)}`,
  );
}

/** Each city in its own currency. */
const COLUMNS: readonly LedgerColumn<PaceCity>[] = [
  {
    key: "city",
    label: "Город",
    isText: true,
    // The note is the city's own time of the figures, since cities may lie in different time
    // zones; without one it says only that the time is local.
    cell: ({ title, asOfTime }) => withNote(html`<b>${title}</b>`, asOfTime || "местное время"),
  },
  { key: "actual", label: "Факт", isStrong: true, cell: (city) => cashPaceMoney(city.actual, city.currencyCode) },
  {
    key: "expected",
    label: "Обычно",
    // The number of sample days is shown in either case, and low confidence only adds words before
    // it: "мало данных · 3 дн." against "12 дн.".
    cell: ({ expected, currencyCode, lowConfidence, sampleDays }) =>
      withNote(cashPaceMoney(expected, currencyCode), `${lowConfidence ? "мало данных · " : ""}${sampleDays} дн.`),
  },
  { key: "delta", label: "Отклонение", cell: deltaCell },
  {
    key: "target",
    label: "Цель",
    cell: ({ targetAllocated, targetNeededNow, currencyCode }) =>
      withNote(
        cashPaceMoney(targetAllocated, currencyCode),
        targetNeededNow !== null && `нужно сейчас ${cashPaceMoney(targetNeededNow, currencyCode)}`,
      ),
  },
  { key: "required", label: "Нужный темп", cell: requiredCell },
];

function citiesHtml({ cities, currencyCode, mixedCurrency }: HomeCashPace, { sort, city: chosen }: PaceView): Html {
  if (cities.length === 0) {
    const text = "Измени период или режим расчёта";
    return html`<div class="panel">${emptyHtml({ icon: "gauge", title: "Нет сопоставимых городов", text })}</div>`;
  }
  // Sums of different currencies cannot be ranked among each other.
  const currencies = new Set([currencyCode, ...cities.map((city) => city.currencyCode)]);
  // A Set keeps the order of insertion, so the record's own currency comes first and the others
  // follow as their cities first appear. With RUB as the record's currency and cities in KZT, RUB,
  // KZT, the ruble city is listed first, then both tenge cities, sorted between themselves.
  const rows = [...currencies].flatMap((code) =>
    sortPace(
      cities.filter((city) => city.currencyCode === code),
      sort,
    ),
  );
  // Names the cities left out of the network's sum. With mixed currencies there is no such sum on
  // the screen, so the list stays empty and its note is not shown.
  const apart = mixedCurrency ? [] : rows.filter((city) => city.currencyCode !== currencyCode);
  // The buttons stand in the order in which PACE_SORTS declares its entries, so moving an entry
  // there moves its button.
  const choices = Object.entries(PACE_SORTS).map(([value, { label }]) => ({ value, label }));
  return html`<div class="analysis-pace-sort folds">${segmentsHtml({ label: "Сортировка городов", mark: "data-pace-sort", chosen: sort, choices })}</div>
    ${ledgerHtml({
      label: "Темп кассы",
      columns: COLUMNS,
      rows,
      row: ({ city }) => ({
        key: city,
        isToday: city === chosen,
        marks: { "aria-current": city === chosen && "true" },
      }),
    })}${apart.length > 0 && html`<p class="note">В другой валюте, вне суммы сети: ${typed(apart.map(({ title }) => title).join(", "))}</p>`}`;
}

/**
 * The table of cities is built in both cases. Only the network's tiles give way when currencies
 * are mixed, because one total cannot be stated in a single currency then.
 */
export function paceHtml(record: HomeCashPace, view: PaceView): Html {
  const { mixedCurrency, currencyCode } = record;
  const apart = "Общая цель и сумма сети не складываются. Сравнение по каждому городу ниже остаётся доступным.";
  const trial = `Примерка цели ${cashPaceMoney(view.triedTarget, currencyCode)}. Общая цель сети не меняется.`;
  return html`${view.triedTarget > 0 && noticeHtml({ text: trial, icon: "target" })}
    ${
      mixedCurrency
        ? noticeHtml({ text: html`<b>У городов разные валюты</b> <span>${apart}</span>`, icon: "coins" })
        : stripHtml(totalTiles(record))
    }${citiesHtml(record, view)}`;
}
