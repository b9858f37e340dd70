/*
 * Chooses the one piece of advice shown for the report's today. The rules are tried in order and
 * the first that holds gives its advice, so their order decides which of several troubles is
 * named. Some rules look at the day's own weather, others at the reason the work window came with.
 * Where none holds, the shift goes as planned.
 */
import type { WeatherDay, WeatherReport } from "../../../contracts/weather";
import { isThunderstorm } from "./condition";
import { STRONG_WIND_KPH, type WeatherTone, type WorkWindow } from "./work-window";

interface WeatherAdvice {
  tone: WeatherTone;
  icon: string;
  title: string;
  text: string;
}

/**
 * A test paired with its advice. The reason is optional because a caller may have no work window,
 * and then no rule that compares it can hold.
 */
type Rule = readonly [holds: (day: WeatherDay, reason?: WorkWindow["reason"]) => boolean, advice: WeatherAdvice];

/** From the gravest down. */
const RULES: readonly Rule[] = [
  [
    (day) => day.precipitationRisk === "high" || isThunderstorm(day.symbolCode),
    { tone: "danger", icon: "umbrella", title: "Нужен план Б", text: "Проверь крытую точку и сократи уличные окна." },
  ],
  [
    (day) => (day.windSpeedMaxKph ?? 0) >= STRONG_WIND_KPH,
    { tone: "danger", icon: "wind", title: "Сильный ветер", text: "Закрепи стойки и проверь безопасность точки." },
  ],
  [
    (_day, reason) => reason === "after_sunset",
    { tone: "warn", icon: "sunset", title: "Световой день закончился", text: "Оставь освещённую или крытую точку." },
  ],
  [
    (_day, reason) => reason === "low_light",
    {
      tone: "warn",
      icon: "sunset",
      title: "Осталось мало дневного света",
      text: "Не начинай длинное уличное окно без освещения.",
    },
  ],
  [
    (_day, reason) => reason === "no_dry_window",
    {
      tone: "warn",
      icon: "warehouse",
      title: "Нужна крытая точка",
      text: "Свободного сухого окна дольше 90 минут нет.",
    },
  ],
  [
    (day) => day.precipitationRisk === "medium",
    { tone: "warn", icon: "cloud-rain", title: "Держи резерв", text: "Подготовь дождевики и быстрый перенос внутрь." },
  ],
  [
    (day) => (day.feelsLikeMinC ?? day.temperatureMinC ?? Number.POSITIVE_INFINITY) <= 0,
    {
      tone: "warn",
      icon: "thermometer-snowflake",
      title: "Холодная смена",
      text: "Сократи длинные окна и проверь тёплую форму.",
    },
  ],
  [
    (day) => day.precipitationRisk === "low",
    { tone: "watch", icon: "cloud-drizzle", title: "Следи за окном", text: "Смена по плану, но держи укрытие рядом." },
  ],
];

/**
 * A day with unknown figures ends here too: a missing wind counts as 0 and a missing temperature
 * as infinity, so neither sets off its rule.
 */
const AS_PLANNED: WeatherAdvice = {
  tone: "good",
  icon: "badge-check",
  title: "Смена по плану",
  text: "Погода не требует менять состав автоматически.",
};

export function operationalAdvice({ today }: WeatherReport, window?: WorkWindow): WeatherAdvice {
  // Medium risk with "no_dry_window" gives «Нужна крытая точка», whose rule stands above the one
  // for medium risk.
  return RULES.find(([holds]) => holds(today, window?.reason))?.[1] ?? AS_PLANNED;
}
