/*
 * Pins the exact texts of the wording helpers and the fallbacks of both parsers, mostly as tables
 * of input and expected result. The functions are called directly, without a screen or a server; a
 * DOM element serves only to read the text out of markup.
 */
import { expect, test } from "vitest";
import type { SystemHealthComponent } from "../../contracts/system-health";
import { parseRule } from "./penalty-rule";
import { parseHealth } from "./reply";
import { adviceOf, ageText, metricText, momentText, queueChip } from "./wording";

/**
 * Fills in the required fields so that each case names only what it is about.
 */
const component = (fields: Partial<SystemHealthComponent>): SystemHealthComponent => {
  return { id: "", title: "", detail: "", state: "degraded", ...fields };
};

// The unit is chosen before rounding, which is why 59.6 gives 60 seconds and not one minute. 90
// seconds are 1.5 minutes and round to 2; 200,000 are about 2.3 days and give 2.
test.each([
  [undefined, "нет сигнала"],
  [null, "нет сигнала"],
  [-1, "нет сигнала"],
  [4.9, "только что"],
  [59.6, "60 сек назад"],
  [90, "2 мин назад"],
  [7200, "2 ч назад"],
  [200_000, "2 дн назад"],
])("an age of %j is «%s»", (seconds, text) => expect(ageText(seconds)).toBe(text));

// "Now" is fixed at 17 July 2026, so only the stamp from 2024 shows its year. The ISO case is
// built from local time and therefore holds in any time zone. Text that is no date is kept, cut to
// 40 characters.
test.each([
  ["", "—"],
  ["2024-03-01 14:05:00", "01.03.2024, 14:05"],
  ["2026-03-01T14:05", "01.03, 14:05"],
  [new Date(2026, 6, 16, 9, 5).toISOString(), "16.07, 09:05"],
  ["вчера вечером, точное время сервер не сообщил", "вчера вечером, точное время сервер не со"],
])("the time «%s» is told as «%s»", (stamp, text) => expect(momentText(stamp, new Date(2026, 6, 17))).toBe(text));

// A processing time of 0 is still a value and is shown; a missing one is left out.
test.each([
  [{ id: "delivery", metrics: { attention: 2, total: 5 } }, "2 вручную · 5 всего"],
  [{ id: "delivery", metrics: { total: 3 } }, "3 доставляются"],
  [{ id: "vk", metrics: { pollAgeSec: 3 } }, "опрос только что · gap нет сигнала"],
  [{ id: "vk", metrics: { receiveToProcessSec: 0 } }, "опрос нет сигнала · gap нет сигнала · обработка 0с"],
  [{ id: "constructor", ageSec: 120 }, "2 мин назад"],
  [{ id: "cities", metricLabel: "готово" }, "готово"],
])("the metric of %j", (fields, text) => expect(metricText(component(fields))).toBe(text));

// Kinds with a zero count are skipped, as `conflict` is here. "toString" makes sure that a name
// inherited by every object is not taken for a known reason.
test.each([
  [
    { reasonCode: "delivery_attention", metrics: { paused: 1, conflict: 0, quarantine: 2 } },
    "Открыть очередь «Требует разбора»: 1 приостановлено, 2 в карантине.",
  ],
  [{ reasonCode: "delivery_attention", metrics: { attention: 4 } }, "Открыть очередь «Требует разбора»: 4 события."],
  [{ reasonCode: "toString" }, "Проверить контур «без названия»: нет диагностического сигнала."],
])("the advice for %j", (fields, text) => {
  const advice = adviceOf(component(fields));
  const shown = document.createElement("p");
  // Advice is either plain text or markup; passing both through an element lets one comparison
  // serve for the two.
  shown.innerHTML = typeof advice === "string" ? advice : advice.markup;
  expect(shown.textContent).toBe(text);
});

// A total of 0 gives way to the sum of both kinds, 1 + 3 = 4.
test("a queue without a total counts both kinds; an unknown state needs attention", () => {
  expect(queueChip({ attention: 1, retrying: 3, total: 0 }).text).toBe("1 требует ручной проверки · 4 тех. событий");
  expect(parseHealth({ overall: "toString" })).toMatchObject({ overall: "degraded", components: [] });
});

// "9:00" lacks a digit and falls back to 09:00. The default cap of 1000 rises to 1500 to meet the
// amount, as the cap of 500 rises to 800.
test.each([
  [{}, { enabled: false, amountRub: 0, incrementRub: 250, maxRub: 1000, time: "09:00" }],
  [{ config: { amountRub: 1500.4, time: "9:00" } }, { amountRub: 1500, maxRub: 1500, time: "09:00" }],
  [{ config: { amountRub: 800, maxRub: 500, incrementRub: -5 } }, { amountRub: 800, maxRub: 800, incrementRub: 0 }],
])("the rule in %j", (reply, rule) => expect(parseRule(reply)).toMatchObject(rule));
