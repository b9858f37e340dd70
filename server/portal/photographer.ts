/**
 * The one way in which a route under /api/my/ finds its photographer.
 *
 *   read("GET /api/my/week-stats", { ...cabinetRead, reply: (call, { city, employee }) => … })
 *   write("POST /api/my/goal", { ...cabinetWrite, apply(call, { city, employee }) { … } })
 *
 * A route about one record has a `find` of its own that starts with `findCabinet(call)`.
 */
import { asText } from "../../lib/parse";
import type { Call } from "../ground/call";
import { Refusal } from "../ground/http";
import { demand, isManagement, isPhotographer, type Right } from "../ground/rights";
import type { City, Employee } from "../ground/world";
import { demandCard } from "../team/cards";
import { cityAtWork } from "../team/moves";

export interface Cabinet {
  city: City;
  employee: Employee;
  /** Management is looking, by `as`. */
  isPreview: boolean;
}

/** The caller's own cabinet, or the one that management names by `as`. The route then demands its city. */
export function findCabinet({ world, account, input }: Call): Cabinet {
  const previewed = asText(input.as).trim();
  if (isPhotographer(account)) {
    demand(!previewed, "Чужой кабинет недоступен");
    const card = demandCard(world, account.employeeId ?? "");
    return { ...card, city: cityAtWork(card), isPreview: false };
  }
  if (!previewed) throw new Refusal(400, "Не указан сотрудник");
  return { ...demandCard(world, previewed), isPreview: true };
}

export const mayOpenCabinet: Right = (account) => isPhotographer(account) || isManagement(account);

export const cabinetRead = { who: mayOpenCabinet, find: findCabinet };

/** A preview only reads. */
export const cabinetWrite = {
  who: isPhotographer,
  refusal: "Просмотр как фотограф — запись недоступна",
  find: findCabinet,
};
