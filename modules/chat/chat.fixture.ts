/*
 * Common steps for the chat tests: finding an element, reading a room's messages from the
 * in-process server, and opening the team room on a mounted screen. A missing element or chat
 * throws at once, so that a test stops at the cause.
 */
import { expect, vi } from "vitest";
import type { ChatMessage, ChatMessagesReply } from "../../contracts/chat";
import { globals } from "../../lib/globals";
import type { InProcessServer } from "../../server/in-process";
import { type MountOptions, mountScreen } from "../../tests/support/mount-screen";

export const TEAM = "team:severogorsk";
/**
 * The id holds a colon, which becomes %3A in the path.
 */
export const TEAM_API = `/api/team-chat/rooms/${encodeURIComponent(TEAM)}`;

export function find<Found extends HTMLElement = HTMLElement>(selector: string): Found {
  const element = document.querySelector<Found>(selector);
  if (!element) throw new Error(`The page has no ${selector}`);
  return element;
}

export async function messagesOf(server: InProcessServer, login = "manager"): Promise<ChatMessage[]> {
  return (await server.api(login).get<ChatMessagesReply>(`${TEAM_API}/messages?limit=50`)).body.items;
}

/** The chats page with the city's room open, and the chat behind it. */
export async function openTeamRoom(login = "manager", options?: MountOptions) {
  const mounted = await mountScreen("chats", login, options);
  const surface = await globals.teamChat();
  // The chat appears some time after the surface does, so the room is opened only once it exists.
  await vi.waitFor(() => expect(surface?.service.chat).toBeDefined());
  expect(await surface?.open({ roomId: TEAM })).toBe(true);
  const chat = surface?.service.chat;
  if (!chat) throw new Error("The chat has ended");
  return { ...mounted, chat };
}
