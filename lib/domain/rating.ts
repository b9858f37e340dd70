// What the page and the server agree on about the staff rating.

const COMPONENT_LABELS: Readonly<Record<string, string>> = {
  plan: "Планы",
  reliability: "Надёжность",
  efficiency: "Эффективность",
  quality: "Качество",
  battle: "Зарубы",
  growth: "Рост",
  coverage: "Покрытие",
  team: "Команда",
  retention: "Удержание",
  discipline: "Дисциплина",
};

/** The formula's settings beside its weights. */
export const FORMULA_LIMITS = {
  publicShifts: { label: "Смен до публикации", least: 3, most: 30, usual: 5 },
  reliableShifts: { label: "Смен высокой надёжности", least: 3, most: 60, usual: 10 },
  planCoveragePct: { label: "Покрытие планами", least: 20, most: 100, usual: 50 },
  eloHalfLifeDays: { label: "Полураспад Elo, дней", least: 30, most: 730, usual: 180 },
} as const;

/** The settings in the shape that a formula holds them. */
export function formulaSettings(read: (setting: keyof typeof FORMULA_LIMITS) => number) {
  return {
    minimums: {
      publicShifts: read("publicShifts"),
      reliableShifts: read("reliableShifts"),
      planCoveragePct: read("planCoveragePct"),
    },
    eloHalfLifeDays: read("eloHalfLifeDays"),
  };
}

export const WEIGHTS_REFUSAL = "В каждом блоке сумма должна быть ровно 100%";
export const PAST_SNAPSHOT_REFUSAL =
  "Прошлые периоды нельзя фиксировать вручную. Историю создают автоматические снимки закрытых дней.";

/** The number in a code such as "employee-rating-v2.1", which nobody should have to read. */
export function formulaNumber(version: string): string {
  return /v(\d[\d.]*)$/.exec(version)?.[1] ?? "";
}

export function formulaName(version: string): string {
  const number = formulaNumber(version);
  return number ? `формула ${number}` : version;
}

export function componentLabel(key: string): string {
  return COMPONENT_LABELS[key] ?? key;
}

export function clampScore(score: number | null | undefined): number {
  return Math.min(100, Math.max(0, Math.round(score ?? 0) || 0));
}

export function weightTotal(weights: Readonly<Record<string, number>>): number {
  return Object.values(weights).reduce((total, weight) => total + weight, 0);
}
