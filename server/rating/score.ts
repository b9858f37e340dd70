// From measured components to a score, a grade and advice. Pure.
import type { ComponentDetails, EmployeeRatingV2, RatingComponent, RatingRecommendation } from "../../contracts/rating";
import { sumOf } from "../../lib/domain/money";
import { clampScore, componentLabel } from "../../lib/domain/rating";

/** A score of null: too little data. */
export interface Measure {
  score: number | null;
  details?: ComponentDetails;
}

type Components = EmployeeRatingV2["components"];

/**
 * What a component without data counts as. Its weight stays in the sum, so missing data draws the
 * score towards the middle and not down to zero.
 */
export const NEUTRAL = 50;
/** Advice aims one step up, and is given only below what counts as strong. */
const STEP_UP = 15;
/**
 * Together with `STEP_UP` this keeps advice on the scale: a score below 80 gets a target below 95.
 * If the two added up to more than 100, a target could pass the top.
 */
const STRONG = 80;
const MOST_ADVICE = 3;

/**
 * Highest first, because `judge` takes the first entry that the score reaches. The last one starts
 * at 0, so a score on the scale finds a grade.
 */
const GRADES = [
  { from: 85, grade: "top", gradeLabel: "Выдающийся" },
  { from: 70, grade: "strong", gradeLabel: "Сильный" },
  { from: 55, grade: "steady", gradeLabel: "Стабильный" },
  { from: 0, grade: "growing", gradeLabel: "Есть куда расти" },
];
const PROVISIONAL = { grade: "new", gradeLabel: "Предварительный" };

/**
 * Keyed like the weights. A component without an entry here still gets advice, but with an empty
 * action.
 */
const ACTIONS: Readonly<Record<string, string>> = {
  plan: "Чаще доводи день до плана",
  reliability: "Выходи регулярно и отмечай начало и конец смены",
  efficiency: "Поднимай сбор за час работы",
  quality: "Держи ровный сбор и вноси чеки без исправлений",
  battle: "Участвуй в зарубах и побеждай",
  growth: "Собирай больше, чем в начале месяца",
  coverage: "Не оставляй дни без выходов",
  team: "Помоги отстающим фотографам",
  retention: "Поддерживай новичков в первые три месяца",
  discipline: "Закрывай каждый рабочий день",
};

/**
 * Null for an empty list, where the division would give NaN. It fits `Measure`, in which null
 * means too little data.
 */
export function meanOf(values: readonly number[]): number | null {
  return values.length > 0 ? sumOf(values, (value) => value) / values.length : null;
}

/** The weighted mean, with `targets` in place of what was measured. Nothing can be aimed at where data is lacking. */
export function scoreOf(components: Components, targets: Readonly<Record<string, number>> = {}): number {
  // Weights 60 and 40, with 80 measured for the first and no data for the second, give 60 * 80 +
  // 40 * 50 = 6800, so a score of 68. A target of 0 is honoured, since `??` passes over null and
  // undefined only.
  const points = sumOf(Object.entries(components), ([key, { score, weight, available }]) => {
    return weight * (available ? (targets[key] ?? score ?? NEUTRAL) : NEUTRAL);
  });
  // Weights are percentages: the result stays between 0 and 100 as long as they add up to 100.
  return Math.round(points / 100);
}

function recommendationsOf(components: Components): RatingRecommendation[] {
  const advice = Object.entries(components).flatMap(([component, { score, weight }]) => {
    if (score === null || score >= STRONG) return [];
    const targetScore = score + STEP_UP;
    // A weight of 20 promises 15 * 20 / 100 = 3 points. A weight of 3 promises 0.45, which rounds
    // to 0, and such advice is dropped below.
    const potentialPoints = Math.round((STEP_UP * weight) / 100);
    const words = { label: componentLabel(component), action: ACTIONS[component] ?? "" };
    return potentialPoints > 0 ? { component, ...words, currentScore: score, targetScore, potentialPoints } : [];
  });
  // The greatest gain comes first, and between equal gains the weaker component.
  return advice
    .sort((one, other) => other.potentialPoints - one.potentialPoints || one.currentScore - other.currentScore)
    .slice(0, MOST_ADVICE);
}

/**
 * `weights` decides which components a rating has: a measure without a weight is left out, and a
 * weight without a measure becomes a component without data.
 */
interface Evidence {
  measures: Readonly<Record<string, Measure>>;
  weights: Readonly<Record<string, number>>;
  exits: number;
  reliableShifts: number;
  eligible: boolean;
}

export function judge({ measures, weights, exits, reliableShifts, eligible }: Evidence) {
  const weighed = Object.entries(weights).map(([key, weight]): [string, RatingComponent] => {
    const { score = null, details = {} } = measures[key] ?? {};
    return [key, { score: score === null ? null : clampScore(score), weight, available: score !== null, details }];
  });
  const components = Object.fromEntries(weighed);
  const score = scoreOf(components);
  // Without eligibility the grade is provisional however high the score, and the score itself is
  // still returned.
  const { grade, gradeLabel } = (eligible && GRADES.find(({ from }) => score >= from)) || PROVISIONAL;
  // With 12 exits and 20 needed for a reliable score the confidence is 60, so the middle label.
  // Exits beyond the number needed add nothing.
  const confidence = clampScore((exits * 100) / reliableShifts);
  const confidenceLabel = confidence >= 100 ? "высокая" : confidence >= 50 ? "средняя" : "низкая";
  const recommendations = recommendationsOf(components);
  return { eligible, exits, score, grade, gradeLabel, confidence, confidenceLabel, components, recommendations };
}
