/*
 * Runs raw day objects through the report parser and on into the rules, so that parsing, work
 * window, risk title and advice are checked together. The system date is faked, since the rules
 * ask for the city's present moment. Most cases stand on the eve of the forecast's day, and those
 * with a clock of their own move the date into it.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { operationalAdvice } from "./advice";
import { workdayWeatherDates } from "./clock";
import { condition } from "./condition";
import { range, temperatureText } from "./formats";
import { parseWeatherReport } from "./report";
import { nextRainHint, riskTitle, workWindow } from "./work-window";

const DATE = "2026-07-16";
const ZONE = "Europe/Moscow";
/**
 * The rules read the clock as written; the offset matters where the same text sets the system
 * time.
 */
const at = (clock: string) => `${DATE}T${clock}:00+03:00`;
const rain = (...spans: string[]) => ({
  precipitationWindows: spans.map((span) => ({ start: at(span.slice(0, 5)), end: at(span.slice(6)) })),
});
/**
 * Gives no `today`, so the parser takes it from the list.
 */
const reportOf = (day: object) => parseWeatherReport({ days: [{ date: DATE, precipitationRisk: "none", ...day }] });

// In Moscow it is 15:00 on the day before DATE, so the whole of DATE is still ahead. Only Date is
// faked; timers keep running.
beforeEach(() => void vi.useFakeTimers({ toFake: ["Date"], now: Date.parse("2026-07-15T12:00:00Z") }));
afterEach(() => void vi.useRealTimers());

// Rain from 14:00 to 16:00 leaves five hours on either side, and the earlier stretch wins. After
// 17:05 the start rounds up to 17:10, which leaves 80 minutes until 18:30, too few. At 13:05 the
// 20 minutes to get ready lead to 13:25, rounded up to 13:30.
test.each<[string, object, string]>([
  ["", { sunrise: at("09:40"), sunset: at("20:05") }, "09:40–20:00"],
  ["", rain("11:00-17:00"), "17:00–21:00"],
  ["", rain("14:00-16:00"), "09:00–14:00"],
  ["", rain("09:00-17:00", "18:30-21:00"), "17:00–18:30"],
  ["", rain("09:00-17:05", "18:30-21:00"), "Нужна крытая или освещённая точка"],
  ["", rain("19:00-01:00"), "09:00–21:00"],
  ["", { precipitationWindow: { start: at("08:00"), end: at("12:00") } }, "12:00–21:00"],
  ["13:05", { sunset: at("20:30") }, "13:30–20:30"],
  ["20:15", { sunset: at("20:30") }, "Осталось мало дневного света"],
  ["20:30", { sunset: at("20:30") }, "Световой день закончился"],
])("the work window at «%s» of %j is %s", (clock, day, label) => {
  if (clock) vi.setSystemTime(at(clock));
  expect(workWindow(reportOf(day).today, "", ZONE).label).toBe(label);
});

// Tone and advice may differ. A wind of 25 raises the tone but is below the advice's limit of 30,
// and a thunderstorm symbol changes the advice but not the tone.
test.each<[object, string, string, string]>([
  [{ windSpeedMaxKph: "25" }, "warn", "нужен резерв", "Смена по плану"],
  [{ windSpeedMaxKph: 30 }, "danger", "высокий риск", "Сильный ветер"],
  [{ precipitationRisk: "low", feelsLikeMinC: -2, temperatureMinC: 3 }, "watch", "наблюдаем", "Холодная смена"],
  [{ symbolCode: "wmo:95" }, "good", "спокойно", "Нужен план Б"],
  [{ precipitationRisk: "medium", ...rain("08:00-22:00") }, "warn", "нужен резерв", "Нужна крытая точка"],
  [{ precipitationRisk: null, temperatureMinC: "" }, "watch", "данные уточняются", "Смена по плану"],
])("%j: tone %s, «%s», «%s»", (day, ...expected) => {
  const report = reportOf(day);
  const window = workWindow(report.today, "", ZONE);
  expect([window.tone, riskTitle(report.today), operationalAdvice(report, window).title]).toEqual(expected);
});

test("the city's clock decides, and the report's own time stands in for an unknown zone", () => {
  const { today } = reportOf(rain("11:00-12:00", "17:00-18:00"));
  // The zone is known, so Moscow's date counts, still the day before, and the 14:45 is ignored.
  expect(nextRainHint(today, ZONE, at("14:45"))).toBe("");
  expect(nextRainHint(today, "No/Where", at("14:45"))).toBe("Дождь через 2 ч 15 мин");
  // Kiritimati is 14 hours ahead of UTC and already on DATE. The other two have no date to offer,
  // and the device's own is not used.
  const dates = ["Pacific/Kiritimati", "No/Where", ""].map(
    (zone) => workdayWeatherDates("2026-01-01", zone).forecastDate,
  );
  expect(dates).toEqual([DATE, "", ""]);
});

test("symbols and temperatures at their edges", () => {
  // "RainAndThunder" fits the rain row as well, but thunder stands above it.
  const labels = ["RainAndThunder", "lightrainshowers_day", "partlycloudy", "wmo:0", "wmo:4", ""].map(
    (code) => condition(code).label,
  );
  expect(labels).toEqual(["Гроза", "Ливень", "Переменная облачность", "Ясно", "Прогноз", "Прогноз"]);
  expect([0.3, -0.3, -3.6, null].map(temperatureText)).toEqual(["+0°", "0°", "-4°", "—"]);
  expect([range(1.6, 2.4), range(null, 5), range(-1, 5)]).toEqual(["+2°", "+5°", "-1°…+5°"]);
});
