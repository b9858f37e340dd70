// The exact terms, as the person sees them before any stake is reserved.
import type { DuelConditions, DuelKind } from "../../../contracts/arena";
import { dotted } from "../../../lib/dom/dotted";
import { html, typed } from "../../../lib/dom/html";
import { minutesText } from "../../../lib/domain/counts";
import type { ArenaReview } from "../../../lib/screen/arena-review";
import { duelMoney } from "../views/money";

/**
 * Joins the stake and time conditions with what the review needs to word them. `date` is printed
 * as it is, so callers pass it already formatted.
 */
export interface Terms extends DuelConditions {
  ofCities: boolean;
  /** "launch" starts at once, "challenge" waits for the other leaders, "consent" answers somebody's challenge. */
  step: "launch" | "challenge" | "consent";
  /** `stakePercent` is a side's own; it is left out where the server hides it. */
  sides: readonly { name: string; stakePercent?: number }[];
  /**
   * Affects the wording of percentage stakes only: `photo_pair` outside cities and `city_pair`
   * among cities each have their own text.
   */
  kind: DuelKind;
  currencyCode: string;
  date: string;
  startLocal?: string;
  endLocal?: string;
}

const CITY_RULES =
  "Денежные обязательства относятся к руководителям городов; сбор города определяет результат. Ставки фиксируются при старте, проигравшие отдают ставку победителю. Фиксированная ставка сверх доступной зарплаты может стать долгом.";
const SALARY_RULES =
  "Процент не меняется; денежная сумма рассчитывается от личной зарплаты к завершению матча и может вырасти вместе с ней. Проигравший отдаёт эту сумму победителю.";
/** Of a percentage in a pair of cities: its card shows one sum for both. */
export const EQUAL_STAKES = "одинаковая для обоих, по меньшей из двух ЗП";
const MAY_START = "Подтверждение может запустить матч.";
const RESERVE = "Запустить и зарезервировать ставки";
const CONSENT = "Подтвердить условия";

/** A pair of one city: a percentage is taken from the salary as it stands at the end. */
const stakesFinalSalary = ({ stakeMode, kind }: Terms) => stakeMode === "percentage" && kind === "photo_pair";

/**
 * Tests run from the simplest stake to the most specific. A fixed amount that is missing or zero
 * falls back to the saved-terms text. After that cities come before people, since they are worded
 * by the leaders' salary base. Of the rest, only a `photo_pair` lists each side's own percentage,
 * because its sum is worked out at the end and not at the start.
 */
function stakeText(terms: Terms): string {
  const { stakeMode, stakeAmount, stakePercent, sides } = terms;
  if (stakeMode === "fixed")
    return stakeAmount ? `${duelMoney(stakeAmount, terms.currencyCode)} с каждого` : "По сохранённым условиям матча";
  if (terms.ofCities) {
    const share = `${stakePercent}% базы зарплаты руководителей · сумма фиксируется сервером при старте`;
    return terms.kind === "city_pair" ? `${share} · ${EQUAL_STAKES}` : share;
  }
  if (!stakesFinalSalary(terms)) return `${stakePercent}% личной зарплаты каждого · сумма фиксируется при старте`;
  // Sides of 10 for A and none for B read "A: 10% личной зарплаты · B: личная ставка скрыта". A
  // zero also counts as hidden, because the test is for truthiness.
  const shares = sides.map(({ name, stakePercent: own }) =>
    own ? `${name}: ${own}% личной зарплаты` : `${name}: личная ставка скрыта`,
  );
  return `${shares.join(" · ")} · сумма рассчитывается от ЗП к завершению матча`;
}

/**
 * The whole-day mode ignores any times given. Otherwise an end time beats the duration: a start of
 * "12:00" with no end and 90 minutes shows the start and then the text for 90 minutes. With
 * neither an end nor a duration, a dash stands there.
 */
function windowText({ duelMode, startLocal, endLocal, durationMinutes }: Terms): string {
  if (duelMode === "day") return "Весь день";
  return `${startLocal || "Старт по времени сервера"} · ${endLocal ? `до ${endLocal}` : durationMinutes ? minutesText(durationMinutes) : "—"}`;
}

/**
 * Picks the button's label and the warnings together, so that what is agreed to matches what is
 * pressed. The city test must come first, as the later branches speak of participants' own
 * salaries. Only cities tell "challenge" from "consent"; elsewhere every step but "launch" gets
 * the consent label.
 */
function outcomeOf(terms: Terms): { action: string; sentences: string[] } {
  const isLaunch = terms.step === "launch";
  if (terms.ofCities) {
    if (isLaunch)
      return { action: RESERVE, sentences: ["Немедленный запуск без отдельного подтверждения сторон.", CITY_RULES] };
    return { action: terms.step === "consent" ? CONSENT : "Отправить вызов", sentences: [MAY_START, CITY_RULES] };
  }
  // Split off because here the sum isn't known at the start and may grow with the salary; the
  // general text below says stakes are reserved right away, which would mislead for this kind of
  // stake.
  if (stakesFinalSalary(terms)) {
    if (!isLaunch) return { action: CONSENT, sentences: [MAY_START, SALARY_RULES] };
    const warning = "Это немедленный запуск руководителем без отдельного подтверждения участников.";
    return { action: "Запустить с процентной ставкой", sentences: [warning, SALARY_RULES] };
  }
  const launch =
    "Это немедленный запуск руководителем: отдельного личного подтверждения участников не будет. Ставки сразу резервируются из их зарплаты. Проигравшие отдают свою ставку победителю. После старта условия не изменяются.";
  const consent =
    "Подтверждение может запустить матч и резерв ставок из личной зарплаты участников. Проигравшие отдают ставку победителю. После старта условия не изменяются.";
  return isLaunch ? { action: RESERVE, sentences: [launch] } : { action: CONSENT, sentences: [consent] };
}

/**
 * Turns the terms into the title, rows, consequences and button label that confirmArenaTerms is
 * given by askConsent. The comment row is left out entirely when there is no comment.
 */
export function reviewOf(terms: Terms): ArenaReview {
  const { action, sentences } = outcomeOf(terms);
  // A side without a name is shown as "Участник". An empty list of sides is handled separately in
  // the row below, which then speaks of the chosen match's participants.
  const names = terms.sides.map(({ name }) => typed(name || "Участник"));
  return {
    title: terms.step === "launch" ? "Запуск денежного матча" : "Проверь условия денежного матча",
    rows: [
      ["Участники", names.length ? dotted(names) : "Участники выбранного матча"],
      ["Метрика", terms.metric === "revenue_per_exit" ? "Сбор на выход" : "Общий сбор в окне матча"],
      ["Дата / время", dotted(`${terms.date} · ${windowText(terms)}`)],
      [terms.ofCities ? "Ставка руководителей" : "Ставки участников", dotted(stakeText(terms))],
      ...(terms.wagerComment ? [["Комментарий", typed(terms.wagerComment)] as const] : []),
    ],
    consequence: sentences.map((sentence) => html`<span>${sentence}</span> `),
    action,
  };
}
