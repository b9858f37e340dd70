// The weather of the plan's own day. It is read once per opening, and the plan never depends on it.
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { amountText, windText } from "../../../lib/domain/weather/formats";
import { parseWeatherDay } from "../../../lib/domain/weather/report";
import { withQuery } from "../../../lib/net/api";
import { asRecord, asRecords } from "../../../lib/parse";
import { request } from "../reads";
import { type DayPlanEditorState, isCurrent, isSameActor, type PlanWeather, type PlanWeatherDay } from "../state";
import { dateText } from "../values";

/**
 * The first match wins, so the order matters: "rainandthunder" fits both the first and the third
 * row and must get the lightning. The patterns are unanchored, so a longer code such as
 * "lightrain_day" still finds its row.
 */
const PICTURES: readonly (readonly [words: RegExp, icon: string, tone: string])[] = [
  [/thunder/, "cloud-lightning", "tone-bad"],
  [/snow|sleet/, "cloud-snow", "tone-info"],
  [/rain/, "cloud-rain", "tone-info"],
  [/clearsky|fair/, "sun", "tone-warn"],
];

const ABSENCE_TEXTS: Partial<Record<PlanWeather["status"], string>> = {
  loading: "Загружаю прогноз…",
  error: "Не удалось загрузить прогноз",
};

function planDate({ plan, options }: DayPlanEditorState): string {
  return plan?.businessDate || options.date;
}

/**
 * The list of days may sit at the top of the reply, under forecast or under weather. The first
 * place that holds a value is taken, even an empty list, and the later ones are then not tried.
 */
function weatherDay(reply: unknown, date: string): PlanWeatherDay | undefined {
  const { days, forecast, weather: wrapped } = asRecord(reply);
  const listed = asRecords(days ?? asRecord(forecast).days ?? asRecord(wrapped).days);
  const day = parseWeatherDay(listed.find((entry) => entry.date === date) ?? {});
  const { temperatureMinC: low, temperatureMaxC: high } = day;
  // Compared with null because 0 °C is a real reading. A day lacking either end of its range
  // counts as no forecast at all.
  if (low === null || high === null) return undefined;
  return {
    date,
    low,
    high,
    precipitation: day.precipitationAmountMm,
    wind: day.windSpeedMaxKph,
    symbol: day.symbolCode,
  };
}

/**
 * A failure becomes a status here, so weather() needs no catch of its own. An answer without the
 * plan's date is "unavailable", which gets no retry button; a failed request is "error", which
 * does.
 */
async function readWeather(state: DayPlanEditorState): Promise<PlanWeather> {
  try {
    const day = weatherDay(
      await request(state.host, withQuery("/api/weather", { city: state.options.city })),
      planDate(state),
    );
    return { status: day ? "ready" : "unavailable", day };
  } catch {
    return { status: "error" };
  }
}

/** Another date is another editor, so its predecessor's answer is dropped with it. */
export async function weather(state: DayPlanEditorState): Promise<void> {
  // Of two overlapping reads only the later may write: the first holds 1, the second makes the
  // counter 2, and the first then finds 1 !== 2 and leaves the state alone.
  const generation = ++state.weatherGeneration;
  state.weather = { status: "loading" };
  state.view.syncStatus(state);
  const found = await readWeather(state);
  if (generation !== state.weatherGeneration || !isCurrent(state) || !isSameActor(state)) return;
  state.weather = found;
  state.view.syncStatus(state);
}

function pictureHtml(day: PlanWeatherDay | undefined): Html {
  if (!day) return icon("cloud", "tone-muted");
  // A symbol that no pattern fits, such as "cloudy", leaves an empty array, and the defaults then
  // supply the icon and the tone.
  const [, name = "cloud-sun", tone = "tone-warn"] = PICTURES.find(([words]) => words.test(day.symbol)) ?? [];
  return icon(name, tone);
}

function forecastHtml({ low, high, precipitation, wind }: PlanWeatherDay): Html {
  return html`<strong>${Math.round(low)}…${Math.round(high)} <small>°C</small></strong>
    <p class="dp-weather-facts">
      <span>${icon("droplets")}${precipitation === null ? "Осадки —" : amountText(precipitation)}</span>
      <span>${icon("wind")}${wind === null ? "Ветер —" : windText(wind)}</span>
    </p>`;
}

function absenceHtml(status: PlanWeather["status"]): Html {
  // Statuses without a text of their own, "unavailable" among them, share the fallback sentence.
  return html`<p class="dp-weather-absent">${ABSENCE_TEXTS[status] ?? "Для этой даты прогноза пока нет"}</p>
    ${status === "error" && html`<button class="btn btn-sm" type="button" data-dp-weather-retry>Повторить</button>`}`;
}

export function renderWeather(state: DayPlanEditorState): Html {
  const { status, day } = state.weather;
  const date = dateText(planDate(state));
  return html`<section class="dp-weather panel" aria-label="Погода на ${date}">
    ${pictureHtml(day)}<h3>Погода · ${date}</h3>
    ${day ? forecastHtml(day) : absenceHtml(status)}
  </section>`;
}
