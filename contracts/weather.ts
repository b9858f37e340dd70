/** Null is "not known" and prints as a dash. */
export type Measure = number | null;

/** Times are the city's own, "2026-07-16T14:00:00+03:00", and empty when they are not known. */
export interface PrecipitationWindow {
  start: string;
  end: string;
  peakTime: string;
  peakAmountMm: Measure;
}

export interface WeatherHour {
  time: string;
  symbolCode: string;
  temperatureC: Measure;
  precipitationMm: Measure;
  precipitationProbabilityPct: Measure;
  windSpeedKph: Measure;
}

export interface WeatherNow {
  time: string;
  symbolCode: string;
  temperatureC: Measure;
  feelsLikeC: Measure;
  windSpeedKph: Measure;
  precipitationAmountNextHourMm: Measure;
  precipitationProbabilityPct: Measure;
}

export interface WeatherDay {
  date: string;
  symbolCode: string;
  temperatureMinC: Measure;
  temperatureMaxC: Measure;
  feelsLikeMinC: Measure;
  feelsLikeMaxC: Measure;
  /** "none", "low", "medium", "high" or "unknown". */
  precipitationRisk: string;
  precipitationAmountMm: Measure;
  precipitationProbabilityMaxPct: Measure;
  precipitationWindows: PrecipitationWindow[];
  /** The main one; only its peak is shown. */
  precipitationWindow: PrecipitationWindow | null;
  windSpeedMaxKph: Measure;
  sunrise: string;
  sunset: string;
  timeline: WeatherHour[];
}

/** The reply of GET /api/weather. Unless it is `available`, nothing else in it is shown. */
export interface WeatherReport {
  available: boolean;
  errorCode?: string;
  city: { code: string; title: string; timezone: string };
  current: WeatherNow;
  today: WeatherDay;
  /** Consecutive, from the city's today. */
  days: WeatherDay[];
  provider: string;
  source: string;
  attribution: { label: string; url: string };
  /** An older saved forecast in place of a renewed one. */
  stale: boolean;
  fetchedAt: string;
}

export interface WorkdayWeatherOptions {
  city: string;
  /** The selected workday. The line shows the weather now, whichever day that is. */
  date: string;
  title: string;
  hidden: boolean;
}

declare global {
  interface Globals {
    /** Asks again while the weather is unavailable, so it is not for every paint. */
    mountWorkdayWeather(element: HTMLElement, options: WorkdayWeatherOptions): Promise<void>;
    /** Fills a hidden section with the current city's weather, and follows the city until the signal fires. */
    mountWeatherHero(element: HTMLElement, signal: AbortSignal): Promise<void>;
    mountWeatherStrip(element: HTMLElement, signal: AbortSignal): Promise<void>;
    /** For a screen's own refresh button. True when a report was painted. */
    refreshWeather(force?: boolean): Promise<boolean> | undefined;
  }
}
