// What is left to pay of a city leader's day, and why it cannot be paid. The server sends the code, and both sides word it alike.
import type { LeaderSalaryDay } from "../../contracts/director";
import { asNumber } from "../parse";
import { sumOf } from "./money";

/** Without what other days make of it. */
export function owedMinor({ reconciliationDeltaMinor, salaryMinor, paidAmountMinor }: LeaderSalaryDay): number {
  const delta = Number(reconciliationDeltaMinor);
  return Number.isFinite(delta) ? delta : asNumber(salaryMinor) - asNumber(paidAmountMinor);
}

export function outstandingMinor(day: LeaderSalaryDay): number {
  return owedMinor(day) - sumOf(day.credits ?? [], ({ amountMinor }) => amountMinor);
}

const REFUSALS: Readonly<Record<string, string>> = {
  active_city_duel_reservation: "Сначала заверши активную зарубу: часть ЗП ещё в резерве",
  already_paid: "За этот день выплата уже отмечена",
  negative_salary_reconciliation: "Сумма ушла в минус после сверки — проверь расчёт",
  captain_ambiguous: "Назначено несколько руководителей — оставьте одного",
  captain_missing: "Руководитель города не назначен",
  captain_identity_ambiguous: "Руководитель назначен по Telegram, но карточка сотрудника требует сверки.",
  profile_unlinked:
    "Руководитель назначен. Для фиксации выплаты привяжите одну активную карточку сотрудника этого города.",
  day_open: "Выплату можно отметить только за закрытый день",
  salary_changed: "Сумма изменилась — обнови расчёт",
  forbidden: "Недостаточно прав для отметки выплаты",
};

const RUSSIAN_LETTER = /\p{Script=Cyrillic}/u;

/** `fallback` is the server's own message; a code that is no known one and no Russian text is never shown. */
export function dirbLeaderSalaryMessage(code: string, fallback = ""): string {
  const known = code.trim().toLowerCase().replace("leader_salary_profile", "profile");
  const worded = Object.hasOwn(REFUSALS, known) ? REFUSALS[known] : undefined;
  return (
    worded ??
    [code, fallback].find((text) => RUSSIAN_LETTER.test(text))?.trim() ??
    "Выплату пока нельзя отметить — обнови расчёт или проверь назначение руководителя"
  );
}
