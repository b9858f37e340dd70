// What a photographer reads and sends. Management sees the same by `as`, and leaves nothing behind.
import type {
  AcademyCertificateRead,
  AcademyLessonRead,
  AcademyModuleRead,
  AcademyOverview,
  AcademyTestRead,
  AcademyTestResult,
  KnowledgeLevel,
  LearningProfile,
  LessonReadResult,
} from "../../contracts/academy";
import { asText } from "../../lib/parse";
import { levelOn } from "../gamification/career";
import type { Call, RequestCall } from "../ground/call";
import { Refusal } from "../ground/http";
import { raiseCursor } from "../ground/live-cursor";
import { leaseOf } from "../ground/offline/leases";
import type { Entity } from "../ground/offline/operation";
import { type Accepted, read, write } from "../ground/route";
import { calendarDateOf } from "../ground/world";
import { type Cabinet, cabinetRead, cabinetWrite, findCabinet } from "../portal/photographer";
import { academyOf } from "./academy";
import { mediaOf } from "./media";
import {
  contentOf,
  hasPassed,
  hasRead,
  isDone,
  isEmpty,
  isOpen,
  lessonsAreRead,
  pointsOf,
  profileOf,
  questOf,
  readLesson,
  recordAttempt,
  streakOf,
} from "./progress";
import {
  type Academy,
  byOrder,
  type Learner,
  type Lesson,
  learnerOf,
  type Module,
  type Question,
  type Test,
  testVersionOf,
} from "./records";
import { scoreOf } from "./scoring";

const LEVELS: [xp: number, title: string, emoji: string][] = [
  [0, "Первые шаги", "🌱"],
  [30, "Любознательный", "📖"],
  [80, "Внимательный", "🔎"],
  [150, "Знающий", "💡"],
  [250, "Опытный", "🎯"],
  [400, "Мастер знаний", "🎓"],
];
const LOCKED_MODULE = "Сначала пройди предыдущую ступень";

/** Whose academy a call is about. */
export interface Study extends Cabinet {
  academy: Academy;
  learner: Learner;
  today: string;
}

/**
 * The day is that of the cabinet's city. Streak, quest and attempts all use this one value within
 * a call.
 */
export function studyOf(call: Call, cabinet: Cabinet): Study {
  const academy = academyOf(call.world);
  const learner = learnerOf(academy, cabinet.employee.id);
  return { ...cabinet, academy, learner, today: calendarDateOf(cabinet.city) };
}

/**
 * A read that cannot be given answers 200 and `ok` false: the client shows the text of no other status, and a 403 would
 * erase the device's saved copies.
 */
export function studyRead<Reply extends Accepted>(
  address: `GET /api/academy/${string}`,
  reply: (call: RequestCall, study: Study) => Reply | Promise<Reply>,
) {
  return read(address, {
    ...cabinetRead,
    async reply(call, cabinet) {
      try {
        // The `await` matters: without it the promise of an asynchronous reply would leave the
        // `try`, and its refusal would miss the `catch` below.
        return await reply(call, studyOf(call, cabinet));
      } catch (error) {
        // Just refusals become a readable reply. Any other error goes on, so a failure in the code
        // is not shown to the learner as an answer.
        if (error instanceof Refusal) return Response.json({ ok: false, error: error.message, ...error.fields });
        throw error;
      }
    },
  });
}

/** For the reads that a device keeps. A preview gets no lease. */
function leased(call: Call, { city, isPreview }: Cabinet) {
  // An empty object adds no key when it is spread, so the reply to a preview has no
  // `offlineOperations` at all.
  return isPreview ? {} : { offlineOperations: leaseOf(call, city) };
}

/**
 * In a studyRead route the 404 is dropped and the message alone reaches the client; in the write
 * routes the refusal passes on with its status.
 */
function byId<Item extends { id: string }>(items: readonly Item[], id: unknown, missing: string): Item {
  const item = items.find((known) => known.id === asText(id));
  if (!item) throw new Refusal(404, missing);
  return item;
}

/**
 * Existence comes first, so that a deleted module is reported as gone and not as locked.
 */
function demandOpen({ academy, learner }: Study, moduleId: unknown): Module {
  const module = byId(academy.modules, moduleId, "Этого модуля больше нет");
  if (!isOpen(module, learner)) throw new Refusal(422, LOCKED_MODULE);
  return module;
}

export function openModules({ academy, learner }: Study): Module[] {
  return byOrder(academy.modules).filter((module) => isOpen(module, learner));
}

/** Any lesson of an open module: search, the lesson of the day and "next" lead past the order of its rows. */
function openLesson(study: Study, id: unknown): Lesson {
  // The lesson leads to its module, and the module decides. Whether earlier lessons were read is
  // not asked.
  const lesson = byId(study.academy.lessons, id, "Этого урока больше нет");
  demandOpen(study, lesson.moduleId);
  return lesson;
}

/**
 * A test once passed stays open, even when a lesson added later to the module is still unread.
 */
function isTestLocked({ academy, learner }: Study, { id, moduleId }: Test): boolean {
  return !hasPassed(learner, id) && !lessonsAreRead(academy, learner, { id: moduleId });
}

function questionsOf({ questions }: Academy, { id }: Pick<Test, "id">): Question[] {
  return byOrder(questions.filter(({ testId }) => testId === id));
}

/**
 * The module is checked before the lessons, so a learner below the step is told about the step and
 * not about lessons that cannot be opened yet.
 */
function demandOpenTest(study: Study, test: Test): void {
  demandOpen(study, test.moduleId);
  if (isTestLocked(study, test)) throw new Refusal(422, "Тест откроется после всех уроков модуля");
}

/**
 * The fields are picked by name, so right answers and the explanation stay behind in the quiz and
 * in the test alike.
 */
export function shownQuestion({ id, qtype, text, options }: Question) {
  return { id, qtype, text, options: [...options] };
}

/**
 * The device receives this pair with the test, and a submission is measured against the same pair.
 * An edit of the test or of one of its questions raises the version and thereby outdates answers
 * given before.
 */
function baselineOf(academy: Academy, { id }: Test) {
  return { testId: id, testVersion: testVersionOf(academy, id) };
}

/**
 * Locked modules are listed too, since nothing here asks whether a module is open; opening one is
 * refused later by demandOpen.
 */
function overviewOf(call: Call, study: Study): AcademyOverview {
  const { academy, learner } = study;
  return {
    ok: true,
    profile: profileOf(learner),
    modules: byOrder(academy.modules).map((module) => {
      const { lessons, tests } = contentOf(academy, module);
      const { id, title, kind, rank } = module;
      const testsPassed = tests.filter((test) => hasPassed(learner, test.id)).length;
      const counts = { lessons: lessons.length, tests: tests.length, testsPassed };
      return { id, title, kind, rank, done: isDone(academy, learner, module), ...counts };
    }),
    certificates: learner.certificates.map(({ scope, title }) => ({ scope, title })),
    ...leased(call, study),
  };
}

function moduleRead(call: Call, study: Study): AcademyModuleRead {
  const { academy, learner } = study;
  const { id, title, kind } = demandOpen(study, call.input.id);
  const { lessons } = contentOf(academy, { id });
  // This is -1 when everything is read, and then no lesson is locked because each has `isRead`.
  // With lessons 0 and 2 of four read it is 1: lesson 1 is the next to read, 2 stays open as read,
  // and 3 is locked. The lock is for the list; openLesson does not ask for it.
  const firstUnread = lessons.findIndex((lesson) => !hasRead(learner, lesson.id));
  return {
    ok: true,
    module: { id, title, kind },
    lessons: lessons.map((lesson, place) => {
      const isRead = hasRead(learner, lesson.id);
      return { id: lesson.id, title: lesson.title, read: isRead, locked: !isRead && place > firstUnread };
    }),
    // Also those without a question yet, which say so when they are opened.
    tests: byOrder(academy.tests.filter(({ moduleId }) => moduleId === id)).map((test) => ({
      id: test.id,
      title: test.title,
      passed: hasPassed(learner, test.id),
      locked: isTestLocked(study, test),
      bestPercent: learner.best.get(test.id) ?? 0,
      passPercent: test.passPercent,
    })),
    ...leased(call, study),
  };
}

async function lessonRead(call: Call, study: Study): Promise<AcademyLessonRead> {
  const lesson = openLesson(study, call.input.id);
  const { id, moduleId, title, body } = lesson;
  // The lease is made before the media because mediaOf takes its operations, and the same lease
  // then goes out with the lesson. In a preview that argument is undefined.
  const lease = leased(call, study);
  const media = await mediaOf(call.world, lesson, lease.offlineOperations);
  return { ok: true, lesson: { id, moduleId, title, body, read: hasRead(study.learner, id), ...media }, ...lease };
}

function testRead(call: Call, study: Study): AcademyTestRead {
  // The checks match those of a submission, so a test that cannot be read cannot be handed in
  // either.
  const test = byId(study.academy.tests, call.input.id, "Этого теста больше нет");
  demandOpenTest(study, test);
  const { id, moduleId, title, passPercent, pointsAward } = test;
  return {
    ok: true,
    test: { id, moduleId, title, passPercent, pointsAward },
    questions: questionsOf(study.academy, test).map(shownQuestion),
    offlineCurrent: baselineOf(study.academy, test),
    ...leased(call, study),
  };
}

function knowledgeOf(learner: Learner): KnowledgeLevel {
  const xp = pointsOf(learner);
  const { level, title, emoji } = levelOn(LEVELS, xp);
  return { level, levelTitle: title, levelEmoji: emoji, xp };
}

function learningProfileOf(study: Study): LearningProfile {
  const { academy, learner, today } = study;
  // Not past a test that is still to be taken: the path, too, says that the learner stands there.
  const present = openModules(study).find((module) => !isEmpty(academy, module) && !isDone(academy, learner, module));
  // When the present module has all lessons read and just its test left, nothing is found and the
  // reply names no lesson to continue with. The same holds when no open module is unfinished.
  const next = present && contentOf(academy, present).lessons.find(({ id }) => !hasRead(learner, id));
  return {
    ok: true,
    ...knowledgeOf(learner),
    streak: streakOf(learner, today),
    quest: questOf(learner, today),
    ...(next && { continueLesson: { lessonId: next.id, title: next.title } }),
  };
}

/**
 * A missing certificate is no error: the reply is `ok` with null and `eligible` false.
 */
function certificateRead(call: Call, study: Study): AcademyCertificateRead {
  const own = study.learner.certificates.find(({ scope }) => scope === asText(call.input.scope));
  const certificate = own ? { scope: own.scope, title: own.title, issued_at: own.issuedAt } : null;
  return { ok: true, certificate, eligible: Boolean(own), ...leased(call, study) };
}

type Submission = Study & { test: Test };

/**
 * The test is looked up here and not in `apply`, because the key and the baseline of the
 * submission need it. Whether the learner may take it is checked later, in `apply`.
 */
function findSubmission(call: Call): Submission {
  const study = studyOf(call, findCabinet(call));
  return { ...study, test: byId(study.academy.tests, call.input.testId, "Этого теста больше нет") };
}

/** Older answers belong to other questions. */
const submission: Entity<Submission> = {
  // Employee and test together make the key, so two employees with the same test, or one employee
  // with two tests, do not share one.
  entityKey: ({ employee, test }) => `academy-test:${employee.id}:${test.id}`,
  baseline: ({ academy, test }) => baselineOf(academy, test),
  conflictCode: "ACADEMY_TEST_CHANGED",
};

export const learnerRoutes = [
  studyRead("GET /api/academy/overview", overviewOf),
  studyRead("GET /api/academy/progress", (_call, { learner }) => ({ ok: true, profile: profileOf(learner) })),
  studyRead("GET /api/academy/learning-profile", (_call, study) => learningProfileOf(study)),
  studyRead("GET /api/academy/module", moduleRead),
  studyRead("GET /api/academy/lesson", lessonRead),
  studyRead("GET /api/academy/test", testRead),
  studyRead("GET /api/academy/certificate", certificateRead),

  write("POST /api/academy/lesson/read", {
    ...cabinetWrite,
    apply(call, cabinet): LessonReadResult {
      const study = studyOf(call, cabinet);
      const { academy, employee, city, today } = study;
      const { id } = openLesson(study, call.input.lessonId);
      // The reply below uses the learner that readLesson returns, so streak, quest and knowledge
      // include this reading.
      const { learner, xpGained, questXp } = readLesson(academy, employee.id, id, today);
      // A reading that earns nothing leaves the cursor where it is.
      if (xpGained) raiseCursor(call.world, city);
      return {
        ok: true,
        xpGained,
        streak: streakOf(learner, today),
        quest: { ...questOf(learner, today), xpGained: questXp },
        knowledge: knowledgeOf(learner),
      };
    },
  }),
  write("POST /api/academy/test/submit", {
    ...cabinetWrite,
    find: findSubmission,
    offline: { ...submission, name: "academy.test.submit" },
    apply(call, study): AcademyTestResult {
      const { academy, employee, city, test, today } = study;
      // Finding the test said nothing about access, so module and lessons are checked here, before
      // any answer is scored.
      demandOpenTest(study, test);
      const questions = questionsOf(academy, test);
      // Without questions there is nothing to score, and the refusal comes before an attempt is
      // recorded.
      if (!questions.length) throw new Refusal(422, "Вопросы готовятся — тест пока нельзя пройти");
      const isWhole = call.body.offlineProtocol === undefined;
      const { perQuestion, scorePercent } = scoreOf(questions, call.input.answers, isWhole);
      const { id: testId, pointsAward, passPercent } = test;
      // Reaching the mark is enough: 80 percent passes a test that asks for 80.
      const passed = scorePercent >= passPercent;
      const attempt = { testId, pointsAward, scorePercent, passed };
      // Failed attempts are recorded as well. The learner in the result already includes the
      // attempt, so the new rank, the profile and the knowledge level are read from it and not
      // from the study.
      const { learner, rankUp, ...gained } = recordAttempt(academy, employee.id, attempt, today);
      // Unlike a lesson, an attempt moves the cursor whether or not it gained anything.
      raiseCursor(call.world, city);
      return {
        ok: true,
        scorePercent,
        passed,
        perQuestion,
        ...gained,
        rankUp,
        ...(rankUp && { newRank: learner.step }),
        profile: profileOf(learner),
        knowledge: knowledgeOf(learner),
      };
    },
  }),
];
