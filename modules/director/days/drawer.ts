/** «День сети»: what opens under a day's row. */

import type { CityRecord } from "../../../contracts/city";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { cityDot, cityTitleByCode } from "../../../lib/domain/city";
import { citiesText } from "../../../lib/domain/counts";
import { formatNumber, sumOf } from "../../../lib/domain/money";
import { rankedBarsHtml } from "../../../lib/screen/charts/ranked";
import { chipHtml, pillsHtml } from "../../../lib/screen/look/controls";
import { meterHtml, stripHtml, type Tile } from "../../../lib/screen/look/figures";
import { emptyHtml, noticeHtml, panelHtml } from "../../../lib/screen/look/panels";
import { type Tone, toneClass } from "../../../lib/screen/look/tone";
import { skeletonHtml } from "../../../lib/screen/placeholders";
import { percent } from "../../../lib/screen/rail-figures";
import { pluralize } from "../../../lib/text";
import { roubles } from "../format";
import type { DayFinanceCity } from "../reads/data";
import { findingsHtml } from "./findings";
import type { CityTakings } from "./money-sheet";
import { amountOf, DIRB_DRILL_METRICS, type NetworkDay } from "./network-day";

function longDate(date: string): string {
  // A bare date would be parsed as UTC and could show the day before in zones west of it. With a
  // time and no offset it is read as local, and noon stays clear of midnight on both sides.
  return new Date(`${date}T12:00`).toLocaleDateString("ru-RU", { weekday: "long", day: "numeric", month: "long" });
}

function toned(text: string, tone: Tone | undefined): Html {
  return html`<span class="${toneClass(tone)}">${text}</span>`;
}

/**
 * The net is the day's own figure, while the turnover it is divided by is summed from the cities
 * that loaded. With one city's finance missing the two would cover different sets, so both net and
 * margin are withheld.
 */
function netTile({ day, unavailable, total }: NetworkDay): Tile {
  if (unavailable.length > 0) return { caption: "Чистая", figure: "—", note: "нужны данные всех городов" };
  // Multiplying by 1000 and dividing by 10 after rounding keeps one decimal: a net of 400 on a
  // turnover of 900 gives 444.4, then 444, then 44.4%. A turnover of zero or less has no margin
  // and shows a dash.
  const margin = total("sum") > 0 ? `${formatNumber(Math.round((day.net / total("sum")) * 1000) / 10)}%` : "—";
  return { caption: "Чистая", figure: toned(roubles(day.net), day.net < 0 ? "bad" : "good"), note: `маржа ${margin}` };
}

function figuresHtml(network: NetworkDay): Html {
  const { day, rows, unavailable, openCodes, total } = network;
  const spent = total("adExpense") + total("expense");
  // Refunds can push a turnover below zero, so the base is held at 0 or more and a share is never
  // taken of a negative amount.
  const share = (amount: number) => percent(amount, Math.max(0, total("sum")));
  const counted = citiesText(rows.length);
  // The first tile counts every listed city, with or without finance. The turnover tile tells how
  // many of them its sum really covers, as in "3 из 4 городов" when one of four failed to load.
  const tiles: Tile[] = [
    {
      caption: "День сети",
      figure: longDate(day.date),
      change:
        openCodes.length > 0 ? chipHtml(`${openCodes.length} не закрыто`, "warn") : chipHtml("Все закрыты", "good"),
      note: `${rows.length} ${pluralize(rows.length, "город", "города", "городов")} в отчёте`,
    },
    {
      caption: "Оборот",
      figure: roubles(total("sum")),
      note: unavailable.length > 0 ? `${rows.length - unavailable.length} из ${rows.length} городов` : counted,
    },
    netTile(network),
    {
      caption: "Отправка",
      figure: toned(roubles(total("transfer")), "teal"),
      note: `${formatNumber(share(total("transfer")))}% от оборота`,
    },
    { caption: "Расходы", figure: roubles(spent), note: `АД + прочие · ${share(spent)}%` },
  ];
  return stripHtml(tiles, { isCompact: true });
}

/**
 * The alert role has screen readers announce the notice as soon as it appears, so it is kept for
 * data that failed to load.
 */
function warningHtml(title: string, text: string, tone: Tone): Html {
  const notice = noticeHtml({ text: html`<b>${title}</b> <span>${text}</span>`, icon: "triangle-alert", tone });
  return html`<div role="alert">${notice}</div>`;
}

function incompleteHtml(count: number): Html {
  const text =
    count === 1
      ? "Финансовые данные одного города не загрузились и не включены в суммы."
      : `Финансовые данные ${count} городов не загрузились и не включены в суммы.`;
  return warningHtml("Итог пока неполный", text, "warn");
}

function factHtml(value: Html | string, label: string): Html {
  return html`<span class="dirb-day-fact"><span>${value}</span><span class="note">${label}</span></span>`;
}

/**
 * A city whose finance did not load keeps its place in the list. Its null fin swaps the score, the
 * facts and the closure note for words, so the zero that stands in for its value is not read as a
 * real amount.
 */
function cityHtml(city: DayFinanceCity, index: number, network: NetworkDay, cities: readonly CityRecord[]): Html {
  const { day, metric, secondary, openCodes, leader, magnitude } = network;
  const { code, title, fin } = city;
  // An archived one is listed for what it brought, and is no longer worked in.
  const isInUse = cities.some((known) => known.code === code);
  const value = amountOf(city, metric.key);
  // Zero is written as a muted dash whatever tone was asked for. Only real amounts take the colour
  // of their metric.
  const written = (amount: number, tone?: Tone) => (amount ? toned(roubles(amount), tone) : toned("—", "muted"));
  const closure = openCodes.includes(code) ? toned("не закрыт", "warn") : "закрыт";
  // Size counts here, not sign: with a magnitude of 400, an expense of -300 is 75% and one of 100
  // is 25%. Dividing by the signed total of -200 would give shares that mean nothing.
  const share = value ? `${percent(Math.abs(value), magnitude)}% от итога` : "нет значения";
  const facts = secondary.map(({ key, label, tone }) => factHtml(written(amountOf(city, key), tone), label));
  // The title stands in as the key for a city without a code. The bar and the written share use
  // different scales: the bar runs against the leader's amount, the share against the magnitude of
  // all cities. Beside a leader of 300, a city with 100 fills a third of the bar and may still
  // read 25%.
  return html`<li class="dirb-day-city" data-record data-key="${code || title}">
    <span class="dirb-day-rank">${index + 1}</span>
    <span class="dirb-day-name"><b>${cityDot(code)}${title}</b><span class="note">${fin ? closure : "данные недоступны"}</span></span>
    ${meterHtml({ value: Math.abs(value), of: leader ? Math.abs(amountOf(leader, metric.key)) : 0, tone: metric.tone })}
    <b class="dirb-day-score">${fin ? factHtml(written(value, metric.tone), share) : factHtml("Нет данных", "не включено в итог")}</b>
    <span class="dirb-day-facts">${fin ? facts : factHtml("Финансы не загрузились", "Статус")}</span>
    ${
      isInUse &&
      html`<button class="btn btn-quiet btn-sm dirb-day-city-open" type="button" data-dirb-go-day="${code}" data-dirb-go-date="${day.date}"
        aria-label="Открыть рабочий день города ${title} за ${day.date}"><span>Открыть день</span>→</button>`
    }
  </li>`;
}

/**
 * Expects a network with at least one row; the caller falls back to dirbDrawerOborotHtml
 * otherwise. The list of known cities does not filter the ranking, it only supplies titles and
 * decides which rows get a button.
 */
export function dirbDrawerHtml(network: NetworkDay, cities: readonly CityRecord[]): Html {
  const { day, metric, rows, unavailable, total } = network;
  // The chosen pill follows the metric that the network was ranked by, not the stored choice, so
  // the two agree even when the stored one is unknown and networkDay falls back to turnover.
  const metrics = pillsHtml({
    label: "Сравнить города по показателю",
    mark: "data-dirb-metric",
    chosen: metric.key,
    choices: DIRB_DRILL_METRICS.map(({ key, label }) => ({ value: key, label, count: roubles(total(key)) })),
  });
  const ranking = panelHtml({
    title: html`<span>Рейтинг городов</span><span class="note">${metric.label}</span>`,
    note: roubles(total(metric.key)),
    body: html`<ol class="dirb-day-cities">${rows.map((city, index) => cityHtml(city, index, network, cities))}</ol>`,
    isFlush: true,
    marks: { "aria-label": `Рейтинг городов по показателю ${metric.label}` },
  });
  // The open cities come as bare codes, which is why the findings are given a way to look up
  // titles.
  return html`<section class="dirb-day-detail" aria-label="День сети: ${longDate(day.date)}">
    ${figuresHtml(network)}${unavailable.length > 0 && incompleteHtml(unavailable.length)}
    <div class="dirb-day-metrics"><span class="note">Сравнить города</span>${metrics}</div>
    <div class="dirb-day-panels">${ranking}${findingsHtml(network, (code) => cityTitleByCode(cities, code))}</div>
  </section>`;
}

/**
 * Shares are of the cities listed, so 30 out of 40 reads 75%. The order is the one dirbDayCities
 * gave, largest first.
 */
function dirDayDrillHtml(cities: readonly CityTakings[]): Html {
  const total = sumOf(cities, ({ val }) => val);
  const rows = cities.map(({ title, val }) => ({ label: title, value: val, after: `${percent(val, total)}%` }));
  return rankedBarsHtml({ rows, format: roubles, isInline: true, empty: "Разбивки по городам за этот день нет" });
}

/** What the money sheet knows of a day whose finance is not at hand. */
export function dirbDrawerOborotHtml(cities: readonly CityTakings[], hasFailed: boolean): Html {
  const retry = "Показываем доступный оборот. Закройте и снова откройте день, чтобы повторить загрузку.";
  // This drawer also serves a day that was read well but has no cities to rank. Only a failed read
  // earns the alert, and it stays on top in both branches below.
  const failure = hasFailed && warningHtml("Финансовая разбивка не загрузилась", retry, "bad");
  if (cities.length === 0) {
    const text = "Данные появятся после первого заполненного рабочего дня.";
    return html`${failure}${emptyHtml({ icon: "building-2", title: "За этот день нет городской разбивки", text })}`;
  }
  return html`${failure}${panelHtml({
    title: "Доступна только разбивка оборота",
    note: "Детальные показатели пока недоступны для этого дня.",
    body: dirDayDrillHtml(cities),
    marks: { role: "status" },
  })}`;
}

/**
 * Stands in until a read of this day ends with an answer that fits the figures in its row.
 */
export function dirbDrillSkeletonHtml(): Html {
  return html`<div class="dirb-day-loading" aria-busy="true" aria-live="polite">${skeletonHtml(6)}</div>`;
}
