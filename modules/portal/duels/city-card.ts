// The duel in which the photographer's city takes part.
import type { CityDuel, CityDuelParticipant } from "../../../contracts/arena";
import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { html } from "../../../lib/dom/html";
import { dottedDate } from "../../../lib/domain/dates";
import { matchHtml, type Side, splitBarHtml, versusHtml, wagerHtml } from "../../../lib/screen/look/contest";
import { buttonHtml, chipHtml } from "../../../lib/screen/look/controls";
import { fmtRub } from "../cabinet";
import { type Controls, clockWindow } from "./centre";

/**
 * Any metric other than "revenue_per_exit" is scored by total revenue. The metric label in the
 * card splits the same way, so the two must change together. The result may be non-finite when the
 * figure is unknown, and callers check for that.
 */
function scoreOf(duel: CityDuel, side: CityDuelParticipant): number {
  return duel.metric === "revenue_per_exit" ? side.revenuePerExit : side.revenue;
}

/** Of more than two cities, the own one and the strongest of the others. */
function shownSides(duel: CityDuel, ownCity: string): CityDuelParticipant[] {
  const { participants } = duel;
  // Two sides keep the order they came in, so the own city may stand second.
  if (participants.length <= 2) return participants;
  const others = participants.filter(({ city }) => city !== ownCity);
  // One whose score is not known is not the strongest.
  const known = (side: CityDuelParticipant) => scoreOf(duel, side) || 0;
  // A marked winner goes first whatever the scores; only between equal marks does the score
  // decide. With no winner, scores of 50, unknown and 80 come out as 80, 50, unknown. The sort
  // works on the filtered copy, so the duel's own list keeps its order.
  others.sort((one, next) => Number(next.winner) - Number(one.winner) || known(next) - known(one));
  return [...participants.filter(({ city }) => city === ownCity), ...others];
}

/** An unknown score is no zero. */
const scoreText = (score: number) => (Number.isFinite(score) ? fmtRub(score) : "—");

function sideOf(duel: CityDuel, side: CityDuelParticipant): Side {
  const captain = side.captainName || "Руководитель";
  // Unknown figures become false and missing texts are empty, and the filter below drops both.
  // Zero exits still show, as "0 вых.".
  const details = [
    Number.isFinite(side.exits) && `${side.exits} вых.`,
    Number.isFinite(side.revenue) && `всего ${fmtRub(side.revenue)}`,
    side.businessDate && dottedDate(side.businessDate),
    clockWindow(side.localStart, side.localEnd),
  ];
  return {
    name: side.cityName || "Город",
    faceOf: captain,
    photo: side.captainAvatarUrl,
    notes: [captain],
    isWinner: side.winner,
    score: scoreText(scoreOf(duel, side)),
    scoreNote: dotted(details.filter(Boolean)),
  };
}

export function portalTeamCityDuelHtml(duel: CityDuel, ownCity: string, controls: Controls): Html {
  const [a, b] = shownSides(duel, ownCity);
  // A contest needs two sides; with fewer, the card is empty.
  if (!a || !b) return html``;
  const [first, second] = [scoreOf(duel, a), scoreOf(duel, b)];
  // One unknown score makes the difference non-finite, so this single test covers both and hides
  // the bar and the verdict.
  const isScored = Number.isFinite(first - second);
  // Scores of 1200 and 900 put the first side ahead by 300. At a tie this text is built but not
  // shown.
  const lead = `${(first >= second ? a : b).cityName} впереди на ${fmtRub(Math.abs(first - second))}`;
  const metric = duel.metric === "revenue_per_exit" ? "Сбор на выход" : "Общий сбор";
  const confirm = { "data-my-city-duel-confirm": duel.id, disabled: !controls.mayAnswer(duel) };
  return matchHtml({
    key: duel.id,
    title: "ТВОЙ ГОРОД В ИГРЕ",
    name: ["Командная заруба городов"],
    icon: "building-2",
    chips: chipHtml(dotted(["РЕШАЕТ", metric])),
    body: [
      versusHtml(sideOf(duel, a), sideOf(duel, b)),
      isScored && splitBarHtml(first, second, `Соотношение сбора: ${fmtRub(first)} против ${fmtRub(second)}`),
      wagerHtml(duel.wagerComment, "На что рубятся:"),
    ],
    verdict:
      isScored &&
      html`<span>${duel.status === "settled" ? "Итог" : "Счёт сейчас"}</span>: <b>${first === second ? "равный результат" : lead}</b>.`,
    actions:
      duel.status === "pending" &&
      duel.canConfirm &&
      buttonHtml({ label: "Подтвердить за город", kind: "main", marks: confirm }),
  });
}
