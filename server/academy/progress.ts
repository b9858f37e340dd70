// What a learner has done, and what that opens. The whole network's figures are these functions over many learners.
import type { AcademyProfile, DailyQuest, LearningStreak } from "../../contracts/academy";
import { stepTitle } from "../../lib/domain/academy";
import { mondayOf } from "../../lib/domain/calendar";
import { sumOf } from "../../lib/domain/money";
import { streakOver } from "../gamification/streak";
import { type Academy, byOrder, type Certificate, type Learner, learnerOf, type Module, newLearner } from "./records";

/**
 * Derives what a learner has read, passed and finished from the ledger in `awards`, and writes new
 * entries to it. readLesson and recordAttempt are the ways in for one learner: each takes the
 * stored record through begin, adds to the ledger through award, and then calls settle, which
 * turns finished modules into certificates, badges and a higher step. That order matters, because
 * settle judges a module by the ledger as it stands. The figures are computed afresh on each call
 * from the ledger and the current catalogue.
 */
const LESSON_XP = 5;
const QUEST = { lessons: 2, xp: 10 };
const LAST_STEP = 5;
/** Missed days that a streak forgives. */
const FREEZES = 2;

export function hasRead({ awards }: Learner, lessonId: string): boolean {
  return awards.has(`lesson:${lessonId}`);
}

export function hasPassed({ awards }: Learner, testId: string): boolean {
  return awards.has(`test:${testId}`);
}

/** A test is in preparation until it has a question: nobody could pass it. */
export function contentOf({ lessons, tests, questions }: Academy, { id }: Pick<Module, "id">) {
  // Since tests without questions are left out here, they neither keep a module from being done
  // nor stop it from counting as empty.
  return {
    lessons: byOrder(lessons.filter(({ moduleId }) => moduleId === id)),
    tests: byOrder(tests.filter((test) => test.moduleId === id && questions.some(({ testId }) => testId === test.id))),
  };
}

export function isOpen({ rank }: Pick<Module, "rank">, { step }: Pick<Learner, "step">): boolean {
  // A rank of null or 0 opens the module to everybody.
  return !rank || rank <= step;
}

export function isEmpty(academy: Academy, module: Module): boolean {
  const { lessons, tests } = contentOf(academy, module);
  return !lessons.length && !tests.length;
}

export function lessonsAreRead(academy: Academy, learner: Learner, module: Pick<Module, "id">): boolean {
  return contentOf(academy, module).lessons.every(({ id }) => hasRead(learner, id));
}

export function isDone(academy: Academy, learner: Learner, module: Module): boolean {
  const { tests } = contentOf(academy, module);
  const isPassed = tests.every(({ id }) => hasPassed(learner, id));
  // `every` is true for an empty list, so without the isEmpty check a module with no content would
  // count as done and bring a certificate.
  return !isEmpty(academy, module) && isPassed && lessonsAreRead(academy, learner, module);
}

export function pointsOf({ awards }: Learner, since = ""): number {
  // Dates compare as strings, which works for year-first dates of fixed width. The default `since`
  // sorts before any date, so it lets the whole ledger count.
  return sumOf([...awards.values()], ({ xp, date }) => (date >= since ? xp : 0));
}

export function profileOf(learner: Learner): AcademyProfile {
  const { step, badges } = learner;
  return { rank: step, rankTitle: stepTitle(step), points: pointsOf(learner), badges: [...badges] };
}

export function streakOf({ studiedOn }: Learner, today: string): LearningStreak {
  const { current, longest, freezes } = streakOver(studiedOn, FREEZES, today);
  return { current, longest, freezes };
}

export function questOf({ awards }: Learner, today: string): DailyQuest {
  // Only `lesson:` entries count, so the quest's own award and passed tests do not move the
  // progress. It is capped at the target: three lessons today still show 2 of 2.
  const readToday = [...awards].filter(([reason, { date }]) => reason.startsWith("lesson:") && date === today).length;
  const done = awards.has(`quest:${today}`);
  return { target: QUEST.lessons, progress: Math.min(readToday, QUEST.lessons), done, rewardXp: QUEST.xp };
}

/** Since the Monday of the week that `today` lies in. */
export function weekOf(learner: Learner, today: string) {
  const monday = mondayOf(today);
  const awards = [...learner.awards.values()].filter(({ date }) => date >= monday).length;
  return { awards, weeklyXp: pointsOf(learner, monday) };
}

/** As the team's list and the employee's card show it. */
export function figuresOf(academy: Academy, learner: Learner, today: string) {
  // Counts go over the current catalogue, so a lesson that has left it drops out of `lessonsRead`,
  // though its XP stays in the ledger.
  const content = academy.modules.map((module) => contentOf(academy, module));
  return {
    streak: streakOf(learner, today).current,
    lessonsRead: sumOf(content, ({ lessons }) => lessons.filter(({ id }) => hasRead(learner, id)).length),
    testsPassed: sumOf(content, ({ tests }) => tests.filter(({ id }) => hasPassed(learner, id)).length),
    modulesDone: academy.modules.filter((module) => isDone(academy, learner, module)).length,
    lastActivity: learner.studiedOn.at(-1) ?? "",
  };
}

export function totalsOf(academy: Academy) {
  const content = academy.modules.map((module) => contentOf(academy, module));
  return {
    lessons: sumOf(content, ({ lessons }) => lessons.length),
    tests: sumOf(content, ({ tests }) => tests.length),
    modules: academy.modules.length,
  };
}

/** Answers what was given now: nothing when it had been given before. */
function award({ awards }: Learner, reason: string, xp: number, date: string): number {
  if (awards.has(reason)) return 0;
  awards.set(reason, { xp, date });
  return xp;
}

/** Steps without a module hold nobody back, and nobody climbs past the last one that has any by more than one. */
function stepAfter(academy: Academy, learner: Learner): number {
  // Empty modules are left out because they can never be done: counted in, one would hold the
  // learner at its step for good.
  const ranked = academy.modules.filter((module) => module.rank && !isEmpty(academy, module));
  let { step } = learner;
  const isLeft = () => ranked.some(({ rank }) => Number(rank) >= step);
  const holds = () => ranked.some((module) => module.rank === step && !isDone(academy, learner, module));
  // Climbs one step at a time while no module of the present step is unfinished. With modules at
  // ranks 1 and 3, finishing the first leads from 1 through the vacant 2 to 3, where the
  // unfinished one holds. Once that is done too, the step becomes 4 and isLeft ends the climb.
  while (step < LAST_STEP && isLeft() && !holds()) step += 1;
  return step;
}

/** Gives what the finished modules bring: certificate, badge and step. None of it is ever taken away. */
export function settle(academy: Academy, learner: Learner, date: string) {
  // Both are noted before anything changes. Badges are only appended below, so those past the old
  // count are the new ones.
  const [step, badgeCount] = [learner.step, learner.badges.length];
  // A match on either the module's id or its code is enough, so a module that comes back under a
  // new id with the same code brings no second certificate.
  const hasCertificate = ({ id, code }: Module) =>
    learner.certificates.some(({ moduleId, scope }) => moduleId === id || scope === code);
  const issued = academy.modules.filter((module) => !hasCertificate(module) && isDone(academy, learner, module));
  const certificates = issued.map(({ code, title }) => ({ scope: code, title }));
  for (const { id, code, title, badgeCode } of issued) {
    learner.certificates.push({ moduleId: id, scope: code, title, issuedAt: date });
    if (badgeCode && !learner.badges.includes(badgeCode)) learner.badges.push(badgeCode);
  }
  learner.step = stepAfter(academy, learner);
  return { certificates, newBadges: learner.badges.slice(badgeCount), rankUp: learner.step > step };
}

/** After an edit of the catalogue: what was the last thing missing may be gone. */
export function settleAll(academy: Academy, dateOf: (employeeId: string) => string): void {
  for (const learner of academy.learners.values()) settle(academy, learner, dateOf(learner.employeeId));
}

/** The stored record, on which a write leaves its marks. */
function begin({ learners }: Academy, employeeId: string, date: string): Learner {
  const learner = learners.get(employeeId) ?? newLearner(employeeId);
  learners.set(employeeId, learner);
  // The list is kept sorted and without repeats, as figuresOf takes its last entry for the latest
  // activity.
  if (!learner.studiedOn.includes(date)) learner.studiedOn = [...learner.studiedOn, date].sort();
  return learner;
}

export function readLesson(academy: Academy, employeeId: string, lessonId: string, date: string) {
  const known = learnerOf(academy, employeeId);
  // Reading a lesson again returns before begin, so it neither creates a record nor marks the day
  // as studied.
  if (hasRead(known, lessonId)) return { learner: known, xpGained: 0, questXp: 0 };
  const learner = begin(academy, employeeId, date);
  const xpGained = award(learner, `lesson:${lessonId}`, LESSON_XP, date);
  // Must follow the award above, since questOf counts this lesson from the ledger. On a fresh day
  // the first lesson gives 5 XP, the second 5 and 10 for the quest, the third 5 again, because the
  // quest's date is already in the ledger.
  const isQuestDone = questOf(learner, date).progress >= QUEST.lessons;
  const questXp = isQuestDone ? award(learner, `quest:${date}`, QUEST.xp, date) : 0;
  settle(academy, learner, date);
  return { learner, xpGained, questXp };
}

interface Attempt {
  testId: string;
  pointsAward: number;
  scorePercent: number;
  passed: boolean;
}

export function recordAttempt(academy: Academy, employeeId: string, attempt: Attempt, date: string) {
  const { testId, pointsAward, scorePercent, passed } = attempt;
  // A failed attempt also marks the day as studied and may raise the best score; only the award
  // depends on passing.
  const learner = begin(academy, employeeId, date);
  learner.best.set(testId, Math.max(scorePercent, learner.best.get(testId) ?? 0));
  const xpGained = passed ? award(learner, `test:${testId}`, pointsAward, date) : 0;
  return { learner, xpGained, ...settle(academy, learner, date) };
}

/** Two cards of one person: nothing that either has earned is lost or counted twice. The second card stays. */
export function joinLearners(from: Learner, to: Learner): Learner {
  const isNew = ({ scope }: Certificate) => !to.certificates.some((known) => known.scope === scope);
  return {
    employeeId: to.employeeId,
    awards: new Map([...from.awards, ...to.awards]),
    best: new Map([...from.best, ...to.best].sort(([, one], [, other]) => one - other)),
    studiedOn: [...new Set([...from.studiedOn, ...to.studiedOn])].sort(),
    step: Math.max(from.step, to.step),
    badges: [...new Set([...to.badges, ...from.badges])],
    certificates: [...to.certificates, ...from.certificates.filter(isNew)],
  };
}
