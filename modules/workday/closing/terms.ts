// The city's rates, shares or people have changed since a day: whether it is paid by them, too, somebody has to say.
import type { TermsChange } from "../../../contracts/workday-api";
import { globals } from "../../../lib/globals";
import { asNumber, asRecords, asText } from "../../../lib/parse";
import { host, state } from "../page";
import { type ChosenDay, isStillChosen } from "./open-day";

/** With "ask" the server refuses where there is something to decide. */
export type TermsChoice = "ask" | "agreed" | "present";

export const TERMS_CHANGED = "WORK_DAY_TERMS_CHANGED";

const PAID: Record<TermsChange["what"], string> = {
  photoSalary: "ЗП фотографов",
  traineeSalary: "Доля за обучение",
  admin: "Доля руководителя",
  regional: "Доля регионала",
  director: "Доля регионального директора",
};

function changeText(change: Record<string, unknown>, currency: string | undefined): string {
  const [was, now] = [change.was, change.now].map((sum) => globals.formatMoney(asNumber(sum), currency));
  const [from, to] = [asText(change.from), asText(change.to)];
  const paid = PAID[change.what as TermsChange["what"]];
  if (!to) return `${paid}: ${was} → ${now}.`;
  if (!from) return `${paid}: ${now} получит ${to}.`;
  return was === now
    ? `${paid}: ${now} получит ${to}, а не ${from}.`
    : `${paid}: ${was} → ${now}, получит ${to}, а не ${from}.`;
}

/** Nothing without an answer: either one decides what everybody is paid who has earned that day. */
export async function chooseTerms(day: ChosenDay, changes: unknown): Promise<TermsChoice | undefined> {
  let choice: TermsChoice | undefined;
  const currency = state.cities.find(({ code }) => code === day.city)?.currency_code;
  const named = asRecords(changes).map((change) => changeText(change, currency));
  const lines = [
    `Оплатить смену за ${globals.formatDayShort(day.date)} на прежних условиях?`,
    // Another city may be on screen by now, and every city has a day of that date.
    !isStillChosen(day) && day.cityTitle,
    `С тех пор они изменились.${named.length ? " Если пересчитать:" : ""}`,
    ...named,
  ];
  const keeps = await host.confirm(lines.filter(Boolean).join("\n"), {
    okLabel: "Оставить прежние",
    cancelLabel: "Пересчитать",
    changesNothing: true,
    declined: () => {
      choice = "present";
    },
  });
  return keeps ? "agreed" : choice;
}
