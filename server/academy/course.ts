// A course as it is written down, and its way into the catalogue.
import type { LessonMediaItem } from "../../contracts/academy";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { newId } from "../ground/records";
import type { World } from "../ground/world";
import { type Academy, type Question, testVersionOf } from "./records";

/**
 * A question here carries no `qtype`; mergeCourse derives it from the number of right answers.
 * Rows new to the catalogue are numbered in the order in which they are written here.
 */
interface CourseModule {
  code: string;
  title: string;
  kind: string;
  rank: number | null;
  badge?: string;
  lessons: { title: string; body: string; media?: LessonMediaItem[] }[];
  tests: {
    code: string;
    title: string;
    passPercent: number;
    pointsAward: number;
    questions: Pick<Question, "text" | "options" | "correct" | "explanation">[];
  }[];
}

export type Course = readonly CourseModule[];

/** Changes in place, or adds. True when anything is different afterwards. */
function put<Item extends { id: string; ord: number }>(
  world: World,
  items: Item[],
  isSame: (item: Item) => boolean,
  fields: Omit<Item, "id" | "ord">,
): { item: Item; isChanged: boolean } {
  // The first match wins and keeps its `id` and `ord`. A new item goes behind the highest `ord` of
  // the whole list, not of its module; in an empty list it gets 1.
  const known = items.find(isSame);
  const ord = Math.max(0, ...items.map((item) => item.ord)) + 1;
  const item = known ?? ({ ...fields, ord, id: newId(world) } as Item);
  // The comparison needs this copy before Object.assign runs, since afterwards item and fields
  // would agree.
  const changed = { ...item, ...fields };
  const isChanged = !known || !isCanonicallyEqual(item, changed);
  Object.assign(item, fields);
  if (!known) items.push(item);
  return { item, isChanged };
}

/**
 * Modules and tests are known by their codes, lessons by their titles and questions by their texts. What the catalogue
 * has beyond the course stays, and so does everybody's progress.
 */
export function mergeCourse(academy: Academy, course: Course, world: World) {
  for (const { lessons, tests, badge = null, ...own } of course) {
    const { item: module } = put(world, academy.modules, ({ code }) => code === own.code, {
      ...own,
      badgeCode: badge,
      roleCode: null,
    });
    const moduleId = module.id;
    for (const { title, body, media = [] } of lessons) {
      // The title counts within its module, so two modules may have lessons of the same name.
      const isSame = (lesson: { moduleId: string; title: string }) =>
        lesson.moduleId === moduleId && lesson.title === title;
      put(world, academy.lessons, isSame, { moduleId, title, body, media: structuredClone(media) });
    }
    for (const { questions, ...facts } of tests) {
      const test = put(world, academy.tests, ({ code }) => code === facts.code, { ...facts, moduleId, rank: null });
      const testId = test.item.id;
      // A map and not a `some`: each call of put also writes its question, and stopping at the
      // first change would leave the rest unmerged.
      const changes = questions.map(({ correct, ...question }) => {
        const isSame = ({ text, ...other }: Question) => other.testId === testId && text === question.text;
        const qtype = correct.length > 1 ? "multi" : "single";
        return put<Question>(world, academy.questions, isSame, { ...question, testId, qtype, correct }).isChanged;
      });
      // However many questions changed, the version rises by one: 3 becomes 4 after two new texts.
      // An import that changes nothing leaves it at 3.
      const isNew = !academy.testVersions.has(testId);
      if (isNew) academy.testVersions.set(testId, 1);
      else if (test.isChanged || changes.includes(true)) {
        academy.testVersions.set(testId, testVersionOf(academy, testId) + 1);
      }
    }
  }
  // These count what the course contains, not what the merge changed.
  return {
    modules: course.length,
    lessons: course.flatMap(({ lessons }) => lessons).length,
    tests: course.flatMap(({ tests }) => tests).length,
  };
}
