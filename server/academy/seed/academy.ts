// The built-in course, and colleagues on every stretch of its path.
import { addDaysIso, cityDateIso } from "../../../lib/domain/dates";
import type { World } from "../../ground/world";
import { randomFor } from "../../seed/random";
import { mergeCourse } from "../course";
import { contentOf, readLesson, recordAttempt } from "../progress";
import type { Academy } from "../records";
import { FIRST_COURSE } from "./first-course";

/** The tests that somebody has passed, module by module, and the lessons of the next one that they have read. */
interface Story {
  /** In the home city's team; a place's remainder of ten counts elsewhere. */
  places: readonly number[];
  modules: readonly string[];
  begun?: { module: string; lessons: number };
  /** The last day of learning, counted back from the start, and the days in a row that led to it. */
  endedDaysAgo: number;
  days: number;
}

const STORIES: readonly Story[] = [
  {
    places: [0],
    modules: ["service", "checks", "light"],
    begun: { module: "posing", lessons: 1 },
    endedDaysAgo: 1,
    days: 6,
  },
  { places: [2], modules: ["service", "checks", "light", "posing", "care"], endedDaysAgo: 0, days: 9 },
  { places: [3, 8], modules: ["service"], begun: { module: "checks", lessons: 1 }, endedDaysAgo: 8, days: 2 },
  { places: [4, 6], modules: ["service", "light", "checks", "posing"], endedDaysAgo: 2, days: 7 },
  { places: [5, 7], modules: [], begun: { module: "service", lessons: 2 }, endedDaysAgo: 3, days: 1 },
];

function live(academy: Academy, employeeId: string, story: Story, today: string): void {
  const random = randomFor(`${employeeId} academy`);
  const steps = [
    ...story.modules.map((code) => ({ code, isWhole: true })),
    { code: story.begun?.module, isWhole: false },
  ];
  const acts = steps.flatMap(({ code, isWhole }) => {
    const module = academy.modules.find((known) => known.code === code);
    if (!module) return [];
    const { lessons, tests } = contentOf(academy, module);
    const read = lessons.slice(0, isWhole ? lessons.length : story.begun?.lessons).map(
      ({ id }) =>
        (date: string) =>
          readLesson(academy, employeeId, id, date),
    );
    const passed = tests.map(({ id: testId, pointsAward, passPercent }) => (date: string) => {
      const scorePercent = random.chance(0.5) ? 100 : Math.max(passPercent, 90);
      recordAttempt(academy, employeeId, { testId, pointsAward, scorePercent, passed: true }, date);
    });
    return isWhole ? [...read, ...passed] : read;
  });
  const first = addDaysIso(today, 1 - story.endedDaysAgo - story.days);
  for (const [place, act] of acts.entries()) act(addDaysIso(first, Math.floor((place * story.days) / acts.length)));
}

export function seedAcademy(world: World): Academy {
  const academy: Academy = {
    modules: [],
    lessons: [],
    tests: [],
    questions: [],
    testVersions: new Map(),
    learners: new Map(),
  };
  mergeCourse(academy, FIRST_COURSE, world);
  for (const { seed, timezone } of world.cities) {
    const today = cityDateIso(timezone, new Date(world.startedAt));
    for (const [place, { id, level }] of seed.team.entries()) {
      // Whose first day it is has not learned anything yet.
      const story = level !== "P" && STORIES.find(({ places }) => places.includes(place));
      // The other cities have only just heard of the academy.
      if (story && (seed.index === 0 || place === 3 + (seed.index % 3))) live(academy, id, story, today);
    }
  }
  return academy;
}
