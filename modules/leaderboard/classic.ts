// The classic form: the server's order as a table, on a phone as cards.
import type { Html } from "../../contracts/html";
import type { LeaderboardRow } from "../../contracts/leaderboard";
import { dotted } from "../../lib/dom/dotted";
import { findElements } from "../../lib/dom/elements";
import { html, typed } from "../../lib/dom/html";
import { marksHtml } from "../../lib/dom/marks";
import { patch } from "../../lib/dom/patch";
import { gamifBadgeStrip, gamifLevelMini, lbRankClass, shownBadges } from "../../lib/screen/game/badges";
import type { LongList } from "../../lib/screen/long-list";
import { stripHtml } from "../../lib/screen/look/figures";
import { ledgerHtml } from "../../lib/screen/look/ledger";
import { personHtml } from "../../lib/screen/look/person";
import {
  averageCheckText,
  exitsText,
  gamifOpenAttrs,
  kpiTiles,
  leaderboardCitiesText,
  levelPillHtml,
  photographersText,
  streakHtml,
  type View,
} from "./pieces";
import { makeEntrance, paintPodium } from "./podium";
import { lbbRowKey, standingsOf } from "./ranking";

/**
 * Shows the rank the server sent; nothing in the table or the cards recomputes it.
 */
function rankHtml({ rank }: LeaderboardRow): Html {
  return html`<span class="leaders-place ${lbRankClass(rank)}">${rank}</span>`;
}

/**
 * The caller chooses the notes. The table passes only the average check, as exits and streak have
 * columns there, while a card puts all of them in the note.
 */
function whoHtml(row: LeaderboardRow, view: View, notes: readonly string[]): Html {
  const note = dotted([typed(leaderboardCitiesText(row, view)), ...notes]);
  return personHtml({ name: row.employee, badge: levelPillHtml(row), note });
}

function headHtml({ reply }: View): Html {
  return html`<div class="leaders-summary"><h3>Рейтинг по сбору</h3><span class="note">${photographersText(reply.count)}</span></div>`;
}

/**
 * Builds the wide form from the rows already cut by the long list. The heading is passed as the
 * ledger's tools, and the cards repeat the same heading for the phone.
 */
function tableHtml(view: View, rows: readonly LeaderboardRow[]): Html {
  return ledgerHtml<LeaderboardRow>({
    label: "Рейтинг по сбору",
    tools: headHtml(view),
    isMatrix: true,
    editedAs: "leaderboard",
    rows,
    // The key and the opening marks are the same ones a card carries, so a row and a card of one
    // person stand for the same thing.
    row: (row) => ({ key: lbbRowKey(row), marks: gamifOpenAttrs(row) }),
    columns: [
      { key: "rank", label: "#", cell: rankHtml },
      { key: "who", label: "Фотограф", isText: true, cell: (row) => whoHtml(row, view, [averageCheckText(row, view)]) },
      { key: "badges", label: "Достижения", isText: true, cell: gamifBadgeStrip },
      { key: "takings", label: "Сбор", isStrong: true, cell: ({ revenue }) => view.money(revenue) },
      { key: "exits", label: "Выходы", cell: ({ exits }) => exits },
      { key: "streak", label: "Стрик", cell: streakHtml },
      { key: "level", label: "Уровень", isText: true, cell: ({ level }) => gamifLevelMini(level) },
    ],
  });
}

/**
 * The narrow form of a table row. A longest streak of 5 adds "🔥5" to the notes, one of 0 adds
 * nothing, and the badge strip is skipped when no badge would be shown.
 */
function gamifCardRow(row: LeaderboardRow, view: View): Html {
  const { longest } = row.streak;
  const notes = [exitsText(row.exits), averageCheckText(row, view), ...(longest > 0 ? [`🔥${longest}`] : [])];
  return html`<div class="leaders-card" data-record data-key="${lbbRowKey(row)}"${marksHtml(gamifOpenAttrs(row))}>
    ${rankHtml(row)}${whoHtml(row, view, notes)}<b class="amount">${view.money(row.revenue)}</b>
    <div class="leaders-card-foot">${gamifLevelMini(row.level)}${shownBadges(row.badges).length > 0 && gamifBadgeStrip(row)}</div>
  </div>`;
}

/** Answers the painter. */
export function createClassic(list: LongList) {
  const { lbClassic, lbKpis, lbPodium, lbBody, lbCards } = findElements({
    lbClassic: "element",
    lbKpis: "element",
    lbPodium: "element",
    lbBody: "element",
    lbCards: "element",
  });
  // Separate from the board's own flag: each form has its entrance on its own first paint.
  let wasPainted = false;

  return function renderLeaderboard(view: View): void {
    const { rows } = view.reply;
    // The ranking by takings, without award rows, feeds only the podium and the entrance. The
    // table and cards below keep the order of the reply.
    const standings = standingsOf({ rows, awardRows: [] }, "revenue");
    const { takings, exits, payout, perExit } = kpiTiles(view);
    patch(lbKpis, stripHtml([takings, exits, payout, perExit]));
    paintPodium(lbPodium, standings, "revenue", view);
    // One cut serves both forms, so the table and the cards end at the same person.
    const drawn = list.shown(rows);
    patch(lbBody, tableHtml(view, drawn));
    patch(lbCards, html`${headHtml(view)}${drawn.map((row) => gamifCardRow(row, view))}`);
    // Both forms are in the page at once, so the last row and the last card are both handed over
    // as the end of the list. The full rows go along to supply the names not yet drawn.
    list.follow(
      rows,
      ({ employee }) => employee,
      lbBody.querySelector(".ledger-row:last-child"),
      lbCards.lastElementChild,
    );
    if (!wasPainted) {
      // offsetParent is null for an element inside a part with display none, so this tells which
      // form the layout shows. Only its entries are animated.
      const shown = lbCards.offsetParent ? ".leaders-card" : ".ledger-row";
      makeEntrance(lbPodium, lbClassic.querySelectorAll(shown), standings);
    }
    wasPainted = true;
  };
}
