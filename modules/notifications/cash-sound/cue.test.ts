/*
 * Checks which hourly digests are heard and how loudly, with no page or server involved. One
 * digest is correct in all its fields, and the cases override a field or a moment at a time, so a
 * wrong answer points to the rule that slipped.
 */
import { expect, test } from "vitest";
import type { HourlyCash, NotificationItem } from "../../../contracts/notifications";
import { soundOf } from "./cue";

const END = Date.parse("2026-07-16T16:00:00Z");
const ENTITY = "digest:hourly:all:3:2026-07-16T18";

/**
 * The first argument changes the cash details, the second the notification around them; both are
 * spread last and so win over the defaults.
 */
function digest(cash: object = {}, item: Partial<NotificationItem> = {}): NotificationItem {
  const hourlyCash: HourlyCash = {
    version: 1,
    scope: "all",
    currencyCode: "RUB",
    recipientUid: 3,
    entityId: ENTITY,
    bucket: "2026-07-16T18",
    amountMinor: 700_000,
    windowEndUtc: "2026-07-16T16:00:00Z",
    ...cash,
  };
  const texts = { id: "1", kind: "digest", title: "", body: "", city: "", linkRoute: "home", group: "", read: false };
  return { ...texts, entityId: ENTITY, createdAt: "2026-07-16 16:00:01", hourlyCash, ...item };
}

/**
 * By default the previous poll went out 20 seconds before the hour ended and the current time is
 * 10 seconds after it.
 */
const heard = (item: NotificationItem, previousPoll = END - 20_000, now = END + 10_000) =>
  soundOf(item, 3, { previousPoll, now });

test("the till rings by the hour's amount", () => {
  // The amounts sit on both sides of the two thresholds: 699,999 is still small, and 700,000 is
  // already medium.
  const sounds = [1, 699_999, 700_000, 1_799_999, 1_800_000].map((amountMinor) => heard(digest({ amountMinor })));
  expect(sounds).toEqual(["small", "small", "medium", "medium", "large"]);
});

test("whatever is not exactly this person's hour that has just ended is silent", () => {
  const strange = [
    { amountMinor: 0 },
    { amountMinor: 700_000.5 },
    { recipientUid: "3" },
    { recipientUid: 4 },
    { currencyCode: "KZT" },
    { version: 2 },
    { bucket: "2026-07-16T17" },
    { windowEndUtc: "2026-07-16T16:00:00" },
  ];
  expect(strange.map((cash) => heard(digest(cash)))).toEqual(strange.map(() => undefined));
  // Creation may lie one second outside the span from the hour's end to now; these two miss it by
  // two seconds.
  expect(heard(digest({}, { createdAt: "2026-07-16 15:59:58" }))).toBeUndefined();
  expect(heard(digest({}, { createdAt: "2026-07-16 16:00:12" }))).toBeUndefined();
  // Here the hour had ended two seconds before the previous poll; in the next case it ended one
  // millisecond too long ago.
  expect(heard(digest(), END + 2000)).toBeUndefined();
  expect(heard(digest(), END - 20_000, END + 90_001)).toBeUndefined();
});
