// One leaderboard: the reply's block under one metric, and its markup.

import type { MemeSlots } from "../../../contracts/gamif-config";
import type { Html } from "../../../contracts/html";
import type { PortalTopRow } from "../../../contracts/portal-today";
import { dotted } from "../../../lib/dom/dotted";
import { html, typed } from "../../../lib/dom/html";
import { classes } from "../../../lib/dom/marks";
import { asNumber, asRecord, asRecords, asText, isRecord } from "../../../lib/parse";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { leaderboardMemes, memeTitle } from "../../../lib/screen/memes/memes";
import { pluralize } from "../../../lib/text";
import { colleagueAvatarHtml } from "../avatars";
import { fmtRub } from "../cabinet";
import { figureOf, MEDALS } from "../figures";

/**
 * Both metrics are keys of what parseBoards returns, so a new one needs a block there and a branch
 * wherever the metric is compared.
 */
export type Metric = "revenue" | "quality";

/**
 * A board is built by parseBoards and is not changed afterwards. A falsy ownPlace means the person
 * has no place yet, and an undefined gap means the distance to the next place can't be told.
 */
interface Board {
  metric: Metric;
  rows: PortalTopRow[];
  own?: PortalTopRow;
  ownPlace: number;
  count: number;
  gap?: number;
  /** The leader and the last place; only takings have them. */
  awards: PortalTopRow[];
}

interface Memes {
  period: string;
  slots: MemeSlots;
}

/**
 * The id is accepted in either spelling, with employeeId winning unless it is null or undefined.
 * The two flags must be exactly true: a 1 or the text "true" counts as false.
 */
function parseRow(row: Record<string, unknown>): PortalTopRow {
  return {
    rank: asNumber(row.rank),
    name: asText(row.name),
    employeeId: asText(row.employeeId ?? row.employee_id),
    isMe: row.isMe === true,
    revenue: asNumber(row.revenue),
    exits: asNumber(row.exits),
    perExit: asNumber(row.perExit),
    eligible: row.eligible === true,
    score: asNumber(row.score),
    cleanRate: asNumber(row.cleanRate),
    stability: asNumber(row.stability),
    discipline: asNumber(row.discipline),
  };
}

/**
 * Both boards are read from one block, where each metric has field names of its own.
 */
export function parseBoards(scope: unknown): Record<Metric, Board> {
  const block = asRecord(scope);
  // The values are matched by position, so both lists below must keep this order: rows, own row,
  // own place, count, gap, awards.
  const board = (metric: Metric, [rows, own, ownPlace, count, gap, awards]: unknown[]): Board => ({
    metric,
    rows: asRecords(rows).map(parseRow),
    own: isRecord(own) ? parseRow(own) : undefined,
    ownPlace: asNumber(ownPlace),
    count: asNumber(count),
    gap: figureOf(gap),
    awards: asRecords(awards).map(parseRow),
  });
  // The quality list stops after the gap, which leaves its awards undefined and its rows without
  // memes.
  return {
    revenue: board("revenue", [block.rows, block.my, block.myRank, block.count, block.gapToNext, block.awardRows]),
    quality: board("quality", [
      block.qualityRows,
      block.myQuality,
      block.myQualityRank,
      block.qualityCount,
      block.gapToNextQuality,
    ]),
  };
}

/**
 * Identifies a person across rows and awards. Without an id the key is made of rank and name: rank
 * 2 and "Anna" give "2|anna". A missing row gives an empty key, which can't equal a real row's
 * key, since that holds an id or at least the bar.
 */
function awardKey(row: PortalTopRow | undefined): string {
  return row ? row.employeeId || `${row.rank}|${row.name.toLowerCase()}` : "";
}

/**
 * First place is tested before the gap, because a leader has nobody ahead and would otherwise be
 * told that data is lacking.
 */
function gapText({ metric, ownPlace, gap }: Board): string {
  if (ownPlace === 1) return "Ты на первом месте";
  if (gap === undefined) return "Нужно больше данных для сравнения";
  return metric === "quality" ? `${gap} балл. до следующего места` : `${fmtRub(gap)} до следующего места`;
}

/**
 * Without a place the text says what is needed to get one, and it differs by metric. When the
 * count is 0, the number of listed rows stands in for it.
 */
function ownPlaceHtml(board: Board, label: string): Html {
  const { metric, ownPlace, count, rows } = board;
  const none =
    metric === "quality" ? "Для рейтинга качества нужно 3 смены и 3 чека" : "За период у тебя пока нет закрытых смен";
  if (!ownPlace) return html`<p class="top-place tone-muted">${none}</p>`;
  return html`<div class="top-place"><b><span>${label}</span>: #${ownPlace}</b>${dotted([gapText(board), `из ${count || rows.length}`])}</div>`;
}

/**
 * The leader is tested first, so a person who is both first and last gets the leader's meme. A row
 * matching neither award returns undefined.
 */
function memeHtml(row: PortalTopRow, [leader, last]: Board["awards"], memes: Memes): Html | undefined {
  const kind = awardKey(row) === awardKey(leader) ? "leader" : awardKey(row) === awardKey(last) && "last";
  return kind ? leaderboardMemes.previewHtml({ ...memes, kind, title: memeTitle(kind, row.name) }) : undefined;
}

/**
 * Draws one row for the list and for the pinned copy. On the quality board a person who isn't
 * eligible sees a waiting text in place of the score, while the three percentages stay.
 */
function rowHtml(row: PortalTopRow, metric: Metric, meme?: Html): Html {
  const { rank, name, isMe } = row;
  const [value, details] =
    metric === "revenue"
      ? [fmtRub(row.revenue), [`${row.exits} вых`, `${fmtRub(row.perExit)}/вых`]]
      : [
          row.eligible ? `${row.score} ${pluralize(row.score, "балл", "балла", "баллов")}` : "Собираем данные",
          [`без правок ${row.cleanRate}%`, `стабильность ${row.stability}%`, `дисциплина ${row.discipline}%`],
        ];
  // Rank 1 reads index 0. Rank 0 reads index -1, which gives undefined, and the row then shows a
  // dot; a rank beyond the medals shows its number.
  const medal = MEDALS[rank - 1];
  return html`<div class="${classes("top-row", isMe && "is-me", medal && "is-top", Boolean(meme?.markup) && "has-meme")}" data-key="${awardKey(row)}">
    <span class="top-rank">${medal ?? (rank || "·")}</span>${colleagueAvatarHtml(name, row.employeeId)}
    <p class="top-name">${typed(name)}${isMe && html` <span class="chip tone-info">ты</span>`}</p>
    <b class="top-value">${value}</b><div class="note top-details">${dotted(details)}</div>
    ${meme?.markup && html`<div class="top-meme">${meme}</div>`}
  </div>`;
}

/** Those who lead stand in the list's first rows anyway. */
const IN_SIGHT = 3;

/**
 * An empty list ends here, so neither the own place nor the pinned row is drawn without rows.
 */
export function topBoardHtml(board: Board, placeLabel: string, memes: Memes): Html {
  const { metric, rows, own, awards } = board;
  if (!rows.length) {
    return emptyHtml({
      icon: "crown",
      title: "Пока нет данных за период",
      text: "Рейтинг появится после закрытых смен",
    });
  }
  // Decides whether the own row is pinned above the list: at index 2 it is not, at index 3 it is.
  // The pinned copy is drawn without a meme.
  const isInSight = rows.slice(0, IN_SIGHT).some(({ isMe }) => isMe);
  // Only the second award, the last place, may be added below the list, and only if no listed row
  // has its key. Otherwise that person would appear twice.
  const unlistedLast = awards.slice(1, 2).filter((last) => !rows.some((row) => awardKey(row) === awardKey(last)));
  return html`${ownPlaceHtml(board, placeLabel)}
    ${own && !isInSight && html`<div class="top-pinned"><p class="note">Твоя строка · всегда сверху</p>${rowHtml(own, metric)}</div>`}
    ${metric === "quality" && html`<p class="note top-formula">Качество: 50% чеки без исправлений · 25% стабильность · 25% дисциплина. Минимум 3 смены и 3 чека.</p>`}
    <div class="list top-list">${[...rows, ...unlistedLast].map((row) => rowHtml(row, metric, memeHtml(row, awards, memes)))}</div>`;
}
