/*
 * Builds the two broadcasts with which a world starts: a personal one to the first city and one to
 * the work chats of the first two, and none if there are fewer than two cities. They are listed
 * oldest first, as new ones are pushed after them. Both were created hours before the start, so
 * their queues have long run through, and the last delivery shows its failure from the beginning.
 */
import { HOUR_MS } from "../../lib/durations";
import { newId } from "../ground/records";
import type { World } from "../ground/world";
import { authorOf } from "../seed/people";
import { recipientsIn } from "./recipients";
import type { Broadcast } from "./records";

/** A message to one team, partly read, and one to work chats of which one did not take it. */
export function seedBroadcasts(world: World): Broadcast[] {
  const [home, second] = world.cities;
  if (!home || !second) return [];
  return [
    {
      id: Number(newId(world)),
      text: "Завтра на Набережной праздник города: приходите к десяти, возьмите вторую батарею.",
      mode: "personal",
      scope: { kind: "cities", cities: [home.code] },
      channels: ["telegram"],
      options: { pin: false, mention_all: false },
      author: authorOf(world, "manager"),
      createdAt: world.startedAt - 26 * HOUR_MS,
      recipients: recipientsIn(home),
      deliveries: [],
    },
    {
      id: Number(newId(world)),
      text: "С понедельника чек вносим сразу после съёмки, не в конце смены.",
      mode: "workchats",
      scope: { kind: "cities", cities: [home.code, second.code] },
      channels: ["telegram", "vk"],
      options: { pin: true, mention_all: true },
      author: authorOf(world, "regional"),
      createdAt: world.startedAt - 3 * HOUR_MS,
      recipients: [],
      deliveries: [
        { city: home.code, channel: "telegram" },
        { city: home.code, channel: "vk" },
        { city: second.code, channel: "telegram" },
        { city: second.code, channel: "vk", failure: "Бот удалён из беседы" },
      ],
    },
  ];
}
