/*
 * Checks and saves the name, Telegram, VK id and phone that photographers change on their own
 * card. saveContacts reads all the fields, then compares them with other people's cards, and only
 * then writes, so a refusal at any point leaves the card as it was. The write runs inside the
 * card's audit trail.
 */
import { nameKey } from "../../../lib/domain/checks";
import { asText } from "../../../lib/parse";
import type { Call } from "../../ground/call";
import { readPhone, readText, readWhole } from "../../ground/fields";
import { Refusal } from "../../ground/http";
import type { Employee } from "../../ground/world";
import { changePhone, isOthersName, rename } from "../../team/names";
import type { Cabinet } from "../photographer";
import { cardTrail } from "./card";

function readFullName(value: unknown): string {
  // Tabs and runs of spaces become one space before the test for two words, so a name split by a
  // tab passes too.
  const name = readText(value, "Имя", 120).trim().replace(/\s+/g, " ");
  if (!name.includes(" ")) throw new Refusal(400, "Укажи фамилию и имя");
  return name;
}

/** Blank keeps the present handle: checks from the bot find their photographer by it. */
function readTelegram(value: unknown, present: string): string {
  const handle = readText(value, "Telegram", 80).trim().replace(/^@+/, "");
  // The present handle is returned before the pattern is tested, so an old one that does not fit
  // it can be kept.
  if (!handle || handle === present) return present;
  if (!/^\w{3,32}$/.test(handle))
    throw new Refusal(400, "Telegram — от 3 до 32 латинских букв, цифр или подчёркиваний");
  return handle;
}

function readVkId(value: unknown, present: number | undefined): number | undefined {
  // Absent and empty differ: a request without the field keeps the id, empty text clears it.
  if (value === undefined) return present;
  return asText(value) ? readWhole(value, "ID VK", 1, Number.MAX_SAFE_INTEGER) : undefined;
}

export function saveContacts(call: Call, cabinet: Cabinet): void {
  const { input, world } = call;
  const { employee } = cabinet;
  const next = {
    fullName: readFullName(input.full_name),
    telegram: readTelegram(input.telegram, employee.telegram),
    vkUserId: readVkId(input.vk_user_id, employee.vkUserId),
    phone: readPhone(input.phone ?? employee.phone, employee.phone),
  };

  // With a colleague's handle one would collect that colleague's checks.
  function demandFree(contactOf: (card: Pick<Employee, "telegram" | "vkUserId">) => string, refusal: string): void {
    const wanted = contactOf(next);
    // An unchanged contact is not looked up, so a clash that already exists does not block other
    // edits. As the wanted value differs from their own, the search over all cities needs no
    // exception for their own card.
    if (!wanted || wanted === contactOf(employee)) return;
    const isTaken = world.cities.some(({ employees }) => employees.some((other) => contactOf(other) === wanted));
    if (isTaken) throw new Refusal(422, refusal);
  }
  // Compared in lower case: Photo_One and photo_one count as the same handle, and changing only
  // the case of one's own is let through.
  demandFree(({ telegram }) => telegram.toLowerCase(), "Этот Telegram уже указан у другого сотрудника");
  demandFree(({ vkUserId }) => asText(vkUserId), "Этот ID VK уже указан у другого сотрудника");

  // With a newcomer's name one would be paid for that newcomer's shifts.
  if (nameKey(next.fullName) !== nameKey(employee.fullName) && isOthersName(cabinet, next.fullName))
    throw new Refusal(422, "Так уже зовут другого человека в городе. Если это твоё имя, его впишет руководитель");

  cardTrail.changed(call, cabinet, { action: "employee.update" }, () => {
    // Both run while the card still holds the old name and phone. After Object.assign they would
    // start from a card that already has the new ones.
    rename(cabinet, next.fullName);
    changePhone(cabinet, next.phone);
    // An undefined VK id is copied as well, which is how a cleared one leaves the card.
    Object.assign(employee, next);
  });
}
