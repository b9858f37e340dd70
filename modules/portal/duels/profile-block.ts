// The duel in a few words, on the profile's tab.

import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { type HtmlValue, html } from "../../../lib/dom/html";
import { marksHtml } from "../../../lib/dom/marks";
import { byName } from "../../../lib/domain/people";
import { buttonHtml, chipHtml } from "../../../lib/screen/look/controls";
import { panelHtml } from "../../../lib/screen/look/panels";
import { fmtRub, signedMoney } from "../cabinet";
import {
  awaitsOwnWord,
  type Centre,
  type Controls,
  hasWon,
  isAsked,
  isBound,
  type Showdown,
  showdownOf,
} from "./centre";

/**
 * A status without an entry is shown as it came, through the fallback in stateHtml.
 */
const STATUS_WORDS: Readonly<Record<string, string>> = {
  pending: "ждёт подтверждения",
  active: "идёт сейчас",
  settled: "зафиксирована",
};

/**
 * Without a showdown the line points to the other tab. Otherwise it gives the rival, the status
 * and both revenues, the viewer's own first.
 */
function stateHtml(showdown: Showdown | undefined): HtmlValue {
  if (!showdown) return "Основное управление теперь во вкладке «Зарубы»";
  const { duel, me, other } = showdown;
  return dotted([
    html`Против <b data-i18n-skip>${other.name}</b>`,
    STATUS_WORDS[duel.status] ?? duel.status,
    `${fmtRub(me.revenue)} : ${fmtRub(other.revenue)}`,
  ]);
}

function challengeHtml(centre: Centre, controls: Controls): Html {
  // People with an open request are left out, so the same rival cannot be picked twice from here.
  const rivals = centre.eligibleOpponents.filter(({ employeeId }) => !isAsked(centre, employeeId));
  if (!rivals.length) return html`<span class="note">Свободных соперников пока нет</span>`;
  const disabled = !controls.mayChallenge;
  const options = byName(rivals, ({ name }) => name).map(
    ({ employeeId, name }) =>
      html`<option data-key="${employeeId}" value="${employeeId}" data-i18n-skip>${name}</option>`,
  );
  // The button's mark is empty, unlike in the day's list where it carries an id, because the rival
  // is chosen in the select beside it. The first option has an empty value, so nobody is chosen at
  // the start.
  return html`<select id="profileDuelOpponent" class="input" aria-label="Соперник"${marksHtml({ disabled })}><option value="">Соперник</option>${options}</select>
    ${buttonHtml({ label: "Вызвать", marks: { "data-my-duel-create": "", "data-requires-write": true, disabled } })}`;
}

/**
 * Shows what the duel changed in the salary, not the salary itself. With a salary of 5000 and a
 * winSalary of 5500 the chip shows a gain of 500; with a loseSalary of 4500 a lost duel shows
 * minus 500. If either figure is undefined the plain word stands instead, while a figure of 0 is
 * still counted.
 */
function resultHtml(showdown: Showdown): Html {
  const { salary, winSalary, loseSalary } = showdown.me;
  const isWin = hasWon(showdown);
  const [final, word] = isWin ? [winSalary, "Победа"] : [loseSalary, "Поражение"];
  return chipHtml(
    final === undefined || salary === undefined ? word : signedMoney(final - salary),
    isWin ? "good" : "bad",
  );
}

/**
 * Goes from the most final case to the most open: no duel offers a challenge, a settled one its
 * result, and one that awaits the viewer's word the confirm button. The centre itself is passed to
 * showdownOf, as it carries the duel and the viewer's id.
 */
function actionsHtml(centre: Centre, controls: Controls): Html {
  const showdown = showdownOf(centre);
  if (!showdown) return challengeHtml(centre, controls);
  const { duel } = showdown;
  if (duel.status === "settled") return resultHtml(showdown);
  // With nothing to answer, a bound viewer is sent to the other tab, while one who is not bound
  // may still challenge someone else.
  if (!awaitsOwnWord(showdown))
    return isBound(centre) ? html`<span class="note">Открой вкладку «Зарубы»</span>` : challengeHtml(centre, controls);
  const marks = { "data-my-duel-confirm": duel.id, disabled: !controls.mayAnswer(duel) };
  return buttonHtml({ label: "Подтвердить", kind: "main", marks });
}

interface ProfileBlock {
  /**
   * While undefined, the actions stay empty, and so does the state line unless there is a failure
   * to tell.
   */
  centre: Centre | undefined;
  /** Why the last read failed. */
  failure: string | undefined;
  controls: Controls;
  /**
   * Ready markup from the caller, placed above the state and the actions as it is.
   */
  stakeForm: Html;
}

/**
 * A failure replaces only the state line. If a centre is still held from before, its actions are
 * drawn beneath the message.
 */
export function profileDuelHtml({ centre, failure, controls, stakeForm }: ProfileBlock): Html {
  return panelHtml({
    title: "Денежная заруба",
    icon: "swords",
    body: html`<div class="duel-block">
      ${stakeForm}
      <p id="profileDuelState" class="caption">${failure ?? (centre && stateHtml(showdownOf(centre)))}</p>
      <div id="profileDuelActions" class="duel-controls">${centre && actionsHtml(centre, controls)}</div>
    </div>`,
  });
}
