import type { Call } from "../ground/call";
import { Refusal } from "../ground/http";
import { namedCity, seesCity } from "../ground/rights";
import { type Card, namedCard } from "../team/cards";

/**
 * A route's `find` for a person's work in the named city, which after a move is not the city of their card.
 * One who has moved out of the caller's sight is not found: a 403 would erase the device's saved reads.
 */
export function namedInCity(call: Call): Card {
  const card = namedCard(call);
  const { city } = call.input.city ? namedCity(call) : card;
  if (seesCity(call.account, city) && !seesCity(call.account, card.city)) throw new Refusal(404, "Сотрудник не найден");
  return { city, employee: card.employee };
}
