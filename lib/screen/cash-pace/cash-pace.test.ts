/*
 * Checks the cash pace from a raw reply to the words shown for it, without drawing a screen.
 * Replies go through normalizeHomeCashPace, where fallbacks decide which key, flag or sum counts;
 * pairs of amounts go through the delta, then its tone and text. The last test follows the
 * preferences through the state object and localStorage, so it empties the storage first and reads
 * back with a new object that has nothing cached.
 */
import { expect, it } from "vitest";
import { homeCashPaceDelta, homeCashPaceDeltaText, homeCashPaceTone } from "./delta";
import { readCashPacePrefs, saveCashPacePrefs } from "./prefs";
import { normalizeHomeCashPace } from "./record";

const recordOf = (...cities: object[]) =>
  normalizeHomeCashPace({ cities }, { mode: "weekday", period: "60", target: "" });

// In the first case 1,234,500 minor units become 12,345 and win over the whole 99. In the second,
// two dates count as two sample days, below the default minimum of 3, hence the low confidence.
// The last shows that flags sent as true cannot include a city whose usual amount is blank.
it.each([
  [
    { expectedMinor: 1_234_500, expected: 99, actual_minor: 500, sampleDays: 8 },
    { expected: 12_345, actual: 5, sufficient: true },
  ],
  [
    { expectedMinor: null, usual: "700", sample_dates: ["a", "b"] },
    { expected: 700, actual: null, lowConfidence: true },
  ],
  [
    { expected: 700, sampleDays: 0 },
    { included: false, lowConfidence: false },
  ],
  [
    { expected: "", included: true, sufficient: true },
    { included: false, sufficient: false },
  ],
])("a city of %j is %j", (city, expected) => {
  expect(recordOf(city).cities[0]).toMatchObject(expected);
});

it("adds up the cities of one currency, and never those of two", () => {
  const city = { expected: 100, actual: 90, sampleDays: 8 };
  expect(recordOf(city, city).total).toMatchObject({ expected: 200, comparableActual: 180, actual: 180 });
  expect(recordOf({ ...city, currency: "kzt" }, city)).toMatchObject({
    mixedCurrency: true,
    targetAvailable: false,
    currencyCode: "KZT",
    total: { expected: null, comparableActual: null, targetAvailable: false },
  });
});

it("keeps a total that the server has made of one currency beside the cities of another", () => {
  const total = { currencyCode: "RUB", expectedMinor: 10_000, comparableActualMinor: 9000 };
  const cities = [
    { expected: 600, sampleDays: 8, currencyCode: "KZT" },
    { expected: 100, sampleDays: 8 },
  ];
  // The reply's explicit false wins over the count of currencies, which would be two here, and the
  // total's RUB over the first city's KZT.
  const reply = { mixedCurrency: false, total, cities };
  expect(normalizeHomeCashPace(reply, { mode: "weekday", period: "60", target: "" })).toMatchObject({
    mixedCurrency: false,
    currencyCode: "RUB",
    total: { expected: 100, comparableActual: 90 },
  });
});

it.each([
  [1000.6, 1000, "good", "ровно по темпу"],
  [850, 1000, "warn", "ниже на 150 ₽ · 15%"],
  [840, 1000, "bad", "ниже на 160 ₽ · 16%"],
  [500, 0, "good", "выше на 500 ₽"],
  [null, 1000, "muted", "Факт ещё не рассчитан"],
])("%s against a usual %s is %s: %s", (actual, usual, tone, text) => {
  const delta = homeCashPaceDelta(actual, usual);
  expect([homeCashPaceTone(delta), homeCashPaceDeltaText(delta, "RUB", true).replace(/\s/g, " ")]).toEqual([
    tone,
    text,
  ]);
});

it("stores the history alone, and only when it is chosen", () => {
  localStorage.clear();
  const state = { profile: null };
  expect(readCashPacePrefs(state)).toEqual({ mode: "weekday", period: "60", target: "" });
  expect(saveCashPacePrefs(state, { target: "2 000 000 000" }).target).toBe("1000000000");
  expect(localStorage.length).toBe(0);
  // The number 30 matches the period "30" as text; "month" is a period but no mode, so weekday
  // stays.
  saveCashPacePrefs(state, { period: 30, mode: "month" });
  expect(readCashPacePrefs({ profile: null })).toEqual({ mode: "weekday", period: "30", target: "" });
});
