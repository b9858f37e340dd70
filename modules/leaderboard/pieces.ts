// The words and small marks that both presentations and the rail share.
import type { Host } from "../../contracts/host";
import type { Html } from "../../contracts/html";
import type { LeaderboardReply, LeaderboardRow } from "../../contracts/leaderboard";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import type { Marks } from "../../lib/dom/marks";
import { levelOfCode } from "../../lib/domain/levels";
import { formatAmount, formatNumber } from "../../lib/domain/money";
import type { Money } from "../../lib/screen/game/badges";
import type { Tile } from "../../lib/screen/look/figures";
import { levelHtml } from "../../lib/screen/look/person";
import { leaderboardMemes, memeTitle } from "../../lib/screen/memes/memes";
import { ratio } from "../../lib/screen/rail-figures";
import { pluralize } from "../../lib/text";
import { LBB_METRICS, type Metric, type Standing } from "./ranking";

/** A reply, and how its amounts and cities are written. */
export interface View {
  reply: LeaderboardReply;
  money: Money;
  cityTitle(code: string): string;
}

/** Never the open city's currency: the reply names its own. */
export function moneyIn(currencyCode: string): Money {
  // An empty code falls back to roubles. The currency is bound once and the locale stays Russian
  // for any currency, so one board never mixes two ways of writing amounts.
  return (amount) => formatAmount(amount, currencyCode || "RUB", "ru-RU");
}

export function lbCityTitle({ state }: Pick<Host, "state">, code: string): string {
  // An unknown code gives an empty string, and callers lean on that: leaderboardCitiesText then
  // shows the code itself, and the screen drops a filter city that has no title.
  return state.cities.find((city) => city.code === code)?.title ?? "";
}

export function leaderboardCitiesText({ cities, city }: LeaderboardRow, { cityTitle }: View): string {
  // A row with an empty list of cities falls back to its single city. With codes "a" and "b",
  // where only "a" has the title "Альфа", the text is "Альфа, b".
  return (cities.length ? cities : [city]).map((code) => cityTitle(code) || code).join(", ");
}

export function photographersText(count: number): string {
  // The three forms go with one, a few and many: 1 фотограф, 2 фотографа, 5 фотографов.
  return `${count} ${pluralize(count, "фотограф", "фотографа", "фотографов")}`;
}

export function exitsText(exits: number): string {
  return `${formatNumber(exits)} вых.`;
}

export function averageCheckText({ avgCheck }: LeaderboardRow, { money }: View): string {
  return `Ср. чек ${money(avgCheck)}`;
}

/** What the metric in force does not say already. */
export function figureTexts(row: LeaderboardRow, metric: Metric, view: View): string[] {
  // Under takings all three texts appear; under exits or the average the matching one is dropped
  // and two remain. Takings themselves are not among them, so a caller showing another metric must
  // add them, as the podium does.
  return [
    ...(metric === "exits" ? [] : [exitsText(row.exits)]),
    ...(metric === "avg" ? [] : [`${view.money(row.avgPerExit)}/вых`]),
    averageCheckText(row, view),
  ];
}

export function lbbFmtVal(value: number, metric: Metric, { money }: View): string {
  // Both the headline figure and the gap go through here, so they share a unit: exits are plain
  // numbers, the other two metrics are money.
  return LBB_METRICS[metric].money ? money(value) : formatNumber(value);
}

export function gapText({ place, gap }: Standing, metric: Metric, view: View): string {
  // A gap of 0 is a tie and must not be taken for a missing one, hence the comparison with
  // undefined. In second place a gap of 500 reads as 500 short of №1, and a gap of 0 as level with
  // №1.
  if (gap === undefined || place === 1) return "";
  return gap > 0 ? `−${lbbFmtVal(gap, metric, view)} до №${place - 1}` : `вровень с №${place - 1}`;
}

export function levelPillHtml({ level_code }: LeaderboardRow): Html {
  return level_code ? levelHtml(levelOfCode(level_code)) : html``;
}

export function streakHtml({ streak }: LeaderboardRow): Html {
  // The longest streak counts, not the current one, so a streak that has ended still shows. The
  // dash is for places that need some content; the podium tests the same condition itself and
  // leaves the mark out.
  return streak.longest > 0
    ? html`<span class="leaders-streak" title="Стрик">${icon("flame")}${streak.longest}</span>`
    : html`—`;
}

export function memeHtml({ row, award: kind }: Standing, { reply }: View): Html {
  if (!kind) return html``;
  const { period, leaderboardMemes: slots } = reply;
  return leaderboardMemes.previewHtml({ period, kind, slots, title: memeTitle(kind, row.employee) });
}

/** What makes an element open the achievements drawer. Somebody without an employee card has none. */
export function gamifOpenAttrs({ employee_id, city }: LeaderboardRow): Marks {
  // An empty set of marks also keeps the element out of the tab order and without a button role.
  if (!employee_id) return {};
  const title = "Открыть карточку достижений";
  // The screen's "lb-emp" action takes the id as its value and reads the city from data-lb-city,
  // so both names must match what it expects.
  return { "data-lb-emp": employee_id, "data-lb-city": city, tabindex: 0, role: "button", title };
}

export function kpiTiles({ reply: { totals }, money }: View) {
  // Takings per exit come from the totals, not from averaging the rows. Two people with 1000 each,
  // over 1 and 9 exits, give 2000 / 10 = 200, while the mean of their own averages would be about
  // 556.
  return {
    takings: { caption: "Сбор всего", icon: "wallet", tone: "info", figure: money(totals.revenue) },
    exits: { caption: "Выходы", icon: "footprints", figure: formatNumber(totals.exits) },
    perExit: { caption: "Сбор / выход", icon: "target", figure: money(ratio(totals.revenue, totals.exits)) },
    payout: { caption: "Выплата", icon: "banknote", figure: money(totals.payout) },
  } satisfies Record<string, Tile>;
}
