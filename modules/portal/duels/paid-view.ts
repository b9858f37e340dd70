// What the disclosure of the money duels holds: the city's match, colleagues' challenges, the own duel, the day's people.

import type { PhotographerDuel } from "../../../contracts/arena";
import type { Html } from "../../../contracts/html";
import type { DuelShift } from "../../../contracts/portal-duels";
import { dotted } from "../../../lib/dom/dotted";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { marksHtml } from "../../../lib/dom/marks";
import { rowName } from "../../../lib/dom/row-name";
import { levelOfCode } from "../../../lib/domain/levels";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { emptyHtml, panelHtml } from "../../../lib/screen/look/panels";
import { personHtml } from "../../../lib/screen/look/person";
import { fmtRub, portalProfileReadOnly } from "../cabinet";
import {
  approvalsOf,
  awaitsOwnWord,
  type Centre,
  type Controls,
  isAsked,
  isBound,
  ownDuelsOf,
  showdownOf,
} from "./centre";
import { portalTeamCityDuelHtml } from "./city-card";
import { ownDuelHtml } from "./own-card";

/**
 * The values are text because one choice, "day", is not a number of minutes. invitationHtml
 * compares them to the chosen duration by strict equality, so a numeric 60 would mark nothing.
 */
const DURATIONS = [
  ["30", "30 минут"],
  ["60", "1 час"],
  ["120", "2 часа"],
  ["180", "3 часа"],
  ["day", "Весь день"],
] as const;

/**
 * The keys double as the return type of stateOf, so a state added here becomes one it may return.
 * The words stand in a row that offers no challenge button, which is how "Можно вызвать" can still
 * appear as plain text.
 */
const STATES = {
  self: "Это ты",
  busy: "Уже в зарубе",
  asked: "Ждёт ответа",
  free: "Можно вызвать",
  away: "Недоступен",
};

function approvalHtml(duel: PhotographerDuel, controls: Controls): Html {
  // Just two people are drawn. The accessible row name below joins every participant, so the two
  // would differ for a longer list.
  const [first, second] = duel.participants.map(({ name, avatarUrl }) => personHtml({ name, photo: avatarUrl }));
  // A duel that may not be answered keeps its button, only disabled, so the row does not change
  // shape.
  const marks = { "data-my-duel-approve": duel.id, "data-requires-write": true, disabled: !controls.mayAnswer(duel) };
  return html`<div class="rival-row duel-approval" data-key="${duel.id}"${rowName(duel.participants.map(({ name }) => name).join(" · "))}>
    ${first}<span class="note">VS</span>${second}${buttonHtml({ label: "Подтвердить", marks })}
  </div>`;
}

/**
 * The caller tests the length first, so this panel is not drawn around an empty list.
 */
function portalModerationDuelsHtml(duels: readonly PhotographerDuel[], controls: Controls): Html {
  return panelHtml({
    title: "Зарубы ждут подтверждения",
    note: "ДОСТУП Ш+",
    body: html`<div class="list">${duels.map((duel) => approvalHtml(duel, controls))}</div>`,
    isFlush: true,
    marks: { "data-key": "approvals", "aria-label": "Подтверждение заруб фотографов" },
  });
}

function invitationHtml(duration: string): Html {
  // When the duration equals none of the values, no option is marked and the browser shows the
  // first, 30 minutes.
  const options = DURATIONS.map(
    ([value, label]) => html`<option${marksHtml({ value, selected: value === duration })}>${label}</option>`,
  );
  return html`<section class="card duel-block" data-key="invitation">
    <span class="note">Денежная заруба</span>
    <h3>Выбери соперника ниже</h3>
    <p class="caption">Старт после двух подтверждений или одобрения руководителя. Ставки резервируются из личной зарплаты. Перед отправкой покажем точные условия.</p>
    <label class="field"><span class="field-label">Длительность</span><select id="portalDuelDuration" class="input" data-my-duel-duration>${options}</select></label>
  </section>`;
}

/**
 * The order is what the reader meets first: the city's match, duels waiting for approval, own
 * duels, and the invitation last. The invitation is left out while isBound holds, the same test
 * that removes the challenge buttons in shiftRowHtml.
 */
export function duelsArenaHtml(centre: Centre, duration: string, controls: Controls): Html {
  const { employeeId } = centre;
  // showdownOf can give nothing for a duel, so the list may hold gaps; the guard in the template
  // below skips them.
  const showdowns = ownDuelsOf(centre).map((duel) => showdownOf({ duel, employeeId }));
  const approvals = approvalsOf(centre);
  return html`${centre.cityDuel && portalTeamCityDuelHtml(centre.cityDuel, centre.city, controls)}
    ${approvals.length > 0 && portalModerationDuelsHtml(approvals, controls)}
    ${showdowns.map((showdown) => showdown && ownDuelHtml(showdown, centre.date, controls))}
    ${!isBound(centre) && invitationHtml(duration)}`;
}

/**
 * The order of the tests decides when several hold. A colleague who is both busy and already asked
 * reads as "busy", and the viewer's own row is "self" whatever its other fields say.
 */
function stateOf({ employeeId, busy, available }: DuelShift, centre: Centre): keyof typeof STATES {
  if (employeeId === centre.employeeId) return "self";
  if (busy) return "busy";
  if (isAsked(centre, employeeId)) return "asked";
  return available ? "free" : "away";
}

function shiftRowHtml(shift: DuelShift, centre: Centre, controls: Controls): Html {
  const { employeeId, name, avatarUrl, level, location, startedAt, revenue } = shift;
  const state = stateOf(shift, centre);
  // An empty level or start time drops out at the filter below, while a missing location is
  // replaced by words and so keeps its place in the line.
  const details = [
    level && levelOfCode(level),
    location ? typed(location) : "Точка не указана",
    startedAt && `с ${startedAt}`,
  ];
  const marks = { "data-my-duel-create": employeeId, "data-requires-write": true, disabled: !controls.mayChallenge };
  // Two different refusals meet here. When one of these conditions fails, the button gives way to
  // the state's words; when only mayChallenge fails, the button stays but is disabled. The row's
  // data-state follows the state alone, so it can say "free" without a button.
  const isOffered = state === "free" && !isBound(centre) && !portalProfileReadOnly();
  return html`<div class="rival-row" data-key="${employeeId}" data-state="${state}"${rowName(name)}>
    ${personHtml({ name, photo: avatarUrl, note: dotted(details.filter(Boolean)) })}
    <div class="rival-end">
      <span><span class="note">сбор</span> <b class="amount">${fmtRub(revenue)}</b></span>
      ${isOffered ? buttonHtml({ label: "Вызвать", isSmall: true, marks }) : html`<span class="note">${STATES[state]}</span>`}
    </div>
  </div>`;
}

/**
 * Rows keep the order of todayShifts, the viewer's own among them if it is there. An empty day
 * gets an explanation instead of a blank list.
 */
export function shiftListHtml(centre: Centre, controls: Controls): Html {
  if (centre.todayShifts.length) return html`${centre.todayShifts.map((row) => shiftRowHtml(row, centre, controls))}`;
  return emptyHtml({
    icon: "users",
    title: "Выходов сегодня пока нет",
    text: "Фотографы появятся здесь после добавления в Рабочий день.",
  });
}

/**
 * Narrows the own duels to those still waiting for the viewer's word. A duel without a showdown is
 * dropped, since there is nothing to ask awaitsOwnWord about.
 */
function challengesIn(centre: Centre): PhotographerDuel[] {
  return ownDuelsOf(centre).filter((duel) => {
    const showdown = showdownOf({ duel, employeeId: centre.employeeId });
    return showdown && awaitsOwnWord(showdown);
  });
}

/** Under the disclosure's title, so that a closed one hides nothing that waits. */
export function paidSummaryHtml(centre: Centre | undefined): HtmlValue {
  // Before the centre is known both counts are 0 and the city's match is absent, so the summary
  // falls through to the sentence about the stake.
  const waiting = centre ? approvalsOf(centre).length : 0;
  const challenges = centre ? challengesIn(centre).length : 0;
  // Each entry is a text or something falsy. With two challenges, no city match and no approvals,
  // only "Ждут твоего ответа: 2" survives the filter.
  const news = [
    challenges > 0 && `Ждут твоего ответа: ${challenges}`,
    centre?.cityDuel && "ТВОЙ ГОРОД В ИГРЕ",
    waiting > 0 && `Ждут подтверждения: ${waiting}`,
  ];
  return news.some(Boolean) ? dotted(news.filter(Boolean)) : "Ставка из личной зарплаты";
}
