/*
 * Builds the card of one city duel, choosing between three states: figures incomplete, not yet
 * started, and started. Incomplete data ends in an error with a retry mark, before any score is
 * worked out. Otherwise the group's or the pair's content is spread into the common frame, and the
 * card adds chips, status and controls. Before the start, the message about waiting or
 * cancellation takes the place of the content's verdict.
 */
import type { CityDuel } from "../../../contracts/arena";
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { matchHtml } from "../../../lib/screen/look/contest";
import { chipHtml } from "../../../lib/screen/look/controls";
import { cardMarks, statusHtml, tieHtml } from "./card-parts";
import { cityGroupContent } from "./city-group";
import { cityPairContent } from "./city-pair";
import { cityControlsHtml } from "./controls";
import { cityDuelIsIncomplete, cityDuelMetricLabel, cityDuelNotStarted, cityDuelTimeLabel } from "./scores";
import { duelSectionErrorHtml } from "./states";

/**
 * Called just for duels that have not started, so a status other than pending is read as
 * cancelled. A group gives a count, such as «3/4» when one of four is awaited; a pair names the
 * cities.
 */
function startStatus({ status, participants, isGroup }: CityDuel): string {
  if (status !== "pending") return "Отменена до старта";
  const awaited = participants.filter((side) => !side.confirmed);
  if (awaited.length === 0) return "Подтверждения получены · ожидаем старта";
  return isGroup
    ? `Ждём подтверждения городов · ${participants.length - awaited.length}/${participants.length}`
    : `Ждём подтверждения: ${awaited.map((side) => side.cityName).join(", ")}`;
}

function startMessage(duel: CityDuel): HtmlValue {
  if (duel.status !== "pending") return "Матч отменён до старта. Счёт не начислялся.";
  // A group leaves out the status sentence here; its count is in the card's status.
  return html`${!duel.isGroup && html`<span>${startStatus(duel)}</span>. `}<span>Счёт начнётся после активации матча.</span>`;
}

export function cityDuelCardHtml(duel: CityDuel): Html {
  const frame = { key: duel.id, icon: "landmark", marks: cardMarks(duel) };
  const [a, b] = duel.participants;
  // Checking both sides also assures the compiler that the pair's content gets two real
  // participants.
  if (!a || !b || cityDuelIsIncomplete(duel)) {
    return matchHtml({
      ...frame,
      title: typed(duel.participants.map((side) => side.cityName).join(" · ")),
      body: duelSectionErrorHtml(
        "Счёт недоступен",
        "Сервер не вернул полные показатели городов. Обнови данные.",
        duel.readOnlyNetwork ? "data-duels-retry" : "data-city-duel-retry",
      ),
    });
  }
  const isBeforeStart = cityDuelNotStarted(duel);
  // The order of the spreads matters: the start message must come after the content to replace its
  // verdict. When no special status applies, undefined is passed and statusHtml uses its default
  // label.
  return matchHtml({
    ...frame,
    ...(duel.isGroup ? cityGroupContent(duel) : cityPairContent(duel, a, b)),
    ...(isBeforeStart && { verdict: startMessage(duel) }),
    chips: [
      chipHtml(html`<small>ПОБЕДИТЕЛЯ ОПРЕДЕЛИТ</small> <span>${cityDuelMetricLabel(duel)}</span>`, "gold"),
      chipHtml(cityDuelTimeLabel(duel), "muted", duel.duelMode === "timed" ? "timer" : "calendar"),
    ],
    status: statusHtml(
      duel.status,
      isBeforeStart ? startStatus(duel) : duel.awaitingTiebreak ? tieHtml(duel) : undefined,
    ),
    actions: cityControlsHtml(duel),
  });
}
