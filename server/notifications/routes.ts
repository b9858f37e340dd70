/*
 * Declares the HTTP endpoints of a person's notices: listing them, marking many as read and
 * marking one, with the settings endpoints appended to the same array. Each entry says who may
 * call it and what is looked up first, and its handler hands the work to the feed functions with
 * the calling account.
 */
import type { NotificationReadReply, NotificationsReadAllReply } from "../../contracts/notifications";
import { asText } from "../../lib/parse";
import type { Call } from "../ground/call";
import { readWhole } from "../ground/fields";
import { Refusal } from "../ground/http";
import { isSignedIn, noCity } from "../ground/rights";
import { read, write } from "../ground/route";
import { digests } from "./digests";
import { feedReply, markAllRead, markRead, noticeNamed } from "./feed";
import { settingsRoutes } from "./settings";

/**
 * Serves as default and as upper bound: a request without a limit asks for 50.
 */
const MOST_ITEMS = 50;

/**
 * Looks the notice up for the calling account and stops with 404 before anything is marked.
 */
function ownNotice({ world, account, input }: Call) {
  const notice = noticeNamed(world, account, asText(input.id));
  if (!notice) throw new Refusal(404, "Уведомление не найдено");
  return { notice, city: notice.city };
}

export const routes = [
  read("GET /api/notifications", {
    who: isSignedIn,
    find: noCity,
    reply: ({ world, account, input }) =>
      feedReply(world, account, readWhole(input.limit ?? MOST_ITEMS, "Количество", 1, MOST_ITEMS)),
  }),
  write("POST /api/notifications/read-all", {
    who: isSignedIn,
    personal: true,
    find: noCity,
    apply: ({ world, account, input }): NotificationsReadAllReply => ({
      ok: true,
      unread_count: markAllRead(world, account, asText(input.upTo)),
    }),
  }),
  write("POST /api/notifications/:id/read", {
    who: isSignedIn,
    personal: true,
    find: ownNotice,
    apply: ({ world, account }, { notice }): NotificationReadReply => ({
      ok: true,
      item: markRead(world, account, notice),
    }),
  }),
  ...settingsRoutes,
];

export const dueWork = digests;
