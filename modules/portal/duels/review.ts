// The exact terms, as a photographer sees them before anybody's salary is staked.
import type { CityDuel, PhotographerDuel } from "../../../contracts/arena";
import type { DuelChallenge } from "../../../contracts/portal-duels";
import { dotted } from "../../../lib/dom/dotted";
import { typed } from "../../../lib/dom/html";
import { minutesText } from "../../../lib/domain/counts";
import { dottedDate } from "../../../lib/domain/dates";
import type { ArenaReview } from "../../../lib/screen/arena-review";
import { fmtRub } from "../cabinet";
import { clockWindow } from "./centre";

/**
 * Also what consentReview names for a metric other than revenue_per_exit.
 */
const TOTAL = "Общий сбор в окне матча";
const CITY_RULES =
  "Денежные обязательства относятся к руководителям городов. При старте сервер фиксирует ставки; сбор города определяет результат. Руководитель проигравшего города отдаёт ставку победителю. Фиксированная ставка сверх доступной зарплаты может стать долгом.";
const PERCENTAGE_RULES =
  "Подтверждение может запустить матч. Процент не меняется; денежная сумма рассчитывается от зарплаты к завершению матча и может вырасти вместе с ней. Проигравший отдаёт эту сумму победителю.";
const APPROVAL_RULES =
  "Одобрение руководителя может сразу запустить матч и зарезервировать ставки обоих участников из их зарплаты. После старта условия не изменяются.";
const OWN_RULES =
  "Ставки резервируются из личной зарплаты при старте. Победитель получает перевод ставки проигравшего; проигравший теряет свою ставку. Старт после двух подтверждений или одобрения руководителя. После денежного финала следующий матч — в другой рабочий день.";

/**
 * Both places that name the stake, the row and the button, take it from the same stakeAmount, so
 * the sum sent is the sum shown. An empty opponent becomes «выбранный соперник», and a missing or
 * zero durationMinutes reads as the whole day.
 */
export function challengeReview({ date, durationMinutes, stakeAmount }: DuelChallenge, opponent = ""): ArenaReview {
  return {
    title: "Проверь денежный вызов",
    rows: [
      ["Участники", `Ты и ${opponent || "выбранный соперник"}`],
      ["Метрика", TOTAL],
      ["Период", dotted([dottedDate(date), durationMinutes ? minutesText(durationMinutes) : "весь день"])],
      ["Ставки участников", `${fmtRub(stakeAmount)} с каждого`],
    ],
    consequence: OWN_RULES,
    action: `Отправить вызов · ${fmtRub(stakeAmount)}`,
  };
}

/**
 * Gives the parts of the period, which consentReview joins with dotted. A duelMode other than
 * "timed" counts as the whole day, whatever times the duel carries. A timed one has three parts:
 * the date, the length (a dash when it has none) and the hours.
 */
function periodOf({ date, duelMode, durationMinutes, startLocal, endLocal }: PhotographerDuel | CityDuel): string[] {
  if (duelMode !== "timed") return [dottedDate(date), "Весь день"];
  // When clockWindow gives no text for the two local times, the row says that the time runs from
  // the actual start by the server's clock.
  const hours = clockWindow(startLocal, endLocal) || "от фактического старта по времени сервера";
  return [dottedDate(date), durationMinutes ? minutesText(durationMinutes) : "—", hours];
}

/**
 * The common form for both kinds of duel. The callers bring what differs: the names, the label of
 * the stake with its shares, and the rules. The shares are shown in percentage mode alone;
 * otherwise the row takes the fixed sum.
 */
function consentReview(duel: PhotographerDuel | CityDuel, names: string[], stakes: [string, string[]], rules: string) {
  const [stakeLabel, shares] = stakes;
  // A zero or missing stakeAmount must not read as a stake of nothing, so the row then points to
  // the recorded terms instead of a sum.
  const fixed = duel.stakeAmount
    ? `${fmtRub(duel.stakeAmount)} с каждого`
    : "По зафиксированным условиям выбранного матча";
  return {
    title: "Подтверждение денежного матча",
    rows: [
      ["Участники", names.length ? dotted(names.map(typed)) : "Участники выбранного матча"],
      ["Метрика", duel.metric === "revenue_per_exit" ? "Сбор на выход" : TOTAL],
      ["Период", dotted(periodOf(duel))],
      [stakeLabel, duel.stakeMode === "percentage" ? dotted(shares) : fixed],
    ],
    consequence: rules,
    action: "Подтвердить условия",
  } satisfies ArenaReview;
}

export function duelReview(duel: PhotographerDuel, answer: "confirm" | "approve"): ArenaReview {
  const names = duel.participants.map(({ name }) => name || "Участник");
  // The shares take their names by index, so both lists must keep the order of participants. A
  // stakePercent of 5 gives «Участник: 5% личной зарплаты» for somebody without a name; a missing
  // or zero one says that the stake is hidden.
  const shares = duel.participants.map(({ stakePercent }, index) =>
    stakePercent ? `${names[index]}: ${stakePercent}% личной зарплаты` : `${names[index]}: личная ставка скрыта`,
  );
  // The answer matters for the fixed rules alone: an approval can start the match at once and so
  // has its own text.
  const fixedRules = answer === "approve" ? APPROVAL_RULES : OWN_RULES;
  // A percentage between two people has its own rules, for "confirm" and "approve" alike. A group
  // duel keeps fixedRules in either stake mode.
  const rules = duel.stakeMode === "percentage" && !duel.isGroup ? PERCENTAGE_RULES : fixedRules;
  return consentReview(duel, names, ["Ставки участников", shares], rules);
}

export function cityDuelReview(duel: CityDuel): ArenaReview {
  const names = duel.participants.map(({ cityName }) => cityName || "Участник");
  // One percentage holds for both cities, so it is given once and without names, unlike the shares
  // in duelReview.
  const share = duel.stakePercent
    ? [`${duel.stakePercent}% базы зарплаты руководителей`, "одинаковая ставка по меньшей сумме"]
    : ["По зафиксированным условиям руководителей"];
  return consentReview(duel, names, ["Ставка руководителей", share], CITY_RULES);
}
