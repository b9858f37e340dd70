/*
 * Turns untyped rating replies into the contract's types, so that the screens need not check
 * fields themselves. `parsePersonRating` takes the whole reply and hands the photographer's and
 * the leader's parts to `parseRating`, which builds on the parsers of the grade and of the single
 * components. Nothing here throws on purpose: absent texts and flags get defaults, while a score
 * that is no figure stays null, so that it can be told from a real 0.
 */
import type { ComponentDetails, EmployeeRatingV2, PersonRating, RatingComponent } from "../../../contracts/rating";
import { asFigure, asNumber, asRecord, asRecords, asText, isRecord, mapValues } from "../../parse";

function parseDetails({
  metricLabel,
  photographicQualityAvailable,
  cohorts,
  ...counts
}: Record<string, unknown>): ComponentDetails {
  // Flags and cohorts are picked by name; the remaining fields arrive in `counts`, of which three
  // are kept.
  return {
    metricLabel: asText(metricLabel),
    photographicQualityAvailable: photographicQualityAvailable !== false,
    cohorts: mapValues(cohorts, (cohort) => {
      const { mature, retained, score } = asRecord(cohort);
      return { mature: asNumber(mature), retained: asNumber(retained), score: asNumber(score) };
    }),
    closedDays: asNumber(counts.closedDays),
    elo: asFigure(counts.elo) ?? undefined,
    wins: asNumber(counts.wins),
  };
}

function parseComponent(value: unknown): RatingComponent {
  const { score, weight, available, details } = asRecord(value);
  // A component counts as available unless the reply says false. Its score may still be null,
  // which the cards show as a dash.
  const measured = { score: asFigure(score), available: available !== false };
  return { ...measured, weight: asNumber(weight), details: parseDetails(asRecord(details)) };
}

/**
 * Takes the bare record, so it also serves replies that carry a grade without the rest of a
 * rating.
 */
export function parseGrade({ score, grade, gradeLabel }: Record<string, unknown>) {
  return {
    score: asFigure(score),
    grade: asText(grade) || "new",
    gradeLabel: asText(gradeLabel) || "Предварительный",
  };
}

export function parseRating(entry: Record<string, unknown>): EmployeeRatingV2 {
  // The defaults lean different ways: a rank of 0 means no rank and becomes undefined, eligibility
  // needs an explicit true, and potential points below zero are raised to 0.
  return {
    employeeId: asText(entry.employeeId),
    city: asText(entry.city),
    rank: asNumber(entry.rank) || undefined,
    eligible: entry.eligible === true,
    basis: asText(entry.basis),
    ...parseGrade(entry),
    confidence: asNumber(entry.confidence),
    confidenceLabel: asText(entry.confidenceLabel),
    exits: asNumber(entry.exits),
    components: mapValues(entry.components, parseComponent),
    recommendations: asRecords(entry.recommendations).map((item) => ({
      component: asText(item.component),
      label: asText(item.label),
      currentScore: asNumber(item.currentScore),
      targetScore: asNumber(item.targetScore),
      potentialPoints: Math.max(0, asNumber(item.potentialPoints)),
      action: asText(item.action),
    })),
  };
}

export function parsePersonRating(reply: unknown): PersonRating {
  const { ruleVersion, photographer, leader, history } = asRecord(reply);
  // Snapshots without a score are dropped before the mapping; otherwise they would enter the chart
  // as points that nobody measured.
  const scored = asRecords(history).filter(({ score }) => asFigure(score) !== null);
  return {
    ruleVersion: asText(ruleVersion),
    photographer: isRecord(photographer) ? parseRating(photographer) : undefined,
    leader: isRecord(leader) ? parseRating(leader) : undefined,
    history: scored.map((item) => ({
      score: asNumber(item.score),
      snapshot_date: asText(item.snapshot_date),
      period_from: asText(item.period_from),
      period_to: asText(item.period_to),
      role_key: asText(item.role_key ?? item.roleKey),
      basisLabel: asText(item.basisLabel || asRecord(asRecord(item.components)._snapshotMeta).label),
    })),
  };
}
