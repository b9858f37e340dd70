// The network's one academy, and what the other domains ask it about an employee.
import type { DayPlanAcademyReadiness } from "../../contracts/day-plan";
import type { RosterEmployee } from "../../contracts/team";
import { worldRecords } from "../ground/records";
import { type City, calendarDateOf, type World } from "../ground/world";
import { contentOf, figuresOf, hasPassed, hasRead, isOpen, joinLearners, pointsOf, settle, totalsOf } from "./progress";
import { type Academy, learnerOf } from "./records";
import { seedAcademy } from "./seed/academy";

export const academyOf: (world: World) => Academy = worldRecords("academy.academy", seedAcademy);

/** What the academy adds to the experience of the game. */
export function learntXp(world: World, employeeId: string | undefined): number {
  return employeeId ? pointsOf(learnerOf(academyOf(world), employeeId)) : 0;
}

/** The employee card's line. */
export function learningOf(city: City, employeeId: string): NonNullable<RosterEmployee["academy"]> {
  const academy = academyOf(city.world);
  const own = figuresOf(academy, learnerOf(academy, employeeId), calendarDateOf(city));
  const { lessonsRead, modulesDone, streak } = own;
  return { lessonsRead, lessonsTotal: totalsOf(academy).lessons, modulesDone, streak };
}

export function moveLearner(world: World, fromId: string, toId: string): void {
  const academy = academyOf(world);
  const from = academy.learners.get(fromId);
  if (!from) return;
  const joined = joinLearners(from, learnerOf(academy, toId));
  academy.learners.set(toId, joined);
  academy.learners.delete(fromId);
  // What neither card had finished alone may be finished now, and nothing would be left to do for its reward.
  settle(academy, joined, joined.studiedOn.at(-1) ?? "");
}

/** What a newcomer should know on the first day: the modules that are open from the beginning. */
export function readinessOf(city: City, employeeId: string): DayPlanAcademyReadiness {
  const academy = academyOf(city.world);
  const learner = learnerOf(academy, employeeId);
  const content = academy.modules.filter((module) => isOpen(module, { step: 1 })).map((one) => contentOf(academy, one));
  const [lessons, tests] = [content.flatMap((one) => one.lessons), content.flatMap((one) => one.tests)];
  const lessonsRead = lessons.filter(({ id }) => hasRead(learner, id)).length;
  const testsPassed = tests.filter(({ id }) => hasPassed(learner, id)).length;
  const isReady = lessonsRead === lessons.length && testsPassed === tests.length;
  const begun = lessonsRead + testsPassed > 0 ? "Обучение идёт" : "Обучение не начато";
  return {
    available: true,
    label: isReady ? "Обучение пройдено" : begun,
    lessonsRead,
    lessonsTotal: lessons.length,
    testsPassed,
    testsTotal: tests.length,
  };
}
