/*
 * Builds the arena card of one photographers' duel, live or finished, as markup. duelCardHtml
 * takes the duel and chooses between two bodies: pairContent sets two people face to face, while
 * groupContent ranks the participants and shows a stage, a table and a verdict. Both hand back the
 * same four pieces, and duelCardHtml adds the chips, status, controls and marks that do not depend
 * on the kind. Nothing is stored here: each function works from the duel it is given, and sums are
 * worded by the formatter that moneyOf makes for that duel.
 */
import type { DuelParticipant, PhotographerDuel } from "../../../contracts/arena";
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { marksHtml } from "../../../lib/dom/marks";
import { checksText, citiesText } from "../../../lib/domain/counts";
import { dottedDate } from "../../../lib/domain/dates";
import {
  type Match,
  matchHtml,
  type Side,
  splitBarHtml,
  versusHtml,
  wagerHtml,
} from "../../../lib/screen/look/contest";
import { chipHtml } from "../../../lib/screen/look/controls";
import type { Fact } from "../../../lib/screen/look/figures";
import { type StandingRow, standingsHtml } from "../../../lib/screen/look/podium";
import { pluralize } from "../../../lib/text";
import {
  behindLabel,
  cardMarks,
  duelLiveForecastHtml,
  duelResultCompositionHtml,
  lineOf,
  moneyOf,
  stageHtml,
  statusHtml,
  tieHtml,
} from "./card-parts";
import { photographerControlsHtml } from "./controls";
import { photographerFace } from "./faces";
import { windowLabel } from "./records";
import { photographerRanking, type Ranked, type Ranking } from "./scores";

/**
 * The pieces in which a pair and a group differ. duelCardHtml spreads them into the match and
 * fills in the rest itself, so a new difference between the two kinds belongs in this type.
 */
type Content = Pick<Match, "title" | "body" | "verdict" | "terms">;

/**
 * The first filled value wins: the city's title, its code, the number of cities if there is more
 * than one, then the single listed city. With none of them the empty label is returned and no chip
 * is built.
 */
function cityChipHtml({ cityTitle, city, cities }: PhotographerDuel): HtmlValue {
  const several = cities.length > 1 && citiesText(cities.length);
  const label = cityTitle || city || several || cities[0];
  return label && chipHtml(label, "muted", "map-pin");
}

/** The countdown rewrites the span of a running duel every second. */
function timeChipHtml(duel: PhotographerDuel): Html {
  // A duel that is not timed has no window to count down, so it leaves before any countdown mark
  // is made.
  if (duel.duelMode !== "timed") return chipHtml("весь день", "muted", "calendar");
  // windowLabel gives an empty string when both ends are empty, and then the length stands in: 90
  // becomes «90 мин», a missing length «0 мин».
  const label = windowLabel(duel.startLocal, duel.endLocal) || `${duel.durationMinutes ?? 0} мин`;
  // Holds the end time while the duel is active and no tie waits for a decision. The key and both
  // countdown marks hang on this one value, so they switch over together when the duel stops.
  const endsAt = duel.status === "active" && !duel.tieNeedsDecision && duel.scheduledEndsAt;
  // Two keys, so that the last counted second does not stay on a duel that has stopped.
  const marks = {
    "data-key": endsAt ? "countdown" : "window",
    "data-duel-countdown": endsAt,
    "data-duel-minutes": endsAt && duel.durationMinutes,
  };
  return html`<span class="chip tone-muted"${marksHtml(marks)}>${icon("timer")}<span>${label}</span></span>`;
}

/**
 * A group card gets the short wording, a pair the full sentence.
 */
function stakeLabel(duel: PhotographerDuel): string {
  const { stakePercent, stakeAmount, isGroup } = duel;
  // A percentage goes before a fixed sum. With 10 per cent and a sum of 500 the chip speaks of the
  // 10 per cent; with both at zero it says that the stake is still being fixed.
  if (stakePercent > 0)
    return isGroup ? `${stakePercent}% личной ЗП` : `Ставка ${stakePercent}% личной ЗП к завершению матча`;
  if (stakeAmount <= 0) return "ставка фиксируется";
  return isGroup ? `${moneyOf(duel)(stakeAmount)} с каждого` : `Ставка ${moneyOf(duel)(stakeAmount)} с каждого`;
}

/** Who may not see the salary gets figures of the score in its place. */
function sideFacts(person: DuelParticipant, duel: PhotographerDuel): Fact[] {
  const money = moneyOf(duel);
  const { salary } = person;
  // Compared with undefined and not tested for truth, so a salary of 0 still counts as known and
  // gets the salary figures.
  if (duel.readOnlyNetwork || salary === undefined) {
    return [
      ["Чеки", person.checkCount],
      ["Средний чек", money(person.averageCheck)],
      ["Разрыв до лидера", money(person.gapToLeader)],
    ];
  }
  // Without a forecast in the duel the stake is added or taken off: a salary of 40 000 and a stake
  // of 1 000 give 41 000 and 39 000. Because of ?? a forecast of 0 is kept as it is.
  return [
    ["Текущая ЗП", money(salary)],
    ["При победе", money(person.winSalary ?? salary + duel.stakeAmount), "good"],
    ["При поражении", money(person.loseSalary ?? salary - duel.stakeAmount), "muted"],
  ];
}

function sideOf(person: DuelParticipant, duel: PhotographerDuel): Side {
  const money = moneyOf(duel);
  // A missing debt counts as 0, and a debt is mentioned in the notes from above zero.
  const { confirmed, reserved, stakeDebt = 0 } = person;
  const isWinner = person.employeeId === duel.winnerEmployeeId;
  return {
    ...photographerFace(person),
    isWinner,
    badge: isWinner && chipHtml("Победитель", "gold", "crown"),
    notes: [
      lineOf(
        confirmed ? "Подтверждено ✓" : "Ожидает подтверждения",
        reserved && "ставка зафиксирована",
        stakeDebt > 0 && `обязательство ${money(stakeDebt)}`,
      ),
    ],
    score: money(person.revenue),
    scoreNote: lineOf(checksText(person.checkCount), `средний ${money(person.averageCheck)}`),
    facts: [sideFacts(person, duel)],
  };
}

function pairVerdict(duel: PhotographerDuel, a: DuelParticipant, b: DuelParticipant): HtmlValue {
  const money = moneyOf(duel);
  // A settled duel is worded by its transfer and returns here, before the comparison of revenues
  // that the running text is made of.
  if (duel.status === "settled") return `Финал зафиксирован · перевод ${money(duel.transfer)}`;
  // Equality is asked first, or the comparison after it would name the second person as leader of
  // a tie. With 12 000 against 9 000 the first is named.
  const leader = a.revenue === b.revenue ? "сборы равны" : typed((a.revenue > b.revenue ? a : b).name);
  const rule =
    duel.duelMode === "timed" ? "Считаются только чеки внутри окна зарубы." : "Итог определит общий сбор дня.";
  return html`Сейчас: <b>${leader}</b> · <span>разница ${money(duel.revenueGap)}</span>. <span>${rule}</span>`;
}

/**
 * Unlike a group, a pair keeps the order of duel.participants: the first stays on the left even
 * when behind. The bar, the forecast and the result take the two in that same order.
 */
function pairContent(duel: PhotographerDuel, a: DuelParticipant, b: DuelParticipant): Content {
  const money = moneyOf(duel);
  return {
    title: "Заруба 1×1",
    body: [
      versusHtml(sideOf(a, duel), sideOf(b, duel)),
      splitBarHtml(a.revenue, b.revenue, `Соотношение сбора: ${money(a.revenue)} против ${money(b.revenue)}`),
      wagerHtml(duel.wagerComment),
      duelLiveForecastHtml(duel, { a: a.name || "Первому", b: b.name || "Второму" }),
      duelResultCompositionHtml(duel, [a.name, b.name]),
    ],
    verdict: pairVerdict(duel, a, b),
    terms:
      duel.stakePercent > 0
        ? "Процент не меняется · сумма зависит от ЗП к завершению матча"
        : "Одинаковая ставка · шкалы построены по общей шкале",
  };
}

/**
 * The pace comes in hundredths of the currency unit: 150 000 reads as 1 500 per hour. With no
 * positive pace the status picks the words, and a duel that is neither pending nor active gets
 * false, so no wording at all.
 */
function paceLabel({ requiredPacePerHourMinor: pace = 0 }: DuelParticipant, duel: PhotographerDuel): HtmlValue {
  if (pace > 0) return `${moneyOf(duel)(pace / 100)}/ч для победы`;
  return duel.status === "pending" ? "старт после подтверждения" : duel.status === "active" && "темп считается";
}

/**
 * Place, share and distance are taken from the ranking as computed, while the crown follows the
 * recorded winner. After a tie the crowned row may therefore stand below another one with the same
 * score.
 */
function standingOf(
  { side, score, place, behind, share }: Ranked<DuelParticipant>,
  duel: PhotographerDuel,
): StandingRow {
  return {
    ...photographerFace(side),
    key: side.employeeId,
    place,
    share,
    isCrowned: side.employeeId === duel.winnerEmployeeId,
    note: lineOf(
      side.cityTitle || side.city,
      side.businessDate && dottedDate(side.businessDate),
      side.confirmed ? "Подтверждено" : "Ждёт подтверждения",
      side.reserved && "ставка в резерве",
    ),
    aside: html`<span>${checksText(side.checkCount)}</span><span class="note">${paceLabel(side, duel)}</span>`,
    figure: moneyOf(duel)(score),
    figureNotes: [behindLabel(behind, duel)],
  };
}

/**
 * Shared by the stage and the verdict, so that both state the same number of confirmed people.
 */
function readyCount({ participants }: PhotographerDuel): number {
  return participants.filter((person) => person.confirmed).length;
}

function groupStageHtml(duel: PhotographerDuel, { rows, lead }: Ranking<DuelParticipant>): Html {
  const money = moneyOf(duel);
  // After a tie the winner is the chosen one, who need not be the first row.
  const leader = rows.find((row) => row.side.employeeId === duel.winnerEmployeeId) ?? rows[0];
  // Everyone but one winner pays: four people at 500 each make a bank of 1 500, and a 10 per cent
  // stake reads «10% × 3». The floor of zero keeps an empty duel from showing a negative count.
  const losers = Math.max(0, rows.length - 1);
  const beforeFinal = duel.status === "pending" ? "ПЕРВЫЙ В СПИСКЕ" : "ЛИДЕР СЕЙЧАС";
  return stageHtml({
    ...(leader ? photographerFace(leader.side) : { name: "Ждём участников", faceOf: "", photo: "" }),
    caption: duel.status === "settled" ? "ПОБЕДИТЕЛЬ" : beforeFinal,
    line: leader && lineOf(money(leader.score), lead > 0 ? `+${money(lead)} к №2` : "счёт равный"),
    facts: [
      ["Готовность", `${readyCount(duel)}/${rows.length}`],
      [
        "Банк проигравших",
        duel.stakePercent > 0 ? `${duel.stakePercent}% × ${losers}` : money(duel.stakeAmount * losers),
      ],
    ],
  });
}

function groupVerdict(duel: PhotographerDuel, { rows, lead }: Ranking<DuelParticipant>): string {
  if (duel.status === "settled") return "Финальный рейтинг и переводы зафиксированы.";
  if (duel.status === "pending")
    return `Подтвердили ${readyCount(duel)} из ${rows.length}. Старт после готовности всех участников.`;
  // Rows are sorted by score, so the first one leads. An empty list or an empty name falls back to
  // a plain word.
  const name = rows[0]?.side.name || "Лидер";
  // The lead is the first score less the second, so two people with equal top scores give 0 and
  // the wording of a tie.
  return lead > 0 ? `${name} впереди на ${moneyOf(duel)(lead)}.` : `${name} впереди, но счёт равный.`;
}

function groupContent(duel: PhotographerDuel): Content {
  // Ranked once and handed to the stage, the table and the verdict, so the three agree on order
  // and lead.
  const ranking = photographerRanking(duel);
  const { rows } = ranking;
  return {
    title: `Групповая · ${rows.length} ${pluralize(rows.length, "участник", "участника", "участников")}`,
    body: [
      groupStageHtml(duel, ranking),
      standingsHtml(
        "Турнирная таблица",
        rows.map((row) => standingOf(row, duel)),
      ),
      wagerHtml(duel.wagerComment),
      duelResultCompositionHtml(
        duel,
        rows.map((row) => row.side.name),
      ),
    ],
    verdict: groupVerdict(duel, ranking),
    terms:
      duel.stakePercent > 0 ? "Одинаковый процент · сумма индивидуальна" : "Одинаковый взнос с каждого проигравшего",
  };
}

export function duelCardHtml(duel: PhotographerDuel): Html {
  // Either may be undefined. A duel that is not a group but still lacks its second person is drawn
  // by groupContent, which copes with any number of rows, even none.
  const [a, b] = duel.participants;
  return matchHtml({
    ...(a && b && !duel.isGroup ? pairContent(duel, a, b) : groupContent(duel)),
    key: duel.id,
    name: duel.participants.map(({ name }) => name),
    chips: [cityChipHtml(duel), timeChipHtml(duel), chipHtml(stakeLabel(duel), "gold")],
    status: statusHtml(duel.status, duel.tieNeedsDecision ? tieHtml(duel) : undefined),
    actions: photographerControlsHtml(duel),
    marks: cardMarks(duel),
  });
}
