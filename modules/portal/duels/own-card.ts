// The photographer's own money duel. Nobody else's salary is in it: the server sends none.

import type { DuelParticipant, PhotographerDuel } from "../../../contracts/arena";
import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { type HtmlValue, html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { pluralChecks } from "../../../lib/domain/checks";
import { dottedDate } from "../../../lib/domain/dates";
import {
  factRowHtml,
  matchHtml,
  matchStatusHtml,
  type Side,
  splitBarHtml,
  versusHtml,
  wagerHtml,
} from "../../../lib/screen/look/contest";
import { buttonHtml, chipHtml } from "../../../lib/screen/look/controls";
import type { Fact } from "../../../lib/screen/look/figures";
import { fmtRub, signedMoney } from "../cabinet";
import { awaitsOwnWord, type Controls, clockWindow, hasWon, type Showdown, targetCheck } from "./centre";

/**
 * Label and tone by status. A status outside this table is shown by ownDuelHtml as its bare name
 * in the muted tone.
 */
const STATUSES = {
  pending: ["Ожидает подтверждения", "warn"],
  active: ["Заруба идёт", "good"],
  settled: ["Результат зафиксирован", "muted"],
  cancelled: ["Заруба", "muted"],
} as const;

const isPercentage = (duel: PhotographerDuel) => duel.stakeMode === "percentage";
/**
 * NaN is this card's mark for an unknown amount; it must reach this point unformatted to become a
 * dash.
 */
const moneyOrDash = (amount: number) => (Number.isNaN(amount) ? "—" : fmtRub(amount));

/**
 * Own and rival sides are told apart by object identity, so me has to be the very object in the
 * showdown and not a copy. The own side keeps its label even when it has won; only a rival is
 * named as the winner here.
 */
function sideOf(person: DuelParticipant, { duel, me }: Showdown): Side {
  const isWinner = person.employeeId === duel.winnerEmployeeId;
  const rivalLabel = isWinner ? "ПОБЕДИТЕЛЬ" : "СОПЕРНИК";
  const facts: Fact[] = [
    ["Чеки", person.checkCount],
    ["Средний", fmtRub(person.averageCheck)],
  ];
  return {
    name: person.name || "Фотограф",
    photo: person.avatarUrl,
    isWinner,
    notes: [person === me ? "ТВОЯ СТОРОНА" : rivalLabel],
    score: fmtRub(person.revenue),
    scoreNote: "Сбор",
    facts: [facts],
  };
}

/** The cabinet's frame rewrites the countdown every second. */
function windowChipsHtml(duel: PhotographerDuel): Html {
  if (duel.duelMode !== "timed") return chipHtml("Весь день", "muted", "calendar");
  const label = clockWindow(duel.startLocal, duel.endLocal) || `${duel.durationMinutes ?? 0} мин`;
  // False once the duel is tied or not active, and then the countdown chip is left out, as nothing
  // is running any more.
  const endsAt = duel.status === "active" && !duel.tieNeedsDecision && duel.scheduledEndsAt;
  return html`${chipHtml(label, "muted", "timer")}${
    endsAt &&
    html`<span class="chip tone-info" data-key="countdown" data-portal-duel-countdown="${endsAt}">По времени</span>`
  }`;
}

function stakeHtml(duel: PhotographerDuel): Html {
  const { stakePercent: percent, stakeAmount, participants } = duel;
  const share = percent ? `${percent}% личной ЗП к завершению матча` : "Процент личной ЗП к завершению матча";
  // A fixed stake can be summed: 1 200 from each of two participants shows 2 400. A percentage has
  // no common sum, since each pays a share of their own salary, so the rate is shown instead.
  const pot: Fact = isPercentage(duel)
    ? ["Ставка каждого", percent ? `${percent}% ЗП` : "Процент ЗП"]
    : ["В банке зарубы", fmtRub(stakeAmount * participants.length), "gold"];
  return html`<div class="duel-block" data-key="stake">
    ${factRowHtml([["УСЛОВИЯ СТАВКИ", isPercentage(duel) ? share : fmtRub(stakeAmount)], pot])}
    ${
      isPercentage(duel) &&
      duel.status !== "settled" &&
      html`<p class="note">Процент не меняется. Денежная сумма рассчитывается от зарплаты к завершению матча и может вырасти вместе с ней.</p>`
    }
  </div>`;
}

/**
 * The gap is own takings less the rival's, so behind it is negative and its sign is turned for the
 * text: 2 000 against 3 000 reads as a difference of 1 000.
 */
function adviceOf(gap: number, target: string): string {
  if (gap < 0)
    return `Разница сейчас — ${fmtRub(-gap)}. Ориентир для следующих трёх чеков — ${target} за чек. Счёт соперника тоже может измениться.`;
  if (gap > 0)
    return `Ты впереди на ${fmtRub(gap)}. Сохраняй привычный темп и качество работы; результат определится по окончании окна.`;
  return `Сейчас равный счёт. Ориентир — ${target} за чек; это оценка, а не гарантия результата.`;
}

function duelMotivationHtml({ me, other }: Showdown): Html {
  const gap = me.revenue - other.revenue;
  const target = fmtRub(targetCheck(me, other));
  // Zero gets no tone, as being level is neither good nor bad.
  const gapFact = (label: string, amount: number): Fact =>
    amount === 0 ? [label, signedMoney(0)] : [label, signedMoney(amount), amount > 0 ? "good" : "warn"];
  return html`<div class="duel-block" data-key="advice">
    <b>Ориентир во время матча</b>
    <p class="caption">${adviceOf(gap, target)}</p>
    ${factRowHtml([gapFact("Разрыв сбора", gap), gapFact("Разрыв среднего", me.averageCheck - other.averageCheck), ["Цель / чек ×3", target]])}
  </div>`;
}

function resultHtml({ duel, me, other }: Showdown): Html {
  const checks = `${me.checkCount} ${pluralChecks(me.checkCount)}`;
  // An equal average counts as not below the rival's. The advice looks at the average check only,
  // so the loser of the duel may get the approving line.
  const advice =
    me.averageCheck >= other.averageCheck
      ? "Средний чек не ниже соперника — сохрани этот подход."
      : "На следующей смене попробуй подробнее показать клиенту варианты фотографий.";
  // The two data attributes are read by the result observer in the entry: the first gives the
  // match id to record, the second must be "paid" or the view is counted as practice.
  return html`<div class="duel-block" data-key="result" data-arena-result-view="${duel.id}" data-arena-result-mode="paid">
    <b>Результат сохранён</b>
    <p class="caption">${dotted([`Твой сбор ${fmtRub(me.revenue)}`, checks, `средний ${fmtRub(me.averageCheck)}`])}</p>
    <p class="caption">${advice}</p>
    <p class="note">Следующая денежная заруба доступна в другой рабочий день. Тренировку без удержаний можно повторить сегодня.</p>
  </div>`;
}

function duelPayoffHtml(showdown: Showdown): HtmlValue {
  const { duel, me } = showdown;
  // The default applies only to undefined and turns an unknown salary into NaN, which then runs
  // through the sums below and ends as a dash.
  const { salary = Number.NaN } = me;
  // A percentage stake uses the person's own computed amount, a fixed one the duel's. The || also
  // turns 0 into NaN, so a stake not yet worked out gives dashes and not an unchanged salary.
  const stake = (isPercentage(duel) ? me.stakeAmount : duel.stakeAmount) || Number.NaN;
  // Amounts already on the participant win over these estimates. With a salary of 3 000 and a
  // stake of 500 they are 3 500 and 2 500. A loss stops at zero: 300 less 500 gives 0. Math.max
  // passes NaN through, so an unknown salary does not turn into 0 here.
  const { winSalary = salary + stake, loseSalary = Math.max(0, salary - stake) } = me;
  // With nothing known the block is left out altogether; one known figure is enough to show it,
  // with dashes for the rest.
  if ([salary, winSalary, loseSalary].every(Number.isNaN)) return false;
  const isSettled = duel.status === "settled";
  const facts: Fact[] = isSettled
    ? [["Твой итог", moneyOrDash(hasWon(showdown) ? winSalary : loseSalary)]]
    : [
        ["Сейчас", moneyOrDash(salary)],
        ["При победе", moneyOrDash(winSalary), "good"],
        ["При поражении", moneyOrDash(loseSalary), "bad"],
      ];
  return html`<div class="duel-block" data-key="payoff" role="group" aria-label="${isSettled ? "Твой итог выплаты" : "Твой расчёт выплаты"}">
    ${factRowHtml(facts)}<p class="note">Зарплата соперника скрыта</p>
  </div>`;
}

/**
 * The order of the cases matters: a settled duel reports its outcome first, and only an unsettled
 * one can say that a tie waits for the manager. The last case yields false unless the duel is
 * pending and the person has confirmed.
 */
function verdictHtml(showdown: Showdown): HtmlValue {
  const { duel, me } = showdown;
  if (duel.status === "settled")
    return html`<span>Финиш</span> ${hasWon(showdown) ? chipHtml("ПОБЕДА", "gold", "crown") : chipHtml("ПОРАЖЕНИЕ")}`;
  if (duel.tieNeedsDecision) return "Сбор равный · победителя выберет руководитель";
  return (
    duel.status === "pending" &&
    me.confirmed &&
    html`${icon("check")} <span>Твоё подтверждение принято · ждём соперника или руководителя</span>`
  );
}

/**
 * Puts the card together from blocks that each yield false when they do not apply. Advice appears
 * only in a running, untied duel and the saved result only in a settled one, so the two never
 * stand together.
 */
export function ownDuelHtml(showdown: Showdown, date: string, controls: Controls): Html {
  const { duel, me, other } = showdown;
  // Its time is over, and no further check counts.
  const isTied = duel.tieNeedsDecision;
  // The tie is tested before the table, because such a duel may still have the status "active" and
  // would otherwise be labelled as running.
  const [status, tone] = isTied
    ? (["Ничья", "warn"] as const)
    : (STATUSES[duel.status] ?? ([duel.status, "muted"] as const));
  const scale = `Сбор ${me.name} ${fmtRub(me.revenue)} против ${other.name} ${fmtRub(other.revenue)}`;
  // The button stays visible but disabled while an answer to this duel is on its way or the
  // cabinet is read-only.
  const confirm = { "data-my-duel-confirm": duel.id, disabled: !controls.mayAnswer(duel) };
  return matchHtml({
    key: duel.id,
    title: date ? dottedDate(date) : "Сегодня",
    chips: windowChipsHtml(duel),
    status: matchStatusHtml(status, tone),
    body: [
      versusHtml(sideOf(me, showdown), sideOf(other, showdown)),
      splitBarHtml(me.revenue, other.revenue, scale),
      wagerHtml(duel.wagerComment, "На что рубимся:"),
      stakeHtml(duel),
      duel.status === "active" && !isTied && duelMotivationHtml(showdown),
      duel.status === "settled" && resultHtml(showdown),
      duelPayoffHtml(showdown),
    ],
    verdict: verdictHtml(showdown),
    actions: awaitsOwnWord(showdown) && buttonHtml({ label: "Подтвердить зарубу", kind: "main", marks: confirm }),
    marks: { "data-own-duel": duel.status },
  });
}
