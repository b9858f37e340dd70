// One catalogue for the network, and for each employee what they have learnt.
import type { CertificateLink, LessonMediaItem } from "../../contracts/academy";

export interface Module {
  id: string;
  code: string;
  title: string;
  kind: string;
  /** The step from which it is open; null for everybody. */
  rank: number | null;
  ord: number;
  badgeCode: string | null;
  roleCode: string | null;
}

export interface Lesson {
  id: string;
  moduleId: string;
  title: string;
  body: string;
  media: LessonMediaItem[];
  ord: number;
}

export interface Test {
  id: string;
  moduleId: string;
  code: string;
  title: string;
  rank: number | null;
  pointsAward: number;
  passPercent: number;
  ord: number;
}

export interface Question {
  id: string;
  testId: string;
  text: string;
  options: string[];
  /** Indexes of `options`. They leave the server only as the answer to an attempt. */
  correct: number[];
  qtype: "single" | "multi";
  explanation: string;
  ord: number;
}

export interface Certificate extends CertificateLink {
  moduleId: string;
  /** A calendar date of the learner's city. */
  issuedAt: string;
}

export interface Learner {
  employeeId: string;
  /**
   * The ledger, by reason: `lesson:<id>`, `test:<id>`, `quest:<date>`. What stands in it is never given again and never
   * taken back. Every figure of points and XP is a sum over it, and a lesson is read when it is in it.
   */
  awards: Map<string, { xp: number; date: string }>;
  /** The best score by test, in percent. */
  best: Map<string, number>;
  /** Calendar dates with a new lesson or an attempt, rising. */
  studiedOn: string[];
  /** The learning step, which never falls. */
  step: number;
  badges: string[];
  certificates: Certificate[];
}

export interface Academy {
  modules: Module[];
  lessons: Lesson[];
  tests: Test[];
  questions: Question[];
  /** Counts the edits of each test and its questions. A hash of them would let the right answers be guessed. */
  testVersions: Map<string, number>;
  /** Only those who have begun. */
  learners: Map<string, Learner>;
}

export function testVersionOf({ testVersions }: Pick<Academy, "testVersions">, testId: string): number {
  return testVersions.get(testId) ?? 1;
}

export function newLearner(employeeId: string): Learner {
  return { employeeId, awards: new Map(), best: new Map(), studiedOn: [], step: 1, badges: [], certificates: [] };
}

/** For reading. Somebody who has not begun has an empty record, which is not kept. */
export function learnerOf({ learners }: Academy, employeeId: string): Learner {
  return learners.get(employeeId) ?? newLearner(employeeId);
}

export function byOrder<Item extends { ord: number; id: string }>(items: readonly Item[]): Item[] {
  return items.toSorted((one, other) => one.ord - other.ord || Number(one.id) - Number(other.id));
}
