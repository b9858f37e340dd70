// City against city.
import type { CityDuel, CityDuelParticipant } from "../../../contracts/arena";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { dottedDate } from "../../../lib/domain/dates";
import { type Match, type Side, splitBarHtml, versusHtml, wagerHtml } from "../../../lib/screen/look/contest";
import { chipHtml } from "../../../lib/screen/look/controls";
import type { Fact } from "../../../lib/screen/look/figures";
import { duelLiveForecastHtml, duelResultCompositionHtml, lineOf, moneyOf } from "./card-parts";
import { cityFace } from "./faces";
import { windowLabel } from "./records";
import {
  cityDuelFrozenStake,
  cityDuelMetricLabel,
  cityDuelNotStarted,
  cityDuelScore,
  deferredWord,
  isWinningCity,
} from "./scores";

/**
 * Salaries show if the viewer may see the opponent's, if the side is the viewer's own captain, or
 * if this side allows it. When they are hidden, victory and defeat show the stake with a plus or
 * minus, so a stake of 500 still reads as +500 and −500.
 */
function payFacts(side: CityDuelParticipant, duel: CityDuel): Fact[] {
  const money = (amount: number | undefined) => (amount === undefined ? "—" : moneyOf(duel)(amount));
  const isVisible = duel.canViewOpponentSalary || side.isOwnCaptain || side.canViewSalary;
  // False once the duel has started, which lets the `||` chains below fall through to the real
  // sums.
  const deferred = cityDuelNotStarted(duel) && deferredWord(duel);
  const salary = side.salaryPrivate?.salaryBase;
  const stake = (sign: string) => (side.stakeAmount === undefined ? "—" : `${sign}${money(side.stakeAmount)}`);
  // Before the start, a salary that is zero or missing gives way to the deferred word. After it, a
  // zero prints as money and a missing one as a dash.
  return [
    ["ЗП сейчас", isVisible ? (!salary && deferred) || money(salary) : "скрыта"],
    ["При победе", deferred || (isVisible ? money(side.winSalary) : stake("+")), deferred ? "muted" : "good"],
    ["При поражении", deferred || (isVisible ? money(side.loseSalary) : stake("−")), "muted"],
  ];
}

function captainNotes(side: CityDuelParticipant, duel: CityDuel): HtmlValue[] {
  // An empty name ends here with a warning that the duel cannot be activated, so confirmation,
  // reservation and debt are not shown for a captain who is unknown.
  if (!side.captainName) {
    return [
      lineOf(side.captainTitle, "Капитан не определён"),
      html`<span class="tone-bad">Зарубу нельзя активировать — сервер не вернул руководителя</span>`,
    ];
  }
  const debt = side.salaryPrivate?.stakeDebt ?? 0;
  // Parts that are false are dropped by lineOf: a side with no reservation and no debt has just
  // its confirmation on the second line.
  return [
    lineOf(side.captainTitle || "Руководитель города", typed(side.captainName)),
    lineOf(
      side.confirmed ? "Подтверждено ✓" : "Ждём подтверждения",
      side.reserved && "ставка зафиксирована",
      debt > 0 && `обязательство ${moneyOf(duel)(debt)}`,
    ),
  ];
}

/**
 * Called once for each side with the two swapped, so the comparison is always made from the point
 * of view of `side`.
 */
function sideOf(side: CityDuelParticipant, rival: CityDuelParticipant, duel: CityDuel): Side {
  const money = moneyOf(duel);
  const hasStarted = !cityDuelNotStarted(duel);
  // Replaces a value with a dash until the start, so that zeros are not taken for a result.
  const onceStarted = (value: HtmlValue) => (hasStarted ? value : "—");
  const isWinner = isWinningCity(side, duel);
  // The comparison is strict, so 7 against 7 marks neither side. A settled duel is excluded: after
  // a decided tie or another declared result only isWinningCity may give the badge, even against
  // the score.
  const isAhead = hasStarted && duel.status !== "settled" && cityDuelScore(side, duel) > cityDuelScore(rival, duel);
  return {
    ...cityFace(side),
    isWinner,
    badge: (isWinner || isAhead) && chipHtml("Лидер", "gold", "crown"),
    notes: [
      lineOf(dottedDate(side.businessDate), windowLabel(side.localStart, side.localEnd), "местное время"),
      ...captainNotes(side, duel),
    ],
    score: onceStarted(money(cityDuelScore(side, duel))),
    scoreNote: hasStarted ? `Решает: ${cityDuelMetricLabel(duel)}` : deferredWord(duel),
    facts: [
      [
        ["Общий сбор", onceStarted(money(side.revenue))],
        ["Выходы", onceStarted(side.exits)],
        ["На выход", onceStarted(money(side.revenuePerExit))],
      ],
      payFacts(side, duel),
    ],
  };
}

function cityDuelMotivation(duel: CityDuel, a: CityDuelParticipant, b: CityDuelParticipant): string {
  const difference = cityDuelScore(a, duel) - cityDuelScore(b, duel);
  if (difference === 0) return "Пока ровно. Следующий чек решает, кто заставит соперника догонять.";
  // A positive difference means that `a` leads. The equal case has returned already, so one side
  // is truly behind, and the gap is printed without a sign.
  const [leading, trailing] = difference > 0 ? [a, b] : [b, a];
  const gap = moneyOf(duel)(Math.abs(difference));
  // When the metric is revenue per exit, the gap is a sum for each exit and not a total, so it
  // needs wording of its own.
  return duel.metric === "revenue_per_exit"
    ? `${trailing.cityName}, вы отстаёте на ${gap} с каждого выхода. Поднимайте средний результат — количеством людей это уже не спрятать.`
    : `${trailing.cityName}, минус ${gap}. Текущий темп слабее — либо добавляйте кассу сейчас, либо ставка руководителя уедет в город ${leading.cityName}.`;
}

function termsHtml(duel: CityDuel): HtmlValue {
  const money = moneyOf(duel);
  const frozen = cityDuelFrozenStake(duel);
  const isPercentage = duel.stakeMode === "percentage";
  // Used in percentage mode alone. A frozen stake of zero means that the sum is not fixed yet, and
  // the text says so instead of printing 0.
  const sum = frozen > 0 ? `${money(frozen)} зафиксировано при подтверждении` : "сумма зафиксируется при подтверждении";
  // The line is built for every viewer but printed only in percentage mode and when the duel lets
  // the viewer see the opponent's salary. That condition must stay, as the text names each captain
  // with a base salary. A missing base prints as 0.
  const bases = duel.participants.map((side) => `${side.captainName} ${money(side.salaryPrivate?.salaryBase ?? 0)}`);
  return html`Одинаковая ставка с каждого <b>${isPercentage ? html`${duel.stakePercent}% → <span>${sum}</span>` : money(frozen)}</b>${
    isPercentage &&
    duel.canViewOpponentSalary &&
    html`<br>Базы доступны только проверяющему: ${typed(bases.join(" · "))}`
  }`;
}

export function cityPairContent(
  duel: CityDuel,
  a: CityDuelParticipant,
  b: CityDuelParticipant,
): Pick<Match, "title" | "body" | "verdict" | "terms"> {
  const [first, second] = [cityDuelScore(a, duel), cityDuelScore(b, duel)];
  const money = moneyOf(duel);
  // The order of `a` and `b` has to be the same throughout: the split bar takes the scores by
  // position, the forecast looks up the trailing side's name by these letters, and the result
  // matches names to entries by index. The bar is left out before the start, when there are no
  // scores to divide.
  return {
    title: html`<span class="note">ГОРОД НА ГОРОД</span> ${typed(`${a.cityName} VS ${b.cityName}`)}`,
    body: [
      versusHtml(sideOf(a, b, duel), sideOf(b, a, duel)),
      !cityDuelNotStarted(duel) &&
        splitBarHtml(first, second, `${a.cityName} ${money(first)}, ${b.cityName} ${money(second)}`),
      wagerHtml(duel.wagerComment),
      duelLiveForecastHtml(duel, { a: a.cityName, b: b.cityName }),
      duelResultCompositionHtml(duel, [a.cityName, b.cityName]),
    ],
    verdict: cityDuelMotivation(duel, a, b),
    terms: termsHtml(duel),
  };
}
