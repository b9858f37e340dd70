/**
 * The write of a payment's mark. Money that was sent must not stand as unsent by a habit of pressing again: whoever takes
 * off a colleague's mark is asked first, and the server is told whose mark they have agreed to take off.
 */
import type { Host } from "../../../contracts/host";
import { formatDayShort } from "../../domain/dates";
import { globals } from "../../globals";
import { withSum } from "../../text";
import type { Write } from "../command";
import { isFailed, type Outcome } from "../outcome";
import type { Press } from "./cells";

/** «Северогорск, 15.07 ср»: the payment that a question is about. */
export function paymentText({ state }: Pick<Host, "state">, city: string, date: string): string {
  return `${state.cities.find(({ code }) => code === city)?.title ?? city}, ${formatDayShort(date)}`;
}

/** Asked before the write: else a press would say of the whole new sum that it was paid, and nobody would pay the rest. */
export async function agreesToDifference(
  host: Pick<Host, "confirm">,
  { amount = 0, paidBefore = amount, currency }: Press,
  field: "sent" | "paid",
  whose: string,
): Promise<boolean> {
  const money = (sum: number) => globals.formatMoney(sum, currency);
  const rest = amount - paidBefore;
  if (!rest) return true;
  const question = rest > 0 ? `Отметить доплату ${money(rest)}?` : `Отметить возврат ${money(-rest)}?`;
  const okLabel = rest > 0 ? "Доплачено" : "Возвращено";
  const sums =
    field === "sent"
      ? `Отправлено ${money(paidBefore)}, к отправке ${money(amount)}.`
      : `Выплачено ${money(paidBefore)}, начислено ${money(amount)}.`;
  return host.confirm(`${question} ${whose}. ${sums}`, { okLabel });
}

/** "ignored" when the mark is to stay. */
export async function writeMark(
  host: Pick<Host, "confirm">,
  send: (write: Write) => Promise<Outcome>,
  write: Write,
  whose: string,
): Promise<Outcome> {
  const outcome = await send(write);
  if (!isFailed(outcome) || outcome.code !== "MARKED_BY_OTHER") return outcome;
  const isMeant = await host.confirm(`Снять отметку? ${whose}. ${outcome.message}`, {
    okLabel: "Снять отметку",
    danger: true,
  });
  const { markedBy } = outcome.reply;
  return isMeant ? writeMark(host, send, { ...write, body: { ...write.body, markedBy } }, whose) : { kind: "ignored" };
}

/**
 * After a write that got no answer, once the server was asked what it holds. Whoever heard of a failure first would press
 * again, and so take off a mark that was saved.
 */
export function tellOfUnheard(
  host: Pick<Host, "toast">,
  { isMade, amount, currency }: Press,
  held: boolean | null,
  whose: string,
): void {
  const about = (text: string) =>
    withSum(text, whose, amount === undefined ? "" : globals.formatMoney(amount, currency));
  if (held === isMade) host.toast(about("Отметка сохранена"), "success");
  else if (held !== null) host.toast(about("Не удалось сохранить отметку"), "error");
  else host.toast("Сервер не ответил. Сохранилась ли отметка, пока неизвестно", "warn");
}
