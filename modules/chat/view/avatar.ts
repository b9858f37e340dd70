/*
 * Chooses the picture for a person or a room: room kinds in the table get a fixed icon, and the
 * others are drawn through the same avatar as a person.
 */
import type { ChatActor, ChatRoom } from "../../../contracts/chat";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { avatarHtml } from "../../../lib/screen/look/person";

const ROOM_ICONS: Partial<Record<ChatRoom["kind"], string>> = {
  staff: "shield",
  management: "briefcase",
  team: "users",
};

export function actorHtml({ name, avatarUrl }: Pick<ChatActor, "name" | "avatarUrl">, size?: "sm" | "lg"): Html {
  return avatarHtml({ name, photo: avatarUrl, size });
}

/** A direct room looks like the other person, a system room shows what it is for. */
export function roomAvatarHtml({ kind, title, peer }: ChatRoom): Html {
  const name = ROOM_ICONS[kind];
  if (name) return html`<span class="tq-room-icon" aria-hidden="true">${icon(name)}</span>`;
  // Without a peer the room's title serves as the name, with no photo.
  return actorHtml(peer ?? { name: title });
}
