// The board: figures, podium, and a list whose rows unfold.

import type { Html } from "../../contracts/html";
import type { LeaderboardRow } from "../../contracts/leaderboard";
import { dotted } from "../../lib/dom/dotted";
import { findElements } from "../../lib/dom/elements";
import { html, typed } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { patch, patchList } from "../../lib/dom/patch";
import { MONTHS_GENITIVE } from "../../lib/domain/calendar";
import { GAMIF_PERIOD_LABEL } from "../../lib/domain/game-periods";
import { formatNumber } from "../../lib/domain/money";
import { photoUrlOf } from "../../lib/domain/people";
import { gamifBadgeChip, gamifBadgeStrip, gamifLevelMini, shownBadges } from "../../lib/screen/game/badges";
import type { LongList } from "../../lib/screen/long-list";
import { buttonHtml } from "../../lib/screen/look/controls";
import { meterHtml, stripHtml } from "../../lib/screen/look/figures";
import { personHtml } from "../../lib/screen/look/person";
import { leaderboardMemes } from "../../lib/screen/memes/memes";
import { formatDuration } from "../../lib/text";
import {
  exitsText,
  figureTexts,
  gapText,
  kpiTiles,
  lbbFmtVal,
  leaderboardCitiesText,
  levelPillHtml,
  memeHtml,
  photographersText,
  streakHtml,
  type View,
} from "./pieces";
import { makeEntrance, paintPodium } from "./podium";
import { lbbRowKey, type Metric, PODIUM_PLACES, type Standing, standingsOf } from "./ranking";

/** «16 июля», with the year where the window spans more than one. */
function lbbDayLabel(date: string, withYear: boolean): string {
  // For example, "2026-07-16" becomes 2026, 7 and 16, and month 7 reads index 6 of the names. A
  // text without a month part gives an empty label, and a year that isn't wanted is false and
  // filtered out.
  const [year, month, day] = date.split("-").map(Number);
  return month ? [day, MONTHS_GENITIVE[month - 1], withYear && year].filter(Boolean).join(" ") : "";
}

/**
 * The year is shown on both ends only when the first four characters differ: 2025-12-28 to
 * 2026-01-03 carries years, 1 to 15 July of one year doesn't. An end without a label is dropped,
 * and the dash goes only before the second one.
 */
function summaryHtml({ reply: { count, period, from, to } }: View): Html {
  const ends = [from, to].map((date) => lbbDayLabel(date, from.slice(0, 4) !== to.slice(0, 4))).filter(Boolean);
  const label = GAMIF_PERIOD_LABEL[period];
  return dotted([
    photographersText(count),
    ...(label ? [html`<span class="leaders-period">${label}</span>`] : []),
    ...(ends.length ? [html`${ends.map((end, index) => html`${index > 0 && " — "}<span>${end}</span>`)}`] : []),
  ]);
}

/**
 * The unfolded part of a row. A longest streak of 0 shows a dash instead of the current and record
 * figures, and the badge grid is left out when there are no badges to show.
 */
function lbbDetailHtml(row: LeaderboardRow, { money }: View): Html {
  const { current, longest } = row.streak;
  const statistics = [
    ["Сбор", money(row.revenue)],
    ["Выходы", formatNumber(row.exits)],
    ["Средний чек", money(row.avgCheck)],
    ["Самый большой чек", money(row.maxCheck)],
    ["Сбор / выход", money(row.avgPerExit)],
    ["Лучший день", money(row.bestDay)],
    ["Активных дней", formatNumber(row.activeDays)],
    ["Часы", formatDuration(row.hours)],
    ["Выплата", money(row.payout)],
    ["Стрик", longest > 0 ? dotted([html`<span>тек.</span> ${current}`, `рекорд ${longest}`]) : "—"],
    ["Сбор за карьеру", money(row.careerRevenue)],
  ];
  const badges = shownBadges(row.badges);
  // These marks carry the person and the city to whatever handles the press. The button is drawn
  // only for a row with an employee_id, as a card cannot be asked for without one.
  const opener = { "data-lb-emp": row.employee_id, "data-lb-city": row.city };
  return html`<div class="leaders-detail stack">
    <dl>${statistics.map(([label, value]) => html`<div><dt class="caption">${label}</dt><dd>${value}</dd></div>`)}</dl>
    ${badges.length > 0 && html`<div class="game-grid">${badges.map((badge) => gamifBadgeChip(badge, money))}</div>`}
    <div class="leaders-detail-foot">
      ${gamifLevelMini(row.level)}
      ${row.employee_id && buttonHtml({ label: "Карточка достижений", icon: "id-card", marks: opener })}
    </div>
  </div>`;
}

/**
 * The detail is placed beside the pressable line, not inside it, because it holds a button of its
 * own and interactive elements must not be nested. Both carry the same row key, and aria-expanded
 * follows isOpen.
 */
function lbbRowHtml(standing: Standing, metric: Metric, view: View, isOpen: boolean): Html {
  const { row, place, value, share } = standing;
  const key = lbbRowKey(row);
  const note = dotted([typed(leaderboardCitiesText(row, view)), ...figureTexts(row, metric, view)]);
  return html`<div class="leaders-entry" data-lbb-row="${key}">
    <div class="leaders-line" role="button" tabindex="0" data-lbb-toggle="${key}" aria-expanded="${String(isOpen)}">
      <span class="leaders-place">${place}</span>
      <span class="leaders-who">${personHtml({ name: row.employee, photo: photoUrlOf(row.employee_id), badge: levelPillHtml(row), note })}${memeHtml(standing, view)}</span>
      <span class="leaders-share">${meterHtml({ value: share, of: 100, tone: "muted", size: "thin" })}</span>
      <span class="leaders-badges">${gamifBadgeStrip(row)}</span>
      <span class="leaders-run">${streakHtml(row)}</span>
      <span class="leaders-level">${gamifLevelMini(row.level)}</span>
      <span class="leaders-value"><b class="amount">${metric === "exits" ? exitsText(value) : lbbFmtVal(value, metric, view)}</b><span class="note">${gapText(standing, metric, view)}</span></span>
      ${icon("chevron-down")}
    </div>
    ${isOpen && lbbDetailHtml(row, view)}
  </div>`;
}

/** Answers the painter. Only what differs is touched, so unfolding a row restarts no figure and no meme. */
export function createBoard(list: LongList) {
  const { lbBetaBoard, lbbKpis, lbbPodium, lbbSummary, lbbList } = findElements({
    lbBetaBoard: "element",
    lbbKpis: "element",
    lbbPodium: "element",
    lbbSummary: "element",
    lbbList: "element",
  });
  // Lives as long as the board, so the entrance plays on its first paint and not on later ticks,
  // metrics or unfoldings.
  let wasPainted = false;

  // Ranks the reply anew by the chosen metric on each call, so another metric needs no request.
  // The openKey is compared with every drawn row, which leaves at most one key unfolded.
  return function paintLeaderboard(view: View, metric: Metric, openKey: string): void {
    const standings = standingsOf(view.reply, metric);
    // The podium takes the leading places and the list starts after them, at place 4 with three on
    // the podium. The podium painter still receives the whole ranking.
    const listed = standings.slice(PODIUM_PLACES);
    const { takings, exits, perExit, payout } = kpiTiles(view);
    patch(lbbKpis, stripHtml([{ ...takings, size: "hero" }, exits, perExit, payout]));
    paintPodium(lbbPodium, standings, metric, view);
    patch(
      lbbSummary,
      html`${listed.length > 0 && html`<h3>Полный рейтинг</h3>`}<span class="note">${summaryHtml(view)}</span>`,
    );
    // Rows are matched by key, so a person who moves in the ranking is still recognised. Only the
    // part of the ranking that the long list lets through is turned into markup.
    patchList(
      lbbList,
      list.shown(listed).map((standing) => {
        const key = lbbRowKey(standing.row);
        return { key, content: lbbRowHtml(standing, metric, view, key === openKey) };
      }),
    );
    // Gets the full remainder, not just the drawn rows, along with a name for each, so that rows
    // still to come can be found. It must run after patchList, since only then is the last child
    // the last row of this paint.
    list.follow(listed, ({ row }) => row.employee, lbbList.lastElementChild);
    // Comes after the podium and the list are patched, when the meme markup of this paint is in
    // the tree.
    leaderboardMemes.hydrate(lbBetaBoard);
    if (!wasPainted) makeEntrance(lbbPodium, lbbList.querySelectorAll(".leaders-entry"), standings);
    wasPainted = true;
  };
}
