// Three cities or more.
import type { CityDuel, CityDuelParticipant } from "../../../contracts/arena";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { type Match, wagerHtml } from "../../../lib/screen/look/contest";
import type { Fact } from "../../../lib/screen/look/figures";
import { type StandingRow, standingsHtml } from "../../../lib/screen/look/podium";
import { pluralize } from "../../../lib/text";
import { behindLabel, duelResultCompositionHtml, lineOf, moneyOf, stageHtml } from "./card-parts";
import { cityFace } from "./faces";
import {
  cityDuelFrozenStake,
  cityDuelNotStarted,
  cityRanking,
  deferredWord,
  isWinningCity,
  type Ranked,
  type Ranking,
} from "./scores";

/**
 * The parts that differ between a group and a pair; the frame, chips, status and controls are
 * added by the card.
 */
type Content = Pick<Match, "title" | "body" | "verdict" | "terms">;

/**
 * The list keeps the participants' own order and puts a dash for each score, because there is
 * nothing to rank before the start.
 */
function waitingContent(duel: CityDuel): Content {
  const sides = duel.participants.map(
    (side) => html`<li data-key="${side.city}">
      <b>${typed(side.cityName)}</b>
      <span class="note">${side.confirmed ? html`<span class="tone-good">Подтверждено</span>` : "Ждём подтверждения"}</span>
      <strong class="figure">—</strong><span class="note">${deferredWord(duel)}</span>
    </li>`,
  );
  return {
    title: "Групповая заруба городов",
    body: [html`<ul class="duel-waiting">${sides}</ul>`, wagerHtml(duel.wagerComment)],
    terms:
      duel.stakeMode === "percentage"
        ? html`Процент каждого <b>${duel.stakePercent}% от ЗП руководителя</b>`
        : html`Взнос каждого <b>${moneyOf(duel)(cityDuelFrozenStake(duel))}</b>`,
  };
}

function standingOf({ side, score, place, behind, share }: Ranked<CityDuelParticipant>, duel: CityDuel): StandingRow {
  const money = moneyOf(duel);
  // Salary data may be absent for a side; the debt then counts as 0 and its part of the note is
  // dropped.
  const debt = side.salaryPrivate?.stakeDebt ?? 0;
  // The row takes its name and picture from cityFace, and place, share and distance from the
  // ranking. The crown comes from isWinningCity rather than from place 1, so cities that tie at
  // the top are not crowned for their place alone.
  return {
    ...cityFace(side),
    key: side.city,
    place,
    share,
    isCrowned: isWinningCity(side, duel),
    note: lineOf(
      side.captainName || "Руководитель не определён",
      side.confirmed ? "Подтверждено" : "Ждёт подтверждения",
      debt > 0 && `обязательство ${money(debt)}`,
    ),
    aside: html`<span>${side.exits} ${pluralize(side.exits, "выход", "выхода", "выходов")} · ${money(side.revenuePerExit)}/выход</span>
      <span class="note">Общий сбор ${money(side.revenue)}</span>`,
    figure: money(score),
    figureNotes: [behindLabel(behind, duel)],
  };
}

function groupStageHtml(duel: CityDuel, { rows, lead }: Ranking<CityDuelParticipant>): Html {
  const money = moneyOf(duel);
  // After a tie the winner is the chosen one, who need not be the first row.
  const leader = rows.find((row) => isWinningCity(row.side, duel)) ?? rows[0];
  // Percentage mode shows the rate, since the sum can differ from captain to captain; otherwise
  // one frozen sum holds for each city.
  const stake: Fact =
    duel.stakeMode === "percentage"
      ? ["Процент каждого", `${duel.stakePercent}%`]
      : ["Взнос каждого", money(cityDuelFrozenStake(duel))];
  // With no rows, the stage shows a waiting text and an empty face. The line then stays undefined,
  // and the readiness is «0/0». The distance to second place is printed only when the lead is
  // above zero.
  return stageHtml({
    ...(leader ? cityFace(leader.side) : { name: "Ждём города", faceOf: "", photo: "" }),
    caption: duel.status === "settled" ? "ПОБЕДИТЕЛЬ" : "ЛИДЕР СЕЙЧАС",
    line:
      leader &&
      lineOf(leader.side.captainName || "Руководитель", money(leader.score), lead > 0 && `+${money(lead)} к №2`),
    facts: [["Готовность", `${rows.filter((row) => row.side.confirmed).length}/${rows.length}`], stake],
  });
}

function coachLine(duel: CityDuel, { rows, lead }: Ranking<CityDuelParticipant>): string {
  // A settled duel returns before any name is used: after a tie the chosen winner need not be the
  // first row, and naming that row as the leader would contradict the stage.
  if (duel.status === "settled") return "Финальный рейтинг городов и переводы зафиксированы.";
  const name = rows[0]?.side.cityName || "Лидер";
  // With scores of 900, 700 and 500 the first city is ahead by 200. With a lead of 0 the first row
  // is still named, with a note that the leaders are level.
  return lead > 0 ? `${name} впереди на ${moneyOf(duel)(lead)}.` : `${name} впереди, счёт лидеров равный.`;
}

export function cityGroupContent(duel: CityDuel): Content {
  // Returning here keeps the ranking, the crown and the result out of a duel that has no score
  // yet.
  if (cityDuelNotStarted(duel)) return waitingContent(duel);
  // One ranking feeds the stage, the table and the verdict, so the three agree on order and lead.
  // The result's names are taken from the participants instead, because its entries follow the
  // order of the sides.
  const ranking = cityRanking(duel);
  const count = duel.participants.length;
  return {
    title: html`<span class="note">ГОРОДСКАЯ ЛИГА · ${count} ${pluralize(count, "УЧАСТНИК", "УЧАСТНИКА", "УЧАСТНИКОВ")}</span> Групповая заруба городов`,
    body: [
      groupStageHtml(duel, ranking),
      standingsHtml(
        "Рейтинг городов",
        ranking.rows.map((row) => standingOf(row, duel)),
      ),
      wagerHtml(duel.wagerComment),
      duelResultCompositionHtml(
        duel,
        duel.participants.map((side) => side.cityName),
      ),
    ],
    verdict: coachLine(duel, ranking),
    terms:
      duel.stakeMode === "percentage"
        ? html`Одинаковый процент · сумма индивидуальна <b>${duel.stakePercent}% от ЗП руководителя</b>`
        : html`Одинаковый взнос с каждого проигравшего <b>${moneyOf(duel)(cityDuelFrozenStake(duel))} с каждого</b>`,
  };
}
