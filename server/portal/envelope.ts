// What a check and a sale from the cabinet have in common: they may have waited on the device, and may come twice.
import { cityOperationalDateIso, parseTimestamp } from "../../lib/domain/dates";
import { DAY_MS } from "../../lib/durations";
import { asText } from "../../lib/parse";
import { pluralize } from "../../lib/text";
import type { Call } from "../ground/call";
import { readText } from "../ground/fields";
import { Refusal } from "../ground/http";
import { actorRefOf } from "../ground/profile";
import { isMoneyLocked } from "../summary/money-guard";
import { dayOf } from "../workday/days";
import type { Cabinet } from "./photographer";

const DAY_CLOSED = "День закрыт. Попроси руководителя, чтобы владелец открыл его, и повтори отправку";

/** The money would land on a day that nobody looks at any more. */
const LONGEST_WAIT_DAYS = 31;

/** The browser may have been signed in anew, as somebody else, while the write waited. */
export function demandOwner({ account, input }: Call, { city, employee }: Cabinet): void {
  const own = {
    expected_actor: actorRefOf(account),
    expected_employee_id: employee.id,
    expected_uid: account.id,
    expected_city: city.code,
  };
  if (Object.entries(own).some(([name, value]) => name in input && asText(input[name]) !== asText(value))) {
    throw new Refusal(409, "Запись сделана в другом аккаунте или городе", { code: "OWNER_MISMATCH" });
  }
}

export function readClientKey({ input }: Call): string {
  const key = readText(input.client_key, "Ключ операции");
  if (!key.trim()) throw new Refusal(400, "Не указан ключ записи");
  return key;
}

export function keyReused(): Refusal {
  return new Refusal(409, "Эта операция уже записана с другими данными. Обнови страницу и проверь результат", {
    code: "IDEMPOTENCY_KEY_REUSED",
  });
}

function tooOld(days: number): string {
  const age = `${days} ${pluralize(days, "день", "дня", "дней")}`;
  return `Этой записи ${age}, а принимаются не старше ${LONGEST_WAIT_DAYS} дня. Назови сумму руководителю: он внесёт её сам`;
}

/**
 * The moment and the day at which the person made the write; never later than now. A closed day, as every day of a closed month, is
 * refused in words that the outbox passes on: only the manager can have it opened by an owner, and the write then goes through as it is.
 */
export function whenMade({ world, input }: Call, { city }: Cabinet) {
  const said =
    input.source_event_at === undefined ? world.now() : parseTimestamp(asText(input.source_event_at))?.getTime();
  if (said === undefined) throw new Refusal(400, "Время записи не подходит. Проверь дату на устройстве");
  const age = (world.now() - said) / DAY_MS;
  if (age > LONGEST_WAIT_DAYS) throw new Refusal(400, tooOld(Math.floor(age)));
  const moment = Math.min(said, world.now());
  const day = dayOf(city, cityOperationalDateIso(city.timezone, new Date(moment)));
  if (day.closedWith || isMoneyLocked(city, day.date)) throw new Refusal(422, DAY_CLOSED, { code: "DAY_CLOSED" });
  return { day, moment };
}
