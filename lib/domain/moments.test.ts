/*
 * Pins the Russian wording of moments, the reading of a record's city against a city list, and the
 * label for an author. Relative times are measured from one fixed instant, so the results do not
 * depend on when the tests run.
 */
import { expect, test } from "vitest";
import { DEFAULT_CITY } from "../settings";
import { cityTimezoneByCode, cityTitleByCode, resolveAuditCityCode } from "./city";
import { exactTsRu, relativeTimeRu } from "./moments";
import { auditActorName } from "./people";

const NOW = new Date("2026-07-16T12:00:00Z");

// Each unit is rounded from the one before: 23.5 hours is 1410 minutes, which rounds to 24 hours,
// reaches that unit's limit and is told as 1 day. The negative row is a moment in the future.
test.each([
  [-500, "только что"],
  [44, "только что"],
  [45, "минуту назад"],
  [90, "2 минуты назад"],
  [11 * 60, "11 минут назад"],
  [89 * 60, "1 час назад"],
  [90 * 60, "2 часа назад"],
  [21 * 3600, "21 час назад"],
  [23.5 * 3600, "1 день назад"],
  [45 * 86_400, "2 месяца назад"],
  [5 * 365 * 86_400, "5 лет назад"],
])("%d seconds ago is «%s»", (seconds, told) => {
  expect(relativeTimeRu(new Date(NOW.getTime() - seconds * 1000), NOW)).toBe(told);
});

test("no moment is told as nothing", () => {
  expect([relativeTimeRu(null), exactTsRu(null)]).toEqual(["", ""]);
});

// Expected values stand in the order title, timezone, resolved code. " AKSAI " finds its timezone
// and code but no title.
test.each([
  ["aksai", "Аксай", "Asia/Oral", "aksai"],
  [" AKSAI ", "Город не указан", "Asia/Oral", "aksai"],
  ["Аксай", "Город не указан", DEFAULT_CITY.timezone, "aksai"],
  ["None", "", DEFAULT_CITY.timezone, "none"],
  ["", "", DEFAULT_CITY.timezone, ""],
])("a record's city «%s»", (name, ...expected) => {
  const cities = [{ code: "untitled" }, { code: "aksai", title: "Аксай", timezone: "Asia/Oral" }];
  expect([cityTitleByCode, cityTimezoneByCode, resolveAuditCityCode].map((ask) => ask(cities, name))).toEqual(expected);
});

test("an author loses the at sign, and a missing one is said to be missing", () => {
  expect(["@vetrova", "NONE", null].map(auditActorName)).toEqual(["vetrova", "Автор не записан", "Автор не записан"]);
});
