/*
 * Tests the rules that turn raw notifications into the entries of the list: the section and filter
 * each one belongs to, the rewriting of technical alerts into instructions, and the merging of
 * repeats. The helpers build items with harmless defaults, so a test names just the fields its
 * rule depends on. Classification is tested on humanized items, and the counts on merged entries.
 */
import { expect, test } from "vitest";
import type { NotificationItem } from "../../contracts/notifications";
import { humanizeObservabilityNotification, observabilityAge } from "../../lib/domain/observability";
import {
  actionableUnreadCount,
  notifGroupOf,
  notificationCategoryOf,
  notificationFilterCounts,
} from "./classification";
import { entriesOf } from "./merging";

/**
 * Shared by the whole file, so no two items have the same id and a merged entry can be traced back
 * to its items.
 */
let lastId = 0;

function item(fields: Partial<NotificationItem> = {}): NotificationItem {
  lastId += 1;
  return {
    id: String(lastId),
    kind: "info",
    title: "Заголовок",
    body: "",
    city: "",
    entityId: "",
    linkRoute: "",
    createdAt: "2026-07-16 12:00:00",
    read: false,
    group: "",
    ...fields,
  };
}

/**
 * The title stays fixed, so the alerts differ by the body's labelled lines, which the rewriting
 * reads.
 */
const alert = (body: string, fields: Partial<NotificationItem> = {}) =>
  item({ title: "Критично: сбой", body, ...fields });

// The columns are kind, changed fields, section and filter. For a check_alert the beginning of
// entityId decides the filter. A given group counts only for an unknown kind: something_new
// follows it, while lead stays active although its group says system.
test.each([
  ["lead", {}, "active", "other"],
  ["expense_pending", {}, "active", "expenses"],
  ["check_alert", { entityId: "chkdiff:4" }, "active", "checks"],
  ["check_alert", { entityId: "addon-sale:4" }, "active", "other"],
  ["check_alert", { title: "Чек из VK: Анна", entityId: "check-delivery:41" }, "active", "checks"],
  ["shift_closed", {}, "important", "shiftend"],
  ["shift_started", {}, "important", "shiftstart"],
  ["office_rent", {}, "important", "expenses"],
  ["app_update", {}, "system", "other"],
  ["system_backup", {}, "system", "other"],
  ["system_observability", {}, "active", "other"],
  ["something_new", {}, "important", "other"],
  ["something_new", { group: "active" }, "active", "other"],
  ["lead", { group: "system" }, "active", "other"],
])("%s %o stands under %s, in the filter %s", (kind, fields, section, category) => {
  const entry = humanizeObservabilityNotification(item({ kind, ...fields }));
  expect([notifGroupOf(entry), notificationCategoryOf(entry)]).toEqual([section, category]);
});

test("an alert about a stuck check becomes an instruction with its incident", () => {
  const body =
    "Тип: check_delivery:kerno_tg\nПопыток: 3\nВозраст: 90061 с\nОшибка: crm_timeout\nСобытие: 512\nРабочая дата: 2026-07-15";
  // The age of 90061 seconds is one day, one hour and 61 seconds; beside days only the hours are
  // shown. The given route "system" is replaced, since a stuck check is dealt with under "today".
  const entry = humanizeObservabilityNotification(alert(body, { city: "primorsk", linkRoute: "system" }));
  expect(entry).toMatchObject({
    title: "🚨 Чек из Telegram застрял · Приморск",
    linkRoute: "today",
    deliveryIncident: { id: "512", city: "primorsk", businessDate: "2026-07-15", source: "telegram" },
  });
  // Skips the first line of the body, which this test leaves open.
  expect(entry.body.split("\n").slice(1, 5)).toEqual([
    "Состояние: 1 дн. 1 ч. · попыток 3.",
    "Причина: crm timeout.",
    "",
    "Что сделать:",
  ]);
});

test("other alerts keep their route, and one without a type is left alone", () => {
  // No error is given, so the text says the cause is not known yet. 3700 seconds are one hour and
  // 100 seconds, shown as 1 hour 1 minute with the rest dropped.
  const backup = humanizeObservabilityNotification(alert("Тип: backup:nightly\nВозраст: 3700"));
  expect(backup).toMatchObject({ title: "🚨 Резервная копия не завершилась", linkRoute: "system" });
  expect(backup.body).toContain("Состояние: 1 ч. 1 мин.\nПричина: причина пока не определена.");
  // A city without a known title is shown by its code.
  expect(humanizeObservabilityNotification(alert("Тип: outbound:vk", { city: "north" })).title).toContain("· north");
  const plain = item({ kind: "system_observability", body: "Без типа" });
  // toBe asks for the very same object, not an equal copy.
  expect(humanizeObservabilityNotification(plain)).toBe(plain);
  // Less than a minute and an unreadable age read alike.
  expect([observabilityAge(59), observabilityAge(Number.NaN)]).toEqual(["только что", "только что"]);
});

test("repeats are compared with the run's newest entry", () => {
  const at = (time: string, fields = {}) => item({ entityId: "7", createdAt: `2026-07-16 ${time}`, ...fields });
  // 11:59 joins 12:00. 11:58 is one minute from its neighbour but two from the newest entry, so it
  // opens a second run, which 11:57:30 joins. Comparing neighbours would have made one run of all
  // four. The read item counts in the second run but not among its unread.
  const entries = entriesOf([at("12:00:00"), at("11:59:00"), at("11:58:00"), at("11:57:30", { read: true })]);
  expect(entries.map(({ notificationCount, groupUnread, read }) => [notificationCount, groupUnread, read])).toEqual([
    [2, 2, false],
    [2, 1, false],
  ]);
});

// The items have no entityId, so title and time have to decide. Thirty seconds apart, the first
// title is merged and the other is not; a time that cannot be parsed prevents merging.
test.each([
  ["Новый лидер дня", "2026-07-16 11:59:30", 1],
  ["Другое", "2026-07-16 11:59:30", 2],
  ["Новый лидер дня", "вчера", 2],
])("without a record, %s from %s leaves %i entries", (title, createdAt, count) => {
  expect(entriesOf([item({ title }), item({ title, createdAt })])).toHaveLength(count);
});

test("alerts of one delivery are one entry whatever their times, and never join one without an event", () => {
  const about = (entityId: string, createdAt: string) =>
    item({ kind: "check_alert", city: "primorsk", entityId, createdAt });
  // The body has no event line, so the alert cannot be tied to a delivery even though type and
  // city fit.
  const nameless = () => alert("Тип: check_delivery:kerno_tg", { city: "primorsk" });
  const items = [
    about("check-delivery:77", "2026-07-16 12:00:00"),
    nameless(),
    about("check-delivery:77", "2026-07-15 12:00:00"),
    nameless(),
  ];
  // Copied beforehand to show that merging leaves the given items unchanged.
  const given = structuredClone(items);
  const entries = entriesOf(items);
  // The two alerts of delivery 77 join across a whole day. The nameless ones join each other,
  // though an alert of the delivery stands between them.
  expect(entries.map(({ notificationIds }) => notificationIds)).toEqual([
    [items[0]?.id, items[2]?.id],
    [items[1]?.id, items[3]?.id],
  ]);
  expect(items).toEqual(given);
  // Entries are counted, not the four items inside them.
  expect([actionableUnreadCount(entries), notificationFilterCounts(entries)]).toMatchObject([
    2,
    { all: 2, actionrequired: 2, checks: 2, other: 0 },
  ]);
  // Only groupUnread is changed here, and that alone brings the count to zero.
  expect(actionableUnreadCount(entries.map((entry) => ({ ...entry, groupUnread: 0 })))).toBe(0);
});
