// «Зарубы рабочего дня»: a line for each duel that runs or waits, under the workday's shifts.
import type { CityDuel, CityDuelParticipant, DuelParticipant, PhotographerDuel } from "../../../contracts/arena";
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { iconButtonHtml } from "../../../lib/screen/look/controls";
import { avatarHtml } from "../../../lib/screen/look/person";
import type { ArenaChoices, Duel } from "../model";
import { cityFace, photographerFace } from "./faces";
import { duelMoney } from "./money";
import { duelIsLive, duelLiveDuration, duelStatusLabel, duelStatusRank, liveWords } from "./records";
import { cityDuelMetricLabel, cityDuelScore, cityDuelTimeLabel, rankingOf } from "./scores";
import "./banner.css";

interface Contender {
  name: string;
  /**
   * The name handed to the avatar, kept apart from the name that is printed.
   */
  faceOf: string;
  photo: string;
  note?: string;
  score: number;
}

/**
 * What photographers' and cities' duels are both reduced to, so that one function can draw either.
 * `view` ends up in the button's marks and `opens` begins its label.
 */
interface Line {
  duel: Duel;
  contenders: readonly Contender[];
  terms: readonly string[];
  view: ArenaChoices["kind"];
  opens: string;
}

function contenderHtml({ name, faceOf, photo, note, score }: Contender, duel: Duel, caption?: HtmlValue): Html {
  return html`<div class="duel-line-side">${avatarHtml({ name: faceOf, photo })}<span>
    ${caption && html`<span class="note">${caption}</span>`}<b>${typed(name)}</b>${note && html`<span class="note">${note}</span>`}
  </span><strong class="amount">${duelMoney(score, duel.currencyCode)}</strong></div>`;
}

function lineHtml({ duel, contenders, terms, view, opens }: Line): Html {
  // The ranking serves the lead and the group's leader; a pair is drawn in the order of its
  // contenders, whoever is ahead.
  const { rows, lead } = rankingOf(contenders, (contender) => contender.score);
  const gap = duelMoney(lead, duel.currencyCode);
  const [a, b] = contenders;
  // The first two contenders must exist and the duel must not be a group. Anything else shows just
  // the top row and how many others there are: three contenders read «ЕЩЁ 2». With no contenders
  // there is no top row, and the sides stay empty.
  const isPair = a && b && !duel.isGroup;
  const sides = isPair
    ? html`${contenderHtml(a, duel)}<span class="duel-line-dash">—</span>${contenderHtml(b, duel)}`
    : rows[0] && contenderHtml(rows[0].side, duel, `ЛИДЕР · ЕЩЁ ${rows.length - 1}`);
  // A pair states its gap even when that is zero. A group names the distance to second place, so
  // 9, 9 and 5 have a lead of 0 and read «счёт равный».
  const standing = isPair ? `разрыв ${gap}` : lead > 0 ? `+${gap} к №2` : "счёт равный";
  const waiting = duel.status === "pending" && html`<span class="tone-warn">${duelStatusLabel(duel.status)}</span>`;
  return html`<li class="duel-line" data-record data-key="${duel.id}">
    <div class="duel-line-sides">${sides}</div>
    <div class="duel-line-terms"><span>${waiting && html`${waiting} · `}${standing}</span><span class="note">${terms.join(" · ")}</span></div>
    ${iconButtonHtml({
      label: `${opens}: ${contenders.map(({ name }) => name).join(", ")}`,
      icon: "chevron-right",
      kind: "quiet",
      marks: { "data-open-workday-duels": true, "data-open-workday-duel-view": view },
    })}
  </li>`;
}

/**
 * Without live data the label falls back to zero seconds, which reads «0 мин».
 */
function remainingLabel({ live }: Duel): string {
  return `осталось ${duelLiveDuration(live?.remainingSeconds ?? 0)}`;
}

function stakeLabel({ stakeAmount, stakePercent, participants, currencyCode }: PhotographerDuel): string {
  // The duel's own stake comes first; when it is zero, the largest stake among the participants
  // stands in. The leading 0 keeps the result at zero when there are no participants, where
  // Math.max alone would give -Infinity.
  const stake = stakeAmount || Math.max(0, ...participants.map((person) => person.stakeAmount ?? 0));
  const money = stake > 0 && duelMoney(stake, currencyCode);
  // A percentage is shown with the sum it came to, if one is known: 10 percent with a
  // participant's stake of 500 reads «10% → 500 ₽», and without a sum «10% ЗП».
  if (stakePercent > 0) return money ? `${stakePercent}% → ${money}` : `${stakePercent}% ЗП`;
  return money || "ставка фиксируется";
}

function photographerLine(duel: PhotographerDuel): Line {
  const contenderOf = (person: DuelParticipant) => ({ ...photographerFace(person), score: person.revenue });
  // A window that has not begun has all of its time left.
  const left = duel.status === "pending" ? `${duel.durationMinutes ?? 0} мин` : remainingLabel(duel);
  // An undecided tie takes the place of the time left, but only a timed duel prints this value;
  // the others say «весь день».
  const time = duel.tieNeedsDecision ? "Ничья" : left;
  return {
    duel,
    contenders: duel.participants.map(contenderOf),
    terms: [duel.duelMode === "timed" ? time : "весь день", stakeLabel(duel)],
    view: "photographers",
    opens: duel.isGroup ? "Открыть групповую зарубу фотографов" : "Открыть зарубу фотографов",
  };
}

function cityLine(duel: CityDuel): Line {
  const contenderOf = (side: CityDuelParticipant) => ({
    ...cityFace(side),
    note: side.captainName || "Руководитель",
    score: cityDuelScore(side, duel),
  });
  // The time left is shown while there are seconds remaining; at zero, or without live data, the
  // duel's general time label is used instead.
  return {
    duel,
    contenders: duel.participants.map(contenderOf),
    terms: [cityDuelMetricLabel(duel), duel.live?.remainingSeconds ? remainingLabel(duel) : cityDuelTimeLabel(duel)],
    view: "cities",
    opens: duel.isGroup ? "Открыть групповую зарубу городов" : "Открыть зарубу городов",
  };
}

/**
 * The filter yields a new array, so sorting in place does not reorder the caller's list. Duels of
 * equal rank keep the order they came in.
 */
function liveOf<Kind extends Duel>(duels: readonly Kind[]): Kind[] {
  return duels.filter(duelIsLive).sort((a, b) => duelStatusRank(a) - duelStatusRank(b));
}

/** The city's own duels of every status; nothing when none is live. */
export function workdayActiveDuelBannerHtml(photo: readonly PhotographerDuel[], city: readonly CityDuel[]): Html {
  // Each kind is sorted by itself, so a photographers' duel that waits still stands above a city
  // duel that runs.
  const lines = [...liveOf(photo).map(photographerLine), ...liveOf(city).map(cityLine)];
  // The markup must be an empty string here, not an empty section; the cards' tests compare it
  // with "".
  if (lines.length === 0) return html``;
  return html`<section class="panel duel-banner" aria-label="Зарубы рабочего дня">
    <header><span class="chip tone-good">LIVE</span><h3>Зарубы рабочего дня</h3><span class="note push">${lines.length} ${liveWords(lines.length)}</span></header>
    <ul>${lines.map(lineHtml)}</ul>
  </section>`;
}
