// What the writes to the owners' books have in common.

import { isCanonicallyEqual } from "../../lib/canonical-json";
import { MAX_AMOUNT } from "../../lib/domain/money";
import { asText } from "../../lib/parse";
import type { Voiding } from "../director/records";
import { firstMonthOfBooks } from "../director/seed";
import type { Call } from "../ground/call";
import { conflict } from "../ground/conflict";
import { decimalOf, readReason } from "../ground/fields";
import { MEGABYTE, readUpload, type Upload } from "../ground/files";
import { type Body, Refusal } from "../ground/http";
import type { World } from "../ground/world";

const RECEIPT_RULES = {
  maxBytes: 20 * MEGABYTE,
  only: { types: ["image/png", "image/jpeg", "application/pdf"], refusal: "Только PNG, JPG или PDF" },
};

export function readReceipt({ input }: Call): Promise<Upload> {
  return readUpload(input.name, input.dataBase64, RECEIPT_RULES);
}

/** For a route's `find`: the network's record that the call names by `id`. */
export function namedRecord<Item extends { id: string | number }>(recordsOf: (world: World) => readonly Item[]) {
  return ({ world, input }: Call) => {
    const record = recordsOf(world).find(({ id }) => String(id) === asText(input.id));
    if (!record) throw new Refusal(404, "Запись не найдена");
    return { city: null, record };
  };
}

export function readSignedAmount(value: unknown): number {
  const amount = decimalOf(value);
  if (Number.isInteger(amount) && amount !== 0 && Math.abs(amount) <= MAX_AMOUNT) return amount;
  throw new Refusal(422, "Сумма: нужны целые рубли, не ноль и не больше 100 000 000");
}

/** An earlier month is carried into no balance, so money entered there would vanish from the owners' accounts. */
export function demandMonthOfBooks(world: World, month: string): void {
  if (month < firstMonthOfBooks(world)) throw new Refusal(422, "В этом месяце учёт владельцев ещё не вёлся");
}

export function demandNotVoided({ voided }: { voided?: Voiding }): void {
  if (voided) throw new Refusal(409, "Запись отменена — изменить её нельзя");
}

/**
 * `before` is what the person had on screen. If a colleague has corrected the record since, the decision was about
 * another sum. What already stands as `wanted` is the repeat of a write whose answer was lost.
 */
export function demandAsShown({ before }: Body, present: object, wanted?: object, lastChange: Body = {}): void {
  if (before === undefined || isCanonicallyEqual(before, present) || isCanonicallyEqual(wanted, present)) return;
  throw conflict("Запись тем временем исправили. Сверь её и повтори.", {
    code: "RECORD_CHANGED",
    current: present,
    ...lastChange,
  });
}

export function readVoiding({ world, account, input }: Call): Voiding {
  return { by: account.fullName, at: world.now(), reason: readReason(input.reason) };
}
