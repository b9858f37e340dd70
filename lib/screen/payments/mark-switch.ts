/**
 * The switch that says a day's payment was made. A press shows at once, but lies over the store and not in it: no read
 * can undo it while it is on its way, and a refusal has nothing to roll back.
 */
import type { Host } from "../../../contracts/host";
import { parseMarks, receiptActor } from "../../domain/receipts";
import { isSavedCopy, readJson } from "../../net/api";
import { asRecord } from "../../parse";
import { createCommand } from "../command";
import { type Failed, isFailed } from "../outcome";
import type { Press } from "./cells";
import { agreesToDifference, paymentText, tellOfUnheard, writeMark } from "./mark-write";
import { monthOf } from "./stores";

interface MarkSwitchOptions {
  path: string;
  /** The body's member for the new value. */
  field: "sent" | "paid";
  /** Undefined until the marks are read, null while this one is in doubt. */
  stored(city: string, date: string): boolean | null | undefined;
  store(city: string, date: string, mark: boolean | null): void;
  failure(outcome: Failed): string;
  /** Called once the mark is confirmed and shown. */
  confirmed?(city: string): unknown;
  readAgain(city: string): unknown;
  repaint(): void;
}

export function createMarkSwitch(host: Host, options: MarkSwitchOptions) {
  const { path, field, repaint } = options;
  // A mark is a plain value and needs no key; a kept one would have a later, equal press taken for a repeat.
  const command = createCommand(host, { failure: "Ошибка", keyField: false });
  const pressed = new Map<string, { mark: boolean }>();
  const keyOf = (city: string, date: string) => JSON.stringify([receiptActor(host.state), city, date]);

  /** Undefined while it is not known. */
  function markOf(city: string, date: string): boolean | undefined {
    return pressed.get(keyOf(city, date))?.mark ?? options.stored(city, date) ?? undefined;
  }

  /** The press got no answer. Until the server has told what it holds, the mark is in doubt and cannot be pressed. */
  async function learn(city: string, date: string, press: Press): Promise<void> {
    const key = keyOf(city, date);
    repaint();
    const answer = await readJson(host.transport, path, { city, month: monthOf(date) }).catch(() => undefined);
    if (keyOf(city, date) !== key) return;
    // The device's copy may be older than the press.
    const isKnown = answer?.response.ok && answer.reply.ok && !isSavedCopy(answer);
    const mark = isKnown ? parseMarks(answer.reply.marks)[date] === true : null;
    options.store(city, date, mark);
    repaint();
    // The mark was there before a difference was paid.
    const isStillOwed =
      press.paidBefore !== undefined && date in asRecord(answer?.reply[field === "sent" ? "reviews" : "invalidated"]);
    tellOfUnheard(host, press, mark && !isStillOwed, paymentText(host, city, date));
    await options.readAgain(city);
  }

  /** Whatever screen is open by the time of the answer, the same person hears of a failure. */
  async function toggle(city: string, date: string, asked: Press): Promise<void> {
    const { isMade, amount, paidBefore } = asked;
    if (markOf(city, date) === undefined) return;
    const [key, whose] = [keyOf(city, date), paymentText(host, city, date)];
    // Any other press shows at once.
    if (paidBefore !== undefined && !(await agreesToDifference(host, asked, field, whose))) return;
    if (keyOf(city, date) !== key) return;
    const press = { mark: isMade };
    pressed.set(key, press);
    repaint();
    const body = { city, date, [field]: isMade, amount, paidBefore };
    const outcome = await writeMark(host, command.send, { path, body, about: key }, whose);
    if (pressed.get(key) === press) pressed.delete(key);
    if (keyOf(city, date) !== key) return;
    if (outcome.kind === "ignored") return repaint();

    if (outcome.kind === "accepted") options.store(city, date, isMade);
    if (outcome.kind === "unanswered") options.store(city, date, null);
    if (isFailed(outcome)) {
      // A later press is on its way, and tells how it ends.
      if (pressed.has(key)) return;
      if (outcome.kind === "unanswered") return learn(city, date, asked);
      const tell = () => host.toast(options.failure(outcome), "error");
      tell();
      repaint();
      await options.readAgain(city);
      // The read may have told of a sum that has moved, and covered that the money may have left twice.
      if (outcome.kind === "conflict") tell();
      return;
    }
    try {
      repaint();
      await options.confirmed?.(city);
    } catch (error) {
      console.error("[marks] after a confirmed mark", error);
      host.toast("Отметка сохранена. Обнови данные экрана", "warn");
    }
  }

  return { markOf, toggle, isSending: (city: string, date: string) => pressed.has(keyOf(city, date)) };
}
