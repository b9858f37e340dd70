// The week's league above the hall of fame.

import type { AcademyLeaderboardRead, AcademyLeagueRead, FameRow, LeagueRow } from "../../../contracts/academy";
import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { classes } from "../../../lib/dom/marks";
import { daysText } from "../../../lib/domain/counts";
import { formatNumber } from "../../../lib/domain/money";
import { chipHtml } from "../../../lib/screen/look/controls";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { avatarHtml } from "../../../lib/screen/look/person";
import { pluralize } from "../../../lib/text";

/**
 * Read at `place - 1`: places 1 to 3 find a medal, and a later one finds undefined and keeps its
 * number.
 */
const MEDALS = ["🥇", "🥈", "🥉"];
const MOST_OF_THE_WEEK = 10;

type Standing = FameRow | LeagueRow;
type Line<Row> = (row: Row) => { note: string; figure: HtmlValue };

/**
 * Both lists are drawn here; `line` supplies what differs between them, the note under the name
 * and the figure at the end of the row.
 */
function standingsHtml<Row extends Standing>(
  label: string,
  leaders: readonly Row[],
  me: Row | undefined,
  line: Line<Row>,
) {
  // A medal does two things: it stands in for the number and marks the row as one of the top.
  const row = (standing: Row, medal?: string) => {
    const { place, name, isMe } = standing;
    const { note, figure } = line(standing);
    return html`<li class="${classes("acad-standing", medal && "is-top", isMe && "is-me")}">
      <span class="acad-place">${medal ?? place}</span>${avatarHtml({ name })}
      <p><b>${typed(name)}${isMe && html` · ты`}</b><span class="note">${dotted(note)}</span></p>
      <b class="amount">${figure}</b>
    </li>`;
  };
  // Judged by the rows passed in. A learner in place 11 of a league cut to ten is not listed, so
  // the own row is added at the end.
  const isListed = leaders.some(({ isMe }) => isMe);
  // `isMe` is set by hand on the added row, so it is highlighted and gets «ты» whatever flag `me`
  // carries.
  return html`<div class="panel"><ol class="list acad-standings" aria-label="${label}">${leaders.map((leader) =>
    row(leader, MEDALS[leader.place - 1]),
  )}${me && !isListed && row({ ...me, isMe: true })}</ol></div>`;
}

function awardsText(count: number): string {
  return `${count} ${pluralize(count, "награда", "награды", "наград")} за неделю`;
}

function seasonHtml({ leaders, me, daysLeft }: AcademyLeagueRead): Html {
  // A missing or unreadable number becomes 0, and 0 or less is announced as the final day.
  const days = Number(daysLeft) || 0;
  // The cut comes before the check for the learner's own row, so a place beyond ten is still shown
  // once.
  const rows = standingsHtml("Сезон знаний", leaders.slice(0, MOST_OF_THE_WEEK), me, ({ awards, weeklyXp }) => ({
    note: awardsText(awards),
    figure: html`${formatNumber(weeklyXp)} XP`,
  }));
  return html`<section>
    <header class="acad-season">${chipHtml("Сезон знаний", "info", "trophy")}<b>${days > 0 ? `Осталось ${daysText(days)}` : "Финал сегодня"}</b>
      <p class="caption">${dotted("Недельная лига · очки за уроки, тесты и квесты этой недели")}</p></header>
    ${rows}
  </section>`;
}

/**
 * The hall of fame decides for both: while it has no leaders, the league is not drawn either, even
 * if it has rows.
 */
export function boardHtml(fame: AcademyLeaderboardRead, league?: AcademyLeagueRead): Html {
  if (!fame.leaders.length) {
    return emptyHtml({ icon: "trophy", title: "Рейтинг наполнится, как только команда начнёт учиться." });
  }
  const title = "Зал славы · за всё время";
  // The league is undefined when its read has failed. Then, or when it has no leaders, the hall of
  // fame stands alone.
  return html`<div class="portal-columns acad-board">${Boolean(league?.leaders.length) && league && seasonHtml(league)}
    <section><h3 class="portal-caption">${dotted(title)}</h3>${standingsHtml(
      title,
      fame.leaders,
      fame.me,
      ({ rankTitle, testsPassed, points }) => ({
        note: `${rankTitle} · ${testsPassed} ${pluralize(testsPassed, "тест", "теста", "тестов")}`,
        figure: html`${formatNumber(points)} очк.`,
      }),
    )}</section>
  </div>`;
}
