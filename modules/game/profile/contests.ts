// Quests, the week's league, the battle of cities and the hall of fame. A block with nothing to show is left out.
import type {
  BattleSide,
  GameCityBattle,
  GameLeague,
  GameQuest,
  GameQuests,
  HallOfFameMonth,
} from "../../../contracts/game";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes } from "../../../lib/dom/marks";
import { shortNamesAmong } from "../../../lib/domain/people";
import { chipHtml } from "../../../lib/screen/look/controls";
import { meterHtml } from "../../../lib/screen/look/figures";
import { panelHtml } from "../../../lib/screen/look/panels";
import { pluralize } from "../../../lib/text";
import "../../../lib/screen/game/badges.css";
import { cabinetMoney, xpText } from "../words";
import "./contests.css";

/**
 * The unit is compared without outer spaces, case or one final dot, and the whole word must match.
 * " Чеков. " becomes "чеков" and with a count of 3 gives "чека". An unknown unit such as "км"
 * comes back trimmed, with its own case and dot.
 */
function unitWord(unit: string, count: number): string {
  const word = unit.trim().toLowerCase().replace(/\.$/, "");
  if (/^чек(а|ов)?$/.test(word)) return pluralize(count, "чек", "чека", "чеков");
  if (/^вых(од|одов)?$/.test(word)) return "вых.";
  if (/^смен[аы]?$/.test(word)) return pluralize(count, "смена", "смены", "смен");
  if (/^урок(а|ов)?$/.test(word)) return pluralize(count, "урок", "урока", "уроков");
  return unit.trim();
}

/**
 * Roubles go through the money format on both sides. For other units the word agrees with the
 * rounded target and not with the progress, so 2 of 3 reads "2 / 3 чека". The hard space keeps the
 * number and its word on one line.
 */
function counterHtml({ progress, target, unit }: GameQuest): Html {
  if (unit === "₽") return html`${cabinetMoney(progress)} / ${cabinetMoney(target)}`;
  return html`${Math.round(progress)} / <span>${Math.round(target)}&nbsp;${unitWord(unit, Math.round(target))}</span>`;
}

/**
 * A quest that is done gets a full meter of 1 of 1 and no counter, even if its progress figure is
 * behind the target. One that pays no XP has no chip.
 */
function questHtml(quest: GameQuest): Html {
  const { emoji, title, done, progress, target, xp } = quest;
  return html`<div class="game-line game-quest">
    <span class="game-sign">${emoji || "🎯"}</span>
    <span class="game-words">
      <b>${title}</b>
      ${meterHtml(done ? { value: 1, of: 1, tone: "good" } : { value: progress, of: target })}
      ${done ? html`<span class="game-done">${icon("check")}Выполнено</span>` : html`<span class="note">${counterHtml(quest)}</span>`}
    </span>
    ${xp > 0 && chipHtml(`+${xpText(xp)}`, done ? "good" : "muted")}
  </div>`;
}

export function renderGamifQuests({ daily, weekly, xpEarnedToday }: GameQuests): Html {
  if (!daily.length && !weekly.length) return html``;
  // An empty list gives `false`, which the template leaves out, so no heading stands over nothing.
  const group = (name: string, quests: GameQuest[]) =>
    quests.length > 0 && html`<h4 class="caption">${name}</h4>${quests.map(questHtml)}`;
  return panelHtml({
    title: "🎯 Квесты",
    note: xpEarnedToday > 0 && `+${xpEarnedToday}\u00a0XP сегодня`,
    body: html`<div class="stack">${group("Сегодня", daily)}${group("Неделя", weekly)}</div>`,
    marks: { "data-game-quests": "1" },
  });
}

/**
 * The rows may be only a window of the league, so zones are worked out from `rank` and `size`, not
 * from a row's place in the list. With size 10, `promote` 1 and `demote` 2, rank 1 rises, and rank
 * 9 falls because 9 > 10 - 2.
 */
function leagueRowsHtml({ rows, promote, demote, size }: GameLeague): Html[] {
  const shortName = shortNamesAmong(rows.map(({ name }) => name));
  return rows.map(({ rank, name, me, revenue }, place) => {
    // Undefined for the first row. A gap is drawn only after a known rank: 7 after 2 has one,
    // while 9 after an unknown rank of 0 has none.
    const above = rows[place - 1]?.rank;
    // Rank 0 means that the place is unknown. Without the lower bound it would pass as being
    // within the promoted ranks.
    const rises = rank >= 1 && rank <= promote && html`<b class="tone-good">↑</b>`;
    // With `demote` at 0 nobody falls, even a row whose rank is greater than the given size.
    const falls = demote > 0 && rank > size - demote && html`<b class="tone-bad">↓</b>`;
    return html`${Boolean(above && rank > above + 1) && html`<li class="game-league-gap">···</li>`}
      <li class="${classes("game-line", me && "is-me")}">
        <span class="muted">${rank || "—"}</span>
        <span class="game-league-name">${typed(shortName(name))} ${me && chipHtml("ты", "info")}</span>
        ${rises}${falls} <span class="amount">${cabinetMoney(revenue)}</span>
      </li>`;
  });
}

/**
 * Terms that do not apply become `false` and are filtered out before the separators are placed, so
 * a league without promotion does not start with a stray dot. The line about Sunday stays in any
 * case.
 */
export function renderGamifLeague(league: GameLeague | undefined): Html {
  if (!league?.rows.length) return html``;
  const { emoji, name, tiers, tier, promote, demote } = league;
  const terms = [
    promote > 0 && `Топ-${promote} в лигу выше`,
    demote > 0 && `последние ${demote} — ниже`,
    "итоги — в воскресенье",
  ];
  // `tier` counts from 1 and `place` from 0, hence the added one. A tier of 0 marks none of the
  // signs as current.
  return panelHtml({
    title: html`<span>${emoji || "🏆"} <span>${name || "Лига"}</span> · <span>неделя</span></span>`,
    note: tiers.map(
      (each, place) =>
        html`<span class="${classes("game-tier", place + 1 === tier && "is-current")}" title="${each.name}">${each.emoji}</span>`,
    ),
    body: html`<ol class="game-league">${leagueRowsHtml(league)}</ol>`,
    foot: html`<span class="note">${terms.filter(Boolean).map((term, place) => html`${place > 0 && " · "}<span>${term}</span>`)}</span>`,
  });
}

/**
 * The order of the checks matters: two zero sums also have no gap, and would be called a draw if
 * the first check came later.
 */
function battleStatusHtml({ my, rival, diff, leading }: GameCityBattle): Html {
  // `diff` is used when it is not zero, otherwise the sums are subtracted. Only the size is taken,
  // since `leading` decides the wording: 50 against 70 with no `diff` gives 20, and without the
  // lead reads "Отстаём на 20".
  const gap = Math.abs(diff || my.sum - rival.sum);
  if (!my.sum && !rival.sum) return html`<p>Счёт ещё не открыт — всё решают первые чеки</p>`;
  if (!gap) return html`<p>Ничья — всё решают следующие чеки</p>`;
  return leading
    ? html`<p class="tone-good">${`Впереди на ${cabinetMoney(gap)}`}</p>`
    : html`<p class="tone-bad">${`Отстаём на ${cabinetMoney(gap)}`}</p>`;
}

export function renderGamifBattle(battle: GameCityBattle | undefined): Html {
  if (!battle) return html``;
  const { my, rival, leading } = battle;
  const side = ({ title, code, sum }: BattleSide, unnamed: string) =>
    html`<span class="game-words"><span class="caption">${title || code || unnamed}</span> <b class="title amount">${cabinetMoney(sum)}</b></span>`;
  // With two zero sums this is NaN, which is never shown because `pull` is then `false`. The
  // second width is the rest up to 100, so rounding leaves no hole: 50 against 70 gives 42 and 58.
  const share = Math.round((my.sum * 100) / (my.sum + rival.sum));
  const pull =
    my.sum + rival.sum > 0 &&
    html`<span class="${leading ? "tone-good" : "tone-info"}" style="width:${share}%"></span><span class="tone-pink" style="width:${100 - share}%"></span>`;
  return panelHtml({
    title: html`<span>⚔️</span> <span>Битва городов</span>`,
    body: html`<div class="stack game-battle">
      <div class="game-line">${side(my, "Мой город")} <i>VS</i> ${side(rival, "Соперник")}</div>
      <div class="game-tug" aria-hidden="true">${pull}</div>
      ${battleStatusHtml(battle)}
    </div>`,
    foot: html`<span class="note">${`выходов: ${my.exits} vs ${rival.exits}`}</span>`,
  });
}

/**
 * Spaces inside the value become hard ones, so a figure is not split from its unit or between its
 * digit groups.
 */
function fameMonthHtml({ label, month, winners }: HallOfFameMonth): Html {
  return html`<article class="stack"><h4 class="caption">${label || month}</h4>${winners.map(
    ({ emoji, cat, name, cityTitle, value }) => html`<div class="game-line">
      <span class="game-sign">${emoji || "🏅"}</span>
      <span class="game-words"><span class="note">${cat}</span> ${typed([name, cityTitle].filter(Boolean).join(" · "))} <b>${value.replaceAll(" ", "\u00a0")}</b></span>
    </div>`,
  )}</article>`;
}

/**
 * Months without winners are dropped first, so the panel is also left out when months came but
 * none of them has a winner.
 */
export function renderGamifFame(fame: readonly HallOfFameMonth[]): Html {
  const months = fame.filter(({ winners }) => winners.length);
  if (!months.length) return html``;
  return panelHtml({
    title: "🏛 Зал славы",
    body: html`<div class="game-fame" tabindex="0">${months.map(fameMonthHtml)}</div>`,
  });
}
